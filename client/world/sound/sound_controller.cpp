/*
 * Runs a playlist of background music as one routine, and puts songs, song previews and effects on
 * separate sources. PlayRandomBackground and PlayBackground choose mBgIndex, then
 * StartBackgroundMusic replaces the running StartBgMusic, which loads the track, calls PlayBgAudio
 * and watches for its end to move on. mBGPause tells that routine that a silent source is paused
 * rather than finished. Effects try a native sound id first, then a kept clip, then a load on
 * demand. Wake has to build the sources before initialize sets their volumes.
 */
#include "client/world/sound/sound_controller.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/world/sound/audio_centers.hpp"
#include "client/world/sound/music_box.hpp"
#include "client/world/sound/singing_mixers.hpp"
#include "engine/base/random.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/sound_card.hpp"

CLASS(SoundController, LuaBehaviour);
FIELDS(SoundController, Instance, mBGPause, mBgIndex, mBgMusics, mBgNames, onMusicPlaying);
METHODS(SoundController, IsPlayingAccompany, Clip, MusicClip, CurrentAudio, CurrentMusicAudio,
        IsPlayeringShortClip, SetIsPlayeringShortClip, BgAudio, MusicAudioOrigin, MusicAudioAccompany,
        EffectAudio, UserSound, CurrBgMusicID);

namespace {
constexpr int kOwnSongs = 10000;  // songs of matches have higher ids than background music
constexpr int kInstalled = 100;   // accompaniments in the playlist have lower ids, and are downloaded

bool IsLoading(const std::shared_ptr<AudioClip>& clip) {
  return clip && clip->GetState() == AudioClip::State::Loading;
}

// Ids above 10000 or below 100 lie in optional folders, the rest in the plain one: 10001 gives
// Optional_2/music/10001.mp3, 50 gives Optional/MusicBg/50.mp3, and both 100 and 10000 give
// MusicBg.
std::string TrackPath(int id) {
  const char* folder = id > kOwnSongs ? "Optional_2/music" : id < kInstalled ? "Optional/MusicBg" : "MusicBg";
  return Format("{0}/{1}.mp3", folder, id);
}

// The result gets a value once the file is here: its clip, or null if the download failed.
std::shared_ptr<std::optional<std::shared_ptr<AudioClip>>> FetchTrack(Node* owner, int id) {
  // The outer optional tells waiting from done, the inner pointer success from failure. The
  // callback holds a copy of the shared pointer, so a late answer has somewhere to go even if the
  // waiting routine was stopped.
  auto track = std::make_shared<std::optional<std::shared_ptr<AudioClip>>>();
  OptionalFiles::Fetch(owner, TrackPath(id), [track, id](bool isHere) {
    *track = isHere ? Common::ResourceLoader::Load<AudioClip>(TrackPath(id)) : nullptr;
  });
  return track;
}

std::shared_ptr<AudioClip> LoadEffect(std::uint32_t id) {
  auto clip = Common::ResourceLoader::Load<AudioClip>(Format("Sound/{0}.mp3", id));
  if (!clip) LogError(Format("Load sound : {0}.mp3 fail!", id));
  return clip;
}
}  // namespace

void SoundController::Wake() {
  LuaBehaviour::Wake();
  Instance = this;
  // The background source sits on the node tagged Managers, or on this node when none is found, so
  // OnDestroy leaves it alone.
  Node* managers = node->tag == "Managers" ? node : World::FindByTag("Managers").get();
  mBgAudio = (managers ? managers : node)->GetOrAdd<AudioSource>();
  if (auto mixer = MusicManager::Mixer()) mBgAudio->group = mixer->FindGroup("music");

  for (auto [name, source] : {std::pair("MusicOrigin", &mMOAudio), std::pair("MusicAccompany", &mMAAudio)}) {
    auto* place = new Node(name);
    World::KeepAcrossScenes(place);
    *source = place->Add<AudioSource>();
    place->Add<SingBgSetMixer>();
  }
  auto* effects = new Node("SoundEffect");
  World::KeepAcrossScenes(effects);
  mSoundAudio = effects->Add<EffectSource>();
  mUserSound = effects->Add<AudioSource>();
  initialize();
  Listen(MH_RESET, MA_RESET, {this, &SoundController::AppReset});
}

