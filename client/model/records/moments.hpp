#pragma once
#include <algorithm>
#include <stdexcept>

#include "client/model/records/recordings.hpp"

namespace Moments {

// Throws if a second has too many entries: playback executes all due ones at once. Even a phone that stalled
// records fewer.
template <class Group, class Entry>
void RequireFewPerSecond(const std::vector<std::shared_ptr<Group>>& moments,
                         std::vector<Entry> Group::* entries) {
  constexpr std::size_t kMost = 1000;
  float begin = 0, now = 0;  // start of the counted second; time reached
  std::size_t count = 0;
  for (auto& moment : moments) {
    now = std::max(now, moment->time);  // entries dated before their predecessor wait for it
    if (now >= begin + 1) begin = now, count = 0;
    if ((count += 1 + ((*moment).*entries).size()) > kMost)  // empty groups count, too
      throw std::runtime_error("too much happens at one time");
  }
}

inline void RequirePlausibleRates(const Qm::DanceGameBaseRecord& dance) {
  RequireFewPerSecond(dance.selfRate, &Qm::DanceIntRecords::values);
  RequireFewPerSecond(dance.playerScores, &Qm::DanceIntIntRecords::scores);
  RequireFewPerSecond(dance.playerAction, &Qm::DanceIntIntIntRecords::actions);
  RequireFewPerSecond(dance.selfHitKeys, &Qm::DanceIntRecords::values);
}

}  // namespace Moments
