/*
 * Takes the player from the key exchange through sign-in and the check of the server's tables into
 * the game, and back to the login when a session ends. The constructor connects the handlers to
 * their messages and gives `tables` its three callbacks. EnterGameRes sets isEntering, starts the
 * connection check and requests the table versions; failures on that way end in OnTablesFailed.
 * ForgetSession clears the session's state and timers, and the ways back to the login rely on it.
 */
#include "client/model/session/game_net_handler.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/spans.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/platform/report_data.hpp"
#include "client/model/platform/sdk_commands.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/server_list.hpp"
#include "client/net/client.hpp"
#include "client/protocol/enums.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/dynamic_activity_mgr.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/settings.hpp"

using namespace Qm;

CLASS(GameNetHandler, LuaObjectBase);
FIELDS(GameNetHandler, createRole, ignoreGoldChange, totalchanneluser, isEntering, isInGame, username, passwd,
       json, tableNames);

constexpr int kSignedInElsewhere = 464;

// Shows why the session ended, replacing any open message of that session.
static void ShowSessionEnd(const Box::Text& text, MethodCallback1 then) {
  constexpr const char* kBox = "MessageBoxWindow2";
  if (auto other = UIManager::GetWindow(kBox); other && other->IsOpen()) UIManager::CloseWindow(kBox, true);
  Box::TellOnTop(text, then);
}

// Follows changes of the server's clock. Windows with countdowns refresh their data.
static void UpdateServerTime(std::uint32_t time) {
  constexpr std::int64_t kTolerance = 20;  // seconds, above any answer's latency
  auto& client = Client::Instance();
  // A time of 0 counts as missing. With the clock at 1000, an answer of 1015 changes nothing,
  // while 1030 sets the clock and refreshes the windows. The signed type lets an earlier time give
  // a negative difference instead of wrapping around.
  if (!time || std::abs(std::int64_t{time} - client.ServerTime()) <= kTolerance) return;
  client.SetServerTime(time);
  // Sent after the clock is set, so listeners read the new time. It has no second argument, so
  // AwaitedAnswer does not take it for a lost connection.
  ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {0.0f});
}

GameNetHandler::GameNetHandler() {
  Listen<CS_PacketLoginKeyRes>({this, &GameNetHandler::LoginKeyRes});
  Listen<CS_PacketLoginRegisterRes>({this, &GameNetHandler::LoginRegisterRes});
  Listen<CS_PacketLoginLoginRes>({this, &GameNetHandler::LoginLoginRes});
  Listen<CS_PacketGsListRes>({this, &GameNetHandler::GsListRes});
  Listen<CS_PacketEnterGameRes>({this, &GameNetHandler::EnterGameRes});
  Listen<CS_PacketKickRes>({this, &GameNetHandler::LoginKickRes});
  Listen<CS_PacketLoginPingRes>(
      [](const Bytes& stream) { UpdateServerTime(Message::Read<CS_PacketLoginPingRes>(stream)->time); });
  Listen<CS_PacketChannelenterRes>({this, &GameNetHandler::EnterChannelRes});
  Listen<CS_PacketChannellistRes>({this, &GameNetHandler::GetChannelListRes});
  Listen<CS_PacketUserinfoSelfRes>({this, &GameNetHandler::GetSelfUserInfoRes});
  Listen<CS_PacketCreateCharRes>({this, &GameNetHandler::CreateRoleRes});
  Listen<CS_PacketBinFileVerRes>({this, &GameNetHandler::GetUpdateConfigVerRes});
  Listen<CS_PacketBinFileRes>({this, &GameNetHandler::GetUpdateConfigRes});
  Listen<CS_PacketUpdateInfoRes>({this, &GameNetHandler::NoticeUpdateInfoRes});
  Listen<CS_PacketUpdateBagRes>({this, &GameNetHandler::NoticeBagChangedRes});
  Listen<CS_PacketSystemNoticeRes>({this, &GameNetHandler::GetSystemNoticeRes});
  Listen<CS_PacketAmIZhuboRes>({this, &GameNetHandler::OnGetAmIZhuboRes});
  Listen<CS_PacketBindMobileRes>({this, &GameNetHandler::OnBindPhoneRes});
  Listen<CS_PacketBinFileUpdateRes>({this, &GameNetHandler::ConfigUpdateNoticRes});
  Listen<CS_PacketRoomCreateRes>({this, &GameNetHandler::CreateRoomRes});
  Listen<CS_PacketRoomEnterRes>({this, &GameNetHandler::EnterRoomRes});
  Listen<CS_PacketInviteRes>({this, &GameNetHandler::InviteRes});
  Listen<CS_PacketRoomKindInfoRes>({this, &GameNetHandler::OnGetWeddingRooms});
  Listen(PacketID::SOCIAL_PROTOCOL, PacketID2::SOCIAL_COUPLE_ONLINE,
         {this, &GameNetHandler::OnCoupleOnlineNotice});
  Listen<CS_PacketBabyInRoomRes>({this, &GameNetHandler::OnEnterCoupleHouseRes});
  Listen<CS_PacketInviteMaskRes>({this, &GameNetHandler::OnInviteMaskRes});
  Listen<CS_PacketChatHengfuRes>({this, &GameNetHandler::OnHenFuRes});

  tables.ask = [this](int number) { GetUpdateConfigReq(number); };
  // The names are copied first, so CheckFileFinish and its script find the current ones in
  // tableNames.
  tables.finished = [this] {
    tableNames = tables.names;
    CheckFileFinish();
  };
  // While entering, the session is ended before this returns false; otherwise it returns true and
  // play goes on.
  tables.failed = [this](int number) {
    LogError("No current table " + ServerTables::Name(number) + " could be had.");
    if (!isEntering) return true;  // mid-game, the old tables stay in use
    OnTablesFailed();
    return false;
  };
}

