#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/interface.hpp"

// On a button: repeats its click while a finger stays on it.
class RepeatsWhileHeld : public LuaBehaviour {
 public:
  void OnPress(bool down) override {
    StopRoutine("Repeat");
    if (const auto touch = InterfaceCamera::CurrentTouch(); touch && down) Run(Repeat(touch->id), "Repeat");
  }

 private:
  Routine Repeat(int finger) {
    constexpr float kFirstSeconds = 0.4f, kNextSeconds = 0.08f;
    auto& touch = InterfaceCamera::GetTouch(finger);
    co_await Seconds(kFirstSeconds);
    while (!touch.scrolls && InterfaceCamera::TopMost(touch.position).get() == node) {
      touch.stopsList = true;  // the release is no click
      InterfaceCamera::Click(node);
      co_await Seconds(kNextSeconds);
    }
  }
};

CLASS(RepeatsWhileHeld, LuaBehaviour);
