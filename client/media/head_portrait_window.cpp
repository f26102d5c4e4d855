/*
 * Lets the player take or pick a picture, uploads it and makes it the head icon. Both buttons end
 * in NativeCallBack, which has the delivered picture scaled and passes its path to getPhoto; the
 * upload then reports to MineFileUpFinish. Closing the window cancels a pending picture request,
 * but not an upload that has already started.
 */
#include "client/media/picture_upload.hpp"
#include "client/model/media/photo_operate_cmd.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"

// Sets an own picture as the head icon.
class HeadPortraitWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnCloseClick();
  void OnPhotoClick();
  void OnLocalClick();
  void NativeCallBack(ExcuNativeInterface::Reply reply);
  void getPhoto(std::string path);
  void MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra);

  Ref<Button> photoButton, localButton, closeButton;
};

CLASS(HeadPortraitWindow, UIWindow);
FIELDS(HeadPortraitWindow, photoButton, localButton, closeButton);

namespace {
constexpr int kSide = 128, kChanged = 2387, kRefused = 2388;
}

void HeadPortraitWindow::OnOpen(Args pars) {
  SCRIPTED(HeadPortraitWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  photoButton = GetChildComponent<Button>("Mask/ButtonPhoto");
  localButton = GetChildComponent<Button>("Mask/ButtonLocal");
  closeButton = GetChildComponent<Button>("Mask/ButtonClose");
  OnTap("Mask/ButtonPhoto", {this, &HeadPortraitWindow::OnPhotoClick});
  OnTap("Mask/ButtonLocal", {this, &HeadPortraitWindow::OnLocalClick});
  OnTap("Mask/ButtonClose", {this, &HeadPortraitWindow::OnCloseClick});
}

void HeadPortraitWindow::OnClose() {
  SCRIPTED(HeadPortraitWindow, OnClose);
  // The camera or gallery may still owe this window an answer, so the request is dropped before
  // the base class closes it.
  PictureUpload::CancelPictureRequest(this);
  UIWindow::OnClose();
}

void HeadPortraitWindow::OnCloseClick() {
  SCRIPTED(HeadPortraitWindow, OnCloseClick);
  Qm::UIManager::CloseWindow(Name());
}

void HeadPortraitWindow::OnPhotoClick() {
  SCRIPTED(HeadPortraitWindow, OnPhotoClick);
  // Asks for a square picture; NativeCallBack scales to the same kSide once it is delivered.
  PictureUpload::Ask(PhotoOperateCmd::getTakePhotoInitSizeCmd(kSide, kSide),
                     {this, &HeadPortraitWindow::NativeCallBack});
}

void HeadPortraitWindow::OnLocalClick() {
  SCRIPTED(HeadPortraitWindow, OnLocalClick);
  PictureUpload::Ask(PhotoOperateCmd::getPickPhotoInitSizeCmd(kSide, kSide),
                     {this, &HeadPortraitWindow::NativeCallBack});
}

void HeadPortraitWindow::NativeCallBack(ExcuNativeInterface::Reply reply) {
  SCRIPTED(HeadPortraitWindow, NativeCallBack, reply);
  getPhoto(PictureUpload::ScaleDeliveredPicture(reply, kSide));
}

void HeadPortraitWindow::getPhoto(std::string path) {
  SCRIPTED(HeadPortraitWindow, getPhoto, path);
  // If no picture came, there is no file at the path, and the attempt ends here without a message
  // while the window stays open.
  if (!Files::Exists(path)) return;
  PictureUpload::Start(path, Qm::MEDIA_TYPE::MEDIA_HEADICON, {this, &HeadPortraitWindow::MineFileUpFinish});
}

// Also runs after the window has closed.
void HeadPortraitWindow::MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra) {
  SCRIPTED(HeadPortraitWindow, MineFileUpFinish, job, ok, info, extra);
  // After a failed upload the window stays open for another try, and `info` is filled into the
  // message.
  if (!ok) return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kRefused), info));
  // The picture is stored first, because SetAsHeadIcon takes the result of StoreByMd5. If it
  // returns false, the success message is left out, but the window closes all the same.
  if (PictureUpload::SetAsHeadIcon(PictureUpload::StoreByMd5(job), extra))
    TopUI::Instance().ShowTip(kChanged);
  Qm::UIManager::CloseWindow(Name());
}
