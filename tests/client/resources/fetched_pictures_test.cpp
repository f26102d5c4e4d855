#include "client/resources/optional_files.hpp"
#include "engine/graphics/texture.hpp"
#include "tests/client/playing.hpp"

TEST_F(Playing, APictureThatThePackageLacksFillsWhenItHasCome) {
  const std::string path = "UI/LD/claw_machine.png";
  const Picture real = Picture::Load("build/content/assets/" + path);
  ASSERT_FALSE(OptionalFiles::AreHere("Optional/" + path));
  auto texture = Assets::Load<Texture>(path);
  EXPECT_EQ(texture->Width(), real.width);
  EXPECT_EQ(texture->Height(), real.height);
  Until("the picture", [&] { return OptionalFiles::AreHere("Optional/" + path); });
  Until("its pixels", [&] { return texture->Read().pixels == real.pixels; });

  texture.reset();  // the next one is whole at once
  EXPECT_TRUE(Assets::Load<Texture>(path)->Read().pixels == real.pixels);
}
