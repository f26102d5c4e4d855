#pragma once
#include <optional>

#include "client/core/callbacks.hpp"

// The voice codec as the game uses it: 44,100 Hz mono in, AAC between, two channels out. All of it may be
// called from any thread; one call runs at a time.
class AudioTool : public Object {
 public:
  using ToolLog = OnStringChange;
  static constexpr int kRate = 44100;
  static constexpr int msMaxBufferLength = 1 << 20;  // bytes that one encode takes

  static bool Init();
  // Gives the number of bytes written to the start of destData, 0 when it failed; pcmSize becomes what was
  // used.
  static int EncodeAudio(const Bytes& pcmData, int& pcmSize, Bytes& destData);
  // 16-bit samples of two channels; none when it failed.
  static std::optional<Bytes> DecodeAudio(const Bytes& aacData, int& aacSize, int& resultPcmSize);
  static std::vector<float> ToFloats(const Bytes& pcm, int size);  // full scale is 1

  static inline ToolLog Log;
  static void LogLine(std::string text);  // reaches Log on the main thread, because that may be a script's
};
