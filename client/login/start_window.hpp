#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/native.hpp"
#include "client/ui/ui_window.hpp"

// The start screen: shows the chosen server, opens the choice of others, and enters.
class StartWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void ShowServer(int serverId);
  virtual void OnStart();
  virtual void OnChoose();
  virtual void OnChosen(int serverId);  // called by ChooseServerWindow
  virtual void OnSignOut();
  void LoginLoginRes(const Bytes& stream);
  virtual void onGsListRes(const Bytes& stream);
  virtual void EnterGameRes(const Bytes& stream);

 protected:
  void EnableStartButtons(bool on);
  virtual bool EnsureConnection();  // false if disconnected; then reconnects
  int server = 0;

 private:
  void RequestServerList();
  void AwaitServerList();
  void NobodyAnswers();
  bool awaitsServers = false;
  bool wantsToStart = false;  // start once connected, or once the servers are known
};

// The start screen for game accounts. Opened with [the server to start on].
class FirstWindow : public StartWindow {};

// The start screen for accounts of the phone's platform. Also signs in, but automatically only at program
// start: later the player was signed out, kicked or banned, and must tap to return.
class SdkFirstWindow : public StartWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  Routine LoadSwitches();
  void SignIn();
  void OnStart() override;
  void OnChoose() override;
  void OnChosen(int serverId) override;
  void onGsListRes(const Bytes& stream) override;
  void LoginCallback(Args answer);
  void ShowStartEffect(bool on);
  void OnSignOut() override;
  void LoginOutRes(ExcuNativeInterface::Reply cmd);
  void EnterGameRes(const Bytes& stream) override;
  bool EnsureConnection() override;  // does not reconnect, since SignIn does
  void OnSelfUserInfo(const Bytes& stream);

 private:
  bool EnsureSignedIn(Callback<void()> tapped);  // false: signs in first, then calls `tapped`
  void AllowRetry(Args = nullptr);
  bool isSignedIn = false;
  Callback<void()> wanted;
};
