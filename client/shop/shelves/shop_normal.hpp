#pragma once
#include "client/core/trace_window_type.hpp"
#include "client/model/shop/shelf_texts.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/ui/left_windows.hpp"
#include "client/ui/lists/scroll_adjust.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"

class ShopItemInfo;
class ShopWindow;

// The shelves of a shop window: two rows of tabs, the search, and the page of cells.
class ShopNormal : public LuaBehaviour, public RestorableComponent {
 public:
  using Entries = ShopDataManager::Entries;

  // From the template
  Ref<Button> male, female, refresh, search;
  std::vector<Ref<Toggle>> firstClassification;
  Ref<ScrollView> scrollView, secondClassificationScroll;
  Ref<Grid> fineGrid, secondClassificationGrid;
  Ref<Node> shopItemsRoot, fineShopItemsRoot, secondClassificationPfb;
  Ref<UIScrollViewLoop> loopSrollView;
  Ref<UIScrollAdjust> scrollAdjust;
  Ref<Panel> panelRect;

  std::vector<Ref<Toggle>> secondClassification;
  std::vector<int> _SecondClassificationNum{5, 4, 3, 0};       // subtabs of each tab
  std::vector<ShopClassification> _SecondClassificationIndex;  // by subtab, or tab without subtabs
  std::vector<int> _SecondClassificationName{
      Texts::kHair,   Texts::kTops,     Texts::kTrousers, Texts::kOutfits,     Texts::kShoes, Texts::kChests,
      Texts::kUseful, Texts::kPresents, Texts::kSkin,     Texts::kPlayerWings, Texts::kLooks, Texts::kFace};
  int _SelectFrist = -1, _SelectSecond = -1;
  Entries _SearchList;
  Ref<Node> _ShopItem, _ShopFineItem;
  std::vector<Ref<ShopItemInfo>> _ShopItemInfos, _ShopFineItemInfos;
  Ref<ShopWindow> m_Shop;
  int ShopType = 0;
  ::Gender _Gender = ::Gender::None;
  std::string searchkey;
  int moneytype = 0, ordertype = 0, tagtype = 0;  // filters; 0: off
  ShopClassification ssc{};                       // the shown class
  bool _isSelfGender = true;

  ShopNormal();
  void Wake() override;
  virtual void OnAwake();
  void Start() override;

  virtual void DoChangePage(TraceWindowType inittype);
  void OnSwitchFistClassification();
  void OnSwitchSecondClassification();
  virtual void UpdateShopItems(bool repos);
  void ShowShopItems(Entries list, bool repos);
  void ShowFineShopItems(Entries list, bool repos);
  void CreateShopItemInfos(int num, Node* parent, bool fine);  // ensures at least `num` cells, for scripts
  void OnFinish();
  void OnSearch();
  void OnSerchCallBack(Args obj);
  Args State() const override;  // the chosen gender, the search and its filters
  void Restore(Args standing) override;

  // Implemented in Lua
  virtual void OnRefreshItem(Node* go, Value data);
  virtual void OnMale();
  virtual void OnFemale();
  virtual void OnRefresh();

 private:
  Entries ShowCategory(bool repos);  // shows a class with the current filters
  void Fill(UIScrollViewLoop& cells, Node& cell, const Entries& list,
            const UIScrollViewLoop::DelegateHandler& fill);
  void StopShineEffects();
  std::vector<std::shared_ptr<void>> cellTemplates;
};

// The shelves of the baby's shop.
class ShopBaby : public ShopNormal {
 public:
  Ref<ShopWindow> _babyshop;

  void Wake() override;
  void Start() override;
  void OnRefreshItem(Node* go, Value data) override;
  void OnMale() override;
  void OnFemale() override;
  void OnRefresh() override;

 private:
  void Show(::Gender gender);
};
