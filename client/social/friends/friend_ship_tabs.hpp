#pragma once
#include "client/config/data_manager.hpp"
#include "client/protocol/records/friends.hpp"
#include "client/ui/child_window.hpp"
#include "engine/widgets/widgets.hpp"

class Item;
class UIScrollViewLoop;

// A board of the friendship window with one item for each row of a table.
class FriendShipBoard : public ChildWindow {
 protected:
  using ChildWindow::ChildWindow;
  std::vector<Ref<Node>> items;
};

// The day's tasks.
class FriendShipPerDayTask : public FriendShipBoard {
 public:
  explicit FriendShipPerDayTask(Node* board) : FriendShipBoard(board) {}
  void SetData(std::vector<int> ids, std::vector<int> process, bool reposition);
  int GetProcessById(int id);
  void SetItemData(Node* item, std::shared_ptr<Qm::FriendTask> task);

  std::vector<int> _IdsFromSever, _processFromSever;
};

// Rewards for the points. Items are filled in Lua.
class FriendShipGift : public FriendShipBoard {
 public:
  explicit FriendShipGift(Node* board);
  void SetData(std::vector<int> gotIds, int points, bool reposition);
  void SetItemData(Node* item, std::shared_ptr<Qm::FriendGift> gift);
  void OnGotReward(Node* go);
  void AddRewardButton(Button* button, std::shared_ptr<Item> item);  // a tap shows the item
  void onLoginRewardItemClicked();

  std::vector<int> _gotIds;
  int _myPoint = 0;
  bool IsBoy = false;

 private:
  std::map<Button*, std::shared_ptr<Item>> rewardBtnsDict;
};

// Ranks the player and friends by points.
class FriendShipRank : public ChildWindow {
 public:
  using Entry = std::shared_ptr<Qm::FriendPointInfo>;
  explicit FriendShipRank(Node* board);
  void SetData(int points, std::vector<Entry> list, bool reposition);
  void SetItemData(Node* row, Value data);
  void OnClickItem(Node* go);
  Entry GetFriendPointInfoByUsn(int usersn);

  std::vector<Entry> _rankLst;

 private:
  Ref<UIScrollViewLoop> loop;
  std::map<Node*, int> players;  // player number of each row, as the list renames its rows
  Ref<Node> original;
};
