/*
 * Builds the JSON text of commands for the host app. Each method of OSOperateCmd picks a type and
 * goes through HostCommand, directly or by way of LastingHostCommand. The texts carry no operation
 * number; ExcuNative adds it when it sends them.
 */
#include "client/core/os_operate_cmd.hpp"

#include "engine/base/reflect.hpp"
#include "engine/data/json.hpp"

std::string HostCommand(const std::string& type, std::map<std::string, std::string> members) {
  // Set last, so it replaces a "type" among the members passed in.
  members["type"] = type;
  return Json(members).Write();
}

// ExcuNativeInterface::Excu keeps a callback as long as the replies themselves carry a "lifetime"
// other than "once".
std::string LastingHostCommand(const std::string& type) {
  return HostCommand(type, {{"lifetime", "forever"}});
}

CLASS(OSOperateCmd, Object);

std::string OSOperateCmd::registerAppQuitCmd() {
  SCRIPTED_STATIC(OSOperateCmd, registerAppQuitCmd);
  return LastingHostCommand("QuitAppReq");
}

std::string OSOperateCmd::registerCorvaCloseCmd() {
  SCRIPTED_STATIC(OSOperateCmd, registerCorvaCloseCmd);
  return LastingHostCommand("CloseCorvaReq");
}

std::string OSOperateCmd::CustomEventCmd() {
  SCRIPTED_STATIC(OSOperateCmd, CustomEventCmd);
  return LastingHostCommand("customevent");
}

std::string OSOperateCmd::CloseAppCmd() {
  SCRIPTED_STATIC(OSOperateCmd, CloseAppCmd);
  return HostCommand("QuitApp");
}

std::string OSOperateCmd::ReStartApp() {
  SCRIPTED_STATIC(OSOperateCmd, ReStartApp);
  return HostCommand("ReStartApp");
}

std::string OSOperateCmd::BindPhoneNumber() {
  SCRIPTED_STATIC(OSOperateCmd, BindPhoneNumber);
  return HostCommand("BindPhoneNumber");
}

// `id` is the dialog's own number, sent as text like the other members, and is expected back in
// the reply.
std::string OSOperateCmd::ShowDialogCmd(int id, std::string title, std::string message, std::string ok,
                                        std::string cancel) {
  SCRIPTED_STATIC(OSOperateCmd, ShowDialogCmd, id, title, message, ok, cancel);
  return HostCommand(
      "ShowDialog",
      {{"id", std::to_string(id)}, {"title", title}, {"message", message}, {"ok", ok}, {"cancel", cancel}});
}