GameNetHandler::~GameNetHandler() = default;

// Being signed in already counts as success, so a repeated sign-in is not treated as an error.
bool GameNetHandler::MeansSignedIn(ret_error_code result) {
  return result == ret_error_code::ERROR_NONE || result == ret_error_code::ERROR_LOGIN_ALREADY_LOGIN;
}

// A missing character also counts as entered: EnterGameRes turns it into createRole and goes on.
bool GameNetHandler::MeansEntered(ret_error_code result) {
  return result == ret_error_code::ERROR_NONE || result == ret_error_code::ERROR_ENTERGAME_ALREADY ||
         result == ret_error_code::ERROR_ENTERGAME_NO_CHAR;
}

// Signing in

void GameNetHandler::LoginKeyReq() {
  SCRIPTED(GameNetHandler, LoginKeyReq);
  Client::Channel().messageIndex = 0;
  // Takes the result of Send, so no key is awaited if the request did not go out.
  Client::Channel().awaitsKey = Client::Send<CS_PacketLoginKeyReq>();
}

void GameNetHandler::LoginKeyRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginKeyRes, stream);
  constexpr std::size_t kBytes = 8;
  auto answer = Message::Read<CS_PacketLoginKeyRes>(stream);
  // Cleared before the length is checked, so the wait also ends when the key is rejected.
  Client::Channel().awaitsKey = false;
  if (answer->key.size() > kBytes)
    return LogError("The server's key has more than eight bytes; the old one stays.");
  Bytes key;
  for (int part : answer->key) key += static_cast<char>(part);
  // Pads a shorter key with zero bytes: three parts give three bytes and five zeros. Longer keys
  // have been turned away above.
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
  // After a refusal no sign-in follows, so the watch must end here or it would report a timeout
  // later.
  if (!Helper::CheckServerErrorCode(answer->res)) return AnswerWatch::Instance().Stop();
  LoginLoginReq(answer->username, answer->passwd, {});
  // The sign-in is a second answer within the same wait, so it gets the full ten seconds again.
  AnswerWatch::Instance().RestartTimeout();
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
  // A refused sign-in leaves the clock, the server list and the play time untouched.
  if (!MeansSignedIn(answer->res)) return;
  Client::Instance().SetServerTime(answer->time);
  // Assigned even when the answer has no clocks, so those of an earlier server do not linger.
  Client::Instance().serverClocks =
      answer->clocks ? std::optional<WallClocks>(
                           {answer->clocks->ahead, answer->clocks->change, answer->clocks->aheadlater})
                     : std::nullopt;
  Client::Instance().gslist = answer->gslist;
  // An account without any servers in its list is reported as created before it is reported as
  // online.
  if (answer->gslist.empty()) AliCollection::createUser(answer->username);
  AliCollection::onlineUser(answer->username);
  // Both values must be set before BeginFCM, which reads them to start the play time watch.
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
  // The text is repaired before it is parsed. If the list is absent, a built-in one with a single
  // server takes its place, so the player still has something to choose.
  if (answer->serverlist) return ReadServerList(RepairUtf8(*answer->serverlist), answer->gsid);
  LogError("server list is null!");
  ReadServerList(
      R"({"servercnt":1,"list":[{"serverid":1,"servername":"Server1","serverstatus":1,"isnew":true,)"
      R"("tips":"xxxxx"}]})",
      answer->gsid);
}

void GameNetHandler::EnterGameReq(int gsid) {
  SCRIPTED(GameNetHandler, EnterGameReq, gsid);
  Client::Send<CS_PacketEnterGameReq>([&](auto& request) { request.gsid = gsid; });
  // Entering again while in the game, as after a reconnection, does not cover the screen with this
  // window.
  if (!isInGame) UIManager::OpenWindow("ConnectServerWindow");
}

