#pragma once
// Windows for received rewards and for fragments.
#include "client/model/items/item.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Opened with [counts by item code, callback] or [codes, counts, callback]. A tap on the board closes it.
class ShowRewardWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void InitUI();
  void FillReward();
  void FillSignal();
  void FillFive();
  void FillRewardInfo(Node* cell, int id, int num);
  std::string FillRewardNum(std::shared_ptr<Item> item, int num);
  int GetNumByIndex(int index);
  void OnRePos();
  void OnBoardClicked();

  std::map<int, int> RewardDic;
  std::vector<int> RewardIds, RewardNums;
  bool IsFive = false;  // opened with lists
  MethodCallback1 m_Callback;

 private:
  void Fill(const std::vector<std::pair<int, int>>& rewards);  // codes and counts
  std::vector<Ref<Node>> RewardGoList;
};

// Shows an item made from fragments. Opened with [its code]. Filled in Lua.
class FragmentSynthesisWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onBtnOkClicked();
  void onRewardItemClicked();

  Ref<Label> tip1Lab;
  Ref<Image> itemTex;
  Ref<Sprite> frame;
  Held<Item> item;
};

// Shows a fragment. Opened with [its code]. Filled in Lua.
class FragmentItemTipWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onBtnCloseClicked();
};
