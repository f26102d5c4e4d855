// The library's lists: their mapping to tabs and pages, their requests and sort order.
#include "client/media/library/museum_window.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/media.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

RECORD(MuseumWindow::Shared);
KNOWN_AS(MuseumWindow::Shared, "SharedMediaBag");
METHODS(MuseumWindow::Shared, GetData, NewPageReach, AddNews);
RECORD(MuseumWindow::Own);
KNOWN_AS(MuseumWindow::Own, "OwnMediaBag");
METHODS(MuseumWindow::Own, GetData, NewPageReach);

namespace {
constexpr int kNumbersOfATab = 1000;
}

// Packs a tab and a page into one number, which serves as the key of a list: tab 2 with page 1
// gives 2 * 1000 + 1 = 2001.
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
  // The offset keeps a page of -1 in its own tab: tab 2 gives 1999, and (1999 + 100) / 1000 is 2,
  // where 1999 / 1000 would be 1. In return, pages must stay below 900.
  constexpr int kWithoutAPage = 100;  // a page may be -1
  return (st + kWithoutAPage) / kNumbersOfATab;
}

int MuseumWindow::getColumStyle8Num(int st) {
  SCRIPTED_STATIC(MuseumWindow, getColumStyle8Num, st);
  // Subtracting the tab found above restores a negative page too: 1999 - 2 * 1000 = -1.
  return st - getTabStyle8Num(st) * kNumbersOfATab;
}

// With Num2MediaMode, turns a list number into the pair that the server is asked for. MEDIA_VIDEO
// stands for the lists that are not limited to songs or dances: page 2 of News and page 0 of Mine.
MEDIA_TYPE MuseumWindow::Num2MediaType(int num) {
  SCRIPTED_STATIC(MuseumWindow, Num2MediaType, num);
  const int tab = getTabStyle8Num(num), page = getColumStyle8Num(num);
  if (tab == KSong) return MEDIA_KTV;
  if (tab == News) return page == 0 ? MEDIA_KTV : page == 2 ? MEDIA_VIDEO : MEDIA_DANCE;
  if (tab == Mine) return page == 0 ? MEDIA_VIDEO : page == 1 ? MEDIA_KTV : MEDIA_DANCE;
  return MEDIA_DANCE;
}

// Together with the type this leads back to the same list: 2002 is page 2 of News, so MEDIA_VIDEO
// with MEDIA_LASTFRIEND, which MediaType2Num turns into 2002 again. A change to one mapping needs
// the same change in the others.
MEDIA_INFO_MODE MuseumWindow::Num2MediaMode(int num) {
  SCRIPTED_STATIC(MuseumWindow, Num2MediaMode, num);
  const int tab = getTabStyle8Num(num), page = getColumStyle8Num(num);
  if (tab == KSong || tab == Dance) return page == 0 ? MEDIA_ALL : page == 1 ? MEDIA_FRIEND : MEDIA_ME;
  if (tab == News && page >= 0 && page <= 2) return page == 2 ? MEDIA_LASTFRIEND : MEDIA_LASTEST;
  return MEDIA_ME;
}

