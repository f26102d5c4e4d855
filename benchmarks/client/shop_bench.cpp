#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "benchmarks/drawing.hpp"
#include "client/shop/shelves/shop_normal.hpp"
#include "client/shop/shelves/shop_window.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"
#include "tools/live/live_game.hpp"

namespace {

constexpr double kFrame = 1.0 / 60;

double MillisecondsInTheGame(const std::function<double(LiveGame&)>& measure) {
  const auto home = std::filesystem::temp_directory_path() / Format("shop_bench_{0}", getpid());
  double seconds = 0;
  {
    LiveGame game({.home = home});
    game.Seconds(1);
    seconds = measure(game);
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return 1000 * seconds;
}

ShopNormal& Shelves() { return *Qm::UIManager::GetWindow<ShopWindow>()->shopNormal; }

}  // namespace

// Measures the main thread's processor time to open the shop for the first
// time in a game, until the end of the first frame. Draws nothing. Later
// frames add the other items, one per frame. Returns the lowest of 5 games.
BENCH(shop_open, "ms") {
  auto open = [] {
    Qm::UIManager::OpenWindow("ShopWindow");
    World::Frame(kFrame);
  };
  double best = 1e9;
  for (int run = 0; run < 5; ++run)
    best = std::min(best, MillisecondsInTheGame([&](LiveGame&) { return ThreadMilliseconds(open) / 1000; }));
  return best;
}

// Measures the mean frame time while the shop's list of hairstyles scrolls down and up again. Draws nothing.
// Returns the fastest of 5 rounds.
BENCH(shop_scroll, "ms") {
  return MillisecondsInTheGame([](LiveGame& game) {
    game.Open("ShopWindow");
    game.Seconds(1);
    constexpr int kFrames = 120;
    auto scroll = [](float step) {
      auto& cells = Shelves().loopSrollView->itemsList;
      const int first = cells.front()->dataIndex;
      for (int frame = 0; frame < kFrames; ++frame) {
        Shelves().scrollView->MoveBy({0, step});
        World::Frame(kFrame);
      }
      if (std::abs(cells.front()->dataIndex - first) < 20)
        throw std::runtime_error("the cells did not follow");
    };
    return SecondsOf([&] { scroll(12), scroll(-12); }) / (2 * kFrames);
  });
}
