#pragma once
#include <functional>

#include "client/ui/found.hpp"
#include "client/ui/window_base.hpp"
#include "engine/objects/node.hpp"

namespace Qm {
class UIManager;
struct WindowConfig;
}  // namespace Qm

// The base of every window. Qm::UIManager creates one by class name, sets its row and template, and calls
// these hooks. By default they forward to the window's script object if its row sets `useInLua`; an override
// that should still forward calls the base hook.
//
//   CLASS(MailWindow, UIWindow);
//   void MailWindow::OnOpen(Args pars) {
//     SCRIPTED(MailWindow, OnOpen, pars);
//     GetChildComponent<UILabel>("Page/Title")->SetText(pars.Get<std::string>(0));
//   }
class UIWindow : public WindowBase {
 public:
  virtual void OnInit();           // the template has just been loaded: find children, listen to messages
  virtual void OnOpen(Args pars);  // `pars` come from OpenWindow
  virtual void OnClose();
  void OnDestroy() override;             // called if the window is not cached: stop listening
  virtual bool OnUpdate(float seconds);  // once a frame after StartUpdate, until it returns true
  virtual void OnRefresh();
  virtual bool IsOpen();

  void StartUpdate();
  // The exact path: "Page/Title". A missing child is logged, and using it throws.
  Found<Node> GetChild(std::string path);
  Maybe<Node> FindChild(std::string path);  // none if missing
  template <class T>
  Found<T> GetChildComponent(std::string path) {
    Node* child = GetChild(path);
    T* component = child ? child->Get<T>() : nullptr;
    if (child && !component) Miss(reflect::ScriptName(typeid(T)), path, Name());
    return component;
  }
  template <class T>
  Maybe<T> GetParentComponent() {  // on the root or the nearest node above it
    return Root ? Root->GetInParents<T>() : nullptr;
  }
  Maybe<Component> GetChildComponentLua(std::string className, std::string path);
  // Calls back at once with 0, then every `seconds` with the next number.
  void RepeatAction(float seconds, Callback<void(int)> callback);

  Ref<Node> Root;  // the copy of the template
  Held<Qm::WindowConfig> ConfigData;
  Args param = nullptr;             // arguments of the latest opening that reached OnOpen
  double openedAt = 0;              // time of that opening, by Time::Real
  const std::string& Name() const;  // same as the class name

  // Called by the window manager.
  void Init();
  bool Open(Args pars);
  bool Close();
  void Destroy();
  bool Update(float seconds);

  void WaiteOpen(Args);
  void TweenFinish(Args);
  void End() override {}  // OnDestroy belongs to the window's life, not to the object's

 protected:
  void EnableTaps(bool on);  // off as soon as the window starts to close
  void Hide();               // after the closing clip

 private:
  Node& Child(const std::string& path) override { return *GetChild(path); }
  bool ForwardsToScripts() const;
  float Play(const char* clip);  // returns the clip's length in seconds

  friend class Qm::UIManager;
  int openings = 0, closings = 0;
  bool opened = false;          // OnOpen has run since the last close
  bool closing = false;         // the closing clip runs
  bool inCloseHook = false;     // OnClose runs
  bool dropped = false;         // removed from the manager
  bool closedByPlayer = false;  // closed by a tap or a key, not by a message or timer
};
