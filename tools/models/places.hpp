#pragma once
#include <nlohmann/json.hpp>

#include "tools/build/build.hpp"
#include "tools/models/gltf.hpp"

// Makes the places' lights, camera moves and scenes from content/models/places/index.json.
class Places {
 public:
  explicit Places(Build& build);

  void SelectModel(const std::string& file);               // chooses the model for the next calls
  std::string Stamp() const;                               // changes when a rebuild is needed
  std::string ComponentsXml(const ModelNode& node) const;  // lights, colliders and notes
  std::string DefaultLightXml() const;                     // empty if the model marks its own lights
  void MarkLoops(Model& model) const;                      // sets which clips loop; throws for unlisted ones
  void WriteScenes(const Model& model) const;              // all scenes that use the model

  // True for dusk, the light of a match and the show-time sky, which the game switches on.
  static bool StartsHidden(std::string_view node);

 private:
  std::string LightXml(const std::string& kind, std::string_view name) const;
  void WriteCameraMoves(const std::string& scene, const nlohmann::json& shots,
                        const std::string& suffix) const;
  std::string ControllerXml(const Model& model, const nlohmann::json& scene) const;

  Build& build;
  nlohmann::json index;
  std::vector<std::pair<std::string, const nlohmann::json*>> scenes;  // scenes of the selected model
  std::map<std::string, std::string> ends;                            // by clip: "loops" or "ends"
};
