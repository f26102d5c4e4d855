/*
 * Widgets that answer a click or a toggle by redrawing their own nodes. UIButton adds a brief
 * scaling pop to the engine's button, and SliderButton turns its toggle's value into a slide that
 * Update moves frame by frame. ShiftButton keeps its state in which of two nodes is active, and
 * UIToggleLabelColor recolours a label when its toggle changes.
 */
#include "client/ui/widgets/buttons.hpp"

#include "client/core/helper.hpp"
#include "engine/animation/tween.hpp"
#include "engine/templates/template.hpp"

CLASS(UIButton, Button);
FIELDS(UIButton, scaleOnClick);
METHODS(UIButton, SetLook);
CLASS(SliderButton, LuaBehaviour);
FIELDS(SliderButton, issel);
METHODS(SliderButton, SetIssel, SetClickBack);
CLASS(ShiftButton, LuaBehaviour);
FIELDS(ShiftButton, mode1, mode2, onStateChanged);
METHODS(ShiftButton, AddStateChanged, RemoveStateChanged);
CLASS(UIToggleLabelColor, LuaBehaviour);
FIELDS(UIToggleLabelColor, m_SelectColor, m_UnselectColor, m_ApplyGradient, m_SelectGradientTop,
       m_SelectGradientBottom, m_UnselectGradientTop, m_UnselectGradientBottom, m_OverWriteEffectColor,
       m_SelectEffectColor, m_UnselectEffectColor);

static const bool stands = Template::ReplaceComponent("Button", "UIButton");

void UIButton::SetLook(const std::string& sprite) {
  SetNormalSprite(sprite);
  pressedSprite = sprite + "_pressed";
}

void UIButton::OnClick() {
  SCRIPTED(UIButton, OnClick);
  Button::OnClick();
  // The click handlers have run by now and may have hidden the button, so it is checked before a
  // routine starts.
  if (scaleOnClick && IsActive()) {
    StopRoutine("Pop");
    Run(Pop(), "Pop");
  }
}

Routine UIButton::Pop() {
  constexpr float kSeconds = 0.2f;
  // `rest` outlives a stopped pop: with a rest size of 1, a click at 1.1 grows to 1.2 again, not
  // to 1.32, and returns to 1.
  if (!rest) rest = node->LocalScale();  // a click during a pop starts from the same size
  Tween::Scale(node, *rest * 1.2f, kSeconds);
  co_await Seconds(kSeconds);
  Tween::Scale(node, *rest, kSeconds);
  co_await Seconds(kSeconds);
  rest.reset();
}

void UIButton::OnDisable() {
  // Hiding can cut a pop short, so the scale is put back here; emptying `rest` makes the next pop
  // measure anew.
  if (rest) node->SetLocalScale(*std::exchange(rest, std::nullopt));
  Button::OnDisable();
}

namespace {
constexpr float kSlideSeconds = 0.3f;
constexpr int kMargin = 17;  // distance of the thumb's middle from the track's ends
}  // namespace

void SliderButton::Start() {
  toggle = node->Get<Toggle>();
  track = node->Get<Sprite>();
  thumb = Helper::GetGo(node, "Thumb");
  bar = Helper::GetElement<Sprite>(node, "Bar");
  left = Helper::GetElement<Label>(node, "Titleleft");
  right = Helper::GetElement<Label>(node, "Titleright");
  track->onSizeChanged.Add({this, &SliderButton::FitToTrack});
  started = true;
  // `issel` already equals the new value, so an onClick raised by this returns early, with no
  // slide and no callback.
  toggle->SetValue(issel);
  FitToTrack();
}

void SliderButton::SetIssel(bool on) {
  // SetValue leads to onClick through the toggle; the flag lets that call start the slide but
  // holds back the callback. Before Start there is no toggle yet, so the value waits in `issel`.
  quiet = true;
  if (started)
    toggle->SetValue(on);
  else
    issel = on;
  quiet = false;
}

void SliderButton::onClick() {
  SCRIPTED(SliderButton, onClick);
  if (!started || toggle->Value() == issel) return;
  issel = toggle->Value();
  // A sliding thumb reverses where it is.
  progress = std::exchange(sliding, true) ? 1 - progress : 0;
  // The start is dated back to match. Turned round at 0.3 of the way, progress becomes 0.7 and the
  // start lies 0.21 s in the past, so the thumb stays where it was.
  begun = Time::Game() - static_cast<double>(kSlideSeconds * progress);
  if (!quiet && clicked) clicked(issel);
}

void SliderButton::FitToTrack() {
  // Both widths are measured from the bar's x, read before the bar is moved below. With x at 7 and
  // a track of 260 they are 10 and 236.
  const float start = bar->node->LocalPosition().x;
  shortBar = static_cast<int>(kMargin - start);
  longBar = static_cast<int>(static_cast<float>(track->Width() - kMargin) - start);
  bar->node->SetLocalPosition({7, 1, 0});
  left->node->SetLocalPosition({track->Width() / 2 - 8, 0, 0});
  right->node->SetLocalPosition({track->Width() / 2 + 8, 0, 0});
  Show();
}

void SliderButton::Show() {
  const float on = sliding ? (issel ? progress : 1 - progress) : issel ? 1.0f : 0.0f;
  const float x = Lerp(static_cast<float>(kMargin), static_cast<float>(track->Width() - kMargin), on);
  thumb->SetLocalPosition({x, 0, 0});
  bar->SetWidth(static_cast<int>(Lerp(static_cast<float>(shortBar), static_cast<float>(longBar), on)));
  const bool passed = x > left->node->LocalPosition().x + static_cast<float>(left->Width() / 2);
  left->node->SetActive(sliding ? passed : issel);
}

void SliderButton::Update() {
  if (!sliding) return;
  progress = static_cast<float>(Time::Game() - begun) / kSlideSeconds;
  // On the last step `sliding` is already false, so Show draws the exact end position.
  sliding = progress <= 1;
  progress = Clamp01(progress);
  Show();
}

void ShiftButton::Wake() {
  LuaBehaviour::Wake();
  SetMode(true);
}

void ShiftButton::SetMode(bool first) {
  SCRIPTED(ShiftButton, SetMode, first);
  mode1->SetActive(first);
  mode2->SetActive(!first);
}

void ShiftButton::SelectMode(bool first) {
  SCRIPTED(ShiftButton, SelectMode, first);
  SetMode(first);
  onStateChanged.Run(StepName("SelectMode"), first);
}

void ShiftButton::OnClick() {
  SCRIPTED(ShiftButton, OnClick);
  SelectMode(!mode1->Active());
}

void UIToggleLabelColor::Start() {
  m_Toggle = node->Get<Toggle>();
  m_Label = node->GetInChildren<Label>();
  // Show uses both without a check, so it is attached only when both exist.
  if (!m_Toggle || !m_Label) return;
  m_Toggle->onChange.Add({this, &UIToggleLabelColor::Show});
  Show();
}

void UIToggleLabelColor::Show() {
  SCRIPTED(UIToggleLabelColor, Show);
  const bool on = m_Toggle->Value();
  m_Label->SetColor(on ? m_SelectColor : m_UnselectColor);
  m_Label->SetApplyGradient(m_ApplyGradient);
  if (m_ApplyGradient) {
    m_Label->SetGradientTop(on ? m_SelectGradientTop : m_UnselectGradientTop);
    m_Label->SetGradientBottom(on ? m_SelectGradientBottom : m_UnselectGradientBottom);
  }
  if (m_OverWriteEffectColor) m_Label->SetEffectColor(on ? m_SelectEffectColor : m_UnselectEffectColor);
}
