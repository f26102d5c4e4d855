/*
 * Shows one photo enlarged with its counts and, for its owner, controls to close its comments,
 * delete it or make it the head icon. OnOpen takes the shared record and the loaded texture, and
 * setData refreshes the counts when the album passes a changed record. Deleting goes back to the
 * album as an event. Closing comments runs through unanswered, which keeps one wish per photo and
 * lets a new choice wait for the answer to the last request; these entries outlast the closing of
 * the window.
 */
#include "client/media/photo_view_window.hpp"

#include "client/media/personal_photo.hpp"
#include "client/media/picture_upload.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/media/photo_operate_cmd.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/widgets/second_taps.hpp"

using namespace Qm;

CLASS(PhotoViewWindow, UIWindow);
FIELDS(PhotoViewWindow, mPhoto, mPraiseNumLabel, CommentNumLab, mediaInfo, mTexture, isSelf, mine, other,
       closeCommentTog);

namespace {
// kMargin is the total space kept free across the width and across the height, not per side.
constexpr int kHeadSide = 128, kMargin = 70;
constexpr int kAskDelete = 262, kClosed = 9126, kOwnPraise = 9127, kHeadChanged = 9128;
const std::string kView = "Mask/PhotoView/", kCorner = kView + "BottomRight/";

}  // namespace

void PhotoViewWindow::OnInit() {
  SCRIPTED(PhotoViewWindow, OnInit);
  // Listening starts here and not in OnOpen, so that an answer is also handled after its photo was
  // closed.
  Listen<CS_PacketMediaCommentCloseRes>({this, &PhotoViewWindow::OnCloseCommentRes});
  Listen(MH_Reconnect, MA_Refresh, [this](Args news) {  // resend, even if the photo was closed since
    if (!news.Get<bool>(1, false)) return;
    // Sends the latest choice, even if the player changed it after the lost request.
    for (auto& [photo, wish] : unanswered) SendCommentsClosed(wish);
  });
  Listen(MH_RESET, MA_RESET, [this](Args) { unanswered.clear(); });  // the account may change
  UIWindow::OnInit();
}

void PhotoViewWindow::OnDestroy() {
  SCRIPTED(PhotoViewWindow, OnDestroy);
  UIWindow::OnDestroy();
}

