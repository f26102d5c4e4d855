// The weak guide: an arrow with a few words beside a control; it blocks no input.
#include "client/guide/guide_parts.hpp"
#include "engine/base/time.hpp"
#include "engine/graphics/screen.hpp"

// Notifies the arrow when its control hides.
class GuideArrowTarget : public LuaBehaviour {
 public:
  void OnDisable() override {
    // The component is added before its callback is assigned, so it can exist without one.
    if (onHide) onHide();
  }
  Callback<void()> onHide;
};

CLASS(GuideArrowTarget, LuaBehaviour);

// Follows its control from update to update. A click on the control reports the step, and the
// hiding of either the control or the arrow closes the guide.
class GuideArrow : public LuaBehaviour {
 public:
  void SetInfo(Node* go, std::string str);
  void ClickBtnCallback();
  void ClickTargetCallBack(Node* go) {
    SCRIPTED(GuideArrow, ClickTargetCallBack, go);
    ClickBtnCallback();
  }
  void OnTargetHide();
  void OnDisable() override { OnTargetHide(); }
  void Update() override;

  // Once set, hides send no second message and clicks no longer report; SetInfo resets it for the
  // next control.
  bool hasSendClose = false;

 private:
  void BringToFront();
  Ref<Node> target;
  Vector3 offset{0};
  double wordsUntil = 0;
};

CLASS(GuideArrow, LuaBehaviour);
FIELDS(GuideArrow, hasSendClose);

void GuideArrow::SetInfo(Node* go, std::string str) {
  SCRIPTED(GuideArrow, SetInfo, go, str);
  constexpr double kReadingSeconds = 8;  // the words then hide, since they cover the scene
  hasSendClose = false;
  wordsUntil = Time::Game() + kReadingSeconds;
  target = go;
  // Taken once, so the arrow must already be in place. With the arrow at (100, 50) and the control
  // at (90, 20) it is (10, 30), and a control that moves to (190, 20) takes the arrow to (200,
  // 50).
  offset = node->LocalPosition() - go->LocalPosition();
  go->GetOrAdd<GuideArrowTarget>()->onHide = {this, &GuideArrow::OnTargetHide};
  if (const auto button = go->Get<Button>())
    button->onClick.Add({this, &GuideArrow::ClickBtnCallback});
  else
    Listener::Get(go)->onClick.Add({this, &GuideArrow::ClickTargetCallBack});
  BringToFront();
  node->NeedInChildren<Label>()->SetText(str);
  // Places the parts at once instead of leaving them at their old positions until the next update.
  Update();
}

void GuideArrow::BringToFront() {
  // Climbs to the branch just below the interface camera's node, or just below the topmost node if
  // no camera is met.
  Node* branch = node;
  while (branch->Parent() && branch->Parent()->Parent() && !branch->Parent()->Get<InterfaceCamera>())
    branch = branch->Parent();
  int depth = 0;
  for (Panel* panel : branch->AllInChildren<Panel>()) depth = std::max(depth, panel->Depth());
  // One above the deepest panel found: 7 gives 8, and a branch without positive depths gives 1.
  node->Need<Panel>()->SetDepth(depth + 1);
}

// Puts the arrow above or below the control, where there is more room; the words stay on the screen.
void GuideArrow::Update() {
  constexpr float kToArrow = 34, kToWords = 100;
  if (!target) return;
  node->SetLocalPosition(target->LocalPosition() + offset);
  const auto widget = target->Get<Widget>();
  const float edge = widget ? static_cast<float>(widget->Height()) / 2 : 0;
  // On a screen 720 high, a control at y 600 gets the arrow below. If it is 80 high, the arrow
  // stands at -74 and the words at -140.
  const float side =
      GuideParts::ScreenPointOf(target.get()).y > static_cast<float>(Screen::Height()) / 2 ? -1 : 1;
  Node *pointer = node->Need("Pointer"), *words = node->Need("Words");
  words->SetActive(Time::Game() < wordsUntil);
  pointer->SetLocalPosition({0, side * (edge + kToArrow), 0});
  pointer->SetLocalAngles({0, 0, side > 0 ? 0 : 180});
  words->SetLocalPosition({GuideParts::ClampToScreen(0, words->Need<Widget>()->LocalSize().x, node),
                           side * (edge + kToWords), 0});
}

void GuideArrow::ClickBtnCallback() {
  SCRIPTED(GuideArrow, ClickBtnCallback);
  if (!hasSendClose) GuideParts::ReportStepDone({0});
}

void GuideArrow::OnTargetHide() {
  SCRIPTED(GuideArrow, OnTargetHide);
  // Set before the dispatch, so a hide caused by handling the message sends nothing more.
  if (!std::exchange(hasSendClose, true))
    ClientMsgDispatcher::Instance().Dispatch(MH_Guide, MA_GuideCloseWeak, {});
}
