/*
 * Connects the phone's platform service to the game: it sends commands and handles the replies and
 * events that come back. Init registers the first handlers and asks for the edition; GetPlatform
 * stores the answer and looks up the matching channel, on which the channel and notice names
 * depend. LoginOK adds the handlers for account switch, failed session and sign-out, which lead
 * either to a restart or back to sign-in. GlobalSwitchManager uses the stored edition code to
 * decide whether a remote switch applies.
 */
#include "client/model/platform/sdkhelper.hpp"

#include "client/config/client_configs.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/os_operate_cmd.hpp"
#include "client/model/pay/rechargehelper.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/platform/sdk_commands.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/device.hpp"

CLASS(sdkhelper, LuaObjectBase);
FIELDS(sdkhelper, _sdk, _platform, _source, _channelConfig, _age, _adultage, _fcmbegintime, _fcmspacetime,
       _fcmwarnclosetime, _fcmclosetime);
METHODS(sdkhelper, sdk, platform, source);
CLASS(GlobalSwitchManager, LuaObjectBase);

namespace {
constexpr auto Send = ExcuNativeInterface::ExcuNative;

// Takes the character offline before the account it belongs to.
void ReportOffline() {
  AliCollection::offlineRole();
  AliCollection::offlineUser();
}
}  // namespace

void sdkhelper::Init() {
  SCRIPTED(sdkhelper, Init);
  Send(OSOperateCmd::registerAppQuitCmd(), {this, &sdkhelper::QuitAppListen});
  // The edition is known only once this reply has arrived. Until then the code is empty, and no
  // channel is set.
  Send(SdkLoginCmd::getplatform(), {this, &sdkhelper::GetPlatform});
  Send(OSOperateCmd::registerCorvaCloseCmd(), {this, &sdkhelper::CloseCorvaListen});
  Send(OSOperateCmd::CustomEventCmd(), {this, &sdkhelper::CustomEventListen});
  rechargehelper::Instance().Init();
}

void sdkhelper::LoginOK() {
  SCRIPTED(sdkhelper, LoginOK);
  Send(SdkLoginCmd::switchuserListen(), {this, &sdkhelper::SwitchUserListen});
  Send(SdkLoginCmd::SessionFailListen(), {this, &sdkhelper::SessionFailListen});
  Send(SdkLoginCmd::LoginOutListen(), {this, &sdkhelper::LoginOutListen});
}

void sdkhelper::QuitApp() {
  SCRIPTED(sdkhelper, QuitApp);
  // The reports go first, while the game is still running to send them.
  ReportOffline();
  NativeFunctions::QuiteGame();
}

void sdkhelper::Recharge(std::shared_ptr<Qm::RechargeInfo> data) {
  SCRIPTED(sdkhelper, Recharge, data);
  rechargehelper::Instance().Recharge(data);
}

void sdkhelper::LogMissingChannel() const {
  LogError("can't find channel config! sdk:" + _sdk + " platform:" + _platform + " source:" + _source);
}

std::string sdkhelper::channelName() {
  SCRIPTED(sdkhelper, channelName);
  // There is no channel before GetPlatform has found one, or if no row matches the edition. The
  // result is then empty and the miss is logged.
  if (_channelConfig) return _channelConfig->channelName;
  LogMissingChannel();
  return {};
}

std::string sdkhelper::gonggaoName() {
  SCRIPTED(sdkhelper, gonggaoName);
  if (_channelConfig) return _channelConfig->gonggaoFolder;
  // Unlike channelName, this also tells the player, and then returns an empty folder name.
  TopUI::Instance().ShowTip(Helper::GetLanguage("platform_no_channel"));
  LogMissingChannel();
  return {};
}

bool sdkhelper::Issdklogin() {
  SCRIPTED(sdkhelper, Issdklogin);
  // An empty code, as before the phone's answer, counts as no platform sign-in.
  return !_sdk.empty() && _sdk != "nosdk";
}

void sdkhelper::GetPlatform(Reply reply) {
  SCRIPTED(sdkhelper, GetPlatform, reply);
  // Members missing from the reply keep their earlier values, at first "win" and "standard" for
  // the platform and source.
  if (reply.contains("sdk")) _sdk = reply["sdk"];
  if (reply.contains("platform")) _platform = reply["platform"];
  if (reply.contains("platformSource")) _source = reply["platformSource"];
  // All three values must match. The first matching row wins, and a channel found by an earlier
  // reply is kept.
  for (auto row : DataManager::Instance()._channelConfigDatas->GetUnits())
    if (!_channelConfig && row->sdk == _sdk && row->platform == _platform && row->source == _source)
      _channelConfig = row;
  if (!_channelConfig) LogMissingChannel();
  ClientConfigs::Instance().OverrideVersionTag(_sdk);
  // The parameters go out from a timer, not from within this handler. Their text is built when the
  // timer fires, with _sdk already set, as setParam requires.
  TimerManager::Instance().AddFarmeTimer(1, [](Args) { Send(AppConfigParam::setParam(), nullptr); });
}

