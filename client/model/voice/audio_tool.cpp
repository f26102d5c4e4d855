/*
 * Checks sizes around the native AAC codec and converts samples to floats. For encoding and
 * decoding, the size argument limits the input on the way in and, on success, tells how much was
 * used on the way out. Messages go through LogOnMainThread, so callers may be on other threads.
 */
#include "client/model/voice/audio_tool.hpp"

#include "engine/objects/world.hpp"
#include "engine/sound/native_codecs.hpp"

RECORD(AudioTool);
FIELDS(AudioTool, Log, msMaxBufferLength);
METHODS(AudioTool, EncodeAudio, DecodeAudio);  // not replaceable: these run on other threads

namespace {
constexpr std::size_t kMostDecoded = 8 * AudioTool::msMaxBufferLength;

std::string_view Head(const Bytes& bytes, int size) {
  // A negative size counts as 0 and one beyond the end is cut to the data. The result is a view,
  // so the bytes must outlive it.
  return std::string_view(bytes).substr(0, static_cast<std::size_t>(std::max(size, 0)));
}
}  // namespace

void AudioTool::LogOnMainThread(std::string text) {
  World::Post([text = std::move(text)] { Log(text); });
}

bool AudioTool::Init() {
  SCRIPTED_STATIC(AudioTool, Init);
  LogOnMainThread("Begin init aac...");
  if (!InitAAC(kRate, 1)) return false;
  LogOnMainThread("Init finish!");
  return true;
}

int AudioTool::EncodeAudio(const Bytes& pcmData, int& pcmSize, Bytes& destData) {
  const auto samples = Head(pcmData, pcmSize);
  // Too much input is refused whole and leaves pcmSize unchanged.
  if (samples.size() > msMaxBufferLength)
    return LogOnMainThread(Format("Buffer size notenuge>{0}", samples.size())), 0;
  const std::string block = EncodeAAC(samples);
  if (block.empty()) return pcmSize = 0;
  if (block.size() > destData.size()) return LogOnMainThread("Dest buffer size not nenugth"), 0;
  // Only the start of destData is overwritten, so callers must go by the returned length.
  block.copy(destData.data(), block.size());
  pcmSize = static_cast<int>(samples.size());
  return static_cast<int>(block.size());
}

std::optional<Bytes> AudioTool::DecodeAudio(const Bytes& aacData, int& aacSize, int& resultPcmSize) {
  const auto blocks = Head(aacData, aacSize);
  auto samples = DecodeAAC(blocks);
  // Cleared before the checks, so a failure reports 0 bytes.
  resultPcmSize = 0;
  if (!samples || samples->size() > kMostDecoded) {
    LogOnMainThread(Format("Result audio data size too more >{0}", samples ? std::ssize(*samples) : -1));
    return std::nullopt;
  }
  aacSize = static_cast<int>(blocks.size());
  resultPcmSize = static_cast<int>(samples->size());
  return Bytes(std::move(*samples));
}

std::vector<float> AudioTool::ToFloats(const Bytes& pcm, int size) {
  constexpr double kStep = 1.0 / 32767;
  // An odd last byte is dropped: 5 bytes give 2 values.
  std::vector<float> values(Head(pcm, size).size() / 2);
  // Read as unsigned, because a negative low byte would spoil the high one when combined. The
  // bytes FF 7F give 32767, thus 1.
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(pcm.data());
  for (std::size_t i = 0; i < values.size(); ++i)
    values[i] = static_cast<float>(static_cast<std::int16_t>(bytes[2 * i] | bytes[2 * i + 1] << 8) * kStep);
  return values;
}
