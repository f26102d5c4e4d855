/*
 * Exchanges JSON messages with the phone's host app and matches replies to callbacks. ExcuNative
 * numbers a command and stores its callback under that number; the reply arrives at
 * MobileMessageAcceptor, which passes it to Excu, and Excu finds the callback by the number again.
 * Native dialogs add a second level: their own number travels in the command and leads
 * OnNativeDialogCallback to the function that wants the answer. Both tables of callbacks are
 * emptied when the managers are destroyed.
 */
#include "client/core/native.hpp"

#include "client/core/os_operate_cmd.hpp"
#include "client/core/singleton.hpp"
#include "client/core/upstairs.hpp"
#include "engine/data/json.hpp"
#include "engine/device/device.hpp"
#include "engine/device/phone.hpp"
#include "engine/objects/world.hpp"

CLASS(ExcuNativeInterface, Object);
CLASS(MobileMessageAcceptor, Component);
CLASS(NativeFunctions, Object);
FIELDS(NativeFunctions, isShowingDialog);

namespace {

struct Waiting {
  ExcuNativeInterface::NativeCallBack callback;
};
// Callbacks by the "opid" of their command. The counter below is raised before use, so the first
// command gets 2.
std::map<int, Waiting> waiting;
int lastOperation = 1;

// Dialog callbacks by dialog number, which is counted separately from the operations and starts at
// 1.
std::map<int, Callback<void(bool)>> dialogs;
int lastDialog = 0;

// Drops pending callbacks together with the managers, since they may belong to scripts.
struct Waits : Singleton<Waits> {
  ~Waits() override {
    waiting.clear();
    dialogs.clear();
    NativeFunctions::isShowingDialog = false;
  }
};

// Finds the window and its methods by name, so this file needs none of the window classes. The
// text is dropped if the window does not exist or is not open.
void CallMethodOfOpenWindow(const char* name, const char* method, const std::string& text) {
  Object* window = Upstairs::FindWindow(name);
  if (window && reflect::Call(window, "IsOpen").To<bool>()) reflect::Call(window, method, {text});
}

}  // namespace

void ExcuNativeInterface::ExcuNative(std::string cmd, NativeCallBack fun) {
  SCRIPTED_STATIC(ExcuNativeInterface, ExcuNative, cmd, fun);
  Json command = Json::Parse(cmd);
  if (!command.Is(Json::Kind::Object))
    throw std::runtime_error("a command of the phone must be a JSON object");
  // Creating this manager registers its destructor with Singletons, which is what clears the
  // callbacks at a restart.
  Waits::Instance();
  int operation = ++lastOperation;
  command.Set("opid", std::to_string(operation));
  // Stored before the command is sent, so that even a reply arriving during the call finds it.
  // Without a callback nothing is stored, and a reply is then ignored.
  if (fun) waiting[operation].callback = fun;
  Phone::Instance().Function(command.Write());
}

void ExcuNativeInterface::Excu(std::string str) {
  SCRIPTED_STATIC(ExcuNativeInterface, Excu, str);
  Json parsed = Json::Parse(str);
  if (!parsed.Is(Json::Kind::Object)) return;
  Reply reply;
  // Flattens the members to text, so callbacks can compare them as strings whatever their JSON
  // type was.
  for (auto& [key, value] : parsed.AllMembers()) reply[key] = value.Text();
  if (!reply.count("opid")) return;
  auto operation = ToNumber<int>(reply["opid"]);
  if (!operation) return LogError("a reply of the phone has no number: " + reply["opid"]);
  auto found = waiting.find(*operation);
  // Normal for commands sent without a callback, already answered, or dropped by DonotListern.
  if (found == waiting.end()) return;
  // A copy, because the callback may itself change `waiting`, for example through DonotListern,
  // and would otherwise be destroyed while it runs.
  auto callback = found->second.callback;
  // The reply decides, not the command. {"opid":"2"} uses up entry 2; with "lifetime":"forever"
  // added, the entry stays for further replies.
  bool stays = reply.count("lifetime") && reply["lifetime"] != "once";
  struct Removal {  // removes the callback, even if it fails
    int operation;
    bool stays;
    ~Removal() {
      // Erases by number, since the iterator found above may no longer be valid after the
      // callback, and erasing an absent number does nothing.
      if (!stays) waiting.erase(operation);
    }
  } removal{*operation, stays};
  callback(reply);
}

