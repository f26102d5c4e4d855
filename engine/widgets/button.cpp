/*
 * Turns touch events into a look and into clicks. Presses, drags and hovering only set flags, from
 * which Refresh picks one state for Show to draw on the target widget. Show works from the colour,
 * sprite and face position that Init stored, so Init has to run before the first change of look.
 * Clicks take a separate path through RunClick, which checks whether they count before running the
 * handlers.
 */
#include "engine/widgets/button.hpp"

#include "engine/animation/tween.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/interface.hpp"

CLASS(Button, Component);
PRIVATE_FIELDS(Button, normalSprite, hoverSprite, pressedSprite, disabledSprite, hover, pressed,
               disabledColor, target, face, drop, dragHighlight, pixelSnap, tells);
METHODS(Button, IsEnabled, SetIsEnabled, SetDisabledLook, DisabledLook, NormalSprite, SetNormalSprite,
        SetClick, AddClick, ClearClick, RunHandlers);

static Ref<Button> current;

Maybe<Button> Button::Current() { return current.get(); }

void Button::Init() {
  // Runs once: a second reading could take a tinted colour or a lowered face for the normal one.
  if (std::exchange(ready, true)) return;
  if (!target) target = node->Get<Widget>();
  if (!target) return;
  normalColor = target->GetColor();
  if (auto* sprite = dynamic_cast<Sprite*>(target.get()); sprite && normalSprite.empty())
    normalSprite = sprite->SpriteName();
  if (face) facePlace = face->LocalPosition();
}

void Button::Show(State state) {
  Init();
  if (!target) return;
  const std::string* name = state == State::Pressed    ? &pressedSprite
                            : state == State::Disabled ? &disabledSprite
                            : state == State::Hovered  ? &hoverSprite
                                                       : &normalSprite;
  if (auto* sprite = dynamic_cast<Sprite*>(target.get())) {
    // A state without a sprite of its own falls back to the normal one, which also removes the
    // sprite of the state before.
    const std::string& shown = name->empty() ? normalSprite : *name;
    if (!shown.empty()) sprite->SetSprite(shown);
    if (pixelSnap) sprite->MakePixelPerfect();
  }
  // The pressed tint is used only without a pressed sprite, while the hover and disabled tints
  // apply along with theirs.
  const Color& tint = state == State::Pressed && pressedSprite.empty() ? pressed
                      : state == State::Disabled                       ? disabledColor
                      : state == State::Hovered                        ? hover
                                                                       : white;
  // Multiplies the stored colour, so tints don't add up: a red of 0.5 shows as 0.43 while pressed
  // and returns to 0.5.
  target->SetColor(normalColor * tint);
  if (face && drop != 0) {  // the face moves down fast and comes back slower
    bool down = state == State::Pressed;
    // The running move has to end first, or two would pull at the face. Targets are counted from
    // facePlace, so quick presses cause no drift.
    Tween::Stop(face.get());
    Tween::Move(face.get(), facePlace - Vector3(0, down ? drop : 0, 0), down ? 0.05f : 0.12f)
        .With(Ease::OutQuad);
  }
}

void Button::Refresh() {
  // An inactive button keeps its flags, and OnEnable draws them later.
  if (!IsActive()) return;
  Show(looksDisabled ? State::Disabled
       : isDown      ? State::Pressed
       : isHovered   ? State::Hovered
                     : State::Normal);
}

bool Button::IsEnabled() const {
  const auto box = node->Get<BoxCollider>();
  return Enabled() && (!box || box->Enabled());
}

void Button::SetIsEnabled(bool on) {
  // With a collider, only the collider is switched and the component's own flag stays as it is;
  // IsEnabled therefore checks both.
  if (const auto box = node->Get<BoxCollider>())
    box->SetEnabled(on);
  else
    SetEnabled(on);
  // Cleared before the look changes, so a button disabled while held doesn't come back pressed.
  isDown = false;
  SetDisabledLook(!on);
}

void Button::SetDisabledLook(bool on) {
  if (looksDisabled == on) return;
  looksDisabled = on;
  Refresh();
}

void Button::SetNormalSprite(const std::string& name) {
  Init();
  normalSprite = name;
  Refresh();
}

bool Button::RunClick() {
  const auto touch = InterfaceCamera::CurrentTouch();
  // A click without a touch, as when code calls OnClick, is let through.
  if (current || !IsEnabled() || (touch && (touch->id == -2 || touch->id == -3))) return false;
  current = this;
  RunHandlers();
  current = nullptr;
  return true;
}

// Called directly, this skips the checks of RunClick and doesn't set Current.
void Button::RunHandlers() {
  onClick.Run(StepName("click"));
  if (!tells.empty()) node->Tell(tells);
}

void Button::OnClick() { RunClick(); }

void Button::OnPress(bool down) {
  if (looksDisabled) return;
  isDown = down;
  Refresh();
}

void Button::OnDrag(Vector2) {
  // Dragging off the button shows it released; a release outside is no click.
  const auto touch = InterfaceCamera::CurrentTouch();
  bool over = dragHighlight || !touch || (touch->current == touch->pressed && !touch->scrolls);
  if (!isDown || over || looksDisabled) return;
  // Coming back over the button doesn't press it again; that takes a new OnPress.
  isDown = false;
  Refresh();
}

void Button::SetHovered(bool on) {
  isHovered = on;
  // While pressed or disabled only the flag is kept, and the next Refresh takes it into account.
  if (!isDown && !looksDisabled) Refresh();
}

void Button::OnEnable() {
  Init();
  Refresh();
}

void Button::OnDisable() {
  isDown = isHovered = false;
  // Set directly, since Refresh does nothing for an inactive button.
  if (face) face->SetLocalPosition(facePlace);
  if (ready && target && !looksDisabled) {
    target->SetColor(normalColor);
    if (auto* sprite = dynamic_cast<Sprite*>(target.get()); sprite && !normalSprite.empty())
      sprite->SetSprite(normalSprite);
  }
}
