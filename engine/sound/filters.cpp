/*
 * Processes sound sample by sample in two ways: a second-order high-pass filter, and a pitch
 * shifter that works on overlapping windows. The filter carries its last two inputs and outputs
 * from call to call. The shifter slides samples through a window; after each hop, Step transforms
 * it, moves the spectrum and adds the result to an output buffer that Process reads. Both depend
 * on this history, so samples must come in order and each channel needs its own object.
 */
#include "engine/sound/filters.hpp"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <stdexcept>

#include "engine/sound/late_codecs.hpp"

static constexpr float kTurn = 2 * std::numbers::pi_v<float>;

void HighPass::Tune(float hertz, float resonance, int rate) {
  float angle = kTurn * hertz / static_cast<float>(rate), cosine = std::cos(angle);
  // The lower bound keeps alpha finite when resonance is 0. Dividing all coefficients by a0 here
  // saves Next the division.
  float alpha = std::sin(angle) / (2 * std::max(resonance, 0.1f)), a0 = 1 + alpha;
  b0 = b2 = (1 + cosine) / 2 / a0;
  // b0 + b1 + b2 is 0, so a constant input fades to silence.
  b1 = -(1 + cosine) / a0;
  a1 = -2 * cosine / a0;
  a2 = (1 - alpha) / a0;
}

float HighPass::Next(float x) {
  float y = b0 * x + b1 * x1 + b2 * x2 - a1 * y1 - a2 * y2;
  if (std::abs(y) < 1e-15f) y = 0;  // denormal numbers are slow
  x2 = x1, x1 = x, y2 = y1, y1 = y;
  return y;
}

// A phase vocoder. Splits each window's spectrum into peaks with their slopes; the phase change since the
// previous window gives a peak's exact frequency. The bins of a peak move together, which keeps the tone
// clear, and their phase advances with the new frequency.
struct PitchShifter::State {
  using Complex = std::complex<float>;
  int size, hop, filled = 0;
  std::vector<float> window, input, output, phase, lastPhase, loudness, turn, lastTurn;
  std::vector<Complex> moved;
  AVTXContext *forward = nullptr, *backward = nullptr;
  av_tx_fn toBins = nullptr, toSamples = nullptr;
  float* frame = nullptr;  // aligned for the library
  Complex* bins = nullptr;

  ~State() {
    av_tx_uninit(&forward);
    av_tx_uninit(&backward);
    av_free(frame);
    av_free(bins);
  }
  void Step(float pitch);
};

PitchShifter::PitchShifter(int size, int overlap) : state(std::make_unique<State>()) {
  auto& s = *state;
  // With size 1024 and overlap 4, a window is transformed every 256 samples.
  s.size = size, s.hop = size / overlap;
  auto count = static_cast<std::size_t>(size), half = count / 2 + 1;
  s.window.resize(count), s.input.resize(count), s.output.resize(count);
  for (auto* list : {&s.phase, &s.lastPhase, &s.loudness, &s.turn, &s.lastTurn}) list->resize(half);
  s.moved.resize(half);
  for (std::size_t i = 0; i < count; ++i)
    s.window[i] = 0.5f - 0.5f * std::cos(kTurn * static_cast<float>(i) / static_cast<float>(size));
  s.frame = static_cast<float*>(av_malloc(count * sizeof(float)));
  s.bins = static_cast<State::Complex*>(av_malloc((half + 1) * sizeof(State::Complex)));
  float there = 1, back = 1;
  // If this throws, the `state` member is already built, so its destructor still frees the
  // contexts and both arrays.
  if (av_tx_init(&s.forward, &s.toBins, AV_TX_FLOAT_RDFT, 0, size, &there, 0) < 0 ||
      av_tx_init(&s.backward, &s.toSamples, AV_TX_FLOAT_RDFT, 1, size, &back, 0) < 0)
    throw std::runtime_error("no pitch shifter of this size");
}
PitchShifter::~PitchShifter() = default;

int PitchShifter::Delay() const { return state->size; }

void PitchShifter::State::Step(float pitch) {
  for (std::size_t i = 0; i < input.size(); ++i) frame[i] = input[i] * window[i];
  toBins(forward, bins, frame, sizeof(float));
  bins[phase.size() - 1].imag(0);  // the library leaves it unset

  // Phase advance per bin and hop.
  const float perBin = kTurn * static_cast<float>(hop) / static_cast<float>(size);
  const int half = static_cast<int>(phase.size());
  // The previous window's values become the last ones. The loops below overwrite every element
  // swapped in.
  phase.swap(lastPhase), turn.swap(lastTurn);
  for (int k = 0; k < half; ++k) loudness[k] = std::abs(bins[k]), phase[k] = std::arg(bins[k]);
  std::fill(moved.begin(), moved.end(), Complex());
  for (int from = 0; from < half;) {
    int peak = from, end = from + 1;
    while (end < half && loudness[end] >= loudness[end - 1]) peak = end++;  // up to the peak
    while (end < half && loudness[end] < loudness[end - 1]) ++end;          // down to the next valley
    // With 1024 and 256, perBin is a quarter turn. A tone at bin 10.25 advances a sixteenth of a
    // turn more than bin 10 would, which gives 10 + 0.25.
    float exact =
        static_cast<float>(peak) +
        std::remainder(phase[peak] - lastPhase[peak] - static_cast<float>(peak) * perBin, kTurn) / perBin;
    float way = exact * (pitch - 1), turned = std::remainder(lastTurn[peak] + way * perBin, kTurn);
    int offset = static_cast<int>(std::lround(way));
    Complex rotation = std::polar(1.0f, turned);
    if (offset % 2) rotation = -rotation;  // phase at the window's centre
    for (int k = from; k < end; ++k) {
      turn[k] = turned;
      // Bins moved past either end of the spectrum are dropped; those that land on the same bin
      // add up.
      if (k + offset >= 0 && k + offset < half) moved[k + offset] += bins[k] * rotation;
    }
    from = end;
  }
  std::copy(moved.begin(), moved.end(), bins);
  toSamples(backward, frame, bins, sizeof(Complex));

  std::move(output.begin() + hop, output.end(), output.begin());
  std::fill(output.end() - hop, output.end(), 0.0f);
  // Overlapping squared windows add up to 3/8 of their number.
  const float scale =
      8.0f / 3 * static_cast<float>(hop) / static_cast<float>(size) / static_cast<float>(size);
  // With four windows per sample the squares add up to 1.5, which 8/3 * 1/4 undoes. The second
  // division by size undoes the gain of the two transforms.
  for (std::size_t i = 0; i < output.size(); ++i) output[i] += frame[i] * window[i] * scale;
  std::move(input.begin() + hop, input.end(), input.begin());
}

void PitchShifter::Process(float* samples, int count, float pitch) {
  auto& s = *state;
  for (int i = 0; i < count; ++i) {
    // New samples enter in the last hop of the window and leave from the first hop of the output.
    // With 1024 and 256, that is four hops later, hence Delay(). `filled` lasts between calls, so
    // blocks may have any length.
    s.input[static_cast<std::size_t>(s.size - s.hop + s.filled)] = samples[i];
    samples[i] = s.output[static_cast<std::size_t>(s.filled)];
    if (++s.filled == s.hop) s.Step(pitch), s.filled = 0;
  }
}
