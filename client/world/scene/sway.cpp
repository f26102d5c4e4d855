#include "client/world/scene/sway.hpp"

#include "engine/graphics/renderer.hpp"
#include "engine/objects/node.hpp"

CLASS(Sway, Component);
FIELDS(Sway, angles, way, seconds, phase, spin, began);

void Sway::Wake() {
  place = node->LocalPosition();
  rotation = node->LocalRotation();
  for (auto* renderer : node->AllInChildren<MeshRenderer>()) renderer->fixed = false;
}

void Sway::Update() {
  const double now = Time::Real() - began;  // it may have begun long ago
  const auto share =
      static_cast<float>(std::sin(glm::two_pi<double>() * (phase + now / std::max(seconds, 0.01f))));
  const Vector3 turned = glm::mod(glm::dvec3(spin) * now, 360.0);
  if (way != Vector3(0)) node->SetLocalPosition(place + way * share);
  node->SetLocalRotation(rotation * FromEuler(angles * share + turned));
}
