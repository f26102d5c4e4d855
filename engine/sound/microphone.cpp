/*
 * Records from SDL capture devices, or from a clip that stands in for them, into audio clips.
 * Start puts a Recording in a shared list; then either the device's callback or a step of the
 * mixer passes samples to Append. Stop takes it off the list before closing the device. One mutex
 * orders the recording threads and the callers. The mixer runs its step under its own lock and
 * then takes this mutex, so nothing here may call the mixer while holding it.
 */
#include "engine/sound/microphone.hpp"

#include <SDL.h>

#include "engine/base/log.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/sound.hpp"
#include "engine/sound/sound_card.hpp"

// A device writes into its clip on its own thread, a simulated one with each block of sound.

namespace {

struct Recording {
  std::string device;
  std::shared_ptr<AudioClip> clip;
  bool loop = false;
  int written = 0;  // frames; wraps in a loop
  bool hasBegun = false, isFull = false;
  SDL_AudioDeviceID card = 0;
  // Compared in Stop, to tell whether the device was already closed together with a lost sound
  // card.
  int lostBefore = SoundCardLossCount();
  double heard = 0;  // position in the simulated clip
};

std::mutex mutex;
std::vector<std::shared_ptr<Recording>> recordings;
std::shared_ptr<AudioClip> standIn;
bool isAllowed = true;

const std::string kStandIn = "stand-in";

// Needs the mutex and a clip of at least one frame. In a looping clip of 100 frames with 90
// written, 30 samples become 10 at the end and 20 at the start. Without a loop, the samples that
// do not fit are dropped.
void Append(Recording& recording, const std::vector<float>& samples) {
  int frames = recording.clip->Frames(), count = static_cast<int>(samples.size());
  recording.hasBegun = true;
  for (int done = 0; done < count && !recording.isFull;) {
    int at = recording.written % frames, part = std::min(count - done, frames - at);
    recording.clip->Write(at, {samples.begin() + done, samples.begin() + done + part});
    done += part, recording.written += part;
    recording.isFull = !recording.loop && recording.written >= frames;
    // Each part ends at the clip's end at the latest, so `written` reaches exactly twice the
    // length and falls back to one. The position stays the same and the number cannot overflow.
    if (recording.loop && recording.written >= 2 * frames) recording.written -= frames;
  }
}

void RecordStandIn(int frames) {
  std::scoped_lock lock(mutex);
  for (auto& recording : recordings) {
    if (recording->card || !standIn || !standIn->IsLoaded()) continue;
    double step = static_cast<double>(standIn->Rate()) / recording->clip->Rate();
    double end = recording->heard + static_cast<double>(frames) / Sound::kRate * standIn->Rate();
    std::vector<float> samples;
    for (; recording->heard < end; recording->heard += step) {
      float sample[2] = {};
      standIn->Copy(static_cast<int>(recording->heard) % std::max(1, standIn->Frames()), 1, sample);
      // Without permission the clip still fills, with silence.
      samples.push_back(isAllowed ? sample[0] : 0);
    }
    Append(*recording, samples);
  }
}

void Record(void* self, Uint8* stream, int bytes) {
  // Ignores an unplugged device, which would record silence for ever.
  if (SDL_GetAudioDeviceStatus(static_cast<Recording*>(self)->card) == SDL_AUDIO_STOPPED) return;
  auto* samples = reinterpret_cast<float*>(stream);
  std::scoped_lock lock(mutex);
  Append(*static_cast<Recording*>(self),
         {samples, samples + static_cast<std::size_t>(bytes) / sizeof(float)});
}

// Takes the mutex itself, so the caller must not hold it. The shared pointer keeps the recording
// alive even when it leaves the list.
std::shared_ptr<Recording> Find(const std::string& device) {
  std::scoped_lock lock(mutex);
  std::string name = device;
  for (auto& recording : recordings)
    if (name.empty() || recording->device == name) return recording;
  return nullptr;
}

}  // namespace

