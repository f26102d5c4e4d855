/*
 * Runs the library window: it builds the lists, wires the widgets and shows the list that the
 * current tab and page select. OnOpen turns on the remembered toggle, whose report reaches
 * OnSwitchClick; that sets the titles, asks for data and calls ReflashUI to fill the table. The
 * tab, page, scroll position and last search results are static, so they outlive the window and
 * bring the player back to the same place.
 */
#include "client/media/library/museum_window.hpp"

#include "client/core/local_texture_cache.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/left_windows.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/base/release_later.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

CLASS(MuseumWindow, ListWindow);
FIELDS(MuseumWindow, curTabState, curPage, SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle,
       SearchButton, ManaButton, ManaOKButton, BackButtonp, UpdateTipLabel, PageCtrl, curselidx, managerflag,
       ksongAllList, ksongFriendList, danceAllList, danceFriendList, newsKsongList, newsDanceList,
       newsFriendList, mineAllList, mineKsongList, mineDanceList, searchList, searchprab, localRecords,
       _updatetick, oncechecktip, curPos, tableScrollView);
METHODS(MuseumWindow, RefreshInPlace, ResetOwnLists);
MAY_BE_NONE(MuseumWindow, GetMediaInfoBySlot, 0);
MAY_BE_NONE(MuseumWindow, GetMyMediaInfoBySlot, 0);
NAMES_OF(MuseumWindow::TabState, KSong, Dance, News, Mine, Search, None);
namespace {

constexpr int kFriends = 18, kAll = 103, kKaraoke = 8050, kDance = 8095, kJustShared = 9094,
              kBestFirst = 9095;
const std::string kCenter = "Container/Center/";

struct TabTexts {
  std::vector<int> pages;  // text ids
  int tip = 0;
};
// The remembered place is static, so it is cleared when the account changes; otherwise the next
// account would open on the previous one's tab and search results.
const AccountChangeCleanup kPlace([] {
  MuseumWindow::curTabState = MuseumWindow::None;
  MuseumWindow::curPage = 0;
  MuseumWindow::curPos = std::nullopt;
  MuseumWindow::lastFound.clear();
});

// Indexed by tab number, so the rows must follow the order KSong, Dance, News, Mine, Search. A tip
// of 0 means no tip, and Search has no pages at all.
const TabTexts kTabs[] = {{{kAll, kFriends}, kBestFirst},
                          {{kAll, kFriends}, kBestFirst},
                          {{kKaraoke, kDance, kFriends}, kJustShared},
                          {{kAll, kKaraoke, kDance}},
                          {}};

}  // namespace

// Window lifetime

