/*
 * Opens, updates and closes windows by name, with one current window and a list of hover windows
 * beside it. OpenWindow takes a window from the cache or from Create, closes the current one to
 * make room, loads the template and runs Init if there is no root yet, and then calls Open.
 * CloseWindow records a replaced window in `openWindowStack`, from which ReturnOpenWindow goes
 * back. While a window is being replaced, `replacing` turns away other full windows that its hooks
 * try to open. All of this state lives in the one Instance.
 */
#include "client/ui/ui_manager.hpp"

#include "client/ui/left_windows.hpp"
#include "client/ui/window_rows.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/panel.hpp"

namespace Qm {

CLASS(UIManager, LuaObjectBase);
METHODS(UIManager, OpeningHoverWindow, CurOpenWindow);

namespace {
const std::string kEffects = "EffectWindow", kEmpty = "EmptyWindow";

bool Contains(const std::vector<std::string>& names, const std::string& name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

std::string TemplatePath(const std::string& templateName) { return "UI/" + templateName + ".tmpl"; }

// Returns the saved state, none if the window opens with other parameters.
LeftWindows::Left TakeSavedState(const std::string& winName, const Args& pars) {
  const auto& before = UIManager::Instance().GetOpenWindowStack();
  const auto entry = std::ranges::find(before, winName, &UIManager::WinNameParam::winname);
  const bool isReturn =
      entry != before.end() && (entry->param == pars || (!entry->param.size() && !pars.size()));
  return LeftWindows::Instance().Take(winName, isReturn);
}

// Returns to the previous window after one failed to open. Does not repeat if that fails, too: it might
// reopen the window that failed first.
void ReturnToPreviousWindow() {
  static bool isFalling = false;
  // Going back runs OpenWindow, which calls this again if that window fails as well. The flag ends
  // the chain there.
  if (std::exchange(isFalling, true)) return;
  RunGuarded("go back", [] { UIManager::ReturnOpenWindow(); });
  isFalling = false;
}
}  // namespace

bool UIManager::OpenWindow(std::string winName, Args pars) {
  SCRIPTED_STATIC(UIManager, OpenWindow, winName, pars);
  UIManager& all = Instance();
  // A window that is already open keeps its parameters. Names are registered before Init and Open
  // run, so a hook that opens its own window again ends here too.
  if (winName == all.curOpenWindow || Contains(all.openingHoverWindow, winName)) return false;
  auto cached = all.windowCache.find(winName);
  UIWindow* window = cached != all.windowCache.end() ? cached->second : all.Create(winName);
  if (!window) return false;
  const auto row = window->ConfigData;
  LeftWindows::Left left;  // state to restore
  const auto original = window->Root ? nullptr : Assets::Find<Template>(TemplatePath(row->templateName));
  const auto fail = [&] {
    LogError("Open : " + winName + " window fail, load template " + row->templateName + " fail!");
    return false;
  };

  if (row->isHover) {
    all.openingHoverWindow.push_back(winName);
  } else {
    if (all.replacing) {  // called by the close hook of the window that is being replaced: ignored
      LogWarning("Open : " + winName + " gives way to the window that is opening");
      return false;
    }
    if (!window->Root && !original) return fail();  // missing in this release: keep the current window
    // Must come before UpdateOpenList, which removes the very entry whose parameters are compared.
    left = TakeSavedState(winName, pars);
    const bool back = all.UpdateOpenList(winName);
    // A return does not record the window that it leaves. With A, B, C on the stack and D current,
    // opening B leaves just A there; opening E instead adds D, if its row has isRecord.
    all.CloseCurOpenWindow(back);
    all.curOpenWindow = winName;
  }

  if (!window->Root) {
    Node* root = all.LoadUIWindow(row->templateName, row->rootName);
    if (!root) return fail();
    window->Root = root;
    // A changed count reveals a close during Init even if the window was opened again since, which
    // IsOpen alone could not tell.
    const int closings = window->closings;
    try {
      window->Init();
    } catch (...) {  // drop a half-built window; reopening retries
      DestroyNow(root);
      // If the name stayed registered, the check at the top would refuse each later attempt.
      // `curOpenWindow` is cleared before going back for the same reason, and so that the failed
      // window is not closed once more.
      std::erase(all.openingHoverWindow, winName);
      if (all.curOpenWindow == winName) {
        all.curOpenWindow.clear();
        ReturnToPreviousWindow();
      }
      throw;
    }
    if (window->closings != closings) return window->IsOpen();  // Init closed or replaced the window
  }
  try {
    const bool isOpen = window->Open(pars);
    // Looks the window up again, because a hook in Open may have closed it, and CloseWindow
    // destroys windows with closeDelete.
    const auto shown = left && all.curOpenWindow == winName ? GetWindow(winName) : nullptr;
    if (shown && shown->param == pars) LeftWindows::Restore(*shown->Root, left);  // else a hook reopened it
    return isOpen;
  } catch (...) {  // a half-initialised window would cover the others
    // If the window is neither listed nor current any more, a hook has already closed or replaced
    // it, and only the error is passed on.
    if (Contains(all.openingHoverWindow, winName))
      RunGuarded("close " + winName, [&] { CloseWindow(winName, true); });
    else if (all.curOpenWindow == winName)
      ReturnToPreviousWindow();
    throw;
  }
}

UIWindow* UIManager::Create(const std::string& winName) {
  auto* known = reflect::ClassInfo::Find(winName);
  const bool isWindow = known && known->create && known->Is(reflect::ClassInfo::Find(typeid(UIWindow)));
  // A window written in Lua only has a row but no class.
  std::shared_ptr<WindowConfig> row = isWindow ? WindowRow(winName) : FindWindowRow(winName);
  // Without a window class, the name needs a row with useInLua and must not belong to some other
  // class.
  if (!isWindow && !(row && row->useInLua && !known)) {
    LogError("Open : " + winName + " window fail, the class " + winName + " don't exist!");
    return nullptr;
  }
  Held<ScriptFunction> create;
  // If no scripts are running, a window without a class is still created, as a plain UIWindow
  // without a script object.
  if (!isWindow && Script::IsRunning()) {
    create = Script::Global("NewScriptObject").To<std::shared_ptr<ScriptFunction>>();
    if (!create) throw std::runtime_error("the scripts have lost NewScriptObject: " + winName);
  }
  auto* window = isWindow ? reflect::CreateObject<UIWindow>(winName) : new UIWindow;
  window->ConfigData = row;
  if (create) {
    window->luaObj = (*create)(winName, window).To<std::shared_ptr<ScriptTable>>();
    window->luaObj->Set("window", window);
  }
  // Cached last, so a script error above leaves no entry and the next attempt starts afresh.
  return windowCache[winName] = window;
}

Node* UIManager::LoadUIWindow(const std::string& templateName, const std::string& rootName) {
  const std::string key = rootName.empty() ? "NormalUI" : rootName;
  Ref<Node>& root = windowRoots[key];
  // A failed search leaves the entry empty, so the next call searches again.
  if (!root) root = World::Find(key);
  if (!root) {
    LogError("can't find the window root : " + key);
    return nullptr;
  }
  auto original = Assets::Find<Template>(TemplatePath(templateName));
  if (!original) return nullptr;
  const auto camera = root->Find("Camera");
  Node* window = original->Instantiate(camera ? camera.get() : root.get());
  // "Shop/BuyWindow" gives "BuyWindow". Without a slash, rfind returns npos, and npos + 1 wraps to
  // 0, which keeps the whole name.
  window->name = templateName.substr(templateName.rfind('/') + 1);
  window->SetLocalPosition(Vector3(0));
  window->SetLocalScale(Vector3(1));
  window->GetOrAdd<Panel>();  // so that windows never interleave
  return window;
}

bool UIManager::CloseWindow(std::string winName, bool user) {
  SCRIPTED_STATIC(UIManager, CloseWindow, winName, user);
  UIManager& all = Instance();
  auto cached = all.windowCache.find(winName);
  if (cached == all.windowCache.end()) return false;
  UIWindow* window = cached->second;
  if (window->inCloseHook) return true;  // already closing
  const auto row = window->ConfigData;
  const bool neverShown = !window->Root && !window->opened;  // the template is missing: nothing to return to
  // Recorded before Close, while the root still shows the state that LeftWindows is to keep. With
  // `user` set, the window leaves no entry.
  if (!user && row->isRecord && !neverShown) all.AppendOpenWindow(winName, window->param);
  if (row->isHover) std::erase(all.openingHoverWindow, winName);
  // Only marks the window, because this may be called from within Update, whose loop walks over
  // the keys. Update removes the marked ones at its end.
  if (all.updateWindow.contains(winName) && !Contains(all.removeList, winName))
    all.removeList.push_back(winName);

  const bool lostRoot = !window->Root;  // cannot close, but is dropped anyway
  std::exception_ptr error;
  bool closed = false;
  try {
    closed = window->Close();
  } catch (...) {
    error = std::current_exception();  // rethrown below
  }
  // A window that is still open after Close, for example because a hook reopened it, is kept. The
  // cache entry goes before Destroy, so that no lookup finds a destroyed window.
  if (row->closeDelete && (!window->opened || lostRoot)) {
    all.windowCache.erase(winName);
    window->Destroy();
  }
  if (error) std::rethrow_exception(error);
  return closed;
}

bool UIManager::UpdateOpenList(const std::string& winName) {
  auto found = std::find_if(openWindowStack.begin(), openWindowStack.end(),
                            [&](const WinNameParam& entry) { return entry.winname == winName; });
  const bool there = found != openWindowStack.end();
  // Removes the entry and all above it. If the name is not found, the range is empty and nothing
  // changes.
  openWindowStack.erase(found, openWindowStack.end());
  return there;
}

void UIManager::AppendOpenWindow(const std::string& winName, Args param) {
  // Keeps each name on the stack once, at its latest place.
  std::erase_if(openWindowStack, [&](const WinNameParam& entry) { return entry.winname == winName; });
  openWindowStack.push_back({winName, std::move(param)});
  const auto window = GetWindow(winName);
  if (window && window->Root)
    RunGuarded("look at " + winName, [&] { LeftWindows::Instance().Leave(winName, *window->Root); });
}

void UIManager::CloseCurOpenWindow(bool user) {
  if (curOpenWindow.empty()) return;
  const bool before = std::exchange(replacing, true);
  // A window that fails to close must not keep the next one from opening.
  RunGuarded("close " + curOpenWindow, [&] { CloseWindow(std::string(curOpenWindow), user); });
  // Restores the former value instead of false, so that a nested call does not lift the outer
  // one's block.
  replacing = before;
}

void UIManager::ReturnOpenWindow() {
  SCRIPTED_STATIC(UIManager, ReturnOpenWindow);
  UIManager& all = Instance();
  if (all.openWindowStack.empty() || all.replacing) return;
  // A copy, because OpenWindow removes this entry from the stack. The window that is left is
  // closed as `user`, so going back does not lengthen the history.
  const WinNameParam top = all.openWindowStack.back();
  all.CloseCurOpenWindow(true);
  all.curOpenWindow.clear();
  OpenWindow(top.winname, top.param);
}

void UIManager::CloseAllWindow() {
  SCRIPTED_STATIC(UIManager, CloseAllWindow);
  Instance().CloseCurOpenWindow(true);
  CloseAllHoverWindow();
}

void UIManager::CloseAllHoverWindow() {
  SCRIPTED_STATIC(UIManager, CloseAllHoverWindow);
  // Walks over a copy, since CloseWindow erases names from the list. Each close is guarded, so one
  // failure does not keep the others open.
  for (const std::string& name : std::vector(Instance().openingHoverWindow))
    if (name != kEffects) RunGuarded("close " + name, [&] { CloseWindow(name, true); });
}

void UIManager::PopToOpenWindowStack(std::string winName) {
  SCRIPTED_STATIC(UIManager, PopToOpenWindowStack, winName);
  UIManager& all = Instance();
  auto found = std::find_if(all.openWindowStack.begin(), all.openWindowStack.end(),
                            [&](const WinNameParam& entry) { return entry.winname == winName; });
  if (winName == all.curOpenWindow || found == all.openWindowStack.end()) return;
  const WinNameParam entry = *found;
  const auto window = GetWindow(winName);
  if ((window ? window->ConfigData : WindowRow(winName))->isHover) return;
  // Replaces the current window, which may add it to the stack, so the cut comes afterwards. With
  // A, B, C stacked and D current, going to B ends with A, B on the stack, and the next
  // ReturnOpenWindow opens B. `entry` is a copy because these steps change the vector.
  OpenWindow(kEmpty);
  all.UpdateOpenList(winName);
  all.openWindowStack.push_back(entry);
}

void UIManager::PopOpenWindowStack() {
  SCRIPTED_STATIC(UIManager, PopOpenWindowStack);
  UIManager& all = Instance();
  const auto window = GetWindow(all.curOpenWindow);
  if (!window || window->ConfigData->isHover) return;
  // Holds the row, because opening the empty window may destroy this one. That step may also
  // record the window, and the entry is then taken off again.
  const auto row = window->ConfigData;
  OpenWindow(kEmpty);
  if (row->isRecord && !all.openWindowStack.empty() && all.openWindowStack.back().winname == row->winName)
    all.openWindowStack.pop_back();
}

void UIManager::RemoveOpenHistroy(std::string winName) {
  SCRIPTED_STATIC(UIManager, RemoveOpenHistroy, winName);
  // Also drops the entries that were added after this one.
  Instance().UpdateOpenList(winName);
}

Maybe<UIWindow> UIManager::GetWindow(std::string winName) {
  SCRIPTED_STATIC(UIManager, GetWindow, winName);
  auto& cache = Instance().windowCache;
  auto cached = cache.find(winName);
  // Finds closed windows too, as long as they are cached, and never creates one.
  return cached != cache.end() ? cached->second : nullptr;
}

void UIManager::AddUpdateWindow(UIWindow* window) {
  SCRIPTED_STATIC(UIManager, AddUpdateWindow, window);
  UIManager& all = Instance();
  const std::string& name = window->Name();
  // The key is added only for a new name, so a window is updated once per frame, in the order of
  // first adding.
  if (all.updateWindow.insert_or_assign(name, window).second) all.updateWindowKeys.push_back(name);
  // Cancels a pending removal, so a window that closes and is added again before the list is
  // worked off keeps its updates.
  std::erase(all.removeList, name);
}

void UIManager::Update(float seconds) {
  SCRIPTED_STATIC(UIManager, Update, seconds);
  UIManager& all = Instance();
  for (std::size_t i = 0; i < all.updateWindowKeys.size(); ++i) {  // updates may add windows
    // A copy, because an update that adds windows can make the vector move its strings.
    const std::string name = all.updateWindowKeys[i];
    if (Contains(all.removeList, name)) continue;
    UIWindow* window = all.updateWindow[name].get();
    bool finished = !window;
    // If the update throws, `finished` stays false and the window is tried again in the next
    // frame.
    if (window) RunGuarded("update " + name, [&] { finished = window->Update(seconds); });
    if (finished && !Contains(all.removeList, name)) all.removeList.push_back(name);
  }
  for (const std::string& name : all.removeList) {
    all.updateWindow.erase(name);
    std::erase(all.updateWindowKeys, name);
  }
  all.removeList.clear();
}

void UIManager::LogOpenWindowStack() {
  SCRIPTED_STATIC(UIManager, LogOpenWindowStack);
  std::string text;
  for (const WinNameParam& entry : Instance().openWindowStack) text += entry.winname + "->";
  // With A and B on the stack and C current, this logs "A->B->C".
  LogError(text + Instance().curOpenWindow);
}

}  // namespace Qm
