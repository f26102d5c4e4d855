#pragma once
// Sending and receiving room invitations.
#include "client/model/rooms/room_texts.hpp"
#include "client/protocol/records/rooms.hpp"
#include "client/rooms/lobby/follow_windows.hpp"
#include "client/rooms/lobby/player_cell.hpp"
#include "engine/base/held.hpp"

class RoomInvitePlayerItem : public PlayerCell {
 public:
  using OnSelectItem = Callback<void(RoomInvitePlayerItem*)>;
  using OnSelectPlayer = Callback<void(int usersn, bool chosen)>;
  void setObject(Node* go) override;
  void update() override;
  void SetInfo(std::shared_ptr<Qm::UserListInfo> userinfo, bool select, bool isgaming);
  void SetInfo(std::shared_ptr<Qm::FriendInfo> friendInfo, bool select, bool isgaming);
  void OnClick(Node* go);
  void OnSelectToggle();

  Ref<Toggle> _toggle;
  Ref<Label> _isgaming;
  OnSelectItem _OnSelectItem;
  OnSelectPlayer _OnSelectPlayer;

 private:
  void ShowChoice(bool select, bool isgaming);
};

// Selects friends and players of the channel, and invites them all at once.
class RoomInviteWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool PlayerIsValible(int sn);  // false for the player, and for those in this room
  void UpdateUI();
  void OnUserListRes(const Bytes& ms);
  void onUserStatusGetRes(const Bytes& ms);
  void OnSwitchToggle();
  void OnChoosePlayer(int id, bool select);
  void OnSelectPlayerItem(RoomInvitePlayerItem* item);  // implemented in Lua
  void OnClickOK(Node* go);
  void OnClickCancel(Node* go);

  Ref<Toggle> _toggleFriends, _togglePlayers;
  std::vector<int> _invitePlayers;  // in order of selection
  std::vector<std::shared_ptr<Qm::UserListInfo>> _userInfos;
  bool _showPlayers = false;
  bool _needRepos = false;  // scroll to the top on refresh
  Ref<RoomInvitePlayerItem> _currentItem;

 private:
  template <class Record>
  void Show(std::vector<std::shared_ptr<Record>> rows);
  Held<TableView::ScrollList> tableScrollView;
  bool isKnown = false;  // list has arrived
};

// An invitation. Opened with [channel, PacketRoomInfo]. Without an answer it closes after half a minute.
class RoomAcceptInviteWindow : public ChannelCrossingWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnClickOK(Node* go);
  void OnClickCancel(Node* go);
  void OnClickSwitch(Node* go);  // toggles refusing all invitations
  void OnEnterChannelFinish() override;
  void OnRefused() override {}  // stays open: the player may retry
  void WaitClose(Args pars);

  Ref<Label> _tip;
  Ref<Node> _on, _off;
  int _channelno = 0, _languageid = Texts::kInvitesToRoom;
  Held<Qm::PacketRoomInfo> _roominfo;
  float _leftTime = 0;

 private:
  void ShowTime();
  void Settle();          // on refusal or timeout
  double waitsUntil = 0;  // by Time::Real
};
