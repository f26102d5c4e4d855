#pragma once
#include "engine/graphics/texture.hpp"
#include "engine/widgets/widget.hpp"

// Shows a texture, such as a photo, an icon or a camera's image. A mask may set its opacity.
class Image : public Widget {
 public:
  const std::shared_ptr<Texture>& GetTexture() const { return texture; }
  void SetTexture(std::shared_ptr<Texture> value);
  const std::shared_ptr<Texture>& GetMask() const { return mask; }
  void SetMask(std::shared_ptr<Texture> value);  // only its alpha is used
  void SetFillAmount(float value);
  void SetUvRect(const Rect& value);  // visible part, 0 to 1 from the lower left corner
  void CropToFill();                  // crops the middle to the widget's aspect ratio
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
