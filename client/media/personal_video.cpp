/*
 * Lists a player's shared recordings and, on the own page, merges in those found on the device.
 * OnMediaInfoRes takes the server's list: if the counts can simply be copied, it updates labels,
 * otherwise it builds new entries, lets LoadLocalRecord join the device's recordings by md5, and
 * has UpdateList fill recycled cells. An entry holds a media_info, a localRecord or both, so code
 * must check which is there. Finished deletes and uploads arrive as MH_PersonVideo events, heard
 * while the tab is open. SetData must have named a player before a request is sent.
 */
#include "client/core/dir_container.hpp"
#include "client/media/media_counts.hpp"
#include "client/media/video_item.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/sort.hpp"
#include "engine/device/files.hpp"

using namespace Qm;

// The personal page's tab with a player's shared recordings. The own page adds those on this device.
class PersonalVideo : public ChildWindow {
 public:
  explicit PersonalVideo(Node* root);
  void SetData(std::shared_ptr<RoleData> data);
  void Destroy() override;
  void OnOpen() override;
  void OnClose() override;
  void OnRefresh() override;
  void RefreshUI();
  void UpdataUI();
  void SendMediaInfoReqOnce();
  void SendMediaInfoReq();
  void OnClickMgrVideo();
  void OnMediaInfoRes(const Bytes& stream);
  void LoadLocalRecord();
  int SortLocalDataRank(std::shared_ptr<MyMedia_Info> one, std::shared_ptr<MyMedia_Info> other);
  void UpdateList();
  void OnMediaTakeOutRes(const Bytes& stream);
  void OnDelVideoRes(Args pars);
  void OnUpVideoRes(Args pars);

  bool isMine = false, mIsMgrVideo = false, sendmsgOnce = false;
  Ref<Node> mHasVideo, mNoVideo, mVideoItem, mBtnMgr;
  Ref<ScrollView> mScrollView;
  Ref<Grid> mGrid;
  Ref<Label> mLabMgr;
  Held<RoleData> mData;
  std::vector<Ref<Node>> vedioItemGoLst;                     // recycled cells
  std::vector<std::shared_ptr<MyMedia_Info>> mediainfoList;  // own page: shared first, then oldest first
  // Parallel to the cells: item i serves the cell of mediainfoList[i]. UpdateList adds items and
  // reuses them, so there can be more items than entries.
  std::vector<std::shared_ptr<VideoItem>> videoItemLst;

 private:
  void AskForCounts();
  bool UpdateCounts(const MediaCounts::List& latest);
  void Remove(const std::string& md5, bool withFile);
  bool isKnown = false;  // the list has arrived
};

CLASS(PersonalVideo, ChildWindow);
CONSTRUCTOR(PersonalVideo, Node*);
FIELDS(PersonalVideo, isMine, mIsMgrVideo, sendmsgOnce, mHasVideo, mNoVideo, mVideoItem, mBtnMgr, mScrollView,
       mGrid, mLabMgr, mData, vedioItemGoLst, mediainfoList, videoItemLst);
MAY_BE_NONE(PersonalVideo, SetData, data);

PersonalVideo::PersonalVideo(Node* root) : ChildWindow(root) {
  mHasVideo = GetChild("HasVideo");
  mNoVideo = GetChild("OtherNoVieo");
  mScrollView = GetChildComponent<ScrollView>("HasVideo/Board/Scroll View");
  mGrid = GetChildComponent<Grid>("HasVideo/Board/Scroll View/Grid");
  mVideoItem = GetChild("HasVideo/Board/Scroll View/Grid/UserDetailOtherVidioItem");
  mBtnMgr = GetChild("HasVideo/BtnMgr");
  mLabMgr = mBtnMgr->GetInChildren<Label>();
  OnTap("HasVideo/BtnMgr", {this, &PersonalVideo::OnClickMgrVideo});
  mVideoItem->SetActive(false);
}

void PersonalVideo::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalVideo, SetData, data);
  mData = data;
  isMine = data && data->ID == RoleManager::Instance().UID();
  sendmsgOnce = isKnown = false;
  mediainfoList.clear();
  // Has to follow the clearing above, because OnClickMgrVideo redraws the rows from mediainfoList.
  if (mIsMgrVideo) OnClickMgrVideo();
}

void PersonalVideo::Destroy() {
  SCRIPTED(PersonalVideo, Destroy);
  StopListening();
  ChildWindow::Destroy();
}

