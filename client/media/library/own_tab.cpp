// The library's tab of own recordings: shared ones, those on this device, and their actions.
#include "client/karaoke/export/audio_share_tool.hpp"
#include "client/media/library/museum_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/files.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

RECORD(Uplimit);
FIELDS(Uplimit, maxksong, curksong, maxdance, curdance);

namespace {

enum Text {
  kTooManySongs = 4075,
  kTooManyDances = 4076,
  kUnderWay = 4077,
  kWasShared = 4078,
  kWasNotShared = 4079,
  kShareFailed = 4080,
  kShared = 4081,
  kDeleteFailed = 4082,
  kDeleted = 4083,
  kTakeDownFailed = 4130,
  kTakenDown = 4131,
};

void ShowTipText(int text, const auto&... arguments) {
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(text), arguments...));
}

void ShowSpaceLeft(int text, const Uplimit& limit) {
  Box::Tell(
      Format(Helper::GetLanguage(text), limit.maxksong - limit.curksong, limit.maxdance - limit.curdance));
}

// Text that is not a number counts as 0, so such dates sort before positive ones within their
// group.
int Number(const std::string& date) { return ToNumber<int>(date).value_or(0); }

// Gives -1, 0 or 1: Order(3, 5) is -1, Order(5, 3) is 1. Swapping the arguments reverses the sort,
// as SortLocalDataRank does for `goals`.
int Order(int one, int other) { return one < other ? -1 : one > other; }

std::string ValueOf(const MediaPost::Keys& reply, const std::string& key) {
  const auto found = reply.find(key);
  return found == reply.end() ? "" : found->second;
}

// Returns the record that others will see, matching the server's next list.
std::shared_ptr<MEDIA_INFO> MakeSharedRecord(const UpMediaFileInfo& job) {
  const RoleData& self = *RoleManager::Instance().SelfData();
  const auto reply = job.ext.IsNone() ? MediaPost::Keys() : job.ext.To<MediaPost::Keys>();
  auto info = std::make_shared<MEDIA_INFO>();
  info->usersn = self.ID;
  info->nick = self.Name;
  info->gender = static_cast<GENDER>(self.Gender);
  info->level = self.Level;
  info->headicon = self.HeadIcon;
  info->head_url = self.HeadIconUrl;
  info->head_md5 = self.HeadIconMd5;
  info->type = job.media_type;
  // 0 stands for an unknown id; MediaCondition then compares `md5` instead.
  info->mediaid = ToNumber<std::uint64_t>(ValueOf(reply, "mediaid")).value_or(0);
  info->url = ValueOf(reply, "url");
  info->md5 = job.md5;
  info->name = job.upname;
  info->date = job.date;
  info->goals = job.hotdegree;
  info->gamemode = job.gamemode;
  return info;
}

}  // namespace

// Files and lists

void MuseumWindow::LoadLocalRecord() {
  SCRIPTED(MuseumWindow, LoadLocalRecord);
  localRecords = LocalRecord::FindOwnRecordings();
}

Held<MuseumWindow::Own> MuseumWindow::OwnList(MEDIA_TYPE type) {
  return type == MEDIA_VIDEO || type == MEDIA_KTV || type == MEDIA_DANCE ? getFindMineList(type, MEDIA_ME)
                                                                         : nullptr;
}

// Joins the files on this device with the list's entries by `md5`, and adds an entry for a file
// that has none. The map's keys are in lower case, and `local->md5` is looked up as it stands, so
// it has to be in lower case to find its partner. An entry "AB12" from the server thus takes up
// the file "ab12", while a file "cd34" gets a new entry with no `media_info`.
void MuseumWindow::LoadLocalRecord(MEDIA_TYPE type) {
  SCRIPTED(MuseumWindow, LoadLocalRecord, type);
  auto list = OwnList(type);
  if (!list) return;
  std::map<std::string, Entry> entries;
  for (auto& entry : list->View()) entries.emplace(Lower(entry->md5()), entry);
  for (auto& local : localRecords) {
    // MEDIA_VIDEO stands for songs and dances alike, so its list takes every file.
    if (type != MEDIA_VIDEO && local->type != type) continue;
    // operator[] inserts null for a new key. Assigning through the reference also fills the map,
    // so a second file with the same `md5` reuses that entry.
    auto& entry = entries[local->md5];
    if (!entry) list->View().push_back(entry = std::make_shared<MyMedia_Info>());
    entry->localRecord = local;
  }
  Sort(list->View(), &MuseumWindow::SortLocalDataRank);
}

