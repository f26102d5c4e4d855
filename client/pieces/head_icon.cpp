// The pictures by which players are told apart in lists and windows.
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

std::shared_ptr<Texture> BuiltInIcon(int icon) {
  auto load = [](int number) {
    return Assets::Find<Texture>(
        PathManager::Instance().GetUIPrefabPath(Format("HeadPreview/{0}.png", number)));
  };
  const auto likeness = Likeness::Of(icon);
  auto picture = likeness.hair ? ItemPicture::Portrait(likeness.hair, likeness.tone) : load(icon);
  return picture ? picture : load(kCommonIcon);
}

// Photos are square, and heads lie in round frames.
std::shared_ptr<Texture> Round(const std::shared_ptr<Texture>& photo) {
  constexpr int kLargestSide = 256;
  Picture picture = photo->Read().Scaled(kLargestSide);
  const float middleX = picture.width / 2.f, middleY = picture.height / 2.f,
              radius = std::min(middleX, middleY);
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) {
      const float inside = radius - std::hypot(x + 0.5f - middleX, y + 0.5f - middleY);
      std::uint8_t& alpha = picture.At(x, y)[3];
      alpha = static_cast<std::uint8_t>(alpha * std::clamp(inside + 0.5f, 0.f, 1.f));
    }
  return std::make_shared<Texture>(std::move(picture));
}

// A download outlives the wish for it: the widget may show another player by then.
void StopWaiting(Image* widget) {
  if (DownHeadIconHelper::Ins) DownHeadIconHelper::Ins->RemoveOldTex(widget);
}

}  // namespace

std::string RoleData::StandFilePath(std::string path) {
  SCRIPTED_STATIC(RoleData, StandFilePath, path);
  return Files::Normal(path);
}

void RoleData::CreateDirectory(std::string path) {
  SCRIPTED_STATIC(RoleData, CreateDirectory, path);
  path = StandFilePath(path);
  if (auto end = path.rfind('/'); end != std::string::npos && end > 0) Files::MakeFolder(path.substr(0, end));
}

std::string RoleData::GetHeadIconFolder() {
  SCRIPTED_STATIC(RoleData, GetHeadIconFolder);
  return StandFilePath(PlayerPhotos::Folder());
}

void RoleData::SetHeadIconByPath(Image* texture, std::string path, std::string md5) {
  SCRIPTED_STATIC(RoleData, SetHeadIconByPath, texture, path, md5);
  if (!texture) return;
  auto photo = PlayerPhotos::Read(path, md5);
  if (!photo) return;
  StopWaiting(texture);
  texture->SetTexture(Round(photo));
}

void RoleData::GetHeadIcon(int id, Image* texture, int iconid, std::string url, std::string md5) {
  SCRIPTED_STATIC(RoleData, GetHeadIcon, id, texture, iconid, url, md5);
  bool hasPhoto = !url.empty() && !md5.empty();
  auto photo = hasPhoto ? PlayerPhotos::Kept(md5) : nullptr;
  if (texture) texture->SetTexture(photo ? Round(photo) : BuiltInIcon(iconid));
  StopWaiting(texture);
  if (!hasPhoto || photo) return;
  const std::string atService = WebFileOperate::Instance().AtService(url);
  if (!atService.empty()) url = atService;
  DownHeadIconHelper::getInstance()->DownFile(url, md5, texture, [=](bool, std::shared_ptr<Texture> picture) {
    texture->SetTexture(Round(picture));
    DirectorySizeMgr::LimitPhotosDir(md5 + ".jpg");
  });
}
