#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

namespace Common {
class SceneAsyncLoader;
}
class SceneController;

// Changes from one 3D scene to another, behind the loading screen. First loads the small scene "LoadTemp",
// whose component loads the wanted one and reports the end.
class SceneManager : public Singleton<SceneManager> {
 public:
  bool startLoad = false;  // true from ChangeScene to ChangeSceneFinish
  Held<Common::SceneAsyncLoader> Loader;

  // `loadingbg` selects the picture of the loading screen. A change requested during another one replaces it;
  // the callback of the replaced one never runs.
  void ChangeScene(std::string sceneName, MethodCallback1 callBack = nullptr, int loadingbg = 0);
  void ChangeSceneFinish();
  void waiteCloseLoadingNow();
  const std::string& Current() const { return current; }
  const std::string& Previous() const { return previous; }
  Maybe<SceneController> CurrentController() const;
  void SetCurrentController(SceneController* controller);

 private:
  void WaiteFrameEnd(Args pars);
  void waiteCloseLoading(Args pars);
  std::string current, previous;
  Handle controller;
  MethodCallback1 loadCallback;
  double startLoadTime = 0;
};
