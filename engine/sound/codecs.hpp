#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A sound file in memory: MP3, AAC, Ogg, FLAC or WAV. What is none throws an error; damage further on ends it
// early.
class SoundReader {
 public:
  explicit SoundReader(std::string bytes);
  ~SoundReader();
  int Channels() const;  // 1 or 2
  int Rate() const;
  std::int64_t Frames() const;          // as the file says
  std::vector<std::int16_t> ReadAll();  // interleaved

  // For long ones, in place of ReadAll: the sound stays packed, in a tenth of the memory, and any part of it
  // can be heard from then on. Gives the exact number of frames.
  std::int64_t Measure();
  // The samples from that frame on, as many as are at hand, until the next call.
  std::span<const std::int16_t> From(std::int64_t frame);

 private:
  struct State;
  std::unique_ptr<State> state;
};

// Voice as AAC, in blocks that stand for themselves: lost ones leave no trace in the next. Any thread, one
// call at a time.
class VoiceCodec {
 public:
  VoiceCodec(int rate, int channels);
  ~VoiceCodec();
  std::string Encode(const std::int16_t* samples, std::size_t count);
  // Blocks one after the other; zeros and damaged bytes between them are skipped. Gives as many samples as
  // went in.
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
  std::string Finish();  // what it still holds

 private:
  struct State;
  std::unique_ptr<State> state;
};
