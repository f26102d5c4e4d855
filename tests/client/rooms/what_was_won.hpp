#pragma once
#include "tools/journey/player.hpp"

// Closes the windows for new levels and random gifts that cover `wayBack` after a round.
inline void CloseRewardWindows(Player& player, const std::string& wayBack) {
  constexpr double kToClose = 0.5;
  player.Until(
      "the way back",
      [&] {
        for (const char* ok : {"RoleLevelUpWindow/Board/Ok", "CommonRewardWindow/Board/Ok"})
          if (player.Reaches(ok)) player.Tap(ok), player.Seconds(kToClose);
        return !player.Sees("HeartGiftWindow") && player.Reaches(wayBack);
      },
      40);
}
