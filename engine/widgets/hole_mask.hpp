#pragma once
#include "engine/widgets/widget.hpp"

ENUM(HoleShape, None, Rectangle, Circle);

// Covers the whole interface but for a hole, which alone lets touches through.
class HoleMask : public Widget {
 public:
  HoleShape Shape() const { return shape; }
  const Rect& Hole() const { return hole; }  // in the node's space
  void SetHole(HoleShape shape, const Rect& hole);
  bool LetsThrough(const Vector3& world) const;
  void OnFill(Geometry& geometry) override;

 private:
  REFLECTED(HoleMask);
  HoleShape shape = HoleShape::None;
  Rect hole;
};
