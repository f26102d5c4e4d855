/*
 * Converts voice messages between stored bytes and sound samples, and their chat content between
 * JSON and fields. For sending, Encode() fills the payload and Bytes() puts the header before it;
 * for playing, Read() checks the header and Decode() returns the samples. Decode() relies on the
 * ranges that Read() enforces.
 */
#include "client/chat/voice/voice_file.hpp"

#include <bit>
#include <cstring>

#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/codecs.hpp"

namespace {

// Read() and Bytes() copy the header's numbers as they lie in memory, which matches the format
// only on such machines.
static_assert(std::endian::native == std::endian::little);

// One flag byte, then three fields of 4 bytes: 1 + 3 * 4 = 13.
constexpr std::size_t kSecondsAt = 1, kRateAt = 5, kChannelsAt = 9, kHeader = 13;
constexpr int kLowestRate = 8000, kHighestRate = 48000;
constexpr float kMostSeconds = 60, kFullScale = 32767;
constexpr std::size_t kLongestContent = 1024;

}  // namespace

std::optional<VoiceFile> VoiceFile::Read(std::string_view bytes) {
  if (bytes.size() < kHeader) return {};
  VoiceFile file{.compress = static_cast<std::uint8_t>(bytes[0]),
                 .payload = std::string(bytes.substr(kHeader))};
  std::memcpy(&file.seconds, &bytes[kSecondsAt], sizeof file.seconds);
  std::memcpy(&file.rate, &bytes[kRateAt], sizeof file.rate);
  std::memcpy(&file.channels, &bytes[kChannelsAt], sizeof file.channels);
  // The negated form also turns away NaN, for which both comparisons are false. The limits bound
  // what Decode() returns: at most 60 * 48000 frames.
  if (!(file.seconds >= 0 && file.seconds <= kMostSeconds) || file.rate < kLowestRate ||
      file.rate > kHighestRate || file.channels < 1 || file.channels > 2)
    return {};
  return file;
}

std::string VoiceFile::Bytes() const {
  std::string header(kHeader, static_cast<char>(compress));
  std::memcpy(&header[kSecondsAt], &seconds, sizeof seconds);
  std::memcpy(&header[kRateAt], &rate, sizeof rate);
  std::memcpy(&header[kChannelsAt], &channels, sizeof channels);
  return header + payload;
}

void VoiceFile::Encode(const std::vector<float>& samples) {
  std::vector<std::int16_t> pcm(samples.size());
  std::ranges::transform(samples, pcm.begin(), [](float sample) {
    // Clamped before the cast, since converting a value that does not fit 16 bits is undefined:
    // 1.5 becomes 32767.
    return static_cast<std::int16_t>(std::clamp(sample, -1.0f, 1.0f) * kFullScale);
  });
  // Leaves compress alone; it must be 1, the default, for Decode() to read this payload as coded
  // sound.
  payload = VoiceCodec(kRate, 1).Encode(pcm.data(), pcm.size());
}

std::vector<float> VoiceFile::Decode() const {
  std::vector<std::int16_t> pcm;
  if (compress) {
    pcm = VoiceCodec(kRate, 1).Decode(payload);
  } else if (payload.size() >= sizeof(std::int16_t)) {
    // An odd last byte is dropped: 5 bytes give 2 samples.
    pcm.resize(payload.size() / sizeof(std::int16_t));
    std::memcpy(pcm.data(), payload.data(), pcm.size() * sizeof(std::int16_t));
  }
  // Cuts what a clip holds past the end of the message, and never lengthens it: 3.5 s at 44100
  // keep at most 154350 samples.
  pcm.resize(std::min(pcm.size(), static_cast<std::size_t>(std::ceil(seconds * rate))));
  std::vector<float> samples;
  samples.reserve(pcm.size() * channels);
  // Repeats each mono sample for every channel: with two, a, b become a, a, b, b.
  for (auto sample : pcm) samples.insert(samples.end(), channels, sample / kFullScale);
  return samples;
}

std::optional<VoiceContent> VoiceContent::Read(std::string_view text) {
  if (text.size() > kLongestContent || !Trim(text).starts_with('{')) return {};
  Json json;
  try {
    json = Json::Parse(text);
  } catch (const std::exception&) {
    return {};
  }
  for (auto key : {"url", "md5", "time"})
    if (json[key].Is(Json::Kind::Missing)) return {};
  auto textOf = [&](const char* key) { return json[key].Is(Json::Kind::Text) ? json[key].Text() : ""; };
  const double time = json["time"].Number();
  // A length out of range does not void the message but becomes 0, as 75 would.
  return VoiceContent{textOf("url"), textOf("md5"), time >= 0 && time <= kMostSeconds ? float(time) : 0};
}

std::string VoiceContent::Text() const {
  return Json::Object({{"url", url}, {"md5", md5}, {"time", Format("{0}", time)}}).Write();
}

bool VoiceContent::IsPlayable() const {
  return Files::IsMd5(md5) && (Lower(url).starts_with("http://") || Lower(url).starts_with("https://"));
}
