/*
 * Shows a player's album as a grid of photo cells and keeps it in step with the server. SetData
 * names the player, RefreshUI redraws the grid and asks for the album, and OnMediaInfoRes either
 * copies new counts into the records or replaces the list and has the cells rebuilt. Cells do not
 * call the album: they raise MH_Person, MA_PersonPhoto events, which customPersonMsg handles while
 * the tab is open, and the photo viewer deletes by the same route. Album, cells and viewer share
 * the same MEDIA_INFO objects, so a changed count needs just new label texts.
 */
#include "client/media/personal_photo.hpp"

#include "client/media/media_counts.hpp"
#include "client/media/photo_view_window.hpp"
#include "client/model/media/media_delete.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/nested_names.hpp"

using namespace Qm;

CLASS(PhotoItem, ChildWindow);
CONSTRUCTOR(PhotoItem, Node*, std::shared_ptr<Qm::MEDIA_INFO>, bool);
FIELDS(PhotoItem, picTexture, praiseNumLabel, commentNumLab, photoTexture, mediaInfo, isMine, praiseButton,
       photoButton, delButton, addButton);
CLASS(PersonalPhoto, ChildWindow);
CONSTRUCTOR(PersonalPhoto, Node*, PersonnalWindowDownPhoto*);
FIELDS(PersonalPhoto, isMine, mIsMgrPhoto, sendmsgOnce, mHasPhoto, mNoPhoto, mPotoItem, mBtnMgr, mScrollView,
       mGrid, mLabMgr, mData, personnalWindowDownPhoto, mediainfoList, photoItemList);
MAY_BE_NONE(PersonalPhoto, SetData, data);
NAMES_OF(PersonalPhoto::PhotoOpType, ReqDel, ReqAdd, ResDel, ResAdd);

namespace {

constexpr int kDeleted = 9117, kNotDeleted = 9118;

// The first argument must be a PhotoOpType, since customPersonMsg switches on it; ReqDel also
// needs the photo's record as the second.
void RaiseEvent(Args pars) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Person, MA_PersonPhoto, std::move(pars));
}

// Callers may pass any record: the viewer's setData ignores a photo other than the one it shows.
void UpdateInViewer(std::shared_ptr<MEDIA_INFO> info) {
  auto* viewer = dynamic_cast<PhotoViewWindow*>(UIManager::GetWindow("PhotoViewWindow").get());
  if (viewer && viewer->IsOpen()) viewer->setData(info);
}

}  // namespace

// One photo

PhotoItem::PhotoItem(Node* root, std::shared_ptr<MEDIA_INFO> info, bool isMine)
    : ChildWindow(root), mediaInfo(std::move(info)), isMine(isMine) {
  picTexture = GetChildComponent<Image>("TexturePic");
  praiseButton = GetChild("ButtonPraise");
  praiseNumLabel = GetChildComponent<Label>("ButtonPraise/LabPraise");
  commentNumLab = GetChildComponent<Label>("ButtonPraise/LabComment");
  photoButton = GetChild("ButtonPhoto");
  delButton = GetChild("ButtonDel");
  addButton = GetChild("SpriteAdd");
  OnTap("ButtonPraise", {this, &PhotoItem::OnClickLike});
  OnTap("ButtonPhoto", {this, &PhotoItem::OnClick});
  OnTap("ButtonDel", {this, &PhotoItem::OnClickDelete});
  OnTap("SpriteAdd", {this, &PhotoItem::OnAddClick});
  // setUI leaves this button alone; UpdateList and OnClickMgrPhoto show it while the album is
  // being managed.
  delButton->SetActive(false);
  setUI();
}

// With a record the cell shows picture and counts. Without one it shows the add sign on the own
// page and hides completely on another player's.
void PhotoItem::setUI() {
  SCRIPTED(PhotoItem, setUI);
  const bool has = mediaInfo != nullptr;
  m_Root->SetActive(has || isMine);
  for (auto& part : {Ref<Node>(picTexture->node), praiseButton, photoButton}) part->SetActive(has);
  addButton->SetActive(!has);
  if (!has) return;
  praiseNumLabel->SetText(std::to_string(mediaInfo->praise));
  commentNumLab->SetText(std::to_string(mediaInfo->comments));
}

void PhotoItem::setPhoto(std::shared_ptr<Texture> texture) {
  SCRIPTED(PhotoItem, setPhoto, texture);
  // A picture may arrive after the cell's node is gone, because an open delete question keeps the
  // item alive.
  if (!m_Root) return;
  photoTexture = texture;
  picTexture->SetTexture(texture);
  if (texture) picTexture->CropToFill();
}