void MuseumWindow::OnInit() {
  SCRIPTED(MuseumWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketGetMediaInfoRes>({this, &MuseumWindow::onMediaInfoRes});
  Listen<CS_PacketSearchMediaRes>({this, &MuseumWindow::OnSearchRes});
  Listen(MH_Museum, MA_Search, {this, &MuseumWindow::onSearchReq});
  // The manager holds one handler for each event, and these are bound to this window, so OnDestroy
  // has to clear them.
  MuseumMgr::Instance().FileUpFinish = {this, &MuseumWindow::OnFileUpFinish};
  MuseumMgr::Instance().FileDelFinish = {this, &MuseumWindow::OnFileDelFinish};
}

void MuseumWindow::dataInit() {
  SCRIPTED(MuseumWindow, dataInit);
  // Shared lists get a sort order and a way to identify a record by mediaid. The own lists get
  // neither here, and ReflashUI sorts them before showing them.
  auto shared = [&](void (MuseumWindow::*ask)(int)) {
    return std::make_shared<Shared>(OnIntChange(this, ask), &MuseumWindow::SortWebDataRank,
                                    [](const Record& record) { return record->mediaid; });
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
  ReleaseLater(searchprab);
  localRecords.clear();
}

void MuseumWindow::OnOpen(Args pars) {
  SCRIPTED(MuseumWindow, OnOpen, pars);
  dataInit();
  // Has to come after dataInit, which empties searchList.
  if (curTabState == Search) searchList = lastFound;
  ListWindow::OnOpen(pars);
  AskWhileOpen::Again(Root, {this, &MuseumWindow::AskAgain});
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

  tableScrollView = std::make_shared<TableView::TableScrollView<ElementMuseumBase>>(
      GetChild(kCenter + "Board/Scroll View/Container/Element"), this);
  tableScrollView->setProgressBar(GetChildComponent<ScrollBar>(kCenter + "Board/Scroll Bar"));
  // Gives the table an id for each row. Rows of Mine have no shared record, so they all report 0.
  const auto idOf = [this](int slot) -> std::int64_t {
    const auto shared = GetMediaInfoBySlot(slot);
    return shared ? static_cast<std::int64_t>(shared->mediaid) : 0;
  };
  tableScrollView->KnowEntriesBy({this, idOf});
  PageCtrl = std::make_shared<MuseumPageCtrl>();
  PageCtrl->Init({GetChild(kCenter + "title/Toggle1"), GetChild(kCenter + "title/Toggle2"),
                  GetChild(kCenter + "title/Toggle3")});
  PageCtrl->setCallBack({this, &MuseumWindow::OnPageCallBack});

  LoadLocalRecord();
  ResetOwnLists();
  CheckDownTip();
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true});
  tableScrollView->enterbottomdownEvent = {this, &MuseumWindow::BoardEnterBottom};
  AttachUpdate({this, &MuseumWindow::updatetick});
  AskWhileOpen::Once(Root, {this, [this] { mineAllList->SendMsg(); }});

  const Ref<Toggle> toggles[] = {SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle};
  // The check keeps None, which is one past the last toggle, from being used as an index.
  if (curTabState >= 0 && curTabState < None) toggles[curTabState]->SetValue(true);
  // OnSwitchClick would ignore the restored tab if it were still the current one. None also tells
  // it that the window was just opened, so that it keeps curPage and curPos.
  curTabState = None;  // the toggles report the tab later, when they start
}

void MuseumWindow::OnClose() {
  SCRIPTED(MuseumWindow, OnClose);
  // Read while the table still exists; the tab and page need no saving here, as they are kept up
  // to date.
  curPos = tableScrollView->GetProgress();
  lastFound = searchList;
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
  ListWindow::OnClose();
}

void MuseumWindow::OnDestroy() {
  SCRIPTED(MuseumWindow, OnDestroy);
  UIWindow::OnDestroy();
  auto& manager = MuseumMgr::Instance();
  // The manager is shared and can outlive this window, so it must not keep handlers that point to
  // it.
  manager.FileUpFinish = nullptr;
  manager.FileDelFinish = nullptr;
  manager.Clear();
  LocalTextureCache::Instance().CleanAllImage();
}

void MuseumWindow::OnBackClick() {
  SCRIPTED(MuseumWindow, OnBackClick);
  // Leaving by the back button forgets the tab and page, while OnClose alone keeps them for the
  // next opening.
  curTabState = None;
  curPage = 0;
  UIManager::ReturnOpenWindow();
}

void MuseumWindow::updatetick(Value seconds) {
  SCRIPTED(MuseumWindow, updatetick, seconds);
  ++_updatetick;
}

// Tabs and pages

void MuseumWindow::OnSwitchClick() {
  SCRIPTED(MuseumWindow, OnSwitchClick);
  const Ref<Toggle> toggles[] = {SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle};
  // With no toggle on, the search ends one past the last of the five, which is 5 and equals None.
  const int chosen = static_cast<int>(
      std::ranges::find_if(toggles, [](auto& each) { return each->Value(); }) - std::begin(toggles));
  // The five toggles share this handler, so reports that don't change the tab stop here.
  if (chosen == None || chosen == curTabState) return;
  const int before = std::exchange(curTabState, chosen);
  curselidx = 0;
  ClearSearch();
  std::vector<std::string> titles;
  for (int text : kTabs[chosen].pages) titles.push_back(Helper::GetLanguage(text));
  PageCtrl->setString(titles);
  // A remembered page is kept only for the first tab after opening, and only if that tab has it:
  // page 2 is valid in Mine with three titles, but becomes 0 in KSong with two.
  if (before != None || curPage < 0 || curPage >= std::ssize(titles)) curPage = 0;
  // Must follow setString, which sets the current page to -1. It doesn't call OnPageCallBack, so
  // the refresh is done below.
  PageCtrl->setDefault(curPage);
  GetChild(kCenter + "title")->SetActive(!titles.empty());
  AskWhileOpen::Once(Root, {this, [this] { SendMessage(); }});
  managerflag = false;
  ShowButtons();
  const int tip = kTabs[chosen].tip;
  UpdateTipLabel->SetText(tip ? Helper::GetLanguage(tip) : "");
  ReflashUI();
  if (chosen != Mine) DettachUpdate({this, &MuseumWindow::UpdateBar});
  // The position is restored after ReflashUI, because the table needs its rows first. A later
  // change of tab doesn't use it.
  if (before == None && curPos) tableScrollView->SetProgress(*curPos);
  // Only a switch from another tab, with no results yet, goes on to OnSearchClick; a tab restored
  // on opening does not.
  if (chosen == Search && searchList.empty() && before != None) OnSearchClick();
}

