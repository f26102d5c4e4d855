// Turns the glTF files below content/models into meshes, clips and templates: "models/figure/parts/bob.glb"
// becomes the template "models/figure/parts/bob.tmpl" with its meshes and clips in a folder of that name.
// Models that are downloaded later are below an "Optional" folder (see `ModelPath`). A place's entry in
// index.json becomes its lights, camera moves and scene.
#include "engine/graphics/packed_picture.hpp"
#include "tools/build/build.hpp"
#include "tools/models/companions.hpp"
#include "tools/models/figures.hpp"
#include "tools/models/gltf.hpp"
#include "tools/models/model_path.hpp"
#include "tools/models/places.hpp"

namespace {

constexpr std::string_view kRecipe = "models 3";  // changing it rebuilds all models

// Writes a model's node tree as a template. The constructor does all the work, and the result is
// then in text. The model and the places are held by reference, so both must outlive the writer.
class TemplateWriter {
 public:
  // The path's search uses this->path because the parameter has been moved from by then. The
  // member path must therefore stay declared before scenery.
  TemplateWriter(const Model& model, std::string path, const Places& places)
      : model(model),
        places(places),
        path(std::move(path)),
        scenery(this->path.find("/scenes/") != std::string::npos) {
    // Joints without any clip mark a model that is worn on another one's skeleton.
    wearable = model.clips.empty() &&
               std::any_of(model.nodes.begin(), model.nodes.end(), [](auto& n) { return n.isJoint; });
    text = "<object>\n";
    for (int root : model.roots) Add(root, 1, false);
    text += "  " + places.DefaultLightXml() + "\n</object>\n";
  }
  std::string text;

 private:
  // Appends one node and everything below it to text. As moves is passed by value, a node passes
  // it down to its children but not to its siblings.
  void Add(int index, int depth, bool moves) {
    const ModelNode& node = model.nodes[static_cast<std::size_t>(index)];
    if (wearable && node.isJoint) return;  // parts use the joints of their wearer
    // A child of an animated node moves along with it, so it must not be marked as fixed either.
    moves |= node.isAnimated;
    std::string indent(static_cast<std::size_t>(depth) * 2, ' ');
    std::string_view kind = "object";
    std::string fields;
    if (node.mesh) {
      kind = node.mesh->joints.empty() ? "MeshRenderer" : "SkinnedMesh";
      fields = Format(" mesh=\"{0}/{1}.mesh\"", path, node.name);
      // Only for models below a "scenes" folder.
      if (scenery && !moves) fields += " fixed=\"true\"";
    } else if (node.fieldOfView > 0) {
      kind = "Camera";  // only marks where cameras go
      fields = Format(" fieldOfView=\"{0}\" enabled=\"false\"", node.fieldOfView);
    }
    text += Format("{0}<{1} name=\"{2}\"{3}", indent, kind, node.name, fields);
    if (node.position != Vector3(0)) text += " at=\"" + ToText(node.position) + "\"";
    if (Vector3 angles = ToEuler(node.rotation); angles != Vector3(0))
      text += " angles=\"" + ToText(angles) + "\"";
    if (!AreNearlyEqual(node.scale, Vector3(1))) text += " scale=\"" + ToText(node.scale) + "\"";
    if (Places::StartsHidden(node.name)) text += " active=\"false\"";
    std::string inside = places.ComponentsXml(node);
    if (!inside.empty()) inside = indent + "  " + inside + "\n";
    // Whether the tag closes at once depends on what is inside, so the children come first. Each
    // child writes into an emptied text; its result is then moved to inside, and the parent's text
    // is put back.
    for (int child : node.children) {
      std::string before = std::exchange(text, {});
      Add(child, depth + 1, moves);
      inside += std::exchange(text, std::move(before));
    }
    text += inside.empty() ? "/>\n" : ">\n" + inside + indent + "</" + std::string(kind) + ">\n";
  }
  static std::string ToText(const Vector3& v) { return Format("{0} {1} {2}", v.x, v.y, v.z); }

  const Model& model;
  const Places& places;
  std::string path;
  bool scenery, wearable;
};

void BuildModels(Build& build) {
  // One object serves all models, so SelectModel must run for each file before the stamp, the
  // light or the scenes are asked for.
  Places places(build);
  for (auto& file : build.Files("models", ".glb")) {
    auto relative = std::filesystem::relative(file, build.content);
    std::string path = ModelPath(relative.generic_string());
    places.SelectModel(relative.generic_string());
    // The stamp covers what index.json says about this model, because that shapes the output as
    // much as the .glb does.
    if (!build.Changed(path, {file}, std::string(kRecipe) + places.Stamp())) continue;
    try {
      // Gets the plain folder, not the one from ModelPath: pictures are written under their plain
      // path below, and the materials must name them so.
      Model model = ReadModel(file.string(), relative.parent_path().generic_string());
      // Has to come before the clips are written, as it sets whether they loop.
      if (relative.generic_string().starts_with("models/places/")) places.MarkLoops(model);
      for (auto& node : model.nodes)
        if (node.mesh) build.WriteAsset(Format("{0}/{1}.mesh", path, node.name), node.mesh->Write());
      for (auto& [name, clip] : model.clips)
        build.WriteAsset(Format("{0}/{1}.anim", path, name), clip->Write());
      build.WriteAsset(path + ".tmpl", TemplateWriter(model, path, places).text);
      places.WriteScenes(model);
    } catch (const std::exception& error) {
      throw std::runtime_error(file.string() + ": " + error.what());
    }
  }
  for (auto& file : build.Files("models", ".png")) {
    std::string path = std::filesystem::relative(file, build.content).generic_string();
    // Pictures in a "renders" folder are not packed into the assets.
    if (path.find("/renders/") == path.npos && build.Changed(path, {file}, "2"))
      build.WriteAsset(path, PackedPicture::Pack(Picture::Load(file)));
  }
  // Only the file name is kept, so scenes need distinct names. Effects keep their subfolders:
  // "effects/a/b.tmpl" becomes "Effect/a/b.tmpl".
  for (auto& file : build.Files("scenes", ".scene")) build.Copy(file, file.filename().string());
  for (auto kind : {".tmpl", ".prefab"})
    for (auto& file : build.Files("effects", kind))
      build.Copy(file,
                 "Effect/" + std::filesystem::relative(file, build.content / "effects").generic_string());
  // Comes after the loop above, since dressing figures loads the templates of bodies and parts
  // that it wrote.
  BuildFigures(build);
  BuildCompanions(build);
}

// Initialising this constant registers the build step before main runs; its value isn't used here.
const bool added = Build::AddStep(Build::Stage::Assets, "models", BuildModels);

}  // namespace
