#pragma once
#include <memory>
#include <vector>

// A high-pass filter for one channel.
class HighPass {
 public:
  void Tune(float hertz, float resonance, int rate);
  float Next(float sample);

 private:
  float b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
  float x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};

// Shifts the pitch of a voice and keeps its tempo. The output is Delay() samples late.
class PitchShifter {
 public:
  PitchShifter(int size, int overlap);  // window length, a power of two; windows covering each sample
  ~PitchShifter();
  int Delay() const;
  void Process(float* samples, int count, float pitch);  // `pitch` 2 is an octave up

 private:
  struct State;
  std::unique_ptr<State> state;
};
