#pragma once
#include "engine/objects/component.hpp"

// Knows what stands in a place, so that the following camera can come in front of whatever would hide the
// player. It sits on the scene's root; a scene without one has nothing in the way.
class SightLines : public Component {
 public:
  static inline Ref<SightLines> Instance;

  // The share of the way from a figure to its camera that the camera keeps in this frame.
  float CameraShare(const Vector3& figure, const Vector3& camera);
  float FreeShare(const Vector3& from, const Vector3& to) const;  // of the line, up to the first thing on it

  void Wake() override;

 private:
  using Triangle = std::array<Vector3, 3>;
  void Note(const Triangle& triangle);

  struct Link {
    std::uint32_t triangle, next;
  };
  std::vector<Triangle> triangles;
  std::vector<std::uint32_t> cells;  // of the ground: the first link to what stands above each, or 0
  std::vector<Link> links;
  float share = 1, hiddenFor = 0;  // seconds
};