void PhotoViewWindow::OnOpen(Args pars) {
  SCRIPTED(PhotoViewWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  mediaInfo = pars.Get<std::shared_ptr<MEDIA_INFO>>(0);
  mTexture = pars.Get<std::shared_ptr<Texture>>(1);
  isSelf = mediaInfo->usersn == RoleManager::Instance().UID();
  mine = GetChild(kCorner + "mine");
  other = GetChild(kCorner + "other");
  mine->SetActive(isSelf);
  other->SetActive(!isSelf);
  const std::string group = kCorner + (isSelf ? "mine" : "other");
  mPraiseNumLabel = GetChildComponent<Label>(group + "/LabelPraiseNum");
  CommentNumLab = GetChildComponent<Label>(group + "/BtnComment/Label_dengji");
  // setData compares ids with mediaInfo and writes to both labels, so all three must be set
  // before.
  setData(mediaInfo);
  OnTap(group + "/ButtonPraise", {this, &PhotoViewWindow::OnClickLike});
  OnTap(group + "/BtnComment", {this, &PhotoViewWindow::OnClickCommentPhoto});
  OnTap(kView + "TopRight/ButtonClose", {this, &PhotoViewWindow::OnClickClose});
  OnTap(kView + "Center/Texture", {this, &PhotoViewWindow::OnClickClose});
  if (isSelf) {
    OnTap(group + "/ButtonDel", {this, &PhotoViewWindow::OnDelClick});
    OnTap(group + "/ButtonHeadIcon", {this, &PhotoViewWindow::HeadIconClick});
    closeCommentTog = GetChildComponent<Toggle>(group + "/Toggle");
    closeCommentTog->SetChange({this, &PhotoViewWindow::OnCloseComment});
    // Should this call OnCloseComment, the value equals AreCommentsClosed and nothing is sent.
    closeCommentTog->SetValue(AreCommentsClosed());
  }

  mPhoto = GetChildComponent<Image>(kView + "Center/Texture");
  mPhoto->SetTexture(mTexture);
  // Gives the image the texture's own size, which the scale below is computed from.
  mPhoto->MakePixelPerfect();
  const auto screen = Root->Get<Widget>();
  const float scale = std::min<float>((screen->Width() - kMargin) / mPhoto->Width(),
                                      (screen->Height() - kMargin) / mPhoto->Height());
  // The smaller ratio makes both sides fit, and the cap keeps small photos at their own size: 640
  // x 480 on a 1350 x 820 screen gives ratios above 1 and stays at scale 1.
  mPhoto->node->SetLocalScale(Vector3(std::min(scale, 1.f)));
}

void PhotoViewWindow::OnClose() {
  SCRIPTED(PhotoViewWindow, OnClose);
  ExcuNativeInterface::DonotListern(this);
  UIWindow::OnClose();
}

void PhotoViewWindow::setData(std::shared_ptr<MEDIA_INFO> info) {
  SCRIPTED(PhotoViewWindow, setData, info);
  // After an update the album passes each of its records here; just the one on show counts.
  if (info->mediaid != mediaInfo->mediaid) return;
  mPraiseNumLabel->SetText(std::to_string(info->praise));
  CommentNumLab->SetText(std::to_string(info->comments));
}

void PhotoViewWindow::OnClickClose() {
  SCRIPTED(PhotoViewWindow, OnClickClose);
  UIManager::CloseWindow(Name(), true);
}

// Comments

bool PhotoViewWindow::AreCommentsClosed() const {
  // A wish still waiting for its answer outranks the record, so a photo reopened in the meantime
  // shows the player's last choice.
  const auto asked = unanswered.find(mediaInfo->mediaid);
  return asked == unanswered.end() ? mediaInfo->commentlimit : asked->second.closed;
}

void PhotoViewWindow::SendCommentsClosed(Wish& wish) {
  // asked is what the request says, closed what the player wants now; they differ after a tap
  // during the wait.
  wish.asked = wish.closed;
  Client::Send<CS_PacketMediaCommentCloseReq>([&](auto& request) {
    request.id = static_cast<std::int64_t>(wish.photo->mediaid);
    request.closed = wish.closed;
  });
}

void PhotoViewWindow::OnCloseComment() {
  SCRIPTED(PhotoViewWindow, OnCloseComment);
  const bool closed = closeCommentTog->Value();
  if (closed == AreCommentsClosed()) return;
  // An existing entry means that a request is under way. Then the new choice is just stored, and
  // OnCloseCommentRes sends it later.
  const auto [place, isFirst] = unanswered.try_emplace(mediaInfo->mediaid);
  Wish& wish = place->second;
  wish.photo = mediaInfo;
  wish.closed = closed;
  if (isFirst) SendCommentsClosed(wish);
}

// Example: the player closes comments, which is sent, and reopens them before the answer. The wish
// then has asked true and closed false. The first answer sets commentlimit to true and sends
// false; the second sets it to false, drops the entry and shows the tip.
void PhotoViewWindow::OnCloseCommentRes(const Bytes& stream) {
  SCRIPTED(PhotoViewWindow, OnCloseCommentRes, stream);
  auto answer = Message::Read<CS_PacketMediaCommentCloseRes>(stream);
  const bool isChanged = Helper::CheckServerErrorCode(answer->res);
  const auto asked = unanswered.find(static_cast<std::uint64_t>(answer->id));
  if (asked == unanswered.end()) return;
  Wish& wish = asked->second;
  if (isChanged) wish.photo->commentlimit = wish.asked;
  if (isChanged && wish.closed != wish.asked) return SendCommentsClosed(wish);
  // The entry must be gone before SetValue below: AreCommentsClosed then reads the record, so
  // resetting the toggle is not taken for a new choice. wish refers to the removed entry and must
  // not be used from here on.
  const Wish last = unanswered.extract(asked).mapped();
  if (last.photo->mediaid != mediaInfo->mediaid) return;
  if (!isChanged) return closeCommentTog->SetValue(mediaInfo->commentlimit);
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage("photo_comments_are"), int{last.closed}));
}

