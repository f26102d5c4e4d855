/*
 * Draws a texture as one quad, optionally cropped, partly filled from the left and faded by a
 * mask. The setters store a value and mark the widget changed, or swap its material for a mask,
 * and do nothing if the value is the same. OnFill later builds the quad from the stored fields.
 */
#include "engine/widgets/image.hpp"

CLASS(Image, Widget);
PRIVATE_FIELDS(Image, texture, mask, uv, fillAmount);
MAY_BE_NONE(Image, texture);
MAY_BE_NONE(Image, mask);
METHODS(Image, GetTexture, SetTexture, SetMask, SetFillAmount, SetUvRect, CropToFill);
MAY_BE_NONE(Image, SetTexture, 1);
MAY_BE_NONE(Image, SetMask, 1);

void Image::SetTexture(std::shared_ptr<Texture> value) {
  if (value == texture) return;
  texture = std::move(value);
  MarkChanged();
}

void Image::SetMask(std::shared_ptr<Texture> value) {
  if (value == mask) return;
  mask = std::move(value);
  UseMask();
}

// A mask needs its own material; without one, images share their batch with other widgets.
void Image::UseMask() {
  if (mask) {
    auto own = std::make_shared<Material>("widget_mask");
    own->SetTexture("_Mask", mask);
    SetMaterial(own);
  } else if (GetMaterial() && GetMaterial()->ShaderName() == "widget_mask") {
    // Removes just the mask's material; one set for another purpose stays.
    SetMaterial(nullptr);
  }
}

void Image::Wake() {
  // A mask that was not set through SetMask has no material yet.
  if (mask) UseMask();
  Widget::Wake();
}

void Image::SetFillAmount(float value) {
  value = Clamp01(value);
  if (value == fillAmount) return;
  fillAmount = value;
  MarkChanged();
}

void Image::SetUvRect(const Rect& value) {
  if (value == uv) return;
  uv = value;
  MarkChanged();
}

void Image::CropToFill() {
  if (!texture || !Width() || !Height() || !texture->Width() || !texture->Height()) return;
  float own = static_cast<float>(Width()) / static_cast<float>(Height());
  float picture = static_cast<float>(texture->Width()) / static_cast<float>(texture->Height());
  // The longer side of the picture is cut. A square picture in a widget of 200 by 100 gives width
  // 1 and height 0.5, so the visible part is {0, 0.25, 1, 0.5}.
  float width = std::min(own / picture, 1.0f), height = std::min(picture / own, 1.0f);
  SetUvRect({(1 - width) / 2, (1 - height) / 2, width, height});
}

void Image::MakePixelPerfect() {
  if (texture) SetSize(texture->Width(), texture->Height());
}

void Image::OnFill(Geometry& geometry) {
  // A material with a texture of its own is drawn even if the image has none.
  bool drawsMaterial = GetMaterial() && GetMaterial()->texture;
  if ((!texture && !drawsMaterial) || fillAmount <= 0) return;
  Rect place = LocalRect(), part = uv;
  // Place and texture part shrink alike, so a partial fill cuts the picture and does not squeeze
  // it.
  place.width *= fillAmount;
  part.width *= fillAmount;
  // The visible part counts from the bottom but the quad from the top: y 0 with height 0.25
  // becomes 0.75.
  geometry.AddQuad(place, {part.x, 1 - part.y - part.height, part.width, part.height}, GetColor(),
                   geometry.Page(texture));
  if (!mask && !GetMaterial()) return;
  Vector2 corners[] = {
      {0, 1}, {0, 0}, {fillAmount, 0}, {fillAmount, 1}};  // cuts the mask instead of squeezing it
  // These are the four vertices that AddQuad has just added, so nothing may be added in between.
  for (int i = 0; i < 4; ++i)
    geometry.vertices[geometry.vertices.size() - 4 + static_cast<std::size_t>(i)].maskUv = corners[i];
}
