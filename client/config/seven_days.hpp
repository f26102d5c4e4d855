/*
 * Pairs the item codes for the player's sex with counts that both sexes share, in the order of the
 * task's four slots.
 */
#pragma once
#include "client/config/rows/events.hpp"

// Returns the item codes and counts of a task's rewards.
inline std::vector<std::pair<int, int>> SevenDaysTaskRewards(const Qm::SevenDays& task, bool isBoy) {
  std::vector<std::pair<int, int>> rewards{
      {isBoy ? task.maleitemcode1 : task.femaleitemcode1, task.itemcnt1},
      {isBoy ? task.maleitemcode2 : task.femaleitemcode2, task.itemcnt2},
      {isBoy ? task.maleitemcode3 : task.femaleitemcode3, task.itemcnt3},
      {isBoy ? task.maleitemcode4 : task.femaleitemcode4, task.itemcnt4}};
  // Codes of zero or below are dropped: 501, 0, 502, 0 leaves two rewards.
  std::erase_if(rewards, [](auto& reward) { return reward.first <= 0; });
  return rewards;
}
