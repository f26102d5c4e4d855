/*
 * Keeps child audio sources for reuse, so that sounds can overlap without a new node for each.
 * Play moves a source from _freelist to _busylist, and a timer moves it back after the clip. Each
 * source is in one of the two lists, so a change of loop, mute or volume walks both.
 */
#include "client/world/sound/effect_source.hpp"

#include "client/core/timer_manager.hpp"

CLASS(EffectSource, LuaBehaviour);
FIELDS(EffectSource, _minsize);
METHODS(EffectSource, Loop, SetLoop, Mute, SetMute, Volume, SetVolume);

void EffectSource::Wake() {
  LuaBehaviour::Wake();
  addSound();
}

void EffectSource::addSound() {
  SCRIPTED(EffectSource, addSound);
  for (int i = 0; i < _minsize; ++i) {
    auto* source = (new Node("SoundEffect", node))->Add<AudioSource>();
    Apply(*source);
    _freelist.push_back(source);
  }
}

AudioSource* EffectSource::getAudioSource() {
  SCRIPTED(EffectSource, getAudioSource);
  // `_minsize` must be above 0, else the list stays empty and front() below is undefined.
  if (_freelist.empty()) addSound();
  _busylist.push_back(_freelist.front());
  _freelist.erase(_freelist.begin());
  return _busylist.back().get();
}

void EffectSource::Play(std::shared_ptr<AudioClip> clip) {
  SCRIPTED(EffectSource, Play, clip);
  Ref<AudioSource> source = getAudioSource();
  source->clip = clip;
  source->Play();
  // A clip of 2 seconds gives its source back after 2.1. The timer may outlast this object, hence
  // the test of `self`.
  TimerManager::Instance().AddTimer(clip->Length() + 0.1f, [self = Ref<EffectSource>(this), source](Args) {
    if (self) self->waiteAudioEnd(source);
  });
}

void EffectSource::waiteAudioEnd(Ref<AudioSource> source) {
  SCRIPTED(EffectSource, waiteAudioEnd, source);
  // Only a source that was still busy goes back, so none is listed as idle twice.
  if (std::erase(_busylist, source)) _freelist.push_back(source);
}

void EffectSource::Stop(std::shared_ptr<AudioClip> clip) {
  SCRIPTED(EffectSource, Stop, clip);
  for (auto& source : _busylist)
    if (source->clip == clip) source->Stop();
}

float EffectSource::getLastEffectTime() {
  SCRIPTED(EffectSource, getLastEffectTime);
  // With 2 and 1.5 seconds left on two sources the answer is 2; with nothing playing it stays 0.
  double last = 0;
  for (auto& source : _busylist)
    if (source->IsPlaying()) last = std::max(last, source->clip->Length() - source->Time());
  return static_cast<float>(last);
}

void EffectSource::Apply(AudioSource& source) const {
  source.loop = _loop, source.mute = _mute, source.volume = _volume;
}

void EffectSource::ApplyToAllSources() {
  for (auto* list : {&_busylist, &_freelist})
    for (auto& source : *list) Apply(*source);
}

void EffectSource::SetLoop(bool value) { _loop = value, ApplyToAllSources(); }
void EffectSource::SetMute(bool value) { _mute = value, ApplyToAllSources(); }
void EffectSource::SetVolume(float value) { _volume = value, ApplyToAllSources(); }
