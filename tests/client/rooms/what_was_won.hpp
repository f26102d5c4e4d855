#pragma once
#include "tools/journey/player.hpp"

// After a round's results: new levels, and gifts that chance draws, lie over the way back until they are
// taken.
inline void TakeWhatWasWon(Player& player, const std::string& wayBack) {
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
