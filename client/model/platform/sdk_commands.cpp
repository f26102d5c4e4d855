/*
 * Composes command texts for signing in and out, paying, sharing and passing store keys; sending
 * them is left to the caller. Most methods wrap a command name and a few text members with
 * HostCommand, while the listeners that sdkhelper::LoginOK registers use LastingHostCommand. Some
 * members depend on the edition, the settings or the current character, so a text reflects the
 * moment it was built.
 */
#include "client/model/platform/sdk_commands.hpp"

#include "client/core/game.hpp"
#include "client/core/os_operate_cmd.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "engine/device/settings.hpp"

CLASS(SdkLoginCmd, Object);

std::string SdkLoginCmd::getplatform() {
  SCRIPTED_STATIC(SdkLoginCmd, getplatform);
  return HostCommand("getplatform");
}

std::string SdkLoginCmd::login(std::string type) {
  SCRIPTED_STATIC(SdkLoginCmd, login, type);
  constexpr int kByFacebook = 2, kByGooglePlus = 3;
  std::map<std::string, std::string> members{{"accounttype", type}};
  // Only these editions are told which way the player last signed in. A stored 2 adds "Facebook"
  // and 3 adds "GooglePlus"; with any other value loginmode is left out.
  if (Helper::IsSdkForeignSdk() || sdkhelper::Instance().sdk() == "kelsdkMycard") {
    const int last = Settings::GetInt("lastLoginType");
    if (last == kByFacebook) members["loginmode"] = "Facebook";
    if (last == kByGooglePlus) members["loginmode"] = "GooglePlus";
  }
  return HostCommand("Login", members);
}

std::string SdkLoginCmd::loginout(bool changeAccount) {
  SCRIPTED_STATIC(SdkLoginCmd, loginout, changeAccount);
  // The flag travels as the text "1" or "0", since members are strings.
  return HostCommand("LoginOut", {{"changeaccount", changeAccount ? "1" : "0"}});
}

std::string SdkLoginCmd::recharge() {
  SCRIPTED_STATIC(SdkLoginCmd, recharge);
  return HostCommand("Recharge");
}

std::string SdkLoginCmd::switchuserListen() {
  SCRIPTED_STATIC(SdkLoginCmd, switchuserListen);
  return LastingHostCommand("SwitchuserListen");
}

std::string SdkLoginCmd::SessionFailListen() {
  SCRIPTED_STATIC(SdkLoginCmd, SessionFailListen);
  return LastingHostCommand("SessionFailListen");
}

std::string SdkLoginCmd::LoginOutListen() {
  SCRIPTED_STATIC(SdkLoginCmd, LoginOutListen);
  return LastingHostCommand("LoginOutListen");
}

std::string SdkLoginCmd::showLumoPlatform() {
  SCRIPTED_STATIC(SdkLoginCmd, showLumoPlatform);
  return HostCommand("ShowLumoPlatForm");
}

std::string SdkLoginCmd::openLumoFaceBook() {
  SCRIPTED_STATIC(SdkLoginCmd, openLumoFaceBook);
  // The command is built even without a character; it then carries role ID 0 and an empty name.
  auto self = RoleManager::Instance().SelfData();
  return HostCommand("OpenLumoFaceBook", {{"servercode", std::to_string(Settings::GetInt("SERVERID"))},
                                          {"roleid", std::to_string(self ? self->ID : 0)},
                                          {"rolename", self ? self->Name : ""}});
}

CLASS(AppConfigParam, Object);

// Needs the edition's code, so it has to be built after sdkhelper::GetPlatform has stored it.
// Editions other than "huawei" get the command without members.
std::string AppConfigParam::setParam() {
  SCRIPTED_STATIC(AppConfigParam, setParam);
  std::map<std::string, std::string> members;
  auto& keys = Game::BuildSettings.Store;
  if (sdkhelper::Instance().sdk() == "huawei") {
    // A key that the build settings lack is left out instead of being sent empty, and the check
    // keeps at() from being called for a missing name.
    for (auto* name : {"APP_ID", "APP SECRET", "PAY_ID", "PAY_RSA_PUBLIC", "PAY_RSA_PRIVATE", "BUO_SECRET"})
      if (keys.contains(name)) members[name] = keys.at(name);
    // The same value goes out under two names, PAY_ID and CP_ID.
    if (keys.contains("PAY_ID")) members["CP_ID"] = keys.at("PAY_ID");
  }
  return HostCommand("setparam", members);
}

CLASS(LumoShare, Object);

// Differs from LineImage only in the platform member; both use the same "lumoshare" command.
std::string LumoShare::FaceBookImage(std::string url) {
  SCRIPTED_STATIC(LumoShare, FaceBookImage, url);
  return HostCommand("lumoshare", {{"platform", "FaceBook"}, {"imageUrl", url}});
}

std::string LumoShare::LineImage(std::string url) {
  SCRIPTED_STATIC(LumoShare, LineImage, url);
  return HostCommand("lumoshare", {{"platform", "Line"}, {"imageUrl", url}});
}
