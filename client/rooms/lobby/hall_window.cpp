/*
 * Shows the rooms of one lobby and keeps them current. Server replies and pushes land in
 * _roomInfoDatas, RefreshRooms maps that list onto reusable cells, and the cells near the view are
 * filled frame by frame. Pushed changes go through RefreshSoon, which draws at once or leaves a
 * mark for the timer that FinishRefresh started. Anchor rooms take a separate path: they have
 * their own request and reply, and are drawn straight from the reply without entering
 * _roomInfoDatas. The subclasses choose _roomkind before the shared set-up runs, and that value
 * then steers requests, filters and buttons.
 */
#include "client/rooms/lobby/hall_window.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/animation/tween.hpp"
#include "engine/widgets/list_rows.hpp"

CLASS(HallWindow, UIWindow);
FIELDS(HallWindow, _title, _labChanel, _labelTopTime, _toggleModle, _toggleWaiting, _toggleKTV, _toggleAnchor,
       _grid, _scrollview, _roomInfoPfb, _taskRedDot, _FastJoin, _myRoom, _spriteTopTime, _btnTop,
       _btnTopSprite, _topTimeShowTime, _isShowTopTime);
FIELDS(HallWindow, _roomkind, _gamemode, _roomInfoDatas, _roomInfos, _waitRefesh, _needRefesh,
       playerlistopen);
CLASS(DanceHallWindow, HallWindow);
CLASS(SingHallWindow, HallWindow);
CLASS(CarnivalHallWindow, HallWindow);

using namespace Qm;
using enum ROOMKIND;

namespace {

constexpr int kNoSuchRoom = 292, kTheyAreDancing = 293, kNoRoomIsFree = 303;
constexpr float kBetweenRefreshes = 0.5f;
// A game mode number holds its family in the hundreds and the mode below them: 203 is mode 3 of
// family 2, the couples.
constexpr int kModesInFamily = 100, kCouples = 2, kOfEachGender = 2;
constexpr int kTopItem = 100063, kGreatTopItem = 100064;  // lift a room in the list

int ModeOf(const PacketRoomInfo& room) { return static_cast<int>(room.gamemode); }
bool Waits(const PacketRoomInfo& room) { return room.state == FIELD_STATE::FIELD_STATE_WAIT; }
// Watches the total of both genders, so a room may pass here and still be refused by
// HasPlaceToDance.
bool IsOpenToAll(const PacketRoomInfo& room) {
  return room.curmaleuser + room.curfemaleuser < room.maxuser && room.passwdstr.empty();
}
// In the couples mode, a third boy or girl can only watch.
bool HasPlaceToDance(const PacketRoomInfo& room) {
  // Counts the player's own gender alone: a boy fits a couples room with one boy in it, and not
  // one with two, however many girls are there.
  const bool isBoy = RoleManager::Instance().SelfData()->Gender == Gender::Boy;
  return ModeOf(room) / kModesInFamily != kCouples ||
         (isBoy ? room.curmaleuser : room.curfemaleuser) < kOfEachGender;
}

// The grid's sort key.
std::string CellSortKey(const PacketRoomInfo& room) {
  // The digit outranks the room number, so a lifted room comes before the ordinary ones: room 12
  // with kGreatTopItem gives "room_7_12", and room 5 without an item gives "room_9_05".
  const int order = room.roomtopcode == kGreatTopItem ? 7 : room.roomtopcode == kTopItem ? 8 : 9;
  return Format("room_{0}_{1:00}", order, room.roomno);
}

}  // namespace

