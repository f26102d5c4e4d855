#include "client/model/session/game_net_handler.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/elsewhere.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/session/server_list.hpp"
#include "client/net/client.hpp"
#include "client/protocol/enums.hpp"
#include "client/ui/overlay/dynamic_activity_mgr.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"

using namespace Qm;

CLASS(GameNetHandler, LuaObjectBase);
FIELDS(GameNetHandler, createRole, ignoreGoldChange, totalchanneluser, isEntering, isInGame, username, passwd,
       json, tableNames);

GameNetHandler::GameNetHandler() {
  auto on = [this](PacketID id1, PacketID2 id2, void (GameNetHandler::*handler)(const Bytes&)) {
    Client::Dispatcher().Register(id1, id2, {this, handler});
  };
  using enum PacketID;
  using enum PacketID2;
  on(LOGIN_PROTOCOL, LOGIN_KEY, &GameNetHandler::LoginKeyRes);
  on(LOGIN_PROTOCOL, LOGIN_REGISTER, &GameNetHandler::LoginRegisterRes);
  on(LOGIN_PROTOCOL, LOGIN_LOGIN, &GameNetHandler::LoginLoginRes);
  on(LOGIN_PROTOCOL, LOGIN_GS_LIST, &GameNetHandler::GsListRes);
  on(LOGIN_PROTOCOL, LOGIN_ENTER_GAME, &GameNetHandler::EnterGameRes);
  on(LOGIN_PROTOCOL, LOGIN_KICK, &GameNetHandler::LoginKickRes);
  on(GAME_PROTOCOL, GAME_ENTER_CHANNEL, &GameNetHandler::EnterChannelRes);
  on(GAME_PROTOCOL, GAME_CHANNEL_LIST, &GameNetHandler::GetChannelListRes);
  on(GAME_PROTOCOL, GAME_USERINFO_SELF, &GameNetHandler::GetSelfUserInfoRes);
  on(GAME_PROTOCOL, GAME_CREATE_CHAR, &GameNetHandler::CreateRoleRes);
  on(GAME_PROTOCOL, GAME_BINFILE_VER, &GameNetHandler::GetUpdateConfigVerRes);
  on(GAME_PROTOCOL, GAME_BINFILE_GET, &GameNetHandler::GetUpdateConfigRes);
  on(GAME_PROTOCOL, GAME_UPDATE_INFO, &GameNetHandler::NoticeUpdateInfoRes);
  on(GAME_PROTOCOL, GAME_UPDATE_BAG, &GameNetHandler::NoticeBagChangedRes);
  on(GAME_PROTOCOL, GAME_SYSTEM_NOTICE, &GameNetHandler::GetSystemNoticeRes);
  on(GAME_PROTOCOL, GAME_AMI_ZHUBO, &GameNetHandler::OnGetAmIZhuboRes);
  on(GAME_PROTOCOL, GAME_MOBILE, &GameNetHandler::OnBindPhoneRes);
  on(GAME_PROTOCOL, GAME_BINFILE_UPDATE, &GameNetHandler::ConfigUpdateNoticRes);
  on(ROOM_PROTOCOL, ROOM_CREATE, &GameNetHandler::CreateRoomRes);
  on(ROOM_PROTOCOL, ROOM_ENTER, &GameNetHandler::EnterRoomRes);
  on(ROOM_PROTOCOL, ROOM_INVITE, &GameNetHandler::InviteRes);
  on(ROOM_PROTOCOL, ROOM_ROOMKIND_INFO, &GameNetHandler::OnGetWeddingRooms);
  on(SOCIAL_PROTOCOL, SOCIAL_COUPLE_ONLINE, &GameNetHandler::OnCoupleOnlineNotice);
  on(SOCIAL_PROTOCOL, SOCIAL_COUPLE_BABY_INROOM, &GameNetHandler::OnEnterCoupleHouseRes);
  on(SOCIAL_PROTOCOL, SOCIAL_INVITE_MASK, &GameNetHandler::OnInviteMaskRes);
  on(CHAT_PROTOCOL, CHAT_HENGFU, &GameNetHandler::OnHenFuRes);

  tables.ask = [this](int number) { GetUpdateConfigReq(number); };
  tables.finished = [this] {
    tableNames = tables.names;
    CheckFileFinish();
  };
  tables.failed = [this](int number) {
    LogError("No current table " + ServerTables::Name(number) + " could be had.");
    if (!isEntering) return true;  // in the middle of the game the old one will do
    TablesFailed();
    return false;
  };
}

