#pragma once
#include <memory>
#include <string>

#include "client/core/callbacks.hpp"
#include "client/resources/resource_loader.hpp"
#include "engine/base/held.hpp"
#include "engine/templates/scenes.hpp"

namespace Common {

// A scene that is loading. Poll `IsDone` until true: only then its bundle counts as used.
class SceneAsyncLoader : public Object {
 public:
  static std::shared_ptr<SceneAsyncLoader> Start(std::string sceneName, bool additive);
  float Progress();  // 0 to 1, never less than before
  bool IsDone();
  bool HasFailed() const { return _async && !_async->Error().empty(); }  // there is no such scene
  void Dispose();

 private:
  static Routine Load(std::shared_ptr<SceneAsyncLoader> self);
  static inline bool sIsLoading = false;
  Held<AssertBundleAsyncLoader> _assetLoader;
  Held<Scenes::Loading> _async;
  std::string _sceneName, _assetKey;
  bool _additive = false;
  float _lastShowProgress = 0;
  std::shared_ptr<void> kept;  // keeps the bundles open until the scene's objects do
};

// Scenes by name: from their bundle when the resource list has them, else from the installation.
class SceneLoader : public Object {
 public:
  static void LoadScene(std::string sceneName);
  static void LoadSceneAdditive(std::string sceneName);
  static void ResourceAddReference(Args pars);  // [key or none, scene name]
  static std::shared_ptr<SceneAsyncLoader> LoadSceneAsync(std::string sceneName);
  static std::shared_ptr<SceneAsyncLoader> LoadSceneAsyncAdditive(std::string sceneName);
};

}  // namespace Common
