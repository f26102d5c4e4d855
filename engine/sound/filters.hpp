#pragma once
#include <memory>
#include <vector>

// Takes away what is deeper than its corner. One for each channel.
class HighPass {
 public:
  void Tune(float hertz, float resonance, int rate);
  float Next(float sample);

 private:
  float b0 = 1, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
  float x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};

// Moves a voice up or down and keeps its tempo. What comes out lies Delay() samples behind what went in.
class PitchShifter {
 public:
  PitchShifter(int size, int overlap);  // samples of a window, a power of two; windows that cover each sample
  ~PitchShifter();
  int Delay() const;
  void Process(float* samples, int count, float pitch);  // 2: an octave up

 private:
  struct State;
  std::unique_ptr<State> state;
};
