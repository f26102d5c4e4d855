#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "client/resources/resource_list.hpp"

// Makes of the built assets what the game is installed from, and what its update server gives out.
//
//   package  a ZIP archive: assets/setting.txt and, below assets/GameResources/, the resource list, the key
//            of the bundles, the bundles enciphered with it, and raw files as they are. Optional files are
//            left out.
//   server   Android/newversion.txt, the compressed list, every file under its key, and packed files that
//            hold many of them back to back, for who fetches ranges.
//   patches  patchs.txt, the whole package, and binary patches that lead to it from older ones.
//
// A path tells what its file is: below "Unpackage/" lie raw files, all others become bundles; below
// "Optional/" or "Optional_3/" lie those that are fetched when they are needed, or with their level.
class Packager {
 public:
  using Path = std::filesystem::path;
  struct Settings {
    std::string version = "18.1";  // of the client's code
    std::string versionText = "1";
    std::string bundleKey = "ribbon";  // keeps nobody out: it lies beside the bundles
    std::int64_t packedSize = 8 << 20;
  };

  explicit Packager(Settings settings) : settings(std::move(settings)) {}
  // An asset, under the path by which the game asks for it; "setting.txt" holds the build settings.
  void Add(std::string path, std::string bytes);

  void WritePackage(const Path& file);
  void WriteServer(const Path& folder);  // files that are there already and no longer belong to it go
  // The package's release: `channel` as the client names it, older packages by the version of their code.
  static void WritePatches(const Path& folder, const Path& package, const std::string& newVersion,
                           const std::string& name, const std::string& channel,
                           const std::vector<std::pair<std::string, Path>>& older);

  static int TypeOf(std::string_view path);
  static std::string MakePatch(std::string_view old, std::string_view made);

 private:
  struct File {
    std::shared_ptr<Common::NewResourceData> entry;
    std::string bytes;  // as it is downloaded
  };
  const std::vector<File>& Files();
  std::vector<std::string> DependsOf(const std::string& path, const std::string& bytes) const;

  Settings settings;
  std::string buildSettings;
  // By the lower-cased path: path and bytes.
  std::map<std::string, std::pair<std::string, std::string>> assets;
  std::vector<File> files;
};
