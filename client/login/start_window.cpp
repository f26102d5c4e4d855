#include "client/login/start_window.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/login/relogin_window.hpp"
#include "client/login/server_state.hpp"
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
  Listen<CS_PacketGsListRes>({this, &StartWindow::onGsListRes});
  Listen<CS_PacketEnterGameRes>({this, &StartWindow::EnterGameRes});
}

void StartWindow::OnOpen(Args pars) {
  SCRIPTED(StartWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  waited.reset();
  int last = pars.Get(0, 0);
  server = last ? last : Settings::GetInt("SERVERID");
  AllowStart(true);
  ShowServer(server);
  if (auto& version = Common::SelfUpdateManager::versionStr; !version.empty())
    GetChildComponent<Label>("BottomLeft/Version")
        ->SetText(Format(Helper::GetLanguage("launch_version"), version));
  GameNetHandler::Instance().GsListReq();
}

void StartWindow::ShowServer(int serverId) {
  SCRIPTED(StartWindow, ShowServer, serverId);
  server = serverId;
  auto& list = ClientConfigs::Instance().serverList;
  auto found = list.find(server);
  bool isKnown = found != list.end();
  GetChildComponent<Label>("Server/Face/Label")
      ->SetText(isKnown ? found->second->serverName : Helper::GetLanguage("choose_server"));
  GetChildComponent<Sprite>("Server/State")
      ->SetColor(isKnown ? ColorOf(*found->second, true) : Color{1, 1, 1, 0.3f});
}

void StartWindow::onGsListRes(const Bytes& stream) {
  SCRIPTED(StartWindow, onGsListRes, stream);
  ShowServer(server);
}

void StartWindow::OnStart() {
  SCRIPTED(StartWindow, OnStart);
  constexpr int kChooseFirst = 466, kRepairs = 9141, kClosed = 9142;
  auto& session = GameNetHandler::Instance();
  auto& list = ClientConfigs::Instance().serverList;
  auto found = list.find(server);
  auto refuse = [&](const std::string& why, bool askAgain) {
    if (askAgain) session.GsListReq();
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
  Settings::SetInt("SERVERID", server);
  if (!session.CheckIsConnect()) return;  // the new connection leads on into this server
  AllowStart(false);
  session.EnterGameReq(server);
  waited = 0;
  StartUpdate();
}

bool StartWindow::OnUpdate(float seconds) {
  SCRIPTED(StartWindow, OnUpdate, seconds);
  if (!waited) return true;
  *waited += seconds;
  if (Client::Instance().tcpClient->IsConnected() && *waited < ReloginWindow::kPatience) return false;
  waited.reset();
  TopUI::Instance().ShowTip(Helper::GetLanguage("server_silent"), 1.5f);
  AllowStart(true);
  return true;
}

void StartWindow::OnChoose() {
  SCRIPTED(StartWindow, OnChoose);
  UIManager::OpenWindow("ChooseServerWindow", {server, OnIntChange(this, &StartWindow::OnChosen)});
}

void StartWindow::OnChosen(int serverId) {
  SCRIPTED(StartWindow, OnChosen, serverId);
  ShowServer(serverId);
  OnStart();
}

void StartWindow::OnSignOut() {
  SCRIPTED(StartWindow, OnSignOut);
  GameNetHandler::Instance().SignOut();
}

void StartWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(StartWindow, EnterGameRes, stream);
  waited.reset();
  auto reply = Message::Read<CS_PacketEnterGameRes>(stream);
  if (GameNetHandler::IsEntered(reply->res))
    Settings::SetInt("SERVERID", reply->gsid);
  else
    AllowStart(true);
}

void StartWindow::AllowStart(bool on) { GetChildComponent<Button>("Start")->SetIsEnabled(on); }
