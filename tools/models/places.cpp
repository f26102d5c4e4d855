/*
 * Turns the entries of a place in index.json into lights, colliders, scene files and camera moves.
 * SelectModel picks the entries that belong to one model file, and the other methods work on that
 * selection, so it has to run first for each model. The template writer asks for the light and the
 * components of each node. Afterwards WriteScenes adds a scene per entry, its controller's fields
 * filled by node names, and a camera controller for each set of shots.
 */
#include "tools/models/places.hpp"

#include "tools/models/model_path.hpp"

using Json = nlohmann::json;

namespace {

Vector3 ToVector(const Json& numbers) {
  return {numbers[0].get<float>(), numbers[1].get<float>(), numbers[2].get<float>()};
}
std::string ToText(const Vector3& v) { return Format("{0} {1} {2}", v.x, v.y, v.z); }

// Returns a smooth camera move through some poses. It turns more slowly near each of them.
AnimationClip MakeCameraMove(const Json& keys) {
  // Needs at least one pose. The poses must be in order of time, as the last one gives the length.
  AnimationClip clip;
  clip.length = keys.back()["time"].get<float>();
  AnimationClip::Track place{"", AnimationClip::Kind::Position, {}, {}},
      turn{"", AnimationClip::Kind::Rotation, {}, {}}, view{"", AnimationClip::Kind::FieldOfView, {}, {}};
  // Clamps the index, so the curve can ask for neighbours beyond both ends: of three poses, -1
  // gives the first and 3 gives the last.
  auto key = [&](std::ptrdiff_t i) -> const Json& {
    return keys[static_cast<std::size_t>(
        std::clamp<std::ptrdiff_t>(i, 0, static_cast<std::ptrdiff_t>(keys.size()) - 1))];
  };
  constexpr int kSteps = 12;  // keys from one pose to the next
  // The test for 0 lets a single pose through. It serves as both start and end, which makes a
  // camera that stands still.
  for (std::ptrdiff_t i = 0; i + 1 < static_cast<std::ptrdiff_t>(keys.size()) || i == 0; ++i) {
    float from = key(i)["time"].get<float>(), to = key(i + 1)["time"].get<float>();
    bool last = i + 2 >= static_cast<std::ptrdiff_t>(keys.size());
    // Only the last stretch writes its end, since each other end is the start of the next stretch.
    // Three poses give 12 + 13 = 25 keys.
    for (int step = 0; step < kSteps + last; ++step) {
      float t = static_cast<float>(step) / kSteps, square = t * t, cube = square * t;
      Vector3 a = ToVector(key(i - 1)["position"]), b = ToVector(key(i)["position"]),
              c = ToVector(key(i + 1)["position"]), d = ToVector(key(i + 2)["position"]);
      // A Catmull-Rom curve: it is at b for t = 0 and at c for t = 1. The neighbours a and d bend
      // it, so that the camera passes each pose without a kink.
      Vector3 at = 0.5f * (2.0f * b + (c - a) * t + (2.0f * a - 5.0f * b + 4.0f * c - d) * square +
                           (3.0f * b - a - 3.0f * c + d) * cube);
      // Eases in and out: at t = 0.25 the turn has covered just 0.156 of its way. The field of
      // view below changes evenly.
      Quaternion q = glm::slerp(FromEuler(ToVector(key(i)["angles"])),
                                FromEuler(ToVector(key(i + 1)["angles"])), square * (3 - 2 * t));
      for (auto* track : {&place, &turn, &view}) track->times.push_back(from + (to - from) * t);
      place.values.emplace_back(at, 0);
      turn.values.emplace_back(q.x, q.y, q.z, q.w);
      view.values.emplace_back(Lerp(key(i)["fov"].get<float>(), key(i + 1)["fov"].get<float>(), t), 0, 0, 0);
    }
    if (last) break;
  }
  clip.tracks = {place, turn, view};
  return clip;
}

// Stores paths by node name. If two nodes share a name, the one visited later wins, so nodes that
// are looked up need names of their own.
void FindNodePaths(const Model& model, int index, const std::string& above,
                   std::map<std::string, std::string>& paths) {
  auto& node = model.nodes[static_cast<std::size_t>(index)];
  paths[node.name] = above + node.name;
  for (int child : node.children) FindNodePaths(model, child, above + node.name + "/", paths);
}

}  // namespace

Places::Places(Build& build) : build(build) {
  auto file = build.content / "models/places/index.json";
  if (std::filesystem::exists(file))
    Build::RunWithErrorPrefix(file, [&] { index = Json::parse(Build::Read(file)), SelectModel(""); });
}

