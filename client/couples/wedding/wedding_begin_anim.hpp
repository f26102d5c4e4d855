#pragma once
#include "client/ui/ui_window.hpp"

// Counts down to a wedding, and then starts it.
class WeddingBeginAnim : public UIWindow {
 public:
  struct Tick {
    float _time = 0, _totaltime = 0;
    bool _break = false;
    bool update(float seconds);
    void reset();
  };

  Ref<Label> _tipLabel;
  int _time = 5;
  Held<Tick> _total, _sec;

  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void StartGame();
  void StartWedding(Args pars);
  Routine StartWedding();  // for scripts: at the end of the frame

 private:
  void ShowCountdown();
};
