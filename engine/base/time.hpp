#pragma once
#include <cstdint>

// The source of game time and dates. Tests stop the clock and set it by hand.
class Time {
 public:
  // Seconds since the start: monotonic, including pauses and sleep. Thread-safe.
  static double Real();
  // Wall clock: milliseconds since 1970, UTC. Thread-safe.
  static std::int64_t Utc();

  static float Frame() { return frame; }  // seconds of this frame, scaled; 0 after a pause
  static float FrameUnscaled() { return frameUnscaled; }
  static double Game() { return game; }  // seconds: the sum of all scaled frames
  static std::int64_t Frames() { return frames; }
  static inline float scale = 1;
  static constexpr float kFixedStep = 0.02f;

  static void Turn(double seconds);  // advances time, which no longer follows the system clock
  static void SetUtc(std::int64_t milliseconds);
  static void UseSystemClock();

 private:
  friend class World;
  static inline float frame = 0, frameUnscaled = 0;
  static inline double game = 0;
  static inline std::int64_t frames = 0;
};
