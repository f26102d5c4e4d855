// Measures how long the game freezes after taps and when windows open.
#include <ranges>

#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "benchmarks/drawing.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;

namespace {

using Moments = std::map<std::string, double>;  // longest frame after each action, in milliseconds

// Measures the main thread's processor time per frame, without drawing.
// Skips frames behind a loading picture.
struct Evening : MeasuredGame {
  Evening() : MeasuredGame(false) {
    eachFrame = [this, before = eachFrame](double seconds) {
      if (longest && !isLoading) *longest = std::max(*longest, ThreadMilliseconds() - since);
      isLoading = Sees("/TopUI/Loading/Picture");  // stays on the screen during the next frame
      before(seconds);
      since = ThreadMilliseconds();
    };
  }

  void Moment(const std::string& name, const std::function<void()>& move) {
    constexpr double kLook = 1.5;
    longest = &moments[name];
    since = ThreadMilliseconds();
    move();
    Seconds(kLook);
  }
  void See(const std::string& window, Args pars = {}) {
    Moment(window, [&] { UIManager::OpenWindow(window, pars); });
  }
  void Press(const std::string& button) {
    Moment(button, [&] { Tap(button); });
  }
  void Return() {
    Moment("back to the square", [] { UIManager::OpenWindow("CommunityWindow"); });
  }

  Moments moments;
  double* longest = nullptr;  // longest frame of the current action
  double since = 0;
  bool isLoading = false;
};

Moments Walk() {
  Evening she;
  she.Seconds(3);
  const std::string shop = "ShopWindow/";
  she.See("ShopWindow");
  she.Press(shop + "Right/Others");
  she.Press(shop + "Right/Doors/Sheet/Boutique");
  she.Press(shop + "Left/Male");
  she.Press(shop + "Left/Female");
  she.Return();
  for (auto* list : {"SocialSystemWindow", "RankingWindow", "BagWindow", "DanceHallWindow"})
    she.See(list), she.Return();
  she.See("PersonalWindow");
  for (int tab : {6, 7}) she.Press(Format("PersonalWindow/Mask/Tabs/Tab{0}", tab));
  she.Return();
  for (auto [kind, window] : {std::pair(ROOMKIND::ROOMKIND_NORMAL, "DanceWaitingWindow"),
                              std::pair(ROOMKIND::ROOMKIND_SNS, "SocialRoomWindow")}) {
    she.Moment(window, [&] {
      Client::Send<CS_PacketRoomCreateReq>(
          [&](auto& request) { request.roomname = "Bench", request.roomkind = kind; });
      she.WaitFor(window);
    });
    she.Moment("out of the room", [&] {
      bool isOut = false;
      Room::LeaveRoomReq([&] { isOut = true; });
      she.Until("the square", [&] { return isOut; });
    });
  }
  return she.moments;
}

}  // namespace

// Returns the longest frame after any action of a fixed tour through shop, profile, lists and rooms.
// Each action counts with the best of three games, since other programs also use the machine.
BENCH(longest_frame, "ms") {
  constexpr int kGames = 3;
  Moments best = Walk();
  for (int game = 1; game < kGames; ++game)
    for (auto& [name, frame] : Walk()) best[name] = std::min(best[name], frame);
  for (auto& [name, frame] : best) LogInfo(Format("{0:0.0} ms: {1}", frame, name));
  return std::ranges::max(best | std::views::values);
}
