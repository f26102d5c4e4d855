/*
 * Loads scenes together with the bundles that hold them, and registers each scene's root nodes
 * under the bundle's key. The direct path does this in one call and registers the roots a frame
 * later. The asynchronous path runs a routine, one at a time through `sIsLoading`, while the
 * caller polls Progress and IsDone. IsDone also registers the roots, so it must be polled until it
 * returns true.
 */
#include "client/resources/scene_loader.hpp"

#include "client/core/timer_manager.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/objects/world.hpp"

namespace Common {

CLASS(SceneLoader, Object);
CLASS(SceneAsyncLoader, Object);

namespace {

void Register(const std::string& key, const std::string& sceneName) {
  if (auto* scene = World::FindScene(sceneName))
    for (auto* root : scene->Roots()) ResourceManager::Instance().AddInstanceReference(key, root);
}

void Load(const std::string& sceneName, bool additive) {
  auto& manager = ResourceManager::Instance();
  std::string key = manager.GetResourceKey(sceneName + ".scene").value_or("");
  if (!key.empty()) manager.LoadAssetBundle(key);
  Scenes::Load(sceneName, additive);
  // A scene without a listed bundle is still loaded; its first argument is none, which makes
  // ResourceAddReference skip it.
  Args pars{key.empty() ? Value() : Value(key), sceneName};
  if (!key.empty()) pars.Add(manager.Keep(key));  // until the scene's objects refer to it
  TimerManager::Instance().AddFarmeTimer(1, [](Args pars) { SceneLoader::ResourceAddReference(pars); }, pars);
}

}  // namespace

void SceneLoader::LoadScene(std::string sceneName) {
  SCRIPTED_STATIC(SceneLoader, LoadScene, sceneName);
  Load(sceneName, false);
}

void SceneLoader::LoadSceneAdditive(std::string sceneName) {
  SCRIPTED_STATIC(SceneLoader, LoadSceneAdditive, sceneName);
  Load(sceneName, true);
}

void SceneLoader::ResourceAddReference(Args pars) {
  SCRIPTED_STATIC(SceneLoader, ResourceAddReference, pars);
  if (!pars[0].IsNone()) Register(pars.Get<std::string>(0), pars.Get<std::string>(1));
}

std::shared_ptr<SceneAsyncLoader> SceneLoader::LoadSceneAsync(std::string sceneName) {
  SCRIPTED_STATIC(SceneLoader, LoadSceneAsync, sceneName);
  return SceneAsyncLoader::Start(sceneName, false);
}

std::shared_ptr<SceneAsyncLoader> SceneLoader::LoadSceneAsyncAdditive(std::string sceneName) {
  SCRIPTED_STATIC(SceneLoader, LoadSceneAsyncAdditive, sceneName);
  return SceneAsyncLoader::Start(sceneName, true);
}

std::shared_ptr<SceneAsyncLoader> SceneAsyncLoader::Start(std::string sceneName, bool additive) {
  auto loader = std::make_shared<SceneAsyncLoader>();
  loader->_sceneName = std::move(sceneName);
  loader->_additive = additive;
  Routines::Start(loader.get(), Load(loader), "scene bundle");
  return loader;
}

Routine SceneAsyncLoader::Load(std::shared_ptr<SceneAsyncLoader> self) {
  while (sIsLoading) co_await NextFrame();
  // The destructor clears the flag however the routine ends; otherwise later loads would wait
  // forever. The flag covers the bundle and the start of the scene load, not the steps that
  // follow.
  struct Taken {
    Taken() { sIsLoading = true; }
    ~Taken() { sIsLoading = false; }
  } taken;
  auto& manager = ResourceManager::Instance();
  self->_assetKey = manager.GetResourceKey(self->_sceneName + ".scene").value_or("");
  if (!self->_assetKey.empty()) {
    // Taken before the bundle is opened, and held until IsDone has registered the roots or Dispose
    // is called.
    self->kept = manager.Keep(self->_assetKey);
    auto state = self->_assetLoader = std::make_shared<AssertBundleAsyncLoader>();
    co_await manager.LoadAssetBundleAsync(self->_assetKey, state);
    state->progress = 1;
  }
  co_await NextFrame();
  self->_async = Scenes::LoadStepwise(self->_sceneName, self->_additive);
}

float SceneAsyncLoader::Progress() {
  SCRIPTED(SceneAsyncLoader, Progress);
  float scene = _async ? _async->Progress() : 0;
  // The bundle counts for 30 percent: with the bundle at 1 and the scene at 0.5, the result is 0.3
  // + 0.35 = 0.65. The maximum below keeps the shown value from falling.
  float progress = _assetLoader ? 0.3f * _assetLoader->progress + 0.7f * scene : scene;
  return _lastShowProgress = std::max(_lastShowProgress, progress);
}

bool SceneAsyncLoader::IsDone() {
  SCRIPTED(SceneAsyncLoader, IsDone);
  if (!_async || !_async->IsDone()) return false;
  // Clearing the key makes this happen once. The roots are registered before `kept` is released,
  // so the bundle is never without a user in between.
  if (!_assetKey.empty()) {
    Register(_assetKey, _sceneName);
    _assetKey.clear();
    kept = nullptr;
  }
  return true;
}

void SceneAsyncLoader::Dispose() {
  SCRIPTED(SceneAsyncLoader, Dispose);
  _assetLoader = nullptr;
  _async = nullptr;
  kept = nullptr;
}

}  // namespace Common
