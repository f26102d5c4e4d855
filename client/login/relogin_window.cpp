/*
 * Carries a single request over a connection and reports the outcome to whoever opened the window.
 * The login key starts it: LoginKeyRes sends the stored request, a registration is followed by a
 * sign-in, and in Enter mode the sign-in is followed by entering the stored server. These paths
 * end in Leave, which closes the window and gives up the callback. AnswerWatch guards the waits,
 * and ConnectServerWindow polls that same watch to know when to close.
 */
#include "client/login/relogin_window.hpp"

#include "client/core/helper.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/physics/physics.hpp"

using namespace Qm;

CLASS(ReloginWindow, UIWindow);
FIELDS(ReloginWindow, mode, server, username, passwd, json, callback);
CLASS(ConnectServerWindow, UIWindow);

void ReloginWindow::OnInit() {
  SCRIPTED(ReloginWindow, OnInit);
  UIWindow::OnInit();
  Listen<CS_PacketLoginKeyRes>({this, &ReloginWindow::LoginKeyRes});
  Listen<CS_PacketLoginRegisterRes>({this, &ReloginWindow::LoginRegisterRes});
  Listen<CS_PacketLoginLoginRes>({this, &ReloginWindow::LoginLoginRes});
  Listen<CS_PacketEnterGameRes>({this, &ReloginWindow::EnterGameRes});
}

void ReloginWindow::OnOpen(Args pars) { SCRIPTED(ReloginWindow, OnOpen, pars); }

void ReloginWindow::Send(Mode mode, const std::string& username, const std::string& passwd,
                         const std::string& json, MethodCallback1 nobodyAnswers) {
  auto& handler = GameNetHandler::Instance();
  if (mode != Mode::Register)
    handler.LoginLoginReq(username, passwd, json);
  else if (username.empty())
    handler.LoginAutoRegisterReq();
  else
    handler.LoginRegisterReq(username, passwd);
  AnswerWatch::Instance().Await<CS_PacketLoginLoginRes>(nobodyAnswers);  // a registration signs in next
}

void ReloginWindow::LoginKeyRes(const Bytes& stream) {
  SCRIPTED(ReloginWindow, LoginKeyRes, stream);
  Send(static_cast<Mode>(mode), username, passwd, json, {this, &ReloginWindow::NobodyAnswers});
}

// Only a failure ends the window here. After a success it stays open, since the sign-in that
// follows brings the final answer.
void ReloginWindow::LoginRegisterRes(const Bytes& stream) {
  SCRIPTED(ReloginWindow, LoginRegisterRes, stream);
  if (Message::Read<CS_PacketLoginRegisterRes>(stream)->res != ret_error_code::ERROR_NONE) Leave(nullptr);
}

// The order of the tests matters: a refusal goes to the callback in any mode, and a platform
// account leaves before the mode is looked at, so even Enter does not enter a server then.
void ReloginWindow::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(ReloginWindow, LoginLoginRes, stream);
  auto reply = Message::Read<CS_PacketLoginLoginRes>(stream);
  if (!GameNetHandler::MeansSignedIn(reply->res)) return Leave({false, reply});
  const auto start = UIManager::GetWindow("SdkFirstWindow");
  if (start && start->IsOpen() && sdkhelper::Instance().Issdklogin()) return Leave({true, reply->lastgsid});
  if (static_cast<Mode>(mode) != Mode::Enter) return Leave(nullptr);
  GameNetHandler::Instance().EnterGameReq(server);
  AnswerWatch::Instance().Await<CS_PacketEnterGameRes>({this, &ReloginWindow::NobodyAnswers});
}

void ReloginWindow::EnterGameRes(const Bytes& stream) {
  SCRIPTED(ReloginWindow, EnterGameRes, stream);
  Leave(nullptr);
}

void ReloginWindow::NobodyAnswers() {
  SCRIPTED(ReloginWindow, NobodyAnswers);
  Client::Instance().tcpClient->Close();  // a late answer could be taken for the next sign-in's
  // With a callback no tip is needed, because its owner receives [false] and informs the player.
  if (!callback) TopUI::Instance().ShowTip(Helper::GetLanguage("server_silent"), 1.5f);
  Leave({false});
}

void ReloginWindow::AllowTaps() {
  const auto slow = UIManager::GetWindow<ReloginWindow>();
  if (!slow || !slow->IsOpen()) return;
  slow->GetChild("Busy")->SetActive(false);
  slow->Root->Need<BoxCollider>()->SetEnabled(false);
}

// Takes the callback out before closing and calls it last, so it may open this window again
// without its new callback being erased. A null answer drops the callback uncalled.
void ReloginWindow::Leave(Args answer) {
  passwd.clear();
  auto tell = std::exchange(callback, nullptr);
  UIManager::CloseWindow("ReloginWindow");
  if (answer) tell(answer);
}

void ConnectServerWindow::OnOpen(Args pars) {
  SCRIPTED(ConnectServerWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  StartUpdate();
}

bool ConnectServerWindow::OnUpdate(float seconds) {
  SCRIPTED(ConnectServerWindow, OnUpdate, seconds);
  if (AnswerWatch::Instance().IsWaiting() || GameNetHandler::Instance().isEntering) return false;
  UIManager::CloseWindow("ConnectServerWindow");
  return true;
}
