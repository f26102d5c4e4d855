/*
 * Runs the start screen for accounts that a platform signs in. Opening it loads the feature
 * switches, then either signs in at once or waits for a tap. A tap that needs a sign-in is kept in
 * wanted while SignIn runs; LoginCallback receives the result, and the inherited sign-in handler
 * requests the server list. When that list arrives, onGsListRes repeats the tap, which now passes
 * EnsureSignedIn and reaches the StartWindow method.
 */
#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/login/relogin_window.hpp"
#include "client/login/sign_in_windows.hpp"
#include "client/login/start_window.hpp"
#include "client/login/yyb_login_window.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/platform/device_services.hpp"
#include "client/model/platform/sdk_commands.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/data/json.hpp"
#include "engine/device/settings.hpp"
#include "engine/http/http.hpp"

using namespace Qm;

CLASS(SdkFirstWindow, StartWindow);

namespace {

constexpr const char* kAccountKind = "yybLoginType";

// True if the player must choose an account kind.
bool MustChooseAccountKind() {
  const std::string kind = Settings::GetText(kAccountKind);
  return sdkhelper::Instance().sdk() == "yyb" && kind != "qq" && kind != "wx";
}

// The chooser is told only if it is open, because a sign-in with a stored account kind never shows
// it.
void ReportSignInFailure() {
  if (const auto chooser = UIManager::GetWindow<yybLoginWindow>(); chooser && chooser->IsOpen())
    chooser->LoginFail();
}

}  // namespace

void SdkFirstWindow::OnInit() {
  SCRIPTED(SdkFirstWindow, OnInit);
  StartWindow::OnInit();
  Listen<CS_PacketUserinfoSelfRes>({this, &SdkFirstWindow::OnSelfUserInfo});
  OnTap("TopRight/Contact", [] { ExcuNativeInterface::ExcuNative(SdkLoginCmd::showLumoPlatform()); });
}

void SdkFirstWindow::OnDestroy() {
  SCRIPTED(SdkFirstWindow, OnDestroy);
  SystemLoading::HideSystemLoading();
  StartWindow::OnDestroy();
}

void SdkFirstWindow::OnOpen(Args pars) {
  SCRIPTED(SdkFirstWindow, OnOpen, pars);
  // Skips StartWindow::OnOpen, which would enable the buttons and request the server list before
  // anyone has signed in.
  UIWindow::OnOpen(pars);
  isSignedIn = false;
  EnableStartButtons(false);
  ShowServer(Settings::GetInt("SERVERID"));
  Routines::Start(this, LoadSwitches(), "LoadSwitches");
}

// Loads the feature switches first, since they decide what the screen shows. If that fails, all are off.
Routine SdkFirstWindow::LoadSwitches() {
  SCRIPTED_ROUTINE(SdkFirstWindow, LoadSwitches);
  auto& configs = ClientConfigs::Instance();
  std::vector<int> switches{0, 0};
  if (!configs.globalSwitchUrl.empty()) {
    constexpr double kMostSeconds = 10;
    auto call = HttpCall::Start({.url = configs.globalSwitchUrl, .wholeSeconds = kMostSeconds});
    co_await call->Wait();
    RunGuarded("the list of switches", [&] {
      // Reads into a separate list, so a failure halfway leaves the zeros untouched. A list of
      // fewer than two numbers is dropped as well: [1] gives 0, 0, while [1, 0, 1] is taken whole.
      std::vector<int> read;
      for (auto& item : Json::Parse(call->Bytes()).Items()) read.push_back(item.Int());
      if (read.size() >= switches.size()) switches = read;
    });
  }
  configs.globalSwitch = switches;
  GlobalSwitchManager::Instance().SetGameObjActiveSelf("taiguo,english", 0, GetChild("TopRight/Contact"));
  MethodCallback1 goOnWithTheMusic = [] {
    if (SoundController::Instance) SoundController::Instance->PlayBackground(0, false, 0);
  };
  GlobalSwitchManager::Instance().ExecuteAction("taiguo", 0, goOnWithTheMusic, true);
  // The exchange uses up the fresh start, so the automatic sign-in happens once and later openings
  // wait for a tap. It stands first so that the flag is cleared even when an account kind must be
  // chosen.
  if (std::exchange(sdkhelper::Instance().isFreshStart, false) || MustChooseAccountKind())
    SignIn();
  else
    EnableStartButtons(true);
}

void SdkFirstWindow::SignIn() {
  SCRIPTED(SdkFirstWindow, SignIn);
  MethodCallback3 callback(this, &SdkFirstWindow::LoginCallback);
  if (MustChooseAccountKind())
    return void(UIManager::OpenWindow("yybLoginWindow",
                                      {callback, OnBoolChange(this, &SdkFirstWindow::ShowStartEffect)}));
  constexpr float kPatience = 10;  // seconds; some platforms do not report a cancelled sign-in
  // Removing the old timer restarts the pause. With taps at 0 and 6 seconds, the retry is allowed
  // at 16 seconds, not at 10.
  TimerManager::Instance().DelTimer({this, &SdkFirstWindow::AllowRetry});
  TimerManager::Instance().AddTimer(kPatience, {this, &SdkFirstWindow::AllowRetry});
  // An earlier attempt may still have this window open, since AllowRetry lets taps through it.
  // Closing it this way does not call its callback.
  UIManager::CloseWindow("ReloginWindow");
  // The 1 is Mode::Login and the 0 means no server, as this request only signs in.
  UIManager::OpenWindow("ReloginWindow", {1, 0, "", "", callback, Settings::GetText(kAccountKind)});
}

