/*
 * Fills a panel with either the people in the current room or its queue of songs. Refresh and
 * Switch both lead to Fill, which picks the list by the tab that is on; Show then reveals that
 * list's grid, hides the other and writes the count. `_repos` tells Show why the list was filled:
 * Switch sets it so that the new list starts at the top, and Refresh clears it so that an update
 * keeps the scroll position. Outside a room, Fill leaves the panel as it was.
 */
#include "client/karaoke/room/sing_lists.hpp"

#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/lists/short_list.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SingLists, ChildWindow);
FIELDS(SingLists, _repos);

namespace {
constexpr int kQueueLength = 347, kPeople = 348, kQueueIsEmpty = 349;
const std::string kPlayers = "BG/Scroll View/PlayerGrid", kSongs = "BG/Scroll View/SongGrid";
}  // namespace

SingLists::SingLists(Node* playersContainer, bool canClick)
    : ChildWindow(playersContainer), canClick(canClick) {
  // These items are the patterns FillRows gets for its rows, so they must not show as rows
  // themselves.
  GetChild(kPlayers + "/PlayerItem")->SetActive(false);
  GetChild(kSongs + "/SongItem")->SetActive(false);
  // `::Toggle` is the widget; inside this class, plain `Toggle` names the method.
  for (const char* tab : {"BG/TogglePlayers", "BG/TogglePaiMai"})
    GetChildComponent<::Toggle>(tab)->onChange.Set({this, &SingLists::Switch});
}

void SingLists::Refresh() {
  SCRIPTED(SingLists, Refresh);
  if (ListRows::Delays(&*m_Root, {this, &SingLists::Refresh})) return;
  _repos = false;
  // A hidden panel is not filled. Toggle() makes up for that by calling Refresh after it has shown
  // the panel.
  if (m_Root->IsActive()) Fill();
}

void SingLists::Switch() {
  SCRIPTED(SingLists, Switch);
  _repos = true;
  Fill();
}

void SingLists::Toggle() {
  SCRIPTED(SingLists, Toggle);
  m_Root->SetActive(!m_Root->IsActive());
  SecondTaps::Ignore();
  Refresh();
}

void SingLists::Fill() {
  if (!Room::CurrentRoom()) return;
  if (GetChildComponent<::Toggle>("BG/TogglePlayers")->Value())
    UpdatePlayerList();
  else if (GetChildComponent<::Toggle>("BG/TogglePaiMai")->Value())
    UpdateSongList();
}

void SingLists::Show(const std::string& grid, const std::string& count) {
  for (auto& each : {kPlayers, kSongs}) GetChild(each)->SetActive(each == grid);
  if (_repos) GetChildComponent<ScrollView>("BG/Scroll View")->ResetPosition();
  GetChildComponent<Label>("BG/Sprite/LabelTip")->SetText(count);
}

// Needs a current room, which Fill has checked. A slot with the number 0 is empty: its row is
// hidden and not counted, so six slots with two taken show 2. The owner's row is named
// "player_0_00", which sorts before names such as "player_1_03".
void SingLists::UpdatePlayerList() {
  SCRIPTED(SingLists, UpdatePlayerList);
  Room& room = *Room::CurrentRoom();
  int people = 0;
  FillRows(GetChild(kPlayers + "/PlayerItem"), _MemberList, room.Players,
           [&](RoomPlayerItem& cell, auto& player, int slot) {
             const int usersn = room.SlotID(slot);
             if (!usersn) return cell.m_Root->SetActive(false);
             ++people;
             cell.m_Root->name =
                 usersn == room.RoomInfo->mastersn ? "player_0_00" : Format("player_1_{0:00}", slot);
             cell.SetInfo(player, slot, canClick);
           });
  Show(kPlayers, Format(Helper::GetLanguage(kPeople), people));
}

void SingLists::UpdateSongList() {
  SCRIPTED(SingLists, UpdateSongList);
  Room& room = *Room::CurrentRoom();
  const bool takesTurns = room.RoomInfo->roomkind == Qm::ROOMKIND::ROOMKIND_KTV;
  // In a karaoke room, `Singers` and `Songs` run in parallel, one entry per request. The length
  // comes from `Singers`, so a shorter `Songs` would make `at` throw.
  const int length = static_cast<int>(takesTurns ? room.Singers.size() : room.anchorSongList.size());
  FillRows(GetChild(kSongs + "/SongItem"), _songItems, std::views::iota(0, length),
           [&](RoomSongItem& cell, int i) {
             cell.m_Root->name = Format("{0:00}", i);
             if (takesTurns) return cell.SetData(i + 1, room.Singers.at(i), room.Songs.at(i));
             auto& request = *room.anchorSongList.at(i);
             cell.SetData(i + 1, request.usersn, request.nick, request.musicid);
           });
  Show(kSongs,
       length ? Format(Helper::GetLanguage(kQueueLength), length) : Helper::GetLanguage(kQueueIsEmpty));
}
