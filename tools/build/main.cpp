// content_builder CONTENT OUTPUT [STEP]: builds the files that the game is given, or one kind of them.
#include <cstdio>

#include "engine/base/log.hpp"
#include "tools/build/build.hpp"

int main(int count, char** arguments) {
  if (count < 3) return std::fprintf(stderr, "usage: content_builder CONTENT OUTPUT [STEP]\n"), 2;
  // What the game notes about each chart that it reads is of no use to who builds it.
  SetLogSink([](LogLevel level, std::string_view text) {
    if (level != LogLevel::Log) std::fprintf(stderr, "%.*s\n", static_cast<int>(text.size()), text.data());
  });
  try {
    Build(arguments[1], arguments[2]).Run(count > 3 ? arguments[3] : "");
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
