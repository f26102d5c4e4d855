/*
 * Lets the player choose where to share a picture. OnOpen stores the arguments, connects the
 * buttons and lays out those on offer. Either share button passes the picture's URL to the native
 * side, whose reply arrives in ShareCallBack and becomes a tip.
 */
#include "client/config/client_configs.hpp"
#include "client/core/native.hpp"
#include "client/model/platform/sdk_commands.hpp"
#include "client/ui/overlay/top_ui.hpp"

// Shares an uploaded picture in one edition. Opened with [URL, kind, optional second URL].
class LumoSelectSharePlatform : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onCloseClick();
  void onFacebookClick();
  void onLineClick();
  // Static, so that a late reply needs no window object.
  static void ShareCallBack(ExcuNativeInterface::Reply cmd);  // also called after the window has closed

  std::string _url, _url2;
  int _type = 1;
};
CLASS(LumoSelectSharePlatform, UIWindow);
FIELDS(LumoSelectSharePlatform, _url, _url2, _type);

void LumoSelectSharePlatform::OnOpen(Args pars) {
  SCRIPTED(LumoSelectSharePlatform, OnOpen, pars);
  constexpr std::size_t kLineSwitch = 1;
  _url = pars.Get<std::string>(0);
  _type = pars.Get<int>(1);
  // The first two arguments are read without a check and must be given; this one may be left out.
  if (pars.size() > 2) _url2 = pars.Get<std::string>(2);
  OnTap("close", {this, &LumoSelectSharePlatform::onCloseClick});
  OnTap("bg/Grid/FaceBook", {this, &LumoSelectSharePlatform::onFacebookClick});
  OnTap("bg/Grid/Line", {this, &LumoSelectSharePlatform::onLineClick});
  auto& switches = ClientConfigs::Instance().globalSwitch;
  // Needs the second switch to be present and 1; with a shorter list the button stays hidden.
  GetChild("bg/Grid/Line")->SetActive(switches.size() > kLineSwitch && switches[kLineSwitch] == 1);
  // Must follow the line above, so that the grid is laid out with the button's final visibility.
  GetChildComponent<Grid>("bg/Grid")->Reposition();
}

void LumoSelectSharePlatform::onCloseClick() {
  SCRIPTED(LumoSelectSharePlatform, onCloseClick);
  Qm::UIManager::CloseWindow(Name());
}

void LumoSelectSharePlatform::onFacebookClick() {
  SCRIPTED(LumoSelectSharePlatform, onFacebookClick);
  ExcuNativeInterface::ExcuNative(LumoShare::FaceBookImage(_url), ShareCallBack);
}

void LumoSelectSharePlatform::onLineClick() {
  SCRIPTED(LumoSelectSharePlatform, onLineClick);
  ExcuNativeInterface::ExcuNative(LumoShare::LineImage(_url), ShareCallBack);
}

void LumoSelectSharePlatform::ShareCallBack(ExcuNativeInterface::Reply cmd) {
  SCRIPTED_STATIC(LumoSelectSharePlatform, ShareCallBack, cmd);
  // Text ids. A reply of "0" means shared and "1" cancelled; any other value is reported as a
  // failure.
  constexpr int kShared = 4150, kCancelled = 4151, kFailed = 4152;
  TopUI::Instance().ShowTip(cmd["res"] == "0" ? kShared : cmd["res"] == "1" ? kCancelled : kFailed);
}
