#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"

namespace Common {
class SceneAsyncLoader;
}
class SceneController;

// Changes from one 3D scene to another, behind the loading screen. The small scene "LoadTemp" comes first;
// its component loads the wanted one and reports when it is there.
class SceneManager : public Singleton<SceneManager> {
 public:
  bool startLoad = false;  // from ChangeScene to ChangeSceneFinish
  Held<Common::SceneAsyncLoader> Loader;

  // `loadingbg` chooses the picture of the loading screen. A change that comes during another takes its
  // place, and the first one's callback never runs.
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
