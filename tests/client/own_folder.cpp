#include <gtest/gtest.h>

#include "engine/device/device.hpp"

namespace {

// What a test does not send elsewhere is written here, and never into the repository.
class OwnFolder : public testing::Environment {
  void SetUp() override { Device::persistentPath = folder.string(); }
  void TearDown() override { std::filesystem::remove_all(folder); }
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / Format("client_tests_{0}", getpid());
};

[[maybe_unused]] auto* const ownFolder = testing::AddGlobalTestEnvironment(new OwnFolder);

}  // namespace
