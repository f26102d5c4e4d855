#pragma once
#include <functional>

#include "client/ui/found.hpp"
#include "client/ui/window_base.hpp"
#include "engine/objects/node.hpp"

namespace Qm {
class UIManager;
struct WindowConfig;
}  // namespace Qm

// The base of every window. Qm::UIManager makes one by the name of its class, gives it its row and its
// template, and runs its life through these hooks. As they stand here they hand the step over to the window's
// script object when the row says `useInLua`; a class that overrides one and wants the scripts to have their
// share calls it here.
//
//   CLASS(MailWindow, UIWindow);
//   void MailWindow::OnOpen(Args pars) {
//     SCRIPTED(MailWindow, OnOpen, pars);
//     GetChildComponent<UILabel>("Page/Title")->SetText(pars.Get<std::string>(0));
//   }
class UIWindow : public WindowBase {
 public:
  virtual void OnInit();           // the template has just been loaded: find children, listen to messages
  virtual void OnOpen(Args pars);  // what the opener gives
  virtual void OnClose();
  void OnDestroy() override;             // of windows that are not kept: stop listening
  virtual bool OnUpdate(float seconds);  // once a frame after StartUpdate, until it returns true
  virtual void OnRefresh();
  virtual bool IsOpen();

  void StartUpdate();
  // "Page/Title": exact. One that is missing is an error in the log, and using it throws.
  Found<Node> GetChild(std::string path);
  Maybe<Node> FindChild(std::string path);  // one that may be missing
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
  // Calls at once with 0, and then again with the next number after every `seconds`.
  void RepeatAction(float seconds, Callback<void(int)> callback);

  Ref<Node> Root;  // the copy of the template
  Held<Qm::WindowConfig> ConfigData;
  Args param = nullptr;             // of the latest opening that reached OnOpen
  double openedAt = 0;              // by Time::Real, likewise
  const std::string& Name() const;  // of the window and its class

  // What the window manager calls.
  void Init();
  bool Open(Args pars);
  bool Close();
  void Destroy();
  bool Update(float seconds);

  void WaiteOpen(Args);
  void TweenFinish(Args);
  void End() override {}  // OnDestroy belongs to the window's life, not to the object's

 protected:
  void TakeTaps(bool on);  // a window that leaves takes none, however long its way out is
  void Hide();             // at the end of that way

 private:
  Node& Child(const std::string& path) override { return *GetChild(path); }
  bool HandsOver() const;
  float Play(const char* clip);  // its length in seconds

  friend class Qm::UIManager;
  int openings = 0, closings = 0;
  bool opened = false;       // OnOpen has run since the last close
  bool closing = false;      // the closing clip runs
  bool inCloseHook = false;  // OnClose runs
  bool dropped = false;      // the manager has let go of it
  bool isSentAway = false;   // it began to leave by a tap or a key, not by news or a clock
};