void sdkhelper::QuitAppListen(Reply reply) {
  SCRIPTED(sdkhelper, QuitAppListen, reply);
  // Asks the player first, whereas CloseCorvaListen quits without a question.
  QuitAppWindow::Ask();
}

void sdkhelper::CloseCorvaListen(Reply reply) {
  SCRIPTED(sdkhelper, CloseCorvaListen, reply);
  ReportOffline();
  Device::quit = true;
}

void sdkhelper::CustomEventListen(Reply reply) {
  SCRIPTED(sdkhelper, CustomEventListen, reply);
  if (reply["tag"] != "age") return;
  const std::pair<const char*, int*> limits[] = {{"age", &_age},
                                                 {"adultage", &_adultage},
                                                 {"warnbegintime", &_fcmbegintime},
                                                 {"warnspace", &_fcmspacetime},
                                                 {"warnclosetime", &_fcmwarnclosetime},
                                                 {"closetime", &_fcmclosetime}};
  // All six values are checked before any is stored. If only closetime is not a number, age and
  // the other limits keep their old values too, and BeginFCM is not called.
  for (auto [key, limit] : limits)
    if (!ToNumber<int>(reply[key])) return;
  for (auto [key, limit] : limits) *limit = *ToNumber<int>(reply[key]);
  // Comes last, so that the new limits are in place when it starts.
  GameNetHandler::Instance().BeginFCM();
}

void sdkhelper::SwitchUserListen(Reply reply) {
  SCRIPTED(sdkhelper, SwitchUserListen, reply);
  // An account switch restarts the whole application instead of returning to the sign-in screen,
  // and so does a failed session.
  Send(OSOperateCmd::ReStartApp(), nullptr);
}

void sdkhelper::SessionFailListen(Reply reply) {
  SCRIPTED(sdkhelper, SessionFailListen, reply);
  Send(OSOperateCmd::ReStartApp(), nullptr);
}

void sdkhelper::LoginOutListen(Reply reply) {
  SCRIPTED(sdkhelper, LoginOutListen, reply);
  AliCollection::offlineRole();
  ReturnLoginUI(reply);
}

// Takes one of three ways. An open sign-in window gets the reply to handle itself. Otherwise the
// game returns to sign-in if `res` is "0" or no user name is held. In the remaining case the
// player stays and sees the reply's `result` text as a tip.
void sdkhelper::ReturnLoginUI(Reply reply) {
  SCRIPTED(sdkhelper, ReturnLoginUI, reply);
  AliCollection::offlineRole();
  // The window's method is called by its name as text, so renaming LoginOutRes means changing it
  // here as well.
  if (const auto signIn = Qm::UIManager::GetWindow("SdkFirstWindow"); signIn && signIn->IsOpen())
    reflect::Call(signIn, "LoginOutRes", {reply});
  else if (reply["res"] == "0" || GameNetHandler::Instance().username.empty())  // kicked already
    GameNetHandler::Instance().ReturnLoginUI();
  else
    TopUI::Instance().ShowTip(reply["result"]);
}

bool GlobalSwitchManager::IsIncludeSdk(std::string sdkNames) {
  SCRIPTED(GlobalSwitchManager, IsIncludeSdk, sdkNames);
  // Compares whole entries, so "huawei" is not found in "huawei2". The test for an empty list
  // matters while the edition code is still empty, because an empty entry would equal it.
  return !sdkNames.empty() && std::ranges::count(Split(sdkNames, ','), sdkhelper::Instance().sdk());
}

void GlobalSwitchManager::SetGameObjActiveSelf(std::string sdkNames, int index, Node* obj) {
  SCRIPTED(GlobalSwitchManager, SetGameObjActiveSelf, sdkNames, index, obj);
  // For an edition in the list, 0 hides the node and any other value shows it. For other editions
  // the node stays as it is.
  if (IsIncludeSdk(sdkNames)) obj->SetActive(ClientConfigs::Instance().globalSwitch.at(index) != 0);
}

void GlobalSwitchManager::ExecuteAction(std::string sdkNames, int index, Callback<void()> action,
                                        bool funType) {
  SCRIPTED(GlobalSwitchManager, ExecuteAction, sdkNames, index, action, funType);
  if (!IsIncludeSdk(sdkNames)) return;
  auto& switches = ClientConfigs::Instance().globalSwitch;  // empty until the sign-in window has fetched them
  // Before the switches are fetched each counts as off, so an action with `funType` false runs and
  // one with true does not. Testing for empty first keeps at() from being called on an empty list.
  const bool isOn = !switches.empty() && switches.at(index) != 0;
  if (isOn == funType) action();
}
