#pragma once
// The dialogs between a lobby and a room.
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

// Asks for a room's password. Opened with [room number]. A wrong password leaves the window open for a retry.
class PasswordWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClickOK(Node* go);
  void OnClickCancel(Node* go);
  void EnterRoomRes(const Bytes& ms);

  Ref<InputField> _password;
  int _roomno = 0;
};

// Asks the lobby for a room by its number.
class SearchRoomWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickOK(Node* go);
  void OnClickCancel(Node* go);

  Ref<InputField> _roomNo;
};

// Asks for a mode, then searches the lobby once a second for such a room. Lua fills it and starts the
// countdown.
class FastJoinWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void SetModleToggle(Node* go, int index);
  void OnClickSelectOk(Node* go);
  void OnSelectTeamMode();
  void OnSwitchModles();
  void StartCountDown();
  Routine CountDown();
  void OnClickSelectCancel(Node* go);
  void OnClickWaiteCancel(Node* go);

  Ref<Node> mSelectRoot, mModlePfb, mWaiteRoot;
  Ref<Grid> mGrid;
  std::vector<Ref<Toggle>> mToggleModles;  // any mode, then each
  Ref<Label> mLabelLeftTime;
  Ref<DropDown> popUpList;
  Ref<Sprite> _spriteTeamMode;
  int _teamMode = 0, mCurrentType = 0, mLeftTime = 0;
  std::vector<std::string> m_ModePics{"pic_moshi_0", "pic_kuaisujiaru_moshi1", "pic_kuaisujiaru_moshi0",
                                      "pic_kuaisujiaru_moshi2", "pic_kuaisujiaru_moshi4"};
};
