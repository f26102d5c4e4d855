#include "benchmarks/bench.hpp"
#include "client/app/application.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"

namespace {

constexpr double kFrame = 1.0 / 30;

// The client without a server. Its frames are not drawn, as it has no window.
struct Square {
  Square() {
    std::filesystem::remove_all(home);
    Application::Start({.package = "build/content/package.zip", .home = home});
    while (!Script::IsRunning() || !World::Find("NormalUI")) World::Frame(kFrame);
    for (int i = 0; i < 10; ++i) World::Frame(kFrame);
  }
  ~Square() {
    Application::Stop();
    std::filesystem::remove_all(home);
  }
  // Changes to `scene`, and returns the longest frame until it is loaded, in seconds.
  double Enter(const std::string& scene) {
    bool there = false;
    double longest = 0;
    SceneManager::Instance().ChangeScene(scene, MethodCallback1([&] { there = true; }), 1);
    while (!there) {
      double start = Time::Real();
      World::Frame(kFrame);
      longest = std::max(longest, Time::Real() - start);
    }
    return longest;
  }
  const std::string home = "build/home/bench";
};

}  // namespace

// Returns the longest frame while the scene changes from the town square to the harbour stage and back.
BENCH(scene_change_longest_step, "ms") {
  Square square;
  square.Enter("Community");
  return std::max(square.Enter("harbour_stage"), square.Enter("Community")) * 1000;
}
