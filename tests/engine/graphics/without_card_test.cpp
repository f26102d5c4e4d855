// Tests a window with software rendering.
#include "tests/engine/widgets/interface_fixture.hpp"
#include "tests/hidden_window.hpp"

struct SoftwareRendering : InterfaceTest {
  HiddenWindow window{240, 160};
  void SetUp() override {
    InterfaceTest::SetUp();
    // Comes after the fixture's own set-up, so the tests draw to the window.
    Screen::Open(Screen::Kind::Window, 240, 160);
  }
  static std::shared_ptr<Texture> MakePlainTexture(std::uint8_t red, std::uint8_t green) {
    Picture picture(1, 1);
    picture.pixels = {red, green, 0, 255};
    return std::make_shared<Texture>(std::move(picture));
  }
  void AddImage(const std::shared_ptr<Texture>& texture, Vector2 at, int width, int height) {
    AddWidget<Image>(camera, "image", at, width, height)->SetTexture(texture);
  }
};

TEST_F(SoftwareRendering, LargeImagesAreDrawnSeparatelyAndInOrder) {
  const auto red = MakePlainTexture(255, 0), green = MakePlainTexture(0, 255);
  AddImage(red, {-240, 0}, 400, 400);
  AddImage(green, {-240, 0}, 40, 40);
  AddImage(red, {-240, 0}, 16, 16);
  AddImage(green, {240, 0}, 400, 400);
  AddImage(red, {240, 0}, 40, 40);
  Frame();
  const Picture shown = Screen::Shot();  // reads the client's copy, as the window's buffer is lost by now
  // The large red image takes one call, the two small ones on it share the second, the large green
  // one takes the third and the last small one the fourth.
  EXPECT_EQ(Screen::DrawCalls(), 4);     // small images are drawn in batches
  // Four layout units make one pixel, so x = -240 is column 120 - 60 = 60. There the large image
  // covers columns 10 to 110, the middle one 55 to 65 and the smallest 58 to 62: column 57 shows
  // green and 60 red. Column 120 lies in the gap between both groups.
  const std::tuple<int, int, int> points[] = {{30, 255, 0},  {57, 0, 255},  {60, 255, 0},
                                              {150, 0, 255}, {180, 255, 0}, {120, 0, 0}};
  for (auto [x, redPart, greenPart] : points) {
    EXPECT_EQ(shown.At(x, 80)[0], redPart) << x;
    EXPECT_EQ(shown.At(x, 80)[1], greenPart) << x;
  }
  const Picture portrait = Screen::Portrait(*camera->Get<Camera>());
  // The gap is transparent in a portrait although it is black in the window.
  EXPECT_EQ(portrait.At(120, 80)[3], 0);
  EXPECT_EQ(portrait.At(30, 80)[3], 255);
  // Taking the portrait must leave the window's picture untouched.
  EXPECT_TRUE(Screen::Shot().pixels == shown.pixels);
  Screen::LoseContext();
  Frame();
  EXPECT_TRUE(Screen::Shot().pixels == shown.pixels);
}
