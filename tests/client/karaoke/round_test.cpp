#include "client/core/spans.hpp"
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/net/udp_client.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/voice.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/sound/sing_mix.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/settings.hpp"
#include "server/core/voices.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/karaoke/anchors_kept.hpp"
#include "tests/client/karaoke/bad_line.hpp"
#include "tests/client/karaoke/in_song.hpp"
#include "tests/client/karaoke/sung_recording.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// Returns how well the next half second of the voice matches the lead track at the music's position.
float Likeness(PlayAudioData& player, AudioClip& lead) {
  // The clip is a ring of stereo frames, so half of the data length is the number of frames after
  // which it repeats.
  constexpr int kRate = 44100, kClip = PlayAudioData::m_MaxDataLength / 2;
  const auto at = static_cast<int>(player.PlayedSamples());
  // The voice may be at most 0.04 s, or 1,764 samples, away from the music. Otherwise the
  // comparison below would measure the wrong stretch of the lead.
  EXPECT_NEAR(at / double{kRate}, SoundController::Instance->MusicAudioAccompany()->Time(), 0.04);
  double both = 0, own = 0;
  // The sums give the loudness at which the lead is contained in the voice: a perfect copy gives
  // 1, a copy at half volume 0.5, and silence 0. Where the lead itself is silent, both sums are 0
  // and the result is not a number.
  for (int i = at; i < at + kRate / 2; ++i) {
    float heard[2], sung;
    // The voice wraps around in its ring while the lead is read at the plain position. Just the
    // first of the two channels is compared.
    player.m_AudioSource->clip->Copy(i % kClip, 1, heard);
    lead.Copy(i, 1, &sung);
    both += heard[0] * sung, own += sung * sung;
  }
  return static_cast<float>(both / own);
}

constexpr double kUnheard = 0.05;  // seconds; a shorter delay is inaudible

double MusicTime() { return SoundController::Instance->MusicAudioAccompany()->Time(); }

// Returns the best likeness of several half seconds, since some have gaps.
float BestLikeness(InSong& listener, AudioClip& lead) {
  // Four samples are taken, with half a second of play after each, so a call moves the song on by
  // about two seconds. `best` must stay the first argument of `std::max`: if a half second of the
  // lead is silent, the comparison with its result is false and `best` is kept.
  float best = 0;
  for (int i = 0; i < 4; ++i, listener.Seconds(0.5))
    best = std::max(best, Likeness(*InSong::room()._receiveAudioBuffer->Player(), lead));
  return best;
}

}  // namespace

// The voice comes in at a quarter of its loudness, so a gain near 4 restores it. The test wants
// more than 70 % of the notes hit and finds the learned gain in the settings after the round.
TEST_F(InSong, AQuietMicrophoneStillHitsTheNotes) {
  OpenOwnRoom();
  QueueFirstSong();
  auto lead = LeadTrack();
  // The buffer holds every channel of each frame, hence frames times channels.
  std::vector<float> samples(static_cast<std::size_t>(lead->Frames() * lead->Channels()));
  lead->Read(0, samples);
  for (float& sample : samples) sample /= 4;
  auto quiet = AudioClip::Create("quiet", lead->Frames(), lead->Channels(), lead->Rate());
  quiet->Write(0, samples);
  Microphone::StandIn(quiet);
  Begin();
  PlayUntil(40);
  EXPECT_GT(song->_hitNoteNum, song->_allNoteNum * 0.7) << "of " << song->_allNoteNum;
  // The gain is read from the settings after the round has been stopped, because the next song
  // takes it from there.
  song->StopRound();
  EXPECT_NEAR(::Settings::GetFloat("MicrophoneGain"), 4, 1) << "the next song begins with it";
}

// Half the music volume must halve the original track, the accompaniment and the singer's voice
// alike, each on top of its own level in the mix. A voice level of 0.8, for example, would become
// 0.4.
TEST_F(InSong, AnotherPlayersSongFollowsTheMusicVolume) {
  Open("SysSet");
  World::Find("SysSet/Board/MusicVolume")->Get<Slider>()->SetValue(0.5f);
  Tap("SysSet/Board/Close");
  ListenToInhabitant();
  PlayUntil(1);
  const SingMix usual = SingMix::Defaults();  // inhabitants use the default mix
  const auto sound = SoundController::Instance;
  EXPECT_FLOAT_EQ(sound->MusicAudioOrigin()->volume, usual.song / 2);
  EXPECT_FLOAT_EQ(sound->MusicAudioAccompany()->volume, usual.song / 2);
  EXPECT_FLOAT_EQ(room()._receiveAudioBuffer->Player()->m_AudioSource->volume, usual.voice / 2);
}

