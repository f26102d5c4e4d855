/*
 * Finds the picture folder from the environment variable, then the desktop's own list, then a
 * default name in the home folder. Whichever it finds is refused if the home folder lies within
 * it.
 */
#include "engine/device/user_folders.hpp"

#include <cstdlib>
#include <fstream>
#include <iomanip>
#include <sstream>

#include "engine/base/text.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/device/files.hpp"

namespace {

// An unset variable reads the same as an empty one.
std::string EnvironmentVariable(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

// Returns the folder that the desktop's own list has under `key`, or nothing. A line of that list reads
// XDG_PICTURES_DIR="$HOME/Bilder".
std::string Listed(const std::string& home, const std::string& key) {
  constexpr std::string_view kHome = "$HOME";
  std::string settings = EnvironmentVariable("XDG_CONFIG_HOME"), listed;
  // Only an absolute path is accepted; otherwise the list is sought in .config.
  if (!settings.starts_with('/')) settings = Files::Join(home, ".config");
  std::ifstream list(Files::Join(settings, "user-dirs.dirs"));  // the list lies outside of `FileLimit`
  for (std::string row; std::getline(list, row);) {
    const std::string_view line = Trim(row);
    if (!line.starts_with(key + "=\"")) continue;
    std::string folder;
    // Skips the key and the equals sign but keeps the opening quote, which std::quoted needs to
    // read up to the closing one.
    std::istringstream(std::string(line.substr(key.size() + 1))) >> std::quoted(folder);
    if (folder.starts_with(kHome)) folder.replace(0, kHome.size(), home);
    // A later line with the same key wins.
    if (folder.starts_with('/')) listed = folder;
  }
  return listed;
}

}  // namespace

std::string UserFolders::Pictures() {
  const std::string key = "XDG_PICTURES_DIR", named = EnvironmentVariable(key.c_str()),
                    home = EnvironmentVariable("HOME");
  if (home.empty()) return named;
  std::string folder = named.empty() ? Listed(home, key) : named;
  if (folder.empty()) folder = Files::Join(home, "Pictures");
  return FileLimit::FolderContains(folder, home) ? "" : folder;
}
