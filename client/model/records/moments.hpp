#pragma once
#include <stdexcept>

#include "client/model/records/recordings.hpp"

namespace Moments {

// Playback does at once what has happened at one time, and each entry moves or shows something. Even a phone
// that stood still for a while has fewer. Throws.
template <class Group, class Entry>
void RequireFew(const std::vector<std::shared_ptr<Group>>& moments, std::vector<Entry> Group::* entries) {
  constexpr std::size_t kMost = 1000;
  for (auto& moment : moments)
    if (((*moment).*entries).size() > kMost) throw std::runtime_error("too much happens at one time");
}

inline void RequireCalm(const Qm::DanceGameBaseRecord& dance) {
  RequireFew(dance.selfRate, &Qm::DanceIntRecords::values);
  RequireFew(dance.playerScores, &Qm::DanceIntIntRecords::scores);
  RequireFew(dance.playerAction, &Qm::DanceIntIntIntRecords::actions);
  RequireFew(dance.selfHitKeys, &Qm::DanceIntRecords::values);
}

}  // namespace Moments