// One long round as host: the singer is fed the lead track, changes the mix, gets a like and a
// gift, saves the song and then remixes the replay. The steps build on each other, since the
// replay needs the saved file and the points in the library are compared with the score that Ada
// received.
TEST_F(InSong, APerfectSongScoresHighAndItsReplayCanBeRemixed) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  QueueFirstSong();
  Microphone::StandIn(LeadTrack());
  Begin();
  PlayUntil(6.5f);
  Shot("count_down");
  Tap(kScreen + "Modes");
  // Tapping the mode button has to make the original singer audible, so the track with that voice
  // may no longer be mute.
  EXPECT_FALSE(SoundController::Instance->MusicAudioOrigin()->mute);
  Tap(kPads + "More");
  Tap(kPads + "Mixer");
  Tap("SingMixerWindow/Board/Toggle_2");
  Tap("SingMixerWindow/Board/Switch");
  Shot("mixer");
  Tap("SingMixerWindow/Board/ButtonClose");
  ada.Send<CS_PacketRoomPraiseReq>();
  constexpr int kRose = 25001;
  // Ada needs the three roses in her bag before she can give them away, so they are put there
  // ahead of her request.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kRose, 3); });
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.itemcode = kRose, request.itemcnt = 3, request.targetsn = usersn; });
  Until("the like", [&] { return Text(kScreen + "Top/Like/LikeNum") == "1"; });
  Until("the giver's name", [&] { return Sees("EffectWindow/lab_notice"); });
  EXPECT_EQ(Text("EffectWindow/lab_notice"), "From Ada to Juno");
  Tap(kScreen + "TopRight/MenuButton");
  Tap(kScreen + "TopRight/ToggleFixCamera");
  Shot("all_pads");
  Tap(kScreen + "TopRight/MenuButton");
  Tap(kPads + "More");
  // Ada's copy of the packet proves that the new mix has reached the other players. The last one
  // counts, as each change of the mixer may send its own.
  const auto mix = ada.Heard<CS_PacketSetSongReq>().back()->song_info;
  EXPECT_TRUE(mix->sound_effect == 2 && mix->arround_increase);
  PlayUntil(31.9f);
  Shot("karaoke_round");

  WaitFor("DanceResultWindow/Buttons/Save", 90);
  EXPECT_FALSE(Microphone::IsRecording());
  // The song's end must reach the server just once, or the score might be counted again.
  EXPECT_EQ(server.Received<CS_PacketGameEndReq>().size(), 1u);
  const int score = ada.Heard<CS_PacketGameEndRes>().at(0)->record.at(0)->score;
  EXPECT_GE(score, 15000) << "of 16 lines";
  EXPECT_EQ(Text("DanceResultWindow/Applause/anim/Gifts"), "3");
  Tap("DanceResultWindow/Buttons/Save");
  Shot("result");

  auto& records = GameRecordManager::Instance();
  UIManager::CloseWindow("MessageBoxWindow");
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor(kRoom + "TopLeft/Return");
  Seconds(3);
  if (Sees("CommonRewardWindow")) Tap("CommonRewardWindow/Board/Ok");  // a round may bring a random gift
  Room::LeaveRoomReq();
  WaitFor(kHall + "BottomRight/Create");
  const LibraryTaps library{*this};
  Open("MuseumWindow");
  library.Choose("ToggleMine");
  // The library shows the points with grouped digits, so the expected text comes from the same
  // script function instead of being spelled out here.
  EXPECT_EQ(library.Text(0, "/Right/Numbers/Points"),
            Lua(Format("return Profile.Grouped({0})", score)).To<std::string>());
  library.Tap(0);
  WaitForTheRound();
  PlayUntil(9);
  Tap("WatchVideoReviewWindow/bg/br/ButtonSet");
  const std::string desk = "SetVideoSoundQualityWindow/bg/";
  for (auto* control : {"effectys", "Buttondefault", "effectktv", "soundgbb", "sliderBtnhrzq", "ButtonOK"})
    Tap(desk + control);
  Shot("replay_mixer");
  Tap(desk + "ButtonClose");
  // The recording is loaded anew from its file, which shows that the mixer's choices were written
  // to disk and not just applied to the running replay.
  SingGameRecorder saved;
  saved.Load(Bytes(*Files::Read(records.CurFile())));
  EXPECT_EQ(std::tuple(saved.ktvGameRecord->reverb, saved.ktvGameRecord->voiceChange,
                       saved.ktvGameRecord->surround),
            std::tuple(3, 2, true));
  EXPECT_GT(saved.ktvGameRecord->audioRecords.size(), 400u);

  // The clock moves on by ten seconds while the client is paused. A replay has no live singer to
  // catch up with, so it must go on within 0.1 s of where it stopped.
  const float before = song->musicTime();
  World::Pause(true);
  Time::Turn(10);
  World::Pause(false);
  Frames(2);
  EXPECT_NEAR(song->musicTime(), before, 0.1);
  PlayUntil(19.7f);
  EXPECT_TRUE(Sees(kScreen + "LyricController/Lane/Rates/Perfect"));
  Shot("replay");
  Tap(kScreen + "TopRight1/ButtonClose");
  WaitFor(library.kBack);
  // Closing the replay must also remove the object that played it, or it would live on in the
  // hall.
  EXPECT_EQ(World::Find("__PlayRecrodObj__"), nullptr);
}

// Covers both ways out of a song: stopping it leads to the results, while going back leads to the
// hall. The microphone has to be closed after either.
TEST_F(InSong, SilenceMissesEveryLineAndTheSingerMayStopOrLeave) {
  OpenOwnRoom();
  QueueFirstSong();
  Begin();
  // One second of silence, 44,100 frames at 44,100 Hz, replaces the microphone when the round is
  // already running.
  Microphone::StandIn(AudioClip::Create("silence", 44100, 1, 44100));
  PlayUntil(20);
  Shot("silence");
  auto reports = server.Received<CS_PacketGameInGameReq>();
  EXPECT_EQ(reports.size(), 3u);
  // Each report carries a single line, so its list of ratings must be exactly one miss.
  for (auto& report : reports) EXPECT_EQ(report->echo->panding, std::vector{PANJUNG::MISS});
  Tap(kPads + "StopSong");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("DanceResultWindow/Buttons/OK");
  EXPECT_FALSE(Microphone::IsRecording());

  QueueFirstSong();
  Begin();
  PlayUntil(1);
  Tap(kScreen + "TopLeft/Return");
  Tap("MessageBoxWindow/Mask/Background/OK");
  EXPECT_FALSE(Microphone::IsRecording());
  WaitFor(kHall + "BottomRight/Create");
  EXPECT_EQ(World::Find("__MicRecrodObj__"), nullptr);
}

TEST_F(InSong, ASilentMicrophoneIsReportedBeforeQueueingASong) {
  Microphone::StandIn(AudioClip::Create("silence", 44100, 1, 44100));
  // The check of the microphone is repeated after the silent clip is in place, so that its verdict
  // is about silence. The second that follows gives it time to finish.
  RecordPermission::Instance().reTestAuth(nullptr);
  Seconds(1);
  ListenToInhabitant();
  PlayUntil(2);
  Tap(kPads + "SelectSong");
  TapFirstCell("SingSelectSongWindow/Scroll View/Grid");
  Tap("SingSelectSongWindow/OK");
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"), Helper::GetLanguage(4132));
  // The message alone is not enough: the player must not have been added to the room's singers
  // either.
  EXPECT_EQ(std::ranges::count(room().Singers, usersn), 0);
}

// If the microphone cannot start, the round has to end by itself with score 0 and lead back to the
// room, where a song can be chosen again.
TEST_F(InSong, AMissingMicrophoneEndsTheSongAndTheRoomGoesOn) {
  OpenOwnRoom();
  QueueFirstSong();
  // The error is announced before the clip is created, since loading the missing file is what logs
  // it.
  ExpectErrors("nowhere.mp3");
  Microphone::StandIn(AudioClip::FromAddress("file:///nowhere.mp3"));  // a device that fails to start
  Begin();
  Tap("DanceResultWindow/Buttons/OK");
  EXPECT_EQ(server.Received<CS_PacketGameEndReq>().at(0)->score, 0);
  WaitFor(kRoom + "BottomRight/SelectSong");
}

TEST_F(InSong, ListenersReadWhyASongEndedEarly) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  // Both parts of the test need a fresh song by Ada, as the first one is over once she gives up.
  auto sing = [&] {
    ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
    ada.Send<CS_PacketGameStartReq>();
    WaitForTheRound();
  };
  sing();
  ada.Send<CS_PacketGameEndReq>();  // Ada gives up with score 0
  Until("the reason", [this] { return ShowsTip("Ada's song has ended early."); });
  Shot("skipped");
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor(kRoom + "BottomRight/SelectSong");
  sing();
  // Leaving the room during a song ends it too, but listeners must read a different reason than
  // for giving up.
  ada.Send<CS_PacketRoomLeaveReq>();
  Until("the other reason", [this] { return ShowsTip("The singer has left, so the song is over."); });
  EXPECT_TRUE(Sees(kRoom + "BottomRight/SelectSong"));
}

