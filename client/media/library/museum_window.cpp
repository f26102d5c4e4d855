#include "client/media/library/museum_window.hpp"

#include "client/core/local_texture_cache.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

CLASS(MuseumWindow, UIWindow);
FIELDS(MuseumWindow, curTabState, curPage, SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle,
       SearchButton, ManaButton, ManaOKButton, BackButtonp, UpdateTipLabel, PageCtrl, curselidx, managerflag,
       ksongAllList, ksongFriendList, danceAllList, danceFriendList, newsKsongList, newsDanceList,
       newsFriendList, mineAllList, mineKsongList, mineDanceList, searchList, searchprab, localRecords,
       _updatetick, oncechecktip);
METHODS(MuseumWindow, RefreshInPlace, ForgetOwn);
RECORD(MuseumWindow::Shared);
KNOWN_AS(MuseumWindow::Shared, "SharedMediaBag");
METHODS(MuseumWindow::Shared, GetData, NewPageReach);
RECORD(MuseumWindow::Own);
KNOWN_AS(MuseumWindow::Own, "OwnMediaBag");
METHODS(MuseumWindow::Own, GetData, NewPageReach);

namespace {

constexpr int kNumbersOfATab = 1000;
constexpr int kNothingFound = 4085, kFollow = 4118, kProfile = 4120, kShare = 324;
const std::string kCenter = "Container/Center/";

struct TabLook {
  std::vector<int> pages;  // texts
  int tip = 0;
};
const TabLook kTabs[] = {
    {{103, 18}, 9095}, {{103, 18}, 9095}, {{8050, 8095, 18}, 9094}, {{103, 8050, 8095}}, {}};

int Compared(const std::string& one, const std::string& other) { return one.compare(other); }

}  // namespace

// The window's life

void MuseumWindow::OnInit() {
  SCRIPTED(MuseumWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketGetMediaInfoRes>({this, &MuseumWindow::onMediaInfoRes});
  Listen<CS_PacketSearchMediaRes>({this, &MuseumWindow::OnSearchRes});
  Listen(MH_Museum, MA_Search, {this, &MuseumWindow::onSearchReq});
  Listen(MH_Reconnect, MA_Refresh, {this, &MuseumWindow::OnReconnect});
  MuseumMgr::Instance().FileUpFinish = {this, &MuseumWindow::OnFileUpFinish};
  MuseumMgr::Instance().FileDelFinish = {this, &MuseumWindow::OnFileDelFinish};
}

void MuseumWindow::dataInit() {
  SCRIPTED(MuseumWindow, dataInit);
  auto shared = [&](void (MuseumWindow::*ask)(int)) {
    return std::make_shared<Shared>(OnIntChange(this, ask), &MuseumWindow::SortWebDataRank);
  };
  auto own = [&](void (MuseumWindow::*ask)(int)) { return std::make_shared<Own>(OnIntChange(this, ask)); };
  ksongAllList = shared(&MuseumWindow::sendksongallmsg);
  ksongFriendList = shared(&MuseumWindow::sendksongfriendmsg);
  danceAllList = shared(&MuseumWindow::senddanceallmsg);
  danceFriendList = shared(&MuseumWindow::senddancefriendmsg);
  newsKsongList = shared(&MuseumWindow::sendnewsksongmsg);
  newsDanceList = shared(&MuseumWindow::sendnewsdancemsg);
  newsFriendList = shared(&MuseumWindow::sendnewsfriendmsg);
  mineAllList = own(&MuseumWindow::sendmineallmsg);
  mineKsongList = own(&MuseumWindow::sendmineksongmsg);
  mineDanceList = own(&MuseumWindow::sendminedancemsg);
  searchList.clear();
  searchprab = nullptr;
  localRecords.clear();
}

void MuseumWindow::OnOpen(Args pars) {
  SCRIPTED(MuseumWindow, OnOpen, pars);
  dataInit();
  updateHelp = std::make_shared<ChatInfo::UpdateHelp>();
  UIWindow::OnOpen(pars);
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});

  const std::pair<const char*, Ref<Toggle>*> tabs[] = {{"ToggleKtv", &SongToggle},
                                                       {"ToggleDance", &DanceToggle},
                                                       {"ToggleNear", &NewsToggle},
                                                       {"ToggleMine", &VideoToggle},
                                                       {"ToggleSearch", &SearchToggle}};
  for (auto& [name, toggle] : tabs) {
    *toggle = GetChildComponent<Toggle>(kCenter + "tab/" + name);
    (*toggle)->SetChange({this, &MuseumWindow::OnSwitchClick});
  }
  auto button = [&](const std::string& path, void (MuseumWindow::*handler)()) {
    OnTap(path, Callback<void()>(this, handler));
    return GetChild(path);
  };
  SearchButton = button(kCenter + "ButtonSearch", &MuseumWindow::OnSearchClick);
  ManaButton = button(kCenter + "ButtonMana", &MuseumWindow::OnManaClick);
  ManaOKButton = button(kCenter + "ButtonManaOK", &MuseumWindow::OnManaOKClick);
  BackButtonp = button("Container/TopLeft/TitleArea/ButtonClose", &MuseumWindow::OnBackClick);
  UpdateTipLabel = GetChildComponent<Label>(kCenter + "LabelTip");

  const std::string view = kCenter + "Board/Scroll View";
  tableScrollView = std::make_shared<TableView::TableScrollView<ElementMuseumBase>>(
      GetChildComponent<ScrollView>(view), GetChildComponent<Widget>(view + "/Container"),
      GetChildComponent<Widget>(view + "/Container/Element"), this);
  tableScrollView->setProgressBar(GetChildComponent<ScrollBar>(kCenter + "Board/Scroll Bar"));
  PageCtrl = std::make_shared<MuseumPageCtrl>();
  PageCtrl->Init({GetChild(kCenter + "title/Toggle1"), GetChild(kCenter + "title/Toggle2"),
                  GetChild(kCenter + "title/Toggle3")});
  PageCtrl->setCallBack({this, &MuseumWindow::OnPageCallBack});

  LoadLocalRecord();
  ForgetOwn();
  CheckDownTip();
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
  tableScrollView->enterbottomdownEvent = {this, &MuseumWindow::BoardEnterBottom};
  AttachUpdate({this, &MuseumWindow::updatetick});
  mineAllList->SendMsg();

  const Ref<Toggle> toggles[] = {SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle};
  if (curTabState != None) toggles[curTabState]->SetValue(true);
  curTabState = None;  // the toggles tell of the tab when they start, after this
}

