/*
 * Keeps enabled lights in order of enabling; the last is current, and disabling it brings back the
 * one before. Without any, Current() returns a Light with default values.
 */
#include "engine/graphics/light.hpp"

CLASS(Light, Component);
FIELDS(Light, sun, sunStrength, sunFrom, above, below, edge, edgeStrength, haze, hazeFrom, hazeTo, hazeMost,
       shadowStrength, shadowDistance, skyTop, skyMiddle, skyBottom);

namespace {
std::vector<Light*> lights;
}

const Light& Light::Current() {
  static const Light golden;
  return lights.empty() ? golden : *lights.back();
}
bool Light::Any() { return !lights.empty(); }
void Light::OnEnable() { lights.push_back(this); }
void Light::OnDisable() { std::erase(lights, this); }
