#pragma once
// For messages that strangers have made.
#include <limits>

#include "client/protocol/message.hpp"

struct Strictness {
  bool keepsUnknown = true;  // members that this program does not know, which may hold anything
  // Of all lists of a message together; more are damage. Each takes a hundred times the room of its bytes.
  std::size_t mostEntries = std::numeric_limits<std::size_t>::max();
};

// How Message::Decode reads for as long as this lives, on its thread.
class StrictReading {
 public:
  explicit StrictReading(Strictness strictness);
  ~StrictReading();
  StrictReading(const StrictReading&) = delete;

 private:
  Strictness before;
};
