#include "client/world/scene/load_temp.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/objects/world.hpp"

CLASS(LoadTemp, LuaBehaviour);

namespace {

constexpr int kNotFetched = 812000;
constexpr float kTipSeconds = 2;

}  // namespace

void LoadTemp::Start() {
  World::Keep(node);  // the scene that it loads ends this one
  underWay = this;
  Load();
}

void LoadTemp::Load() {
  auto& scenes = SceneManager::Instance();
  scene = scenes.Current();
  scenes.Loader = nullptr;
  isFetching = true;
  OptionalFiles::Fetch(node, scene + ".scene", [this](bool isHere) { Fetched(isHere); });
}

void LoadTemp::Fetched(bool isHere) {
  isFetching = false;
  auto& scenes = SceneManager::Instance();
  if (scene != scenes.Current()) return;  // another one is wanted by now
  if (isHere) {
    scenes.Loader = Common::SceneLoader::LoadSceneAsync(scene);
    return;
  }
  TopUI::Instance().ShowTip(kNotFetched, kTipSeconds);
  scenes.ChangeScene("Community", [] { Qm::UIManager::OpenWindow("CommunityWindow"); }, 1);
}

void LoadTemp::Update() {
  if (finished || isFetching) return;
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