void MuseumWindow::OnClose() {
  SCRIPTED(MuseumWindow, OnClose);
  curPos = tableScrollView->GetProgress();
  updateHelp->Destroy();
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
  UIWindow::OnClose();
}

void MuseumWindow::OnDestroy() {
  SCRIPTED(MuseumWindow, OnDestroy);
  UIWindow::OnDestroy();
  auto& manager = MuseumMgr::Instance();
  manager.FileUpFinish = nullptr;
  manager.FileDelFinish = nullptr;
  manager.Clear();
  LocalTextureCache::Instance().CleanAllImage();
}

void MuseumWindow::OnBackClick() {
  SCRIPTED(MuseumWindow, OnBackClick);
  curTabState = None;
  curPage = 0;
  UIManager::ReturnOpenWindow();
}

bool MuseumWindow::OnUpdate(float time) {
  SCRIPTED(MuseumWindow, OnUpdate, time);
  return updateHelp->OnUpdate(time);
}

void MuseumWindow::AttachUpdate(MethodCallback2 callback) {
  SCRIPTED(MuseumWindow, AttachUpdate, callback);
  updateHelp->AttachUpdate(callback);
  StartUpdate();
}

void MuseumWindow::DettachUpdate(MethodCallback2 callback) {
  SCRIPTED(MuseumWindow, DettachUpdate, callback);
  updateHelp->DettachUpdate(callback);
}

void MuseumWindow::updatetick(Value seconds) {
  SCRIPTED(MuseumWindow, updatetick, seconds);
  ++_updatetick;
}

// Tabs and pages