// Forgets the previous model and collects all entries that name this file; several scenes can
// share one. The pointers lead into index, so its entries must stay in place while they are used.
void Places::SelectModel(const std::string& file) {
  scenes.clear();
  ends.clear();
  for (auto* kind : {"scenes", "pieces"})
    for (auto& [name, model] : index[kind].items()) {
      if ("models/places/" + model["file"].get<std::string>() != file) continue;
      if (kind == std::string_view("scenes")) scenes.emplace_back(name, &model);
      if (model.contains("clips")) ends = model["clips"];
    }
}

// Everything besides the model file that its output depends on: the selected scenes, the lights,
// how clips end, and whether the controller class is known.
std::string Places::Stamp() const {
  std::string stamp =
      reflect::ClassInfo::Find("SceneController") ? "with controllers, starts run on, weddings" : "";
  for (auto& [name, scene] : scenes) stamp += name + scene->dump() + index["lights"].dump();
  for (auto& [clip, end] : ends) stamp += clip + " " + end + "\n";
  return stamp;
}

bool Places::StartsHidden(std::string_view node) {
  return node == "dusk" || node == "match_light" || node == "m_SkyShowtime";
}

void Places::MarkLoops(Model& model) const {
  if (index.empty()) return;
  for (auto& [name, clip] : model.clips) {
    auto end = ends.find(name);
    if (end == ends.end())
      throw std::runtime_error("does \"" + name + "\" loop, or end? index.json must say");
    // Any other word than "loops" makes the clip end.
    clip->loop = end->second == "loops";
  }
}

// Needs a selected scene. If several share the model, the first one supplies the sun's direction
// and the fog; the colours come from the light of the given kind.
std::string Places::LightXml(const std::string& kind, std::string_view name) const {
  const Json &scene = *scenes.front().second, &light = index["lights"][kind], &fog = scene["fog"];
  auto color = [](const Json& value) { return "#" + value.get<std::string>(); };
  std::string text = Format(
      "<Light{0} sun=\"{1}\" sunStrength=\"{2}\" sunFrom=\"{3}\" above=\"{4}\" below=\"{5}\"",
      name.empty() ? "" : Format(" name=\"{0}\"", name), color(light["sun"][0]), light["sun"][1].get<float>(),
      ToText(ToVector(scene["sunFrom"])), color(light["above"]), color(light["below"]));
  text += Format(" haze=\"{0}\" hazeFrom=\"{1}\" hazeTo=\"{2}\" hazeMost=\"{3}\"", color(light["fog"]),
                 fog["from"].get<float>(), fog["to"].get<float>(), fog["most"].get<float>());
  if (kind == "dusk") text += " skyTop=\"#1f5d6a\" skyMiddle=\"#6b2b41\" skyBottom=\"#43182f\"";
  // Places with a figure size above 1 draw shadows farther away.
  return text + Format(" shadowDistance=\"{0}\"/>", scene["figure"].get<float>() > 1 ? 32 : 12);
}

std::string Places::ComponentsXml(const ModelNode& node) const {
  std::string text;
  if (!scenes.empty() && (node.name == "golden" || node.name == "dusk")) text += LightXml(node.name, "");
  if (node.name == "m_SkyShowtime") text += LightXml("golden", "");
  if (node.name.starts_with("touch_") && node.mesh) {
    // Starts inside out, so that the first vertex sets both corners. Vertices from x = -1 to 3
    // give a centre of 1 and a size of 4.
    Vector3 low(1e9f), high(-1e9f);
    for (auto& vertex : node.mesh->vertices)
      low = glm::min(low, vertex.position), high = glm::max(high, vertex.position);
    text +=
        Format("<BoxCollider center=\"{0}\" size=\"{1}\"/>", ToText((low + high) / 2.0f), ToText(high - low));
  }
  std::string notes;
  // Joined as "a=1,b=2", without the note "visible".
  for (auto& [name, value] : node.notes)
    if (name != "visible") notes += (notes.empty() ? "" : ",") + name + "=" + value;
  if (!notes.empty()) text += "<Notes entries=\"" + notes + "\"/>";
  return text;
}

// A scene with a mark "golden" gets no light here, because ComponentsXml puts one on the node of
// that name.
std::string Places::DefaultLightXml() const {
  if (scenes.empty()) return {};
  const Json& scene = *scenes.front().second;
  return scene["marks"].contains("golden") ? "" : LightXml(scene["light"], "light");
}

