#pragma once
#include <utility>

#include "engine/base/object.hpp"

// Empties a smart pointer, or a list of them. Returns the contents, which live until FinishDestroyed, since
// they may be the caller: a script may close a window in any call.
template <class T>
T& ReleaseLater(T& kept) {
  struct Last : Object {
    explicit Last(T kept) : kept(std::move(kept)) {}
    T kept;
  };
  auto* last = new Last(std::exchange(kept, T()));
  DestroyNow(last);
  return last->kept;
}