void PhotoItem::Hide() {
  SCRIPTED(PhotoItem, Hide);
  m_Root->SetActive(false);
}

void PhotoItem::OnClick() {
  SCRIPTED(PhotoItem, OnClick);
  // The viewer sizes itself by the texture, so a tap does nothing until the download has delivered
  // one.
  if (photoTexture) UIManager::OpenWindow("PhotoViewWindow", {mediaInfo, photoTexture});
}

void PhotoItem::OnAddClick() {
  SCRIPTED(PhotoItem, OnAddClick);
  RaiseEvent({PersonalPhoto::ReqAdd});
}

void PhotoItem::OnClickDelete() {
  SCRIPTED(PhotoItem, OnClickDelete);
  constexpr int kAskDelete = 262;
  // The album may be rebuilt before the answer.
  Box::Ask("photo_album", kAskDelete, [row = shared_from_this()](bool yes) { row->ClickPhotoCallback(yes); },
           {"delete"});
}

void PhotoItem::ClickPhotoCallback(bool yes) {
  SCRIPTED(PhotoItem, ClickPhotoCallback, yes);
  // The item still holds the record it asked about, so the right photo is named even if the list
  // has changed since.
  if (yes) RaiseEvent({PersonalPhoto::ReqDel, mediaInfo});
}

// Sends no praise: a tap on the counts opens the comments.
void PhotoItem::OnClickLike() {
  SCRIPTED(PhotoItem, OnClickLike);
  PhotoViewWindow::OpenComments(mediaInfo, isMine);
}

// The album

PersonalPhoto::PersonalPhoto(Node* root, PersonnalWindowDownPhoto* photos)
    : ChildWindow(root), personnalWindowDownPhoto(photos) {
  mHasPhoto = GetChild("HasPhoto");
  mNoPhoto = GetChild("OtherNoPhoto");
  mScrollView = GetChildComponent<ScrollView>("HasPhoto/Board/Scroll View");
  mGrid = GetChildComponent<Grid>("HasPhoto/Board/Scroll View/Grid");
  mPotoItem = GetChild("HasPhoto/Board/Scroll View/Grid/UserDetailOtherPhotoItem");
  mBtnMgr = GetChild("HasPhoto/BtnMgr");
  mLabMgr = mBtnMgr->GetInChildren<Label>();
  OnTap("HasPhoto/BtnMgr", {this, &PersonalPhoto::OnClickMgrPhoto});
  // This cell is the template that UpdateList copies, so it stays hidden itself.
  mPotoItem->SetActive(false);
}

void PersonalPhoto::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalPhoto, SetData, data);
  mData = data;
  isMine = data && data->ID == RoleManager::Instance().UID();
  // Clearing both flags makes the next RefreshUI request the new player's album and makes its
  // answer replace the list instead of updating counts.
  sendmsgOnce = isKnown = false;
  mediainfoList.clear();
  // Leaves manage mode through the toggle, so that the label and the delete buttons change with
  // the flag.
  if (mIsMgrPhoto) OnClickMgrPhoto();
}

void PersonalPhoto::Destroy() {
  SCRIPTED(PersonalPhoto, Destroy);
  StopListening();
  ChildWindow::Destroy();
}

void PersonalPhoto::OnOpen() {
  SCRIPTED(PersonalPhoto, OnOpen);
  Listen<CS_PacketGetMediaInfoRes>({this, &PersonalPhoto::OnMediaInfoRes});
  Listen<CS_PacketEvaluateMediaRes>({this, &PersonalPhoto::OnMediaEvaluateRes});
  Listen(MH_Person, MA_PersonPhoto, {this, &PersonalPhoto::customPersonMsg});
  // A deleted comment changes a photo's count, so the counts are requested again.
  Listen<CS_PacketMediaRecordDelRes>([this](const Bytes&) { AskForCounts(); });
  AskWhileOpen::Now(m_Root, {this, &PersonalPhoto::RefreshUI});
  AskWhileOpen::Often(m_Root, [self = Ref(this)] {
    // The tab may be gone when this runs, hence the Ref; the request reads the player's id from
    // mData.
    if (self && self->mData) self->SendMediaInfoReq();
  });
}

void PersonalPhoto::OnClose() {
  SCRIPTED(PersonalPhoto, OnClose);
  StopListening();
  ChildWindow::OnClose();
}