bool GameNetHandler::IsSignedIn(ret_error_code result) {
  return result == ret_error_code::ERROR_NONE || result == ret_error_code::ERROR_LOGIN_ALREADY_LOGIN;
}

bool GameNetHandler::IsEntered(ret_error_code result) {
  return result == ret_error_code::ERROR_NONE || result == ret_error_code::ERROR_ENTERGAME_ALREADY ||
         result == ret_error_code::ERROR_ENTERGAME_NO_CHAR;
}

// Signing in

void GameNetHandler::LoginKeyReq() {
  SCRIPTED(GameNetHandler, LoginKeyReq);
  Client::Channel().messageIndex = 0;
  Client::Channel().awaitsKey = Client::Send<CS_PacketLoginKeyReq>();
}

void GameNetHandler::LoginKeyRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginKeyRes, stream);
  constexpr std::size_t kBytes = 8;
  auto answer = Message::Read<CS_PacketLoginKeyRes>(stream);
  Client::Channel().awaitsKey = false;
  if (answer->key.size() > kBytes)
    return LogError("The server's key has more than eight bytes; the old one stays.");
  Bytes key;
  for (int part : answer->key) key += static_cast<char>(part);
  key.resize(kBytes);
  Client::Channel().SetKey(key);
}

void GameNetHandler::LoginRegisterReq(std::string user, std::string password) {
  SCRIPTED(GameNetHandler, LoginRegisterReq, user, password);
  Client::Send<CS_PacketLoginRegisterReq>([&](auto& request) {
    request.username = user;
    request.passwd = password;
    request.phone = Device::Model();
    request.mac = Device::Id();
  });
}

void GameNetHandler::LoginAutoRegisterReq() {
  SCRIPTED(GameNetHandler, LoginAutoRegisterReq);
  Client::Send<CS_PacketLoginAutoRegisterReq>([&](auto& request) {
    request.phone = Device::Model();
    request.mac = Device::Id();
  });
}

void GameNetHandler::LoginRegisterRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginRegisterRes, stream);
  auto answer = Message::Read<CS_PacketLoginRegisterRes>(stream);
  if (Helper::CheckServerErrorCode(answer->res)) LoginLoginReq(answer->username, answer->passwd, {});
}

void GameNetHandler::LoginLoginReq(std::string user, std::string password, std::string json) {
  SCRIPTED(GameNetHandler, LoginLoginReq, user, password, json);
}

void GameNetHandler::AddMachineInfo(std::shared_ptr<Message> request) {
  SCRIPTED(GameNetHandler, AddMachineInfo, request);
}

void GameNetHandler::LoginLoginRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginLoginRes, stream);
  auto answer = Message::Read<CS_PacketLoginLoginRes>(stream);
  if (!IsSignedIn(answer->res)) return;
  Client::Instance().SetServerTime(answer->time);
  Client::Instance().gslist = answer->gslist;
  if (answer->gslist.empty()) Elsewhere::Call("AliCollection.createUser", {answer->username});
  Elsewhere::Call("AliCollection.onlineUser", {answer->username});
  playedBefore = answer->ontime;
  signedInAt = Time::Real();
  BeginFCM();
}

void GameNetHandler::GsListReq() {
  SCRIPTED(GameNetHandler, GsListReq);
  Client::Send<CS_PacketGsListReq>();
}

