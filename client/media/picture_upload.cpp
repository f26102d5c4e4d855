/*
 * Takes a picture from the phone or the desktop's gallery to the server and, if wanted, makes it
 * the player's head icon. A caller asks for a picture, scales the delivered file, starts the
 * upload and, once that has finished, passes the job on to be stored by MD5; this MD5 and the
 * upload's answer then set the head icon. Nothing is kept here between the steps, so the caller
 * carries path, job and MD5 along.
 */
#include "client/media/picture_upload.hpp"

#include "client/core/dir_container.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/user_folders.hpp"

namespace {
constexpr const char* kGallery = "StandInGalleryWindow";
}

std::string PictureUpload::Folder() {
  const std::string folder = UserFolders::Pictures();
  return folder.empty() ? DirContainer::Instance().photo() : folder;
}

// On a phone the cast gives null and the command goes out at once, as it does on a desktop that
// already has a sample picture. Otherwise the command waits until the gallery reports a choice.
void PictureUpload::Ask(const std::string& command, ExcuNativeInterface::NativeCallBack reply) {
  auto* desktop = dynamic_cast<DesktopPhone*>(&Phone::Instance());
  if (!desktop || !desktop->samplePicture.empty()) return ExcuNativeInterface::ExcuNative(command, reply);
  // Captures by value, because the choice comes after Ask has returned and its parameters are
  // gone.
  OnStringChange chosen = [=](std::string file) {
    desktop->samplePicture = file;
    ExcuNativeInterface::ExcuNative(command, reply);
  };
  Qm::UIManager::OpenWindow(kGallery, {chosen});
}

void PictureUpload::CancelPictureRequest(Object* asker) {
  ExcuNativeInterface::DonotListern(asker);
  Qm::UIManager::CloseWindow(kGallery);
}

// Folder and name are joined as they are, so the folder has to end with a separator. A reply
// without these entries or without an existing file gives an empty path and no tip; an empty or
// unscalable file is deleted and reported.
std::string PictureUpload::ScaleDeliveredPicture(const ExcuNativeInterface::Reply& reply, int largestSide) {
  const auto folder = reply.find("filefloder"), name = reply.find("filename");
  if (folder == reply.end() || name == reply.end()) return {};
  const std::string path = folder->second + name->second;
  if (!Files::Exists(path)) return {};
  if (Files::Length(path) > 0 && Helper::AdjustImageMaxSize(largestSide, path)) return path;
  Files::Delete(path);
  TopUI::Instance().ShowTip(Helper::GetLanguage("photo_no_picture"));
  return {};
}

void PictureUpload::Start(const std::string& file, Qm::MEDIA_TYPE type, MediaPost::Finished finished) {
  const char* name = type == Qm::MEDIA_TYPE::MEDIA_HEADICON ? "headicon" : "photo";
  auto job = std::make_shared<UpMediaFileInfo>(file, type, name, Qm::GAMEMODE::GAMEMODE_ALL);
  job->upMediaFileToWWW = UpMediaFileToWWW::UpMediaFile(job->url, job->form(), finished, job);
  job->upMediaFileToWWW->ShowProgress();
}

// For player 7 and MD5 "ab", "/pics/a.jpg" is copied to "/pics/7ab.jpg". A path without a slash
// works too: rfind gives npos, npos + 1 is 0, and the folder part is empty.
std::string PictureUpload::StoreByMd5(const Value& job) {
  const std::string file = job.To<Held<UpMediaFileInfo>>()->filepath;
  const std::string md5 = FileHelper::GetFileMd5(file);
  const std::string kept =
      file.substr(0, file.rfind('/') + 1) + Format("{0}{1}.jpg", RoleManager::Instance().UID(), md5);
  if (kept != file) FileHelper::CopyFile(file, kept);
  return md5;
}

// Both conditions are checked before anything changes, so false leaves the old icon untouched. The
// local data is set before the dispatch, so listeners that read it find the new icon.
bool PictureUpload::SetAsHeadIcon(const std::string& md5, const MediaPost::Keys& extra) {
  const auto url = extra.find("url");
  auto self = RoleManager::Instance().SelfData();
  if (url == extra.end() || !self) return false;
  self->HeadIconMd5 = md5;
  self->HeadIconUrl = url->second;
  ClientMsgDispatcher::Instance().Dispatch(MH_Person, MA_PersonIcon);
  Client::Send<Qm::CS_PacketUpdateHeader>();
  GameNetHandler::Instance().GetSelfUserInfoReq();  // an earlier request may return the old picture
  return true;
}