void PersonalVideo::OnOpen() {
  SCRIPTED(PersonalVideo, OnOpen);
  Listen<CS_PacketMediaListRes>({this, &PersonalVideo::OnMediaInfoRes});
  Listen<CS_PacketMediaTakeOutRes>({this, &PersonalVideo::OnMediaTakeOutRes});
  // The answer itself is not read; it just signals that a comment count may have changed.
  Listen<CS_PacketMediaRecordDelRes>([this](const Bytes&) { AskForCounts(); });
  Listen(MH_PersonVideo, MA_PersonVideo, {this, &PersonalVideo::OnDelVideoRes});
  Listen(MH_PersonVideo, MA_PersonVideoUp, {this, &PersonalVideo::OnUpVideoRes});
  AskWhileOpen::Now(m_Root, {this, &PersonalVideo::RefreshUI});
  AskWhileOpen::Often(m_Root, [self = Ref(this)] {
    if (self && self->mData) self->SendMediaInfoReq();
  });
}

void PersonalVideo::OnClose() {
  SCRIPTED(PersonalVideo, OnClose);
  StopListening();
  ChildWindow::OnClose();
}

void PersonalVideo::OnRefresh() {
  SCRIPTED(PersonalVideo, OnRefresh);
  UpdataUI();
}

void PersonalVideo::RefreshUI() {
  SCRIPTED(PersonalVideo, RefreshUI);
  if (!mData) return;
  UpdataUI();
  SendMediaInfoReqOnce();
}

void PersonalVideo::UpdataUI() {
  SCRIPTED(PersonalVideo, UpdataUI);
  Common::ResourceManager::UnloadUnusedAssets();
}

void PersonalVideo::SendMediaInfoReqOnce() {
  SCRIPTED(PersonalVideo, SendMediaInfoReqOnce);
  UpdateList();  // clears the previous player's list
  // Requests once per player, and again on each further call until an answer has arrived.
  if (!std::exchange(sendmsgOnce, true) || !isKnown) SendMediaInfoReq();
}

void PersonalVideo::SendMediaInfoReq() {
  SCRIPTED(PersonalVideo, SendMediaInfoReq);
  Client::Send<CS_PacketMediaListReq>([&](auto& request) { request.usersn = mData->ID; });
}

void PersonalVideo::OnClickMgrVideo() {
  SCRIPTED(PersonalVideo, OnClickMgrVideo);
  mIsMgrVideo = !mIsMgrVideo;
  // Each cell learns of manage mode through setObject, so the rows are filled again.
  UpdateList();
  mLabMgr->SetText(Helper::GetLanguage(mIsMgrVideo ? Texts::kSorted : Texts::kSortOut));
}

// The list of recordings

void PersonalVideo::OnMediaInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalVideo, OnMediaInfoRes, stream);
  auto answer = Message::Read<CS_PacketMediaListRes>(stream);
  // The answer names its player, so a late one for the player shown before is recognised and
  // dropped.
  if (!Helper::CheckServerErrorCode(answer->res) || !mData || answer->usersn != mData->ID) return;
  // The first answer skips UpdateCounts and builds the list. Later ones rebuild it, and search the
  // device again, when the counts could not be copied.
  if (std::exchange(isKnown, true) && UpdateCounts(answer->info)) return;
  mediainfoList.clear();
  for (auto& info : answer->info) {
    mediainfoList.push_back(std::make_shared<MyMedia_Info>());
    mediainfoList.back()->media_info = info;
  }
  // Must come after the shared entries are in the list, since recordings are matched against them.
  // Another player's list keeps the server's order.
  if (isMine) LoadLocalRecord();
  UpdateList();
}

void PersonalVideo::AskForCounts() {
  if (isMine && isKnown) SendMediaInfoReq();
}

bool PersonalVideo::UpdateCounts(const MediaCounts::List& latest) {
  MediaCounts::List shared;
  // Entries found on the device alone are left out, as the server's list does not contain them and
  // the comparison would fail.
  for (auto& video : mediainfoList)
    if (video->media_info) shared.push_back(video->media_info);
  if (!MediaCounts::CopyCounts(shared, latest)) return false;
  // CopyCounts has written into the records that the entries share, so setting the labels is
  // enough.
  for (auto& cell : videoItemLst) cell->labComment->SetText(std::to_string(cell->myMediaInfo->comments()));
  return true;
}