void MuseumWindow::OnSwitchClick() {
  SCRIPTED(MuseumWindow, OnSwitchClick);
  const Ref<Toggle> toggles[] = {SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle};
  const int chosen = static_cast<int>(
      std::ranges::find_if(toggles, [](auto& each) { return each->Value(); }) - std::begin(toggles));
  if (chosen == None || chosen == curTabState) return;
  const int before = std::exchange(curTabState, chosen);
  curselidx = 0;
  ForgetFound();
  std::vector<std::string> titles;
  for (int text : kTabs[chosen].pages) titles.push_back(Helper::GetLanguage(text));
  PageCtrl->setString(titles);
  PageCtrl->setDefault(before == None && curPage < std::ssize(titles) ? curPage : 0);
  GetChild(kCenter + "title")->SetActive(!titles.empty());
  SendMessage();
  managerflag = false;
  ShowButtons();
  const int tip = kTabs[chosen].tip;
  UpdateTipLabel->SetText(tip ? Helper::GetLanguage(tip) : "");
  ReflashUI();
  if (chosen != Mine) DettachUpdate({this, &MuseumWindow::UpdateBar});
  if (before == None && curPos) tableScrollView->SetProgress(*curPos);
  if (chosen == Search && searchList.empty() && before != None) OnSearchClick();
}

void MuseumWindow::ShowButtons() {
  const bool isOwn = curTabState == Mine;
  SearchButton->SetActive(!isOwn);
  ManaButton->SetActive(isOwn && !managerflag);
  ManaOKButton->SetActive(isOwn && managerflag);
}

void MuseumWindow::ForgetFound() {
  if (auto found = std::exchange(searchprab, nullptr)) found->reset();
}

void MuseumWindow::OnPageCallBack(Value page) {
  SCRIPTED(MuseumWindow, OnPageCallBack, page);
  curPage = PageCtrl->cursel();
  ForgetFound();
  ReflashUI();
}

// The answers to what was asked on the old line will not come.
void MuseumWindow::OnReconnect(Args pars) {
  SCRIPTED(MuseumWindow, OnReconnect, pars);
  if (!pars.Get<bool>(1) || !IsOpen()) return;
  for (auto& list : {ksongAllList, ksongFriendList, danceAllList, danceFriendList, newsKsongList,
                     newsDanceList, newsFriendList})
    list->reset();
  searchprab = nullptr;
  ForgetOwn();
  SendMessage();
  ReflashUI();
}

void MuseumWindow::ReflashUI() {
  SCRIPTED(MuseumWindow, ReflashUI);
  const auto type = Num2MediaType(Style2Num());
  const auto mode = Num2MediaMode(Style2Num());
  std::size_t rows = 0;
  bool isWhole = true;
  if (curTabState == Search) {
    rows = searchList.size();
  } else if (auto shared = getFindTargetList(type, mode)) {
    rows = shared->data().size();
    isWhole = shared->isrecvfinish();
  } else if (auto own = getFindMineList(type, mode)) {
    Sort(own->View(), &MuseumWindow::SortLocalDataRank);
    rows = own->data().size();
    isWhole = own->isrecvfinish();
  }
  ShowEmpty(isWhole && !rows);
  tableScrollView->setData(static_cast<int>(rows), {this});
}

void MuseumWindow::ShowEmpty(bool isEmpty) {
  auto label = GetChildComponent<Label>(kCenter + "Empty");
  label->node->SetActive(isEmpty);
  label->SetText(Helper::GetLanguage(curTabState == Mine     ? "library_none_mine"
                                     : curTabState == Search ? "library_none_found"
                                                             : "library_none"));
}

void MuseumWindow::RefreshInPlace() {
  const auto place = tableScrollView->GetProgress();
  ReflashUI();
  tableScrollView->SetProgress(place);
}

int MuseumWindow::Style2Num(int state, int colum) {
  SCRIPTED_STATIC(MuseumWindow, Style2Num, state, colum);
  return state * kNumbersOfATab + colum;
}

int MuseumWindow::Style2Num() {
  SCRIPTED(MuseumWindow, Style2Num);
  return Style2Num(curTabState, PageCtrl->cursel());
}

int MuseumWindow::getTabStyle8Num(int st) {
  SCRIPTED_STATIC(MuseumWindow, getTabStyle8Num, st);
  constexpr int kWithoutAPage = 100;  // a page may be -1
  return (st + kWithoutAPage) / kNumbersOfATab;
}

int MuseumWindow::getColumStyle8Num(int st) {
  SCRIPTED_STATIC(MuseumWindow, getColumStyle8Num, st);
  return st - getTabStyle8Num(st) * kNumbersOfATab;
}

