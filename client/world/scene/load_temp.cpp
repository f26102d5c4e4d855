#include "client/world/scene/load_temp.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/objects/world.hpp"

CLASS(LoadTemp, LuaBehaviour);

void LoadTemp::Start() {
  World::Keep(node);  // the scene that it loads ends this one
  underWay = this;
  Load();
}

void LoadTemp::Load() {
  auto& scenes = SceneManager::Instance();
  scene = scenes.Current();
  scenes.Loader = Common::SceneLoader::LoadSceneAsync(scene);
}

void LoadTemp::Update() {
  if (finished) return;
  auto& scenes = SceneManager::Instance();
  if (scenes.Loader)
    ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Refresh, {scenes.Loader->Progress()});
  if (scenes.Loader && !scenes.Loader->IsDone()) return;
  if (scene != scenes.Current()) return Load();
  finished = true;
  Run(Leave());
  scenes.ChangeSceneFinish();
}

Routine LoadTemp::Leave() {
  co_await NextFrame();
  co_await NextFrame();
  Destroy(node);
}

void LoadTemp::OnDestroy() {
  LuaBehaviour::OnDestroy();
  Common::ResourceManager::Instance().UnloadUnusedAssets();
}
