/*
 * Gets a picture from the camera or the device's files, scales it and uploads it as a photo. Both
 * ways meet in NativeCallBack, which passes the scaled file to GetPhotoPath for the upload. A
 * finished upload is stored under its md5, announced to the rest of the client, and closes the
 * window.
 */
#include "client/media/personal_photo.hpp"
#include "client/media/picture_upload.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/media/photo_operate_cmd.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"

// Adds a photo to the player's album.
class UploadPhotoWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnClickReturn();
  void OnClickTakePhoto();
  void OnClickTakeLocal();
  void NativeCallBack(ExcuNativeInterface::Reply reply);
  void GetPhotoPath(std::string path);
  void MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra);
};

CLASS(UploadPhotoWindow, UIWindow);

namespace {
// Both requests use the same aspect, so camera and local pictures get one shape. The size limit is
// applied later, when the picture is delivered.
constexpr int kAspectX = 221, kAspectY = 172, kLargestSide = 512;
}

void UploadPhotoWindow::OnOpen(Args pars) {
  SCRIPTED(UploadPhotoWindow, OnOpen, pars);
  OnTap("Mask/ButtonPhoto", {this, &UploadPhotoWindow::OnClickTakePhoto});
  OnTap("Mask/ButtonLocal", {this, &UploadPhotoWindow::OnClickTakeLocal});
  OnTap("Mask/ButtonClose", {this, &UploadPhotoWindow::OnClickReturn});
}

void UploadPhotoWindow::OnClose() {
  SCRIPTED(UploadPhotoWindow, OnClose);
  // Withdraws a request that is still waiting, as its answer would have no open window to go to.
  // An upload that has started goes on.
  PictureUpload::CancelPictureRequest(this);
  UIWindow::OnClose();
}

void UploadPhotoWindow::OnClickReturn() {
  SCRIPTED(UploadPhotoWindow, OnClickReturn);
  Qm::UIManager::CloseWindow(Name());
}

void UploadPhotoWindow::OnClickTakePhoto() {
  SCRIPTED(UploadPhotoWindow, OnClickTakePhoto);
  PictureUpload::Ask(PhotoOperateCmd::getTakePhotoRandomSizeCmd(true, kAspectX, kAspectY),
                     {this, &UploadPhotoWindow::NativeCallBack});
}

void UploadPhotoWindow::OnClickTakeLocal() {
  SCRIPTED(UploadPhotoWindow, OnClickTakeLocal);
  PictureUpload::Ask(PhotoOperateCmd::getPickPhotoRandomSizeCmd(true, kAspectX, kAspectY),
                     {this, &UploadPhotoWindow::NativeCallBack});
}

void UploadPhotoWindow::NativeCallBack(ExcuNativeInterface::Reply reply) {
  SCRIPTED(UploadPhotoWindow, NativeCallBack, reply);
  GetPhotoPath(PictureUpload::ScaleDeliveredPicture(reply, kLargestSide));
}

void UploadPhotoWindow::GetPhotoPath(std::string path) {
  SCRIPTED(UploadPhotoWindow, GetPhotoPath, path);
  // Without a file there is nothing to upload. The window stays open, so the player can choose
  // again.
  if (!Files::Exists(path)) return;
  PictureUpload::Start(path, Qm::MEDIA_TYPE::MEDIA_PHOTO, {this, &UploadPhotoWindow::MineFileUpFinish});
}

// Also runs after the window has closed.
void UploadPhotoWindow::MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra) {
  SCRIPTED(UploadPhotoWindow, MineFileUpFinish, job, ok, info, extra);
  // A failure shows the reason and leaves the window as it is for another try.
  if (!ok) return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(Texts::kNotSent), info));
  // Stored before the message goes out, since receivers get just the md5 to find the picture by.
  const std::string md5 = PictureUpload::StoreByMd5(job);
  ClientMsgDispatcher::Instance().Dispatch(MH_Person, MA_PersonPhoto, {PersonalPhoto::ResAdd, true, md5});
  Qm::UIManager::CloseWindow(Name());
}