MEDIA_TYPE MuseumWindow::Num2MediaType(int num) {
  SCRIPTED_STATIC(MuseumWindow, Num2MediaType, num);
  const int tab = getTabStyle8Num(num), page = getColumStyle8Num(num);
  if (tab == KSong) return MEDIA_KTV;
  if (tab == News) return page == 0 ? MEDIA_KTV : page == 2 ? MEDIA_VIDEO : MEDIA_DANCE;
  if (tab == Mine) return page == 0 ? MEDIA_VIDEO : page == 1 ? MEDIA_KTV : MEDIA_DANCE;
  return MEDIA_DANCE;
}

MEDIA_INFO_MODE MuseumWindow::Num2MediaMode(int num) {
  SCRIPTED_STATIC(MuseumWindow, Num2MediaMode, num);
  const int tab = getTabStyle8Num(num), page = getColumStyle8Num(num);
  if (tab == KSong || tab == Dance) return page == 0 ? MEDIA_ALL : page == 1 ? MEDIA_FRIEND : MEDIA_ME;
  if (tab == News && page >= 0 && page <= 2) return page == 2 ? MEDIA_LASTFRIEND : MEDIA_LASTEST;
  return MEDIA_ME;
}

int MuseumWindow::MediaType2Num(MEDIA_TYPE mtype, MEDIA_INFO_MODE mmode) {
  SCRIPTED_STATIC(MuseumWindow, MediaType2Num, mtype, mmode);
  if (mtype == MEDIA_VIDEO)
    return mmode == MEDIA_ME ? Style2Num(Mine, 0) : mmode == MEDIA_LASTFRIEND ? Style2Num(News, 2) : 0;
  if (mtype != MEDIA_KTV && mtype != MEDIA_DANCE) return 0;
  const int kind = mtype == MEDIA_DANCE;
  switch (mmode) {
    case MEDIA_ME:
      return Style2Num(Mine, 1 + kind);
    case MEDIA_FRIEND:
      return Style2Num(kind, 1);
    case MEDIA_LASTEST:
      return Style2Num(News, kind);
    case MEDIA_ALL:
      return Style2Num(kind, 0);
    default:
      return 0;
  }
}

std::shared_ptr<MuseumWindow::Shared> MuseumWindow::getFindTargetList(MEDIA_TYPE mtype,
                                                                      MEDIA_INFO_MODE mmode) {
  SCRIPTED(MuseumWindow, getFindTargetList, mtype, mmode);
  const std::map<int, std::shared_ptr<Shared>> lists{
      {Style2Num(KSong, 0), ksongAllList}, {Style2Num(KSong, 1), ksongFriendList},
      {Style2Num(Dance, 0), danceAllList}, {Style2Num(Dance, 1), danceFriendList},
      {Style2Num(News, 0), newsKsongList}, {Style2Num(News, 1), newsDanceList},
      {Style2Num(News, 2), newsFriendList}};
  const auto found = lists.find(MediaType2Num(mtype, mmode));
  return found == lists.end() ? nullptr : found->second;
}

std::shared_ptr<MuseumWindow::Own> MuseumWindow::getFindMineList(MEDIA_TYPE mtype, MEDIA_INFO_MODE mmode) {
  SCRIPTED(MuseumWindow, getFindMineList, mtype, mmode);
  const int number = MediaType2Num(mtype, mmode);
  if (getTabStyle8Num(number) != Mine) return nullptr;
  const std::shared_ptr<Own> lists[] = {mineAllList, mineKsongList, mineDanceList};
  return lists[getColumStyle8Num(number)];
}

MuseumWindow::Record MuseumWindow::GetMediaInfoBySlot(int slot) {
  SCRIPTED(MuseumWindow, GetMediaInfoBySlot, slot);
  if (curTabState == Search) return searchList.at(slot);
  auto list = getFindTargetList(Num2MediaType(Style2Num()), Num2MediaMode(Style2Num()));
  return list ? list->data().at(slot) : nullptr;
}

MuseumWindow::Entry MuseumWindow::GetMyMediaInfoBySlot(int slot) {
  SCRIPTED(MuseumWindow, GetMyMediaInfoBySlot, slot);
  if (curTabState == Search) return nullptr;
  auto list = getFindMineList(Num2MediaType(Style2Num()), Num2MediaMode(Style2Num()));
  return list ? list->data().at(slot) : nullptr;
}

