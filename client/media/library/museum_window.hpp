/*
 * Shows recordings in one table whose content depends on the selected tab and page: shared ones
 * come from the server's lists, own ones from lists that pair a server record with a file on this
 * device. Answers are matched to a list by media type and mode, which convert to the same number
 * as tab and page do. Sharing or deleting an own recording changes several lists, as its entry and
 * its shared record appear in different places; the rows are redrawn if a changed list is visible.
 * The static members outlive a window object, so the next one can start from them.
 */
#pragma once
#include "client/media/library/element_museum_base.hpp"
#include "client/media/library/museum_page_ctrl.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/ui/lists/additive_media_bag.hpp"
#include "client/ui/lists/list_window.hpp"
#include "engine/base/held.hpp"

// Limits and counts of the player's shared recordings.
struct Uplimit {
  // The free places are max minus cur: with maxksong 10 and curksong 7, ShowSpaceLeft reports 3.
  // OnUpClick refuses a song once curksong reaches maxksong, and a dance likewise.
  int maxksong = 0, curksong = 0, maxdance = 0, curdance = 0;
};

// A library list that is loaded page by page.
template <class Entry>
class MediaBag : public Object, public AdditiveMediaBag<std::shared_ptr<Entry>> {
 public:
  using Base = AdditiveMediaBag<std::shared_ptr<Entry>>;
  using Entries = std::vector<std::shared_ptr<Entry>>;
  using Base::Base;
  // Returns a copy of the vector, though its pointers still lead to the shared entries. Sorting or
  // erasing in the result leaves the list as it was; own_tab.cpp uses View() for changes in place.
  Entries GetData() const { return Base::data(); }
  void NewPageReach(Entries items, int page) { Base::NewPageReach(items, page); }
  void AddNews(std::shared_ptr<Entry> item) { Base::AddDataToBegin(item); }  // just shared by a player
};

// The library: shared recordings, and the player's own. Each pair of tab and page has a list, numbered 1000 x
// tab + page.
class MuseumWindow : public ListWindow {
 public:
  // The values are the thousands in a list number, so page 1 of Dance is 1001 and page 1 of KSong
  // is 1. Reordering them would renumber the lists.
  enum TabState { KSong, Dance, News, Mine, Search, None };
  using Shared = MediaBag<Qm::MEDIA_INFO>;
  using Own = MediaBag<MyMedia_Info>;
  using Record = std::shared_ptr<Qm::MEDIA_INFO>;
  using Entry = std::shared_ptr<MyMedia_Info>;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  // Tabs, pages and their lists
  void dataInit();
  void OnSwitchClick();
  void OnPageCallBack(Value page);
  void OnBackClick();
  void AskAgain();
  void ReflashUI();
  void RefreshInPlace();  // keeps the scroll position
  void updatetick(Value seconds);
  bool SendMessage();  // asks the shown list for its next page
  void BoardEnterBottom();
  void sendksongallmsg(int page);
  void sendksongfriendmsg(int page);
  void senddanceallmsg(int page);
  void senddancefriendmsg(int page);
  void sendnewsksongmsg(int page);
  void sendnewsdancemsg(int page);
  void sendnewsfriendmsg(int page);
  void sendmineallmsg(int page);
  void sendmineksongmsg(int page);
  void sendminedancemsg(int page);
  void onMediaInfoRes(const Bytes& stream);
  static int Style2Num(int state, int colum);
  int Style2Num();
  static int getTabStyle8Num(int st);
  static int getColumStyle8Num(int st);
  static Qm::MEDIA_TYPE Num2MediaType(int num);
  static Qm::MEDIA_INFO_MODE Num2MediaMode(int num);
  // Gives an answer's list number, which OnSearchRes compares with Style2Num() to drop results for
  // a list that is no longer shown.
  static int MediaType2Num(Qm::MEDIA_TYPE mtype, Qm::MEDIA_INFO_MODE mmode);
  Held<Shared> getFindTargetList(Qm::MEDIA_TYPE mtype, Qm::MEDIA_INFO_MODE mmode);
  Held<Own> getFindMineList(Qm::MEDIA_TYPE mtype, Qm::MEDIA_INFO_MODE mmode);
  Record GetMediaInfoBySlot(int slot);
  Entry GetMyMediaInfoBySlot(int slot);
  static int SortWebDataRank(Record one, Record other);
  static int SortWebDataRankNews(Record one, Record other);

