/*
 * Plays clips through a Voice and places them around the current listener. While a voice plays or
 * has ended, it holds the position; otherwise `frame` does, and both count only as long as
 * `current` equals `clip`. A changed clip therefore reads as stopped at once, though LateUpdate
 * drops the old voice later. Changed fields also reach a playing voice in LateUpdate.
 */
#include "engine/sound/audio_source.hpp"

#include "engine/objects/node.hpp"

CLASS(AudioSource, Component);
FIELDS(AudioSource, clip, volume, loop, mute, playWhenShown, range, highPass, resonance, group);
MAY_BE_NONE(AudioSource, clip);
MAY_BE_NONE(AudioSource, group);
METHODS(AudioSource, Play, Pause, Stop, IsPlaying, Time, SetTime, Frame, SetFrame);
CLASS(AudioListener, Component);

static std::vector<AudioListener*> listeners;

Maybe<AudioListener> AudioListener::Current() { return listeners.empty() ? nullptr : listeners.back(); }
void AudioListener::OnEnable() { listeners.push_back(this); }
void AudioListener::OnDisable() { std::erase(listeners, this); }

Playback AudioSource::CurrentPlayback() const {
  Playback how{loop, 0, 0, highPass, resonance, group};
  float heard = mute ? 0 : Clamp01(volume), side = 0;
  if (const auto ears = range > 0 ? AudioListener::Current() : nullptr) {
    Vector3 away = node->Position() - ears->node->Position();
    float near = 1 - Clamp01(glm::length(away) / range);
    // The volume falls with the square: at half the range `near` is 0.5 and a quarter remains.
    heard *= near * near;
    side = glm::dot(Normalized(away), ears->node->Right()) * 0.7f;  // never in one ear alone
  }
  // With the sound fully to the right, `side` is 0.7: the left ear gets 0.3 of the volume, the
  // right ear all of it.
  how.left = heard * std::min(1.0f, 1 - side);
  how.right = heard * std::min(1.0f, 1 + side);
  return how;
}

void AudioSource::Play() {
  if (!clip || !IsActive()) return;
  if (IsPlaying() || Frame() >= clip->Frames()) SetFrame(0);
  int from = Frame();
  current = clip;
  voice.Play(clip, from, CurrentPlayback());
}

void AudioSource::Pause() {
  if (!IsPlaying()) return;
  voice.Stop();
  // Taken before the voice is replaced below, as the position would be lost with it.
  frame = static_cast<int>(voice.Position());
  voice = {};
}

void AudioSource::Stop() {
  voice = {};
  frame = 0;
}

bool AudioSource::IsPlaying() const { return current == clip && voice.IsPlaying(); }

int AudioSource::Frame() const {
  if (current != clip) return 0;
  return voice.IsPlaying() || voice.HasEnded() ? static_cast<int>(voice.Position()) : frame;
}

void AudioSource::SetFrame(int to) {
  // Asked first, since the next lines replace the voice and `current`, on which IsPlaying depends.
  bool plays = IsPlaying();
  voice = {};
  current = clip;
  frame = std::max(to, 0);
  if (plays) voice.Play(clip, frame, CurrentPlayback());
}

double AudioSource::Time() const {
  if (!clip || current != clip) return 0;
  return (voice.IsPlaying() || voice.HasEnded() ? voice.Position() : frame) / clip->Rate();
}

void AudioSource::SetTime(double seconds) {
  if (clip) SetFrame(static_cast<int>(std::lround(seconds * clip->Rate())));
}

void AudioSource::OnEnable() {
  if (playWhenShown) Play();
}

void AudioSource::LateUpdate() {
  if (current != clip) {
    Stop();
    current = nullptr;  // frees the memory of a long clip
  } else if (voice.IsPlaying()) {
    voice.Set(CurrentPlayback());
  }
}

void AudioSource::OnDisable() { Stop(); }
