/*
 * Lays out bars for a value from 0 to 1 and turns touches into such values. SetValue is the common
 * path: it limits and snaps the value, redraws through the virtual Show, then runs the change
 * handlers. Show places the foreground with Stretch, which sliders and scroll bars share. Touches
 * come in through OnPress and OnDrag, pass through ShareAt and the virtual MoveTo, and end in
 * SetValue.
 */
#include "engine/widgets/bars.hpp"

#include "engine/widgets/sprite.hpp"

CLASS(ProgressBar, Component);
PRIVATE_FIELDS(ProgressBar, value, background, foreground, thumb, direction, steps);
METHODS(ProgressBar, Value, SetValue, Background, Foreground, SetForeground, GetAlpha, SetAlpha, AddChange,
        SetChange);
CLASS(Slider, ProgressBar);
CLASS(ScrollBar, Slider);
PRIVATE_FIELDS(ScrollBar, barSize);
METHODS(ScrollBar, BarSize, SetBarSize);

static Ref<ProgressBar> current;

Maybe<ProgressBar> ProgressBar::Current() { return current.get(); }

void ProgressBar::SetValue(float share) {
  share = std::isnan(share) ? 0 : Clamp01(share);
  // With 5 steps the values are 0, 0.25, 0.5, 0.75 and 1, so 0.6 becomes 0.5. The test for more
  // than one step also avoids a division by zero.
  if (steps > 1) share = std::round(share * static_cast<float>(steps - 1)) / static_cast<float>(steps - 1);
  // Compared after snapping, so a drag within one step reports nothing.
  if (share == value) return;
  value = share;
  Show();
  NotifyChange();
}

void ProgressBar::NotifyChange() {
  if (!node) return;
  // A handler may set another bar's value; the outer bar is put back as current once the inner
  // handlers are done.
  auto before = std::exchange(current, this);
  onChange.Run(StepName("change"));
  current = before;
}

float ProgressBar::GetAlpha() const {
  return foreground ? foreground->Alpha() : background ? background->Alpha() : 1;
}
void ProgressBar::SetAlpha(float alpha) {
  if (!background) background = node->Get<Widget>();  // a list may hide its bar before Start
  for (auto& widget : {background, foreground, thumb})
    if (widget) widget->SetAlpha(alpha);
}

void ProgressBar::Start() {
  if (!background) background = node->Get<Widget>();
  // Show is virtual, so a scroll bar is laid out by its own version when the background changes
  // size.
  if (background) background->onSizeChanged.Add({this, &ProgressBar::Show});
  Show();
}

// Lays the foreground from `from` to `to`, each 0 to 1 along the bar.
void ProgressBar::Stretch(float from, float to) {
  if (!background || !foreground) return;
  Rect room = background->LocalRect();
  bool backwards = direction == BarDirection::RightToLeft || direction == BarDirection::TopToBottom;
  // A range of 0 to 0.3 becomes 0.7 to 1, still with the lower end first.
  if (backwards) from = 1 - from, to = 1 - to, std::swap(from, to);
  bool across = IsAcross();
  shownLength = across ? background->Width() : background->Height();
  // Measured once, before the foreground is first resized below; -1 means not yet measured. The
  // field holds both margins together: a background of 200 and a foreground of 190 give 10, so 5
  // at either end and 190 to fill.
  if (fullLength < 0) {  // the template's foreground defines the margin at both ends
    int own = across ? foreground->Width() : foreground->Height();
    fullLength = std::clamp(shownLength - own, 0, 32);
  }
  float margin = static_cast<float>(fullLength) / 2, length = static_cast<float>(shownLength) - margin * 2;
  float start = (across ? room.x : room.y) + margin + from * length, size = (to - from) * length;
  auto* sprite = dynamic_cast<Sprite*>(foreground.get());
  const auto* entry = sprite ? sprite->Entry() : nullptr;
  int least = entry ? (across ? entry->left + entry->right : entry->top + entry->bottom) : 0;
  foreground->node->SetActive(size > 0.5f);
  // Keeps room for both 9-slice borders: with borders of 16 and 16, a size of 19 is shown as 32,
  // unless the bar itself is shorter.
  int shown = std::max(static_cast<int>(std::lround(size)), std::min(least, static_cast<int>(length)));
  // A foreground widened to its borders must keep its far end in place: start 176 and size 19
  // shown as 32 moves the start to 163, and the end stays at 195.
  if (backwards) start += size - static_cast<float>(shown);
  // Goes through world space because the foreground need not be a child of the background.
  Vector3 low = background->node->ToWorld(across ? Vector3(start, room.Center().y, 0)
                                                 : Vector3(room.Center().x, start, 0));
  Vector3 at = foreground->node->Parent() ? foreground->node->Parent()->ToLocal(low) : low;
  if (across)
    foreground->SetWidth(shown);
  else
    foreground->SetHeight(shown);
  Vector2 pivot = foreground->PivotOffset();
  Vector3 place = foreground->node->LocalPosition();
  // The node sits at the widget's pivot, so with a pivot of 0.5 and a length of 32 it goes 16 past
  // the start. The other axis keeps its position.
  if (across)
    place.x = at.x + pivot.x * static_cast<float>(shown);
  else
    place.y = at.y + pivot.y * static_cast<float>(shown);
  foreground->node->SetLocalPosition(place);
}

