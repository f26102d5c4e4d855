/*
 * Keeps each reported line in a set, under a mutex, and logs a line only when it is new there.
 */
#include "engine/base/missing.hpp"

#include "engine/common.hpp"

CLASS(Missing, Object);
METHODS(Missing, Report);

namespace {
std::mutex mutex;
std::set<std::string> told;
}  // namespace

void Missing::Report(std::string kind, std::string name) {
  const std::string line = "there is no " + kind + " " + name;
  // The lock ends with this statement, so LogError runs without it.
  if (std::scoped_lock lock(mutex); !told.insert(line).second) return;
  LogError(line);
}

void Missing::Forget() {
  std::scoped_lock lock(mutex);
  told.clear();
}
