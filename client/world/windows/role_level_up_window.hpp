#pragma once
#include "client/model/items/item.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Announces a new level and its rewards. Opened with [level, heart gifts or none, gold won, old level if
// known]; filled by scripts.
class RoleLevelUpWindow : public UIWindow {
 public:
  std::vector<int> _gifts;
  int _gcash = 0;
  Held<Item> item;  // the reward of the third button

  void OnOpen(Args pars) override;
  void onTwnPosFinished();
  void onBtnOkClicked();
  void onBtn0Clicked();
  void onBtn1Clicked();
  void onBtn2Clicked();

 private:
  void ShowItem(const Item& item);
};

// Plays an effect and then shows the heart gifts of a match. Opened with [gift ids, gold won].
class HeartGiftWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnEffect1Finish(Args pars);
  void OnEffect2Finish(Args pars);

 private:
  std::vector<int> gifts;
  int gcash = 0;
};
