/*
 * Keeps trying to get the player back into the game after a lost connection. Try opens
 * ReloginWindow, whose result comes back to OnAnswer: success asks to enter the game, a failure
 * without a reply sets a longer wait, and a refusal by the server ends the attempts. OnUpdate
 * counts down the wait, watches the network and closes the window after entry. `trying` allows one
 * attempt at a time, and `refused` blocks further ones until the window is opened again.
 */
#include "client/login/reconnect_server_window.hpp"

#include "client/core/helper.hpp"
#include "client/login/relogin_window.hpp"
#include "client/login/sign_in_windows.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/net/network_helper.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/settings.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

CLASS(ReconnectServerWindow, UIWindow);

void ReconnectServerWindow::OnInit() {
  SCRIPTED(ReconnectServerWindow, OnInit);
  UIWindow::OnInit();
  OnTap("Board/Now", {this, &ReconnectServerWindow::Try});
  OnTap("Board/SignIn", {this, &ReconnectServerWindow::OnSignIn});
  Listen<CS_PacketLoginLoginRes>({this, &ReconnectServerWindow::LoginLoginRes});
  Listen<CS_PacketEnterGameRes>({this, &ReconnectServerWindow::EnterGameRes});
}

void ReconnectServerWindow::OnOpen(Args pars) {
  SCRIPTED(ReconnectServerWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  trying = refused = hasEntered = false;
  shown = 0;
  // In this mode the sign-in itself is the goal, and LoginLoginRes closes the window instead of
  // EnterGameRes.
  onlySignsIn = pars.Get<bool>(0, false);
  pause = kFirstPause;
  hadNetwork = NetworkHelper::GetNetWorkType() != NetworkHelper::NT_NONE;
  GetChild("Board/Now")->SetActive(true);
  StartUpdate();
  Try();
}

void ReconnectServerWindow::Try() {
  SCRIPTED(ReconnectServerWindow, Try);
  // The button, the countdown and a returning network can all call this, so overlapping calls must
  // do nothing.
  if (trying || refused) return;
  trying = true;
  ShowNote(Helper::GetLanguage("reconnect_calling"));
  auto& session = GameNetHandler::Instance();
  const auto mode = onlySignsIn ? ReloginWindow::Mode::Login : ReloginWindow::Mode::Enter;
  UIManager::OpenWindow(
      "ReloginWindow",
      {static_cast<int>(mode), Settings::GetInt("SERVERID"), session.username, session.passwd,
       MethodCallback3(this, &ReconnectServerWindow::OnAnswer), session.json});
}

void ReconnectServerWindow::OnAnswer(Args answer) {
  SCRIPTED(ReconnectServerWindow, OnAnswer, answer);
  if (answer.Get<bool>(0))  // for platform accounts, the caller enters the game
    GameNetHandler::Instance().EnterGameReq(Settings::GetInt("SERVERID"));
  trying = false;
  // Takes the pause before it is doubled, so the waits are one, two and four times kFirstPause, up
  // to kLongestPause. This is set after success too: if no reply to the entry request comes, the
  // countdown leads to another try.
  wait = pause;
  pause = std::min(2 * pause, kLongestPause);
  // A second value exists only if the server replied. Without it the attempt just failed, and the
  // countdown goes on.
  if (answer.Get<bool>(0) || answer.size() < 2) return;
  auto reply = answer.Get<std::shared_ptr<CS_PacketLoginLoginRes>>(1);
  OnSignInRefused(reply->res == ret_error_code::ERROR_LOGIN_BANID ? BanMessage(*reply).second
                                                                  : Helper::GetLanguage("reconnect_refused"));
}

// The server refused the sign-in: retrying is useless. Disconnects, so that periodic requests are not sent
// while signed out.
void ReconnectServerWindow::OnSignInRefused(const std::string& why) {
  refused = true;
  Client::Instance().tcpClient->Close();
  GetChild("Board/Now")->SetActive(false);
  const auto signIn = GetChild("Board/SignIn");  // centre the only button
  signIn->SetLocalPosition({0, signIn->LocalPosition().y, 0});
  ShowNote(why);
}

bool ReconnectServerWindow::OnUpdate(float seconds) {
  SCRIPTED(ReconnectServerWindow, OnUpdate, seconds);
  shown += seconds;
  // Entry can be quick, so the window stays for at least kReadable seconds instead of flashing up.
  if (hasEntered && shown >= kReadable) {
    UIManager::CloseWindow("ReconnectServerWindow");
    return true;
  }
  bool hasNetwork = NetworkHelper::GetNetWorkType() != NetworkHelper::NT_NONE;
  // True only in the update in which the network returns. This stands before the early return
  // below, so that a change during an attempt is noticed too.
  const bool isBack = !std::exchange(hadNetwork, hasNetwork) && hasNetwork;
  if (isBack) pause = kFirstPause;  // so that the wait is short if the current try fails
  if (trying || refused) return false;
  wait -= seconds;
  if (isBack || (hasNetwork && wait <= 0))
    Try();
  else if (!hasNetwork)
    ShowNote(Helper::GetLanguage("reconnect_offline"));
  else
    ShowNote(Format(Helper::GetLanguage("reconnect_wait"), static_cast<int>(std::ceil(wait))));
  return false;
}

void ReconnectServerWindow::OnSignIn() {
  SCRIPTED(ReconnectServerWindow, OnSignIn);
  // An attempt may still be running in that window.
  UIManager::CloseWindow("ReloginWindow");
  UIManager::CloseWindow("ReconnectServerWindow");
  GameNetHandler::Instance().ReturnLoginUI();
}

void ReconnectServerWindow::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(ReconnectServerWindow, LoginLoginRes, stream);
  // In the other mode, signing in is only half the way, so the window stays open for the entry.
  if (onlySignsIn && GameNetHandler::MeansSignedIn(Message::Read<CS_PacketLoginLoginRes>(stream)->res))
    UIManager::CloseWindow("ReconnectServerWindow");
}

void ReconnectServerWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(ReconnectServerWindow, EnterGameRes, stream);
  // Only sets the flag; OnUpdate closes the window when it has been shown long enough.
  hasEntered = GameNetHandler::MeansEntered(Message::Read<CS_PacketEnterGameRes>(stream)->res);
  if (!hasEntered) OnSignInRefused(Helper::GetLanguage("reconnect_refused"));
}

void ReconnectServerWindow::ShowNote(const std::string& note) {
  auto label = GetChildComponent<Label>("Board/Note");
  // OnUpdate calls this on each update while it waits, but the text changes only about once a
  // second.
  if (label->Text() != note) label->SetText(note);
}
