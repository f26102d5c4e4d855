#pragma once
#include "engine/widgets/widget.hpp"

// A switch that is on or off. In a group other than 0, at most one is on. A new toggle reports its state
// once, on its first frame.
class Toggle : public Component {
 public:
  CallbackList<> onChange;
  static Maybe<Toggle> Current();            // the toggle whose handler runs, else none
  static Maybe<Toggle> ActiveOf(int group);  // the toggle that is on, or none

  bool Value() const { return value; }
  void SetValue(bool on);  // reports only changes
  void SetSilently(bool on);
  int Group() const { return group; }
  void SetGroup(int value) { group = value; }
  bool canBeNone = false;                  // in a group: clicks can switch it off
  Ref<Widget> mark;                        // shown while it is on
  std::vector<Ref<Node>> whenOn, whenOff;  // objects shown while on, or while off
  float fadeSeconds = 0;
  std::string tells;  // method called on the node's components at each change

  void SetChange(Callback<void()> handler) { onChange.Set(std::move(handler)); }
  void AddChange(Callback<void()> handler) { onChange.Add(std::move(handler)); }

  void OnClick() override;
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;

 private:
  REFLECTED(Toggle);
  void Show();
  void NotifyChange();
  bool value = false, ready = false;
  int group = 0;
  int choice = 0;  // higher for toggles switched on later; 0: on by template
};
