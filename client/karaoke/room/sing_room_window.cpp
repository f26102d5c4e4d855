/*
 * Runs the windows of singing rooms between songs: binds the buttons, redraws title, lists and
 * buttons, and asks for the start of a song. SingRoomWindow does the common work and leaves the
 * title, the right to start and the choice of songs to its subclass; SingWattingWindow answers
 * from the karaoke queue. OnInit must have made `lists` and OnOpen must have set `_room` before
 * UpdateUI runs. In the karaoke window a start goes from OnClickStart to StartSong, where
 * `_isStart` holds back further requests until a reply or a reconnection.
 */
#include "client/karaoke/room/sing_room_window.hpp"

#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(SingRoomWindow, RoomWindow);
FIELDS(SingRoomWindow, _room, lists, _isStart);
CLASS(SingWattingWindow, SingRoomWindow);

void SingRoomWindow::OnInit() {
  SCRIPTED(SingRoomWindow, OnInit);
  BindCornerButtons();
  lists = std::make_shared<SingLists>(GetChild("Container/TopRight/PlayersContainer"), true);
  OnTap("Container/TopLeft/Return", {this, &SingRoomWindow::OnClickReturn});
  OnTap("Container/TopLeft/ButtonMenu", {this, &SingRoomWindow::OnClickMenu});
  OnTap("Container/TopRight/ButtonPlayers", {this, &SingRoomWindow::OnClickPlayerList});
  OnTap("Container/BottomRight/Begin", {this, &SingRoomWindow::OnClickStart});
  OnTap("Container/BottomRight/SelectSong", {this, &SingRoomWindow::OnClickSelectSong});
  OnTap("Container/BottomRight/Gift", {this, &SingRoomWindow::OnClickGift});
  OnTap("Container/BottomRight/Invite", {this, &SingRoomWindow::OnClickInvite});
  OnTap("Container/BottomRight/Mixer", {this, &SingRoomWindow::OnClickMixer});
  OnTap("Container/BottomRight/Item", {this, &SingRoomWindow::OnClickItem});
  Listen<Qm::CS_PacketRoomSetPosRes>({this, &SingRoomWindow::SetRoomPosRes});
  Listen<Qm::CS_PacketGameStartRes>({this, &SingRoomWindow::StartGameRes});
  Listen(MH_Reconnect, MA_Refresh, [this](Args) { _isStart = false; });  // the start request was lost
}

void SingRoomWindow::OnOpen(Args pars) {
  SCRIPTED(SingRoomWindow, OnOpen, pars);
  Here();  // throws outside a room
  // Set before the base opens, because Title() and MayStart(), which UpdateUI calls, read it.
  _room = Room::CurrentRoom();
  RoomWindow::OnOpen(pars);
}

void SingRoomWindow::UpdateUI() {
  SCRIPTED(SingRoomWindow, UpdateUI);
  constexpr float kPencilY = -35;
  auto title = GetChildComponent<Label>("Container/TopLeft/LabelRoomName");
  auto pencil = GetChildComponent<Sprite>("Container/TopLeft/qianbi");
  title->SetText(Title());
  // Must follow SetText, as the place depends on the width of the new title. A title at x = 20
  // that is 100 wide, with a pencil 30 wide, puts the pencil at 150.
  pencil->node->SetLocalPosition(
      {title->node->LocalPosition().x + static_cast<float>(title->Width() + pencil->Width()), kPencilY, 0});
  pencil->node->SetActive(IsMaster());
  lists->Refresh();
  // Begin and SelectSong take turns: one of them shows, depending on whether this player may
  // start.
  GetChild("Container/BottomRight/Begin")->SetActive(MayStart());
  GetChild("Container/BottomRight/SelectSong")->SetActive(!MayStart());
  UpdateRideButtons();
}

// The flag is set before the request goes out, so a second tap sends nothing. `song` is not part
// of the request; it only goes to the list of songs sung, without waiting for the reply.
void SingRoomWindow::StartSong(int song) {
  if (std::exchange(_isStart, true)) return;
  Room::StartGameReq(0);
  MusicManager::Instance().AddHasSingSongs(song);
}

void SingRoomWindow::StartGameRes(const Bytes& stream) {
  SCRIPTED(SingRoomWindow, StartGameRes, stream);
  // Cleared without reading the reply, so the player can try again after a refusal.
  _isStart = false;
}

void SingRoomWindow::SetRoomPosRes(const Bytes& stream) {
  SCRIPTED(SingRoomWindow, SetRoomPosRes, stream);
  // The reply can come after the player has left the room.
  if (Room::CurrentRoom()) UpdateRideButtons();
}

void SingRoomWindow::OnClickReturn() {
  SCRIPTED(SingRoomWindow, OnClickReturn);
  LeaveCallBack(true);
}

void SingRoomWindow::OnClickMenu() {
  SCRIPTED(SingRoomWindow, OnClickMenu);
  OnMenu();
}

void SingRoomWindow::OnClickPlayerList() {
  SCRIPTED(SingRoomWindow, OnClickPlayerList);
  lists->Toggle();
}

void SingRoomWindow::OnClickGift() {
  SCRIPTED(SingRoomWindow, OnClickGift);
  OnGift();
}

void SingRoomWindow::OnClickInvite() {
  SCRIPTED(SingRoomWindow, OnClickInvite);
  OnInvite();
}

void SingRoomWindow::OnClickMixer() {
  SCRIPTED(SingRoomWindow, OnClickMixer);
  Qm::UIManager::OpenWindow("SingMixerWindow");
}

void SingRoomWindow::OnClickItem() {
  SCRIPTED(SingRoomWindow, OnClickItem);
  OnItem();
}

// The window of a karaoke room

void SingWattingWindow::OnInit() {
  SCRIPTED(SingWattingWindow, OnInit);
  SingRoomWindow::OnInit();
  doubleredDot = GetChild("Container/TopLeft/ButtonItems/RedDot");
  OnTap("Container/TopLeft/ButtonItems", {this, &SingWattingWindow::OnRoomItemClick});
  // The cast makes the object's type match the class that declares OnInteract.
  OnTap("Container/BottomRight/Interact", {static_cast<RoomWindow*>(this), &RoomWindow::OnInteract});
}

std::string SingWattingWindow::Title() { return NumberAndName(*_room); }

bool SingWattingWindow::MayStart() {
  // The check for an empty queue must come first, since front() on an empty container is
  // undefined.
  return !_room->Singers.empty() && _room->Singers.front() == RoleManager::Instance().UID();
}

void SingWattingWindow::OnClickStart() {
  SCRIPTED(SingWattingWindow, OnClickStart);
  // UpdateUI hides the button when it is not this player's turn, but the queue can change between
  // that and the tap.
  if (!MayStart()) return TopUI::Instance().ShowTip(Helper::GetLanguage("karaoke_not_your_turn"));
  // The first song belongs to the first singer, whom MayStart has just found to be this player.
  StartSong(_room->Songs.at(0));
}

void SingWattingWindow::OnClickSelectSong() {
  SCRIPTED(SingWattingWindow, OnClickSelectSong);
  Qm::UIManager::OpenWindow("SingSelectSongWindow");
}

void SingWattingWindow::OnRoomItemClick() {
  SCRIPTED(SingWattingWindow, OnRoomItemClick);
  OnRoomItem();
}
