#pragma once
#include "client/badges/badge_shelves.hpp"
#include "client/ui/ui_window.hpp"

// A window of the player's badges. Requests them again, as the manager may hold old ones or another player's.
class BadgeListWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void OnBadgeInfoRes(const Bytes& stream);
  void FillTabItemInfo(Node* go, BadgeMgr::Category list, int pos);
  void FillBadgeItemInfo(Node* go, BadgeMgr::Badge info);
  virtual void OnClickItem(Node* go);
  void OnClickMenuBtnLook(Node* obj);

  Ref<Node> btnClose, curSelectGo;
  Ref<Table> tabContainer;
  BadgeShelves::Pool badgeGoPool, tabGoPool;

 private:
  virtual void Fill() {}
};

// All badges; missing ones are faint.
class BadgePreviewWindow : public BadgeListWindow {
 public:
  void FillBagePreview();

 private:
  void Fill() override { FillBagePreview(); }
};

// The collection: the badges that the player owns, to wear and to take off.
class BadgeMineWindow : public BadgeListWindow {
 public:
  void OnInit() override;
  void FillBageMine();
  void OnClickItem(Node* go) override;
  void OnClickPutOn(Node* obj);
  void OnClickTakeOff(Node* obj);
  void OnEquipBadgeRes(const Bytes& stream);
  void ResetEquipFlag(int badge);  // updates the badge's worn mark

  BadgeMgr::Categories mineBadgeDic;

 private:
  void Fill() override { FillBageMine(); }
};
