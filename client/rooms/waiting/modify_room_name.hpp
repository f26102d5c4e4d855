#pragma once
#include "client/ui/ui_window.hpp"
#include "engine/widgets/drop_down.hpp"
#include "engine/widgets/input_field.hpp"

// The master edits the room's name, password and teams. Lua fills and sends it; the answer closes it.
class ModifyRoomName : public UIWindow {
 public:
  Ref<InputField> _roomName, _roomPwd;
  int _lastTeamMode = 0, _teamMode = 0;
  Ref<Node> teamModeObj;
  Ref<DropDown> popUpList;
  Ref<Sprite> _spriteTeamMode;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClickOK(Node* object);
  void OnClickCancel(Node* object);
  void OnSelectTeamMode();
  void RoomModifyRes(const Bytes& stream);
};
