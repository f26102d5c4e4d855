#pragma once
// Shared by the guild's player lists: invitable players, sent invitations, and a row.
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

// Returns friends who are online, without a guild, and have the required level.
std::vector<std::shared_ptr<Qm::FriendInfo>> InvitableFriends();
std::vector<std::shared_ptr<Qm::UserListInfo>> InvitablePlayers(const Bytes& userList);

// A window's sent invitations. Answers come in request order, without a player number.
class Invitations : public Ears {
 public:
  Invitations();
  void Send(int usersn);
  // The player to remove from the list, if any: invited or unavailable. Errors are shown.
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

// The row of an applicant.
class InvitationUserInfo : public ChildWindow {
 public:
  explicit InvitationUserInfo(Node* root);
  void SetData(std::shared_ptr<Qm::GuildMemberInfo> data);
  void onBtnAgreeClicked();
  void onBtnRefuseClicked();

  Held<Qm::GuildMemberInfo> Data;

 private:
  void AnswerInvitation(bool agrees);
};