TEST_F(InSong, AnAnchorsPhotosShowOnStageAndStoppingIsAnnounced) {
  EnterFirstRoom("Anchors", kStudio);
  auto photo = [] { return room().Scene->m_anchorPhoto->MainTexture(); };
  // The picture on stage before any photo arrives serves as the reference: as soon as the texture
  // differs from it, a photo is showing.
  const auto poster = photo();
  Until("his photo", [&] { return photo() != poster; });
  Shot("anchor_photos");
  const int anchor = room().RoomInfo->mastersn;
  // The anchor is an inhabitant without a client, so the server asks in his name. The song has to
  // be added before the start is requested.
  server.Do([&] {
    server.FindPlayer(anchor)->Ask<CS_PacketAchorAddsongReq>(0, [](auto& ask) { ask.musicid = kSong; });
    server.FindPlayer(anchor)->Ask<CS_PacketGameStartReq>(0);
  });
  WaitFor("AnchorSingWindow");
  // The song opens another window, and the photos must be on stage there as well.
  Until("his photo, again", [&] { return photo() != poster; });
  Shot("anchor_photos_in_song");
  const std::string pads = "AnchorSingWindow/Container/BottomRight/Normal/";
  TypeInChatAtOnce("Encore!", pads);  // types into the chat board, which is open from the start
  Shot("anchor_chat");
  Seconds(0.5);  // a sooner tap would be part of a double tap
  Tap(pads + "Talk");
  Until("the whole stage", [this] { return !Sees("SmallChatBoardRoom"); });
  server.Do([&] { server.FindPlayer(anchor)->Ask<CS_PacketGameEndReq>(0); });
  WaitFor(kStudio + "BottomRight/SelectSong");
  Until("the reason", [] { return ChatShows("Cembalo's song has ended early."); });
  Shot("anchor_has_stopped");
}

TEST_F(InSong, AListenerJoinsTheSongOnceItsFilesAreDownloaded) {
  // With 1, each download fails, so all of the client's tries are used up and the listener is told
  // that the song is still loading.
  updates.faults.failEvery = 1;
  ExpectErrors("503");
  ExpectErrors("background music");
  ExpectErrors("download file");
  ListenToInhabitant();
  Until(
      "the end of all tries",
      [&] { return ShowsTip("The song is still loading. You join in as soon as it is here."); }, 60);
  Shot("no_song");
  // From here on downloads succeed. The listener does nothing, so the client itself has to try
  // again and join the running song.
  updates.faults.failEvery = 0;
  PlayUntil(12);
  // A likeness above 0.6 shows that the voice is heard and in step with the lead, while leaving
  // room for short gaps.
  EXPECT_GT(BestLikeness(*this, *LeadTrack()), 0.6f);
  server.Do([&] { server.FindPlayer(song->SingerId())->Ask<CS_PacketGameEndReq>(0); });
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor(kRoom + "BottomRight/SelectSong");
}

TEST_F(InSong, ASongPlaysWithoutTheVoiceUntilItComesThrough) {
  LossyConnection line(server);
  // The connection is down before the listener enters, so no voice arrives from the start. The
  // music must not wait for it forever.
  line.isDown = true;
  ListenToInhabitant();
  Until("the reason",
        [&] { return ShowsTip("The voice does not come through. Here is the song without it."); });
  PlayUntil(9);
  EXPECT_TRUE(SoundController::Instance->MusicAudioAccompany()->IsPlaying());
  Shot("without_voice");
  line.isDown = false;
  // Once the line is back, the voice has six seconds to join in at the right place of a song that
  // is already playing.
  Seconds(6);
  EXPECT_GT(BestLikeness(*this, *LeadTrack()), 0.6f);
}

// A singer whose voice packets do not get out must be told so, and the sign for a slow connection
// must stay away.
TEST_F(InSong, ASingerIsToldIfTheVoicePortIsBlocked) {
  LossyConnection line(server);
  line.isDown = true;
  OpenOwnRoom();
  QueueFirstSong();
  Microphone::StandIn(LeadTrack());
  Begin();
  Until("word of it", [&] { return ShowsTip("Your voice does not get through to the others."); });
  PlayUntil(10);
  EXPECT_FALSE(Sees(kScreen + "LyricController/Lane/Lag")) << "a connection that is closed is not slow";
}

// The voice has to stay in step through lost packets, unreadable packets, a dead line and forged
// packets. `line` must exist before the listener enters, so that the voice runs through it from
// the beginning.
TEST_F(InSong, OverALossyConnectionVoicesStayInTimeWithTheSong) {
  LossyConnection line(server);
  ListenToInhabitant();
  Shot("waiting");
  auto lead = LeadTrack();
  // This reference is kept for the check for silence further down, while `BestLikeness` asks the
  // room for its player each time.
  PlayAudioData& player = *room()._receiveAudioBuffer->Player();
  auto hearsHer = [&] { return BestLikeness(*this, *lead) > 0.6f; };
  PlayUntil(9);
  EXPECT_TRUE(hearsHer());
  Tap(kScreen + "LifeBg/ButtonLike");
  EXPECT_LT(World::Find(kScreen + "LifeBg/ButtonLike/Face/Icon")->Need<Sprite>()->Alpha(), 1)
      << "the seconds to wait stand on it";
  // The dislike comes while the wait after the like is still running, so it must not reach the
  // server, as is checked below.
  Tap(kScreen + "LifeBg/ButtonDislike");
  Tap(kScreen + "TopRight/ButtonMenu");
  Shot("listener");
  Tap(kScreen + "TopRight/ButtonMenu");
  Tap(kPads + "Talk");
  Shot("talk");
  Tap(kPads + "Talk");
  EXPECT_TRUE(server.Received<CS_PacketRoomNegativeReq>().empty()) << "too soon after the like";

  // The packets are sent from the line's own loop, which its socket belongs to. Neither text is a
  // packet of voice.
  for (const char* noise : {"no voice", "\x0a\x7f"})
    line.loop.Post([&line, noise] { line.near.Send(line.client, noise); });
  line.isDown = true;
  PlayUntil(song->musicTime() + 5);
  // Two bad packets were sent but just one error may be logged, or a flood of them would fill the
  // log. The count is taken first, because `ExpectErrors` then accounts for that error.
  EXPECT_EQ(UnexpectedErrors().size(), 1u) << "who sends such can do so without end";
  ExpectErrors("A packet of voice");
  EXPECT_TRUE(Sees(kScreen + "LyricController/Lane/Lag"));
  // The ring clip would repeat old voice if it were not cleared when packets stop. Cleared samples
  // add up to exactly 0, so no tolerance is needed.
  EXPECT_EQ(Likeness(player, *lead), 0) << "nothing old is heard again";
  ReceivePush<CS_PacketIAMKARes>([](auto& lag) { lag.level = 2; });
  EXPECT_EQ(song->singerDelay->SpriteName(), "pic_wifi_s_2");
  Shot("lag");
  line.isDown = false;
  PlayUntil(song->musicTime() + 4);
  EXPECT_TRUE(hearsHer());

  // Forged packets cost a few seconds of the singer's voice at most.
  for (auto [pos, begin, length] :
       {std::tuple(INT_MAX - 4, INT_MAX - 9, 4), {0, -5, 4}, {900'000, 0, 99}, {900'000, 0, 4}}) {
    // The four cases are a position at the upper limit of `int`, a negative beginning, a length of
    // 99 with four bytes of data, and a packet that is plausible but far ahead. All claim the
    // largest possible end.
    AudioUDPPackage lie;
    lie.buffer = Bytes("lies");
    std::tie(lie.pos, lie.begin, lie.length, lie.end) = std::tuple(pos, begin, length, INT_MAX);
    room().ReceiveUdpMsg(Bytes(lie.Encode()), static_cast<int>(lie.Encode().size()));
  }
  ExpectErrors("A packet of voice");
  // These bytes cannot be read as a packet at all, in contrast to the forged ones above, which
  // decode but lie.
  room().ReceiveUdpMsg(Bytes(50, '\xff'), 50);
  PlayUntil(33);
  EXPECT_TRUE(hearsHer());
  EXPECT_FALSE(Microphone::IsRecording());
  Until("the end of the sign", [&] { return !Sees(kScreen + "LyricController/Lane/Lag"); });
}

