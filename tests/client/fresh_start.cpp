#include <gtest/gtest.h>

#include "client/core/lua_manager.hpp"
#include "client/core/singleton.hpp"
#include "client/resources/packaged_files.hpp"
#include "engine/assets/assets.hpp"
#include "engine/base/routines_end.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"

namespace {

// Each test finds an empty world, no open package, the built tables, a running clock, nothing pressed, and a
// folder of its own: what it does not send elsewhere is written there, and never into the repository.
class FreshStart : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    World::Clear();
    Singletons::Clear();
    StreamingAssetLoad::Release();
    ObbAssetLoad::Release();
    Time::Release();
    Time::scale = 1;
    Input::Reset();
    std::filesystem::remove_all(folder);
    Device::persistentPath = folder.string();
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
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / Format("client_tests_{0}", getpid());
};

[[maybe_unused]] const bool added =
    (testing::UnitTest::GetInstance()->listeners().Append(new FreshStart), true);

}  // namespace
