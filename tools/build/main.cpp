// content_builder CONTENT OUTPUT [STEP]: builds the files that the game is given, or one kind of them.
#include <cstdio>

#include "tools/build/build.hpp"

int main(int count, char** arguments) {
  if (count < 3) return std::fprintf(stderr, "usage: content_builder CONTENT OUTPUT [STEP]\n"), 2;
  try {
    Build(arguments[1], arguments[2]).Run(count > 3 ? arguments[3] : "");
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