void SoundController::OnDestroy() {
  // These nodes are kept across scenes and have to be destroyed by hand. mUserSound needs no
  // entry, as it shares the node of mSoundAudio.
  for (Node* part : {mMOAudio ? mMOAudio->node : nullptr, mMAAudio ? mMAAudio->node : nullptr,
                     mSoundAudio ? mSoundAudio->node : nullptr})
    if (part) Destroy(part);
  LuaBehaviour::OnDestroy();
}

void SoundController::initialize() {
  SCRIPTED(SoundController, initialize);
  Run(LoadEffectsSoon(), "LoadEffectsSoon");
  SetBgList();
  SetBackVolume(Settings::GetFloat("BgVolume", 0.7f));
  SetMusicVolume(Settings::GetFloat("MusicVolume", 0.7f));
  mSoundEffectVolume = Settings::GetFloat("MusicEffect", 0.7f);
}

// Preloads effects, as hit sounds need low latency, but only after the first window.
Routine SoundController::LoadEffectsSoon() {
  co_await Seconds(0.5);
  LoadEffects();
}

void SoundController::LoadEffects() {
  auto& table = DataManager::Instance()._soundEffectDatas;
  // Returning with the flag unset lets the next PlaySoundEffect try again; once the table has
  // rows, the flag keeps the loading to a single pass.
  if (effectsAreLoaded || table->Count() == 0) return;  // the tables may come later
  effectsAreLoaded = true;
  for (auto [id, row] : table->GetUnits()) {
    auto number = static_cast<std::uint32_t>(row->id);
    std::string path = Common::ResourceManager::GetFilePath(Format("UnPackage/Sound/{0}.mp3", number));
    // Zero means no native sound: loadAssetSound is tried first, then loadSound, and an empty path
    // skips both.
    int native = path.empty() ? 0 : AudioCenterHelper::loadAssetSound(path);
    if (!native && !path.empty()) native = AudioCenterHelper::loadSound(path);
    if (native) {
      LogInfo("Load SoundPool sound : " + path + " succeed!");
      mSoundEffectsId[number] = native;
    } else if (row->isCache) {
      if (auto clip = LoadEffect(number)) mSoundEffects[number] = clip;
    }
  }
}

void SoundController::SetBackVolume(float volume) {
  SCRIPTED(SoundController, SetBackVolume, volume);
  mBgAudio->volume = Clamp01(volume);
  Settings::SetFloat("BgVolume", mBgAudio->volume);
}

void SoundController::SetMusicVolume(float volume) {
  SCRIPTED(SoundController, SetMusicVolume, volume);
  mMOAudio->volume = mMAAudio->volume = volume;
  Settings::SetFloat("MusicVolume", volume);
}

void SoundController::ResetVolume() {
  SCRIPTED(SoundController, ResetVolume);
  float volume = Settings::GetFloat("BgVolume", 0);
  mBgAudio->volume = volume < 0 ? 1 : volume;
  mSoundEffectVolume = Settings::GetFloat("MusicEffect", 0.7f);
  mSoundAudio->SetVolume(mSoundEffectVolume);
}

void SoundController::SetBgList() { SCRIPTED(SoundController, SetBgList); }

// Besides answering, this stops music that is playing when the switch is on. `off` is captured by
// reference and read right after the call, so the answer relies on ExecuteAction running `stop`
// before it returns.
bool SoundController::IsMusicSwitchedOff() {
  bool off = false;
  auto stop = [&] {
    off = true;
    if (mBgAudio->IsPlaying()) StopBackground();
  };
  GlobalSwitchManager::Instance().ExecuteAction("taiguo", 0, stop, false);
  return off;
}

