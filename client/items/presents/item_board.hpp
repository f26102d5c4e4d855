#pragma once
// Shared by the boards of presents and interactions. The template's part is content/ui/items/board.tmpl.
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/shop/shop_item.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Source of a board's item: the first parameter of cells, events and send boxes.
constexpr int kFromBag = 0, kFromShop = 1;

// An item on a board, with its price or the owned count.
class ItemBoardCell : public ChildWindow {
 public:
  struct Kind {
    MsgHandle handle;
    MsgAction chosen;
    int ownedText;
  };
  ItemBoardCell(Node* root, Kind kind);
  virtual void SetData(Args pars);  // [kFromBag, BagData] or [kFromShop, ShopItem]
  void onClick();

  int type = kFromBag;
  BagData bagData;
  Held<ShopItem> shopItem;
  Held<Item> item;

 private:
  Kind kind;
};

// A row of items that slides in from below, with the receiving player.
class ItemBoard : public UIWindow {
 public:
  void OnInit() override;
  void OnClose() override;
  void onTogChanged();
  void setItems(int togIndex, bool needRespos);
  void callSetItems(Args pars);  // called when the bag changes
  void onNewBagNotices(const Bytes& ms);
  void refreshRiches();
  void onRefreshRiches(Args pars);
  void onSetItem(Args pars);  // [code] or [code, CostType, cost]
  void onBtnCloseClicked();
  std::string TargetName();

  int targetSn = 0;
  int currentItemCode = -1;  // chosen in a send box
  CostType currentCostType = CostType::Gold;
  std::int64_t currentCost = 0;
  std::vector<BagData> bagDatas;
  std::vector<std::shared_ptr<ShopItem>> shopItems;

 protected:
  static constexpr int kNoItem = -1, kInteraction = 323;
  virtual std::unique_ptr<ItemBoardCell> MakeCell(Node* root) = 0;
  virtual Args CellData(int type, Value thing) { return {type, thing}; }
  virtual std::vector<BagData> OwnedItems() = 0;
  virtual bool Accepts(const Item& item) const = 0;  // true if the item belongs on this board
  virtual void OnSlideOutBegin() {}                  // called when sliding out starts
  virtual void OnSlideOutEnd() = 0;

  void LoadItems(std::initializer_list<ShopClassification> classes);
  void ShowFirstList();
  void SlideIn();
  void SetTarget(int usersn, const std::string& nick);
  void SelectTarget(const Qm::PacketSlotUserInfo& slot);
  bool IsTabOn(int tab);
  void ScheduleRefill();

 private:
  void Slide(Args);
  void EndSlide(Args) { OnSlideOutEnd(); }
  std::vector<std::unique_ptr<ItemBoardCell>> itemList;
};