// Afterwards the lists are filled from localRecords, without a new look at the files. Loading from
// the server has to be started separately, as OnFileUpFinish does.
void MuseumWindow::ResetOwnLists() {
  for (auto& list : {mineAllList, mineKsongList, mineDanceList}) list->reset();
  for (auto type : {MEDIA_VIDEO, MEDIA_KTV, MEDIA_DANCE}) LoadLocalRecord(type);
}

void MuseumWindow::ClearUseLessMineData(MEDIA_TYPE type) {
  SCRIPTED(MuseumWindow, ClearUseLessMineData, type);
  if (auto list = OwnList(type)) std::erase_if(list->View(), [](auto& entry) { return !entry->media_info; });
}

// The new entries point to the same records as the list passed in, so a change to a record shows
// in both. `localRecord` is not set here; LoadLocalRecord(type) does that.
std::vector<MuseumWindow::Entry> MuseumWindow::ConverToMyMedia(std::vector<Record> list) {
  SCRIPTED(MuseumWindow, ConverToMyMedia, list);
  std::vector<Entry> entries;
  for (auto& info : list) entries.emplace_back(std::make_shared<MyMedia_Info>())->media_info = info;
  return entries;
}

// Sorts shared recordings first, by falling `goals`.
int MuseumWindow::SortLocalDataRank(Entry one, Entry other) {
  SCRIPTED_STATIC(MuseumWindow, SortLocalDataRank, one, other);
  // `!` turns the pointers into booleans, so this is true if just one of the two is shared.
  if (!one->media_info != !other->media_info) return one->media_info ? -1 : 1;
  // With goals of 50 and 30 this is Order(30, 50), or -1, so 50 comes first. Equal goals, and
  // pairs of unshared files, go on to the date, smaller numbers first.
  if (one->media_info && one->goals() != other->goals()) return Order(other->goals(), one->goals());
  return Order(Number(one->date()), Number(other->date()));
}

// Returns the matching entries of the three lists, those of mineAllList first. Callers change all
// of them, or the same recording would look different on another page of the tab.
std::vector<MuseumWindow::Entry> MuseumWindow::GetMyMediaInfoByMd5(std::string md5) {
  SCRIPTED(MuseumWindow, GetMyMediaInfoByMd5, md5);
  std::vector<Entry> found;
  for (auto& list : {mineAllList, mineKsongList, mineDanceList})
    for (auto& entry : list->data())
      if (SameText(entry->md5(), md5)) found.push_back(entry);
  return found;
}

Uplimit MuseumWindow::GetMineUplimit() {
  SCRIPTED(MuseumWindow, GetMineUplimit);
  return {};
}

// The first argument decides what is compared. With a `mediaid` of 7 it matches 7 alone, even if
// another record has the same `md5`; with 0 the `md5` decides.
bool MuseumWindow::MediaCondition(Record one, Record other) {
  SCRIPTED_STATIC(MuseumWindow, MediaCondition, one, other);
  return one->mediaid ? one->mediaid == other->mediaid : one->md5 == other->md5;
}

bool MuseumWindow::MediaCondition(Entry one, Entry other) {
  SCRIPTED_STATIC(MuseumWindow, MediaCondition, one, other);
  return one->md5() == other->md5();
}

// Reports uploads that ended while the library was closed.
void MuseumWindow::CheckDownTip() {
  SCRIPTED(MuseumWindow, CheckDownTip);
  // exchange returns the old value: false lets the first call through, and true stops later ones
  // while the flag stays set.
  if (std::exchange(oncechecktip, true)) return;
  std::string news;
  for (auto& [md5, job] : MuseumMgr::Instance().upfile())
    if (job->upfinish)
      news += job->upok ? Format(Helper::GetLanguage(kWasShared), job->upname)
                        : Format(Helper::GetLanguage(kWasNotShared), job->upname, job->serverres);
  MuseumMgr::Instance().ClearMineWebData();
  if (!news.empty()) Box::Tell(std::string(Trim(news)));
}

// Buttons

void MuseumWindow::OnManaClick() {
  SCRIPTED(MuseumWindow, OnManaClick);
  managerflag = true;
  ShowButtons();
  RefreshInPlace();
}

void MuseumWindow::OnManaOKClick() {
  SCRIPTED(MuseumWindow, OnManaOKClick);
  managerflag = false;
  ShowButtons();
  RefreshInPlace();
}