// Allows another sign-in if the platform does not answer. A connection has its own timeout.
void SdkFirstWindow::AllowRetry(Args) {
  const auto& line = *Client::Instance().tcpClient;
  if (line.IsConnecting() || line.IsConnected()) return;
  ReloginWindow::AllowTaps();
  EnableStartButtons(true);
}

void SdkFirstWindow::OnStart() {
  SCRIPTED(SdkFirstWindow, OnStart);
  if (EnsureSignedIn({this, &SdkFirstWindow::OnStart})) StartWindow::OnStart();
}

void SdkFirstWindow::OnChoose() {
  SCRIPTED(SdkFirstWindow, OnChoose);
  if (EnsureSignedIn({this, &SdkFirstWindow::OnChoose})) StartWindow::OnChoose();
}

void SdkFirstWindow::OnChosen(int serverId) {
  SCRIPTED(SdkFirstWindow, OnChosen, serverId);
  if (EnsureSignedIn({this, [this, serverId] { OnChosen(serverId); }})) StartWindow::OnChosen(serverId);
}

// Returns true if the tapped action may go on now. Otherwise it stores the action and signs in; a
// later tap replaces an earlier one, so only the last is repeated.
bool SdkFirstWindow::EnsureSignedIn(Callback<void()> tapped) {
  const bool isReady = isSignedIn && EnsureConnection();
  wanted = isReady ? nullptr : tapped;
  if (!isReady) SignIn();
  return isReady;
}

void SdkFirstWindow::onGsListRes(const Bytes& stream) {
  SCRIPTED(SdkFirstWindow, onGsListRes, stream);
  StartWindow::onGsListRes(stream);
  // Runs after the base method, so the new list is already shown. The field is emptied before the
  // call because the action passes through EnsureSignedIn, which may store a new one.
  if (auto tapped = std::exchange(wanted, nullptr)) tapped();
}

// Only reports the state, whereas the StartWindow version also opens the reconnect window. Here
// EnsureSignedIn answers a lost connection with a new sign-in.
bool SdkFirstWindow::EnsureConnection() { return Client::Instance().tcpClient->IsConnected(); }

void SdkFirstWindow::ShowStartEffect(bool on) {
  SCRIPTED(SdkFirstWindow, ShowStartEffect, on);
  for (auto* part : {"Start", "Jingles"}) GetChild(part)->SetActive(on);
}

// Takes [true, last server], [false] or [false, reply]. The size must be checked before the second
// item is read as a reply, since [false] has none. On success, wanted is kept for the server list
// to come.
void SdkFirstWindow::LoginCallback(Args answer) {
  SCRIPTED(SdkFirstWindow, LoginCallback, answer);
  constexpr int kNoAnswer = 2503;
  TimerManager::Instance().DelTimer({this, &SdkFirstWindow::AllowRetry});
  isSignedIn = answer.Get<bool>(0);
  EnableStartButtons(true);
  if (isSignedIn) {
    sdkhelper::Instance().LoginOK();
    ShowServer(answer.Get<int>(1));
    UIManager::CloseWindow("yybLoginWindow");
    return;
  }
  // Without this, a server list arriving after some later sign-in would carry out a tap the player
  // made before the failure.
  wanted = nullptr;
  ReportSignInFailure();
  if (answer.size() < 2) {
    Box::Tell(kNoAnswer);
    return;
  }
  auto reply = answer.Get<std::shared_ptr<CS_PacketLoginLoginRes>>(1);
  if (reply->res != ret_error_code::ERROR_LOGIN_BANID) {
    Helper::CheckServerErrorCode(reply->res);
    return;
  }
  auto [title, text] = BanMessage(*reply);
  Box::TellOnTop(title, text, nullptr);
}

void SdkFirstWindow::OnSignOut() {
  SCRIPTED(SdkFirstWindow, OnSignOut);
  // An empty kind makes MustChooseAccountKind true for "yyb", so the next sign-in there offers the
  // choice again.
  Settings::SetText(kAccountKind, {});
  GameNetHandler::Instance().LeaveAccount();
  AliCollection::offlineUser();
  AliCollection::offlineRole();
}

// Only "0" ends the session and returns to the launch window. After any other result the session
// and the connection are left as they are, and "121" also gets its own message.
void SdkFirstWindow::LoginOutRes(ExcuNativeInterface::Reply cmd) {
  SCRIPTED(SdkFirstWindow, LoginOutRes, cmd);
  constexpr int kStillPaying = 2502;
  if (cmd["res"] == "0") {
    GameNetHandler::Instance().ForgetSession();
    Client::Instance().tcpClient->Close();
    UIManager::OpenWindow("LaunchWindow");
    return;
  }
  if (cmd["res"] == "121") Box::Tell(kStillPaying);
  ReportSignInFailure();
}

void SdkFirstWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(SdkFirstWindow, EnterGameRes, stream);
  constexpr int kEntering = 500;
  StartWindow::EnterGameRes(stream);
  // After a refusal the base method has enabled the buttons again, so nothing may cover them.
  // After a success the loading display stays until OnDestroy hides it.
  if (!GameNetHandler::MeansEntered(Message::Read<CS_PacketEnterGameRes>(stream)->res)) return;
  Settings::SetText(kAccountKind, {});
  SystemLoading::ShowSystemLoading(Helper::GetLanguage(kEntering));
}

void SdkFirstWindow::OnSelfUserInfo(const Bytes& stream) {
  SCRIPTED(SdkFirstWindow, OnSelfUserInfo, stream);
  // The player's own data, not the answer to entering, opens the lobby. The check keeps the same
  // packet from doing so again during the game.
  if (!GameNetHandler::Instance().isInGame) GameNetHandler::Instance().EnterToLobby(true);
}
