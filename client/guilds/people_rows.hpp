#pragma once
// What the guild's lists of players share: who can be invited, who has been, and a row.
#include "client/pieces/player_row.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/protocol/records/guilds.hpp"
#include "client/protocol/records/players.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

namespace GuildPeople {

// Who is there, is in no guild, and has the level for one.
std::vector<std::shared_ptr<Qm::FriendInfo>> FreeFriends();
std::vector<std::shared_ptr<Qm::UserListInfo>> FreePlayers(const Bytes& userList);

// Whom a window has invited. The answers come in the order of the requests, and name nobody.
class Invitations : public Ears {
 public:
  Invitations();
  void Send(int usersn);
  // Who leaves the list, if anybody: he is invited, or has joined a guild meanwhile. The player reads why
  // not.
  struct Answered {
    int usersn = 0;
    bool isInvited = false;
  };
  Answered Take(const Bytes& answer);
  bool AreAnswered() const { return asked.empty(); }

 private:
  std::deque<int> asked;
};

}  // namespace GuildPeople

// One who waits to be taken in.
class InvitationUserInfo : public ChildWindow {
 public:
  explicit InvitationUserInfo(Node* root);
  void SetData(std::shared_ptr<Qm::GuildMemberInfo> data);
  void onBtnAgreeClicked();
  void onBtnRefuseClicked();

  Held<Qm::GuildMemberInfo> Data;

 private:
  void Decide(bool agrees);
};
