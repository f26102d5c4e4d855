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
  virtual void OnChosen(int serverId);  // in the choice of servers
  virtual void OnSignOut();
  void LoginLoginRes(const Bytes& stream);
  virtual void onGsListRes(const Bytes& stream);
  virtual void EnterGameRes(const Bytes& stream);

 protected:
  void AllowStart(bool on);
  virtual bool EnsureLine();  // false while one is being made
  int server = 0;

 private:
  void AskForServers();
  void AwaitServers();
  void NobodyAnswers();
  bool awaitsServers = false;
  bool wantsToStart = false;  // as soon as the line is back, or the servers are known
};

// For game accounts. Opens with [the server to start on].
class FirstWindow : public StartWindow {};

// For accounts of the phone's platform: it also signs in, unasked only when the program has just started.
// Later whoever stands here was signed out, thrown out or banned, and taps when she wants back in.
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
  bool EnsureLine() override;  // the sign-in makes it
  void OnSelfUserInfo(const Bytes& stream);

 private:
  bool IsReadyFor(Callback<void()> tapped);  // false: it signs in first, and then goes on
  void AllowAnother(Args = nullptr);
  bool isSignedIn = false;
  Callback<void()> wanted;
};
