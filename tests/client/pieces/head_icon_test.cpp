#include "client/model/player/player_photos.hpp"
#include "client/pieces/down_head_icon_helper.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/picture.hpp"
#include "engine/widgets/image.hpp"
#include "server/http/http_server.hpp"
#include "tests/client/world/town.hpp"

TEST(WorldHeadIcons, APhotoIsShownOnlyWhenItIsTheOneAskedForAndStillWanted) {
  Town town;
  const std::string photo = Picture(7, 7).Png(), md5 = Md5(photo), anothers = Md5("another photo");
  HttpServer web;
  web.Answers("/photo", [&](auto&) { return HttpServer::Answer{photo}; });
  auto* image = (new Node("head"))->Add<Image>();
  auto isPhoto = [&] { return image->GetTexture()->Width() == 7; };
  auto fetch = [&](const std::string& name) {  // until what has been asked for before has come, too
    bool done = false;
    Routines::Start(image, PlayerPhotos::Fetch(web.Url() + "photo", name, [&](auto) { done = true; }));
    while (!done || DownHeadIconHelper::Ins->_worktag != DownHeadIconHelper::kIdle) Town::Frames(1);
  };

  RoleData::GetHeadIcon(1, image, 3, web.Url() + "photo", anothers);
  fetch(anothers);
  EXPECT_FALSE(isPhoto());
  EXPECT_FALSE(PlayerPhotos::Kept(anothers));

  RoleData::GetHeadIcon(1, image, 3, web.Url() + "photo", md5);
  RoleData::GetHeadIcon(2, image, 4, "", "");  // the cell is reused
  fetch(md5);
  EXPECT_FALSE(isPhoto());

  Files::Write(Device::persistentPath + "/secret.png", photo);
  Files::Delete(PlayerPhotos::FileOf(md5));
  RoleData::GetHeadIcon(3, image, 3, "file://" + Device::persistentPath + "/secret.png", md5);
  fetch(anothers);
  EXPECT_FALSE(isPhoto()) << "a record names no file of this device";

  fetch(md5);
  RoleData::SetHeadIconByPath(image, "no/such/file.jpg", md5);
  EXPECT_FALSE(isPhoto());
  RoleData::GetHeadIcon(1, image, 3, web.Url() + "photo", md5);
  EXPECT_TRUE(isPhoto());
}
