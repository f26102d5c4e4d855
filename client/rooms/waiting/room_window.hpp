#pragma once
#include "client/rooms/waiting/room_player_item.hpp"
#include "client/ui/ui_window.hpp"

class Room;

// The controls over the scene of a room with avatars: name, exit, list of players, stick, rides and wings,
// presents and gestures. Its templates share the pieces top_left, top_right, people and menu_row of
// content/ui/waiting.
class RoomWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;

  void UpdateRoomUI(Args pars);
  virtual void UpdateUI();
  static std::string NumberAndName(const Room& room);  // on a line each
  void UpdateMemberList();
  void CheckPropRedState();

  // The recipient of the last present, kept for PresentWindow.
  int getPresentTargetSn() const { return presentTargetSn; }
  std::string getPresentTargetName() const { return presentTargetName; }
  void setPresentTargetSn(int targetSn) { presentTargetSn = targetSn; }
  void setPresentTargetName(std::string targetName) { presentTargetName = std::move(targetName); }

  void OnReturn();
  void LeaveCallBack(bool leave);
  void OnMenu();
  void OnRoomItem();
  void OnRoomSet();
  void OnSwitchRoleList();
  void onBtnMountClicked();
  void onBtnFlyClicked();
  void OnInvite();
  void OnGift();
  void OnItem();
  void OnInteract(Node* button);
  void onItemSendRes(const Bytes& stream);
  void onInteractSendRes(const Bytes& stream);

  Ref<UIWindow> effWindow;
  Ref<Node> leftGO, topRightGO, bottomRightGO, btnMenu, doubleredDot;
  int presentTargetSn = 0;
  std::string presentTargetName;
  bool _inSofa = false, _needRepos = false;
  bool _isExit = true;  // closed: the room's changes are not drawn

 protected:
  virtual bool Lists(int /*slot*/) { return true; }
  static Room& Here();  // throws outside rooms
  static bool IsMaster();
  static void ShowMoney(bool shown);
  void BindCornerButtons();  // also called by windows with their own list and buttons
  void UpdateRideButtons();

 private:
  void ShowTaskDot();
  std::vector<std::unique_ptr<RoomPlayerItem>> _MemberList;  // by slot
};
