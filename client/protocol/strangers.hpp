#pragma once
// Limits for decoding messages from untrusted senders.
#include <limits>

#include "client/protocol/message.hpp"

struct Strictness {
  bool keepsUnknown = true;  // keep unknown members, which may contain anything
  // Limit for all list entries of a message: decoded, they can take a hundred times their encoded size.
  std::size_t mostEntries = std::numeric_limits<std::size_t>::max();
};

// While an object exists, its limits apply to Message::Decode on this thread.
class StrictReading {
 public:
  explicit StrictReading(Strictness strictness);
  ~StrictReading();
  StrictReading(const StrictReading&) = delete;

 private:
  Strictness before;
};
