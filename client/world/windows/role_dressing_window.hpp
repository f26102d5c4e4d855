#pragma once
#include "client/model/items/item.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One variant of an item that can be tried on.
class RoleDressingItem : public ChildWindow {
 public:
  explicit RoleDressingItem(Node* object);
  void SetData(std::shared_ptr<Item> item);
  void setCorner(bool isShow);  // marks the variant as worn
  Held<Item> Data() const { return item; }
  Maybe<Button> GetButton() const { return m_Root->Get<Button>(); }

 private:
  Held<Item> item;
};

// Tries an item on, beside its variants, on a copy of the player. Opened with [item].
class RoleDressingWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void dressing(std::shared_ptr<Item> item, RoleDressingItem* roleDressingItem);
  void onGroupItemClicked();
  void onBtnBackClicked();
  // True while an item is being tried on. The couple's board, which uses the same camera, then opens on
  // return.
  static bool PostponeCoupleBoard(const Args& couple);

 private:
  void ShowItemGroup(int group);
  void WidenPreview();
  void MarkWornItems();
  Ref<Camera> camera;
  bool boardWasOpen = false;
  std::optional<Args> shownCouple;  // arguments of the couple's board
  std::vector<std::unique_ptr<RoleDressingItem>> cells;
};
