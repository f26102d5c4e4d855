#pragma once
#include "engine/widgets/image.hpp"

// For badges, emblems and the like, which come from many files and stand over many heads: they are drawn from
// one texture, in which each picture has a cell, so that they need no calls of their own.
class SmallImage : public Image {
 public:
  void OnFill(Geometry& geometry) override;
  void SetMaterial(std::shared_ptr<Material> material) override;  // none: the cell holds the mask, too

  // For who writes into a picture that may be shown.
  static void Refresh(const std::shared_ptr<Texture>& picture);

  struct Cell {
    std::weak_ptr<Texture> picture, mask;
    int number = 0;
    Rect uv;  // from the texture's upper left corner
  };

 private:
  std::shared_ptr<const Cell> cell;  // kept for as long as somebody holds it
};
