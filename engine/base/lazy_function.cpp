/*
 * Opens a shared library by name and finds one function in it; if either fails, throws with
 * dlerror's text.
 */
#include "engine/base/lazy_function.hpp"

#include <dlfcn.h>

#include <stdexcept>
#include <string>

void* FindInLibrary(const char* library, const char* function) {
  void* opened = dlopen(library, RTLD_LAZY | RTLD_LOCAL);  // loaded once, never unloaded
  void* found = opened ? dlsym(opened, function) : nullptr;
  if (!found) throw std::runtime_error(std::string("a library is missing: ") + dlerror());
  return found;
}