void ExcuNativeInterface::DonotListern(Object* o) {
  SCRIPTED_STATIC(ExcuNativeInterface, DonotListern, o);
  // Removes lasting callbacks as well as those still waiting for their single reply.
  std::erase_if(waiting, [&](auto& entry) { return entry.second.callback.Targets(o); });
}

// Replies may come after a change of scene, so the node that receives them must survive it.
void MobileMessageAcceptor::Wake() { World::KeepAcrossScenes(node); }

void MobileMessageAcceptor::JavaInterface(std::string param) {
  SCRIPTED(MobileMessageAcceptor, JavaInterface, param);
  // Only the log gets the filtered text; Excu needs the full message.
  LogInfo(WithoutSecrets(param));
  ExcuNativeInterface::Excu(param);
}
void MobileMessageAcceptor::IOSInterface(std::string param) {
  SCRIPTED(MobileMessageAcceptor, IOSInterface, param);
  LogInfo(WithoutSecrets(param));
  ExcuNativeInterface::Excu(param);
}
void MobileMessageAcceptor::log(std::string message) {
  SCRIPTED(MobileMessageAcceptor, log, message);
  LogError(message);
}
void MobileMessageAcceptor::getPhoto(std::string param) {
  SCRIPTED(MobileMessageAcceptor, getPhoto, param);
  LogError(param);
  CallMethodOfOpenWindow("HeadPortraitWindow", "getPhoto", param);
}
void MobileMessageAcceptor::GetPhotoPath(std::string param) {
  SCRIPTED(MobileMessageAcceptor, GetPhotoPath, param);
  CallMethodOfOpenWindow("UploadPhotoWindow", "GetPhotoPath", param);
}

void NativeFunctions::ShowNativeDialog(std::string title, std::string message, std::string ok,
                                       std::string cancel, Callback<void(bool)> callback) {
  SCRIPTED_STATIC(NativeFunctions, ShowNativeDialog, title, message, ok, cancel, callback);
  isShowingDialog = true;
  int id = ++lastDialog;
  // Stored before the command goes out, for the same reason as in ExcuNative.
  dialogs[id] = callback;
  LogInfo("ShowNativeDialog : " + std::to_string(id) + "    " + message);
  // Two numbers are at work: "opid" leads the reply to OnNativeDialogCallback, and `id` leads from
  // there to `callback`.
  ExcuNativeInterface::ExcuNative(OSOperateCmd::ShowDialogCmd(id, title, message, ok, cancel),
                                  OnNativeDialogCallback);
}

void NativeFunctions::ShowNativeDialog(std::string title, std::string message, std::string ok,
                                       Callback<void(bool)> callback) {
  SCRIPTED_STATIC(NativeFunctions, ShowNativeDialog, title, message, ok, callback);
  ShowNativeDialog(title, message, ok, "", callback);
}

void NativeFunctions::OnNativeDialogCallback(ExcuNativeInterface::Reply cmd) {
  SCRIPTED_STATIC(NativeFunctions, OnNativeDialogCallback, cmd);
  isShowingDialog = false;
  auto id = ToNumber<int>(cmd.count("id") ? cmd["id"] : "");
  if (!id) return LogInfo("OnNativeDialogCallback : id is null");
  auto found = dialogs.find(*id);
  if (found == dialogs.end())
    return LogInfo("OnNativeDialogCallback : can't find the " + std::to_string(*id) + " in sCallbackDic");
  // Only "0" confirms. Another value, or none, counts as a refusal.
  bool confirmed = cmd.count("res") && cmd["res"] == "0";
  LogInfo("OnNativeDialogCallback : " + std::to_string(*id) + "    " + (confirmed ? "True" : "False"));
  // Copied and erased before the call, so the callback can open a new dialog, and a second reply
  // with the same number ends in the log line above.
  auto callback = found->second;
  dialogs.erase(found);
  callback(confirmed);
}

// Quits on both sides: the host gets a command without a callback, then the client's own quit flag
// is set.
void NativeFunctions::QuiteGame() {
  SCRIPTED_STATIC(NativeFunctions, QuiteGame);
  LogInfo("QuiteGame!");
  ExcuNativeInterface::ExcuNative(OSOperateCmd::CloseAppCmd());
  Device::quit = true;
}

// Hands over to the phone, unlike LuaManager::Restart, which restarts the scripts alone.
void NativeFunctions::Restart() {
  SCRIPTED_STATIC(NativeFunctions, Restart);
  Phone::Instance().Restart();
}
