#pragma once
// Limits for decoding messages from untrusted senders.
#include <limits>

#include "client/protocol/message.hpp"

struct Strictness {
  bool keepsUnknown = true;  // keep unknown members, which may contain anything
  // Limit for the entries of all lists of a message, which need a hundred times the memory of their bytes.
  std::size_t mostEntries = std::numeric_limits<std::size_t>::max();
};

// Applies the limits to Message::Decode on this thread while it exists.
class StrictReading {
 public:
  explicit StrictReading(Strictness strictness);
  ~StrictReading();
  StrictReading(const StrictReading&) = delete;

 private:
  Strictness before;
};