void HallWindow::OnInit() {
  SCRIPTED(HallWindow, OnInit);
  Listen<CS_PacketRoomlistRes>({this, &HallWindow::GetRoomListRes});
  Listen<CS_PacketRoomUpdateRes>({this, &HallWindow::GetRoomUpdateRes});
  Listen<CS_PacketDeleteRoomRes>({this, &HallWindow::GetRoomDeleteRes});
  Listen<CS_PacketAchorInfoRes>({this, &HallWindow::GetAchorRoomListRes});
  Listen<CS_PacketRoomCreateRes>({this, &HallWindow::CreateRoomRes});
  Listen(MH_Room, MA_SearchRoom, {this, &HallWindow::OnSearchRoom});
  Listen(MH_Room, MA_FastJoin, {this, &HallWindow::OnFastJoinEnter});
  // Each channel has its own rooms, and a new connection must subscribe to them again.
  Listen<CS_PacketChannelenterRes>([this](const Bytes&) { OnReconnect({}); });
}

void HallWindow::OnOpen(Args pars) { SCRIPTED(HallWindow, OnOpen, pars); }

bool HallWindow::OnUpdate(float seconds) {
  SCRIPTED(HallWindow, OnUpdate, seconds);
  return false;
}

void HallWindow::OnClose() {
  SCRIPTED(HallWindow, OnClose);
  UIManager::CloseWindow("HallBackgroundWindow");
  UIManager::CloseWindow("RoleBoardWindow");
  SetInLobbyReq(false);
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
  // The timer is found by the same object and method that FinishRefresh passed to AddTimer, so the
  // two must stay alike.
  TimerManager::Instance().DelTimer({this, &HallWindow::WaitRefeshFinish});
}

// The list of rooms

void HallWindow::GetRoomListReq(ROOMKIND roomkind) {
  SCRIPTED(HallWindow, GetRoomListReq, roomkind);
  Client::Send<CS_PacketRoomlistReq>([&](auto& request) { request.roomkind = roomkind; });
}

void HallWindow::GetAchorRoomListReq() {
  SCRIPTED(HallWindow, GetAchorRoomListReq);
  Client::Send<CS_PacketAchorInfoReq>();
}

void HallWindow::SetInLobbyReq(bool inLobby) {
  SCRIPTED(HallWindow, SetInLobbyReq, inLobby);
  // The window may be closing because the connection is gone. After a new connection, OnReconnect
  // sends the state again.
  if (!Client::Instance().tcpClient->IsConnected()) return;
  Client::Send<CS_PacketSetInLobbyReq>([&](auto& request) { request.inLobby = inLobby; });
}

// Does more than reconnect: it also serves as the general way to load the lobby, after a channel
// change and from the carnival lobby's daily request.
void HallWindow::OnReconnect(Args pars) {
  SCRIPTED(HallWindow, OnReconnect, pars);
  if (_roomkind == ROOMKIND_ANCHOR)
    GetAchorRoomListReq();
  else
    GetRoomListReq(_roomkind);
  SetInLobbyReq(true);
}

void HallWindow::GetRoomListRes(const Bytes& ms) {
  SCRIPTED(HallWindow, GetRoomListRes, ms);
  isKnown = true;
  // Replaces the whole list, so rooms that have vanished since the last reply go too. The redraw
  // is immediate, even within the wait that holds back pushes.
  _roomInfoDatas = Message::Read<CS_PacketRoomlistRes>(ms)->roominfo;
  RefreshRooms(false);
}

void HallWindow::GetRoomUpdateRes(const Bytes& ms) {
  SCRIPTED(HallWindow, GetRoomUpdateRes, ms);
  if (auto room = Message::Read<CS_PacketRoomUpdateRes>(ms)->roominfo) UpdateRoom(room);
}

void HallWindow::GetRoomDeleteRes(const Bytes& ms) {
  SCRIPTED(HallWindow, GetRoomDeleteRes, ms);
  DeleteRoom(Message::Read<CS_PacketDeleteRoomRes>(ms)->roomno);
}

