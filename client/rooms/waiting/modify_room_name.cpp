/*
 * Connects the dialog for a room's name, password and team mode. OnInit finds the widgets and
 * attaches the handlers; OnOpen, OnClickOK and OnSelectTeamMode consist of their SCRIPTED line
 * alone. The window closes on Cancel or when the server reports a change made by this player.
 */
#include "client/rooms/waiting/modify_room_name.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(ModifyRoomName, UIWindow);
FIELDS(ModifyRoomName, _roomName, _roomPwd, _lastTeamMode, _teamMode, teamModeObj, popUpList,
       _spriteTeamMode);

void ModifyRoomName::OnInit() {
  SCRIPTED(ModifyRoomName, OnInit);
  UIWindow::OnInit();
  _roomName = GetChildComponent<InputField>("Board/Name/Input");
  _roomPwd = GetChildComponent<InputField>("Board/Password/Input");
  teamModeObj = GetChild("Board/Teams");
  popUpList = GetChildComponent<DropDown>("Board/Teams/Choice");
  _spriteTeamMode = GetChildComponent<Sprite>("Board/Teams/Badge");
  // Attached before OnOpen can run, so a team mode selected while the window opens reaches the
  // handler as well.
  popUpList->onChange.Set({this, &ModifyRoomName::OnSelectTeamMode});
  OnTap("Board/OK", {this, &ModifyRoomName::OnClickOK});
  OnTap("Board/Cancel", {this, &ModifyRoomName::OnClickCancel});
  Listen<Qm::CS_PacketRoomModifyRes>({this, &ModifyRoomName::RoomModifyRes});
}

void ModifyRoomName::OnOpen(Args pars) { SCRIPTED(ModifyRoomName, OnOpen, pars); }
void ModifyRoomName::OnClickOK(Node* object) { SCRIPTED(ModifyRoomName, OnClickOK, object); }
void ModifyRoomName::OnSelectTeamMode() { SCRIPTED(ModifyRoomName, OnSelectTeamMode); }

void ModifyRoomName::OnClickCancel(Node* object) {
  SCRIPTED(ModifyRoomName, OnClickCancel, object);
  Qm::UIManager::CloseWindow(Name());
}

void ModifyRoomName::RoomModifyRes(const Bytes& stream) {
  SCRIPTED(ModifyRoomName, RoomModifyRes, stream);
  const int changedBy = Message::Read<Qm::CS_PacketRoomModifyRes>(stream)->usersn;
  // The answer names who made the change. With a UID of 7, a change by 9 leaves the window open,
  // so the player's own input isn't lost.
  if (changedBy == RoleManager::Instance().UID()) Qm::UIManager::CloseWindow(Name());
}
