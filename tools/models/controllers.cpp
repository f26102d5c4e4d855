/*
 * Turns a JSON list of clips into the XML of one animation controller. A check for dead ends runs
 * first and throws, so no XML comes from clips that lead nowhere. After that, each clip yields one
 * line per state name, and all of its states play the same clip file name, though the model may
 * differ by state.
 */
#include "tools/models/controllers.hpp"

#include <nlohmann/json.hpp>

#include "engine/base/text.hpp"

using Json = nlohmann::json;

// The clip's own name comes first, then its extra states: "sit_{g}" gives "sit_w" and "sit_m". A
// plain extra name equal to the clip's own is dropped, as it would define that state twice.
static std::vector<std::string> StateNamesOf(const Json& clip) {
  std::vector<std::string> names{clip["name"].get<std::string>()};
  for (std::string name : clip.value("states", Json::array())) {
    if (name.find("{g}") != name.npos)  // a state per gender
      names.insert(names.end(), {Replace(name, "{g}", "w"), Replace(name, "{g}", "m")});
    else if (name != names.front())
      names.push_back(name);
  }
  return names;
}

// Requires each clip to loop or lead to one that does, so that no figure freezes.
static void RequireNoDeadEnd(const Json& clips) {
  std::map<std::string, std::string> next;  // by each clip that ends: the clip after it
  std::set<std::string> known;
  for (auto& clip : clips) {
    const std::string name = clip["name"];
    known.insert(name);
    // Without a "next" this stores "", which is no known clip and so fails below.
    if (!clip["loop"].get<bool>()) next[name] = clip.value("next", "");
  }
  for (auto& [first, _] : next) {
    std::string name = first;
    // A chain without a circle leaves the map within next.size() steps. A name still in it
    // afterwards belongs to a circle of ending clips, such as a to b to a.
    for (std::size_t steps = 0; next.contains(name) && steps <= next.size(); ++steps) name = next[name];
    if (next.contains(name) || !known.contains(name))
      throw std::runtime_error(Format("the clip {0} is a dead end: it needs a \"next\" that loops", first));
  }
}

std::string AnimationControllerXml(const Json& clips,
                                   const std::function<std::string(const std::string&)>& modelOf,
                                   const std::string& first) {
  RequireNoDeadEnd(clips);
  std::string states;
  for (auto& clip : clips)
    for (auto& name : StateNamesOf(clip)) {
      states += Format("  <state name=\"{0}\" clip=\"{1}/{2}.anim\" loop=\"{3}\"", name, modelOf(name),
                       clip["name"].get<std::string>(), clip["loop"].get<bool>() ? "true" : "false");
      if (clip.contains("next")) states += Format(" next=\"{0}\"", clip["next"].get<std::string>());
      states += "/>\n";
    }
  return Format("<controller default=\"{0}\">\n{1}</controller>\n",
                first.empty() ? clips[0]["name"].get<std::string>() : first, states);
}

std::string AnimationControllerXml(const Json& clips, const std::string& model) {
  return AnimationControllerXml(clips, [&](const std::string&) { return model; });
}
