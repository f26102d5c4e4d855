/*
 * Runs one shared voice codec for the whole process and converts between byte strings and 16-bit
 * samples. Each call goes through Try, which holds the mutex, so InitAAC cannot replace the codec
 * during another call.
 */
#include "engine/sound/native_codecs.hpp"

#include <cstring>
#include <mutex>

#include "engine/base/log.hpp"
#include "engine/sound/codecs.hpp"

static std::mutex mutex;
static std::unique_ptr<VoiceCodec> voice;
static int voiceChannels = 1;

template <class F>
static bool Try(std::string_view place, F call) {
  std::scoped_lock lock(mutex);
  bool done = false;
  RunGuarded(place, [&] {
    // Not reached when call() throws, so `done` stays false.
    call();
    done = true;
  });
  return done;
}

bool InitAAC(int rate, int channels) {
  return Try("InitAAC", [&] {
    // If the constructor throws, the former codec and its channel count stay.
    voice = std::make_unique<VoiceCodec>(rate, channels);
    voiceChannels = channels;
  });
}

std::string EncodeAAC(std::string_view samples) {
  std::string block;
  Try("EncodeAAC", [&] {
    std::vector<std::int16_t> list(samples.size() / 2);
    // Copied because the bytes may not be aligned for 16-bit access; an odd last byte is dropped.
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
