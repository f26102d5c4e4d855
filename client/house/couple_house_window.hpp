#pragma once
#include "client/core/frame_steps.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

class Stick;

// Target of a finger's touch: none, the interface or the scene.
ENUM(LocalTouchState, TOUCH_NONE, TOUCH_UI, TOUCH_EMPTY);

// The controls of the couple's house: the chosen baby's state and care, and a stick to walk. A tap on a chair
// or the bed highlights it and sends the avatar there.
class CoupleHouseWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float time) override;

  void OnGetBabyInfo(const Bytes& ms);
  void UpdateBaby(Args pars);
  void UpdateRedDot(Args pars);
  void UpdateUI(Args pars);
  void UpdateBabyInfo();  // in Lua: shows the chosen baby

  void OnReturnClicked();
  void OnAdoptClicked();
  void OnBtnTaskClicked();
  void OnBtnGrowthClicked();
  void OnBtnShopClicked();
  void OnTakePhoto();
  void OnFeedHelpClicked();
  void OnHappyHelpClicked();
  void OnActivityHelpClicked();
  void OnBabySelectMale();
  void OnBabySelectFemale();
  void OnFeedClicked();
  void OnPlayClicked();
  void OnOutClicked();
  void OnTakeOutConfirmed(bool yes);
  void OnCancelOutClicked();
  void onBtnLeaveClicked();
  void OnHide(Node* target);

  void CheckInput();
  Maybe<Node> HitTest(Vector2 point);
  bool SelectObj(Node* object);
  void UnSelectObj();
  void UseHouseObj(Node* object);  // null: the avatar gets up

  Ref<Node> adoptLayer, BottomRight, topRight, topRight1, babySelect;
  Ref<ProgressBar> barBabyFeed, barBabyHappy, barBabyActivity;
  Ref<Label> labelBabyFeed, labelBabyHappy, labelBabyActivity;
  Ref<Sprite> genderFeed, genderHappy, genderActivity;
  Ref<Node> btnBabyFeed, btnBabyPlay, btnBabyOut, btnCancelOut, feedhelp, happyhelp, activityhelp;
  Ref<Node> btnMale, btnFemale, spriteMaleSelect, spriteFemaleSelect;
  Ref<Node> _buttonbg, adoptBtn, taskBtn, taskDot, growthBtn, growthDot, photoBtn, shopBtn, leaveBtn;
  Ref<Grid> _bottomrightgrid;
  Ref<Sprite> _hidebuttonsprite;
  Ref<Stick> _controller;
  std::vector<Ref<Node>> yizi;
  Ref<Node> bed;
  Held<Material> _MaterialNormal, _MaterialHighLight;
  int hidestate = 1;                           // button bar: 1 open, -1 closed, 2 opening, -2 closing
  std::map<int, LocalTouchState> touchStates;  // by finger
  Ref<Node> m_CurrentHitObj;

 private:
  FrameSteps steps;
  int toTakeOut = 0;  // id of the baby that the player is asked about
  void FindParts();
  void FindFurniture();
  void Choose(Qm::GENDER gender);
  void SendBabyOut(int baby, bool out);
  void AnimateButtonBar();
  void FinishButtonBar(bool isOpen);
  void SetFurnitureMaterial(const std::shared_ptr<Material>& material);
};
