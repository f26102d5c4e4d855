/*
 * Switches a value on or off, shows it through a mark and two lists of objects, and reports it to
 * handlers. Enabled toggles are kept in `live`, the only place where a group looks for its
 * members, so disabled ones are not switched off until OnEnable settles the matter.
 */
#include "engine/widgets/toggle.hpp"

#include "engine/animation/tween.hpp"
#include "engine/widgets/recent_changes.hpp"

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
  // Sets all values of a group before any handler runs.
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
  // A handler may destroy a toggle that is still waiting, hence the Refs and the test. Those
  // switched off report before the one switched on.
  for (auto& toggle : changed)
    if (toggle) toggle->NotifyChange();
}

void Toggle::SetSilently(bool on) {
  value = on;
  if (on) choice = ++choices;
  Show();
}

void Toggle::NotifyChange() {
  if (!ready) return;  // a new toggle reports in Start
  auto before = std::exchange(current, this);
  onChange.Run(StepName("change"));
  if (!tells.empty()) node->Tell(tells);
  // Restored rather than cleared, as a handler may switch another toggle and then ask for Current
  // again.
  current = before;
}

void Toggle::Show() {
  for (auto& object : whenOn)
    if (object) object->SetActive(value);
  for (auto& object : whenOff)
    if (object) object->SetActive(!value);
  if (!mark) return;
  float alpha = value ? 1.0f : 0.0f;
  // An inactive toggle gets its final alpha at once.
  if (fadeSeconds > 0 && IsActive())
    Tween::Fade(mark->node, alpha, fadeSeconds);
  else
    mark->SetAlpha(alpha);
}

void Toggle::OnClick() {
  if (value && group && !canBeNone) return;
  if (!group || canBeNone) RecentChanges::MarkNew(node);  // a quick second tap would only undo this
  SetValue(!value);
}

void Toggle::OnEnable() {
  // Of toggles switched on while hidden, the last stays on; of those on by template, the first.
  if (Toggle* other = value && group ? ActiveOf(group) : nullptr) {
    // The newcomer wins only with a higher number: 3 beats 0, while 0 against 0 leaves the other
    // on. No handler hears of it here.
    if (choice > other->choice)
      other->SetSilently(false);
    else
      value = false;
  }
  // Added after the search, so that ActiveOf could not find this toggle itself.
  live.push_back(this);
  Show();
}

void Toggle::Start() {
  ready = true;
  NotifyChange();
}

void Toggle::OnDisable() { std::erase(live, this); }
