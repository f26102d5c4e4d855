/*
 * Checks music, effects and karaoke settings by rendering sound in the program and by reading the
 * state of the audio sources. The fixture puts a SoundController on a tagged node in a Town, and
 * each test drives it with direct calls or messages. Frames, timers, decoding and rendering each
 * advance separately here, so a test has to run those that its result depends on.
 */
#include "client/world/sound/sound_controller.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/world/sound/singing_mixers.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"
#include "engine/sound/settle.hpp"
#include "engine/sound/stand_in_card.hpp"
#include "tests/client/world/town.hpp"
#include "tests/errors.hpp"

namespace {

class GameSound : public testing::Test {
 protected:
  GameSound() {
    Settings::Open(Device::persistentPath + "/sound_settings.json");
    // Volumes saved by an earlier test would change the loudness measured here, so they are
    // removed before the controller is created.
    for (auto* key : {"BgVolume", "MusicVolume", "MusicEffect"}) Settings::Delete(key);
    auto* managers = new Node("Managers");
    managers->tag = "Managers";
    sound = managers->Add<SoundController>();
  }
  // Renders half a second and returns its highest sample. This uses up the sound, so a second call
  // hears what comes after it.
  static double Loudest() {
    auto heard = Sound::RenderSeconds(0.5);
    return *std::max_element(heard.begin(), heard.end());
  }
  // Repeats timers, decoding and a frame of 0.02 until the condition holds. It gives up after 5000
  // rounds, which is 100 seconds of game time, and then fails the test. The short sleep leaves
  // time for work on other threads.
  static void Until(const std::function<bool()>& done) {
    for (int i = 0; i < 5000 && !done(); ++i) {
      TimerManager::Instance().Update();
      WaitForSoundDecoding();
      World::Frame(0.02);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(done());
  }

  // Members are created before the constructor's body runs, so the town exists before the
  // managers' node is added to it.
  Town town;
  SoundController* sound = nullptr;
};

}  // namespace

TEST_F(GameSound, ASplashIsAsLoudAsOtherEffects) {
  Settings::SetFloat("MusicEffect", 0.25f);
  // The setting alone does not reach the controller; it has to read the volumes again.
  sound->ResetVolume();
  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Wet", Gender::Girl));
  role->Run(role->ShowWaterEffect());
  Town::Frames(20);
  EXPECT_EQ(role->node->Get<AudioSource>()->volume, 0.25f);
}

TEST_F(GameSound, ALateSongIsResynchronisedOnceEvenWithLargeBlocks) {
  constexpr int kBlock = 4096;
  constexpr double kFrame = 0.02;
  StandInCard card;
  AudioSource* song = sound->MusicAudioOrigin().get();
  song->clip = AudioClip::Create("song", 20 * Sound::kRate, 1, Sound::kRate);
  song->Play();
  int leaps = 0;
  double asked = -0.05;  // chosen so that the song leaps within a block
  for (; card.now < 6; card.now += kFrame, Time::Turn(kFrame)) {
    // Asks for as many blocks as are due by now. One block is longer than a frame, so the song's
    // time moves in coarse steps that must not be taken for lateness.
    for (; asked <= card.now; asked += double{kBlock} / Sound::kRate) card.Ask(kBlock);
    const double before = song->Time();
    // The song should be 0.2 seconds ahead of the card's clock, so it starts out late and needs
    // one leap.
    sound->ResyncSong(card.now + 0.2);
    // The time is read just before the call, so a difference comes from resynchronising and not
    // from normal playing. More than one frame counts as a leap.
    if (song->Time() - before > kFrame) ++leaps;
  }
  EXPECT_EQ(leaps, 1);
  EXPECT_NEAR(song->Time(), card.now + 0.2, 0.03);
}

TEST_F(GameSound, PlaysPausesAndSkipsThroughThePlaylist) {
  sound->mBgMusics = {101, 102, 20021};
  sound->mBgNames = {"first", "second", "third"};
  // The index stands on the last track, so a step of 1 wraps round to the first.
  sound->mBgIndex = 2;
  sound->PlayBackground(1, true, 0);
  EXPECT_EQ(sound->CurrBgMusicID(), "first");
  Until([&] { return sound->BgAudio()->IsPlaying(); });
  EXPECT_EQ(sound->Clip()->path, "MusicBg/101.mp3");
  EXPECT_GT(Loudest(), 0.02);

  double place = sound->BgAudio()->Time();
  sound->PauseBackground();
  // A step of 0 keeps the track. With false the call respects the player's pause; with true it
  // resumes from the place where the music stopped.
  sound->PlayBackground(0, false, 0);
  EXPECT_FALSE(sound->BgAudio()->IsPlaying()) << "the player has paused it";
  sound->PlayBackground(0, true, 0);
  EXPECT_NEAR(sound->BgAudio()->Time(), place, 0.1) << "it goes on where it was";

  // Moves close to the end, so that the next track has to start by itself.
  sound->SetBackgroundProgress(0.99f);
  Until([&] { return sound->CurrBgMusicID() == "second" && sound->BgAudio()->IsPlaying(); });
  // Two steps back from the second track pass the first and wrap round to the third.
  sound->PlayBackground(-1, true, 0);
  sound->PlayBackground(-1, true, 0);
  EXPECT_EQ(sound->CurrBgMusicID(), "third");
  ClientMsgDispatcher::Instance().Dispatch(MsgHandle::MH_RESET, MsgAction::MA_RESET);
  EXPECT_FALSE(sound->BgAudio()->IsPlaying());
}

TEST_F(GameSound, ThePlaylistHasNoGapsAndSkipsMissingTracks) {
  sound->mBgMusics = {101, 21};
  sound->mBgNames = {"first", "second"};
  sound->PlayBackground(0, true, 0);
  Until([&] { return sound->BgAudio()->IsPlaying(); });
  sound->SetBackgroundProgress(0.99f);
  World::Frame(0.02);
  // Loads the next track completely before more sound is rendered, so the change of track does not
  // depend on how fast decoding is.
  Common::ResourceLoader::Load<AudioClip>("Optional/MusicBg/21.mp3")->LoadNow();
  Sound::RenderSeconds(1);
  for (int i = 0; i < 2; ++i) World::Frame(0.02);
  EXPECT_EQ(sound->CurrBgMusicID(), "second");
  EXPECT_TRUE(sound->BgAudio()->IsPlaying());

  // The missing tracks below cause these errors on purpose, so they are announced beforehand.
  ExpectErrors("MusicBg/9");
  ExpectErrors("goes on without");
  sound->mBgMusics = {9, 101};
  // The index is 1, so a step of 1 wraps to track 9. That one is missing, and the controller goes
  // on to 101 at index 1.
  sound->PlayBackground(1, true, 0);
  Until([&] { return sound->BgAudio()->IsPlaying(); });
  EXPECT_EQ(sound->mBgIndex, 1);
  // With both tracks missing the search has to stop after one round, or it would never end.
  sound->mBgMusics = {9, 99};
  sound->PlayBackground(1, true, 0);
  EXPECT_FALSE(sound->Clip()) << "one lap, then silence";
}

TEST_F(GameSound, EffectsPlayByNumberAndSilenceEndsByItself) {
  sound->PlaySoundEffect(2000);
  EXPECT_GT(Loudest(), 0.01);
  auto* button = (new Node("Button"))->Add<SoundEffect>();
  button->OnClick();
  EXPECT_GT(Loudest(), 0.01);
  button->type = SoundEffectType::ButtonPressDown;
  // The type is now one for pressing down, so a click must stay silent.
  button->OnClick();
  EXPECT_LT(Loudest(), 0.001);

  auto clip = Assets::Load<AudioClip>("Sound/2002.mp3");
  sound->AddSoundEffect(77, clip);
  // Nothing is rendered between the calls, so no effect can end and free its source. The first 20
  // calls occupy 20 sources, and the next one makes the controller add another 20.
  for (int i = 0; i < 21; ++i) sound->PlaySoundEffect(77);
  EXPECT_EQ(sound->EffectAudio()->node->ChildCount(), 40) << "20 more for the 21st";
  Sound::Render(100);
  EXPECT_NEAR(sound->EffectAudio()->getLastEffectTime(), clip->Length(), 0.01);
  sound->Silent(true, 5);
  // The later and longer request counts. After 90 frames of 0.1, which is 9 seconds, the music is
  // still mute; 15 more reach 10.5 seconds and end the silence.
  sound->Silent(true, 10);
  for (int i = 0; i < 90; ++i) World::Frame(0.1);
  EXPECT_TRUE(sound->BgAudio()->mute);
  for (int i = 0; i < 15; ++i) World::Frame(0.1);
  EXPECT_FALSE(sound->BgAudio()->mute);
}

TEST_F(GameSound, LoopsSongPreviewsUntilTheMusicReturns) {
  auto song = std::make_shared<Qm::DanceSongInfo>();
  // The preview runs from second 31 to second 33, so one round lasts two seconds.
  song->id = 20021, song->start = 31, song->end = 33;
  DataManager::Instance()._danceSongDatas->LoadList({song});
  MusicManager::Instance().InitDatas();
  // Replaces the delayed loading with a direct call, so that the clip is there as soon as it is
  // asked for.
  Script::Run(
      "function Common.ResourceLoader.LoadOptionalAsync(path, kind, done) done(assets(path, kind)) end",
      "test");
  sound->StartRoutine("PlayDanceMusicSongShort", 20021);
  Until([&] { return sound->IsPlayeringShortClip(); });
  EXPECT_NEAR(sound->MusicAudioOrigin()->Time(), 31, 0.2);
  // After 2.1 seconds the preview would stand at 33.1, past its end; having started again, it is
  // at about 31.1.
  for (int i = 0; i < 21; ++i) World::Frame(0.1);
  EXPECT_NEAR(sound->MusicAudioOrigin()->Time(), 31.1, 0.3);
  sound->StopRoutine("PlayDanceMusicSongShort");
  sound->mBgMusics = {101}, sound->mBgNames = {"first"};
  sound->PlayBackground(0, true, 0);
  Until([&] { return sound->BgAudio()->IsPlaying(); });
  // Returning to the background music must release the clip, as the source would otherwise hold on
  // to the whole song.
  EXPECT_FALSE(sound->MusicAudioOrigin()->clip) << "it would keep the song";
}

TEST_F(GameSound, VolumesAreSavedAndKaraokeEffectsReachTheMixer) {
  sound->SetBackVolume(0.25f);
  EXPECT_FLOAT_EQ(Settings::GetFloat("BgVolume", 0), 0.25f);
  // A negative saved volume counts as not set, and the controller then uses full volume.
  Settings::SetFloat("BgVolume", -1);
  sound->ResetVolume();
  EXPECT_EQ(sound->BgAudio()->volume, 1);
  ClientMsgDispatcher::Instance().Dispatch(MsgHandle::MH_Sing, MsgAction::MA_SetBgSurround, Args{true});
  EXPECT_EQ(sound->MusicAudioOrigin()->group->name, "inst_mix");

  auto* voice = (new Node("Voice"))->Add<AudioSource>();
  // The component has to exist before the messages are sent, as it is what passes them on to the
  // mixer.
  voice->node->Add<SingVoiceSetMixer>();
  ClientMsgDispatcher::Instance().Dispatch(MsgHandle::MH_Sing, MsgAction::MA_SetVoiceReverbNum, Args{0.5f});
  ClientMsgDispatcher::Instance().Dispatch(MsgHandle::MH_Sing, MsgAction::MA_SetVoiceChangePitch, Args{2});
  EXPECT_FLOAT_EQ(MusicManager::Mixer()->GetFloat("voice_reverbNum_2"), -20);
  // A change of 2 has to raise the pitch factor noticeably. Two semitones give 2^(2/12), about
  // 1.12, just above the bound.
  EXPECT_GT(MusicManager::Mixer()->GetFloat("pitch_pitch"), 1.1f);
}
