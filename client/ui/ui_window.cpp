/*
 * Carries a window from its loaded template to its end. Open shows the root before it calls
 * OnOpen; Close blocks taps first and leaves OnClose and the hiding to TweenFinish, which a timer
 * calls after the clip or Close calls directly. Hooks may open or close the same window while
 * these methods still run, so `opened` and `openings` are checked again after a hook, and
 * `inCloseHook` stops a nested Close.
 */
#include "client/ui/ui_window.hpp"

#include "client/core/guide_trigger.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/core/waits.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(UIWindow, WindowBase);
FIELDS(UIWindow, Root, ConfigData, param, openedAt);

// Windows with only a template and a row.
class EmptyWindow : public UIWindow {};
CLASS(EmptyWindow, UIWindow);
class EmptyWindowForReOpen : public UIWindow {};
CLASS(EmptyWindowForReOpen, UIWindow);
class MaskWindow : public UIWindow {};
CLASS(MaskWindow, UIWindow);

const std::string& UIWindow::Name() const {
  if (!ConfigData) throw std::runtime_error("this window was not made by the window manager");
  return ConfigData->winName;
}

// True if hooks are forwarded to the window's scripts.
bool UIWindow::ForwardsToScripts() const { return ConfigData && ConfigData->useInLua && Script::IsRunning(); }

void UIWindow::OnInit() {
  SCRIPTED(UIWindow, OnInit);
  if (ForwardsToScripts()) HostCallLuaFunctions::LuaWindowOnInit(luaObj);
}

void UIWindow::OnDestroy() {
  SCRIPTED(UIWindow, OnDestroy);
  if (ForwardsToScripts()) HostCallLuaFunctions::LuaWindowOnDestroy(luaObj);
}

void UIWindow::OnOpen(Args pars) {
  SCRIPTED(UIWindow, OnOpen, pars);
  if (ForwardsToScripts()) HostCallLuaFunctions::LuaWindowOnOpen(luaObj, pars);
}

void UIWindow::OnClose() {
  SCRIPTED(UIWindow, OnClose);
  if (ForwardsToScripts()) HostCallLuaFunctions::LuaWindowOnClose(luaObj);
}

// Without a script to ask, the answer is true, which ends the calls begun by StartUpdate.
bool UIWindow::OnUpdate(float seconds) {
  SCRIPTED(UIWindow, OnUpdate, seconds);
  return !ForwardsToScripts() || HostCallLuaFunctions::LuaWindowOnUpdate(luaObj, seconds);
}

void UIWindow::OnRefresh() {
  SCRIPTED(UIWindow, OnRefresh);
  if (ForwardsToScripts()) HostCallLuaFunctions::LuaWindowOnRefresh(luaObj);
}

// Still true while the closing clip plays, because Close leaves the root active until Hide.
bool UIWindow::IsOpen() {
  SCRIPTED(UIWindow, IsOpen);
  return Root && Root->Active();
}

void UIWindow::StartUpdate() {
  SCRIPTED(UIWindow, StartUpdate);
  Qm::UIManager::AddUpdateWindow(this);
}

Found<Node> UIWindow::GetChild(std::string path) {
  SCRIPTED(UIWindow, GetChild, path);
  Node* child = FindChild(path);
  if (!child) Miss("child", path, Name());
  return child;
}

Maybe<Node> UIWindow::FindChild(std::string path) {
  SCRIPTED(UIWindow, FindChild, path);
  return Root ? Root->Find(path) : nullptr;
}

Maybe<Component> UIWindow::GetChildComponentLua(std::string className, std::string path) {
  SCRIPTED(UIWindow, GetChildComponentLua, className, path);
  Node* child = GetChild(path);
  Component* component = child ? child->GetComponent(className) : nullptr;
  if (child && !component) Miss(className, path, Name());
  return component;
}

// Destroys `root` with `window`, even if scripts changed `Root` or how it closes.
static void DestroyWithWindow(const UIWindow* window, Node* root) {
  // A reload can run Init again with another root, so one window id may own several nodes.
  static std::unordered_multimap<int, Ref<Node>> roots;  // by window id
  // The comma expression installs the handler once, on the first call. An id without roots ends
  // the loop at once. Each entry leaves the map before DestroyNow, which may re-enter this handler
  // for the node itself.
  static const bool registered = (WhenDestroyed([](Object* object) {
                                    while (auto own = roots.extract(object->Id()))
                                      DestroyNow(own.mapped().get());
                                  }),
                                  true);
  static_cast<void>(registered);
  roots.emplace(window->Id(), root);
}

void UIWindow::Init() {
  SCRIPTED(UIWindow, Init);
  DestroyWithWindow(this, Root.get());
  StopListening();  // Init runs again after a reload
  OnInit();
}

// Scripts pass 64-bit integers; window hooks expect 32 bits.
static void Narrow(const Args& pars) {
  // Values up to UINT32_MAX pass too and keep their low 32 bits: 4294967295 becomes -1. Those
  // outside the range stay 64-bit. The elements are replaced in place, so OnOpen and `param` get
  // the narrowed values.
  for (std::size_t i = 0; i < pars.size(); ++i)
    if (pars[i].type == &reflect::TypeOf<std::int64_t>::type && pars[i].integer >= INT32_MIN &&
        pars[i].integer <= UINT32_MAX)
      pars[i] = static_cast<std::int32_t>(pars[i].integer);
}