void SoundController::StopRoutineOfBackground() {
  if (_startBgMusic) Routines::Stop(_startBgMusic);
  _startBgMusic = nullptr;
}

void SoundController::StartBackgroundMusic(float delay) {
  // The old routine goes first, or two of them would load and play on the same source. With an
  // empty playlist nothing new starts, which also keeps trackAt from indexing an empty list.
  StopRoutineOfBackground();
  if (!mBgMusics.empty()) _startBgMusic = Run(StartBgMusic(delay), "StartBgMusic");
}

void SoundController::PlayRandomBackground(float delay) {
  SCRIPTED(SoundController, PlayRandomBackground, delay);
  if (IsMusicSwitchedOff()) return;
  mBGPause = false;
  std::vector<int> atHand;  // tracks that need no download
  for (int i = 0; i < std::ssize(mBgMusics); ++i)
    if (OptionalFiles::AreHere(TrackPath(mBgMusics[i]))) atHand.push_back(i);
  if (!atHand.empty()) mBgIndex = atHand[Random(0, static_cast<int>(atHand.size()))];
  StartBackgroundMusic(delay);
}

void SoundController::PlayBackground(int site, bool ignorePause, float delay) {
  SCRIPTED(SoundController, PlayBackground, site, ignorePause, delay);
  if (IsMusicSwitchedOff() || (!ignorePause && mBGPause)) return;
  mBGPause = false;
  if (site == 0 && mBgAudio->clip) {
    PlayBgAudio();
  } else {
    int count = std::max(1, static_cast<int>(mBgMusics.size())), step = site > 0 ? 1 : site < 0 ? -1 : 0;
    if (step) mBgAudio->SetTime(0);
    // Adding count keeps the sum from going negative on a step back: with 5 tracks, index 0 and
    // step -1 give 4, while index 4 and step 1 give 0.
    mBgIndex = (mBgIndex + step + count) % count;
    StartBackgroundMusic(delay);
  }
  if (MusicBox::Instance) MusicBox::Instance->SetPlayMode(true);
}

Routine SoundController::StartBgMusic(float delay) {
  SCRIPTED_ROUTINE(SoundController, StartBgMusic, delay);
  constexpr double kProgressEvery = 1, kLoadsAhead = 20;  // seconds
  auto count = [&] {
    return std::max(1, static_cast<int>(mBgMusics.size()));
  };  // scripts may change the list
  auto trackAt = [&](int index) { return mBgMusics.at(static_cast<std::size_t>(index % count())); };
  auto fetch = [&](int index) { return FetchTrack(node, trackAt(index)); };
  auto canCome = [&](int index) {
    return !Common::ResourceManager::ResourceUrl.empty() || OptionalFiles::AreHere(TrackPath(trackAt(index)));
  };
  // Skips tracks that do not load, for one round of the playlist at most.
  for (int lost = 0;; mBgIndex = (mBgIndex + 1) % count()) {
    if (!canCome(mBgIndex)) {
      // `continue` still advances mBgIndex. With 3 tracks and a start at 1, the tries are 1, 2 and
      // 0, and the third loss ends the routine.
      if (++lost >= count()) co_return;
      continue;
    }
    auto track = fetch(mBgIndex);
    mBgAudio->clip = nullptr;
    while (!track->has_value()) co_await NextFrame();
    auto clip = mBgAudio->clip = **track;
    // The preloaded clip is let go only now that mBgAudio holds the new one, so a track fetched
    // ahead keeps a holder through the switch.
    nextTrack = nullptr;
    if (delay > 0) co_await Seconds(std::exchange(delay, 0.0f));
    while (IsLoading(clip)) co_await NextFrame();
    if (clip && clip->IsLoaded()) break;
    LogError("The background music goes on without " + CurrBgMusicID());
    mBgAudio->clip = nullptr;
    if (++lost >= count()) co_return;
  }
  while (mBGPause) co_await NextFrame();
  PlayBgAudio();

  // Checks for the end in each frame and preloads the next track, to avoid a gap between them.
  decltype(fetch(0)) next;
  for (double shownAt = -kProgressEvery; mBgAudio->clip;) {
    // A source that is silent without mBGPause has reached its end. PlayBackground stops the
    // current routine and starts a new one for the next track, so nothing may follow but the
    // return.
    if (!mBgAudio->IsPlaying() && !mBGPause) {
      PlayBackground(1, true, 0);
      co_return;
    }
    const double time = mBgAudio->Time(), length = mBgAudio->clip->Length();
    // With a track of 200 s the fetch begins once the time passes 180 s, and `next` being set
    // keeps it to one request. trackAt wraps the index after the last track.
    if (length - time < kLoadsAhead && !next && canCome(mBgIndex + 1)) next = fetch(mBgIndex + 1);
    // Stays null until the download ends, then holds the clip for the routine that plays it.
    if (next) nextTrack = next->value_or(nullptr);
    if (MusicBox::Instance && std::abs(time - shownAt) >= kProgressEvery) {
      shownAt = time;
      MusicBox::Instance->UpdateProgress(static_cast<float>(time / length));
    }
    co_await NextFrame();
  }
}

