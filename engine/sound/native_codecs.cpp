#include "engine/sound/native_codecs.hpp"

#include <cstring>
#include <mutex>

#include "engine/base/log.hpp"
#include "engine/sound/codecs.hpp"

static std::mutex mutex;
static std::unique_ptr<VoiceCodec> voice;
static std::unique_ptr<Mp3Writer> writer;
static int voiceChannels = 1;

template <class F>
static bool Try(std::string_view place, F call) {
  std::scoped_lock lock(mutex);
  bool done = false;
  Guarded(place, [&] {
    call();
    done = true;
  });
  return done;
}

bool InitAAC(int rate, int channels) {
  return Try("InitAAC", [&] {
    voice = std::make_unique<VoiceCodec>(rate, channels);
    voiceChannels = channels;
  });
}

std::string EncodeAAC(std::string_view samples) {
  std::string block;
  Try("EncodeAAC", [&] {
    std::vector<std::int16_t> list(samples.size() / 2);
    std::memcpy(list.data(), samples.data(), list.size() * 2);
    if (voice) block = voice->Encode(list.data(), list.size());
  });
  return block;
}

std::optional<std::string> DecodeAAC(std::string_view blocks) {
  std::string bytes;
  bool done = Try("DecodeAAC", [&] {
    if (!voice) throw std::runtime_error("InitAAC comes first");
    auto samples = voice->Decode(blocks);
    int copies = voiceChannels == 1 ? 2 : 1;
    bytes.reserve(samples.size() * 2 * static_cast<std::size_t>(copies));
    for (auto sample : samples)
      for (int i = 0; i < copies; ++i) bytes.append(reinterpret_cast<char*>(&sample), 2);
  });
  return done ? std::optional(std::move(bytes)) : std::nullopt;
}

bool LameInit(int rateIn, int channels, int rateOut, int kilobits, int quality) {
  return Try("LameInit",
             [&] { writer = std::make_unique<Mp3Writer>(rateIn, channels, rateOut, kilobits, quality); });
}

std::string LameEncoder(const std::int16_t* left, const std::int16_t* right, std::size_t count) {
  std::string bytes;
  Try("LameEncoder", [&] {
    if (writer) bytes = writer->Write(left, right, count);
  });
  return bytes;
}

std::string LameFinish() {
  std::string bytes;
  Try("LameFinish", [&] {
    if (writer) bytes = writer->Finish();
    writer.reset();
  });
  return bytes;
}

int ExportTest() {
  bool works = Try("ExportTest", [] { Mp3Writer(11025, 2, 11025, 64, 5); });
  return works ? 1 : 0;
}