// Fills a scene controller's fields from marks of the same name: `positions` takes positions_0, positions_1
// and so on.
std::string Places::ControllerXml(const Model& model, const Json& scene) const {
  auto* controller = reflect::ClassInfo::Find("SceneController");
  if (!controller) return {};
  std::map<std::string, std::string> paths;
  // Paths start below the model's roots, just as in the template that the scene uses.
  for (int root : model.roots) FindNodePaths(model, root, "", paths);
  // The clips of an anchor's moving stage are played on the place's root.
  std::string text =
      model.clips.contains("zhubo01")
          ? "<Animator controller=\"Motion/anchor.controller\"/><SceneController m_anchorAnim=\".\""
          : "<SceneController";
  for (auto* field : controller->fields) {
    const std::string name = field->name;
    auto set = [&](const std::string& value) { text += Format(" {0}=\"{1}\"", name, value); };
    if (field->type->list) {
      std::string all;
      // Counts up to the first gap: with _0, _1 and _3, the list gets two entries. If there is no
      // _0, a mark with the plain name makes a list of one.
      for (int i = 0; paths.contains(Format("{0}_{1}", name, i)); ++i)
        all += (i ? "," : "") + paths[Format("{0}_{1}", name, i)];
      if (all.empty() && paths.contains(name)) all = paths[name];
      if (!all.empty()) set(all);
    } else if (scene.contains("range") && scene["range"].contains(name)) {
      set(scene["range"][name].dump());
    } else if (field->type->kind == reflect::Kind::Object && paths.contains(name)) {
      set(paths[name]);
    }
  }
  return text + "/>";
}

// Works on the entries from SelectModel, so a model that no scene names writes nothing.
void Places::WriteScenes(const Model& model) const {
  for (auto& [name, entry] : scenes) {
    // If "marks" is a string, it names another scene whose marks, ranges and shots are used. File,
    // scale and name still come from this entry.
    const Json& scene = entry->contains("marks") && (*entry)["marks"].is_string()
                            ? index["scenes"][(*entry)["marks"].get<std::string>()]
                            : *entry;
    std::string file = (*entry)["file"].get<std::string>();
    std::string scale =
        entry->contains("scale") ? Format(" scale=\"{0}\"", (*entry)["scale"].get<float>()) : "";
    // A scene made by hand wins: BuildModels copies it under the same name. Camera moves are
    // written in either case.
    if (!std::filesystem::exists(build.content / "scenes" / (name + ".scene")))
      build.WriteAsset(name + ".scene",
                       Format("<scene>\n  <use piece=\"{0}\" name=\"{1}\"{2}>\n    {3}\n  </use>\n</scene>\n",
                              ModelPath("models/places/" + file), name, scale, ControllerXml(model, scene)));
    if (scene.contains("shots")) WriteCameraMoves(name, scene["shots"], "");
    if (scene.contains("shotsTeam")) WriteCameraMoves(name, scene["shotsTeam"], "_team");
    if (scene.contains("shotsWedding")) WriteCameraMoves(name, scene["shotsWedding"], "_wedding");
  }
}

void Places::WriteCameraMoves(const std::string& scene, const Json& shots, const std::string& suffix) const {
  std::string states, first;
  std::vector<std::string> running;  // numbered shots, which loop during a match
  // Numbered means an underscore fourth from the end and a digit last, as in "view_001". They are
  // collected before any state is written, because each needs to know its successor.
  for (auto& [name, keys] : shots.items())
    if (name.size() > 4 && name[name.size() - 4] == '_' &&
        std::isdigit(static_cast<unsigned char>(name.back())))
      running.push_back(name);
  for (auto& [name, keys] : shots.items()) {
    // The path has no suffix, so the shots of one scene need different names across its sets.
    std::string clip = Format("Motion/cam/{0}/{1}.anim", scene, name);
    build.WriteAsset(clip, MakeCameraMove(keys).Write());
    auto place = std::find(running.begin(), running.end(), name);
    // The numbered shots form a ring: of three, the last one has (2 + 1) % 3 = 0 and leads back to
    // the first. A single one leads to itself, and other shots get no successor here.
    std::string next = place == running.end()
                           ? ""
                           : running[static_cast<std::size_t>(place - running.begin() + 1) % running.size()];
    // An opening shot leads into the ring, if there is one.
    if (name.ends_with("_start") && !running.empty()) next = running.front();
    states += Format("  <state name=\"{0}\" clip=\"{1}\" next=\"{2}\" fade=\"0\"/>\n", name, clip, next);
    // JSON objects are walked in order of their names, so the default is the first by name, not
    // the first in the file.
    if (first.empty()) first = name;
  }
  build.WriteAsset(Format("Motion/cam/{0}{1}.controller", scene, suffix),
                   Format("<controller default=\"{0}\">\n{1}</controller>\n", first, states));
}