// The reverse of Num2MediaType and Num2MediaMode. A pair without a list gives 0, which is also the
// number of page 0 of KSong, so a caller can't tell the two apart.
int MuseumWindow::MediaType2Num(MEDIA_TYPE mtype, MEDIA_INFO_MODE mmode) {
  SCRIPTED_STATIC(MuseumWindow, MediaType2Num, mtype, mmode);
  if (mtype == MEDIA_VIDEO)
    return mmode == MEDIA_ME ? Style2Num(Mine, 0) : mmode == MEDIA_LASTFRIEND ? Style2Num(News, 2) : 0;
  if (mtype != MEDIA_KTV && mtype != MEDIA_DANCE) return 0;
  // 0 for songs and 1 for dances. It serves both as a tab number and as a page: MEDIA_FRIEND for
  // dances is tab 1, page 1, so 1001, while MEDIA_LASTEST for dances is News, page 1, so 2001.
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

// Finds the list of other players' recordings for a pair, or null when the pair belongs to Mine.
// SendMessage and ReflashUI rely on that null to go on to getFindMineList.
Held<MuseumWindow::Shared> MuseumWindow::getFindTargetList(MEDIA_TYPE mtype, MEDIA_INFO_MODE mmode) {
  SCRIPTED(MuseumWindow, getFindTargetList, mtype, mmode);
  const std::map<int, std::shared_ptr<Shared>> lists{
      {Style2Num(KSong, 0), ksongAllList}, {Style2Num(KSong, 1), ksongFriendList},
      {Style2Num(Dance, 0), danceAllList}, {Style2Num(Dance, 1), danceFriendList},
      {Style2Num(News, 0), newsKsongList}, {Style2Num(News, 1), newsDanceList},
      {Style2Num(News, 2), newsFriendList}};
  const auto found = lists.find(MediaType2Num(mtype, mmode));
  return found == lists.end() ? nullptr : found->second;
}

Held<MuseumWindow::Own> MuseumWindow::getFindMineList(MEDIA_TYPE mtype, MEDIA_INFO_MODE mmode) {
  SCRIPTED(MuseumWindow, getFindMineList, mtype, mmode);
  const int number = MediaType2Num(mtype, mmode);
  if (getTabStyle8Num(number) != Mine) return nullptr;
  // The order is that of the pages in Mine: everything, songs, dances.
  const std::array lists{mineAllList, mineKsongList, mineDanceList};
  return lists.at(static_cast<std::size_t>(getColumStyle8Num(number)));
}

// Gives the record behind a row of the current tab and page. On Mine it is null, since those rows
// hold an Entry and are read with GetMyMediaInfoBySlot. The slot must be below the number of rows.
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

// Puts more goals first. With equal goals the earlier date wins, hence the minus before the date
// comparison.
int MuseumWindow::SortWebDataRank(Record one, Record other) {
  SCRIPTED_STATIC(MuseumWindow, SortWebDataRank, one, other);
  if (one->goals != other->goals) return one->goals > other->goals ? -1 : 1;
  return -SortWebDataRankNews(one, other);
}

int MuseumWindow::SortWebDataRankNews(Record one, Record other) {
  SCRIPTED_STATIC(MuseumWindow, SortWebDataRankNews, one, other);
  // The operands are swapped so that the later date comes first.
  return other->date.compare(one->date);
}

// Requests

void MuseumWindow::RequestPage(int page, MEDIA_TYPE type, MEDIA_INFO_MODE mode) {
  Client::Send<CS_PacketGetMediaInfoReq>([&](auto& request) {
    request.usersn = RoleManager::Instance().UID();
    request.type = type;
    request.mode = mode;
    request.pageNo = page;
  });
}

// This and the requests below are the callbacks that dataInit gives to the lists: a list supplies
// the page number, and the method adds the type and mode. The pair has to be the one that
// MediaType2Num maps to that list.
void MuseumWindow::sendksongallmsg(int page) {
  SCRIPTED(MuseumWindow, sendksongallmsg, page);
  RequestPage(page, MEDIA_KTV, MEDIA_ALL);
}
void MuseumWindow::sendksongfriendmsg(int page) {
  SCRIPTED(MuseumWindow, sendksongfriendmsg, page);
  RequestPage(page, MEDIA_KTV, MEDIA_FRIEND);
}
void MuseumWindow::senddanceallmsg(int page) {
  SCRIPTED(MuseumWindow, senddanceallmsg, page);
  RequestPage(page, MEDIA_DANCE, MEDIA_ALL);
}
void MuseumWindow::senddancefriendmsg(int page) {
  SCRIPTED(MuseumWindow, senddancefriendmsg, page);
  RequestPage(page, MEDIA_DANCE, MEDIA_FRIEND);
}
void MuseumWindow::sendnewsksongmsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsksongmsg, page);
  RequestPage(page, MEDIA_KTV, MEDIA_LASTEST);
}
void MuseumWindow::sendnewsdancemsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsdancemsg, page);
  RequestPage(page, MEDIA_DANCE, MEDIA_LASTEST);
}
void MuseumWindow::sendnewsfriendmsg(int page) {
  SCRIPTED(MuseumWindow, sendnewsfriendmsg, page);
  RequestPage(page, MEDIA_VIDEO, MEDIA_LASTFRIEND);
}
void MuseumWindow::sendmineallmsg(int page) {
  SCRIPTED(MuseumWindow, sendmineallmsg, page);
  RequestPage(page, MEDIA_VIDEO, MEDIA_ME);
}
void MuseumWindow::sendmineksongmsg(int page) {
  SCRIPTED(MuseumWindow, sendmineksongmsg, page);
  RequestPage(page, MEDIA_KTV, MEDIA_ME);
}
void MuseumWindow::sendminedancemsg(int page) {
  SCRIPTED(MuseumWindow, sendminedancemsg, page);
  RequestPage(page, MEDIA_DANCE, MEDIA_ME);
}

// Asks for more of the list on show, and returns what the list's SendMsg reports. It reads the tab
// and page, so both must be set before the call.
bool MuseumWindow::SendMessage() {
  SCRIPTED(MuseumWindow, SendMessage);
  // Search has no paged list. Its number would map to MEDIA_DANCE with MEDIA_ME, and so to
  // mineDanceList, if it were let through.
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
