#pragma once
#include "client/couples/tree/couple_item.hpp"
#include "client/ui/ui_window.hpp"

class Grid;
class ScrollBar;
class ScrollView;

// Lists the married couples; the selected one is shown beside the list. Filled by scripts.
class WeddingHallWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void UpdateUI();
  void OnResponseFriendList(Value answer);
  void OnSelectItem(int index);
  void OnClickClose();
  void OnReposFinish();
  void OnDragFinish();

  Ref<Grid> m_Gird;
  Ref<ScrollView> m_ScrollView;
  Ref<ScrollBar> m_ScrollBar;
  Ref<Node> m_ItemPfb;
  std::vector<std::shared_ptr<CoupleItem>> m_ItemList;
  std::vector<int> m_CoupleList;  // couple ids
  Held<CoupleItem> m_SelectItem;
  Vector3 m_RolePos{0};  // viewport x and y; depth
  float m_MiniSize = 0;
  bool m_HasGetAll = false;
};
