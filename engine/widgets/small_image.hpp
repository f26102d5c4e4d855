#pragma once
#include "engine/widgets/image.hpp"

// For badges, emblems and other small pictures over avatars: copies them into the cells of one texture, so
// that they need no draw calls of their own.
class SmallImage : public Image {
 public:
  void OnFill(Geometry& geometry) override;
  void SetMaterial(std::shared_ptr<Material> material) override;  // ignored: the cell has the mask

  // Call it after writing into `picture`.
  static void Refresh(const std::shared_ptr<Texture>& picture);

  struct Cell {
    std::weak_ptr<Texture> picture, mask;
    int number = 0;
    Rect uv;  // from the texture's upper left corner
  };

 private:
  std::shared_ptr<const Cell> cell;  // reusable once no image holds it
};
