#pragma once
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// Makes the connection anew and sends over it what it was given: a registration, a sign-in, or a sign-in that
// leads back into the game. It opens with [mode, server, user name, password, callback, account kind or the
// platform's reply]; the scripts do the opening. The callback learns [false] when nobody has answered,
// [false, reply] when the server has refused, and of a platform's account [true, last server].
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

  // Over the line that stands. A registration without a name is a guest's.
  static void Send(Mode mode, const std::string& username, const std::string& passwd, const std::string& json,
                   MethodCallback1 nobodyAnswers);
  static void StepAside();  // a slow sign-in goes on, but out of the way of another

 private:
  void Leave(Args answer);
};

// Covers the sign-in while the server is asked over the line that stands, so that nobody taps again. It
// closes by itself when nothing is awaited any more.
class ConnectServerWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
};