TEST_F(InSong, TheVoiceRelayPassesOnlyTheRoomsSingerWithinLimits) {
  Guest ada(server, "Ada"), stranger(server, "Bo");
  OpenOwnRoom();
  Join(ada, "sesame");
  // The counters are atomic because the receiver raises them on another thread while this one
  // waits in a loop.
  std::atomic<int> heard = 0, probes = 0;
  // Packets are told apart by length: 12 bytes are the answer to a probe, all others count as
  // voice. A test size of 12 would therefore be miscounted.
  EventSubscription ear(MH_Room, MA_RcvUdpBuffer,
                        [&](Args pars) { ++(pars.Get<int>(1) == 12 ? probes : heard); });
  Until("the relay", [] { return room().hasReceive.load(); });
  // Counts how many of a guest's packets reach the client. The counters start at 0, the server
  // relays the packets, and a probe is sent after them. Its answer marks the end, so that even a
  // result of 0 is certain and needs no fixed waiting time.
  auto speaks = [&](Guest& guest, int times, std::size_t size) {
    heard = probes = 0;
    server.Do([&] {
      for (int i = 0; i < times; ++i)
        Server::RelayVoice(*server.FindPlayer(guest.usersn), std::string(size, '\0'));
    });
    room()._udpClient->Send(Bytes(12, '\0'), 12);  // the answer to this probe comes after the voice
    while (!probes) std::this_thread::yield();
    return heard.load();
  };
  EXPECT_EQ(speaks(ada, 1, 100), 0) << "between songs";
  // The stranger sings in a room of her own, so that she is refused below for being in another
  // room and not for lack of a song.
  for (Guest* guest : {&stranger, &ada}) {
    if (guest == &stranger)
      guest->Send<CS_PacketRoomCreateReq>([](auto& request) {
        request.roomname = "Next door";
        request.roomkind = ROOMKIND::ROOMKIND_KTV;
        request.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
      });
    guest->Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
    // `Ask` waits for the answer, so the song has begun on the server before anyone speaks.
    guest->Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>();
  }
  EXPECT_EQ(speaks(stranger, 1, 100), 0);
  // Ada is the singer now, but a single packet of 30,000 bytes is beyond the limit.
  EXPECT_EQ(speaks(ada, 1, 30'000), 0);
  // Of 100 packets sent at once, 24 pass, which makes 2,400 bytes. The rest of the burst is
  // dropped.
  EXPECT_EQ(speaks(ada, 100, 100), 24);
}

TEST_F(InSong, AListenerCannotSaveASongButOldRecordingsStillPlay) {
  // The server's clock is set three days ahead, which makes it possible to tell below which clock
  // dated the recording.
  const std::uint32_t today = Client::Instance().ServerTime() + 3 * Spans::kDay;
  server.Replace<CS_PacketLoginPingReq>([=](Session& player, auto&) {
    player.Send<CS_PacketLoginPingRes>([&](auto& answer) { answer.time = today; });
  });
  Client::Instance().ping();
  Until("the server's time, which the phone's own clock is late for",
        [&] { return Client::Instance().ServerTime() >= today; });
  ListenToInhabitant();
  PlayUntil(1);
  server.Do([&] { server.FindPlayer(song->SingerId())->Ask<CS_PacketGameEndReq>(0); });
  WaitFor("DanceResultWindow/Buttons/OK");
  EXPECT_FALSE(Sees("DanceResultWindow/Buttons/Save"));
  // The button is hidden from listeners, so the script calls its handler directly. The refusal
  // must not depend on the button being out of sight.
  Lua("local results = Qm.UIManager.GetWindow 'DanceResultWindow' results:OnClickSave(results._saveBtn)");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Room::LeaveRoomReq();
  WaitFor(kHall + "BottomRight/Create");
  auto& records = GameRecordManager::Instance();
  const std::string file = records.ListRecordings().at(0), whole = *Files::Read(file);
  // Only the server's time is as late as `today`. A recording dated by the device would be about
  // three days too early.
  EXPECT_GE(records.GetRoomInfo(file)->date, static_cast<int>(today));
  using Lie = void (*)(RoomInfoRecord&);
  // Each entry damages one thing in an otherwise valid recording: the player's own number, the
  // number of seats, or the kind of room. All must be refused with `DamagedRecording` instead of
  // opening a broken room.
  for (Lie lie : std::initializer_list<Lie>{
           [](auto& info) { info.self = 987; }, [](auto& info) { info.roominfo->ktvpos.resize(99); },
           [](auto& info) { info.roominfo->roomkind = ROOMKIND::ROOMKIND_ANCHOR; }}) {
    SingGameRecorder forged;
    forged.Load(Bytes(whole));
    lie(*forged.roomInfo);
    // The forgery goes into a file next to the original, which stays intact for the replay after
    // the loop.
    ASSERT_TRUE(forged.Save(file + ".forged"));
    EXPECT_THROW(records.ReplayGame(file + ".forged"), DamagedRecording);
  }
  records.ReplayGame(file);
  WaitForTheRound();
  PlayUntil(1);
  // Turning the clock three seconds past the song's length ends the replay without playing it
  // through.
  Time::Turn(song->_songLength + 3);
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor(kHall + "BottomRight/Create");
}

TEST_F(InSong, ScriptsCanStartTheEarlierSingingController) {
  OpenOwnRoom();
  QueueFirstSong();
  // The script replaces the function that opens a karaoke round, so the ordinary button below
  // starts the earlier screen. The voice is prepared first, as the regular opening is no longer
  // there to do it.
  Lua(R"(
    BlendManager.Instance:Initialize()
    assert(BlendManager.Instance:GetBlendData(BlendMode.Concert).DecayTime > 0)
    RoomKinds[Qm.ROOMKIND.ROOMKIND_KTV].OpenRound = function(room)
      RoomVoice.Prepare(room, true)
      PrefabManager.Load('UI/karaoke/EarlierSingGame', TopUI.Instance.node)
    end)");
  Tap(kRoom + "BottomRight/Begin");
  Until("its lane", [] { return World::FindComponent<SingController>() != nullptr; });
  song = World::FindComponent<SingController>();
  PlayUntil(12);
  EXPECT_EQ(server.Received<CS_PacketGameInGameReq>().at(0)->echo->panding, std::vector{PANJUNG::MISS});
  // The jump ends 2.2 s after the song's length, wherever the music is now. At 12 s into a song of
  // 100 s it would be 90.2 s.
  Time::Turn(song->_songLength + 2.2 - song->musicTime());
  Frames(1);
  EXPECT_TRUE(song->_isfinish);
  EXPECT_FALSE(Microphone::IsRecording());
}

TEST_F(InSong, AnAnchorTalksWithoutMusicAndEarnsBySongs) {
  server.Do([&] {
    Server::Anchors::Appoint(server, usersn);
    // The server has to be asked again after the appointment, so that the client learns that its
    // player is an anchor.
    server.FindPlayer(usersn)->Ask<CS_PacketAmIZhuboReq>(0);
  });
  Until("her record", [] { return RoleManager::Instance().mMyAnchorInfo != nullptr; });
  Open("SingHallWindow");
  Tap(kHall + "Left/Singing/MyRoom");
  const AudioSource& music = *SoundController::Instance->BgAudio();
  // Outside of songs an anchor's microphone records and the hall's music is silent. This is
  // checked before the song and again after it, since the song's end must lead back to talking.
  auto talks = [&] {
    Until("her microphone",
          [] { return Room::CurrentRoom() && room()._micRecord && room()._micRecord->mbStartRecord; });
    Seconds(1);
    EXPECT_FALSE(music.IsPlaying());
  };
  talks();
  Room::AnchorSelectSongReq(kSong);
  Microphone::StandIn(LeadTrack());
  Tap(kStudio + "BottomRight/Begin");
  const std::string screen = "AnchorSingWindow/Container/", results = "DanceResultWindow/";
  song = WaitFor(screen + "LyricController", 60)->Get<SingController>();
  PlayUntil(32);
  Shot("anchor_combo");
  EXPECT_NE(Text(screen + "ComboLabel/ComboLabel"), "0");
  WaitFor(results + "SelfResult/Rewards/Gold", 90);
  Seconds(2);
  Shot("anchor_result");
  Tap(results + "Buttons/OK");
  talks();
  Room::LeaveRoomReq();
  Until("the way out", [] { return !Room::CurrentRoom(); });
  EXPECT_FALSE(Microphone::IsRecording());
  // Leaving has to undo both: the microphone closes and the hall's music returns.
  Until("the music", [&] { return music.IsPlaying(); });
}

TEST_F(InSong, AnotherPlayersSongLeavesTheSongListOpen) {
  OpenOwnRoom();
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  Tap(kRoom + "BottomRight/SelectSong");
  WaitFor("SingSelectSongWindow");
  ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
  ada.Send<CS_PacketGameStartReq>();
  WaitForTheRound();
  // The second gives the starting round time to close the list by mistake.
  Seconds(1);
  Shot("still_choosing");
  EXPECT_TRUE(Sees("SingSelectSongWindow"));
  Tap("SingSelectSongWindow/ButtonClose");
  // Being visible is not enough. With the list closed, taps must get through to the round's own
  // buttons.
  EXPECT_TRUE(Reaches(kScreen + "TopLeft/Return"));
}

TEST_F(InSong, EveryButtonOfAListenerWorks) {
  ListenToInhabitant();
  PlayUntil(1);
  TapTwice(*this, PointOf(WaitFor(kPads + "More")));  // a double tap does not close the menu
  // Each pad is paired with the window it must open. `CloseWindow` returns true just if that
  // window was there, so closing it is also the check.
  const std::pair<std::string, std::string> ways[] = {{kPads + "SelectSong", "SingSelectSongWindow"},
                                                      {kPads + "Gift", "PresentWindow"},
                                                      {kPads + "Item", "UsePropWindow"},
                                                      {kScreen + "TopLeft/Head/btn", "PersonalBriefWindow"}};
  for (auto& [pad, window] : ways) {
    Tap(pad);
    Seconds(0.5);
    Shot(window);
    EXPECT_TRUE(UIManager::CloseWindow(window, true)) << window;
  }
  Tap(kPads + "Invite");
  EXPECT_EQ(UIManager::GetWindow("RoomInviteWindow"), nullptr) << "she is not the host";
  Tap(kPads + "Danmu");
  Tap("InputVideoReviewWindow/bg/ButtonClose");
  Tap(kScreen + "TopRight/MenuButton");
  Tap(kScreen + "TopRight/ToggleHideScene");
  // A progress of 0.257 must read "25%", so the number is cut off and not rounded to 26.
  ClientMsgDispatcher::Instance().Dispatch(MH_Sing, MA_DownloadProgress, {0.257f});
  // The progress display is switched on by hand, as nothing is being downloaded in this round.
  WaitFor(kScreen + "Top")->Find("DownloadInfo")->SetActive(true);
  EXPECT_EQ(Text(kScreen + "Top/DownloadInfo/LabelProgress"), "25%");
  Shot("no_scene");
  EXPECT_TRUE(SoundController::Instance->IsPlayingAccompany());

  World::Pause(true);
  // Four seconds pass while the client is paused. After the same time again, voice and music must
  // be within 0.04 s of each other.
  Time::Turn(4);
  World::Pause(false);
  Seconds(4);
  EXPECT_NEAR(room()._receiveAudioBuffer->Player()->PlayedSamples() / 44100.0,
              SoundController::Instance->MusicAudioAccompany()->Time(), 0.04);
  Tap(kScreen + "TopRight/ToggleExit");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(kHall + "BottomRight/Create");
}

TEST_F(InSong, ASingerIsStillInTimeAfterPausingTheClient) {
  OpenOwnRoom();
  QueueFirstSong();
  Begin();
  Microphone::StandIn(AudioClip::Create("silence", 44100, 1, 44100));
  PlayUntil(2);
  Shot("hint");
  // A short and a long absence are tried. After each, newly recorded sound must carry the song's
  // current time and not that of the pause.
  for (double away : {1, 30}) {
    World::Pause(true);
    Time::Turn(away);
    World::Pause(false);
    Seconds(3);
    // Recorded sound is encoded on another thread. Without this wait the last record could still
    // be an older block.
    AudioTranscodeThread::WaitForAll();
    auto& recorder = static_cast<SingGameRecorder&>(*GameRecordManager::Instance().CurRecorder());
    EXPECT_NEAR(recorder.ktvGameRecord->audioRecords.back()->audio->time, song->musicTime(), 0.5);
  }
  auto reports = server.Received<CS_PacketGameInGameReq>();
  EXPECT_GT(reports.size(), 5u);
  // A pause must not merge or drop lines: each report still holds one line, and it is a miss
  // because of the silence.
  for (auto& report : reports) EXPECT_EQ(report->echo->panding, std::vector{PANJUNG::MISS});
}

TEST_F(InSong, ASingerIsStillInTimeAfterSoundStutters) {
  OpenOwnRoom();
  QueueFirstSong();
  Begin();
  PlayUntil(2);
  StallSoundCard();
  // The music runs ahead of the song's clock by `_audioFixTime`, and a stutter must not change
  // this distance.
  EXPECT_NEAR(MusicTime(), song->musicTime() + song->_audioFixTime, kUnheard);
  AudioTranscodeThread::WaitForAll();
  auto& recorder = static_cast<SingGameRecorder&>(*GameRecordManager::Instance().CurRecorder());
  auto& last = *recorder.ktvGameRecord->audioRecords.back();
  // A block's start plus its duration must give the moment it was recorded. With 4,410 samples, or
  // 0.1 s, a block that starts at 12.0 s belongs to 12.1 s.
  EXPECT_NEAR(last.audio->time + (last.audio->end - last.audio->begin) / 44100.0, last.time, kUnheard);
}

TEST_F(InSong, LyricsAndVoiceStayInTimeAfterSoundStutters) {
  ListenToInhabitant();
  PlayUntil(5);
  // Measures how far the voice is ahead of the music. The player is looked up at each call, since
  // the room may have replaced it by then.
  const auto between = [] {
    return room()._receiveAudioBuffer->Player()->PlayedSamples() / 44100.0 - MusicTime();
  };
  // Both distances are noted before the first stutter, as they need not be zero. They just have to
  // stay the same.
  const double before = between(), clock = song->musicTime() - MusicTime();
  StallSoundCard();
  EXPECT_NEAR(between(), before, 0.01);
  EXPECT_NEAR(song->musicTime() - MusicTime(), clock, kUnheard);

  // Three seconds without sound are more than a stutter, yet voice, music and lyrics must all
  // resume with the old distances.
  Sound::Pause(true);
  Seconds(3);
  Sound::Pause(false);
  Seconds(2);
  EXPECT_NEAR(between(), before, 0.01) << "also after a long one";
  EXPECT_NEAR(song->musicTime() - MusicTime(), clock, kUnheard);
  // A pause of the client, even one of no length, makes the voice start over. It gets six seconds
  // and the wider tolerance to find its place.
  World::Pause(true);
  World::Pause(false);
  Seconds(6);
  EXPECT_NEAR(between(), before, kUnheard) << "the voice has begun anew, where its singer is by now";
}

TEST_F(InSong, ASongsEndSurvivesADisconnectAndAKickClosesTheMicrophone) {
  OpenOwnRoom();
  QueueFirstSong();
  Begin();
  PlayUntil(1);
  // The clock jumps to the song's end so that the last lines are reported. The next jump is
  // computed anew, because the music has moved on during the wait.
  Time::Turn(song->_songLength - song->musicTime());
  Until("the last lines", [this] { return !server.Received<CS_PacketGameInGameReq>().empty(); });
  Time::Turn(song->_songLength + 2.5 - song->musicTime());
  Frames(1);
  // The connection is cut one frame after the end is due, when the final request may still be on
  // its way. The client has to deliver the score once it is back.
  server.CutLines();
  Time::Turn(1);
  Tap("DanceResultWindow/Buttons/OK");
  EXPECT_EQ(server.Received<CS_PacketGameEndReq>().back()->score, 100);

  QueueFirstSong();
  Begin();
  PlayUntil(1);
  // A kick by the server must close the microphone as well, although the round does not end in the
  // usual way.
  server.Do([&] { server.Kick(*server.FindPlayer(usersn)); });
  WaitFor("MessageBoxWindow2");
  EXPECT_FALSE(Microphone::IsRecording());
  Seconds(1);
}

// Lines sung around a disconnect must count exactly once. The first round of the loop loses the
// client's reports, the second just the server's answers, so the client has to send again in one
// case and must not be counted twice in the other.
TEST_F(InSong, ADisconnectCostsNoLine) {
  constexpr int kSilentFrom = 59, kSilentUntil = 71, kUnsung = 3;  // in seconds; `kUnsung` in lines
  OpenOwnRoom();
  QueueFirstSong();
  auto lead = LeadTrack();
  std::vector<float> samples(static_cast<std::size_t>(lead->Frames() * lead->Channels()));
  lead->Read(0, samples);
  // This is the number of values in one second over all channels. For one channel at 44,100 Hz the
  // silence starts at value 2,601,900.
  const int second = lead->Rate() * lead->Channels();
  std::fill(samples.begin() + kSilentFrom * second, samples.begin() + kSilentUntil * second, 0.f);
  auto voice = AudioClip::Create("voice", lead->Frames(), lead->Channels(), lead->Rate());
  voice->Write(0, samples);
  Microphone::StandIn(voice);
  Begin();
  for (const bool isHeard : {false, true}) {  // `isHeard`: only the server's answers are lost
    // The second loss spans the silent stretch, so that misses are among the lines whose answers
    // are lost.
    PlayUntil(isHeard ? 62 : 15);
    if (isHeard)
      server.Do([&] { server.between = [](auto&, auto&) {}; });
    else
      server.Replace<CS_PacketGameInGameReq>([](auto&, auto&) {});
    PlayUntil(isHeard ? 73 : 30);
    server.CutLines();
    server.Restore<CS_PacketGameInGameReq>();
    server.Do([&] { server.between = nullptr; });
  }
  auto& recorder = static_cast<SingGameRecorder&>(*GameRecordManager::Instance().CurRecorder());
  const int lines = song->LyricNum();
  Until("the results", [&] { return !recorder.ktvGameRecord->results.empty(); }, 120);
  auto& result = *recorder.ktvGameRecord->results[0];
  // The misses prove that the silence was really judged, so the perfect lines below were not given
  // away for free.
  EXPECT_GT(result.miss, 0);
  EXPECT_EQ(result.perfect, lines - kUnsung);
}

TEST_F(InSong, AListenerHearsTheSongAgainAfterReconnecting) {
  ListenToInhabitant();
  PlayUntil(1);
  server.CutLines();
  // The first request came from entering the room, so the second one shows that the client has
  // entered again by itself.
  Until("the way back", [this] { return server.Received<CS_PacketRoomEtnerReq>().size() == 2; });
  Seconds(8);
  EXPECT_GT(Likeness(*room()._receiveAudioBuffer->Player(), *LeadTrack()), 0.6f);
}

TEST_F(InSong, AListenerHearsASongThatBeganWhileOffline) {
  constexpr int kFirst = 20023;
  OpenOwnRoom();
  Guest ada(server, "Ada"), ben(server, "Ben");
  for (Guest* each : {&ada, &ben}) Join(*each, "sesame");
  auto sing = [&](Guest& singer, int song) {
    singer.Send<CS_PacketRoomSelectSongReq>([=](auto& request) { request.song = song; });
    singer.Send<CS_PacketGameStartReq>();
  };
  sing(ada, kFirst);
  WaitForTheRound();
  // All messages but the song queue pass at once. After a reconnect the client therefore hears of
  // the running song before it knows the queue, and must still start it.
  server.Do([&] {  // delays the song queue, so that it arrives last
    server.between = [&](Server::Session& to, const std::string& body) {
      if (Frames::ReadIds(body).Key() != Server::MessageKeyOf<CS_PacketRoomSonglistRes>())
        return to.SendBody(body);
      // The delayed task holds the session and a copy of the message, as both may be gone from the
      // caller by the time it runs.
      server.After(2, [line = to.shared_from_this(), body] { line->SendBody(body); });
    };
  });
  Guest* singer = &ada;
  for (Guest* next : {&ada, &ben, &ben}) {  // in Ben's turns, Juno is offline longer
    // The former round is kept for comparison. The same song is sung several times in a row, so
    // its number alone cannot show that a new round has opened.
    const Ref<SingController> over = World::FindComponent<SingController>();
    server.CutLines();
    if (next == &ben) Time::Turn(16);
    // Ends the song of whoever is singing and remembers the next singer in one step. Ben follows
    // himself in the last turn.
    std::exchange(singer, next)->Send<CS_PacketGameEndReq>();
    sing(*next, kSong);
    Until(
        "the new song",
        [&] {
          song = World::FindComponent<SingController>().get();
          return song && song != over.get() && song->_curSongId == kSong && song->_isBegin;
        },
        60);
  }
}

// Only a song that was still waiting at the disconnect is reported as skipped.
struct SkippedSong : InSong {
  static constexpr auto kWhy = "Your song left the queue while you were offline. You can pick it again.";
  Guest ada{server, "Ada"};

  // The base fixture must be ready before a room can be opened, and Ada can join just after the
  // room exists.
  void SetUp() override {
    InSong::SetUp();
    OpenOwnRoom();
    Join(ada, "sesame");
  }

  // Drops what the server sends while the connection stays open. The server therefore still takes
  // the player to be present and gives her a turn that she does not notice.
  void GoOffline() {
    server.Do([&] { server.between = [](auto&, auto&) {}; });
  }
  void WaitUntilPassedOver() {
    // Time advances in steps of one second, and the empty task lets the server act on each step.
    // It waits for 125 s in all, so that the unnoticed turn runs out.
    for (int second = 0; second < 125; ++second) {
      Time::Turn(1);
      server.Do([] {});
    }
  }
  void Reconnect() {
    // Messages must pass again before the line is cut, or the answers to the reconnecting client
    // would be lost too.
    server.Do([&] { server.between = nullptr; });
    server.CutLines();
  }
};

TEST_F(SkippedSong, ASongThatWaitedForAnothersIsExplained) {
  Guest ben(server, "Ben");
  Join(ben, "sesame");
  ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
  // Ada's song must be in the queue before the player adds hers, as the test relies on the order
  // Ada, Juno, Ben.
  Until("her song", [] { return room().Songs.size() == 1; });
  QueueFirstSong();
  ben.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
  ada.Send<CS_PacketGameStartReq>();
  WaitForTheRound();
  PlayUntil(3);
  GoOffline();
  // Ada's end gives the turn to Juno, who is cut off and does not start. The server passes her
  // over, and Ben is next.
  ada.Send<CS_PacketGameEndReq>();
  WaitUntilPassedOver();
  Reconnect();
  Until("Ben's turn", [&] { return room().Singers == std::vector{ben.usersn}; });
  WaitFor(kRoom + "BottomRight/SelectSong", 30);
  Tap(kRoom + "BottomRight/SelectSong");
  Until("the reason", [&] { return ShowsTip(kWhy); }, 2);
}

TEST_F(SkippedSong, ASingerReadsWhyTheNextSongWasSkipped) {
  QueueFirstSong();
  Begin();
  PlayUntil(3);
  // The first song ends in the ordinary way. The explanation below must therefore be about the
  // second one, which was still waiting when the connection failed.
  Lua("Room.GameEndReq(0)");
  WaitFor(kRoom + "BottomRight/SelectSong", 20);
  Seconds(1);
  QueueFirstSong();
  ada.Send<CS_PacketRoomSelectSongReq>([](auto& request) { request.song = 20023; });
  Seconds(1);
  GoOffline();
  WaitUntilPassedOver();
  Reconnect();
  Until("Ada's turn", [&] { return room().Singers == std::vector{ada.usersn}; });
  Seconds(3);
  Tap(kRoom + "BottomRight/SelectSong");
  Until("the reason", [&] { return ShowsTip(kWhy); }, 2);
}

TEST_F(SkippedSong, ASongThatEndedDuringADisconnectIsNotReportedAsSkipped) {
  QueueFirstSong();
  Begin();
  PlayUntil(45);
  GoOffline();
  // The server receives the song's end in the player's name while her client hears nothing, so she
  // finds the song gone from the queue although it was sung.
  server.Do(
      [&] { server.FindPlayer(usersn)->Ask<CS_PacketGameEndReq>(0, [](auto& end) { end.score = 100; }); });
  Seconds(1);
  Reconnect();
  WaitFor(kRoom + "BottomRight/SelectSong", 30);
  Seconds(3);
  Tap(kRoom + "BottomRight/SelectSong");
  // Twenty looks at intervals of 0.1 s cover the two seconds within which the other tests expect
  // the explanation.
  for (int tenth = 0; tenth < 20; ++tenth) {
    Seconds(0.1);
    EXPECT_FALSE(ShowsTip(kWhy));
  }
}

struct LateListener : InSong {
  // Lets the host of every room of one kind start the same song. Requests for both kinds of room
  // are made, so one loop serves karaoke rooms and anchors' studios.
  void SingInRoomsOf(ROOMKIND kind) {
    server.Do([&] {
      for (auto* room : Server::Rooms::All(server)) {
        if (room->info.roomkind != kind) continue;
        Session& host = *server.FindPlayer(room->info.mastersn);
        host.Ask<CS_PacketRoomSelectSongReq>(0, [](auto& request) { request.song = kSong; });
        host.Ask<CS_PacketAchorAddsongReq>(0, [](auto& request) { request.musicid = kSong; });
        host.Ask<CS_PacketGameStartReq>(0);
      }
    });
  }
};

TEST_F(LateListener, WithoutTheVoiceTheSongStartsAtItsCurrentPosition) {
  LossyConnection line(server);
  line.isDown = true;
  Seconds(3);  // until inhabitants have opened rooms
  EnterTheHall();
  SingInRoomsOf(ROOMKIND::ROOMKIND_KTV);
  // The songs have just begun, so the real time since this moment tells how far a song must be
  // when the listener gets in.
  const double start = Time::Real();
  Tap(kHall + "Left/Singing/Karaoke");
  Seconds(20);
  TapFirstCell(kHall + "Page/Scroll View/Grid");
  WaitForTheRound();
  Until("the song", [&] { return song->_isBegin; }, 40);
  // Without a voice to follow, the position has to come from the song's start. Whoever hears the
  // song 25 s after it began must be about 25 s into it, not at its beginning.
  EXPECT_NEAR(song->musicTime() - song->_waitTime, Time::Real() - start, 2);
}

TEST_F(LateListener, APlayerWhoEntersDuringASongHearsTheRest) {
  Seconds(3);  // until inhabitants have opened rooms
  EnterTheHall();
  // Both kinds of room are tried in one run, each with its own tab and window. Going back to the
  // hall at the end of each turn is what makes the next one possible.
  for (auto& [tab, kind, screen] :
       {std::tuple("Karaoke", ROOMKIND::ROOMKIND_KTV, "SingGameWindow/Container/"),
        std::tuple("Anchors", ROOMKIND::ROOMKIND_ANCHOR, "AnchorSingWindow/Container/")}) {
    SingInRoomsOf(kind);
    Tap(kHall + "Left/Singing/" + tab);
    // These 20 seconds make the listener late, so the client has to find its way into the middle
    // of the song.
    Seconds(20);
    TapFirstCell(kHall + "Page/Scroll View/Grid");
    song = WaitFor(std::string(screen) + "LyricController", 60)->Get<SingController>();
    PlayUntil(25);
    Shot(Format("late_{0}", tab));
    EXPECT_GT(BestLikeness(*this, *LeadTrack()), 0.6f) << tab;
    Tap(std::string(screen) + "TopLeft/Return");
    Tap("MessageBoxWindow/Mask/Background/OK");
    WaitFor(kHall + "BottomRight/Create");
  }
}

// Kicking a guest, handing over the room and losing a queued song must leave the running song
// alone. Only the host's kick of the singer herself ends it.
TEST_F(InSong, AMasterCanManageTheRoomWhileSinging) {
  OpenOwnRoom();
  QueueFirstSong();
  Begin();
  PlayUntil(1);
  Guest ada(server, "Ada"), ben(server, "Ben");
  for (Guest* guest : {&ada, &ben}) Join(*guest, "sesame");
  // The cells' names end in two digits, and the second is added at each use: "1" gives Ada's cell
  // and "2" Ben's, as the checks after the taps confirm.
  const std::string yes = "MessageBoxWindow/Mask/Background/OK",
                    people = kScreen + "TopRight/PlayersContainer/BG/",
                    cells = people + "Scroll View/PlayerGrid/player_1_0";
  Tap(kScreen + "TopRight/ButtonMenu");
  Tap(people + "TogglePlayers");
  Tap(cells + "1/ButtonKick");
  Tap(yes);
  Until("the kick", [&] { return !room().GetRole(ada.usersn); });
  EXPECT_TRUE(song->_isBegin);

  Tap(cells + "2");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Until("the new host", [&] { return room().RoomInfo->mastersn == ben.usersn; });
  Shot("host_in_song");
  Room::SelectSongReq(kSong);
  // The song being sung counts as part of the queue, so the next one makes two.
  Until("her next song", [] { return room().Songs.size() == 2; });
  // Ben is the host by now and may strike the singer's waiting song. The one she is singing must
  // stay, which leaves one entry.
  ben.Send<CS_PacketRoomDeleteSongReq>([&](auto& request) { request.usersn = usersn; });
  Until("that it is struck", [] { return room().Songs.size() == 1; });
  EXPECT_TRUE(song->_isBegin);
  EXPECT_TRUE(std::ranges::any_of(
      ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0),
      [](auto& line) { return line->content.find("from the queue") != line->content.npos; }));
  ben.Send<CS_PacketOperateSlotReq>([slot = room().SelfSlot()](auto& request) {
    request.slot = slot, request.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
  });
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  WaitFor(kHall + "BottomRight/Create");
  EXPECT_FALSE(Microphone::IsRecording());
}

TEST_F(InSong, AnAnchorsTalkIsHeardButNeverStartsASong) {
  // With the music off, the anchor's speech must keep its full volume, since the setting is meant
  // for songs.
  SoundController::Instance->SetMusicVolume(0);
  Guest ada(server, "Ada");
  int number = 0;
  server.Do([&] {
    Server::Anchors::Appoint(server, ada.usersn);
    number = Server::Anchors::OpenRoom(*server.FindPlayer(ada.usersn)).info.roomno;
  });
  Client::Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = number; });
  WaitFor(kStudio + "BottomRight/SelectSong");
  // Voice is handed to the room directly below, so the test first waits until the room is
  // receiving.
  Until("the relay", [] { return room().hasReceive.load(); });
  SungRecording words(0, 8, 8);
  int sent = 0;
  // Sends 32 blocks at intervals of 0.125 s, which makes four seconds. The same sound is used each
  // time, but its position moves on by its length, so that blocks of 100 would be placed at 0,
  // 100, 200. `sent` lives outside, so a second call continues where the first ended.
  auto talkForFourSeconds = [&] {
    for (int i = 0; i < 32; ++i, Seconds(0.125)) {
      auto block = words.GetAudioRecord(8)->audio;
      block->pos = std::exchange(sent, sent + block->length);
      room().ReceiveUdpMsg(Bytes(block->Encode()), static_cast<int>(block->Encode().size()));
    }
  };
  talkForFourSeconds();
  const auto& voice = room()._receiveAudioBuffer->Player()->m_AudioSource;
  EXPECT_TRUE(voice->IsPlaying());
  EXPECT_EQ(voice->volume, SingMix::Defaults().voice) << "only songs are off";

  ada.Send<CS_PacketAchorAddsongReq>([](auto& request) { request.musicid = kSong; });
  ada.Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>();
  song = WaitFor("AnchorSingWindow/Container/LyricController", 60)->Get<SingController>();
  // The song has to be loaded first. Otherwise it would fail to start for lack of its files, and
  // the check below would prove nothing.
  Until("the song", [&] { return song->_loadFinish; });
  talkForFourSeconds();
  // Speech from before the song carries no place in it, so it must not be taken for the singer's
  // first notes.
  EXPECT_FALSE(song->_isBegin);
}

