#pragma once
#include "engine/common.hpp"

// Lighting of a place: a sun with a soft shadow, ambient light from sky and ground, and distance haze. The
// light enabled last is used. Colours are in sRGB; strengths multiply them.
class Light : public Component {
 public:
  Color sun{1, 0.886f, 0.69f, 1};
  float sunStrength = 1.12f;
  Vector3 sunFrom{0.5f, 0.64f, -0.58f};  // towards the sun
  Color above{0.682f, 0.576f, 0.612f, 1}, below{0.69f, 0.478f, 0.447f, 1};
  Color edge{1, 0.941f, 0.741f, 1};  // rim light on avatars
  float edgeStrength = 0.16f;
  Color haze{0.941f, 0.651f, 0.463f, 1};
  float hazeFrom = 34, hazeTo = 95, hazeMost = 0.5f;
  float shadowStrength = 1, shadowDistance = 30;  // shadows reach this far around the middle of the view
  Color skyTop{0.227f, 0.576f, 0.635f, 1}, skyMiddle{0.969f, 0.875f, 0.655f, 1},
      skyBottom{1, 0.58f, 0.376f, 1};

  static bool Any();
  static const Light& Current();  // the light enabled last; if none, that of a golden hour
  void OnEnable() override;
  void OnDisable() override;
};
