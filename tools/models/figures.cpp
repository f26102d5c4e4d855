/*
 * Writes one controller per body, then one dressed template per person. Dressing starts from the
 * body's built template, paints its skin, copies in the meshes of the worn parts, hides what they
 * cover and lifts the root for shoes. The bodies and parts are read from the output's assets, so
 * those templates must be built before this runs.
 */
#include "tools/models/figures.hpp"

#include <nlohmann/json.hpp>
#include <pugixml.hpp>
#include <sstream>

#include "tools/models/controllers.hpp"

using Json = nlohmann::json;

namespace {

// Dresses one look: the document keeps all changes made to the body, so each person gets a new
// Dresser. The index is held by reference and must outlive it.
class Dresser {
 public:
  Dresser(const Build& build, const Json& index) : assets(build.output / "assets"), index(index) {}

  std::string Dress(const Json& look) {
    std::string kind = look["kind"];
    Load(document, "models/figure/body_" + kind);
    auto body = document.first_child();
    auto animator = body.prepend_child("Animator");
    animator.append_attribute("controller") = ("models/figure/" + kind + ".controller").c_str();
    animator.append_attribute("start") = "{start}";
    // The skin is painted before any part is added, so that clothes don't take its colour.
    for (auto region : body.children("SkinnedMesh"))
      if (region.attribute("name").value() != std::string_view("face")) Paint(region, look["skin"]);
    if (look.contains("eyes"))
      body.find_child_by_attribute("name", "face").append_attribute("texture") =
          Format("models/figure/faces/{0}/neutral.png", look["eyes"].get<std::string>()).c_str();
    for (auto& [name, colour] : look["parts"].items()) {
      pugi::xml_document part;
      Load(part, "models/figure/parts/" + name);
      // The copy belongs to the body's document, so the part's own document may end with this loop
      // step.
      for (auto mesh : part.first_child().children("SkinnedMesh")) Paint(body.append_copy(mesh), colour);
    }
    // The highest lift counts, not the sum: parts raising 0.02 and 0.05 give 0.05.
    float raised = 0;
    for (auto& part : index["parts"]) {
      if (!look["parts"].contains(part["name"].get<std::string>())) continue;
      raised = std::max(raised, part.value("raises", 0.0f));
      // Worn parts are already in the body here, so one part can also hide another's mesh. The
      // test for "active" keeps two parts that cover the same mesh from adding the attribute
      // twice.
      for (std::string covered : part.value("covers", Json::array()))
        for (auto mesh : body.children("SkinnedMesh"))
          if (mesh.attribute("name").value() == covered && !mesh.attribute("active"))
            mesh.append_attribute("active") = "false";
    }
    if (raised > 0) {  // the shoes lift the figure off the floor
      auto root = body.find_child_by_attribute("name", "Bip01");
      root.remove_attribute("at");
      root.append_attribute("at") = Format("0 {0} 0", raised).c_str();
    }
    std::ostringstream text;
    document.save(text, "  ", pugi::format_indent | pugi::format_no_declaration);
    return "<piece start=\"idle\">\n" + text.str() + "</piece>\n";
  }

 private:
  void Load(pugi::xml_document& target, const std::string& path) {
    auto parsed = target.load_file((assets / (path + ".tmpl")).c_str());
    if (!parsed) throw std::runtime_error(path + ": " + parsed.description());
  }
  // Colourway 0 leaves the mesh as it is. Others shift the texture by sixteenths: 4 gives "0
  // 0.25".
  static void Paint(pugi::xml_node mesh, int colourway) {
    if (colourway)
      mesh.append_attribute("textureOffset") = Format("0 {0}", static_cast<float>(colourway) / 16).c_str();
  }

  Build::Path assets;
  const Json& index;
  pugi::xml_document document;
};

}  // namespace

void BuildFigures(Build& build) {
  auto folder = build.content / "models/figure";
  if (!std::filesystem::exists(folder / "index.json")) return;
  auto inputs = build.Files("models/figure", ".glb");
  inputs.insert(inputs.end(), {folder / "index.json", folder / "people.json"});
  if (!build.Changed("figures", inputs, "figures 3")) return;
  Json index;
  Build::RunWithErrorPrefix(folder / "index.json", [&] {
    // Filled here but declared outside, because dressing the people below needs its "parts".
    index = Json::parse(Build::Read(folder / "index.json"));
    for (std::string body : {"female", "male"})
      build.WriteAsset(Format("models/figure/{0}.controller", body),
                       AnimationControllerXml(index["clips"], "models/figure/body_" + body));
  });
  Build::RunWithErrorPrefix(folder / "people.json", [&] {
    const Json people = Json::parse(Build::Read(folder / "people.json"));
    for (auto& [name, look] : people.items())
      build.WriteAsset(Format("models/figure/people/{0}.tmpl", name), Dresser(build, index).Dress(look));
  });
}
