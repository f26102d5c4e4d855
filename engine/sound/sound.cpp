/*
 * Mixes all playing voices into stereo and keeps the clock of what has been heard. RenderTo does
 * the work block by block: it runs the registered steps, lets each voice queue pieces of its clip,
 * renders, and then collects the finished pieces. It is driven by a card's callback, by the
 * world's frames when there is no card, or by Sound::Render. Voices, clock and idle library
 * objects live in one Library under one mutex. That mutex is not recursive, so the State and
 * Library methods expect it to be held, while the public functions take it.
 */
#include "engine/sound/sound.hpp"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>
#include <SDL.h>
#include <alsa/asoundlib.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <stdexcept>

#include "engine/base/log.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/filters.hpp"
#include "engine/sound/heard_clock.hpp"
#include "engine/sound/sound_card.hpp"
#include "engine/sound/stand_in_card.hpp"

// The mixer library renders on request: for the sound card, for each frame of the world, or for a test. Calls
// to it are made under one lock. Clips are queued in small pieces shortly before they are due, so that
// positions are exact to the sample and a clip can still be written while it plays.

namespace {

constexpr int kBlock = 256;   // frames rendered at a time
constexpr int kAhead = 64;    // frames of a clip that the library reads ahead
constexpr int kDevice = 512;  // frames per request of a sound card

// The library returns only the number of a finished buffer, so its length is kept here.
struct Piece {
  ALuint buffer;
  int count;  // frames
};

}  // namespace

// Shared by a Voice and the mixer's list. When playback ends the list drops it, but the Voice can
// still ask for its position and whether it ended.
struct Voice::State {
  std::shared_ptr<AudioClip> clip;
  Playback how;
  int next = 0;  // next frame of the clip to queue
  bool isPlaying = false, hasEnded = false;
  int start = 0;              // frame of the clip where playback began
  std::int64_t played = 0;    // frames played since `start`
  std::int64_t finished = 0;  // frames of finished pieces
  double heard = 0;           // last position returned; never decreases, not even by rounding

  ALuint source = 0;
  int appliedChanges = 0;  // `changes` of the mixer's parameters when applied
  // In the same order as the source's queue, the oldest first.
  std::deque<Piece> pieces;
  HighPass filters[2];
  // Starts at 0, so the first high-pass above 0 always tunes the filters.
  std::pair<float, float> tunedTo;  // hertz and resonance
  std::unique_ptr<PitchShifter> shifter;
  int shifterSize = 0, shifterOverlap = 0;

  void Feed();
  void Advance();
  void Release();
  void Apply();
  bool Fill(float* samples, int count);
  int ReadStereo(int frame, int count, float* samples) const;
  std::vector<float> ReadMono(int frame, int count) const;
  void ShiftPitch(float* samples, int count);
};

namespace {

struct Library {
  Library();
  void RenderTo(float* out, int frames);
  void ApplyReverb(const MixerParameters& parameters);

  std::mutex mutex;
  ALCdevice* device = nullptr;
  std::vector<std::shared_ptr<Voice::State>> voices;
  std::vector<ALuint> sources, buffers;  // idle ones, for reuse
  std::vector<void (*)(int)> steps;
  std::int64_t made = 0;  // frames rendered
  HeardClock heard;
  SDL_AudioDeviceID card = 0;
  double cardDelay = 0;
  double reopensAt = 0;  // when to look for a lost card again, by Now(); 0: none is lost
  // Grows whenever all devices are closed, so that holders of a device number can tell that it is
  // void.
  int lost = 0;
  const StandInCard* standIn = nullptr;
  bool HasCard() const { return card || standIn; }
  bool isPaused = false;

