#pragma once
#include <map>
#include <string>

#include "engine/base/object.hpp"

// Returns a command for ExcuNativeInterface; that of LastingHostCommand may be answered repeatedly.
std::string HostCommand(const std::string& type, std::map<std::string, std::string> members = {});
std::string LastingHostCommand(const std::string& type);

// Commands about the app itself.
class OSOperateCmd : public Object {
 public:
  static std::string registerAppQuitCmd();     // requests reports of the back key
  static std::string registerCorvaCloseCmd();  // requests a report when the game's view closes
  static std::string CustomEventCmd();
  static std::string CloseAppCmd();
  static std::string ReStartApp();
  static std::string BindPhoneNumber();
  static std::string ShowDialogCmd(int id, std::string title, std::string message, std::string ok,
                                   std::string cancel);
};
