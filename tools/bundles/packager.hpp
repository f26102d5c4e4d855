#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "client/resources/resource_list.hpp"

// Makes the installed package and the update server's files from the built assets.
//
//   package  a ZIP archive: assets/setting.txt and, below assets/GameResources/, the resource list, the key
//            of the bundles, the bundles encrypted with it, and raw files as they are. Optional files are
//            left out, unless below "Install/".
//   server   Android/newversion.txt, the compressed list, every file under its key, and packed files that
//            hold many of them back to back, for range requests.
//   patches  patchs.txt, the whole package, and binary patches that lead to it from older ones.
//
// The path decides the kind of a file: below "Unpackage/" are raw files, all others become bundles; below
// "Optional/" are files downloaded on demand. A download of level 3 adds "Optional_3/".
class Packager {
 public:
  using Path = std::filesystem::path;
  struct Settings {
    std::string version = "18.1";  // version of the client's code
    std::string versionText = "1";
    std::string bundleKey = "ribbon";  // no secret: it is shipped with the bundles
    std::int64_t packedSize = 8 << 20;
  };

  explicit Packager(Settings settings) : settings(std::move(settings)) {}
  // Adds an asset under the path by which the game loads it, or the build settings, "setting.txt".
  void Add(std::string path, std::string bytes);

  void WritePackage(const Path& file);
  void WriteServerFiles(const Path& folder);  // deletes obsolete files there
  // Writes the release of a package, with patches to it from `older` packages (code version and file).
  static void WritePatches(const Path& folder, const Path& package, const std::string& newVersion,
                           const std::string& name, const std::string& channel,
                           const std::vector<std::pair<std::string, Path>>& older);

  static int TypeOf(std::string_view path);
  static std::string MakePatch(std::string_view old, std::string_view made);

 private:
  struct File {
    std::shared_ptr<Common::NewResourceData> entry;
    std::string bytes;  // as downloaded
  };
  const std::vector<File>& Files();
  std::vector<std::string> FindDependencies(const std::string& path, const std::string& bytes) const;

  Settings settings;
  std::string buildSettings;
  // Path and bytes of each asset, by its path in lower case.
  std::map<std::string, std::pair<std::string, std::string>> assets;
  std::vector<File> files;
};