  // Whose parameters the reverb has now. Once set it is not cleared, so rendering goes on without
  // voices and the reverb can fade out.
  const MixerParameters* reverbOf = nullptr;
  int reverbChanges = -1;
  ALuint reverbSlot = 0, reverb = 0, direct = 0, send = 0;
};

// Keeps the mixer library from opening sound cards itself. Set before any thread starts, since setenv is not
// thread-safe.
[[maybe_unused]] const int onlyMixes = setenv("ALSOFT_DRIVERS", "null", 0);

// Sends ALSA's messages to the log; without a card it would fill the terminal.
void LogAlsaMessage(const char*, int, const char*, int, const char* format, ...) {
  char text[256];
  va_list values;
  va_start(values, format);
  std::vsnprintf(text, sizeof text, format, values);
  va_end(values);
  LogInfo(std::string("ALSA: ") + text);
}
[[maybe_unused]] const int tellsLog = snd_lib_error_set_handler(&LogAlsaMessage);

Library& Lib() {
  static auto* library = new Library;  // never freed: a sound card may use it until the end
  return *library;
}

double Now() {  // real time, even when a test changes the game's clock, or that of a StandInCard
  if (Lib().standIn) return Lib().standIn->now;
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Opens a loopback device, which plays nothing itself and renders only when asked. If this throws,
// the next call of Lib() tries again.
Library::Library() {
  device = alcLoopbackOpenDeviceSOFT(nullptr);
  // Pairs of name and value, ended by 0. The library's limiter is off, since RenderTo bends the
  // peaks with SoftClip.
  const ALCint settings[] = {ALC_FORMAT_CHANNELS_SOFT,
                             ALC_STEREO_SOFT,
                             ALC_FORMAT_TYPE_SOFT,
                             ALC_FLOAT_SOFT,
                             ALC_FREQUENCY,
                             Sound::kRate,
                             ALC_HRTF_SOFT,
                             ALC_FALSE,
                             ALC_OUTPUT_LIMITER_SOFT,
                             ALC_FALSE,
                             0};
  ALCcontext* context = device ? alcCreateContext(device, settings) : nullptr;
  if (!context || !alcMakeContextCurrent(context))
    throw std::runtime_error("the sound library did not start");

  std::atexit([] {  // else the sound library complains at exit
    // Before the lock, because closing the card waits for a callback that needs the same mutex.
    Sound::Close();
    std::scoped_lock lock(Lib().mutex);
    ALCcontext* last = alcGetCurrentContext();
    // A context must not be current when it is destroyed.
    alcMakeContextCurrent(nullptr);
    alcDestroyContext(last);
    alcCloseDevice(Lib().device);
  });

  alGenAuxiliaryEffectSlots(1, &reverbSlot);
  alGenEffects(1, &reverb);
  alEffecti(reverb, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
  // One pair of filters serves all voices: a source copies a filter's values when it is attached,
  // so Apply can set them anew for each voice.
  for (ALuint* filter : {&direct, &send}) {
    alGenFilters(1, filter);
    alFilteri(*filter, AL_FILTER_TYPE, AL_FILTER_LOWPASS);
  }
}

// 20 decibels are a factor of 10, so -20 gives 0.1; from -80 down it is silence.
float DecibelsToGain(float value) { return value <= -80 ? 0 : std::pow(10.0f, value / 20); }
// Millibels are hundredths of a decibel: -2000 gives 0.1, and from -10000 down it is silence.
float MillibelsToGain(float value) { return value <= -10000 ? 0 : std::pow(10.0f, value / 2000); }

void Library::ApplyReverb(const MixerParameters& p) {
  // Voices call this often, so it does nothing until other parameters are used or their change
  // count differs.
  if (reverbOf == &p && reverbChanges == p.changes) return;
  reverbOf = &p, reverbChanges = p.changes;
  using P = MixerParameters;
  // The library rejects a value out of range and keeps the old one, hence the clamping.
  auto set = [this](ALenum parameter, float value, float least, float most) {
    alEffectf(reverb, parameter, std::clamp(value, least, most));
  };
  set(AL_EAXREVERB_GAIN, MillibelsToGain(p[P::Room]), 0, 1);
  set(AL_EAXREVERB_GAINHF, MillibelsToGain(p[P::RoomHF]), 0, 1);
  set(AL_EAXREVERB_GAINLF, MillibelsToGain(p[P::RoomLF]), 0, 1);
  set(AL_EAXREVERB_DECAY_TIME, p[P::DecayTime], 0.1f, 20);
  set(AL_EAXREVERB_DECAY_HFRATIO, p[P::DecayHFRatio], 0.1f, 2);
  set(AL_EAXREVERB_REFLECTIONS_GAIN, MillibelsToGain(p[P::Reflections]) * DecibelsToGain(p[P::Echoes]), 0,
      3.16f);
  set(AL_EAXREVERB_REFLECTIONS_DELAY, p[P::ReflectionsDelay], 0, 0.3f);
  set(AL_EAXREVERB_LATE_REVERB_GAIN, MillibelsToGain(p[P::Reverb]) * DecibelsToGain(p[P::Tail]), 0, 10);
  set(AL_EAXREVERB_LATE_REVERB_DELAY, p[P::ReverbDelay], 0, 0.1f);
  set(AL_EAXREVERB_DIFFUSION, p[P::Diffusion] / 100, 0, 1);
  set(AL_EAXREVERB_DENSITY, p[P::Density] / 100, 0, 1);
  set(AL_EAXREVERB_HFREFERENCE, p[P::HFReference], 1000, 20000);
  set(AL_EAXREVERB_LFREFERENCE, p[P::LFReference], 20, 1000);
  // The slot takes a copy of the effect, so the new values are heard only once it is attached
  // again.
  alAuxiliaryEffectSloti(reverbSlot, AL_EFFECTSLOT_EFFECT, static_cast<ALint>(reverb));
}

// Soft clipping: bends the peaks of the mix instead of cutting them.
float SoftClip(float sample) {
  // Up to here samples pass unchanged. Above, the curve starts with the same slope and approaches
  // 1: a sample of 1.0 becomes 0.9 + 0.1 * tanh(1), about 0.976.
  constexpr float kStraight = 0.9f;
  float loud = std::abs(sample);
  return loud <= kStraight
             ? sample
             : std::copysign(kStraight + (1 - kStraight) * std::tanh((loud - kStraight) / (1 - kStraight)),
                             sample);
}

// Expects the mutex to be held. 600 frames are made as 256, 256 and 88. The steps run first, so
// what they write into a clip can be played in the same block.
void Library::RenderTo(float* out, int frames) {
  for (int done = 0; done < frames;) {
    int count = std::min(kBlock, frames - done);
    for (auto* step : steps) step(count);
    float* block = out + 2 * done;
    if (voices.empty() && !reverbOf) {
      std::fill_n(block, 2 * count, 0.0f);
    } else {
      for (auto& voice : voices) voice->Feed();
      alcRenderSamplesSOFT(device, block, count);
      std::transform(block, block + 2 * count, block, SoftClip);
      for (auto& voice : voices) voice->Advance();
      // Only after Advance, which decides whether a voice has ended.
      std::erase_if(voices, [](auto& voice) { return !voice->isPlaying; });
    }
    done += count;
    // Silence counts as well, so the clock runs on when nothing plays.
    made += count;
  }
}

void RenderForCard(void*, Uint8* stream, int bytes) {
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  int frames = bytes / static_cast<int>(2 * sizeof(float));
  // Before rendering, while `made` is still the start of the requested block.
  lib.heard.AddBlock(Now(), static_cast<double>(lib.made) / Sound::kRate,
                     static_cast<double>(frames) / Sound::kRate);
  lib.RenderTo(reinterpret_cast<float*>(stream), frames);
}

// Without a sound card, the world's frames drive the sound.
const bool joined = [] {
  World::On(World::Phase::After, "sound", [] {
    static double owed = 0;  // frames to render
    auto& lib = Lib();
    std::scoped_lock lock(lib.mutex);
    // Leaves before adding to `owed`, so a pause or a card builds up no backlog.
    if (lib.HasCard() || lib.isPaused) return;
    owed += Time::FrameUnscaled() * Sound::kRate;
    for (float unheard[2 * kBlock]; owed >= 1;) {
      int count = std::min(kBlock, static_cast<int>(owed));
      lib.RenderTo(unheard, count);
      // The fraction is kept for later: of 100.6 frames owed, 100 are rendered and 0.6 stay.
      owed -= count;
    }
  });
  return true;
}();

// Reopens sound after the sound server restarts or headphones are unplugged, which closes all devices.
void ReopenLostCard() {
  constexpr double kBetweenTries = 2;  // seconds
  auto& lib = Lib();
  // SDL marks a device as stopped when it is lost; one that was merely paused has another status.
  if (lib.card && SDL_GetAudioDeviceStatus(lib.card) == SDL_AUDIO_STOPPED) {
    LogInfo("The sound card has gone");
    // Keeps the driver: another one would lock the sound server out.
    if (const char* driver = SDL_GetCurrentAudioDriver()) SDL_SetHint(SDL_HINT_AUDIODRIVER, driver);
    Sound::Close();
    // Due at once, so the first try follows in this same call.
    lib.reopensAt = Now();
  }
  if (lib.reopensAt == 0 || Now() < lib.reopensAt) return;
  while (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  // Counted at every try, since the loop above closes all devices each time, microphones included.
  // It has to repeat because SDL counts how often audio was initialised.
  ++lib.lost;
  lib.reopensAt = Sound::Open() ? 0 : Now() + kBetweenTries;
  // Open starts the card, so a pause that was on is applied again.
  if (lib.card && lib.isPaused) SDL_PauseAudioDevice(lib.card, 1);
}
const bool watches = (World::On(World::Phase::After, "the sound card", ReopenLostCard), true);

double HeardSeconds(Library& lib) {
  // Without a card, sound counts as heard as soon as it is rendered.
  return lib.HasCard() ? lib.heard.At(Now()) : static_cast<double>(lib.made) / Sound::kRate;
}

// Seconds rendered but not heard yet; negative while the card's request is late.
double SecondsAhead(Library& lib) { return static_cast<double>(lib.made) / Sound::kRate - HeardSeconds(lib); }

}  // namespace

bool HasSoundCard() {
  std::scoped_lock lock(Lib().mutex);
  return Lib().HasCard();
}

double SoundStartDelay() {
  std::scoped_lock lock(Lib().mutex);
  return SecondsAhead(Lib());
}

int SoundCardLossCount() { return Lib().lost; }

double SoundCardLatency() {
  std::scoped_lock lock(Lib().mutex);
  return Lib().cardDelay;
}

// Returns the number of frames found and fills the rest with zeros. A loop goes on at the clip's
// start, even when `frame` lies beyond the end, as it does when the pitch shifter reads ahead.
int Voice::State::ReadStereo(int frame, int count, float* samples) const {
  int channels = clip->Channels(), frames = clip->Frames(), done = 0;
  while (done < count) {
    if (how.loop && frames > 0) frame %= frames;
    int got = clip->Copy(frame, count - done, samples + 2 * done);
    // Nothing more is available, so the loop must end here or it would never finish.
    if (got == 0) break;
    // Copy has put mono samples at the front. Doubling them in place goes from the last to the
    // first: with a, b, c, c goes to 4 and 5 before b goes to 2 and 3, so none is overwritten
    // unread.
    if (channels == 1)
      for (int i = got; i-- > 0;)
        samples[2 * (done + i)] = samples[2 * (done + i) + 1] = samples[2 * done + i];
    done += got, frame += got;
  }
  std::fill(samples + 2 * done, samples + 2 * count, 0.0f);
  return done;
}

std::vector<float> Voice::State::ReadMono(int frame, int count) const {
  std::vector<float> both(2 * static_cast<std::size_t>(count)), one(static_cast<std::size_t>(count));
  ReadStereo(frame, count, both.data());
  for (std::size_t i = 0; i < one.size(); ++i) one[i] = (both[2 * i] + both[2 * i + 1]) / 2;
  return one;
}

// Shifts the pitch of a voice, and reads ahead to make up for the shifter's delay.
void Voice::State::ShiftPitch(float* samples, int count) {
  using P = MixerParameters;
  auto& parameters = *how.group->parameters;
  float pitch = parameters[P::Pitch];
  // Written with a negation so that NaN is refused too. Dropping the shifter means that a later
  // shift starts with fresh history.
  if (!(pitch > 0.2f && pitch < 5) || std::abs(pitch - 1) < 0.001f) return shifter.reset();
  // Both are rounded up to powers of two, so the hop is a whole number: a window of 1000 becomes
  // 1024, an overlap of 5 becomes 8.
  int size = 256, overlap = std::clamp(static_cast<int>(parameters[P::Overlap]), 4, 16);
  while (size < parameters[P::WindowSize] && size < 4096) size *= 2;
  while (overlap & (overlap - 1)) ++overlap;
  if (!shifter || size != shifterSize || overlap != shifterOverlap) {
    shifter = std::make_unique<PitchShifter>(size, overlap);
    shifterSize = size, shifterOverlap = overlap;
    // Fills the new shifter with the samples from `next` on and discards what comes out, which is
    // only its delay.
    shifter->Process(ReadMono(next, size).data(), size, pitch);
  }
  // The input is one window ahead, so the output belongs to `next`: with size 1024 and `next` at
  // 5000, frames from 6024 go in and those from 5000 come out, in mono for both sides.
  auto ahead = ReadMono(next + size, count);
  shifter->Process(ahead.data(), count, pitch);
  for (std::size_t i = 0; i < ahead.size(); ++i) samples[2 * i] = samples[2 * i + 1] = ahead[i];
}

// Reads the next samples and applies pitch shift, filter, width and balance.
bool Voice::State::Fill(float* samples, int count) {
  // Tells Feed that nothing is decoded here yet.
  if (ReadStereo(next, count, samples) == 0) return false;
  if (how.group && how.group->isVoice) ShiftPitch(samples, count);
  if (how.highPass > 0) {
    // The exchange stores the wanted tuning and returns the old one, so the coefficients are
    // computed only when it changes.
    if (std::pair wanted(how.highPass, how.resonance); std::exchange(tunedTo, wanted) != wanted)
      for (auto& filter : filters) filter.Tune(how.highPass, how.resonance, clip->Rate());
    // Samples are interleaved: even ones go to the left filter, odd ones to the right.
    for (int i = 0; i < 2 * count; ++i) samples[i] = filters[i & 1].Next(samples[i]);
  }
  // Only the balance is applied here; the louder side becomes the source's gain in Apply. Left 0.5
  // and right 0.25 give a gain of 0.5 with factors 1 and 0.5. When both are 0, the factors are 1
  // to avoid dividing by 0.
  float loudest = std::max(how.left, how.right), width = how.group ? how.group->width : 1;
  float left = loudest > 0 ? how.left / loudest : 1, right = loudest > 0 ? how.right / loudest : 1;
  if (width == 1 && left == 1 && right == 1) return true;
  for (int i = 0; i < count; ++i) {
    // Width scales the difference between the sides: 0 gives mono, 1 leaves the sound as it is.
    float middle = (samples[2 * i] + samples[2 * i + 1]) / 2,
          side = (samples[2 * i] - samples[2 * i + 1]) / 2 * width;
    samples[2 * i] = (middle + side) * left;
    samples[2 * i + 1] = (middle - side) * right;
  }
  return true;
}

// Queues enough of the clip for the coming block. A voice whose clip is not loaded stays in the
// list and is asked again at each block.
void Voice::State::Feed() {
  if (!isPlaying || clip->GetState() != AudioClip::State::Loaded) return;  // the clip may still be loading
  auto& lib = Lib();
  if (how.group && how.group->isVoice && appliedChanges != how.group->parameters->changes) Apply();
  int rate = clip->Rate(), frames = clip->Frames();
  // Counted at the clip's rate: 256 + 64 frames when it equals the output's, 128 + 64 at half of
  // it.
  int wanted = kBlock * rate / Sound::kRate + kAhead, there = 0;
  for (auto& piece : pieces) there += piece.count;
  // The offset counts from the start of the oldest queued piece, so the difference is what is
  // still to be played.
  ALint offset = 0;
  if (source) alGetSourcei(source, AL_SAMPLE_OFFSET, &offset);
  there -= offset;
  while (there < wanted && next < frames) {
    if (!source) {
      if (lib.sources.empty()) {
        lib.sources.push_back(0);
        // Clears any older error, so that the check below concerns only this source.
        alGetError();
        alGenSources(1, &lib.sources.back());
        if (alGetError() != AL_NO_ERROR) {  // out of sources: drops the sound
          lib.sources.pop_back();
          isPlaying = false, hasEnded = true;
          return;
        }
        // Plays the two channels as they are, without placing them in space. A reused source keeps
        // the setting.
        alSourcei(lib.sources.back(), AL_DIRECT_CHANNELS_SOFT, AL_TRUE);
      }
      source = lib.sources.back();
      lib.sources.pop_back();
      // The earlier settings had no source to go to, and a reused one still has those of its last
      // voice.
      Apply();
    }
    if (lib.buffers.empty()) {
      lib.buffers.resize(8);
      alGenBuffers(8, lib.buffers.data());
    }
    float samples[2 * kBlock];
    int count = std::min(kBlock, frames - next);
    // `next` has not moved, so the following block tries the same frames again.
    if (!Fill(samples, count)) return;
    ALuint buffer = lib.buffers.back();
    lib.buffers.pop_back();
    // The library copies the samples, so the local array may go.
    alBufferData(buffer, AL_FORMAT_STEREO_FLOAT32, samples, static_cast<ALsizei>(2 * sizeof(float)) * count,
                 rate);
    alSourceQueueBuffers(source, 1, &buffer);
    pieces.push_back({buffer, count});
    there += count;
    next += count;
    // A piece never crosses the clip's end, so `next` meets it exactly.
    if (how.loop && next == frames) next = 0;
  }
  ALint now = AL_PLAYING;
  if (source) alGetSourcei(source, AL_SOURCE_STATE, &now);
  // Starts a new source, and restarts one that ran dry while the clip was being decoded.
  if (now != AL_PLAYING) alSourcePlay(source);
}

void Voice::State::Advance() {
  if (!source) {
    // Without a source nothing was queued. That is final if the clip failed or playback began at
    // its end; otherwise the voice waits.
    if (clip->GetState() == AudioClip::State::Failed || (clip->IsLoaded() && next >= clip->Frames()))
      isPlaying = false, hasEnded = true;
    return;
  }
  ALint processed = 0, offset = 0;
  alGetSourcei(source, AL_BUFFERS_PROCESSED, &processed);
  // Finished pieces come off in queue order, and their buffers are used again.
  for (; processed > 0 && !pieces.empty(); --processed) {
    alSourceUnqueueBuffers(source, 1, &pieces.front().buffer);
    Lib().buffers.push_back(pieces.front().buffer);
    finished += pieces.front().count;
    pieces.pop_front();
  }
  played = finished;
  if (!pieces.empty()) {
    alGetSourcei(source, AL_SAMPLE_OFFSET, &offset);
    // The offset now counts from the oldest piece left, so it adds to the frames of the pieces
    // taken off.
    played += offset;
  } else if (next >= clip->Frames()) {
    // The queue is empty and the clip is over. An empty queue before the end means only that
    // decoding is late. A loop sets `next` back to 0 and so does not get here.
    hasEnded = true;
    Release();
  }
}

// Does not set `hasEnded`, so a voice that was stopped differs from one that played to its end.
void Voice::State::Release() {
  isPlaying = false;
  if (!source) return;
  auto& lib = Lib();
  alSourceStop(source);
  // Detaches all queued buffers, which needs a stopped source. Only then can they be filled again.
  alSourcei(source, AL_BUFFER, 0);
  for (auto& piece : pieces) lib.buffers.push_back(piece.buffer);
  pieces.clear();
  lib.sources.push_back(std::exchange(source, 0));
}

void Voice::State::Apply() {
  if (!source) return;
  auto& lib = Lib();
  alSourcef(source, AL_GAIN, std::clamp(std::max(how.left, how.right), 0.0f, 1.0f));
  if (!how.group || !how.group->isVoice) {
    // A reused source may still have the filter and reverb of its last voice.
    alSourcei(source, AL_DIRECT_FILTER, AL_FILTER_NULL);
    alSource3i(source, AL_AUXILIARY_SEND_FILTER, AL_EFFECTSLOT_NULL, 0, AL_FILTER_NULL);
    return;
  }
  using P = MixerParameters;
  auto& p = *how.group->parameters;
  appliedChanges = p.changes;
  lib.ApplyReverb(p);
  float into = DecibelsToGain(p[P::VoiceSend]);
  // The direct path carries the voice's own volume plus the dry part of what is sent to the
  // effect, limited to 1.
  alFilterf(
      lib.direct, AL_LOWPASS_GAIN,
      std::clamp(DecibelsToGain(p[P::VoiceVolume]) + into * MillibelsToGain(p[P::DryLevel]), 0.0f, 1.0f));
  alFilterf(lib.send, AL_LOWPASS_GAIN, std::clamp(into, 0.0f, 1.0f));
  alSourcei(source, AL_DIRECT_FILTER, static_cast<ALint>(lib.direct));
  alSource3i(source, AL_AUXILIARY_SEND_FILTER, static_cast<ALint>(lib.reverbSlot), 0,
             static_cast<ALint>(lib.send));
}

Voice::Voice() = default;
Voice::~Voice() { Stop(); }
Voice::Voice(Voice&&) noexcept = default;
Voice& Voice::operator=(Voice&& other) noexcept {
  // Swapping leaves the old sound to `other`, whose destructor stops it. Merely dropping the
  // pointer would let it play on in the mixer's list.
  std::swap(state, other.state);
  return *this;
}

void Voice::Play(std::shared_ptr<AudioClip> clip, int frame, const Playback& how) {
  // Before the lock, which Stop takes itself. The new state is complete before the mixer can see
  // it.
  Stop();
  state = std::make_shared<State>();
  state->clip = std::move(clip);
  state->how = how;
  state->next = state->start = frame;
  state->isPlaying = true;
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  lib.voices.push_back(state);
}

void Voice::Set(const Playback& how) {
  if (!state) return;
  std::scoped_lock lock(Lib().mutex);
  state->how = how;
  // Volume changes at once; filter, balance and width affect only the pieces queued from now on.
  state->Apply();
}

void Voice::Stop() {
  if (!state) return;
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  state->Release();
  std::erase(lib.voices, state);
}

bool Voice::IsPlaying() const {
  if (!state) return false;
  std::scoped_lock lock(Lib().mutex);
  return state->isPlaying;
}

bool Voice::HasEnded() const {
  if (!state) return false;
  std::scoped_lock lock(Lib().mutex);
  return state->hasEnded;
}

double Voice::Position() const {
  if (!state) return 0;
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  double played = static_cast<double>(state->played), frames = state->clip->Frames();
  // Subtracts what is rendered but not heard yet: 4410 frames played with 0.01 seconds ahead at
  // 44100 Hz give 3969. The maximum keeps the result from going back, or below 0 at the start.
  if (state->isPlaying)
    played = state->heard = std::max(state->heard, played - SecondsAhead(lib) * state->clip->Rate());
  double position = state->start + played;
  if (position <= frames || frames == 0) return position;  // 0 frames: the length is unknown
  // `played` runs on through all rounds of a loop: a start at 900 plus 300 played in a clip of
  // 1000 frames gives 200.
  return state->how.loop ? std::fmod(position, frames) : frames;
}

bool Sound::Open() {
  auto& lib = Lib();
  if (lib.card) return true;
  SDL_AudioSpec wanted{}, got{};
  wanted.freq = kRate;
  wanted.format = AUDIO_F32SYS;
  wanted.channels = 2;
  wanted.samples = kDevice;
  wanted.callback = &RenderForCard;
  const bool hasAudio = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
  const SDL_AudioDeviceID card = hasAudio ? SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0) : 0;
  if (!card) {
    const bool isAnotherTry = lib.reopensAt != 0;
    // Repeated tries after a loss would flood the log with errors, so they are logged at a lower
    // level.
    WriteLog(isAnotherTry ? LogLevel::Log : LogLevel::Error, std::string("No sound: ") + SDL_GetError());
    return false;
  }
  {
    std::scoped_lock lock(lib.mutex);
    lib.card = card;
    lib.cardDelay = static_cast<double>(got.samples) / got.freq;
    // With a length of 0 any difference counts as a dropout, so the clock jumps to the frames made
    // so far and waits there for the first request.
    lib.heard.AddBlock(Now(), static_cast<double>(lib.made) / kRate, 0);
  }
  SDL_PauseAudioDevice(card, 0);
  return true;
}

void Sound::Close() {
  auto& lib = Lib();
  SDL_AudioDeviceID card = 0;
  {
    std::scoped_lock lock(lib.mutex);
    // Taken out under the lock but closed after it, since closing waits for the callback, which
    // needs the mutex. A second call finds 0 and does nothing.
    std::swap(card, lib.card);
  }
  if (card) SDL_CloseAudioDevice(card);
}

void Sound::Pause(bool on) {
  auto& lib = Lib();
  {
    std::scoped_lock lock(lib.mutex);
    // Also stops rendering by the world's frames, and is remembered for a card that is reopened.
    lib.isPaused = on;
  }
  if (lib.card) SDL_PauseAudioDevice(lib.card, on);
}

double Sound::Clock() {
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  return HeardSeconds(lib);
}

std::vector<float> Sound::Render(int frames) {
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  std::vector<float> out(2 * static_cast<std::size_t>(frames));
  // Moves the same voices and clock as a card would, so the frames returned here are not played
  // again.
  lib.RenderTo(out.data(), frames);
  return out;
}

StandInCard::StandInCard() {
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  lib.standIn = this;
  lib.heard.AddBlock(now, static_cast<double>(lib.made) / Sound::kRate, 0);
}

StandInCard::~StandInCard() {
  std::scoped_lock lock(Lib().mutex);
  Lib().standIn = nullptr;
}

std::vector<float> StandInCard::Ask(int frames) {
  std::vector<float> out(2 * static_cast<std::size_t>(frames));
  ::RenderForCard(nullptr, reinterpret_cast<Uint8*>(out.data()),
                  static_cast<int>(out.size() * sizeof(float)));
  return out;
}

void Sound::CallBeforeEachBlock(void (*step)(int frames)) {
  auto& lib = Lib();
  std::scoped_lock lock(lib.mutex);
  // Steps run under the mixer's mutex, so they must not call functions that take it. They stay
  // registered until the process ends.
  lib.steps.push_back(step);
}
