#include "engine/base/random.hpp"

#include <algorithm>
#include <numeric>
#include <random>

namespace {
std::mt19937& Generator() {
  static std::mt19937 generator{std::random_device{}()};
  return generator;
}
}  // namespace

int Random(int from, int to) {
  return from < to ? std::uniform_int_distribution<int>(from, to - 1)(Generator()) : from;
}
float Random(float from, float to) {
  return from < to ? std::uniform_real_distribution<float>(from, to)(Generator()) : from;
}

std::vector<int> RandomDraws(int count, int of) {
  std::vector<int> numbers(static_cast<std::size_t>(std::max(of, 0)));
  std::iota(numbers.begin(), numbers.end(), 0);
  std::shuffle(numbers.begin(), numbers.end(), Generator());
  numbers.resize(static_cast<std::size_t>(std::clamp(count, 0, std::max(of, 0))));
  return numbers;
}

void SeedRandom(unsigned seed) { Generator().seed(seed); }
