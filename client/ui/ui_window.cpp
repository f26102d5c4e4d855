#include "client/ui/ui_window.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/timer_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/upstairs.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/script/script.hpp"

CLASS(UIWindow, LuaObjectBase);
FIELDS(UIWindow, Root, ConfigData, param);

// Windows that are nothing but their template and their row.
class EmptyWindow : public UIWindow {};
CLASS(EmptyWindow, UIWindow);
class EmptyWindowForReOpen : public UIWindow {};
CLASS(EmptyWindowForReOpen, UIWindow);
class MaskWindow : public UIWindow {};
CLASS(MaskWindow, UIWindow);

namespace {
enum GuideTrigger { kOpenWindow = 1, kCloseWindow = 2 };

void TellGuide(GuideTrigger what, const std::string& window) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Guide, MA_GuideTrigger, {static_cast<int>(what), window});
}
}  // namespace

const std::string& UIWindow::Name() const { return ConfigData->winName; }

// The window functions of the scripts take its script object, then what the hook was given.
template <class... A>
Value UIWindow::HandOver(const char* function, A... arguments) {
  if (!ConfigData || !ConfigData->useInLua || !Script::IsRunning()) return {};
  auto body = Script::Global(function).To<std::shared_ptr<ScriptFunction>>();
  return body ? (*body)(luaObj, arguments...) : Value();
}

void UIWindow::OnInit() {
  SCRIPTED(UIWindow, OnInit);
  HandOver("LuaWindowOnInit");
}

void UIWindow::OnDestroy() {
  SCRIPTED(UIWindow, OnDestroy);
  HandOver("LuaWindowOnDestroy");
}

void UIWindow::OnOpen(Args pars) {
  SCRIPTED(UIWindow, OnOpen, pars);
  HandOver("LuaWindowOnOpen", pars);
}

void UIWindow::OnClose() {
  SCRIPTED(UIWindow, OnClose);
  HandOver("LuaWindowOnClose");
}

bool UIWindow::OnUpdate(float seconds) {
  SCRIPTED(UIWindow, OnUpdate, seconds);
  Value finished = HandOver("LuaWindowOnUpdate", seconds);
  return finished.IsNone() || finished.To<bool>();
}

void UIWindow::OnRefresh() {
  SCRIPTED(UIWindow, OnRefresh);
  HandOver("LuaWindowOnRefresh");
}

bool UIWindow::IsOpen() {
  SCRIPTED(UIWindow, IsOpen);
  return Root && Root->Active();
}

void UIWindow::StartUpdate() {
  SCRIPTED(UIWindow, StartUpdate);
  Qm::UIManager::AddUpdateWindow(this);
}

Node* UIWindow::GetChild(std::string path) {
  SCRIPTED(UIWindow, GetChild, path);
  return Root ? Root->Find(path) : nullptr;
}

Component* UIWindow::GetChildComponentLua(std::string className, std::string path) {
  SCRIPTED(UIWindow, GetChildComponentLua, className, path);
  Node* child = GetChild(path);
  return child ? child->GetComponent(className) : nullptr;
}

void UIWindow::Init() {
  SCRIPTED(UIWindow, Init);
  OnInit();
}

// Scripts' numbers have 64 bits; the windows' hooks look for 32.
static void Narrow(const Args& pars) {
  for (std::size_t i = 0; i < pars.size(); ++i)
    if (pars[i].Is<std::int64_t>() && pars[i].integer >= INT32_MIN && pars[i].integer <= UINT32_MAX)
      pars[i] = static_cast<std::int32_t>(pars[i].integer);
}

bool UIWindow::Open(Args pars) {
  SCRIPTED(UIWindow, Open, pars);
  Narrow(pars);
  if (!Root) {
    LogError("Open window " + Name() + " fail!!");
    return false;
  }
  TimerManager::Instance().DelTimer({this, &UIWindow::TweenFinish});  // it closes no longer
  closing = false;
  Root->SetActive(true);
  const bool first = !opened;
  if (first) {
    const int opening = ++openings;
    opened = true;
    param = pars;
    try {
      OnOpen(pars);
    } catch (...) {
      opened = false;
      throw;
    }
    if (!opened || opening != openings)
      return true;  // it has closed itself, or opened again, in its own hook
  }
  const float clip = ConfigData->openEffect ? Play("winopen1") : 0;
  if (first && Upstairs::isGuiding()) {
    TimerFinish tell{this, &UIWindow::WaiteOpen};
    if (ConfigData->openEffect)
      TimerManager::Instance().AddTimer(clip, tell);
    else
      TimerManager::Instance().AddFarmeTimer(2, tell);
  }
  return true;
}

void UIWindow::WaiteOpen(Args pars) {
  SCRIPTED(UIWindow, WaiteOpen, pars);
  TellGuide(kOpenWindow, Name());
}

bool UIWindow::Close() {
  SCRIPTED(UIWindow, Close);
  if (!Root) {
    LogError("Close window " + Name() + " fail!!");
    return false;
  }
  if (inCloseHook) return true;
  ++closings;
  opened = false;
  TimerManager::Instance().DelTimer({this, &UIWindow::WaiteOpen});
  TimerManager::Instance().DelTimer({this, &UIWindow::TweenFinish});
  closing = ConfigData->openEffect;
  if (closing)
    TimerManager::Instance().AddTimer(Play("winclose"), {this, &UIWindow::TweenFinish});
  else
    TweenFinish(nullptr);
  return true;
}

// The end of a close, after the clip when there is one. A failing hook does not leave the window on the
// screen.
void UIWindow::TweenFinish(Args pars) {
  SCRIPTED(UIWindow, TweenFinish, pars);
  closing = false;
  std::exception_ptr error;
  inCloseHook = true;
  try {
    OnClose();
  } catch (...) {
    error = std::current_exception();
  }
  inCloseHook = false;
  if (!opened) {  // else its own hook has opened it again
    if (Upstairs::isGuiding()) TellGuide(kCloseWindow, Name());
    if (ConfigData->closeDelete)
      DestroyNow(Root.get());
    else if (Root)
      Root->SetActive(false);
  }
  if (dropped) ::Destroy(this);
  if (error) std::rethrow_exception(error);
}

void UIWindow::Destroy() {
  SCRIPTED(UIWindow, Destroy);
  dropped = true;
  if (!closing) ::Destroy(this);
  OnDestroy();
}

float UIWindow::Play(const char* /*clip*/) { return 0; }

bool UIWindow::Update(float seconds) {
  SCRIPTED(UIWindow, Update, seconds);
  return OnUpdate(seconds);
}