  // Rows
  void UpdateCell(ElementMuseumBase* cell, int slot);
  void setKSongCell(ElementMuseumBase* cell, int slot);
  void setDanceCell(ElementMuseumBase* cell, int slot);
  void setNewsCell(ElementMuseumBase* cell, int slot);
  void setMineCell(ElementMuseumBase* cell, int slot);
  void setSearchCell(ElementMuseumBase* cell, int slot);
  void OnBgClick(ElementMuseumBase* cell, int slot);
  void OnPlayClick(ElementMuseumBase* cell, int slot);
  void OnPauseClick(ElementMuseumBase* cell, int slot);
  void OnAddFriendClick(Value usersn);
  void OnGoLookClick(Value usersn);
  void OnSharekClick(Value usersn);
  std::string LabelLenLimit(Label* label, std::string text, int width);

  // Search
  void OnSearchClick();
  void onSearchReq(Args pars);
  void OnSearchRes(const Bytes& stream);

  // Own recordings: own_tab.cpp
  void LoadLocalRecord();
  void LoadLocalRecord(Qm::MEDIA_TYPE type);
  void ResetOwnLists();  // drops the server's data, not the files on this device
  void ClearUseLessMineData(Qm::MEDIA_TYPE type);
  std::vector<Entry> ConverToMyMedia(std::vector<Record> list);
  static int SortLocalDataRank(Entry one, Entry other);
  std::vector<Entry> GetMyMediaInfoByMd5(std::string md5);
  Uplimit GetMineUplimit();
  void CheckDownTip();
  void OnManaClick();
  void OnManaOKClick();
  void OnUpClick(ElementMuseumBase* cell, int slot);
  void OnDownClick(ElementMuseumBase* cell, int slot);
  void OnCloseClick(ElementMuseumBase* cell, int slot);
  void AskToDelete(Entry chosen);
  void OnShareClick(ElementMuseumBase* cell, int slot);
  void UpMp3CallBack(Entry info, std::string url, std::string media_url);
  void UpdateBar(Value seconds);
  void OnFileUpFinish(std::shared_ptr<UpMediaFileInfo> upinfo);
  void OnFileDelFinish(std::shared_ptr<DelMediaFileInfo> delinfo);
  void DelMineVedioFinish(Entry info);
  void DelLocalRecord(std::string md5);
  static bool MediaCondition(Record one, Record other);
  static bool MediaCondition(Entry one, Entry other);

  // Survive closing, to reopen the window in the same state.
  static inline int curTabState = None, curPage = 0;
  static inline std::optional<TableView::Progress> curPos;
  static inline std::vector<Record> lastFound;  // last results of the search tab

  Ref<Toggle> SongToggle, DanceToggle, NewsToggle, VideoToggle, SearchToggle;
  Ref<Node> SearchButton, ManaButton, ManaOKButton, BackButtonp;
  Ref<Label> UpdateTipLabel;
  Held<MuseumPageCtrl> PageCtrl;
  Held<TableView::TableScrollView<ElementMuseumBase>> tableScrollView;
  int curselidx = 0;
  bool managerflag = false;
  Held<Shared> ksongAllList, ksongFriendList, danceAllList, danceFriendList, newsKsongList, newsDanceList,
      newsFriendList;
  // One recording can have two separate entries, in mineAllList and in the list of its type. A
  // change has to be made to both, which is what GetMyMediaInfoByMd5 is for.
  Held<Own> mineAllList, mineKsongList, mineDanceList;
  std::vector<Record> searchList;
  Held<Shared> searchprab;  // list that shows search results instead of its pages
  // A snapshot taken by LoadLocalRecord(). The overload with a type reads it without looking at
  // the files again, so DelLocalRecord has to keep it in step.
  std::vector<std::shared_ptr<LocalRecord>> localRecords;
  int _updatetick = 0;
  bool oncechecktip = false;

 private:
  void RequestPage(int page, Qm::MEDIA_TYPE type, Qm::MEDIA_INFO_MODE mode);
  void ClearSearch();
  // PageCtrl is read only if the tab matches.
  bool IsShowing(int tab, int page) { return curTabState == tab && PageCtrl->cursel() == page; }
  Held<Own> OwnList(Qm::MEDIA_TYPE type);
  void ShowButtons();
  void ShowEmptyNotice(bool isEmpty);

  // Set when a search is sent and emptied by whatever answer comes, a failed one included.
  std::string awaitedWords;  // text of the pending search
};
