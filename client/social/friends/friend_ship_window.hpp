/*
 * Declares a window whose public fields hold the last answer from the server, while three private
 * board objects display it. The tab handlers copy from the fields to the boards, so a field must
 * be updated before its handler is called.
 */
#pragma once
#include "client/social/friends/friend_ship_tabs.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Friendship points: daily tasks that earn them, rewards for them, and a ranking.
class FriendShipWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void RequestInfo();
  void RequestRedDot();
  void onCloseClick(Node* go);
  void onPerDaySel();
  void onGiftSel();
  void onRankSel();
  void OnGotFriendShipQuestInfoRes(const Bytes& stream);
  void OnGotRewardRes(const Bytes& stream);
  void OnRedDotRes(const Bytes& stream);

  std::vector<int> _perDayTaskIds, _perDayTaskProcess, _giftGotIds;
  int _myFriendShipPoint = 0;
  std::vector<FriendShipRank::Entry> rankLst;
  Vector3 OriPerDayPos{0}, OriGiftPos{0}, OriRankPos{0};

 private:
  Toggle& Tab(const std::string& name);
  void ShowBoard(ChildWindow& board, Vector3 position, float clipOffset);
  bool isKnown = false;  // the data has arrived
  // The three boards are made anew by InitElement at each opening and are null before the first
  // one.
  Held<FriendShipPerDayTask> tasks;
  Held<FriendShipGift> gifts;
  Held<FriendShipRank> ranking;
};
