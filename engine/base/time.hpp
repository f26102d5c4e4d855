#pragma once
#include <cstdint>

// All time comes from here. Tests take the clock over and turn it by hand.
class Time {
 public:
  // Seconds since the start: steady, untouched by clock changes, counting pause and sleep. Any thread.
  static double Real();
  // The wall clock: milliseconds since 1970, UTC. Any thread.
  static std::int64_t Utc();

  static float Frame() { return frame; }  // seconds of this frame, scaled; 0 after a pause
  static float FrameUnscaled() { return frameUnscaled; }
  static double Game() { return game; }  // the sum of the scaled frames
  static std::int64_t Frames() { return frames; }
  static inline float scale = 1;
  static constexpr float kFixedStep = 0.02f;

  static void Turn(double seconds);  // from the first call on, only these calls move the clock
  static void SetUtc(std::int64_t milliseconds);
  static void Release();  // the system's clock again

 private:
  friend class World;
  static inline float frame = 0, frameUnscaled = 0;
  static inline double game = 0;
  static inline std::int64_t frames = 0;
};
