#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// Shown while disconnected. Signs in again automatically, with growing pauses, and at once when the network
// returns. Other windows stay open. Opened with [true] if no game server has been entered yet.
class ReconnectServerWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void Try();
  void OnAnswer(Args answer);
  void OnSignIn();
  void LoginLoginRes(const Bytes& stream);
  void EnterGameRes(const Bytes& stream);

  static constexpr float kFirstPause = 1, kLongestPause = 30;  // seconds
  static constexpr float kReadable = 1;                        // minimum time shown when re-entering the game

 private:
  void ShowNote(const std::string& note);
  void OnSignInRefused(const std::string& why);
  bool trying = false, refused = false, hadNetwork = true, onlySignsIn = false, hasEntered = false;
  float pause = 0, wait = 0, shown = 0;
};
