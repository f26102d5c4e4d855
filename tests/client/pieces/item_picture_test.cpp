/*
 * Checks rendered item pictures and portraits by sampling single points and comparing their
 * colours with the expected ones. Wardrobe codes from Lua select the items, so the tests name a
 * model and a row instead of fixed ids.
 */
#include "client/pieces/item_picture.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/protocol/head_icon.hpp"
#include "engine/widgets/image.hpp"
#include "tests/client/playing.hpp"

namespace {

// Both positions are fractions from 0 to just below 1: at a width of 200, 0.5 reads column 100,
// while 1 would lie past the last column.
Vector3 ColourAt(const Texture& texture, float across, float down) {
  const Picture picture = texture.Read();
  const auto* pixel = picture.At(int(across * float(picture.width)), int(down * float(picture.height)));
  return {pixel[0], pixel[1], pixel[2]};
}

}  // namespace

TEST_F(Playing, ItemPicturesHaveTheColoursOfTheirItems) {
  auto code = [](const char* model, int row) {
    return Lua(Format("return Wardrobe.CodeOf('{0}', {1})", model, row)).To<int>();
  };
  auto* image = (new Node("Picture"))->Add<Image>();
  const std::pair<int, Vector3> dresses[] = {
      {3, {0x6a, 0xa8, 0x4a}}, {4, {0xe4, 0x48, 0x2b}}, {11, {0x43, 0x26, 0x3c}}};
  for (auto [row, colour] : dresses) {
    ItemPicture::Show(image, ItemDataManager::Instance().GetItem(code("sundress", row)));
    // The distance covers all three channels together and leaves room for shading.
    EXPECT_LT(glm::distance(ColourAt(*image->GetTexture(), 0.5f, 0.7f), colour), 35) << row;
  }

  constexpr int kBlue = 6, kDarkest = 22005;
  const auto likeness = Likeness::Of(Likeness::IconOf(code("bob", kBlue), kDarkest));
  auto portrait = ItemPicture::Portrait(likeness.hair, likeness.tone);
  ASSERT_TRUE(portrait);
  EXPECT_LT(glm::distance(ColourAt(*portrait, 0.5f, 0.2f), Vector3(0x3d, 0x8e, 0xe0)), 50);
  EXPECT_LT(glm::distance(ColourAt(*portrait, 0.5f, 0.65f), Vector3(0x7f, 0x4c, 0x37)), 50);
  // Compares the textures themselves, so an equal but newly drawn portrait would fail.
  EXPECT_EQ(ItemPicture::Portrait(likeness.hair, likeness.tone), portrait)
      << "lists show the same faces again";
  EXPECT_FALSE(ItemPicture::Portrait(code("sundress", 0), 0));
}
