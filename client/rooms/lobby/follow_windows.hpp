#pragma once
// Ways to enter a room that may be in another channel.
#include "client/core/lua_behaviour.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/protocol/records/singing.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// A window that switches the channel first, if needed. Reacts only to the answer to its own request.
class ChannelCrossingWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnClose() override;
  void EnterChannelRes(const Bytes& ms);
  virtual void OnEnterChannelFinish() {}
  virtual void OnRefused() { Leave(); }

 protected:
  void GoToChannel(int channel);
  void Leave();

 private:
  int crossing = 0;  // requested channel, 0 for none
};

// Follows the first of the given players found in a room, a single one also to another channel's square.
// Opened with [player ids] or [player ids, has a password].
class GoToFriendRoomWindow : public ChannelCrossingWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void GetUserStatusRes(const Bytes& ms);
  void OnEnterChannelFinish() override;
  void EnterRoomRes(const Bytes& ms);

  std::vector<int> _usersn;  // not yet queried
  Held<Qm::UserStatusInfo> _roleInfo;
  bool _haspwd = false;

 private:
  void RequestNextStatus();
  void Follow();
  int asked = 0;
  bool isOneFriend = false, entering = false;
};

// Enters an anchor's room. Opened with [AnchorInfo].
class EnterAnchorRoomWindow : public ChannelCrossingWindow {
 public:
  void OnOpen(Args pars) override;
  void OnEnterChannelFinish() override;

  Held<Qm::AnchorInfo> _anchorInfo;
};

// Follows a player from anywhere. Survives scene changes and reconnects until the server has answered.
class QuicklyEnterRoom : public LuaBehaviour, public Ears {
 public:
  static void EnterRoom(int usersn);
  void Wake() override;
  void onUserStatusRes(const Bytes& ms);

  int _usersn = 0;
  Held<Qm::UserStatusInfo> _userStatusInfo;

 private:
  void Finish();
};
