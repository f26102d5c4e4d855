#include "client/world/scene/sway.hpp"

#include "engine/base/time.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/objects/node.hpp"

CLASS(Sway, Component);
FIELDS(Sway, angles, way, seconds, phase, spin, time);

void Sway::Wake() {
  place = node->LocalPosition();
  rotation = node->LocalRotation();
  for (auto* renderer : node->AllInChildren<MeshRenderer>()) renderer->fixed = false;
}

void Sway::Update() {
  time += Time::Frame();
  auto now = static_cast<float>(time);
  float share = std::sin(glm::two_pi<float>() * (phase + now / std::max(seconds, 0.01f)));
  if (way != Vector3(0)) node->SetLocalPosition(place + way * share);
  node->SetLocalRotation(rotation * FromEuler(angles * share + spin * now));
}
