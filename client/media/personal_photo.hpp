/*
 * Declares the album tab and its cells. PersonalPhoto keeps the records and one PhotoItem for
 * each, plus a last one without a record on the own page. Items must be owned by a shared_ptr,
 * because the delete question keeps them alive through shared_from_this.
 */
#pragma once
#include "client/model/media/media_post.hpp"
#include "client/model/media/personnal_window_down_photo.hpp"
#include "client/model/player/role_data.hpp"
#include "client/protocol/records/media.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One photo of an album, or the cell that adds one.
class PhotoItem : public ChildWindow, public std::enable_shared_from_this<PhotoItem> {
 public:
  PhotoItem(Node* root, std::shared_ptr<Qm::MEDIA_INFO> info, bool isMine);
  void setUI();
  void setPhoto(std::shared_ptr<Texture> texture);
  void Hide();
  void OnClick();
  void OnAddClick();
  void OnClickDelete();
  void ClickPhotoCallback(bool yes);
  void OnClickLike();

  Ref<Image> picTexture;
  Ref<Label> praiseNumLabel, commentNumLab;
  Ref<Node> praiseButton, photoButton, delButton, addButton;
  // Empty until the download arrives; the photo cannot be opened before that.
  Held<Texture> photoTexture;
  Held<Qm::MEDIA_INFO> mediaInfo;  // none for the add button
  bool isMine;
};

// The personal page's tab with a player's album.
class PersonalPhoto : public ChildWindow {
 public:
  // The Req values ask the album to act. The Res values report a result and make it request its
  // list again.
  enum PhotoOpType { ReqDel, ReqAdd, ResDel, ResAdd };  // sent with MH_Person, MA_PersonPhoto

  PersonalPhoto(Node* root, PersonnalWindowDownPhoto* photos);
  void SetData(std::shared_ptr<RoleData> data);
  void Destroy() override;
  void OnOpen() override;
  void OnClose() override;
  void OnRefresh() override;
  void RefreshUI();
  void UpdataUI();
  void SendMediaInfoReqOnce();
  void SendMediaInfoReq();
  void UpdateList();
  void UpdateAllPhoto();
  void OnClickMgrPhoto();
  void OnMediaInfoRes(const Bytes& stream);
  void OnMediaEvaluateRes(const Bytes& stream);
  void MineFileDelFinish(Value job, bool ok, std::string info, MediaPost::Keys extra);
  void customPersonMsg(Args pars);

  // sendmsgOnce is true once the current player's album was requested; SetData clears it.
  bool isMine = false, mIsMgrPhoto = false, sendmsgOnce = false;
  Ref<Node> mHasPhoto, mNoPhoto, mPotoItem, mBtnMgr;
  Ref<ScrollView> mScrollView;
  Ref<Grid> mGrid;
  Ref<Label> mLabMgr;
  Held<RoleData> mData;
  Ref<PersonnalWindowDownPhoto> personnalWindowDownPhoto;
  std::vector<std::shared_ptr<Qm::MEDIA_INFO>> mediainfoList;  // the oldest first
  // In the order of mediainfoList, replaced as a whole by UpdateList.
  std::vector<std::shared_ptr<PhotoItem>> photoItemList;

 private:
  void AskForCounts();
  bool isKnown = false;             // album received
  // An id is removed when its delete fails.
  std::set<std::uint64_t> leaving;  // photos deleted or being deleted, maybe still listed
};
