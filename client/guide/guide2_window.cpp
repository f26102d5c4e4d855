/*
 * Lays out a mask, a marker, a text bubble and an arrow around the control that a guide step
 * names, and handles the tap on it. A guide message stores the step and calls setItems, which
 * finds the control and hands its screen point and size to setItem; that converts the point to the
 * board's space and places the parts there. OnUpdate repeats this layout when the control or the
 * screen has changed. A tap first clears the step, which stops both further layouts and further
 * taps, and a timer then reports the step and clicks the control.
 */
#include "client/guide/guide_parts.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/base/held.hpp"
#include "engine/base/nested_names.hpp"
#include "engine/widgets/list_rows.hpp"

// The spotlight: darkens all but a hole over one control. A tap there advances the guide, then clicks the
// control.
class Guide2Window : public UIWindow {
 public:
  enum SelectMode { Finger = 1, Rectangular, Circle };
  // The order must match kTails in setArrowDirection, which is indexed by direction minus UP.
  enum ArrowDirection { UP = 1, DOWN, LEFT, RIGHT, UP_RIGHT };  // the arrow's, from the bubble to the hole
  // Used as half the hole's side: setItem passes it on unhalved and setMaskPos doubles it, giving
  // a hole of 96 by 96.
  static constexpr int FINGER_WIDTH = 48;

  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void OnShowGuide(Args pars);
  void setItems();
  void setItem(Vector2 screenPos, Vector2 fixpos, int mode, int arrow, int maskWidth, int maskHeight,
               int offsetX, int offsetY);
  void setMaskPos(Vector3 targetPos, int width, int height);
  void setArrowDirection(int direction);
  void onBtnHoleClicked();
  void enableBtn();

  Held<Qm::NoviceGuide> guide;
  Ref<Node> targetGO;

 private:
  void waiteSendMessage(Args pars);
  std::optional<Vector2> BubbleOffset(int mode, int arrow, Vector2 half);
  Vector2 shownAt{0}, shownIn{0};  // the target's point and the screen's size at the last layout
  // Carries the control from the tap to the timer's callback, as targetGO is cleared at once.
  Ref<Node> pressed;
};

CLASS(Guide2Window, UIWindow);
FIELDS(Guide2Window, guide, targetGO, FINGER_WIDTH);
NAMES_OF(Guide2Window::SelectMode, Finger = 1, Rectangular, Circle);
NAMES_OF(Guide2Window::ArrowDirection, UP = 1, DOWN, LEFT, RIGHT, UP_RIGHT);

namespace {
const std::string kBoard = "Mask/Board", kFinger = kBoard + "/Finger", kDark = kBoard + "/Mask/",
                  kHole = kDark + "btn_hole", kGroup = kBoard + "/Content", kBubble = kGroup + "/spr_huang1",
                  kFrame = kBoard + "/Kuang/spr_kuang1", kRing = kBoard + "/Kuang/spr_kuang2";
constexpr const char* kQuestions[] = {"QuitAppWindow",     "MessageBoxWindow",
                                      "MessageBoxWindow2", "MessageBoxCountDownWindow",
                                      "ReloginWindow",     "ReconnectServerWindow"};
}  // namespace

void Guide2Window::OnInit() {
  SCRIPTED(Guide2Window, OnInit);
  Listen(MH_Guide, MA_GuideShow, {this, &Guide2Window::OnShowGuide});
}

void Guide2Window::OnOpen(Args pars) {
  SCRIPTED(Guide2Window, OnOpen, pars);
  targetGO = nullptr;
  OnTap(kHole, {this, &Guide2Window::onBtnHoleClicked});
  StartUpdate();
}

// Keeps the hole on a control that moves, is recreated, or shifts with the screen's size.
bool Guide2Window::OnUpdate(float seconds) {
  SCRIPTED(Guide2Window, OnUpdate, seconds);
  // guide is null between a tap and the next step, so the layout rests and the hole stays
  // disabled.
  if (!guide || !Root) return false;
  const bool isAsked =
      std::ranges::any_of(kQuestions, [](const char* window) { return World::Find(window); });
  GetChild(kBoard)->SetActive(!isAsked);  // the guide covers all windows, so it hides for questions
  // The known control is kept while it is active; otherwise the name is looked up again, which
  // finds a recreated one.
  Node* target = targetGO && targetGO->IsActive() ? targetGO.get() : World::Find(guide->target).get();
  // Lays out only on a change, because setItems also restarts the bubble's slide and enables the
  // hole; running it on each update would hold the slide at its start.
  if (target && (target != targetGO.get() || GuideParts::ScreenPointOf(target) != shownAt ||
                 InterfaceRoot::Size() != shownIn))
    setItems();
  return false;
}

