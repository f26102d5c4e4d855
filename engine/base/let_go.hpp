#pragma once
#include <utility>

#include "engine/base/object.hpp"

// Empties what an owner keeps: a smart pointer, or a list of such. What was in it ends when destroyed
// nodes do: it may be the one that asked for this, since a script may close a window in any call.
template <class T>
T& LetGo(T& kept) {
  struct Last : Object {
    explicit Last(T kept) : kept(std::move(kept)) {}
    T kept;
  };
  auto* last = new Last(std::exchange(kept, T()));
  DestroyNow(last);
  return last->kept;
}
