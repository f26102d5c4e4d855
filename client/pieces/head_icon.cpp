// The head icons of players in lists and windows.
#include "client/protocol/head_icon.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/media/directory_size_mgr.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/player_photos.hpp"
#include "client/model/player/role_data.hpp"
#include "client/pieces/down_head_icon_helper.hpp"
#include "client/pieces/item_picture.hpp"
#include "engine/device/files.hpp"
#include "engine/widgets/image.hpp"

namespace {

constexpr int kCommonIcon = 2;

// An icon number whose likeness has hair is drawn as a portrait, and others load the picture of
// that number. If either gives nothing, picture 2 stands in: a missing 7.png becomes 2.png.
std::shared_ptr<Texture> BuiltInIcon(int icon) {
  auto load = [](int number) {
    return Assets::Find<Texture>(
        PathManager::Instance().GetUIPrefabPath(Format("HeadPreview/{0}.png", number)));
  };
  const auto likeness = Likeness::Of(icon);
  auto picture = likeness.hair ? ItemPicture::Portrait(likeness.hair, likeness.tone) : load(icon);
  return picture ? picture : load(kCommonIcon);
}

// Loading from a file runs on the widget under this name, so it can be stopped without touching
// the widget's other routines.
constexpr const char* kFromAFile = "ShowHeadFromAFile";

// Cancels pending pictures: the widget may show another player by then.
void CancelPendingIcon(Image* widget) {
  Routines::Stop(widget, kFromAFile);
  // Looks at Ins directly, since getInstance would create the helper merely to cancel nothing.
  if (DownHeadIconHelper::Ins) DownHeadIconHelper::Ins->RemoveOldTex(widget);
}

}  // namespace

std::string RoleData::StandFilePath(std::string path) {
  SCRIPTED_STATIC(RoleData, StandFilePath, path);
  return Files::NormalizePath(path);
}

void RoleData::CreateDirectory(std::string path) {
  SCRIPTED_STATIC(RoleData, CreateDirectory, path);
  path = StandFilePath(path);
  // The part after the last slash is taken as a file name: "a/b/c.jpg" makes the folder "a/b". A
  // path with no slash, or with just a leading one, makes nothing.
  if (auto end = path.rfind('/'); end != std::string::npos && end > 0) Files::MakeFolder(path.substr(0, end));
}

std::string RoleData::GetHeadIconFolder() {
  SCRIPTED_STATIC(RoleData, GetHeadIconFolder);
  return StandFilePath(PlayerPhotos::Folder());
}

void RoleData::SetHeadIconByPath(Image* texture, std::string path, std::string md5) {
  SCRIPTED_STATIC(RoleData, SetHeadIconByPath, texture, path, md5);
  if (!texture) return;
  // A newer file takes over from one still loading for this widget.
  Routines::Stop(texture, kFromAFile);
  Routines::Start(texture,
                  PlayerPhotos::LoadHeadPicture(path, md5,
                                                [widget = Ref(texture)](auto head) {
                                                  // The widget may be gone by the time the file is
                                                  // read. If the file gives no picture, the widget
                                                  // keeps the one it has.
                                                  if (!head || !widget) return;
                                                  // A download still pending for this widget would
                                                  // later cover the picture from the file. It is
                                                  // dropped only now, so a failed load leaves it
                                                  // running.
                                                  if (DownHeadIconHelper::Ins)
                                                    DownHeadIconHelper::Ins->RemoveOldTex(widget.get());
                                                  widget->SetTexture(head);
                                                }),
                  kFromAFile);
}

// Shows a picture at once, the photo if it is at hand and a built-in icon if not, and swaps in the
// photo when it arrives. Without a widget nothing is shown, but the photo is still fetched and
// cached for later.
void RoleData::GetHeadIcon(int id, Image* texture, int iconid, std::string url, std::string md5) {
  SCRIPTED_STATIC(RoleData, GetHeadIcon, id, texture, iconid, url, md5);
  // Both are needed: the address to fetch the photo, the md5 to find it in the caches and to match
  // it to its widget.
  const bool hasPhoto = !url.empty() && !md5.empty();
  const auto head = hasPhoto ? PlayerPhotos::Head(md5) : nullptr;
  if (texture) {
    // Comes before the new picture, as an older request could otherwise cover it afterwards.
    CancelPendingIcon(texture);
    texture->SetTexture(head ? head : BuiltInIcon(iconid));
  }
  if (!hasPhoto || head) return;
  const std::string atService = WebFileOperate::Instance().AtService(url);
  // An empty result means there is no address at the service, and the given one is kept.
  if (!atService.empty()) url = atService;
  // The plain pointer can be captured because DownFinish calls back only while the widget exists,
  // and only with a picture.
  DownHeadIconHelper::getInstance()->DownFile(url, md5, texture, [=](bool, std::shared_ptr<Texture> picture) {
    texture->SetTexture(picture);
    DirectorySizeMgr::LimitPhotosDir(Lower(md5) + ".jpg");
  });
}
