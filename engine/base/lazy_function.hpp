#pragma once
#include <atomic>

// A library function, loaded on the first call to start faster: the libraries for sound and pictures load
// dozens of others. Throws when the library is not installed.
//
//   LazyFunction<decltype(::swr_init)> init{"libswresample.so.4", "swr_init"};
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
  mutable std::atomic<Function*> found = nullptr;  // no lock: all threads find the same address
};
