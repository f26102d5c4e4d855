#pragma once
// What the guild's lists of players share: their rows, whom to invite, and who has been invited.
#include "client/core/prefab_manager.hpp"
#include "client/pieces/player_row.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/protocol/records/guilds.hpp"
#include "client/protocol/records/players.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

namespace GuildPeople {

// As many rows as there are people; those that are left over hide.
template <class Row, class Person, class Fill>
void FillRows(UIWindow& window, const std::string& list, const char* original, const char* name,
              std::vector<std::unique_ptr<Row>>& rows, const std::vector<Person>& people, const Fill& fill) {
  auto grid = window.GetChild(list + "/Grid");
  while (rows.size() < people.size())
    rows.push_back(std::make_unique<Row>(PrefabManager::Instantiate(grid->Find(original), grid)));
  for (std::size_t i = 0; i < rows.size(); ++i) {
    rows[i]->m_Root->SetActive(i < people.size());
    if (i >= people.size()) continue;
    rows[i]->m_Root->name = Format("{0}{1}", name, i);
    fill(*rows[i], people[i]);
  }
  grid->Need<Grid>()->Reposition();
}

// Who is there, is in no guild, and has the level for one.
std::vector<std::shared_ptr<Qm::FriendInfo>> FreeFriends();
std::vector<std::shared_ptr<Qm::UserListInfo>> FreePlayers(const Bytes& userList);

// Whom a window has invited. The answers come in the order of the requests, and name nobody.
class Invitations {
 public:
  Invitations();
  void Send(int usersn);
  int Accepted(const Bytes& answer);  // whom it is about; 0 when he cannot be invited: the player reads why
  bool AreAnswered() const { return asked.empty(); }

 private:
  std::deque<int> asked;
  Listening lostLines;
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
