#pragma once
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

// The badge hall: a card for each category, with how many of its badges the player has.
class BadgeFactoryWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void RequestBadgeInfo();
  void OnBadgeInfoRes(const Bytes& stream);
  void RequestQuestInfoList();
  void onGetQuestInfoRes(const Bytes& stream);
  void FillBadge();
  void FillBadgeItemInfo(Node* go, int pos);
  void OnClickMyBadge();
  void OnClickBadgePreview();
  void OnClickBadgeTask(Node* go);

  Ref<Node> btnClose, btnMyBadge, btnBadgePreview, itemPfb;
  Ref<Grid> grid;
  Ref<Node> shejiaoSprGO;
  std::vector<Ref<Node>> badgePreviews;
};

// The tasks of one category, to claim their badges. Drawn in Lua. Opened with [category], or nothing for the
// category opened last.
class BadgeTaskWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void InitElement();
  void FillBadgeTask();
  void OnClickGotoTargetWin(Node* go);
  void RequestQuestInfoList();
  void OnGetQuestInfo(Args pars);
  void onGetQuestInfoRes(const Bytes& stream);
  void OnClickGetTaskReward(Node* go);
  void OnGetQuesetRewardRes(const Bytes& stream);
  void OnClickCloseUI();

  Ref<Node> btnClose, oriGo;
  Ref<Label> labTitle;
  Ref<Grid> grid;
  int badgePos = 0;
  std::vector<Ref<Node>> GoPool;
  Ref<Node> guideGetGO;
  bool isGuideChecked = false;
};
