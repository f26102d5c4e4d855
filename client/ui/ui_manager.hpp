#pragma once
#include <unordered_map>

#include "client/core/singleton.hpp"
#include "client/ui/ui_window.hpp"

namespace Qm {

// Opens and closes windows by name. One is current, hover windows float above it, and replaced ones with
// `isRecord` wait on the return stack with their parameters. Hooks may open and close windows at any time.
class UIManager : public Singleton<UIManager> {
 public:
  static bool OpenWindow(std::string winName, Args pars = {});
  static bool CloseWindow(std::string winName, bool user = true);
  static void ReturnOpenWindow();  // returns to the previous window
  static void CloseAllWindow();
  static void CloseAllHoverWindow();                      // except "EffectWindow"
  static void PopToOpenWindowStack(std::string winName);  // the next return leads to `winName`
  static void PopOpenWindowStack();                       // closes the current window and forgets it
  static void RemoveOpenHistroy(std::string winName);     // also removes everything recorded after it
  static Maybe<UIWindow> GetWindow(std::string winName);  // open or closed; none if not created yet
  template <class T>
  static Maybe<T> GetWindow() {
    return static_cast<T*>(GetWindow(reflect::ScriptName(typeid(T))).get());
  }
  static void AddUpdateWindow(UIWindow* window);
  static void Update(float seconds);  // call once a frame
  static void LogOpenWindowStack();

  struct WinNameParam {
    std::string winname;
    Args param = nullptr;
  };
  const std::vector<WinNameParam>& GetOpenWindowStack() const { return openWindowStack; }
  const std::string& CurOpenWindow() const { return curOpenWindow; }
  const std::vector<std::string>& OpeningHoverWindow() const { return openingHoverWindow; }

 private:
  bool UpdateOpenList(const std::string& winName);  // cuts the stack at `winName`; true if found
  void CloseCurOpenWindow(bool user);
  void AppendOpenWindow(const std::string& winName, Args param);
  Node* LoadUIWindow(const std::string& templateName, const std::string& rootName);
  UIWindow* Create(const std::string& winName);

  std::vector<WinNameParam> openWindowStack;  // the oldest first
  std::vector<std::string> openingHoverWindow;
  std::string curOpenWindow;
  bool replacing = false;  // the current window closes for another
  std::unordered_map<std::string, UIWindow*> windowCache;
  std::unordered_map<std::string, Ref<UIWindow>> updateWindow;
  std::vector<std::string> updateWindowKeys, removeList;
  std::unordered_map<std::string, Ref<Node>> windowRoots;
};

}  // namespace Qm
