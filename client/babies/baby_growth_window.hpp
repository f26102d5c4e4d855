#pragma once
#include "client/babies/baby_on_show.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/model/shop/shelf_texts.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"

// A baby's growth and wardrobe: items are tried on here, and saved on the server.
class BabyGrowthWindow : public UIWindow, public BabyOnShow {
 public:
  Ref<Toggle> m_ToggleGrowth, m_ToggleItems;
  Ref<Node> m_SaveRedDot;  // shown while the look is unsaved
  int _SelectSecond = 0, times = 0;
  std::vector<Ref<Toggle>> secondClassification;
  std::vector<int> _SecondClassificationNum{3},
      _SecondClassificationName{Texts::kLooks, Texts::kWings, Texts::kCharms};
  std::vector<BagData> m_loopSrollViewItems;

  BabyGrowthWindow() : BabyOnShow(static_cast<UIWindow&>(*this)) {}
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  // The pages: growth and items
  void UpdatePages();
  void DoChangePage(bool save);
  void OnSwitchSecondClassification();
  void UpdateItems();
  void ShowShopItems(std::vector<BagData> items);
  int CompareByUse(BagData left, BagData right);  // above 0: right comes first
  void OnRefreshItem(Node* row, Value data);

  // Trying clothes on
  void OnSelect(Value item);
  bool CheckEquipChanged();
  void OnBtnSave();
  void OnAvatarSelectCheck(Args pars);
  void OnDrag(Node* go, Vector2 delta);

  // Choosing a baby, and leaving
  void OnBtnLeft();
  void OnBtnRight();
  void DoChangeBaby(bool save);
  void OnChangeBaby();
  void ChangeBaby();
  void onBtnReturnClicked();
  void DoReturn(bool save);
  void OnBtnHelp();
  void OnBtnChangeName();
  void OnBtnEvolution();
  void OnBtnShop();

  void OnBabyInfoRes(const Bytes& ms);
  void OnBabyEvolUpRes(const Bytes& ms);
  void OnBabyRenameRes(const Bytes& ms);
  void OnBabyEquipRes(const Bytes& ms);

  // Implemented in Lua
  void RefreshBabyInfo();
  void OnShowTips1();
  void OnShowTips2();
  void OnShowTips3();

 private:
  void OnBabyShown() override;
  void AskToSaveLook(OnBoolChange answer);
  void SaveOrRevertLook(bool save);
  void ShowSavedLook();
  void OnGrown(Args stages);
  std::shared_ptr<void> rowTemplate;
  Ref<Node> row;
  AwaitedAnswer growth;
  bool isGrowing = false;  // the growth animation runs
};
