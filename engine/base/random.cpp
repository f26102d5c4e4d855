/*
 * Draws random numbers from one generator per thread, which seeds itself again at its next use
 * after SeedRandom.
 */
#include "engine/base/random.hpp"

#include <algorithm>
#include <atomic>
#include <numeric>
#include <random>

namespace {

std::atomic<unsigned> sown = std::random_device{}();
std::atomic<int> sowings = 1;

// Returns this thread's own generator, since tests run the server on another thread.
std::mt19937& Generator() {
  thread_local std::mt19937 generator;
  thread_local int known = 0;
  // `known` starts at 0 and `sowings` at 1, so a thread's first use seeds too.
  if (const int latest = sowings; std::exchange(known, latest) != latest) generator.seed(sown);
  return generator;
}

}  // namespace

int Random(int from, int to) {
  return from < to ? std::uniform_int_distribution<int>(from, to - 1)(Generator()) : from;
}
float Random(float from, float to) {
  return from < to ? std::uniform_real_distribution<float>(from, to)(Generator()) : from;
}

std::vector<int> DistinctRandomNumbers(int count, int of) {
  std::vector<int> numbers(static_cast<std::size_t>(std::max(of, 0)));
  std::iota(numbers.begin(), numbers.end(), 0);
  std::shuffle(numbers.begin(), numbers.end(), Generator());
  // A count of 9 with `of` 5 gives all five numbers, shuffled.
  numbers.resize(static_cast<std::size_t>(std::clamp(count, 0, std::max(of, 0))));
  return numbers;
}

void SeedRandom(unsigned seed) {
  // Set before the count: a thread that sees the new count seeds only once for it.
  sown = seed;
  ++sowings;
}
