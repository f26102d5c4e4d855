/*
 * Keeps the list of benchmarks and runs them in order of name, either all or just those named as
 * arguments. Results go to the original standard output and failures to standard error. A
 * benchmark that throws does not stop the others, but makes the exit status 1.
 */
#include <malloc.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <exception>

#include "benchmarks/bench.hpp"

// A local static is built on first use, so Add works even during static initialization, whatever
// the order of the source files.
std::vector<Bench>& Bench::All() {
  static std::vector<Bench> all;
  return all;
}

bool Bench::Add(std::string name, std::string unit, double (*run)()) {
  All().push_back({std::move(name), std::move(unit), run});
  return true;
}

int main(int count, char** names) {
  mallopt(M_ARENA_MAX, 1);  // limits malloc to one heap, as in the game (engine/device/memory.cpp)
  std::FILE* figures = fdopen(dup(STDOUT_FILENO), "w");
  dup2(STDERR_FILENO, STDOUT_FILENO);  // keeps output of the measured code apart from the figures
  bool failed = false;
  std::sort(Bench::All().begin(), Bench::All().end(), [](auto& a, auto& b) { return a.name < b.name; });
  for (auto& bench : Bench::All()) {
    bool wanted = count == 1;
    for (int i = 1; i < count; ++i) wanted = wanted || bench.name == names[i];
    if (!wanted) continue;
    try {
      std::fprintf(figures, "%s: %.4g %s\n", bench.name.c_str(), bench.run(), bench.unit.c_str());
      std::fflush(figures);
    } catch (const std::exception& error) {
      std::fprintf(stderr, "%s failed: %s\n", bench.name.c_str(), error.what());
      failed = true;
    }
  }
  return failed;
}
