#include <unistd.h>

#include "benchmarks/bench.hpp"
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
    game.Open("ShopWindow");
    game.Seconds(1);
    seconds = measure(game);
  }
  std::filesystem::remove_all(home);
  Time::Release();
  return 1000 * seconds;
}

}  // namespace

// From the square to the end of the shop's first frame, and back; without the drawing itself.
BENCH(shop_open, "ms") {
  return MillisecondsInTheGame([](LiveGame&) {
    return SecondsOf(
        [] {
          Qm::UIManager::ReturnOpenWindow();
          World::Frame(kFrame);
          Qm::UIManager::OpenWindow("ShopWindow");
          World::Frame(kFrame);
        },
        10);
  });
}

// A frame while the hair's shelf moves by four rows a second, without the drawing itself.
BENCH(shop_scroll, "ms") {
  return MillisecondsInTheGame([](LiveGame&) {
    auto* view = Qm::UIManager::GetWindow<ShopWindow>()->shopNormal->scrollView.get();
    constexpr int kFrames = 60;
    return SecondsOf(
               [&] {
                 for (int frame = 0; frame < kFrames; ++frame) {
                   view->MoveBy({0, 12});
                   World::Frame(kFrame);
                 }
               },
               5) /
           kFrames;
  });
}