void PersonalVideo::LoadLocalRecord() {
  SCRIPTED(PersonalVideo, LoadLocalRecord);
  for (auto& record : LocalRecord::FindOwnRecordings()) {
    // Hides the member of the same name: here it means that this recording already has an entry.
    bool isKnown = false;
    for (auto& info : mediainfoList) {
      // A recording without an md5 matches nothing and gets its own row. Entries added in earlier
      // rounds are compared too, so a recording whose md5 is listed joins that entry instead of
      // adding a row.
      if (record->md5.empty() || !SameText(info->md5(), record->md5)) continue;
      info->localRecord = record;
      isKnown = true;
    }
    if (isKnown) continue;
    mediainfoList.push_back(std::make_shared<MyMedia_Info>());
    mediainfoList.back()->localRecord = record;
  }
  Sort(mediainfoList, [this](auto& one, auto& other) { return SortLocalDataRank(one, other); });
}

int PersonalVideo::SortLocalDataRank(std::shared_ptr<MyMedia_Info> one, std::shared_ptr<MyMedia_Info> other) {
  SCRIPTED(PersonalVideo, SortLocalDataRank, one, other);
  auto key = [](MyMedia_Info& info) {
    // false sorts before true, so shared entries come first, then the smaller date. A shared one
    // of date 300 gives (false, 300) and precedes an unshared one of date 100, (true, 100). A date
    // that is no number counts as 0.
    return std::pair(!info.media_info, ToNumber<std::uint32_t>(info.date()).value_or(0));
  };
  const auto first = key(*one), second = key(*other);
  return first < second ? -1 : second < first ? 1 : 0;
}

void PersonalVideo::UpdateList() {
  SCRIPTED(PersonalVideo, UpdateList);
  // Must be read before the panel is switched below. A refill of a visible list keeps its scroll
  // position; a list that newly appears starts at the beginning.
  const bool wasShown = !videoItemLst.empty() && mHasVideo->Active();
  mHasVideo->SetActive(!mediainfoList.empty());
  // The notice waits for the answer, so that a list still loading is not reported as empty.
  mNoVideo->SetActive(mediainfoList.empty() && isKnown);
  mBtnMgr->SetActive(isMine);
  // The old cells stay, hidden with their panel, for the next fill.
  if (mediainfoList.empty()) return;
  FillRows(mVideoItem.get(), vedioItemGoLst, mediainfoList, [this](Node* cell, auto& video, int i) {
    cell->name = Format("Video{0}", i + 1);
    ListRows::Name(cell, video->md5());  // cells of one song look alike
    // Makes an item the first time a row is used. This relies on rows being filled from 0 upwards
    // without gaps; otherwise at() below throws.
    if (i == std::ssize(videoItemLst)) videoItemLst.push_back(std::make_shared<VideoItem>());
    videoItemLst.at(static_cast<std::size_t>(i))->setObject(cell, video, mIsMgrVideo, isMine);
  });
  if (!wasShown) mScrollView->ResetPosition();
}

// Results of uploads and deletes

void PersonalVideo::OnMediaTakeOutRes(const Bytes& stream) {
  SCRIPTED(PersonalVideo, OnMediaTakeOutRes, stream);
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketMediaTakeOutRes>(stream)->res))
    SendMediaInfoReq();
  else
    UpdateList();  // shows the button again
}

void PersonalVideo::OnDelVideoRes(Args pars) {
  SCRIPTED(PersonalVideo, OnDelVideoRes, pars);
  // The type of the first argument decides: a DelMediaFileInfo also removes the recording's file
  // from the device, while a MyMedia_Info removes just the row.
  if (pars[0].Is<std::shared_ptr<DelMediaFileInfo>>())
    Remove(pars.Get<std::shared_ptr<DelMediaFileInfo>>(0)->md5, true);
  else
    Remove(pars.Get<std::shared_ptr<MyMedia_Info>>(0)->md5(), false);
}

void PersonalVideo::Remove(const std::string& md5, bool withFile) {
  // An empty md5 matches no entry; otherwise deleting one recording without an md5 could remove
  // another.
  auto found = std::ranges::find_if(mediainfoList,
                                    [&](auto& info) { return !md5.empty() && SameText(info->md5(), md5); });
  if (found != mediainfoList.end()) {
    // The path is read through the iterator, which erase makes invalid, so the file has to go
    // first.
    if (withFile && (*found)->localRecord) Files::Delete((*found)->localRecord->filepath);
    mediainfoList.erase(found);
  }
  UpdateList();
}

void PersonalVideo::OnUpVideoRes(Args pars) {
  SCRIPTED(PersonalVideo, OnUpVideoRes, pars);
  constexpr int kShared = 9119, kNotShared = 9120;
  const bool ok = pars.Get<bool>(0);
  TopUI::Instance().ShowTip(ok ? kShared : kNotShared);
  // The new list contains one more shared recording, so its answer normally leads to a rebuild
  // that joins it with the local file.
  if (ok && mData) SendMediaInfoReq();
}
