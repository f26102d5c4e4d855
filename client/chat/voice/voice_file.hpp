#pragma once
// A voice message as a file, and as the content of a chat line. Both are untrusted input.
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Little-endian: AAC flag (one byte), seconds (float), rate, channels; then the sound. Stored sound is always
// mono; `channels` is for playback. Thread-safe.
struct VoiceFile {
  static constexpr int kRate = 44100;
  static constexpr std::int64_t kLargest = 2 << 20;

  std::uint8_t compress = 1;
  float seconds = 0;
  int rate = kRate, channels = 2;
  std::string payload;

  static std::optional<VoiceFile> Read(std::string_view bytes);  // none for an invalid header
  std::string Bytes() const;
  void Encode(const std::vector<float>& samples);
  std::vector<float> Decode() const;  // samples, interleaved by channel
};

// {"url": ..., "md5": ..., "time": ...}
struct VoiceContent {
  std::string url, md5;
  float time = 0;

  static std::optional<VoiceContent> Read(std::string_view text);  // none if one of the keys is missing
  std::string Text() const;
  bool IsPlayable() const;  // has a web URL and a valid MD5
};
