/*
 * Shows the chosen server and enters it, for the plain start screen and for the platform variant
 * derived from it. Opening the screen or signing in requests the server list, and its arrival
 * refreshes the display. A tap on start that comes before the connection or the list is ready is
 * remembered in wantsToStart, and onGsListRes then repeats it. Entering disables the buttons until
 * a refusal or silence enables them again.
 */
#include "client/login/start_window.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/login/server_state.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/resources/self_update_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/settings.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;
using enum ServerStatus;

CLASS(StartWindow, UIWindow);
CLASS(FirstWindow, StartWindow);

void StartWindow::OnInit() {
  SCRIPTED(StartWindow, OnInit);
  UIWindow::OnInit();
  OnTap("Start", {this, &StartWindow::OnStart});
  OnTap("Server", {this, &StartWindow::OnChoose});
  OnTap("TopRight/SignOut", {this, &StartWindow::OnSignOut});
  Listen<CS_PacketLoginLoginRes>({this, &StartWindow::LoginLoginRes});
  Listen<CS_PacketGsListRes>({this, &StartWindow::onGsListRes});
  Listen<CS_PacketEnterGameRes>({this, &StartWindow::EnterGameRes});
}

void StartWindow::OnOpen(Args pars) {
  SCRIPTED(StartWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  wantsToStart = false;
  UIManager::CloseWindow("ConnectServerWindow");  // the player need not wait for the list
  int last = pars.Get(0, 0);
  // A missing or zero parameter means no last server. With SERVERID 3, [7] selects server 7, while
  // [0] selects server 3.
  server = last ? last : Settings::GetInt("SERVERID");
  EnableStartButtons(true);
  // Draws from the list held so far; onGsListRes draws again when the new one arrives.
  ShowServer(server);
  if (auto& version = Common::SelfUpdateManager::versionStr; !version.empty())
    GetChildComponent<Label>("BottomLeft/Version")
        ->SetText(Format(Helper::GetLanguage("launch_version"), version));
  RequestServerList();
}

void StartWindow::RequestServerList() {
  GameNetHandler::Instance().GsListReq();
  AwaitServerList();
}

void StartWindow::AwaitServerList() {
  // Lets OnStart tell a server that is not listed yet from one that is missing in a finished list.
  awaitsServers = true;
  AnswerWatch::Instance().Await<CS_PacketGsListRes>({this, &StartWindow::NobodyAnswers});
}

// Serves both waits, for the list and for entering. The buttons are enabled because OnStart
// disabled them before the second.
void StartWindow::NobodyAnswers() {
  awaitsServers = false;
  TopUI::Instance().ShowTip(Helper::GetLanguage("server_silent"), 1.5f);
  EnableStartButtons(true);
  EnsureConnection();
}

bool StartWindow::EnsureConnection() {
  if (Client::Instance().tcpClient->IsConnected()) return true;
  UIManager::OpenWindow("ReconnectServerWindow", {true});
  return false;
}

void StartWindow::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(StartWindow, LoginLoginRes, stream);
  // This also covers a sign-in after a lost connection: the new list arrives and completes a start
  // that was waiting.
  if (GameNetHandler::MeansSignedIn(Message::Read<CS_PacketLoginLoginRes>(stream)->res)) RequestServerList();
}

void StartWindow::ShowServer(int serverId) {
  SCRIPTED(StartWindow, ShowServer, serverId);
  server = serverId;
  auto& list = ClientConfigs::Instance().serverList;
  auto found = list.find(server);
  const bool isKnown = found != list.end();
  // Testing isKnown first keeps the end iterator from being read. The status word is added only
  // for servers that are not in the normal state, and an unknown server gets a faint white mark.
  const bool isUsual = isKnown && found->second->serverStatus == static_cast<int>(ServerStatus_Normal);
  GetChildComponent<Label>("Server/Face/Label")
      ->SetText(!isKnown  ? Helper::GetLanguage("choose_server")
                : isUsual ? found->second->serverName
                          : found->second->serverName + " (" + ServerStateText(*found->second) + ")");
  GetChildComponent<Sprite>("Server/State")
      ->SetColor(isKnown ? ServerStateColor(*found->second, true) : Color{1, 1, 1, 0.3f});
}

void StartWindow::onGsListRes(const Bytes& stream) {
  SCRIPTED(StartWindow, onGsListRes, stream);
  awaitsServers = false;
  ShowServer(server);
  // Cleared before the call, since OnStart decides anew whether it must wait.
  if (std::exchange(wantsToStart, false)) OnStart();
}

void StartWindow::OnStart() {
  SCRIPTED(StartWindow, OnStart);
  constexpr int kChooseFirst = 466, kRepairs = 9141, kClosed = 9142;
  auto& list = ClientConfigs::Instance().serverList;
  auto found = list.find(server);
  // Suppose server 7 is not listed while the list is awaited: the tap is remembered and nothing is
  // sent. When the list comes, OnStart runs again, and if 7 is still missing, awaitsServers is now
  // false and the player is asked to choose. The connection is tested first, which also opens the
  // reconnect window.
  wantsToStart = !EnsureConnection() || (found == list.end() && awaitsServers);
  if (wantsToStart) return;
  auto refuse = [&](const std::string& why, bool askAgain) {
    // A fresh list lets the next tap see a changed status. A closed server is refused without
    // asking again.
    if (askAgain) RequestServerList();
    TopUI::Instance().ShowTip(why, 1.5f);
  };
  if (found == list.end()) return refuse(Helper::GetLanguage(kChooseFirst), true);
  switch (static_cast<ServerStatus>(found->second->serverStatus)) {
    case ServerStatus_Maintenance:
      return refuse(Helper::GetLanguage(kRepairs), true);
    case ServerStatus_Closed:
      return refuse(Helper::GetLanguage(kClosed), false);
    case ServerStatus_Unopen:
      return refuse(found->second->tips, true);
    default:
      break;
  }
  // Stored before the answer, so the choice is remembered even if entering fails. EnterGameRes
  // replaces it with the server the reply names.
  Settings::SetInt("SERVERID", server);
  EnableStartButtons(false);
  GameNetHandler::Instance().EnterGameReq(server);
  AnswerWatch::Instance().Await<CS_PacketEnterGameRes>({this, &StartWindow::NobodyAnswers});
}

void StartWindow::OnChoose() {
  SCRIPTED(StartWindow, OnChoose);
  // Drops a remembered start, or the arriving list would enter the old server while the player is
  // choosing.
  wantsToStart = false;
  if (!EnsureConnection()) return;
  UIManager::OpenWindow("ChooseServerWindow", {server, OnIntChange(this, &StartWindow::OnChosen)});
  AwaitServerList();  // the window has requested the list
}

void StartWindow::OnChosen(int serverId) {
  SCRIPTED(StartWindow, OnChosen, serverId);
  ShowServer(serverId);
  // Choosing a server also starts the game, under the same checks as a tap on start.
  OnStart();
}

void StartWindow::OnSignOut() {
  SCRIPTED(StartWindow, OnSignOut);
  GameNetHandler::Instance().SignOut();
}

void StartWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(StartWindow, EnterGameRes, stream);
  auto reply = Message::Read<CS_PacketEnterGameRes>(stream);
  if (GameNetHandler::MeansEntered(reply->res))
    Settings::SetInt("SERVERID", reply->gsid);
  else
    EnableStartButtons(true);
}

// Disables both buttons while entering: requesting the server list would end the wait for the answer.
void StartWindow::EnableStartButtons(bool on) {
  for (auto* button : {"Start", "Server"}) GetChildComponent<Button>(button)->SetIsEnabled(on);
}
