#include "engine/widgets/toggle.hpp"

#include "engine/animation/tween.hpp"
#include "engine/widgets/unseen.hpp"

CLASS(Toggle, Component);
PRIVATE_FIELDS(Toggle, value, group, canBeNone, mark, whenOn, whenOff, fadeSeconds, tells);
METHODS(Toggle, Value, SetValue, SetSilently, Group, SetGroup, SetChange, AddChange, ActiveOf);

namespace {

std::vector<Toggle*> live;
int choices = 0;
Ref<Toggle> current;

}  // namespace

Maybe<Toggle> Toggle::Current() { return current.get(); }

Maybe<Toggle> Toggle::ActiveOf(int group) {
  auto found = std::find_if(live.begin(), live.end(),
                            [&](Toggle* toggle) { return toggle->group == group && toggle->value; });
  return found == live.end() ? nullptr : *found;
}

void Toggle::SetValue(bool on) {
  if (value == on) return;
  // All values of a group are settled before any handler runs; then both report.
  std::vector<Ref<Toggle>> changed;
  if (on && group)
    for (auto* other : live)
      if (other != this && other->group == group && other->value) {
        other->value = false;
        other->Show();
        changed.push_back(other);
      }
  SetSilently(on);
  changed.push_back(this);
  for (auto& toggle : changed)
    if (toggle) toggle->Report();
}

void Toggle::SetSilently(bool on) {
  value = on;
  if (on) choice = ++choices;
  Show();
}

void Toggle::Report() {
  if (!ready) return;  // a fresh one tells its state on its first frame
  auto before = std::exchange(current, this);
  onChange.Run(Place("change"));
  if (!tells.empty()) node->Tell(tells);
  current = before;
}

void Toggle::Show() {
  for (auto& object : whenOn)
    if (object) object->SetActive(value);
  for (auto& object : whenOff)
    if (object) object->SetActive(!value);
  if (!mark) return;
  float alpha = value ? 1.0f : 0.0f;
  if (fadeSeconds > 0 && IsActive())
    Tween::Fade(mark->node, alpha, fadeSeconds);
  else
    mark->SetAlpha(alpha);
}

void Toggle::OnClick() {
  if (value && group && !canBeNone) return;
  if (!group || canBeNone) Unseen::Renew(node);  // a second tap would only take the first one back
  SetValue(!value);
}

void Toggle::OnEnable() {
  // Of those that were switched on while they were hidden the last one stays; in a template it is the first.
  if (Toggle* other = value && group ? ActiveOf(group) : nullptr) {
    if (choice > other->choice)
      other->SetSilently(false);
    else
      value = false;
  }
  live.push_back(this);
  Show();
}

void Toggle::Start() {
  ready = true;
  Report();
}

void Toggle::OnDisable() { std::erase(live, this); }