void HallWindow::GetAchorRoomListRes(const Bytes& ms) {
  SCRIPTED(HallWindow, GetAchorRoomListRes, ms);
  // The player may have switched to another kind while the request was under way, and a late reply
  // must not cover that kind's rooms.
  if (_roomkind != ROOMKIND_ANCHOR) return;
  isKnown = true;
  RefreshAchorRoomlist(Message::Read<CS_PacketAchorInfoRes>(ms)->anchorinfo);
}

void HallWindow::CreateRoomRes(const Bytes& ms) { SCRIPTED(HallWindow, CreateRoomRes, ms); }

void HallWindow::UpdateRoom(std::shared_ptr<PacketRoomInfo> room) {
  SCRIPTED(HallWindow, UpdateRoom, room);
  // Pushes may concern other kinds of room. A known room is replaced in its place and a new one
  // goes to the end, so the other rooms keep their index and with it their cell.
  if (room->roomkind != _roomkind) return;
  auto known = std::ranges::find(_roomInfoDatas, room->roomno, &PacketRoomInfo::roomno);
  (known != _roomInfoDatas.end() ? *known : _roomInfoDatas.emplace_back()) = room;
  RefreshSoon();
}

void HallWindow::DeleteRoom(int roomno) {
  SCRIPTED(HallWindow, DeleteRoom, roomno);
  auto known = std::ranges::find(_roomInfoDatas, roomno, &PacketRoomInfo::roomno);
  if (known == _roomInfoDatas.end()) return;
  // The later rooms move up by one index, so their cells no longer match until the next refresh
  // assigns them anew.
  _roomInfoDatas.erase(known);
  RefreshSoon();
}

// Limits redraws during a burst. With pushes at 0, 0.1 and 0.3 seconds, the first is drawn at once
// and the other two together when the timer fires at 0.5.
void HallWindow::RefreshSoon() {
  if (_waitRefesh)
    _needRefesh = true;
  else
    RefreshRooms(false);
}

void HallWindow::WaitRefeshFinish(Args pars) {
  SCRIPTED(HallWindow, WaitRefeshFinish, pars);
  if (!Root) return;
  // Must be cleared before the refresh, because FinishRefresh sets it again to begin the next
  // wait. The other way round, that wait would be lost.
  _waitRefesh = false;
  if (_needRefesh) RefreshRooms(false);
}

// Cell i belongs to room i of _roomInfoDatas, even when a filter hides the room. A hidden room
// therefore leaves a closed cell, and the cells after it keep their rooms.
void HallWindow::RefreshRooms(bool forcezere) {
  SCRIPTED(HallWindow, RefreshRooms, forcezere);
  if (_roomkind == ROOMKIND_ANCHOR) return;
  const int wanted = static_cast<int>(_gamemode);
  for (std::size_t i = 0; auto& room : _roomInfoDatas) {
    // A wanted mode of 0 lets every mode through. Otherwise the family is dropped before
    // comparing: with 3 wanted, both 103 and 203 match. The waiting toggle narrows the list
    // further while it is on.
    if ((!wanted || wanted == ModeOf(*room) % kModesInFamily) && (Waits(*room) || !_toggleWaiting->Value()))
      Show(i, room);
    else
      Cell(i).Close();
    ++i;
  }
  FinishRefresh();
  if (forcezere) _scrollview->ResetPosition();
}

void HallWindow::RefreshAchorRoomlist(std::vector<std::shared_ptr<AnchorInfo>> list) {
  SCRIPTED(HallWindow, RefreshAchorRoomlist, list);
  for (std::size_t i = 0; i < list.size(); ++i) {
    // A room left over from another kind would otherwise be written over the anchor's data by
    // FillCellsInSight.
    Cell(i).coming = nullptr;
    ListRows::Name(&*Cell(i).m_Root, std::to_string(list[i]->usersn));
    Cell(i).SetAnchorInfo(list[i]);
    // Masters get 0 and so sort before the others; the index keeps the server's order within both
    // groups. The third entry, if not a master, becomes "room_1_002".
    Cell(i).m_Root->name = Format("room_{0}_{1:000}", list[i]->ismaster ? 0 : 1, i);
    Cell(i).Open();
  }
  ArrangeCells(list.size());
  _scrollview->ResetPosition();
}

