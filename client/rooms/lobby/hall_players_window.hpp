#pragma once
#include "client/rooms/lobby/player_cell.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// A tap opens the menu of what can be done with this player.
class HallPlayerItem : public PlayerCell {
 public:
  using OnSelectPlayerItem = Callback<void(HallPlayerItem*)>;
  void update() override;
  void SetInfo(std::shared_ptr<Qm::UserListInfo> info);  // scripts add the rest
  void SetInfo(std::shared_ptr<Qm::FriendInfo> info);
  void OnClickItem(Node* go);

  OnSelectPlayerItem _onSelectItem;
};

// Who else is in the channel, and which friends are there.
class HallPlayersWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnDestroy() override;
  void UpdateUI();
  void OnSwitchToggle();  // the scripts'
  void OnSelectPlayerItem(HallPlayerItem* item);
  void OnClickClose(Node* go);
  void OnUserListRes(const Bytes& ms);
  void UserEnterRes(const Bytes& ms);
  void UserLeaveRes(const Bytes& ms);
  void UserChangeLocationRes(const Bytes& ms);  // the scripts'
  // Into the list, if need be, and there to that place.
  void Place(std::shared_ptr<Qm::PacketBaseInfo> base, int guild, Qm::LOCATION location, int roomno);

  Ref<Toggle> _togglePlayers, _toggleFriends;
  Ref<Node> _playerItemPfb;
  std::vector<std::shared_ptr<Qm::UserListInfo>> _userInfos;
  Ref<HallPlayerItem> _currentPlayerItem;
  bool _showPlayers = true;
  bool _needRepos = false;  // a rebuild goes back to the top

  // Who comes back from a look at somebody finds the list as it was.
  static inline TableView::Progress lastonlinepos, lastfriendpos;
  static inline bool showonline = false, showfriend = false;

 private:
  void Fill();
  Held<TableView::ScrollList> tableScrollView;
  bool isKnown = false;   // who is in the lobby
  bool restores = false;  // the place of the last opening is still to be shown
};