// The setting names a sound file that replaces the microphone; "refused" simulates a player who denies
// permission.
static void ApplyStandInSetting() {
  std::string file = standIn ? "" : Settings::GetText("MicrophoneStandIn");
  if (file.empty()) return;
  bool refused = file == "refused";
  // One second of silence is enough, as it repeats.
  auto heard = refused ? AudioClip::Create(kStandIn, Sound::kRate, 1, Sound::kRate)
                       : AudioClip::FromAddress("file://" + std::filesystem::absolute(file).string());
  if (heard->LoadNow()) Microphone::StandIn(heard, !refused);
}

std::vector<std::string> Microphone::Devices() {
  ApplyStandInSetting();
  if (standIn) return {kStandIn};
  std::vector<std::string> names;
  // SDL counts these calls, and nothing here undoes them.
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return names;
  for (int i = 0; i < SDL_GetNumAudioDevices(1); ++i) names.emplace_back(SDL_GetAudioDeviceName(i, 1));
  return names;
}

std::shared_ptr<AudioClip> Microphone::Start(const std::string& device, bool loop, int seconds, int rate) {
  auto devices = Devices();
  if (devices.empty() ||
      (!device.empty() && std::find(devices.begin(), devices.end(), device) == devices.end()))
    return nullptr;
  // A device has one recording at a time, so the old one ends first.
  Stop(device);
  // A static is initialised once, so the step is registered a single time however often recording
  // starts.
  static const bool joined = (Sound::CallBeforeEachBlock(&RecordStandIn), true);
  static_cast<void>(joined);
  auto recording = std::make_shared<Recording>();
  recording->device = device.empty() ? devices[0] : device;
  recording->clip = AudioClip::Create(recording->device, std::max(seconds, 1) * rate, 1, rate);
  recording->loop = loop;
  if (!standIn) {
    SDL_AudioSpec wanted{}, got{};
    wanted.freq = rate;
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 1;
    wanted.samples = 1024;
    wanted.callback = &Record;
    wanted.userdata = recording.get();
    // The last 0 allows no deviation from `wanted`, so SDL converts and `got` need not be looked
    // at.
    recording->card = SDL_OpenAudioDevice(recording->device.c_str(), 1, &wanted, &got, 0);
    if (!recording->card)
      return LogError(std::string("The microphone did not start: ") + SDL_GetError()), nullptr;
  }
  {
    std::scoped_lock lock(mutex);
    recordings.push_back(recording);
  }
  // SDL opens devices paused. The recording is already listed, so Stop and Position find it from
  // the first sample on.
  if (recording->card) SDL_PauseAudioDevice(recording->card, 0);
  return recording->clip;
}

void Microphone::Stop(const std::string& device) {
  auto recording = Find(device);
  if (!recording) return;
  {
    std::scoped_lock lock(mutex);
    std::erase(recordings, recording);
  }
  // Closing happens after the mutex is released, because the callback it waits for needs the
  // mutex. After a loss the device is closed already, and its number may belong to a new one.
  if (recording->card && recording->lostBefore == SoundCardLossCount())
    SDL_CloseAudioDevice(recording->card);  // waits for the recording thread
}

bool Microphone::IsRecording(const std::string& device) {
  auto recording = Find(device);
  std::scoped_lock lock(mutex);
  return recording && recording->hasBegun && !recording->isFull;
}

int Microphone::Position(const std::string& device) {
  auto recording = Find(device);
  std::scoped_lock lock(mutex);
  // A clip that is full without a loop gives 0, since its length modulo itself is 0.
  return recording ? recording->written % recording->clip->Frames() : 0;
}

void Microphone::AskPermission(std::function<void(bool)> answer) {
  bool allowed = !Devices().empty() && (!standIn || isAllowed);
  // Posted even though the result is known, so that the answer never runs inside this call.
  World::Post([answer = std::move(answer), allowed] { answer(allowed); });
}

void Microphone::StandIn(std::shared_ptr<AudioClip> heard, bool allowed) {
  std::scoped_lock lock(mutex);
  standIn = std::move(heard);
  isAllowed = allowed;
}