void MuseumWindow::OnUpClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnUpClick, cell, slot);
  OnBgClick(cell, slot);
  if (curTabState != Mine) return;
  const auto limit = GetMineUplimit();
  const Held entry = GetMyMediaInfoBySlot(slot);
  // `>=` because the upload would add one more: with maxksong 10, a curksong of 9 passes and 10 is
  // refused.
  if (entry->type() == MEDIA_KTV && limit.curksong >= limit.maxksong)
    return ShowTipText(kTooManySongs, limit.maxksong);
  if (entry->type() == MEDIA_DANCE && limit.curdance >= limit.maxdance)
    return ShowTipText(kTooManyDances, limit.maxdance);
  if (MuseumMgr::Instance().GetUpMediaFileInfo(entry->md5())) return ShowTipText(kUnderWay);
  if (!MuseumMgr::Instance().UpMineFile(entry)) return;
  cell->bar->node->SetActive(true);
  cell->bar->SetValue(0);
  // UpdateBar may still be attached for another upload; detaching first keeps it from being
  // attached twice.
  DettachUpdate({this, &MuseumWindow::UpdateBar});
  AttachUpdate({this, &MuseumWindow::UpdateBar});
}

// Finds the job anew for each row by `md5`, since a row can pass to another slot; hence it also
// hides bars. It detaches itself once no row has a job or another tab is shown, which leaves the
// upload itself running.
void MuseumWindow::UpdateBar(Value seconds) {
  SCRIPTED(MuseumWindow, UpdateBar, seconds);
  bool isAnyUnderWay = false;
  if (curTabState == Mine)
    for (auto* cell : tableScrollView->GetAllElement()) {
      const auto job =
          MuseumMgr::Instance().GetUpMediaFileInfo(Held(GetMyMediaInfoBySlot(cell->slot))->md5());
      cell->bar->node->SetActive(job != nullptr);
      if (!job) continue;
      cell->bar->SetValue(job->progress());
      isAnyUnderWay = true;
    }
  if (!isAnyUnderWay) DettachUpdate({this, &MuseumWindow::UpdateBar});
}

void MuseumWindow::OnFileUpFinish(std::shared_ptr<UpMediaFileInfo> upinfo) {
  SCRIPTED(MuseumWindow, OnFileUpFinish, upinfo);
  if (!upinfo->upok) return ShowTipText(kShareFailed, upinfo->upname, upinfo->serverres);
  const auto entries = GetMyMediaInfoByMd5(upinfo->md5);
  if (entries.empty()) return;
  const auto info = MakeSharedRecord(*upinfo);
  for (auto& entry : entries) entry->media_info = info;
  const bool isSong = info->type == MEDIA_KTV;
  auto& all = isSong ? ksongAllList : danceAllList;
  auto& news = isSong ? newsKsongList : newsDanceList;
  if (all->isrecvfinish()) all->AddDataToEnd(info);
  if (news->isrecvfinish()) news->AddDataToBegin(info);
  // News page 2 needs no redraw: the two News lists that can change here are newsKsongList and
  // newsDanceList.
  if (IsShowing(isSong ? KSong : Dance, 0) || (curTabState == News && PageCtrl->cursel() != 2))
    RefreshInPlace();
  ShowSpaceLeft(kShared, GetMineUplimit());
  // Falls back to the files on this device, so the Mine tab has rows to show while the server's
  // lists are asked for again.
  ResetOwnLists();
  if (curTabState != Mine) return;
  for (auto& list : {mineAllList, mineKsongList, mineDanceList}) list->SendMsg();
  RefreshInPlace();
}

void MuseumWindow::OnCloseClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnCloseClick, cell, slot);
  OnBgClick(cell, slot);
  if (curTabState != Mine) return;
  AskToDelete(GetMyMediaInfoBySlot(slot));
}

// Marks the entries before the request, because OnFileDelFinish learns from `dellocal` whether the
// file is to go too. They are looked up on confirmation, since the lists may have been reset while
// the box was open.
void MuseumWindow::AskToDelete(Entry chosen) {
  Box::Ask(chosen->upname(), "recording_delete",
           [self = Ref(this), chosen] {
             if (!self) return;
             for (auto& entry : self->GetMyMediaInfoByMd5(chosen->md5())) entry->dellocal = true;
             MuseumMgr::Instance().DelMineFile(chosen);
           },
           {"delete"});
}