void Guide2Window::OnShowGuide(Args pars) {
  SCRIPTED(Guide2Window, OnShowGuide, pars);
  guide = pars.Get<GuideParts::Step>(0);
  setItems();
}

void Guide2Window::setItems() {
  SCRIPTED(Guide2Window, setItems);
  if (!guide) return;
  if (guide->target.empty()) return LogError(Format("the guide : {0} has no target!", guide->id));
  targetGO = World::Find(guide->target);
  // The step stays set, so OnUpdate goes on looking and lays out once the control appears.
  if (!targetGO) return LogError("can't find target : " + guide->target);
  const auto widget = targetGO->Get<Widget>();
  // Frame and ring take their size from the widget, so a control without one gets the finger. This
  // also keeps the widget->Width() below from being reached with a null widget.
  const int mode =
      widget && (guide->parma1 == Rectangular || guide->parma1 == Circle) ? guide->parma1 : Finger;
  // A value outside 1 to 5, such as 0, falls back to RIGHT.
  const int arrow = guide->parma2 >= UP && guide->parma2 <= UP_RIGHT ? guide->parma2 : RIGHT;
  ListRows::Name(GetChild(kHole), guide->target);  // ignores a double tap on the previous control
  shownAt = GuideParts::ScreenPointOf(targetGO.get());
  shownIn = InterfaceRoot::Size();
  GetChildComponent<Label>(kBubble + "/lab_content")->SetText(guide->content);
  setItem(shownAt, Helper::ParseVector2(guide->fixPos), mode, arrow,
          mode == Finger ? FINGER_WIDTH : widget->Width(), mode == Finger ? FINGER_WIDTH : widget->Height(),
          0, 0);
}

void Guide2Window::setItem(Vector2 screenPos, Vector2 fixpos, int mode, int arrow, int maskWidth,
                           int maskHeight, int offsetX, int offsetY) {
  SCRIPTED(Guide2Window, setItem, screenPos, fixpos, mode, arrow, maskWidth, maskHeight, offsetX, offsetY);
  const std::string& marker = mode == Finger ? kFinger : mode == Rectangular ? kFrame : kRing;
  for (auto& each : {kFinger, kFrame, kRing}) GetChild(each)->SetActive(each == marker);
  // fixpos is in the board's units, so it is added after the conversion from screen pixels.
  Vector3 at = GuideParts::LocalPointOf(screenPos, GetChild(kBoard)) + Vector3(fixpos, 0);
  // Here the size arrives whole: a control of 200 by 80 gives its marker that size and then leaves
  // halves of 100 and 40 for the hole and the bubble. The finger's size is already a half.
  if (mode != Finger) {
    at += Vector3(offsetX, offsetY, 0);
    GetChildComponent<Widget>(marker)->SetSize(maskWidth, maskHeight);
    maskWidth /= 2;
    maskHeight /= 2;
  }
  GetChild(marker)->SetLocalPosition(at);
  setMaskPos(at, maskWidth, maskHeight);
  if (auto offset = BubbleOffset(mode, arrow, Vector2(maskWidth, maskHeight)))
    GetChild(kGroup)->SetLocalPosition(at + Vector3(*offset, 0));
  // Comes after the group is placed, because it reads the group's position to fit the bubble on
  // the screen and to end the slide there.
  setArrowDirection(arrow);
}

// Returns the offset from the marker to the bubble's group; none: the bubble stays.
std::optional<Vector2> Guide2Window::BubbleOffset(int mode, int arrow, Vector2 half) {
  constexpr Vector2 LEFT_DIS{-88, 0}, UP_DIS{0, 66}, kOverFinger{50, 110}, kBesideFinger{100, 0},
      kBesideRing{360, 0};
  if (arrow == RIGHT) return LEFT_DIS;
  if (arrow == UP_RIGHT && mode != Rectangular) return std::nullopt;
  // Of the arrows left for the finger, UP takes the zero offset.
  if (mode == Finger) return arrow == DOWN ? kOverFinger : arrow == LEFT ? kBesideFinger : Vector2(0);
  // UP, DOWN and the frame's UP_RIGHT arrive here. With half.y at 40, DOWN lifts the group by 106
  // and the others lower it by 106.
  if (arrow != LEFT) return Vector2(0, (half.y + UP_DIS.y) * (arrow == DOWN ? 1 : -1));
  if (mode != Rectangular) return kBesideRing;
  // For LEFT the bubble extends to the left of the group's origin, so the group must move by the
  // bubble, its tail and half the hole: 300 + 20 + 100 gives 420.
  return Vector2(GetChildComponent<Widget>(kBubble)->Width() +
                     GetChildComponent<Widget>(kGroup + "/spr_zuo")->Width() + half.x,
                 0);
}

