/*
 * Loads a picture that is not on disk yet and checks that its texture has the right size at once
 * and the right pixels after the download. The second test blocks the download for a while to see
 * that it is tried again as long as the texture is held.
 */
#include "client/resources/fetched_pictures.hpp"

#include <filesystem>

#include "client/resources/downloader.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/packed_picture.hpp"
#include "engine/graphics/texture.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/playing.hpp"

namespace {
// The path is relative, so the tests must run where the built content lies, and the file must
// exist.
Picture ReadBuiltPicture(const std::string& path) {
  return PackedPicture::Read(*Files::Read("build/content/assets/" + path));
}
}  // namespace

TEST_F(Playing, AMissingPictureAppearsOnceItIsDownloaded) {
  const std::string path = "UI/LD/claw_machine.png";
  const Picture real = ReadBuiltPicture(path);
  ASSERT_FALSE(OptionalFiles::AreHere("Optional/" + path));
  auto texture = Assets::Load<Texture>(path);
  EXPECT_EQ(texture->Width(), real.width);
  EXPECT_EQ(texture->Height(), real.height);
  Until("the picture", [&] { return OptionalFiles::AreHere("Optional/" + path); });
  // The same texture object gets the new pixels, so holders need not load it again.
  Until("its pixels", [&] { return texture->Read().pixels == real.pixels; });

  texture.reset();  // frees the texture, so that the next load reads the complete picture
  EXPECT_TRUE(Assets::Load<Texture>(path)->Read().pixels == real.pixels);
}

TEST_F(Playing, AMissingPictureIsRetriedWhileItIsInUse) {
  ExpectErrors("Error:", "retry download file", "fail!");
  const std::string path = "UI/LD/claw_machine.png";
  const std::string obstacle =
      Common::ResourceManager::NeedDownloadFiles({"Optional/" + path}).at(0)->savePath + ".temp";
  // A folder that isn't empty stands where the partial file belongs, so the download cannot write
  // there.
  std::filesystem::create_directories(obstacle + "/in the way");
  auto texture = Assets::Load<Texture>(path);
  for (int tries = 0; tries < 5; ++tries) {
    // Advances the world two seconds a frame, which skips the pause between tries without waiting
    // for it.
    for (int i = 0; i < 100 && !FetchedPictures::IsDownloading(); ++i) World::Frame(2);
    ASSERT_TRUE(FetchedPictures::IsDownloading()) << tries;
    Until("the end of the try", [] { return !FetchedPictures::IsDownloading(); });
    ASSERT_EQ(OptionalFiles::AreHere("Optional/" + path), tries == 4);
    // Tries 0 to 3 fail; with the way clear, try 4 succeeds.
    if (tries == 3) std::filesystem::remove_all(obstacle);
  }
  EXPECT_TRUE(texture->Read().pixels == ReadBuiltPicture(path).pixels);
}