int MuseumWindow::SortWebDataRank(Record one, Record other) {
  SCRIPTED_STATIC(MuseumWindow, SortWebDataRank, one, other);
  if (one->goals != other->goals) return one->goals > other->goals ? -1 : 1;
  return -SortWebDataRankNews(one, other);
}

int MuseumWindow::SortWebDataRankNews(Record one, Record other) {
  SCRIPTED_STATIC(MuseumWindow, SortWebDataRankNews, one, other);
  return Compared(other->date, one->date);
}

// Requests

void MuseumWindow::Ask(int page, MEDIA_TYPE type, MEDIA_INFO_MODE mode) {
  Client::Send<CS_PacketGetMediaInfoReq>([&](auto& request) {
    request.usersn = RoleManager::Instance().UID();
    request.type = type;
    request.mode = mode;
    request.pageNo = page;
  });
}

void MuseumWindow::sendksongallmsg(int page) {
  SCRIPTED(MuseumWindow, sendksongallmsg, page);
  Ask(page, MEDIA_KTV, MEDIA_ALL);
}
void MuseumWindow::sendksongfriendmsg(int page) {
  SCRIPTED(MuseumWindow, sendksongfriendmsg, page);
  Ask(page, MEDIA_KTV, MEDIA_FRIEND);
}
void MuseumWindow::senddanceallmsg(int page) {
  SCRIPTED(MuseumWindow, senddanceallmsg, page);
  Ask(page, MEDIA_DANCE, MEDIA_ALL);
}
void MuseumWindow::senddancefriendmsg(int page) {
  SCRIPTED(MuseumWindow, senddancefriendmsg, page);
  Ask(page, MEDIA_DANCE, MEDIA_FRIEND);
}
void MuseumWindow::sendnewsksongmsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsksongmsg, page);
  Ask(page, MEDIA_KTV, MEDIA_LASTEST);
}
void MuseumWindow::sendnewsdancemsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsdancemsg, page);
  Ask(page, MEDIA_DANCE, MEDIA_LASTEST);
}
void MuseumWindow::sendnewsfriendmsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsfriendmsg, page);
  Ask(page, MEDIA_VIDEO, MEDIA_LASTFRIEND);
}
void MuseumWindow::sendmineallmsg(int page) {
  SCRIPTED(MuseumWindow, sendmineallmsg, page);
  Ask(page, MEDIA_VIDEO, MEDIA_ME);
}
void MuseumWindow::sendmineksongmsg(int page) {
  SCRIPTED(MuseumWindow, sendmineksongmsg, page);
  Ask(page, MEDIA_KTV, MEDIA_ME);
}
void MuseumWindow::sendminedancemsg(int page) {
  SCRIPTED(MuseumWindow, sendminedancemsg, page);
  Ask(page, MEDIA_DANCE, MEDIA_ME);
}

bool MuseumWindow::SendMessage() {
  SCRIPTED(MuseumWindow, SendMessage);
  if (curTabState == Search) return false;
  const auto type = Num2MediaType(Style2Num());
  const auto mode = Num2MediaMode(Style2Num());
  if (auto shared = getFindTargetList(type, mode)) return shared->SendMsg();
  auto own = getFindMineList(type, mode);
  return own && own->SendMsg();
}

void MuseumWindow::BoardEnterBottom() {
  SCRIPTED(MuseumWindow, BoardEnterBottom);
  SendMessage();
}

void MuseumWindow::onMediaInfoRes(const Bytes& stream) { SCRIPTED(MuseumWindow, onMediaInfoRes, stream); }

// Rows

void MuseumWindow::UpdateCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, UpdateCell, cell, slot);
}
void MuseumWindow::setKSongCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setKSongCell, cell, slot);
}
void MuseumWindow::setDanceCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setDanceCell, cell, slot);
}
void MuseumWindow::setNewsCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setNewsCell, cell, slot);
}
void MuseumWindow::setMineCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setMineCell, cell, slot);
}
void MuseumWindow::setSearchCell(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, setSearchCell, cell, slot);
}

