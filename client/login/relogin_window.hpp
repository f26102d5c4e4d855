#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// Reconnects and sends the given request: a registration, a sign-in, or a sign-in that also enters the game.
// Opened with [mode, server, user name, password, callback, account kind or the platform's reply]; OnOpen is
// in Lua. The callback gets [false] without an answer, [false, reply] if the server refused, and for a
// platform's account [true, last server].
class ReloginWindow : public UIWindow {
 public:
  enum class Mode { Register, Login, Enter };
  int mode = 0, server = 0;
  std::string username, passwd, json;
  MethodCallback3 callback;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void LoginKeyRes(const Bytes& stream);
  void LoginRegisterRes(const Bytes& stream);
  void LoginLoginRes(const Bytes& stream);
  void EnterGameRes(const Bytes& stream);
  void NobodyAnswers();

  // Uses the open connection. Registering without a name uses the device's guest account, created if needed.
  static void Send(Mode mode, const std::string& username, const std::string& passwd, const std::string& json,
                   MethodCallback1 nobodyAnswers);
  static void AllowTaps();  // unblocks taps during a slow sign-in

 private:
  void Leave(Args answer);
};

// Blocks the sign-in while a request is sent over the open connection. Closes itself once no answer is
// awaited.
class ConnectServerWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
};