// Creates cells up to the index asked for. The vector holds pointers, so a reference returned
// earlier stays valid when it grows.
RoomInfoItem& HallWindow::Cell(std::size_t index) {
  while (_roomInfos.size() <= index)
    _roomInfos.push_back(NewCell(PrefabManager::Instantiate(_roomInfoPfb.get(), _grid->node)));
  return *_roomInfos[index];
}

// Leaves the costly part for later: the room waits in `coming` until the cell is near the view.
// The name is set now because the grid is arranged before the cell is filled.
void HallWindow::Show(std::size_t index, const std::shared_ptr<PacketRoomInfo>& room) {
  RoomInfoItem& cell = Cell(index);
  cell.coming = room;
  cell.m_Root->name = CellSortKey(*room);
  cell.Open();
}

// Fills only the visible cells of hundreds.
void HallWindow::FillCellsInSight() {
  constexpr float kSight = 700;  // from the view's centre, with a margin for fast scrolling
  const float scrolled = _scrollview->node->LocalPosition().y + _grid->node->LocalPosition().y;
  for (auto& cell : _roomInfos)
    if (cell->coming && cell->m_Root->IsActive() &&
        std::abs(cell->m_Root->LocalPosition().y + scrolled) < kSight) {
      ListRows::Name(&*cell->m_Root, std::to_string(cell->coming->roomno));
      // Taking the room out of `coming` keeps the cell from being filled again on the next frame,
      // until Show hands it a room once more.
      cell->SetInfo(std::exchange(cell->coming, nullptr));
    }
}

Routine HallWindow::FillCellsEachFrame() {
  // The reference is tested on every round, so the loop ends when the window is gone instead of
  // touching its members.
  for (const Ref<HallWindow> self = this; self; co_await NextFrame()) FillCellsInSight();
}

void HallWindow::ArrangeCells(std::size_t used) {
  // Cells beyond the current list remain from a longer one. They are closed but kept for reuse.
  for (std::size_t i = used; i < _roomInfos.size(); ++i) _roomInfos[i]->Close();
  _grid->Reposition();
  _scrollview->node->Parent()->Need("Empty")->SetActive(isKnown && _grid->ChildList().empty());
  // Has to follow Reposition, since the choice of cells depends on their final positions. Filling
  // here also spares the visible ones a frame with old content.
  FillCellsInSight();
  // `fills` lets the loop start once, however often the cells are arranged.
  if (!std::exchange(fills, true)) _grid->Run(FillCellsEachFrame());
}

void HallWindow::FinishRefresh() {
  ArrangeCells(_roomInfoDatas.size());
  _waitRefesh = true;
  // This redraw already includes the pushes received so far; those arriving from now on set the
  // mark again.
  _needRefesh = false;
  TimerManager::Instance().AddTimer(kBetweenRefreshes, {this, &HallWindow::WaitRefeshFinish});
}

// Entering a room

void HallWindow::OnSearchRoom(Args pars) {
  SCRIPTED(HallWindow, OnSearchRoom, pars);
  // Searches the whole list, so a room hidden by the toggles is found too. The search window
  // closes after both checks, and stays open for another number if one fails.
  auto found = std::ranges::find(_roomInfoDatas, pars.Get<int>(0), &PacketRoomInfo::roomno);
  if (found == _roomInfoDatas.end()) return TopUI::Instance().ShowTip(kNoSuchRoom);
  auto room = *found;
  if (_roomkind == ROOMKIND_NORMAL && !Waits(*room)) {
    Box::Tell(kTheyAreDancing);
    return;
  }
  UIManager::CloseWindow("SearchRoomWindow");
  RoomInfoItem::Enter(*room);
}

