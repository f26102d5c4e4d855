/*
 * Builds item pictures from files named after the item's avatar. DyePicture recolours the shared
 * picture with palette colours, weighted per pixel by the dyes image. Show puts the result on a
 * widget and adds the opacity as a mask, while Portrait bakes opacity, background and a round edge
 * into one texture. Portraits are kept in a list ordered by last use, as painting one goes through
 * the picture pixel by pixel.
 */
#include "client/pieces/item_picture.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_parts.hpp"
#include "engine/widgets/image.hpp"
#include "engine/widgets/list_rows.hpp"

CLASS(ItemPicture, Object);

namespace {

constexpr int kCells = 16;                               // palette cells per side
constexpr int kColourStep = 20, kFirstWearable = 20000;  // the item code gives the palette row
// Palette columns for the red, green and blue channels of the dyes image's left half, and of its right.
constexpr int kColumns[2][3] = {{0, 1, 2}, {4, 7, -1}}, kSkinColumn = 7;
// The weight at which a pixel takes on the whole difference between two palette rows.
constexpr int kFullDye = 128;

Held<Texture> PictureOf(const char* folder, const Item& item) {
  return Assets::Load<Texture>(Format("UI/LD/{0}/{1}.png", folder, item.Avatar));
}

// Recolours an item's picture, which shows the palette's first row. None for items without dyes.
std::optional<Picture> DyePicture(const Item& item, int tone) {
  // Codes below kFirstWearable have no palette row; returning here also keeps the remainder below
  // from becoming negative.
  if (item.ID < kFirstWearable) return {};
  auto dyesFile = Assets::Find<Texture>(Format("UI/LD/ShopPreviewDyes/{0}.png", item.Avatar));
  if (!dyesFile) return {};
  const Picture dyes = dyesFile->Read(),
                palette = Held(Assets::Load<Texture>("models/figure/palette.png"))->Read();
  auto colour = [&, cell = palette.width / kCells](int column, int row) {
    const auto* pixel = palette.At(column * cell, row * cell);
    return Vector3(pixel[0], pixel[1], pixel[2]);
  };
  // Code 20037 gives 37, then 17 within its group of 20 colours, then row 1 of the 16 in the
  // palette.
  const int row = (item.ID - kFirstWearable) % kColourStep % kCells;
  Vector3 changes[2][3] = {};
  // A change is the wanted colour minus the first row's, per unit of weight. If a channel is 80 in
  // the first row and 200 in the wanted one, a weight of 64 adds 120 / 128 * 64 = 60. The column
  // -1 leaves its change at zero.
  for (int half : {0, 1})
    for (int i : {0, 1, 2})
      if (const int column = kColumns[half][i]; column >= 0)
        changes[half][i] =
            (colour(column, column == kSkinColumn ? tone : row) - colour(column, 0)) / float(kFullDye);

  Picture picture = PictureOf("ShopPreview", item)->Read();
  if (dyes.width != 2 * picture.width || dyes.height != picture.height)
    throw std::runtime_error("the dyes of " + item.Avatar + " do not fit its picture");
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) {
      const auto *left = dyes.At(x, y), *right = dyes.At(x + picture.width, y);
      if (!(left[0] | left[1] | left[2] | right[0] | right[1] | right[2])) continue;  // pixels without a dye
      auto* pixel = picture.At(x, y);
      // The sum is kept in floats and clamped once at the end, because single changes can be
      // negative or overshoot a byte.
      Vector3 dyed(pixel[0], pixel[1], pixel[2]);
      for (int i : {0, 1, 2}) dyed += changes[0][i] * float(left[i]);
      for (int i : {0, 1, 2}) dyed += changes[1][i] * float(right[i]);
      for (int i : {0, 1, 2}) pixel[i] = static_cast<std::uint8_t>(std::clamp(dyed[i], 0.0f, 255.0f));
    }
  return picture;
}

std::shared_ptr<Texture> PaintPortrait(const Item& hair, int tone) {
  constexpr Vector3 kBehind(248, 228, 196);
  auto picture = DyePicture(hair, tone);
  if (!picture) return nullptr;
  const Picture opacity = PictureOf("ShopPreviewAlpha", hair)->Read();
  const float radius = static_cast<float>(picture->width) / 2;
  for (int y = 0; y < picture->height; ++y)
    for (int x = 0; x < picture->width; ++x) {
      auto* pixel = picture->At(x, y);
      for (int i : {0, 1, 2})
        pixel[i] = static_cast<std::uint8_t>(Lerp(kBehind[i], float(pixel[i]), opacity.At(x, y)[3] / 255.0f));
      // The circle's centre is at (radius, radius), and its edge fades over one pixel. In a
      // picture 100 wide, pixel (0, 50) has its centre about 49.5 from the middle, so its alpha is
      // about half.
      pixel[3] =
          static_cast<std::uint8_t>(255 * Clamp01(radius - glm::length(Vector2(x, y) + 0.5f - radius)));
    }
  return std::make_shared<Texture>(std::move(*picture));
}

// Cached portraits. `thing` is compared: a release may replace an item's picture.
struct CachedPortrait {
  int hair, tone;
  Held<Texture> thing, portrait;
};
constexpr std::size_t kKnownPortraits = 32;

}  // namespace

void ItemPicture::Show(Image* image, std::shared_ptr<Item> item) {
  SCRIPTED_STATIC(ItemPicture, Show, image, item);
  // Tone 0 is the palette's first row, so the skin keeps the colour it has in the file.
  auto dyed = DyePicture(*item, 0);
  const Ref place = image;  // a window's template may lack it
  place->SetTexture(dyed ? std::make_shared<Texture>(std::move(*dyed)) : PictureOf("ShopPreview", *item));
  place->SetMask(PictureOf("ShopPreviewAlpha", *item));
  ListRows::Name(place->node, std::to_string(item->ID));  // identifies rows that lack texts
}

std::shared_ptr<Texture> ItemPicture::Portrait(int hair, int tone) {
  // Allocated once and not deleted, so no texture is released by static destruction when the
  // program ends.
  static auto& known = *new std::deque<CachedPortrait>;  // last used first
  if (hair <= 0) return nullptr;
  const auto item = ItemDataManager::Instance().GetItem(hair);
  if (item->Site != static_cast<int>(RolePart::Hair)) return nullptr;
  const auto thing = PictureOf("ShopPreview", *item);
  auto same = std::ranges::find_if(known, [&](const CachedPortrait& one) {
    return one.hair == hair && one.tone == tone && one.thing == thing;
  });
  if (same == known.end()) {
    if (known.size() == kKnownPortraits) known.pop_back();
    // A null portrait of a hair without dyes is stored too, which spares the next call the
    // attempt.
    known.push_front({hair, tone, thing, PaintPortrait(*item, tone)});
  } else {
    // Moves the found entry to the front and keeps the order of the rest: using C in A, B, C gives
    // C, A, B.
    std::rotate(known.begin(), same, same + 1);
  }
  return known.front().portrait;
}