void GameNetHandler::EnterGameRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, EnterGameRes, stream);
  auto answer = Message::Read<CS_PacketEnterGameRes>(stream);
  LogInfo("The answer to entering the game: " + NameOf(answer->res));
  // A refusal ends here, before isEntering is set and before any watch begins.
  if (!MeansEntered(answer->res)) return TellWhyNobodyEnters(static_cast<int>(answer->res));
  // Also resets the flag for a player who has a character, as it may be left over from another
  // account.
  createRole = answer->res == ret_error_code::ERROR_ENTERGAME_NO_CHAR;
  if (!createRole) ReportData::EnterServerTag(answer->gsid);
  // Set before the tables are requested, because their failure handlers use it to choose between
  // ending the session and carrying on.
  isEntering = true;
  rechargehelper::Instance().ReportUnfinishPay();
  WatchConnection();
  GetUpdateConfigVerReq();
  // Guards the first step of the entry: if no version list comes within the patience or the
  // connection drops, OnEntryTimeout decides what follows.
  AnswerWatch::Instance().Await<CS_PacketBinFileVerRes>({this, &GameNetHandler::OnEntryTimeout});
  DynamicActivityMgr::Instance().StartMsgRefresh();
  UIManager::OpenWindow("EffectWindow");
}

void GameNetHandler::TellWhyNobodyEnters(int result) {
  SCRIPTED(GameNetHandler, TellWhyNobodyEnters, result);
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
  try {
    tables.Check(*Message::Read<CS_PacketBinFileVerRes>(stream));
  } catch (const std::exception&) {
    if (isEntering) OnTablesFailed();  // or the player would wait forever
    // Passed on after the clean-up, so the caller still learns of the unreadable answer.
    throw;
  }
}

void GameNetHandler::GetUpdateConfigRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetUpdateConfigRes, stream);
  tables.Take(*Message::Read<CS_PacketBinFileRes>(stream));
}

void GameNetHandler::ConfigUpdateNoticRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, ConfigUpdateNoticRes, stream);
  tables.Stop();  // or tables of two releases would mix
  GetUpdateConfigVerReq();
}

void GameNetHandler::CheckFileFinish() { SCRIPTED(GameNetHandler, CheckFileFinish); }

// Runs after a timeout as well as after a lost connection, so it has to find out which it was.
// Only a player who is still connected and not yet in the game is sent back to the login.
void GameNetHandler::OnEntryTimeout() {
  if (isInGame) Client::Instance().tcpClient->Close();  // reconnects, as after any lost connection
  if (!CheckIsConnect()) return;                        // requested again after reconnecting
  LogError("The server has fallen silent on the way into the game.");
  OnTablesFailed();
}

void GameNetHandler::OnTablesFailed() {
  // Done before the message appears, not when it is confirmed, so nothing of the session goes on
  // behind it.
  ForgetSession();  // prevents automatic sign-in
  ShowSessionEnd("tables_failed", {this, &GameNetHandler::ReturnLoginUI});
}

// The end of a session

void GameNetHandler::LoginKickRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, LoginKickRes, stream);
  // Also removes the connection timer, so the link that the server drops next does not open the
  // reconnection window over the message.
  ForgetSession();
  ShowSessionEnd(kSignedInElsewhere, {this, &GameNetHandler::LeaveAccount});
}

// Returns to the login after an ended session, even if the platform stays silent.
static const TimerFinish kPlatformIsSilent = [](Args) {
  if (GameNetHandler::Instance().username.empty()) sdkhelper::Instance().ReturnLoginUI({{"res", "0"}});
};

void GameNetHandler::LeaveAccount() {
  SCRIPTED(GameNetHandler, LeaveAccount);
  constexpr float kPatience = 5;  // seconds
  // Without a platform sign-in there is no platform to wait for.
  if (!sdkhelper::Instance().Issdklogin()) return ReturnLoginUI();
  Settings::Delete("lastLoginType");  // the platform asks for the account again
  // Only armed if the session is already forgotten, as after a kick. It is set before the platform
  // is called, so that a prompt return to the login can still cancel it.
  if (username.empty()) TimerManager::Instance().AddTimer(kPatience, kPlatformIsSilent);
  ExcuNativeInterface::ExcuNative(SdkLoginCmd::loginout(false));
}