// On Mine exactly one of the two manage buttons shows, chosen by managerflag, so the flag must be
// set before this call.
void MuseumWindow::ShowButtons() {
  const bool isOwn = curTabState == Mine;
  SearchButton->SetActive(!isOwn);
  ManaButton->SetActive(isOwn && !managerflag);
  ManaOKButton->SetActive(isOwn && managerflag);
}

void MuseumWindow::ClearSearch() {
  if (auto& found = ReleaseLater(searchprab)) found->reset();
  // Without this, AskAgain would repeat a search that the player has already left.
  awaitedWords.clear();
}

void MuseumWindow::OnPageCallBack(Value page) {
  SCRIPTED(MuseumWindow, OnPageCallBack, page);
  // The static copy is what survives closing, since PageCtrl is created anew in OnOpen.
  curPage = PageCtrl->cursel();
  ClearSearch();
  ReflashUI();
}

// Answers to requests on the old connection will not come.
void MuseumWindow::AskAgain() {
  SCRIPTED(MuseumWindow, AskAgain);
  for (auto& list : {ksongAllList, ksongFriendList, danceAllList, danceFriendList, newsKsongList,
                     newsDanceList, newsFriendList})
    list->reset();
  ReleaseLater(searchprab);
  ResetOwnLists();
  // A search still waiting for its answer is sent again with the same words. SendMessage doesn't
  // cover this, as it returns at once on the Search tab.
  if (!awaitedWords.empty()) onSearchReq({awaitedWords});
  SendMessage();
  ReflashUI();
}

// Fills the table from the list that the tab and page select. It sends no request, so it can be
// called whenever the data or the place changes.
void MuseumWindow::ReflashUI() {
  SCRIPTED(MuseumWindow, ReflashUI);
  const auto type = Num2MediaType(Style2Num());
  const auto mode = Num2MediaMode(Style2Num());
  std::size_t rows = 0;
  // Stays true for search results, which have no further pages to wait for.
  bool isWhole = true;
  if (curTabState == Search) {
    rows = searchList.size();
  } else if (auto shared = getFindTargetList(type, mode)) {
    rows = shared->data().size();
    isWhole = shared->isrecvfinish();
  } else if (auto own = getFindMineList(type, mode)) {
    // Sorted before the table reads it, because rows are later looked up by slot in this same
    // order.
    Sort(own->View(), &MuseumWindow::SortLocalDataRank);
    rows = own->data().size();
    isWhole = own->isrecvfinish();
  }
  // An empty list that is still being received shows no notice, so the player isn't told that
  // nothing exists before the answer is complete.
  ShowEmptyNotice(isWhole && !rows);
  // The window goes along as the first parameter, which ElementMuseumBase::CallWindow reads to
  // find its handlers.
  tableScrollView->setData(static_cast<int>(rows), {this});
}

void MuseumWindow::ShowEmptyNotice(bool isEmpty) {
  auto label = GetChildComponent<Label>(kCenter + "Empty");
  label->node->SetActive(isEmpty);
  label->SetText(Helper::GetLanguage(curTabState == Mine     ? "library_none_mine"
                                     : curTabState == Search ? "library_none_found"
                                                             : "library_none"));
}

void MuseumWindow::RefreshInPlace() {
  // Saved before ReflashUI sets the rows again and put back afterwards, so that a change to the
  // data doesn't move the player's view.
  const auto place = tableScrollView->GetProgress();
  ReflashUI();
  tableScrollView->SetProgress(place);
}
