#pragma once
#include "client/core/native.hpp"
#include "engine/base/held.hpp"

namespace Qm {
struct ChannelConfig;
struct RechargeInfo;
}  // namespace Qm

// The edition and the player's age, as told by the phone, and handlers of the phone's events: back key,
// sign-out, account switch.
class sdkhelper : public Singleton<sdkhelper> {
 public:
  using Reply = ExcuNativeInterface::Reply;

  void Init();
  void LoginOK();  // after each sign-in through the platform
  void QuitApp();
  void Recharge(std::shared_ptr<Qm::RechargeInfo> data);

  const std::string& sdk() const { return _sdk; }  // the edition's code; empty until the phone has answered
  const std::string& platform() const { return _platform; }
  const std::string& source() const { return _source; }
  std::string channelName();
  std::string gonggaoName();  // the folder of the notice pages
  bool Issdklogin();          // true if the platform signs the player in, not a game account

  void GetPlatform(Reply reply);
  void QuitAppListen(Reply reply);
  void CloseCorvaListen(Reply reply);
  void CustomEventListen(Reply reply);
  void SwitchUserListen(Reply reply);
  void SessionFailListen(Reply reply);
  void LoginOutListen(Reply reply);
  void ReturnLoginUI(Reply reply);

  bool isFreshStart = true;  // makes the first start screen sign in by itself
  std::string _sdk, _platform = "win", _source = "standard";
  Held<Qm::ChannelConfig> _channelConfig;
  // Minors are warned, then signed out, after these seconds of play.
  int _age = 100, _adultage = 18;
  int _fcmbegintime = 10800, _fcmspacetime = 1800, _fcmwarnclosetime = 16200, _fcmclosetime = 18000;

 private:
  void LogMissingChannel() const;
};

// Features that some editions switch remotely. `sdkNames` are edition codes, separated by commas.
class GlobalSwitchManager : public Singleton<GlobalSwitchManager> {
 public:
  bool IsIncludeSdk(std::string sdkNames);
  void SetGameObjActiveSelf(std::string sdkNames, int index, Node* obj);
  void ExecuteAction(std::string sdkNames, int index, Callback<void()> action,
                     bool funType);  // runs `action` if the switch equals `funType`
};