// Closes the windows now; later frames reset the managers, then leave the scene.
void GameNetHandler::ReturnLoginUI() {
  SCRIPTED(GameNetHandler, ReturnLoginUI);
  // The steps below take several frames, and isLeaving keeps a second call from queueing them
  // again. If the launch window already exists, there is nothing to leave.
  if (isLeaving || UIManager::GetWindow("LaunchWindow")) return;
  isLeaving = true;
  UIManager::CloseAllWindow();  // saves drafts while their author is known
  ForgetSession();
  Client::Instance().tcpClient->Close();  // pending answers would sign in again
  AliCollection::offlineRole();
  auto reset = MethodCallback1([] { ClientMsgDispatcher::Instance().Dispatch(MH_RESET, MA_RESET, {}); });
  // LeaveScenes comes after the reset, so the managers are reset while the old scene still exists.
  // OpenLaunchWindow stands last and clears isLeaving.
  Upstairs::AddWorkLead(Args{0.0f, reset, 0.0f, MethodCallback1(this, &GameNetHandler::LeaveScenes),
                             "Enter_EmptyScene", MethodCallback1(this, &GameNetHandler::OpenLaunchWindow)});
}

void GameNetHandler::LeaveScenes() {
  TopUI::Instance().HideAll();
  UIManager::CloseAllWindow();
  Upstairs::ChangeScene("Empty", nullptr, 1);
}

void GameNetHandler::OpenLaunchWindow() {
  isLeaving = false;
  // Repeats the closing from ReturnLoginUI, because a connection or window may have been opened in
  // the frames since then.
  Client::Instance().tcpClient->Close();
  TopUI::Instance().HideAll();
  UIManager::CloseAllWindow();
  UIManager::OpenWindow("LaunchWindow");
}

// The short way out: it opens the login window at once, without the reset event or the change of
// scene that ReturnLoginUI brings.
void GameNetHandler::SignOut() {
  SCRIPTED(GameNetHandler, SignOut);
  ForgetSession();
  Client::Instance().tcpClient->Close();
  UIManager::OpenWindow("LoginWindow");
}

// Leaves the connection open; callers that want it closed do so themselves. It may run twice on
// one way out, as after a kick and again in ReturnLoginUI, which is harmless because it only
// clears and stops things.
void GameNetHandler::ForgetSession() {
  isEntering = isInGame = false;
  username.clear();
  passwd.clear();
  json.clear();
  Settings::Delete("LOGINJSON");
  AnswerWatch::Instance().Stop();
  tables.Stop();
  playTime.Stop();
  TimerManager::Instance().DelTimer({this, &GameNetHandler::WatchConnection});
  TimerManager::Instance().DelTimer(kPlatformIsSilent);
}

void GameNetHandler::WatchConnection(Args) {
  TimerManager::Instance().DelTimer({this, &GameNetHandler::WatchConnection});  // only one timer at a time
  // Set before the check, so the checks continue whatever the result, until ForgetSession removes
  // the timer.
  TimerManager::Instance().AddTimer(kLinkCheckSeconds, {this, &GameNetHandler::WatchConnection});
  CheckIsConnect();
}

// More than a query: without a connection it also stops the tables and brings up the reconnection
// window.
bool GameNetHandler::CheckIsConnect() {
  SCRIPTED(GameNetHandler, CheckIsConnect);
  if (Client::Instance().tcpClient->IsConnected()) return true;
  tables.Stop();  // requested tables will not come
  // A window can exist without being open, so both are tested.
  auto isOpen = [](const char* name) {
    const auto window = UIManager::GetWindow(name);
    return window && window->IsOpen();
  };
  // This runs again at each check, so a window that is already asking the player must not be
  // opened anew.
  if (!isOpen("ReconnectServerWindow") && !isOpen("ReloginWindow"))
    UIManager::OpenWindow("ReconnectServerWindow");
  return false;
}

void GameNetHandler::BeginFCM() {
  SCRIPTED(GameNetHandler, BeginFCM);
  // Ends the watch of an earlier sign-in first, even if the new player needs none.
  playTime.Stop();
  auto& rule = sdkhelper::Instance();
  // No watch is needed for a negative play time or from the adult age on: with a limit of 18, a
  // player of 17 is watched and one of 18 is not.
  if (playedBefore < 0 || rule._age >= rule._adultage) return;
  PlayTimeWatch::Limits limits;
  limits.begin = rule._fcmbegintime;
  limits.space = rule._fcmspacetime;
  limits.lastWarning = rule._fcmwarnclosetime;
  limits.end = rule._fcmclosetime;
  // Splits a play time into hours and minutes and puts them into the given text.
  auto words = [](const char* text, int played) {
    const Spans::Clock clock(played);
    return Format(Helper::GetLanguage(text), clock.hours, clock.minutes);
  };
  // The callbacks run long after this method has returned, so they hold `words` and `limits` as
  // copies.
  playTime.Start(
      playedBefore, signedInAt, limits,
      [words](int played) { Box::TellOnTop(words("play_time_warning", played), nullptr); },
      [this, words, limits] {
        // Forgotten before the message is shown, so the session is over even if the player never
        // confirms it. The text names the limit itself, while the warning names the time played so
        // far.
        ForgetSession();
        ShowSessionEnd(words("play_time_over", limits.end), {this, &GameNetHandler::ReturnLoginUI});
      });
}
