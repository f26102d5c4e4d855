#pragma once
#include "client/net/ears.hpp"
#include "client/world/sound/effect_source.hpp"
#include "engine/base/held.hpp"
#include "engine/sound/clock_drift.hpp"

class SongData;

// The game's sound: background music with its playlist, the song of a match or of karaoke as two tracks,
// effects by id, and the voices of players. Saves the volumes of the music. Scripts fill the playlist.
class SoundController : public LuaBehaviour, public Ears {
 public:
  static inline Ref<SoundController> Instance;

  CallbackList<float> onMusicPlaying;
  bool mBGPause = false;
  int mBgIndex = 0;
  std::vector<int> mBgMusics;
  std::vector<std::string> mBgNames;

  // Volumes, 0 to 1
  void SetBackVolume(float volume);
  void SetMusicVolume(float volume);
  void ResetVolume();

  // Background music
  void SetBgList();
  void PlayRandomBackground(float delay);
  void PlayBackground(int site, bool ignorePause, float delay);  // `site`: 1 next, -1 previous, 0 resumes
  Routine StartBgMusic(float delay);
  void PlayBgAudio();
  void SetBackgroundProgress(float rate);
  void PauseBackground();
  void StopBackground();
  std::string CurrBgMusicID();
  static void PlayIfSilent();  // starts the music if none plays

  // Songs
  void StopSong();
  void ResyncSong(double place);  // call each frame: resynchronises after stutters of the sound card
  bool IsPlayingAccompany() { return mMAAudio->IsPlaying(); }
  Held<AudioClip> Clip() { return mBgAudio->clip; }
  Held<AudioClip> MusicClip() { return CurrentMusicAudio()->clip; }
  Maybe<AudioSource> CurrentAudio();
  Maybe<AudioSource> CurrentMusicAudio() { return mMAAudio->IsPlaying() ? mMAAudio.get() : mMOAudio.get(); }
  Routine PlayDanceMusicSongShort(int id);  // loops the song's preview; started and stopped by name
  Routine PlaySingMusicSongShort(int id);
  bool IsPlayeringShortClip() const { return m_IsPlayingShortClip; }
  void SetIsPlayeringShortClip(bool value) { m_IsPlayingShortClip = value; }
  void LoadMoAudioCallBack(Value obj);

  // Effects
  void AddSoundEffect(std::uint32_t id, std::shared_ptr<AudioClip> clip);
  void PlaySoundEffect(std::uint32_t id);
  void Silent(bool mute, float time);  // mutes background music and effects
  void StopSilent();

  Maybe<AudioSource> BgAudio() { return mBgAudio.get(); }
  Maybe<AudioSource> MusicAudioOrigin() { return mMOAudio.get(); }  // the track with the voice
  Maybe<AudioSource> MusicAudioAccompany() { return mMAAudio.get(); }
  Maybe<EffectSource> EffectAudio() { return mSoundAudio.get(); }
  Maybe<AudioSource> UserSound() { return mUserSound.get(); }  // voice messages, and the voice in tutorials

  void AppReset(Args args);
  void Wake() override;
  void OnDestroy() override;

 private:
  void initialize();
  void LoadEffects();
  Routine LoadEffectsSoon();
  bool IsMusicSwitchedOff();  // in one edition the music can be turned off for all
  void StartBackgroundMusic(float delay);
  void StopRoutineOfBackground();
  Routine PlaySongPreview(std::string path, std::shared_ptr<SongData> song);

  Ref<AudioSource> mBgAudio, mMOAudio, mMAAudio, mUserSound;
  Ref<EffectSource> mSoundAudio;
  std::map<std::uint32_t, std::shared_ptr<AudioClip>> mSoundEffects;
  std::map<std::uint32_t, int> mSoundEffectsId;
  float mSoundEffectVolume = 1;
  Held<AudioClip> m_ShortClip, nextTrack;
  ClockDrift songSlip;
  bool m_IsPlayingShortClip = false, effectsAreLoaded = false;
  RoutineHandle _startBgMusic;
};