bool UIWindow::Open(Args pars) {
  SCRIPTED(UIWindow, Open, pars);
  Narrow(pars);
  if (!Root) {
    LogError("Open window " + Name() + " fail!!");
    return false;
  }
  TimerManager::Instance().DelTimer({this, &UIWindow::TweenFinish});  // cancel a closing
  closing = false;
  EnableTaps(true);
  Root->SetActive(true);
  // Close clears `opened` at once, so reopening during the closing clip counts as a new opening
  // and runs OnOpen, though the cancelled close never reached OnClose. A window that is already
  // open skips OnOpen and keeps its old `param`.
  const bool first = !opened;
  if (first) {
    RecentChanges::MarkNew(Root.get());
    // The number tells this opening from a nested one: if OnOpen closes and reopens the window,
    // the inner call has raised `openings` and dealt with the clip and the guide, so this call
    // must stop.
    const int opening = ++openings;
    opened = true;
    param = pars;
    openedAt = Time::Real();
    try {
      OnOpen(pars);
    } catch (...) {
      opened = false;
      throw;
    }
    if (!opened || opening != openings) return true;  // OnOpen closed or reopened the window
  }
  const float clip = ConfigData->openEffect ? Play("winopen1") : 0;
  // The guide hears of a new opening when the clip ends or, without an effect, after a frame timer
  // of 2. Close deletes a report that still waits.
  if (first && GuideTrigger::IsGuiding()) {
    TimerFinish tell{this, &UIWindow::WaiteOpen};
    if (ConfigData->openEffect)
      TimerManager::Instance().AddTimer(clip, tell);
    else
      TimerManager::Instance().AddFarmeTimer(2, tell);
  }
  return true;
}

void UIWindow::EnableTaps(bool on) {
  // Decided while the closing call may still run inside an interface event. Hide turns taps off
  // again later, perhaps from a timer, so a true value is kept until taps are turned on.
  closedByPlayer = !on && (closedByPlayer || InterfaceCamera::Current());
  if (const auto panel = Root ? Root->Get<Panel>() : nullptr) panel->takesTaps = on;
}

void UIWindow::WaiteOpen(Args pars) {
  SCRIPTED(UIWindow, WaiteOpen, pars);
  GuideTrigger::ReportTrigger(GuideTriggerType::GTT_OpenWindow, Name());
}

bool UIWindow::Close() {
  SCRIPTED(UIWindow, Close);
  if (!Root) {
    LogError("Close window " + Name() + " fail!!");
    return false;
  }
  // OnClose may close its own window; returning here prevents a second run of the hook.
  if (inCloseHook) return true;
  ++closings;
  opened = false;
  TimerManager::Instance().DelTimer({this, &UIWindow::WaiteOpen});
  // A second Close during the clip starts the clip and its timer anew, so the earlier timer must
  // go or OnClose would run twice.
  TimerManager::Instance().DelTimer({this, &UIWindow::TweenFinish});
  closing = ConfigData->openEffect;
  EnableTaps(false);
  if (closing)
    TimerManager::Instance().AddTimer(Play("winclose"), {this, &UIWindow::TweenFinish});
  else
    TweenFinish(nullptr);
  return true;
}

// Ends a close, after the clip if there is one. Hides the window even if its hook fails.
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
  if (!opened) {  // else OnClose reopened it
    GuideTrigger::ReportTrigger(GuideTriggerType::GTT_CloseWindow, Name());
    Hide();
    if (ConfigData->closeDelete) DestroyNow(Root.get());
  }
  if (dropped) ::Destroy(this);
  if (error) std::rethrow_exception(error);
}

void UIWindow::Hide() {
  if (!Root) return;
  EnableTaps(false);
  if (!closedByPlayer) RecentChanges::NoteWindowClosed(Root.get());
  SecondTaps::NoteWindowClosing(Root.get());
  Root->SetActive(false);
}

void UIWindow::Destroy() {
  SCRIPTED(UIWindow, Destroy);
  if (Qm::UIManager::GetWindow(Name()) == this)
    throw std::logic_error("the window manager ends " + Name() + " when it closes it");
  dropped = true;
  // While the clip plays, the object has to live until TweenFinish, which sees `dropped` and
  // destroys it. OnDestroy still runs now, so in that case it comes before OnClose.
  if (!closing) ::Destroy(this);
  StopListening();
  OnDestroy();
}

// Clips lie beside the templates: "winopen1", "winclose".
float UIWindow::Play(const char* name) {
  auto clip = Assets::Load<AnimationClip>(Format("UI/{0}.anim", name));
  // With 0 for a missing clip, callers can use the result as a timer delay unchanged.
  if (!clip) return 0;
  auto* player = Root->GetOrAdd<ClipPlayer>();
  if (!player->HasClip(name)) player->AddClip(clip, name);
  player->Play(name);
  return clip->length;
}

void UIWindow::RepeatAction(float seconds, Callback<void(int)> callback) {
  SCRIPTED(UIWindow, RepeatAction, seconds, callback);
  if (Root)
    RepeatActionDone::Add(
        Root.get(), RepeatActionDone::Action([callback](int i, RepeatActionDone*) { callback(i); }), seconds);
}

bool UIWindow::Update(float seconds) {
  SCRIPTED(UIWindow, Update, seconds);
  return OnUpdate(seconds);
}
