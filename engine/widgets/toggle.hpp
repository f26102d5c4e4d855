#pragma once
#include "engine/widgets/widget.hpp"

// On or off. Of a group other than 0 at most one is on. A fresh toggle reports its state once, on its first
// frame.
class Toggle : public Component {
 public:
  CallbackList<> onChange;
  static Maybe<Toggle> Current();            // whose handlers run
  static Maybe<Toggle> ActiveOf(int group);  // the one that is on, or none

  bool Value() const { return value; }
  void SetValue(bool on);  // reports a real change
  void SetSilently(bool on);
  int Group() const { return group; }
  void SetGroup(int value) { group = value; }
  bool canBeNone = false;                  // of a group: a click switches it off again
  Ref<Widget> mark;                        // shown while it is on
  std::vector<Ref<Node>> whenOn, whenOff;  // objects that are shown with it, or without it
  float fadeSeconds = 0;
  std::string tells;  // a method that the node's components are told at each change

  void SetChange(Callback<void()> handler) { onChange.Set(std::move(handler)); }
  void AddChange(Callback<void()> handler) { onChange.Add(std::move(handler)); }

  void OnClick() override;
  void OnEnable() override;
  void Start() override;
  void OnDisable() override;

 private:
  REFLECTED(Toggle);
  void Show();
  void Report();
  bool value = false, ready = false;
  int group = 0;
  int choice = 0;  // when code or a finger switched it on last; 0: by its template
};
