#pragma once
#include "client/rooms/lobby/player_cell.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// A player of the channel, or a friend. A tap opens the menu of actions.
class HallPlayerItem : public PlayerCell {
 public:
  using OnSelectPlayerItem = Callback<void(HallPlayerItem*)>;
  void update() override;
  void SetInfo(std::shared_ptr<Qm::UserListInfo> info);  // face, name and level; Lua adds the rest
  void SetInfo(std::shared_ptr<Qm::FriendInfo> info);
  void OnClickItem(Node* go);

  OnSelectPlayerItem _onSelectItem;
};

// Lists the players of the channel, and the friends.
class HallPlayersWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnDestroy() override;
  void UpdateUI();
  void OnSwitchToggle();  // implemented in Lua
  void OnSelectPlayerItem(HallPlayerItem* item);
  void OnClickClose(Node* go);
  void OnUserListRes(const Bytes& ms);
  void UserEnterRes(const Bytes& ms);
  void UserLeaveRes(const Bytes& ms);
  void UserChangeLocationRes(const Bytes& ms);  // implemented in Lua
  // Adds the player if missing, and sets the location.
  void Place(std::shared_ptr<Qm::PacketBaseInfo> base, int guild, Qm::LOCATION location, int roomno);

  Ref<Toggle> _togglePlayers, _toggleFriends;
  Ref<Node> _playerItemPfb;
  std::vector<std::shared_ptr<Qm::UserListInfo>> _userInfos;
  Ref<HallPlayerItem> _currentPlayerItem;
  bool _showPlayers = true;
  bool _needRepos = false;  // scroll to the top on rebuild

  // List state, restored after viewing a player.
  static inline TableView::Progress lastonlinepos, lastfriendpos;
  static inline bool showonline = false, showfriend = false;

 private:
  void Fill();
  Held<TableView::ScrollList> tableScrollView;
  bool isKnown = false;           // list has arrived
  bool restoresPosition = false;  // the old scroll position is still to be restored
};
