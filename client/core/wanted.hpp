#pragma once
#include "engine/base/value.hpp"

// The object or record without which a window cannot open, nor an event be answered. Scripts open windows and
// raise events too: without it the handler ends with an error.
template <class Pointer>
Pointer Wanted(const Args& pars, std::size_t place) {
  auto found = pars.Get<Pointer>(place);
  if (!found) throw std::runtime_error(Format("parameter {0} is nil", place + 1));
  return found;
}
