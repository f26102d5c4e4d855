// content_builder CONTENT OUTPUT [STEP]: builds all files of the game, or those of one step.
#include <fcntl.h>
#include <sys/file.h>

#include <cstdio>

#include "engine/base/log.hpp"
#include "engine/device/device.hpp"
#include "tools/build/build.hpp"

namespace {

// Waits until other builds of this output have ended. The lock ends with the program.
void WaitForOtherBuilds(const std::filesystem::path& output) {
  std::filesystem::create_directories(output);
  const int file = open((output / "lock").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0644);
  if (file < 0 || flock(file, LOCK_EX)) throw std::runtime_error(output.string() + ": cannot be written");
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 3) return std::fprintf(stderr, "usage: content_builder CONTENT OUTPUT [STEP]\n"), 2;
  // Hides the log of each chart: only warnings and errors matter.
  SetLogSink([](LogLevel level, std::string_view text) {
    if (level != LogLevel::Log) std::fprintf(stderr, "%.*s\n", static_cast<int>(text.size()), text.data());
  });
  try {
    WaitForOtherBuilds(arguments[2]);
    Device::persistentPath = arguments[2];  // scripts create folders there
    Build(arguments[1], arguments[2]).Run(count > 3 ? arguments[3] : "");
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
