// The last stage: packs all built assets into the installed package, `package.zip`, and the update server's
// files, `server/Android/` and `server/patch/`.
#include "client/resources/fetched_pictures.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/data/json.hpp"
#include "tools/build/build.hpp"
#include "tools/bundles/packager.hpp"
#include "tools/bundles/picture_placeholders.hpp"

namespace {

void MakePackage(Build& build) {
  auto assets = build.output / "assets", package = build.output / "package.zip",
       server = build.output / "server";
  std::vector<Build::Path> files;
  // Build::Write uses ".new" for files it has not finished; one left by an interrupted build must
  // not be packed.
  for (auto& entry : std::filesystem::recursive_directory_iterator(assets))
    if (entry.is_regular_file() && entry.path().extension() != ".new") files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  const auto settingsFile = build.content / "settings.json", installed = build.content / "art/installed.txt";
  // The settings and the list of installed pictures shape the package without being assets, so
  // they count as inputs too.
  auto sources = files;
  sources.insert(sources.end(), {settingsFile, installed});
  // Changed comes first so that the stamp is renewed even if the package is missing. A different
  // recipe text forces a new package from the same inputs.
  if (!build.Changed("package", sources, "3") && std::filesystem::exists(package)) return;

  Json settings = Json::Parse(Build::Read(settingsFile));
  Packager::Settings release;
  release.version = Format("{0:0.0}", Common::ResourceManager::CodeVersion);
  release.versionText = settings["Version"] ? settings["Version"].Text() : release.version;
  Packager packager(release);
  PicturePlaceholders standIns(Build::Read(installed), assets);
  for (auto& file : files) {
    std::string path = file.lexically_relative(assets).generic_string(), bytes = Build::Read(file);
    // A picture with a placeholder is added twice: the placeholder takes the path the game loads,
    // and the real picture moves to its optional path.
    if (auto* clear = standIns.PlaceholderFor(path, bytes)) {
      packager.Add(path, *clear);
      path = FetchedPictures::OptionalPath(path);
    }
    packager.Add(path, std::move(bytes));
  }
  packager.WritePackage(package);
  packager.WriteServerFiles(server);
  // Reads the package back from disk, so it has to follow WritePackage. The empty list means that
  // no patches from older packages are made.
  Packager::WritePatches(server / "patch", package, release.version, settings["DownloadName"].Text(),
                         "festival", {});
}

const bool added = Build::AddStep(Build::Stage::Package, "package", MakePackage);

}  // namespace
