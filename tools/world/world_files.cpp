// Copies content/world as it is: Avatar/Role.prefab is loaded under that name.
#include "tools/build/build.hpp"

static void CopyWorldFiles(Build& build) {
  for (auto& file : build.Files("world", "")) {
    std::string path = file.lexically_relative(build.content / "world").generic_string();
    if (path != "README.md") build.Copy(file, path);
  }
}
static const bool added = Build::AddStep(Build::Stage::Assets, "world", CopyWorldFiles);
