#pragma once
#include "client/config/rows/shops.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/ui_window.hpp"

// Offers drawn by the server for the player: each can be bought once, and all can be redrawn.
class DrawnShopWindow : public UIWindow {
 public:
  std::vector<int> ShopIds, shownIds;  // `shownIds`: at the time of the redraw question
  std::vector<bool> BuyStatus;
  int iLeftRefreshCount = 0;
  std::vector<Ref<Node>> itemGoLst;
  Ref<Node> oriPfbGo, curBuyGo;
  Ref<Label> timeLab;

  void OnInit() override;
  void OnOpen(Args pars) override;
  virtual void InitElement();
  void OnCloseClick();

  void RequestMysteryShopInfo();
  void OnMysteryShopInfoRes(const Bytes& ms);
  Held<Qm::ShenmiShopDetail> GetItemDetailInfoById(int id);
  void UpdateUI();
  void FillShopDetail(Node* cell, std::shared_ptr<Qm::ShenmiShopDetail> row);
  void OnShowTips(Node* cell);
  void OnBuyClick(Node* button);
  void OnMysteryShopBuyRes(const Bytes& ms);
  void OnRefresh() override;  // the redraw button
  void OnMysteryShopRefresh(const Bytes& ms);

 protected:
  struct AnalyticsTexts {  // for analytics: a tag, and text ids
    const char* tag;
    int place, refresh, coins;
  };
  explicit DrawnShopWindow(AnalyticsTexts reports) : reports(reports) {}
  virtual void SetRefreshCost(int) {}
  void ShowRefreshCost(int cost);

 private:
  AnalyticsTexts reports;
  Payment payment;  // pays for an item or a redraw
};

class MysteryShopWindow : public DrawnShopWindow {
 public:
  MysteryShopWindow();
  int RefreshCost = 0;
  void InitElement() override;
  void OnRefresh() override;

 private:
  void SetRefreshCost(int cost) override;
};

// Offers for party coins, with the player's balance.
class PartyDanceShopWindow : public DrawnShopWindow {
 public:
  PartyDanceShopWindow();
  void InitElement() override;
  void OnCharge();
  void OnPartyCoin();  // implemented in Lua

 private:
  void ShowBalance(const Bytes& = {});
};
