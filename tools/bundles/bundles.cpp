// The last stage: all built assets become the installed package, `package.zip`, and what the update server
// gives out, `server/Android/` and `server/patch/`.
#include "client/resources/resource_manager.hpp"
#include "engine/data/json.hpp"
#include "tools/build/build.hpp"
#include "tools/bundles/packager.hpp"

namespace {

void MakePackage(Build& build) {
  auto assets = build.output / "assets", package = build.output / "package.zip",
       server = build.output / "server";
  std::vector<Build::Path> files{build.content / "settings.json"};
  for (auto& entry : std::filesystem::recursive_directory_iterator(assets))
    if (entry.is_regular_file() && entry.path().extension() != ".new") files.push_back(entry.path());
  std::sort(files.begin() + 1, files.end());
  if (!build.Changed("package", files, "2") && std::filesystem::exists(package)) return;

  Json settings = Json::Parse(Build::Read(files[0]));
  Packager::Settings release;
  release.version = Format("{0:0.0}", Common::ResourceManager::CodeVersion);
  release.versionText = settings["Version"] ? settings["Version"].Text() : release.version;
  Packager packager(release);
  for (std::size_t i = 1; i < files.size(); ++i)
    packager.Add(files[i].lexically_relative(assets).generic_string(), Build::Read(files[i]));
  packager.WritePackage(package);
  packager.WriteServer(server);
  Packager::WritePatches(server / "patch", package, release.version, settings["DownloadName"].Text(),
                         "festival", {});
}

const bool added = Build::AddStep(Build::Stage::Package, "package", MakePackage);

}  // namespace
