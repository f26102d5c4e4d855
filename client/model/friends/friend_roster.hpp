#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/singleton.hpp"
#include "client/net/msg_dispatcher.hpp"
#include "client/protocol/records/friends.hpp"

// Whom the player follows, and where they are: what rooms and lobbies need to invite and to follow them.
// Each change raises MH_SOCIAL, MA_Refresh.
class FriendRoster : public Singleton<FriendRoster> {
 public:
  FriendRoster();

  std::vector<std::shared_ptr<Qm::FriendInfo>> FriendList;

  bool IsFriend(int usersn);
  void AddFriend(int usersn);
  void SendFriendListReq();
  void SendRecentlyUserStatusReq();  // nothing without friends

 private:
  void OnList(const Bytes& stream);
  void OnAdded(const Bytes& stream);
  void OnStatus(const Bytes& stream);
  std::vector<Qm::MsgListening> messages;
  Listening reset;
};