void ProgressBar::Show() {
  if (!node) return;
  Stretch(0, value);
  if (!thumb || !background) return;
  Rect room = background->LocalRect();
  bool backwards = direction == BarDirection::RightToLeft || direction == BarDirection::TopToBottom;
  float share = backwards ? 1 - value : value;
  bool across = IsAcross();
  // Half the thumb is kept free at both ends so that it stays inside the bar: with a width of 200,
  // a thumb of 20 and a share of 0.25, its centre is 10 + 0.25 * 180 = 55 from the edge.
  float size = static_cast<float>(across ? thumb->Width() : thumb->Height()) / 2;
  Vector2 point = room.Center();
  if (across)
    point.x = room.x + size + share * (room.width - 2 * size);
  else
    point.y = room.y + size + share * (room.height - 2 * size);
  Vector3 place = thumb->node->Parent()->ToLocal(background->node->ToWorld(Vector3(point, 0)));
  Vector3 before = thumb->node->LocalPosition();
  thumb->node->SetLocalPosition(across ? Vector3(place.x, before.y, before.z)
                                       : Vector3(before.x, place.y, before.z));
}

// Sliders

// Position of a screen point along the bar; 0 to 1 within it.
float Slider::ShareAt(Vector2 screenPoint) const {
  // Meets the touch ray with the background's own z = 0 plane, so the bar may be moved or turned.
  // Where that gives no answer, the present value is returned and nothing changes. The result is
  // not clamped; SetValue does that.
  const auto camera = InterfaceCamera::For(node);
  if (!camera || !background) return value;
  Ray ray = camera->GetCamera()->ScreenRay(screenPoint);
  Matrix toLocal = glm::inverse(background->node->World());
  // The 1 lets the origin take part in translation; the 0 keeps the direction free of it.
  Vector3 from(toLocal * Vector4(ray.origin, 1)), along(toLocal * Vector4(ray.direction, 0));
  if (along.z == 0) return value;
  Vector3 at = from - along * (from.z / along.z);
  Rect room = background->LocalRect();
  // The same inset as in Show, so the thumb's centre lands under the touch: 55 gives (55 - 10) /
  // 180 = 0.25.
  float margin = thumb ? static_cast<float>(IsAcross() ? thumb->Width() : thumb->Height()) / 2 : 0;
  float share = IsAcross() ? (at.x - room.x - margin) / std::max(room.width - 2 * margin, 1.0f)
                           : (at.y - room.y - margin) / std::max(room.height - 2 * margin, 1.0f);
  return direction == BarDirection::RightToLeft || direction == BarDirection::TopToBottom ? 1 - share : share;
}

void Slider::MoveTo(Vector2 screenPoint) { SetValue(ShareAt(screenPoint)); }

void Slider::OnPress(bool down) {
  const auto touch = InterfaceCamera::CurrentTouch();
  if (down && touch) MoveTo(touch->position);
  // Runs on release even if the press never became a drag.
  if (!down) onDragFinished.Run(StepName("drag finished"));
}

void Slider::OnDrag(Vector2) {
  if (const auto touch = InterfaceCamera::CurrentTouch()) MoveTo(touch->position);
}

// Scroll bars: the value is the scroll position.

void ScrollBar::SetBarSize(float share) {
  share = std::isnan(share) ? 1 : Clamp01(share);
  if (share == barSize) return;
  barSize = share;
  Show();
}

void ScrollBar::Show() {
  if (!node) return;
  // The value is the position within the free room, not the bar's start: value 0.5 and size 0.2
  // cover 0.4 to 0.6.
  float start = value * (1 - barSize);
  Stretch(start, start + barSize);
}

void ScrollBar::MoveTo(Vector2 screenPoint) {
  // The inverse of Show, with the bar's middle under the touch: 0.5 gives (0.5 - 0.1) / 0.8 = 0.5.
  // A bar of full size has no room to move, and would divide by zero.
  if (barSize < 1) SetValue((ShareAt(screenPoint) - barSize / 2) / (1 - barSize));
}
