#include "client/karaoke/room/sing_lists.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/room/room.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SingLists, ChildWindow);
FIELDS(SingLists, _repos);

namespace {
constexpr int kQueueLength = 347, kPeople = 348, kQueueIsEmpty = 349;
const std::string kPlayers = "BG/Scroll View/PlayerGrid", kSongs = "BG/Scroll View/SongGrid";
}  // namespace

SingLists::SingLists(Node* playersContainer, bool canClick)
    : ChildWindow(playersContainer), canClick(canClick) {
  GetChild(kPlayers + "/PlayerItem")->SetActive(false);
  GetChild(kSongs + "/SongItem")->SetActive(false);
  for (const char* tab : {"BG/TogglePlayers", "BG/TogglePaiMai"})
    GetChildComponent<::Toggle>(tab)->onChange.Set({this, &SingLists::Switch});
}

void SingLists::Refresh() {
  SCRIPTED(SingLists, Refresh);
  _repos = false;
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
  Refresh();
}

void SingLists::Fill() {
  if (!Room::CurrentRoom()) return;
  if (GetChildComponent<::Toggle>("BG/TogglePlayers")->Value())
    UpdatePlayerList();
  else if (GetChildComponent<::Toggle>("BG/TogglePaiMai")->Value())
    UpdateSongList();
}

Node* SingLists::NewCell(const std::string& grid, const std::string& cell) {
  return PrefabManager::Instantiate(GetChild(grid + "/" + cell), GetChild(grid));
}

void SingLists::Show(const std::string& grid, const std::string& count) {
  for (auto& each : {kPlayers, kSongs}) GetChild(each)->SetActive(each == grid);
  GetChildComponent<Grid>(grid)->Reposition();
  auto view = GetChildComponent<ScrollView>("BG/Scroll View");
  const auto before = std::exchange(shownCells, GetChildComponent<Grid>(grid)->ChildList().size());
  view->InvalidateBounds();
  if (_repos || shownCells < before || !before) view->ResetPosition();
  GetChildComponent<Label>("BG/Sprite/LabelTip")->SetText(count);
}

void SingLists::UpdatePlayerList() {
  SCRIPTED(SingLists, UpdatePlayerList);
  Room& room = *Held(Room::CurrentRoom());
  while (_MemberList.size() < room.Players.size())
    _MemberList.push_back(std::make_unique<RoomPlayerItem>(NewCell(kPlayers, "PlayerItem")));
  int people = 0;
  for (int slot = 0; slot < std::ssize(_MemberList); ++slot) {
    RoomPlayerItem& cell = *_MemberList[slot];
    const int usersn = room.SlotID(slot);
    cell.m_Root->SetActive(usersn != 0);
    if (!usersn) continue;
    ++people;
    cell.m_Root->name =
        usersn == Held(room.RoomInfo)->mastersn ? "player_0_00" : Format("player_1_{0:00}", slot);
    cell.SetInfo(room.Players[slot], slot, canClick);
  }
  Show(kPlayers, Format(Helper::GetLanguage(kPeople), people));
}

void SingLists::UpdateSongList() {
  SCRIPTED(SingLists, UpdateSongList);
  Room& room = *Held(Room::CurrentRoom());
  const bool takesTurns = Held(room.RoomInfo)->roomkind == Qm::ROOMKIND::ROOMKIND_KTV;
  const int length = static_cast<int>(takesTurns ? room.Singers.size() : room.anchorSongList.size());
  for (int i = static_cast<int>(_songItems.size()); i < length; ++i)
    _songItems.emplace_back(std::make_unique<RoomSongItem>(NewCell(kSongs, "SongItem")))->m_Root->name =
        Format("{0:00}", i);
  for (int i = 0; i < std::ssize(_songItems); ++i) {
    RoomSongItem& cell = *_songItems[i];
    cell.m_Root->SetActive(i < length);
    if (i >= length) continue;
    if (takesTurns) {
      cell.SetData(i + 1, room.Singers[i], room.Songs.at(i));
    } else {
      auto& request = *room.anchorSongList[i];
      cell.SetData(i + 1, request.usersn, request.nick, request.musicid);
    }
  }
  Show(kSongs,
       length ? Format(Helper::GetLanguage(kQueueLength), length) : Helper::GetLanguage(kQueueIsEmpty));
}
