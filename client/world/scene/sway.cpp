/*
 * Offsets a node from the pose it had in Wake by a sine of the elapsed time, and adds a steady
 * spin, so errors don't accumulate.
 */
#include "client/world/scene/sway.hpp"

#include "engine/base/time.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/objects/node.hpp"

CLASS(Sway, Component);
FIELDS(Sway, angles, way, seconds, phase, spin, time);

void Sway::Wake() {
  place = node->LocalPosition();
  rotation = node->LocalRotation();
  // Lets SolidThings skip these moving parts, as it visits fixed ones.
  for (auto* renderer : node->AllInChildren<MeshRenderer>()) renderer->fixed = false;
}

void Sway::Update() {
  time += Time::Frame();
  const auto share =
      static_cast<float>(std::sin(glm::two_pi<double>() * (phase + time / std::max(seconds, 0.01f))));
  const Vector3 turned = glm::mod(glm::dvec3(spin) * time, 360.0);
  if (way != Vector3(0)) node->SetLocalPosition(place + way * share);
  node->SetLocalRotation(rotation * FromEuler(angles * share + turned));
}
