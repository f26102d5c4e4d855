#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A sound file in memory: MP3, AAC, Ogg, FLAC or WAV. Throws for other data; later damage shortens the sound.
class SoundReader {
 public:
  explicit SoundReader(std::string bytes);
  ~SoundReader();
  int Channels() const;  // 1 or 2
  int Rate() const;
  std::int64_t Frames() const;          // from the header
  std::vector<std::int16_t> ReadAll();  // interleaved samples

  // For long files, instead of ReadAll: keeps the sound compressed, in a tenth of the memory, and makes it
  // seekable. Returns the exact number of frames.
  std::int64_t Measure();
  // Samples from `frame` on, as many as are decoded. Valid until the next call.
  std::span<const std::int16_t> From(std::int64_t frame);

 private:
  struct State;
  std::unique_ptr<State> state;
};

// Encodes voice as AAC in independent blocks: a lost one does not affect the next. Any thread, one call at a
// time.
class VoiceCodec {
 public:
  VoiceCodec(int rate, int channels);
  ~VoiceCodec();
  std::string Encode(const std::int16_t* samples, std::size_t count);
  // Decodes consecutive blocks, skipping zeros and damage between them. Returns as many samples as were
  // encoded.
  std::vector<std::int16_t> Decode(std::string_view blocks);

 private:
  struct State;
  std::unique_ptr<State> state;
};

class Mp3Writer {
 public:
  // Quality: 0 is best, 9 fastest.
  Mp3Writer(int rateIn, int channels, int rateOut, int kilobits, int quality);
  ~Mp3Writer();
  std::string Write(const std::int16_t* left, const std::int16_t* right, std::size_t count);
  std::string Finish();  // flushes the encoder

 private:
  struct State;
  std::unique_ptr<State> state;
};