void HallWindow::OnClickFastJoin() {
  SCRIPTED(HallWindow, OnClickFastJoin);
  if (_roomkind == ROOMKIND_NORMAL) {
    UIManager::OpenWindow("FastJoinWindow");
    return;
  }
  // Outside the dance lobby there is no mode to choose, so the first room in the server's order
  // with a free place and no password is taken.
  for (auto room : _roomInfoDatas)
    if (IsOpenToAll(*room)) return RoomInfoItem::Enter(*room);
  TopUI::Instance().ShowTip(kNoRoomIsFree);
}

void HallWindow::OnFastJoinEnter(Args pars) {
  SCRIPTED(HallWindow, OnFastJoinEnter, pars);
  const int wanted = pars.Get<int>(0);
  for (auto room : _roomInfoDatas) {
    // Dividing and multiplying as integers cuts off the mode: 203 becomes 200. The room thus
    // answers both to a wish for 203 and to one for the whole family, 200.
    const int family = ModeOf(*room) / kModesInFamily * kModesInFamily;
    if (wanted != ModeOf(*room) && wanted != family) continue;
    if (!Waits(*room) || !IsOpenToAll(*room) || !HasPlaceToDance(*room)) continue;
    UIManager::CloseWindow("FastJoinWindow");
    return RoomInfoItem::Enter(*room);
  }
}

void HallWindow::OnClickCreate() {
  SCRIPTED(HallWindow, OnClickCreate);
  if (_roomkind == ROOMKIND_NORMAL)
    UIManager::OpenWindow("CreateDanceRoomWindow", {_roomkind});
  else if (_roomkind == ROOMKIND_SNS)
    UIManager::OpenWindow("CreateCarnivalRoomWindow", {_roomkind});
  else if (_roomkind == ROOMKIND_KTV || _roomkind == ROOMKIND_ANCHOR)
    UIManager::OpenWindow("CreateKTVRoomWindow", {ROOMKIND_KTV});
}

void HallWindow::OnClickMyRoom() {
  SCRIPTED(HallWindow, OnClickMyRoom);
  RoomInfoItem::Enter(RoleManager::Instance().mMyAnchorInfo);
}

// The other controls

void HallWindow::OnClickSearch() {
  SCRIPTED(HallWindow, OnClickSearch);
  UIManager::OpenWindow("SearchRoomWindow");
}

void HallWindow::OnClickRetrun() {
  SCRIPTED(HallWindow, OnClickRetrun);
  UIManager::OpenWindow("CommunityWindow");
}

void HallWindow::OnClickMenu() {
  SCRIPTED(HallWindow, OnClickMenu);
  UIManager::OpenWindow("HallMenuWindow");
}

void HallWindow::OnClickDanceMovie() {
  SCRIPTED(HallWindow, OnClickDanceMovie);
  UIManager::OpenWindow("DanceMovieSelWindow");
}

void HallWindow::OnClickPlayers() {
  SCRIPTED(HallWindow, OnClickPlayers);
  UIManager::OpenWindow("HallPlayersWindow");
  playerlistopen = true;
}

void HallWindow::OnRoomTopClicked() {
  SCRIPTED(HallWindow, OnRoomTopClicked);
  // A tween still running on this sprite would compete with the new one for its scale.
  Tween::Stop(_spriteTopTime.get());
  Tween::Scale(_spriteTopTime.get(), Vector3(1), 0.3f);
  _topTimeShowTime = static_cast<float>(Time::Real());
  _isShowTopTime = true;
}

void HallWindow::OnSelectToggleWating() {
  SCRIPTED(HallWindow, OnSelectToggleWating);
  RefreshRooms(true);
}

