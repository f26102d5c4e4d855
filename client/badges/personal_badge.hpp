#pragma once
#include "client/badges/badge_shelves.hpp"
#include "client/model/player/role_data.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

// The personal page's tab of a player's badges. The owner can wear them from here.
class PersonalBadge : public ChildWindow {
 public:
  explicit PersonalBadge(Node* root);
  void SetData(std::shared_ptr<RoleData> data);
  void OnOpen() override;
  void OnClose() override;
  void Destroy() override;
  void RefreshUI();
  void OnBadgeInfoRes(const Bytes& stream);
  void FillBage();
  void FillTabItemInfo(Node* go, BadgeMgr::Category list, int pos);
  void FillBadgeItemInfo(Node* go, BadgeMgr::Badge info);
  void OnClickItem(Node* go);
  void OnClickMenuBtnLook(Node* obj);
  void OnClickPutOn(Node* obj);
  void OnClickTakeOff(Node* obj);
  void OnEquipBadgeRes(const Bytes& stream);

  bool isMine = false;
  Ref<Table> tabContainer;
  Ref<Label> labNoBadge;
  BadgeShelves::Pool badgeGoPool, tabGoPool;
  BadgeMgr::Categories BadgeDic;
  Held<RoleData> mData;
  Ref<Node> curSelectGo, hasBadgeGo;

 private:
  Bytes shown;  // last answer, to skip unchanged ones
};
