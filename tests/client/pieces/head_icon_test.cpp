/*
 * Follows a player's photo from a web server through its checksum to an Image and a saved picture.
 * A small server hands out whatever the fixture's photo currently is and counts the requests. Each
 * test asks for a photo under a claimed checksum, runs frames until the download helper is idle,
 * and then examines the texture or the saved file.
 */
#include "client/model/player/player_photos.hpp"
#include "client/pieces/down_head_icon_helper.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/widgets/image.hpp"
#include "server/http/http_server.hpp"
#include "tests/client/world/town.hpp"
#include "tests/server/heavy_files.hpp"

namespace {

struct WorldHeadIcons : testing::Test {
  WorldHeadIcons() {
    web.Answers("/photo", [&](auto&) { return ++asked, HttpServer::Answer{photo}; });
  }
  void RequestPhoto(const std::string& name, int icon = 3) {
    RoleData::GetHeadIcon(1, image, icon, web.Url() + "photo", name);
  }
  void WaitForRequests() {  // waits until all requests are done
    // At least one frame runs before the first check, so a helper that has yet to begin is not
    // mistaken for a finished one.
    do Town::Frames(1);
    while (DownHeadIconHelper::Ins->_worktag != DownHeadIconHelper::kIdle);
  }
  // The fixture's photo is 7 pixels wide, which sets it apart from the built-in icons.
  bool IsPhoto() { return image->GetTexture()->Width() == 7; }

  Town town;
  std::string photo = Picture(7, 7).Png();
  std::atomic<int> asked = 0;
  // Members are destroyed in reverse order, so the server goes before the photo and the counter
  // that its handler uses.
  HttpServer web;
  Image* image = (new Node("head"))->Add<Image>();
};

}  // namespace

TEST_F(WorldHeadIcons, APhotoIsShownOnlyIfItMatchesAndIsStillWanted) {
  const std::string md5 = Md5(photo), anothers = Md5("another photo");
  RequestPhoto(anothers);
  WaitForRequests();
  EXPECT_FALSE(IsPhoto());
  EXPECT_FALSE(PlayerPhotos::Head(anothers));

  RequestPhoto(md5);
  RoleData::GetHeadIcon(2, image, 4, "", "");  // reuses the image for player 2
  WaitForRequests();
  EXPECT_FALSE(IsPhoto());

  Files::Write(Device::persistentPath + "/secret.png", photo);
  // Without the saved copy, the photo could come only from the file address.
  Files::Delete(PlayerPhotos::HeadPicturePath(md5));
  RoleData::GetHeadIcon(3, image, 3, "file://" + Device::persistentPath + "/secret.png", md5);
  WaitForRequests();
  EXPECT_FALSE(IsPhoto()) << "a record names no file of this device";

  RequestPhoto(md5);
  WaitForRequests();
  EXPECT_TRUE(IsPhoto());
  RoleData::GetHeadIcon(2, image, 4, "", "");
  RoleData::SetHeadIconByPath(image, "no/such/file.jpg", md5);
  Town::Frames(10);
  EXPECT_FALSE(IsPhoto());
  RequestPhoto(md5);
  EXPECT_TRUE(IsPhoto()) << "at once";
}

TEST_F(WorldHeadIcons, AHeavyPictureIsNeitherShownNorRequestedAgain) {
  for (auto& [what, bytes] : HeavyPictures()) {
    photo = bytes;
    asked = 0;
    for (int line = 0; line < 3; ++line) {  // simulates three list rows
      RequestPhoto(Md5(photo));
      WaitForRequests();
    }
    EXPECT_EQ(asked, 1) << what;
    EXPECT_FALSE(PlayerPhotos::Head(Md5(photo))) << what;
  }
}

TEST_F(WorldHeadIcons, ALargePhotoIsScaledDownToAnIcon) {
  photo = Picture(1600, 1200).Jpeg();
  RequestPhoto(Md5(photo));
  WaitForRequests();
  EXPECT_EQ(image->GetTexture()->Width(), 256);
  EXPECT_EQ(Picture::Load(PlayerPhotos::HeadPicturePath(Md5(photo))).width, 256);

  const std::string own = Device::persistentPath + "/own.jpg";
  Files::Write(own, photo);
  RoleData::GetHeadIcon(2, image, 4, "", "");
  RoleData::SetHeadIconByPath(image, own, Md5(photo));
  // Right after the call the large picture is still being prepared; the loop then runs frames
  // until it is shown.
  EXPECT_NE(image->GetTexture()->Width(), 256) << "the game does not wait for it";
  while (image->GetTexture()->Width() != 256) Town::Frames(1);
}