void GameNetHandler::GsListRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GsListRes, stream);
  auto answer = Message::Read<CS_PacketGsListRes>(stream);
  if (answer->serverlist) return ReadServerList(Repaired(*answer->serverlist), answer->gsid);
  LogError("server list is null!");
  ReadServerList(
      R"({"servercnt":1,"list":[{"serverid":1,"servername":"Server1","serverstatus":1,"isnew":true,)"
      R"("tips":"xxxxx"}]})",
      answer->gsid);
}

void GameNetHandler::EnterGameReq(int gsid) {
  SCRIPTED(GameNetHandler, EnterGameReq, gsid);
  Client::Send<CS_PacketEnterGameReq>([&](auto& request) { request.gsid = gsid; });
}

void GameNetHandler::EnterGameRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, EnterGameRes, stream);
  auto answer = Message::Read<CS_PacketEnterGameRes>(stream);
  LogInfo("The answer to entering the game: " + NameOf(answer->res));
  if (!IsEntered(answer->res)) {
    Helper::CheckServerErrorCode(answer->res);
    return;
  }
  createRole = answer->res == ret_error_code::ERROR_ENTERGAME_NO_CHAR;
  if (!createRole) Elsewhere::Call("ReportData.EnterServerTag", {answer->gsid});
  isEntering = true;
  Elsewhere::Call("rechargehelper.ReportUnfinishPay");
  WatchLink();
  TimerManager::Instance().DelTimer({this, &GameNetHandler::NoVersions});
  TimerManager::Instance().AddTimer(ServerTables::kPatience, {this, &GameNetHandler::NoVersions});
  GetUpdateConfigVerReq();
  DynamicActivityMgr::Instance().StartMsgRefresh();
  UIManager::OpenWindow("EffectWindow");
}

// The server's tables

void GameNetHandler::GetUpdateConfigVerReq() {
  SCRIPTED(GameNetHandler, GetUpdateConfigVerReq);
  Client::Send<CS_PacketBinFileVerReq>();
}

void GameNetHandler::GetUpdateConfigReq(int type) {
  SCRIPTED(GameNetHandler, GetUpdateConfigReq, type);
  LogInfo("Update config : " + ServerTables::Name(type));
  Client::Send<CS_PacketBinFileReq>([&](auto& request) { request.configtype = type; });
}

void GameNetHandler::GetUpdateConfigVerRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetUpdateConfigVerRes, stream);
  TimerManager::Instance().DelTimer({this, &GameNetHandler::NoVersions});
  try {
    tables.Check(*Message::Read<CS_PacketBinFileVerRes>(stream));
  } catch (const std::exception&) {
    if (isEntering) TablesFailed();  // else the player would wait for ever
    throw;
  }
}

void GameNetHandler::GetUpdateConfigRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetUpdateConfigRes, stream);
  tables.Take(*Message::Read<CS_PacketBinFileRes>(stream));
}

void GameNetHandler::ConfigUpdateNoticRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, ConfigUpdateNoticRes, stream);
  GetUpdateConfigVerReq();
}

void GameNetHandler::CheckFileFinish() { SCRIPTED(GameNetHandler, CheckFileFinish); }

// A lost line is another matter: the next way into the server asks anew.
void GameNetHandler::NoVersions(Args) {
  if (!Client::Instance().tcpClient->IsConnected()) return;
  LogError("The server does not tell the versions of its tables.");
  TablesFailed();
}

void GameNetHandler::TablesFailed() {
  ForgetSession();  // nothing may sign in again by itself
  UIManager::OpenWindow("MessageBoxWindow2", {Helper::GetLanguage("tables_failed"),
                                              MethodCallback1(this, &GameNetHandler::ReturnLoginUI)});
}

// The end of a session

void GameNetHandler::LoginKickRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginKickRes, stream);
  ForgetSession();
  UIManager::OpenWindow("MessageBoxWindow2",
                        {Helper::GetLanguage(464), MethodCallback1(this, &GameNetHandler::Kicked)});
}

void GameNetHandler::Kicked() {
  if (!Elsewhere::Get("sdkhelper.Issdklogin", false)) return ReturnLoginUI();
  ExcuNativeInterface::ExcuNative(Elsewhere::Get("SdkLoginCmd.loginout", std::string(), {false}));
}

