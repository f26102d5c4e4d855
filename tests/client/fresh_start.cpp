#include <gtest/gtest.h>

#include "client/core/singleton.hpp"
#include "client/resources/packaged_files.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/base/missing.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/errors.hpp"

namespace {

std::vector<std::string> errors, expected;

// Each test finds an empty world, no open package, a running clock, nothing pressed, and a folder of its own:
// what it does not send elsewhere is written there, and never into the repository.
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
    Device::network = 1;
    Device::quit = false;
    Missing::Forget();
    errors.clear();
    expected.clear();
    WatchLog([](LogLevel level, std::string_view line) {
      if (level >= LogLevel::Error) errors.emplace_back(line);
    });
  }
  void OnTestEnd(const testing::TestInfo&) override {
    WatchLog(nullptr);
    for (auto& line : errors)
      if (std::ranges::none_of(expected, [&](auto& part) { return line.find(part) != line.npos; }))
        ADD_FAILURE() << "in the log: " << line;
  }
  void OnTestProgramEnd(const testing::UnitTest&) override { std::filesystem::remove_all(folder); }
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / Format("client_tests_{0}", getpid());
};

[[maybe_unused]] const bool added =
    (testing::UnitTest::GetInstance()->listeners().Append(new FreshStart), true);

}  // namespace

void ExpectErrors(std::string containing) { expected.push_back(std::move(containing)); }
