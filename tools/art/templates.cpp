// Window templates: content/ui holds what the game asks for under "UI/". Each is loaded once everything is
// built, so that a mistake in one is found here and not by a player.
#include <cstdio>

#include "engine/templates/template.hpp"
#include "tools/build/build.hpp"

namespace {

std::string AssetPath(const Build& build, const Build::Path& file) {
  std::string path = std::filesystem::relative(file, build.content / "ui").generic_string();
  return "UI/" + (path.starts_with("shared/") ? "Shared" + path.substr(6) : path);
}

void PutTemplates(Build& build) {
  for (auto kind : {".tmpl", ".mat", ".anim", ".controller"})
    for (auto& file : build.Files("ui", kind))
      if (build.Changed("template " + file.string(), {file}))
        build.WriteAsset(AssetPath(build, file), Build::Read(file));
}

void CheckTemplates(Build& build) {
  auto files = build.Files("ui", ".tmpl"), inputs = files;
  if (files.empty() || !build.Changed("templates", inputs)) return;
  Assets::AddSource("templates", Assets::Folder((build.output / "assets").string()));
  std::string errors;
  for (auto& file : files) {
    try {
      Assets::Load<Template>(AssetPath(build, file));
    } catch (const std::exception& error) {
      errors += std::string(error.what()) + "\n";
    }
  }
  Assets::RemoveSource("templates");
  FinishDestroyed();
  if (errors.empty()) return;
  errors.pop_back();
  throw std::runtime_error(errors);
}

const bool added = Build::AddStep(Build::Stage::Assets, "templates", PutTemplates) &&
                   Build::AddStep(Build::Stage::Check, "templates are loaded", CheckTemplates);

}  // namespace
