/*
 * Fills the client's own friend list in a throwaway game, then repeatedly opens and closes the
 * window over it, timing only the opening.
 */
#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"
#include "tools/live/live_game.hpp"

// Measures the time to open the friends window with 1,000 friends, until the end of the first frame.
// Draws nothing. Returns the fastest of 10 openings.
BENCH(friends_open, "ms") {
  // The process number keeps simultaneous runs out of each other's directory.
  const auto home = std::filesystem::temp_directory_path() / Format("friends_bench_{0}", getpid());
  double best = 1e9;
  {
    LiveGame game({.home = home});
    // An empty handler leaves list requests unanswered, so no reply can disturb the entries added
    // below.
    game.server.Replace<Qm::CS_PacketFriendListReq>([](Session&, auto&) {});
    game.Seconds(1);
    for (int number = 1; number <= 1000; ++number) {
      auto& entry = *SocialSystemMgr::Ins().friendList.emplace_back(std::make_shared<Qm::FriendInfo>());
      entry.usersn = 5000 + number;
      entry.name = Format("Dancer {0}", number);
      entry.headicon = 1 + number % 12;
      entry.status = static_cast<Qm::USER_STATUS>(number % 5);
    }
    for (int round = 0; round < 10; ++round) {
      auto open = [] {
        Qm::UIManager::OpenWindow("SocialSystemWindow");
        World::Frame(1.0 / 30);
      };
      // Times one call per round, because the window must close again before the next opening.
      best = std::min(best, SecondsOf(open, 1));
      Qm::UIManager::ReturnOpenWindow();
      game.Frames(10);
    }
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return 1000 * best;
}