// Takes half sizes. With 100 and 40 around (0, 0), the hole is 200 by 80, the side pieces go to x
// -100 and 100, and the upper and lower ones to y 40 and -40.
void Guide2Window::setMaskPos(Vector3 targetPos, int width, int height) {
  SCRIPTED(Guide2Window, setMaskPos, targetPos, width, height);
  GetChild(kHole)->SetLocalPosition(targetPos);
  GetChildComponent<Widget>(kHole)->SetSize(2 * width, 2 * height);
  // The tap on the step before has disabled the button.
  GetChildComponent<Button>(kHole)->SetIsEnabled(true);
  GetChild(kDark + "mask_left")->SetLocalPosition(targetPos - Vector3(width, 0, 0));
  GetChild(kDark + "mask_right")->SetLocalPosition(targetPos + Vector3(width, 0, 0));
  GetChild(kDark + "mask_up")->SetLocalPosition(targetPos + Vector3(0, height, 0));
  GetChild(kDark + "mask_down")->SetLocalPosition(targetPos - Vector3(0, height, 0));
  // The upper and lower pieces are only as wide as the hole and so fill the gap between the side
  // pieces.
  for (const char* piece : {"mask_up", "mask_down"})
    GetChildComponent<Widget>(kDark + piece)->SetWidth(2 * width);
}

void Guide2Window::setArrowDirection(int direction) {
  SCRIPTED(Guide2Window, setArrowDirection, direction);
  constexpr float kSlide = 20, kTailFromCorner = 66, kTailFromSide = 8;
  constexpr std::pair<const char*, Vector2> kTails[] = {
      {"/spr_shang", {0, -1}}, {"/spr_xia", {0, 1}}, {"/spr_zuo", {1, 0}}, {"/spr_you", {-1, 0}}};
  // Keeps the index into kTails within its four entries; UP_RIGHT shares the entry of UP.
  if (direction < UP || direction > UP_RIGHT) return;
  const auto& [shown, away] = kTails[(direction == UP_RIGHT ? UP : direction) - UP];
  // Comparing the pointers is enough, as `shown` comes from this same array.
  for (auto& tail : kTails) GetChild(kGroup + tail.first)->SetActive(tail.first == shown);

  auto group = GetChild(kGroup);
  const auto width = static_cast<float>(GetChildComponent<Widget>(kBubble)->Width());
  // The x of the bubble's right edge in the group. For a width of 300, UP_RIGHT gives 234, so the
  // left edge is at -66. UP and DOWN centre the bubble and give 150, plus whatever shift the
  // screen's edge requires.
  float right = 0;
  if (direction == UP_RIGHT) right = width - kTailFromCorner;
  if (direction == UP || direction == DOWN) right = GuideParts::ClampToScreen(0, width, group) + width / 2;
  GetChild(kBubble)->SetLocalPosition({right, 0, 0});
  GetChild(kGroup + "/spr_zuo")->SetLocalPosition({-width - kTailFromSide, 0, 0});

  auto slide = GetChildComponent<TweenPosition>(kGroup);
  slide->to = group->LocalPosition();
  // The slide starts 20 units away on the bubble's side and moves toward the hole; for UP that is
  // from below.
  slide->from = slide->to + Vector3(away * kSlide, 0);
  slide->Restart();
}

void Guide2Window::onBtnHoleClicked() {
  SCRIPTED(Guide2Window, onBtnHoleClicked);
  if (!guide || !targetGO) return;  // already pressed, or the control is gone: see GuideManager
  GetChildComponent<Button>(kHole)->SetIsEnabled(false);
  GetChild(kFinger)->SetActive(false);
  // Cleared before the timer runs, so that neither a second tap nor OnUpdate acts on the finished
  // step.
  guide = nullptr;
  pressed = std::exchange(targetGO, nullptr);
  TimerManager::Instance().AddFarmeTimer(1, {this, &Guide2Window::waiteSendMessage});
}

void Guide2Window::waiteSendMessage(Args pars) {
  SCRIPTED(Guide2Window, waiteSendMessage, pars);
  const Ref<Node> target = pressed;  // kept, as reporting may close this window
  GuideParts::ReportStepDone();
  if (target) InterfaceCamera::Click(target.get());
}

void Guide2Window::enableBtn() {
  SCRIPTED(Guide2Window, enableBtn);
  GetChild(kFinger)->SetActive(true);
  GetChildComponent<Button>(kHole)->SetIsEnabled(true);
}
