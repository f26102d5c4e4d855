#pragma once
#include "engine/objects/component.hpp"

// Keeps the following camera in front of obstacles that would hide the player. Sits on the root of a social
// room's scene.
class SightLines : public Component {
 public:
  static inline Ref<SightLines> Instance;

  // Returns the camera's distance in this frame, as a share of the wanted one.
  float EaseCameraDistance(const Vector3& figure, const Vector3& camera);
  float FreeShare(const Vector3& from, const Vector3& to) const;  // share of the way up to an obstacle

  void Wake() override;

 private:
  using Triangle = std::array<Vector3, 3>;
  void Note(const Triangle& triangle);

  struct Link {
    std::uint32_t triangle, next;
  };
  std::vector<Triangle> triangles;
  std::vector<std::uint32_t> cells;  // for each ground cell: its first index in `links`, or 0
  std::vector<Link> links;
  float share = 1, hiddenFor = 0;  // `hiddenFor` in seconds
};