void MuseumWindow::OnDownClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnDownClick, cell, slot);
  OnBgClick(cell, slot);
  if (curTabState != Mine) return;
  const Held chosen = GetMyMediaInfoBySlot(slot);
  if (!chosen->localRecord) return AskToDelete(chosen);  // there is no other copy
  // A deletion that was confirmed but failed may have left the mark true; without this line,
  // taking the recording down would then delete the file.
  for (auto& entry : GetMyMediaInfoByMd5(chosen->md5())) entry->dellocal = false;
  MuseumMgr::Instance().DelMineFile(chosen);
}

// Removes entries, and then the file: of shared recordings only after the server has deleted them.
void MuseumWindow::OnFileDelFinish(std::shared_ptr<DelMediaFileInfo> delinfo) {
  SCRIPTED(MuseumWindow, OnFileDelFinish, delinfo);
  const auto entries = GetMyMediaInfoByMd5(delinfo->md5);
  if (entries.empty()) return;
  const bool takesFile = std::ranges::any_of(entries, &MyMedia_Info::dellocal);
  if (!delinfo->delok && !entries.front()->media_info) return;  // a repeated request; already deleted
  if (!delinfo->delok)
    return ShowTipText(takesFile ? kDeleteFailed : kTakeDownFailed, delinfo->upname, delinfo->serverres);
  const auto first = entries.front();
  const auto type = first->type();
  // Has to run before `media_info` is cleared below, as it finds the shared copies by that record.
  DelMineVedioFinish(first);
  if (takesFile) {
    auto remove = [&](Own& list) {
      list.DelDataByCondition(
          first, [](const Entry& one, const Entry& other) { return MediaCondition(one, other); });
    };
    remove(*mineAllList);
    remove(type == MEDIA_KTV ? *mineKsongList : *mineDanceList);
    if (first->localRecord) DelLocalRecord(first->localRecord->md5);
  } else {
    // OnDownClick comes here with a file on the device, so the entries stay as unshared
    // recordings.
    for (auto& entry : entries) entry->media_info = nullptr;
  }
  if (curTabState == Mine) RefreshInPlace();
  ShowSpaceLeft(takesFile ? kDeleted : kTakenDown, GetMineUplimit());
}

void MuseumWindow::DelMineVedioFinish(Entry info) {
  SCRIPTED(MuseumWindow, DelMineVedioFinish, info);
  const auto record = info->media_info;
  if (!record) return;
  const bool isSong = record->type == MEDIA_KTV;
  auto isIt = [](const Record& one, const Record& other) { return MediaCondition(one, other); };
  // Each result has its own variable so that the three removals run whatever the others return;
  // joined by || in one expression, a success would skip the rest.
  const bool wasInAll = (isSong ? ksongAllList : danceAllList)->DelDataByCondition(record, isIt);
  const bool wasInNews = (isSong ? newsKsongList : newsDanceList)->DelDataByCondition(record, isIt);
  const auto wasFound = std::erase_if(searchList, [&](auto& other) { return MediaCondition(record, other); });
  if ((wasInAll && IsShowing(isSong ? KSong : Dance, 0)) ||
      (wasInNews && curTabState == News && PageCtrl->cursel() != 2) || (wasFound && curTabState == Search))
    RefreshInPlace();
}

void MuseumWindow::DelLocalRecord(std::string md5) {
  SCRIPTED(MuseumWindow, DelLocalRecord, md5);
  const auto found =
      std::ranges::find_if(localRecords, [&](auto& record) { return SameText(record->md5, md5); });
  if (found == localRecords.end()) return;
  Files::Delete((*found)->filepath);
  // Without this, the next LoadLocalRecord(type) would list the deleted file again.
  localRecords.erase(found);
}

void MuseumWindow::OnShareClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnShareClick, cell, slot);
  OnBgClick(cell, slot);
  if (curTabState != Mine) return;
  const Held entry = GetMyMediaInfoBySlot(slot);
  // UpMp3CallBack stores both values in the entry, so a second share of it skips the conversion.
  // The recording's entry in another list has its own fields and is converted separately.
  if (!entry->mp3url.empty()) return UpMp3CallBack(entry, entry->mp3url, entry->mp3mediaurl);
  AudioShareTool::getInstance()->StartConver(entry, {this, &MuseumWindow::UpMp3CallBack});
}

void MuseumWindow::UpMp3CallBack(Entry info, std::string url, std::string media_url) {
  SCRIPTED(MuseumWindow, UpMp3CallBack, info, url, media_url);
  constexpr int kSong = 1;
  info->mp3url = url;
  info->mp3mediaurl = media_url;
  UIManager::OpenWindow("SelectSharePlatform", {url, kSong, media_url});
}
