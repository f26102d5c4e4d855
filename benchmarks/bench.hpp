#pragma once
// Defines benchmarks. Each returns one figure, printed as `name: value unit`:
//
//   BENCH(table_lookup, "ns") { return Nanoseconds([&] { ... }); }
#include <algorithm>
#include <chrono>
#include <functional>
#include <string>
#include <vector>

struct Bench {
  std::string name, unit;
  double (*run)();
  static std::vector<Bench>& All();
  static bool Add(std::string name, std::string unit, double (*run)());
};

#define BENCH(name, unit)                                                   \
  static double Measure_##name();                                           \
  static const bool name##_added = Bench::Add(#name, unit, Measure_##name); \
  static double Measure_##name()

// Returns the seconds of the fastest of `rounds` calls, which other programs have slowed least.
template <class F>
double SecondsOf(F run, int rounds = 5) {
  double best = 1e9;
  for (int i = 0; i < rounds; ++i) {
    auto start = std::chrono::steady_clock::now();
    run();
    best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

// Returns the mean nanoseconds of `calls` calls in a row, in the fastest of 5 rounds.
template <class F>
double Nanoseconds(F run, int calls = 1000000) {
  return SecondsOf([&] {
           for (int i = 0; i < calls; ++i) {
             run();
             asm volatile("" ::: "memory");
           }
         }) *
         1e9 / calls;
}