void PersonalPhoto::OnRefresh() {
  SCRIPTED(PersonalPhoto, OnRefresh);
  UpdataUI();
}

void PersonalPhoto::RefreshUI() {
  SCRIPTED(PersonalPhoto, RefreshUI);
  if (!mData) return;
  UpdataUI();
  SendMediaInfoReqOnce();
}

void PersonalPhoto::UpdataUI() {
  SCRIPTED(PersonalPhoto, UpdataUI);
  Common::ResourceManager::UnloadUnusedAssets();
}

void PersonalPhoto::SendMediaInfoReqOnce() {
  SCRIPTED(PersonalPhoto, SendMediaInfoReqOnce);
  UpdateList();  // clears the previous player's list
  // Sends on the first call after SetData, and on later calls as long as no answer has come. Once
  // the flags are both true, the call just redraws the list.
  if (!std::exchange(sendmsgOnce, true) || !isKnown) SendMediaInfoReq();
}

void PersonalPhoto::SendMediaInfoReq() {
  SCRIPTED(PersonalPhoto, SendMediaInfoReq);
  Client::Send<CS_PacketGetMediaInfoReq>([&](auto& request) {
    request.usersn = mData->ID;
    request.type = MEDIA_TYPE::MEDIA_PHOTO;
    request.mode = MEDIA_INFO_MODE::MEDIA_NONE;
  });
}

void PersonalPhoto::AskForCounts() {
  // Before the first answer there is nothing to update: that answer brings the counts itself.
  if (isMine && isKnown) SendMediaInfoReq();
}

void PersonalPhoto::OnMediaInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalPhoto, OnMediaInfoRes, stream);
  auto answer = Message::Read<CS_PacketGetMediaInfoRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res) || answer->type != MEDIA_TYPE::MEDIA_PHOTO || !mData) return;
  if (std::ranges::any_of(answer->info, [&](auto& info) { return info->usersn != mData->ID; }))
    return;  // answer for the previous player
  // On the first answer the left side is false, so CopyCounts is skipped and the list is taken
  // whole. Later, if the counts can be copied, the records and cells stay as they are and no
  // picture has to be fetched again.
  if (std::exchange(isKnown, true) && MediaCounts::CopyCounts(mediainfoList, answer->info)) {
    UpdateAllPhoto();
    for (auto& info : mediainfoList) UpdateInViewer(info);
    return;
  }
  mediainfoList = answer->info;
  // Dates are texts, so they are compared as numbers; one that is no number counts as 0 and comes
  // first. Photos with equal dates keep the order of the answer.
  std::ranges::stable_sort(mediainfoList, {},
                           [](auto& info) { return ToNumber<std::uint32_t>(info->date).value_or(0); });
  UpdateList();
}

void PersonalPhoto::UpdateList() {
  SCRIPTED(PersonalPhoto, UpdateList);
  // The button that ends manage mode is hidden for an empty album, so the mode has to end here.
  if (isMine && mediainfoList.empty() && mIsMgrPhoto) OnClickMgrPhoto();
  // Until the answer arrives neither panel shows. After that an own album shows even when empty,
  // to offer the add cell, while another player's empty album shows the notice.
  const bool shown = isKnown && (isMine || !mediainfoList.empty());
  mHasPhoto->SetActive(shown);
  mNoPhoto->SetActive(!shown && isKnown);
  mBtnMgr->SetActive(isMine && !mediainfoList.empty());
  // Must be read before the old cells are removed; it decides below whether the scroll position is
  // kept.
  const bool wasShown = !photoItemList.empty();
  // The item's root is the child "photo1" of the copied cell, so the parent has to be destroyed to
  // remove the whole cell.
  for (auto& item : std::exchange(photoItemList, {})) DestroyNow(item->m_Root->Parent());
  if (!shown) return;
  // The own album gets one cell more, without a record: 3 photos make 4 cells, the last being the
  // add sign. Another player's 3 photos make 3 cells.
  for (std::size_t i = 0; i < mediainfoList.size() + (isMine ? 1 : 0); ++i) {
    Node* cell = mPotoItem->Copy(mGrid->node);
    cell->name = Format("Photo{0}", i + 1);
    cell->SetActive(true);
    auto info = i < mediainfoList.size() ? mediainfoList[i] : nullptr;
    auto item = std::make_shared<PhotoItem>(cell->Find("photo1"), info, isMine);
    photoItemList.push_back(item);
    if (!info) continue;
    item->delButton->SetActive(mIsMgrPhoto);
    // The download holds the item weakly, so a picture that arrives after a rebuild is dropped
    // instead of keeping an old cell alive.
    personnalWindowDownPhoto->DownUrl(info, [waits = std::weak_ptr(item)](std::shared_ptr<Texture> picture) {
      if (auto item = waits.lock()) item->setPhoto(picture);
    });
  }
  mGrid->Reposition();
  // Scrolls to the start when the cells first appear; a rebuild, as after a delete, leaves the
  // player where they were.
  if (!wasShown) mScrollView->ResetPosition();
}

