#pragma once
#include <atomic>

// A function of a library that comes with the first call, so that no start waits for it: the libraries for
// sound and pictures bring a hundred others along. Throws when the library is not installed.
//
//   LateFunction<decltype(::swr_init)> init{"libswresample.so.4", "swr_init"};
//   init(resampler);
void* FindInLibrary(const char* library, const char* function);

template <class Function>
class LazyFunction {
 public:
  constexpr LazyFunction(const char* library, const char* name) : library(library), name(name) {}
  operator Function*() const {
    if (!found) found = reinterpret_cast<Function*>(FindInLibrary(library, name));
    return found;
  }

 private:
  const char *library, *name;
  mutable std::atomic<Function*> found = nullptr;  // whoever finds it first finds the same
};