TEST_F(InSong, TheAudienceSeesTheConnectionQualityOfASeniorAnchor) {
  constexpr int kSungOften = 20;
  Guest ada(server, "Ada");
  int number = 0;
  server.Do([&] {
    Server::Anchors::Appoint(server, ada.usersn);
    // The record is changed before the room opens. The two lists belong together: the song at one
    // index was sung as often as the number at the same index says.
    auto& kept = server.store.Get<Kept::Anchor>(ada.usersn);
    kept.songs = {kSong};
    kept.times = {kSungOften};
    number = Server::Anchors::OpenRoom(*server.FindPlayer(ada.usersn)).info.roomno;
  });
  Client::Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = number; });
  WaitFor(kStudio + "BottomRight/SelectSong");
  ada.Send<CS_PacketAchorAddsongReq>([](auto& request) { request.musicid = kSong; });
  ada.Ask<CS_PacketGameStartRes, CS_PacketGameStartReq>();
  song = WaitFor("AnchorSingWindow/Container/LyricController", 60)->Get<SingController>();
  // The level Ada reports travels through the server to the listener, where level 1 must select
  // the sign whose name ends in 1.
  ada.Send<CS_PacketIAMKAReq>([](auto& request) { request.level = 1; });
  Until("her line", [&] { return song->singerDelay->SpriteName() == "pic_wifi_s_1"; });
}
