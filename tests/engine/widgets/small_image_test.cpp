/*
 * Checks small images, which draw their picture, combined with an optional mask, from a shared
 * sheet and fall back to their own texture while that sheet is full. The tests fill a geometry
 * through OnFill and read the drawn pixel back from whichever texture it names, so they hold for
 * both cases.
 */
#include "engine/widgets/small_image.hpp"

#include "tests/engine/widgets/interface_fixture.hpp"

namespace {

struct SmallImages : InterfaceTest {
  static std::shared_ptr<Texture> MakePlainTexture(std::uint8_t red, std::uint8_t alpha) {
    Picture picture(4, 4);
    // A pixel takes four bytes, so index i is its red and i + 3 its opacity; green and blue are
    // left as they are.
    for (std::size_t i = 0; i < picture.pixels.size(); i += 4)
      picture.pixels[i] = red, picture.pixels[i + 3] = alpha;
    return std::make_shared<Texture>(std::move(picture));
  }
  SmallImage* AddImage(const std::shared_ptr<Texture>& picture, const std::shared_ptr<Texture>& mask) {
    auto* image = AddWidget<SmallImage>(camera, "Badge", {0, 0}, 20, 20);
    image->SetTexture(picture);
    image->SetMask(mask);
    return image;
  }
  // Returns red and opacity at the drawn image's centre.
  static std::pair<int, int> DrawnColour(SmallImage* image) {
    Geometry geometry;
    image->OnFill(geometry);
    const Picture sheet = geometry.textures.at(0)->Read();
    // Vertices 0 and 2 are opposite corners, so their average is the centre of the image's area in
    // the texture.
    const Vector2 at = (geometry.vertices.at(0).uv + geometry.vertices.at(2).uv) / 2.0f;
    auto* pixel = sheet.At(static_cast<int>(at.x * static_cast<float>(sheet.width)),
                           static_cast<int>(at.y * static_cast<float>(sheet.height)));
    return {pixel[0], pixel[3]};
  }
};

TEST_F(SmallImages, ShareOneTextureThatIsUpdatedWithTheirPictures) {
  auto picture = MakePlainTexture(0, 0), mask = MakePlainTexture(255, 128);
  auto *one = AddImage(picture, mask), *other = AddImage(MakePlainTexture(200, 255), nullptr);
  EXPECT_EQ(DrawnColour(one), std::pair(0, 0));
  EXPECT_EQ(DrawnColour(other), std::pair(200, 255));
  EXPECT_EQ(one->GetMaterial(), nullptr);
  picture->Write(0, 0, 4, 4,
                 MakePlainTexture(90, 255)->Read().pixels.data());  // simulates the finished download
  SmallImage::Refresh(picture);
  // The new picture is opaque, so the opacity of 128 comes from the mask, which the refresh must
  // apply again.
  EXPECT_EQ(DrawnColour(one), std::pair(90, 128));
}

TEST_F(SmallImages, UseTheirOwnTextureWhileTheSheetIsFull) {
  constexpr int kOneTooMany = 65;
  std::vector<SmallImage*> images;
  // The red value equals the index, so a mix-up between places in the sheet would show.
  for (int i = 0; i < kOneTooMany; ++i)
    images.push_back(AddImage(MakePlainTexture(static_cast<std::uint8_t>(i), 255), nullptr));
  for (int i = 0; i < kOneTooMany; ++i)
    EXPECT_EQ(DrawnColour(images[static_cast<std::size_t>(i)]), std::pair(i, 255));
  Geometry geometry;
  images.back()->OnFill(geometry);
  EXPECT_EQ(geometry.textures.at(0), images.back()->GetTexture());
  Destroy(images.front()->node);
  Frame();
  // Otherwise the texture of the previous fill would still come first in the list.
  geometry.Clear();
  images.back()->OnFill(geometry);
  // The destroyed image has freed a place, and the last one takes it at its next fill.
  EXPECT_NE(geometry.textures.at(0), images.back()->GetTexture());
  EXPECT_EQ(DrawnColour(images.back()), std::pair(kOneTooMany - 1, 255));
}

}  // namespace