void PersonalPhoto::UpdateAllPhoto() {
  SCRIPTED(PersonalPhoto, UpdateAllPhoto);
  for (auto& item : photoItemList) item->setUI();
}

// A toggle, also used to leave the mode, so SetData and UpdateList test mIsMgrPhoto before calling
// it; otherwise they would switch it on.
void PersonalPhoto::OnClickMgrPhoto() {
  SCRIPTED(PersonalPhoto, OnClickMgrPhoto);
  mIsMgrPhoto = !mIsMgrPhoto;
  // The add cell has no record and so gets no delete button.
  for (auto& item : photoItemList) item->delButton->SetActive(mIsMgrPhoto && item->mediaInfo);
  mLabMgr->SetText(Helper::GetLanguage(mIsMgrPhoto ? Texts::kSorted : Texts::kSortOut));
}

void PersonalPhoto::OnMediaEvaluateRes(const Bytes& stream) {
  SCRIPTED(PersonalPhoto, OnMediaEvaluateRes, stream);
  auto answer = Message::Read<CS_PacketEvaluateMediaRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  auto found = std::ranges::find(mediainfoList, answer->mediaid, [](auto& info) { return info->mediaid; });
  // The answer can concern something outside this album, which is then left alone.
  if (found == mediainfoList.end()) return;
  auto& info = **found;
  // Counts one up locally instead of requesting the album again; the cells and the viewer read the
  // same record.
  if (answer->type == EVALUATE_TYPE::EVALUATE_PRAISE) info.praise = info.praise + 1;
  if (answer->type == EVALUATE_TYPE::EVALUATE_COMMENT) info.comments = info.comments + 1;
  UpdateAllPhoto();
  UpdateInViewer(*found);
}

void PersonalPhoto::MineFileDelFinish(Value job, bool ok, std::string info, MediaPost::Keys extra) {
  SCRIPTED(PersonalPhoto, MineFileDelFinish, job, ok, info, extra);
  // A failed delete releases the id, so that the player can try again. After a success it stays,
  // which blocks a second delete while the photo is still listed.
  if (!ok && job.Is<std::shared_ptr<MEDIA_INFO>>()) leaving.erase(job.To<Held<MEDIA_INFO>>()->mediaid);
  if (!ok) return TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kNotDeleted), info));
  TopUI::Instance().ShowTip(kDeleted);
  // Reaches the default case of customPersonMsg, which requests the album again.
  RaiseEvent({ResDel, true, job});
}

void PersonalPhoto::customPersonMsg(Args pars) {
  SCRIPTED(PersonalPhoto, customPersonMsg, pars);
  switch (pars.Get<int>(0)) {
    case ReqAdd:
      if (std::ssize(mediainfoList) >= Helper::GetGlobalConfig("ALBUM_PHOTOS_MAX"))
        TopUI::Instance().ShowTip(Helper::GetLanguage("server_media_full"));
      else
        UIManager::OpenWindow("UploadPhotoWindow");
      break;
    case ReqDel: {
      auto info = pars.Get<std::shared_ptr<MEDIA_INFO>>(1);
      // The photo may have left the list while the question was open. This is tested before the
      // insert below, so an unlisted photo's id is not stored.
      const bool isThere =
          std::ranges::count(mediainfoList, info->mediaid, [](auto& each) { return each->mediaid; }) > 0;
      // insert reports false for an id already present, so a second request for the same photo
      // sends nothing.
      if (!isThere || !leaving.insert(info->mediaid).second) break;
      DelMediaFileInfo job(MEDIA_TYPE::MEDIA_PHOTO, info->mediaid, info->md5);
      DelMediaFileFromWWW::DelMediaFile(job.url, job.form(), {this, &PersonalPhoto::MineFileDelFinish}, info);
      break;
    }
    // ResDel and ResAdd end here: the list is not edited locally but requested anew.
    default:
      if (mData) SendMediaInfoReq();
  }
}
