/*
 * Writes animation controllers and prefabs for pets and babies, as listed in the `index.json` of
 * each model folder. BuildCompanions() picks the builder for a folder; the builder makes a
 * controller from the index's shared clips, then a prefab that refers to it by path.
 */
#include "tools/models/companions.hpp"

#include <nlohmann/json.hpp>

#include "engine/base/text.hpp"
#include "tools/models/controllers.hpp"
#include "tools/models/model_path.hpp"

using Json = nlohmann::json;

namespace {

std::string PrefabXml(const std::string& model, const std::string& name, const std::string& controller,
                      const char* more = "") {
  return Format("<use piece=\"{0}\" name=\"{1}\">\n  <Animator controller=\"{2}\"/>{3}\n</use>\n", model,
                name, controller, more);
}

void BuildPets(Build& build, const Json& index) {
  for (auto& pet : index["pets"]) {
    std::string name = pet["name"], model = ModelPath("models/pets/" + pet["file"].get<std::string>());
    // The prefab below names this same path, so the two must change together.
    build.WriteAsset(model + ".controller", AnimationControllerXml(index["clips"], model));
    build.WriteAsset("Optional_1/Avatar/" + name + ".prefab", PrefabXml(model, name, model + ".controller"));
  }
}

void BuildBabies(Build& build, const Json& index) {
  for (auto& body : index["bodies"]) {
    const int stage = body["stage"];
    std::string model = ModelPath("models/babies/" + body["file"].get<std::string>());
    auto controller = [&](const char* gender) {
      return Format("Motion/Pet/{0}_baby_lv0{1}.controller", gender, stage);
    };
    for (auto* gender : {"b", "g"})  // boys and girls move alike
      build.WriteAsset(controller(gender), AnimationControllerXml(index["clips"], model));
    // Stage 2 gives "Baby_body_2", with controllers ending in "b_baby_lv02" and "g_baby_lv02". The
    // body is one for both, and its prefab refers to the "g" controller.
    std::string name = Format("Baby_body_{0}", stage);
    build.WriteAsset("Avatar/" + name + ".prefab", PrefabXml(model, name, controller("g"), "\n  <Bones/>"));
  }
}

}  // namespace

void BuildCompanions(Build& build) {
  for (auto [folder, make] :
       {std::pair("models/pets", &BuildPets), std::pair("models/babies", &BuildBabies)}) {
    // A folder without an index is skipped without an error, and the index is parsed only if
    // `Changed` returns true.
    auto index = build.content / folder / "index.json";
    if (std::filesystem::exists(index) && build.Changed(folder, {index}, "1"))
      Build::RunWithErrorPrefix(index, [&] { make(build, Json::parse(Build::Read(index))); });
  }
}
