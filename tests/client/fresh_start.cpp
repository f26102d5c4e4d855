#include <gtest/gtest.h>

#include "client/core/lua_manager.hpp"
#include "client/core/singleton.hpp"
#include "client/resources/packaged_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/assets/assets.hpp"
#include "engine/base/random.hpp"
#include "engine/base/routines_end.hpp"
#include "engine/base/time.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "tests/client/playing.hpp"
#include "tests/start_date.hpp"

namespace {

// Each test starts with an empty world, no open package, no update server, the built tables, a running clock,
// no input, and its own folder, so that files never end up in the repository. Random numbers and the date are
// the same in each run. To try others: GTEST_RANDOM_SEED=7 CLOCK=2026-12-31T12:00 ctest ...
class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    World::Clear();
    Singletons::Clear();
    Common::ResourceManager::ResourceUrl = Common::ResourceManager::ResourceUrl2 = "";
    StreamingAssetLoad::Release();
    ObbAssetLoad::Release();
    SeedRandom(static_cast<unsigned>(GTEST_FLAG_GET(random_seed)));
    SetTheClock();
    Time::scale = 1;
    Input::Reset();
    RecentChanges::Update(Time::Real() - 1, 0);  // a loading screen of the previous test must not block taps
    std::filesystem::remove_all(folder);
    Device::persistentPath = folder.string();
    FileLimit::Set({std::filesystem::temp_directory_path(), "build", PicturesFolder()}, {".", "content"});
    setenv("SDL_AUDIODRIVER", "none", true);  // no test listens to a real microphone
    setenv("XDG_PICTURES_DIR", (folder / "Pictures").c_str(), true);
    Device::network = 1;
    Device::quit = false;
    Assets::RemoveSource("built archives");
    Assets::AddSource("built archives", [](std::string_view path) -> std::optional<std::string> {
      if (path != LuaManager::kScripts && path != LuaManager::kTables) return std::nullopt;
      return Files::Read("build/content/assets/" + std::string(path));
    });
  }
  void OnTestEnd(const testing::TestInfo&) override { StopAllRoutines(); }
  void OnTestProgramEnd(const testing::UnitTest&) override { std::filesystem::remove_all(folder); }
  static void SetTheClock() {
    Date date{.year = 2026, .month = 6, .day = 3, .hour = 12};  // a Wednesday
    if (const char* given = std::getenv("CLOCK"))
      std::sscanf(given, "%d-%d-%dT%d:%d:%d", &date.year, &date.month, &date.day, &date.hour, &date.minute,
                  &date.second);
    StartDate{date};
  }
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / Format("client_tests_{0}", getpid());
};

[[maybe_unused]] const bool added =
    (testing::UnitTest::GetInstance()->listeners().Append(new FreshStart), true);

}  // namespace

// Simulated latency in seconds. To change it: LINE_DELAY=0.25 ctest ...
double ConnectionDelay() {
  const char* given = std::getenv("LINE_DELAY");
  return given ? std::atof(given) : 0.08;
}