void MuseumWindow::OnBgClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnBgClick, cell, slot);
  curselidx = slot;
  if (curTabState == Mine) return;
  const auto info = GetMediaInfoBySlot(slot);
  Vector2 finger;
  if (!info || info->usersn == RoleManager::Instance().UID() ||
      !Helper::TryGetClickButtonPosition(cell->root.get(), finger))
    return;
  const int usersn = info->usersn;
  std::vector<MenuButton> menu;
  auto add = [&](int text, void (MuseumWindow::*action)(Value)) {
    menu.push_back({Helper::GetLanguage(text), MethodCallback2([=, self = Ref<MuseumWindow>(this)](Value) {
                      if (self) (self.get()->*action)(usersn);
                    })});
  };
  auto& people = SocialSystemMgr::Ins();
  if (!people.IsFriend(usersn) && !people.IsBlack(usersn)) add(kFollow, &MuseumWindow::OnAddFriendClick);
  add(kProfile, &MuseumWindow::OnGoLookClick);
  GlobalSwitchManager::Instance().ExecuteAction(
      "taiguo,english", 0, [&] { add(kShare, &MuseumWindow::OnSharekClick); }, true);
  UIManager::OpenWindow("PopupMenuWindow", {finger, menu});
}

void MuseumWindow::OnAddFriendClick(Value usersn) {
  SCRIPTED(MuseumWindow, OnAddFriendClick, usersn);
  SocialSystemMgr::Ins().AddFriend(usersn.To<int>());
}

void MuseumWindow::OnGoLookClick(Value usersn) {
  SCRIPTED(MuseumWindow, OnGoLookClick, usersn);
  SocialSystemMgr::Ins().GoLookPlayer(usersn.To<int>());
}

void MuseumWindow::OnSharekClick(Value usersn) { SCRIPTED(MuseumWindow, OnSharekClick, usersn); }

void MuseumWindow::OnPlayClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnPlayClick, cell, slot);
  OnBgClick(cell, slot);
  if (auto own = GetMyMediaInfoBySlot(slot)) return MuseumMgr::Instance().PlayRecord(own);
  if (auto shared = GetMediaInfoBySlot(slot)) MuseumMgr::Instance().PlayRecord(shared);
}

void MuseumWindow::OnPauseClick(ElementMuseumBase* cell, int slot) {
  SCRIPTED(MuseumWindow, OnPauseClick, cell, slot);
  OnBgClick(cell, slot);
}

// One character less than would fit, for the dots.
std::string MuseumWindow::LabelLenLimit(Label* label, std::string text, int width) {
  SCRIPTED(MuseumWindow, LabelLenLimit, label, text, width);
  label->SetText(text);
  if (width >= label->Width()) return text;
  while (!text.empty()) {
    const int before = label->Width();
    text = Cut(text, 0, Units(text) - 1);
    if (width >= before) break;
    label->SetText(text);
  }
  return text + "...";
}

// Search

void MuseumWindow::OnSearchClick() {
  SCRIPTED(MuseumWindow, OnSearchClick);
  UIManager::OpenWindow("MuseumSearch");
}

// Within the list that is shown; the search tab looks through all.
void MuseumWindow::onSearchReq(Args pars) {
  SCRIPTED(MuseumWindow, onSearchReq, pars);
  Client::Send<CS_PacketSearchMediaReq>([&](auto& request) {
    request.content = pars.Get<std::string>(0);
    request.mode = curTabState == Search ? MEDIA_ALL : Num2MediaMode(Style2Num());
    request.type = curTabState == Search ? MEDIA_VIDEO : Num2MediaType(Style2Num());
  });
}

void MuseumWindow::OnSearchRes(const Bytes& stream) {
  SCRIPTED(MuseumWindow, OnSearchRes, stream);
  const auto answer = Message::Read<CS_PacketSearchMediaRes>(stream);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  if (answer->info.empty()) return TopUI::Instance().ShowTip(kNothingFound);
  const bool isOfAll = answer->type == MEDIA_VIDEO && answer->mode == MEDIA_ALL;
  if (isOfAll != (curTabState == Search)) return;
  if (isOfAll) {
    searchList = answer->info;
    return ReflashUI();
  }
  if (MediaType2Num(answer->type, answer->mode) != Style2Num()) return;
  auto list = getFindTargetList(answer->type, answer->mode);
  if (!list) return;
  searchprab = list;
  list->SetData(answer->info);
  ReflashUI();
}