void PhotoViewWindow::OnClickCommentPhoto() {
  SCRIPTED(PhotoViewWindow, OnClickCommentPhoto);
  UIManager::CloseWindow(Name(), true);
  OpenComments(mediaInfo, isSelf);
}

void PhotoViewWindow::OpenComments(const Held<MEDIA_INFO>& info, bool isOwn) {
  // The owner is tested first, so own comments stay readable while closed for others.
  if (isOwn) {
    UIManager::OpenWindow("CommentAndPraiseLogWindow", {info});
  } else if (info->commentlimit) {
    TopUI::Instance().ShowTip(kClosed);
  } else {
    UIManager::OpenWindow("CommentPhotoWindow", {info->mediaid});
  }
}

void PhotoViewWindow::OnClickLike() {
  SCRIPTED(PhotoViewWindow, OnClickLike);
  SecondTaps::Ignore();
  if (isSelf) return TopUI::Instance().ShowTip(kOwnPraise);
  // The count is not raised here. The album does that when the server confirms, and then calls
  // setData.
  Client::Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_PRAISE;
    request.media_type = MEDIA_TYPE::MEDIA_PHOTO;
    request.mediaid = mediaInfo->mediaid;
  });
}

// Deleting

void PhotoViewWindow::OnDelClick() {
  SCRIPTED(PhotoViewWindow, OnDelClick);
  delPic();
}

void PhotoViewWindow::delPic() {
  SCRIPTED(PhotoViewWindow, delPic);
  Box::Ask("photo_album", kAskDelete, {this, &PhotoViewWindow::DelPhotoCallback}, {"delete"});
}

void PhotoViewWindow::DelPhotoCallback(bool yes) {
  SCRIPTED(PhotoViewWindow, DelPhotoCallback, yes);
  if (!yes) return;
  UIManager::CloseWindow(Name(), true);
  // The album tab does the deleting and checks first that the photo is still listed and not
  // already being deleted.
  ClientMsgDispatcher::Instance().Dispatch(MH_Person, MA_PersonPhoto, {PersonalPhoto::ReqDel, mediaInfo});
}

// Head icon

void PhotoViewWindow::HeadIconClick() {
  SCRIPTED(PhotoViewWindow, HeadIconClick);
  setPicToPhoto();
}

void PhotoViewWindow::setPicToPhoto() {
  SCRIPTED(PhotoViewWindow, setPicToPhoto);
  const std::string file = WebFileOperate::Instance().GetCacheName(mediaInfo);
  // The cropped picture comes back through NativeCallBack, which scales it to the same side
  // length, and getPhoto then uploads it.
  ExcuNativeInterface::ExcuNative(PhotoOperateCmd::getCutPhotoInitSizeCmd(file, kHeadSide, kHeadSide),
                                  {this, &PhotoViewWindow::NativeCallBack});
}

void PhotoViewWindow::NativeCallBack(ExcuNativeInterface::Reply reply) {
  SCRIPTED(PhotoViewWindow, NativeCallBack, reply);
  getPhoto(PictureUpload::ScaleDeliveredPicture(reply, kHeadSide));
}

void PhotoViewWindow::getPhoto(std::string path) {
  SCRIPTED(PhotoViewWindow, getPhoto, path);
  // If there is no file at the path, nothing is uploaded and no tip appears.
  if (Files::Exists(path))
    PictureUpload::Start(path, MEDIA_TYPE::MEDIA_HEADICON, {this, &PhotoViewWindow::MineFileUpFinish});
}

// Also runs after the window has closed.
void PhotoViewWindow::MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra) {
  SCRIPTED(PhotoViewWindow, MineFileUpFinish, job, ok, info, extra);
  if (!ok) return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(Texts::kNotSent), info));
  // Touches no widgets and not mediaInfo, which may belong to another photo by now; all it needs
  // comes with the job and extra.
  PictureUpload::SetAsHeadIcon(PictureUpload::StoreByMd5(job), extra);
  TopUI::Instance().ShowTip(kHeadChanged);
}
