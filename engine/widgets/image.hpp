#pragma once
#include "engine/graphics/texture.hpp"
#include "engine/widgets/widget.hpp"

// A picture of its own: photos, icons, what a camera saw. A second picture may give its opacity.
class Image : public Widget {
 public:
  const std::shared_ptr<Texture>& GetTexture() const { return texture; }
  void SetTexture(std::shared_ptr<Texture> value);
  const std::shared_ptr<Texture>& GetMask() const { return mask; }
  void SetMask(std::shared_ptr<Texture> value);  // its alpha counts
  void SetFillAmount(float value);
  void SetUvRect(const Rect& value);  // the part that is shown, from the lower left corner
  void CropToFill();                  // the middle of the picture, in the widget's proportions
  void MakePixelPerfect() override;
  void Wake() override;
  void OnFill(Geometry& geometry) override;

 private:
  REFLECTED(Image);
  void UseMask();
  std::shared_ptr<Texture> texture, mask;
  Rect uv{0, 0, 1, 1};
  float fillAmount = 1;
};