void HallWindow::OnSelectToggleMode() {
  SCRIPTED(HallWindow, OnSelectToggleMode);
  auto on = std::ranges::find_if(_toggleModle, [](auto& toggle) { return toggle->Value(); });
  int mode = on == _toggleModle.end() ? 0 : static_cast<int>(on - _toggleModle.begin());
  // The KTV modes do not start at 1, so the toggle's position is shifted: position 1 gives
  // SINGLE_GAMEMODE_KSONG itself, position 2 the mode after it. Position 0 stays 0, for all modes.
  if (mode && _roomkind == ROOMKIND_KTV) mode += static_cast<int>(GAMEMODE::SINGLE_GAMEMODE_KSONG) - 1;
  _gamemode = static_cast<GAMEMODE>(mode);
  RefreshRooms(true);
}

void HallWindow::OnSelectKTVToggle() {
  SCRIPTED(HallWindow, OnSelectKTVToggle);
  // The exchange runs only if this toggle is on, so switching it off leaves the kind alone.
  // Comparing the former kind avoids asking again for a list that is already shown.
  if (_toggleKTV->Value() && std::exchange(_roomkind, ROOMKIND_KTV) != ROOMKIND_KTV)
    GetRoomListReq(_roomkind);
}

void HallWindow::OnSelectAnchorToggle() {
  SCRIPTED(HallWindow, OnSelectAnchorToggle);
  if (_toggleAnchor->Value() && std::exchange(_roomkind, ROOMKIND_ANCHOR) != ROOMKIND_ANCHOR)
    GetAchorRoomListReq();
}

// The kinds of lobby

void DanceHallWindow::OnInit() {
  SCRIPTED(DanceHallWindow, OnInit);
  // Set before the shared OnInit starts listening, because the handlers compare incoming rooms
  // with it.
  _roomkind = ROOMKIND_NORMAL;
  HallWindow::OnInit();
}

void SingHallWindow::OnInit() {
  SCRIPTED(SingHallWindow, OnInit);
  _roomkind = ROOMKIND_KTV;
  HallWindow::OnInit();
}

void CarnivalHallWindow::OnInit() {
  SCRIPTED(CarnivalHallWindow, OnInit);
  _roomkind = ROOMKIND_SNS;
  HallWindow::OnInit();
}

void CarnivalHallWindow::OnOpen(Args pars) {
  SCRIPTED(CarnivalHallWindow, OnOpen, pars);
  _scrollview = GetChildComponent<ScrollView>("Mask/Scroll View");
  _grid = GetChildComponent<Grid>("Mask/Scroll View/Grid");
  _roomInfoPfb = GetChild("Mask/Scroll View/Grid/RoomInfo");
  // The template sits inside the grid itself, and would show up as an empty room if it stayed
  // active.
  _roomInfoPfb->SetActive(false);
  HallWindow* hall = this;
  OnTap("Mask/ButtonClose", {hall, &HallWindow::OnClickRetrun});
  OnTap("Mask/CreateRoom", {hall, &HallWindow::OnClickCreate});
  OnTap("Mask/SearchRoom", {hall, &HallWindow::OnClickSearch});
  OnTap("Mask/FastJoin", {hall, &HallWindow::OnClickFastJoin});
  TopUI::Instance().Show({});
  UIManager::OpenWindow("HallBackgroundWindow", {_roomkind});
  AskWhileOpen::EachDay(Root, {this, [this] { OnReconnect({}); }});
}

void CarnivalHallWindow::OnClose() {
  SCRIPTED(CarnivalHallWindow, OnClose);
  UIManager::CloseWindow("HallBackgroundWindow");
  SetInLobbyReq(false);
}

// The inherited version reads _toggleWaiting, which this lobby's OnOpen does not look up. Here
// every room is shown, so cells and rooms match without gaps.
void CarnivalHallWindow::RefreshRooms(bool forcezere) {
  SCRIPTED(CarnivalHallWindow, RefreshRooms, forcezere);
  if (_roomkind == ROOMKIND_ANCHOR) return;
  for (std::size_t i = 0; auto& room : _roomInfoDatas) Show(i++, room);
  FinishRefresh();
}