void SoundController::PlayBgAudio() {
  SCRIPTED(SoundController, PlayBgAudio);
  StopSong();
  mMAAudio->clip = mMOAudio->clip = nullptr;  // frees a megabyte or two
  mBGPause = false;
  if (!mBgAudio->IsPlaying()) mBgAudio->Play();
  if (MusicBox::Instance) MusicBox::Instance->SetMusicName(CurrBgMusicID());
}

void SoundController::SetBackgroundProgress(float rate) {
  SCRIPTED(SoundController, SetBackgroundProgress, rate);
  if (mBgAudio->clip) mBgAudio->SetTime(mBgAudio->clip->Length() * Clamp01(rate));
}

void SoundController::PauseBackground() {
  SCRIPTED(SoundController, PauseBackground);
  // Without the flag, StartBgMusic would take the paused source for a finished track and go to the
  // next.
  mBGPause = true;
  mBgAudio->Pause();
}

void SoundController::StopBackground() {
  SCRIPTED(SoundController, StopBackground);
  // A routine still waiting for its download would otherwise set a clip and play it after the
  // stop.
  StopRoutineOfBackground();
  mBgAudio->Stop();
  mBgAudio->clip = nextTrack = nullptr;
}

std::string SoundController::CurrBgMusicID() {
  // mBgNames runs parallel to mBgMusics. An index past its end gives an empty name, as does a
  // negative one, which turns into a huge unsigned number.
  auto index = static_cast<std::size_t>(mBgIndex);
  return index < mBgNames.size() ? mBgNames[index] : "";
}

void SoundController::PlayIfSilent() {
  SCRIPTED_STATIC(SoundController, PlayIfSilent);
  if (Instance && !Instance->mBgAudio->IsPlaying()) Instance->PlayRandomBackground(0);
}

void SoundController::StopSong() {
  SCRIPTED(SoundController, StopSong);
  mMAAudio->Stop();
  mMOAudio->Stop();
}

void SoundController::ResyncSong(double place) {
  const auto song = CurrentMusicAudio();
  // Looped songs are left alone, and so is a gap that LastingGap reports as 0. Otherwise the
  // playing tracks jump to the same place, which keeps voice and accompaniment together.
  if (!song->IsPlaying() || song->loop || songSlip.LastingGap(song->Time() - place) == 0) return;
  for (const auto& track : {mMOAudio, mMAAudio})
    if (track->IsPlaying()) track->SetTime(place + SoundStartDelay());
}

Maybe<AudioSource> SoundController::CurrentAudio() {
  return mBgAudio->IsPlaying() ? mBgAudio.get() : CurrentMusicAudio().get();
}

Routine SoundController::PlayDanceMusicSongShort(int id) {
  SCRIPTED_ROUTINE(SoundController, PlayDanceMusicSongShort, id);
  co_await PlaySongPreview(Format("Optional_2/music/{0}.mp3", id),
                           MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(id)));
}

