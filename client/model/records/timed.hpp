#pragma once
// The lists of a recording: groups of entries with the same music time, in insertion order. They grow during
// a match and are consumed by its playback.
#include <memory>
#include <vector>

namespace Timed {

template <class Group>
using List = std::vector<std::shared_ptr<Group>>;

// Returns the group to add to.
template <class Group>
Group& At(List<Group>& list, float time) {
  if (list.empty() || list.back()->time != time) list.emplace_back(std::make_shared<Group>())->time = time;
  return *list.back();
}

enum Due { kAtItsTime, kAfterItsTime };

// Removes and returns the oldest group if due, else none. Several may be due in a frame: call until none is
// left.
template <class Group>
std::shared_ptr<Group> TakeDue(List<Group>& list, float time, Due due = kAtItsTime) {
  if (list.empty() || !(due == kAtItsTime ? time >= list.front()->time : time > list.front()->time))
    return nullptr;
  auto group = std::move(list.front());
  list.erase(list.begin());
  return group;
}

}  // namespace Timed
