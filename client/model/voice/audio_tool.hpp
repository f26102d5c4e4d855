#pragma once
#include <optional>

#include "client/core/callbacks.hpp"

// The voice codec: 44,100 Hz mono in, AAC, stereo out. Thread-safe; calls run one at a time.
class AudioTool : public Object {
 public:
  using ToolLog = OnStringChange;
  static constexpr int kRate = 44100;
  static constexpr int msMaxBufferLength = 1 << 20;  // maximum bytes per encode

  static bool Init();
  // Returns the bytes written to destData, 0 on failure; sets pcmSize to the bytes consumed.
  static int EncodeAudio(const Bytes& pcmData, int& pcmSize, Bytes& destData);
  // 16-bit stereo samples; none on failure.
  static std::optional<Bytes> DecodeAudio(const Bytes& aacData, int& aacSize, int& resultPcmSize);
  static std::vector<float> ToFloats(const Bytes& pcm, int size);  // full scale is 1

  static inline ToolLog Log;
  static void LogOnMainThread(std::string text);  // calls Log on the main thread, since it may be a script
};
