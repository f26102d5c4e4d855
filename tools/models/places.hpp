#pragma once
#include <nlohmann/json.hpp>

#include "tools/build/build.hpp"
#include "tools/models/gltf.hpp"

// What content/models/places/index.json says of the game's places, as parts of their templates, camera moves
// and scenes.
class Places {
 public:
  explicit Places(Build& build);

  void Select(const std::string& file);                 // the model that the next questions are about
  std::string Stamp() const;                            // changes when it has to be built anew
  std::string Components(const ModelNode& node) const;  // lights, colliders, notes
  std::string Objects() const;                          // more of them
  void MarkLoops(Model& model) const;                   // of its clips; each must be known to loop or to end
  void WriteScenes(const Model& model) const;           // the scenes that the place serves

  // Stages show the golden hour; dusk, its light and the show-time sky are switched on by the game.
  static bool StartsHidden(std::string_view node);

 private:
  std::string Light(const std::string& kind, std::string_view name) const;
  void WriteShots(const std::string& scene, const nlohmann::json& shots, const std::string& suffix) const;
  std::string Controller(const Model& model, const nlohmann::json& scene) const;

  Build& build;
  nlohmann::json index;
  std::vector<std::pair<std::string, const nlohmann::json*>> scenes;  // of the selected model
  std::map<std::string, std::string> ends;                            // of its clips: "loops" or "ends"
};
