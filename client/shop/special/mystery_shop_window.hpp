#pragma once
#include "client/config/rows/shops.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/ui_window.hpp"

// The offers that the server has drawn for the player: each is bought once, and all can be drawn anew.
class DrawnShopWindow : public UIWindow {
 public:
  std::vector<int> ShopIds, shownIds;  // the latter when she was asked whether to draw anew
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
  void OnRefresh() override;  // the button that draws anew
  void OnMysteryShopRefresh(const Bytes& ms);

 protected:
  struct Reports {  // for the analytics: a tag, and numbers of texts
    const char* tag;
    int place, refresh, coins;
  };
  explicit DrawnShopWindow(Reports reports) : reports(reports) {}
  virtual void TakeRefreshCost(int) {}
  void ShowRefreshCost(int cost);

 private:
  Reports reports;
  Payment payment;  // of a thing, or for other offers
};

class MysteryShopWindow : public DrawnShopWindow {
 public:
  MysteryShopWindow();
  int RefreshCost = 0;
  void InitElement() override;
  void OnRefresh() override;

 private:
  void TakeRefreshCost(int cost) override;
};

// The offers for party coins, with the player's own in view.
class PartyDanceShopWindow : public DrawnShopWindow {
 public:
  PartyDanceShopWindow();
  void InitElement() override;
  void OnCharge();
  void OnPartyCoin();  // scripts

 private:
  void ShowRiches(const Bytes& = {});
};