Routine SoundController::PlaySingMusicSongShort(int id) {
  SCRIPTED_ROUTINE(SoundController, PlaySingMusicSongShort, id);
  co_await PlaySongPreview(Format("Optional/SingSongs/{0}.mp3", id),
                           MusicManager::Instance().GetSingSongData(static_cast<std::uint32_t>(id)));
}

Routine SoundController::PlaySongPreview(std::string path, std::shared_ptr<SongData> song) {
  if (!song) co_return;
  const int start = song->PreviewStart(), end = song->PreviewEnd();
  co_await Seconds(0.5);
  // Each call has its own `answer`, since an earlier preview may load late.
  auto answer = std::make_shared<std::optional<Value>>();
  Common::ResourceLoader::LoadOptionalAsync(path, "AudioClip", [answer](Value clip) { *answer = clip; });
  while (!answer->has_value()) co_await NextFrame();
  LoadMoAudioCallBack(**answer);
  while (IsLoading(m_ShortClip)) co_await NextFrame();
  if (!m_ShortClip || !m_ShortClip->IsLoaded()) co_return;
  StopSong();
  mMOAudio->clip = std::exchange(m_ShortClip, nullptr);
  // Pausing rather than stopping keeps the music's clip and position, and sets mBGPause so that
  // the playlist does not advance.
  PauseBackground();
  m_IsPlayingShortClip = true;
  for (;;) {
    mMOAudio->SetTime(start);
    if (!mMOAudio->IsPlaying()) mMOAudio->Play();
    // A preview from 30 to 45 starts over after 15 s. If the end is not after the start, the wait
    // is 1 s, so the loop cannot spin without waiting.
    co_await Seconds(std::max(1, end - start));
  }
}

void SoundController::LoadMoAudioCallBack(Value obj) {
  SCRIPTED(SoundController, LoadMoAudioCallBack, obj);
  m_ShortClip =
      obj.IsNone() ? nullptr : std::dynamic_pointer_cast<AudioClip>(obj.To<std::shared_ptr<Asset>>());
}

void SoundController::AddSoundEffect(std::uint32_t id, std::shared_ptr<AudioClip> clip) {
  SCRIPTED(SoundController, AddSoundEffect, id, clip);
  // Replaces an earlier clip of that id, but an id with a native sound still plays that one, as
  // PlaySoundEffect looks there first.
  mSoundEffects[id] = clip;
}

void SoundController::PlaySoundEffect(std::uint32_t id) {
  SCRIPTED(SoundController, PlaySoundEffect, id);
  LoadEffects();
  if (auto native = mSoundEffectsId.find(id); native != mSoundEffectsId.end())
    return AudioCenterHelper::playSound(native->second, mSoundEffectVolume);
  if (auto kept = mSoundEffects.find(id); kept != mSoundEffects.end()) return mSoundAudio->Play(kept->second);
  if (!DataManager::Instance()._soundEffectDatas->ContainsKey(static_cast<int>(id)))
    return LogError(Format("Invalid sound effect id : {0}", id));
  if (auto clip = LoadEffect(id)) mSoundAudio->Play(clip);
}

void SoundController::Silent(bool mute, float time) {
  SCRIPTED(SoundController, Silent, mute, time);
  // An earlier timer would end the new muting too soon: after a call with 5 and another one 3
  // later, also with 5, the sound returns at 8, not at 5.
  CancelCalls("StopSilent");
  if (!mute) return StopSilent();
  mBgAudio->mute = true;
  mSoundAudio->SetMute(true);
  CallLater("StopSilent", time);
}

void SoundController::StopSilent() {
  SCRIPTED(SoundController, StopSilent);
  mBgAudio->mute = false;
  mSoundAudio->SetMute(false);
}

void SoundController::AppReset(Args args) {
  SCRIPTED(SoundController, AppReset, args);
  StopBackground();
  StopSong();
}