// Two frames, so that all who hear of the reset have done with it before scene and windows go.
void GameNetHandler::ReturnLoginUI() {
  SCRIPTED(GameNetHandler, ReturnLoginUI);
  ForgetSession();
  Elsewhere::Call("AliCollection.offlineRole");
  auto reset = MethodCallback1([] { ClientMsgDispatcher::Instance().Dispatch(MH_RESET, MA_RESET, {}); });
  Upstairs::AddWorkLead(Args{0.0f, reset, 0.0f, MethodCallback1(this, &GameNetHandler::LeaveScenes),
                             "Enter_EmptyScene", MethodCallback1(this, &GameNetHandler::OpenLaunchWindow)});
}

void GameNetHandler::LeaveScenes() {
  TopUI::Instance().HideAll();
  UIManager::CloseAllWindow();
  Upstairs::ChangeScene("Empty", nullptr, 1);
}

void GameNetHandler::OpenLaunchWindow() {
  Client::Instance().tcpClient->Close();
  TopUI::Instance().HideAll();
  UIManager::CloseAllWindow();
  UIManager::OpenWindow("LaunchWindow");
}

void GameNetHandler::SignOut() {
  SCRIPTED(GameNetHandler, SignOut);
  ForgetSession();
  Client::Instance().tcpClient->Close();
  UIManager::OpenWindow("LoginWindow");
}

void GameNetHandler::ForgetSession() {
  isEntering = isInGame = false;
  username.clear();
  passwd.clear();
  json.clear();
  Settings::Delete("LOGINJSON");
  tables.Stop();
  playTime.Stop();
  TimerManager::Instance().DelTimer({this, &GameNetHandler::WatchLink});
  TimerManager::Instance().DelTimer({this, &GameNetHandler::NoVersions});
}

void GameNetHandler::WatchLink(Args) {
  TimerManager::Instance().DelTimer({this, &GameNetHandler::WatchLink});  // one at a time
  TimerManager::Instance().AddTimer(kLinkCheckSeconds, {this, &GameNetHandler::WatchLink});
  CheckIsConnect();
}

bool GameNetHandler::CheckIsConnect() {
  SCRIPTED(GameNetHandler, CheckIsConnect);
  if (Client::Instance().tcpClient->IsConnected()) return true;
  auto isOpen = [](const char* name) {
    auto* window = UIManager::GetWindow(name);
    return window && window->IsOpen();
  };
  if (!isOpen("ReconnectServerWindow") && !isOpen("ReloginWindow"))
    UIManager::OpenWindow("ReconnectServerWindow");
  return false;
}

void GameNetHandler::BeginFCM() {
  SCRIPTED(GameNetHandler, BeginFCM);
  playTime.Stop();
  int age = Elsewhere::Get("sdkhelper._age", 0), adult = Elsewhere::Get("sdkhelper._adultage", 18);
  if (playedBefore < 0 || age >= adult) return;
  PlayTimeWatch::Limits limits;
  limits.begin = Elsewhere::Get("sdkhelper._fcmbegintime", limits.begin);
  limits.space = Elsewhere::Get("sdkhelper._fcmspacetime", limits.space);
  limits.lastWarning = Elsewhere::Get("sdkhelper._fcmwarnclosetime", limits.lastWarning);
  limits.end = Elsewhere::Get("sdkhelper._fcmclosetime", limits.end);
  auto tell = [](const char* text, int played, MethodCallback1 then) {
    UIManager::OpenWindow("MessageBoxWindow2",
                          {Format(Helper::GetLanguage(text), played / 3600, played / 60 % 60), then});
  };
  playTime.Start(
      playedBefore, signedInAt, limits, [tell](int played) { tell("play_time_warning", played, nullptr); },
      [this, tell, limits] {
        ForgetSession();
        tell("play_time_over", limits.end, {this, &GameNetHandler::ReturnLoginUI});
      });
}
