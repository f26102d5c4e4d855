#pragma once
#include "server/tasks/tasks_kept.hpp"

namespace Server {

// Returns the progress of a task that counts deeds only while open. Creates it if missing.
inline Kept::TaskProgress& ProgressOf(std::vector<std::shared_ptr<Kept::TaskProgress>>& tasks, int id) {
  auto found = std::ranges::find(tasks, id, &Kept::TaskProgress::id);
  if (found != tasks.end()) return **found;
  auto& fresh = *tasks.emplace_back(std::make_shared<Kept::TaskProgress>());
  fresh.id = id;
  return fresh;
}

}  // namespace Server
