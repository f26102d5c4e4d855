// Installs the window templates of content/ui under "UI/", and loads each once to report its errors.
#include <cstdio>
#include <set>

#include "engine/templates/template.hpp"
#include "engine/widgets/sprite.hpp"
#include "tools/build/build.hpp"

namespace {

// Source paths below content/ui keep their folders, apart from a leading "shared", which gets a
// capital: "shared/button.tmpl" becomes "UI/Shared/button.tmpl".
std::string AssetPath(const Build& build, const Build::Path& file) {
  std::string path = std::filesystem::relative(file, build.content / "ui").generic_string();
  return "UI/" + (path.starts_with("shared/") ? "Shared" + path.substr(6) : path);
}

void CopyTemplates(Build& build) {
  std::set<std::string> put;
  for (auto kind : {".tmpl", ".mat", ".anim", ".controller"})
    for (auto& file : build.Files("ui", kind)) {
      // Notes the path even when the file is up to date, since the cleanup below deletes any built
      // template that is not in this set.
      const std::string path = *put.insert(AssetPath(build, file)).first;
      if (build.Changed("template " + file.string(), {file})) build.WriteAsset(path, Build::ReadText(file));
    }
  const auto assets = build.output / "assets";
  // Collects first and deletes afterwards, because removing entries during a directory walk may
  // disturb the iterator.
  std::vector<Build::Path> left;  // templates without a source
  for (auto& entry : std::filesystem::recursive_directory_iterator(assets / "UI"))
    if (entry.path().extension() == ".tmpl" && !put.contains(entry.path().lexically_relative(assets)))
      left.push_back(entry.path());
  for (auto& file : left) std::filesystem::remove(file);
}

// Throws at the first sprite whose name is in neither its own atlas nor, if it has none, the
// shared one. A sprite without a name passes.
void CheckSprites(const std::string& path, const Node& root) {
  if (path.starts_with("UI/Shared/")) return;  // shared pieces are checked where they are used
  for (auto* sprite : root.AllInChildren<Sprite>()) {
    const auto atlas = sprite->GetAtlas() ? sprite->GetAtlas() : Atlas::Shared();
    if (!sprite->SpriteName().empty() && (!atlas || !atlas->Find(sprite->SpriteName())))
      throw std::runtime_error(
          Format("{0}: there is no sprite '{1}' for {2}", path, sprite->SpriteName(), sprite->node->Path()));
  }
}

// Loads all templates, prefabs and scenes, to find missing sprites and other errors.
void CheckTemplates(Build& build) {
  auto assets = build.output / "assets";
  std::vector<Build::Path> files;
  for (auto& entry : std::filesystem::recursive_directory_iterator(assets))
    for (auto kind : {".tmpl", ".prefab", ".scene"})
      if (entry.path().extension() == kind) files.push_back(entry.path());
  std::sort(files.begin(), files.end());
  // The inputs are the built files, not their sources, so one changed asset among them has all of
  // them loaded again.
  if (!build.Changed("templates", files)) return;
  Assets::AddSource("templates", Assets::Folder(assets.string()));
  std::string errors;
  for (auto& file : files) {
    // Catches errors file by file, so that one run reports the first error of each broken file.
    try {
      const auto path = std::filesystem::relative(file, assets).generic_string();
      CheckSprites(path, *Assets::Load<Template>(path)->root);
    } catch (const std::exception& error) {
      errors += std::string(error.what()) + "\n";
    }
  }
  Assets::RemoveSource("templates");
  FinishDestroyed();
  if (errors.empty()) return;
  // Drops the last line break, as main prints one after the message. Throwing also keeps the new
  // stamp from being saved, so the next build checks again.
  errors.pop_back();
  throw std::runtime_error(errors);
}

// AddStep returns true, so && goes on to register the second step. The stages make the check run
// after the copying.
const bool added = Build::AddStep(Build::Stage::Assets, "templates", CopyTemplates) &&
                   Build::AddStep(Build::Stage::Check, "templates are loaded", CheckTemplates);

}  // namespace
