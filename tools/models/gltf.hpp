#pragma once
// Reads glTF 2.0 (.glb) and turns it into the engine's axes: x to the right, y up, z forward.

#include "engine/animation/clip.hpp"
#include "engine/graphics/mesh.hpp"

struct ModelNode {
  std::string name;
  Vector3 position{0}, scale{1};
  Quaternion rotation{1, 0, 0, 0};
  std::shared_ptr<Mesh> mesh;
  float fieldOfView = 0;                     // degrees; 0 if this is no camera
  std::map<std::string, std::string> notes;  // custom properties ("extras")
  bool isJoint = false, isAnimated = false;
  std::vector<int> children;
};

struct Model {
  std::vector<ModelNode> nodes;
  std::vector<int> roots;
  std::map<std::string, std::shared_ptr<AnimationClip>> clips;  // paths start at `roots`
};

// `folder` is the asset folder of the model's pictures.
Model ReadModel(const std::string& file, const std::string& folder);
