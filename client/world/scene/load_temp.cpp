/*
 * Brings the game into the scene that SceneManager names as current: fetches its file, loads it,
 * finishes the change and then destroys its own node. Load starts the fetch, whose answer creates
 * the loader, and Update follows that loader in each frame. If the wanted scene changes on the
 * way, Update starts again with the new one. A failure or a cancelled download leads back to the
 * community.
 */
#include "client/world/scene/load_temp.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/resources/optional_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"

CLASS(LoadTemp, LuaBehaviour);

namespace {

constexpr int kNotFetched = 812000;
constexpr float kTipSeconds = 2;
constexpr double kPatience = 1;  // seconds of downloading until a way back is offered

void Show(float progress, bool hasWayBack) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Refresh, {progress, hasWayBack});
}

}  // namespace

void LoadTemp::Start() {
  World::KeepAcrossScenes(node);  // survives the change of scenes
  // CancelDownload finds the running component through this.
  underWay = this;
  Load();
}

void LoadTemp::Load() {
  auto& scenes = SceneManager::Instance();
  scene = scenes.Current();
  // Drops the loader of the scene before, which Update would otherwise take for this one.
  scenes.Loader = nullptr;
  isFetching = true;
  began = Time::Real();
  // Holds the scene's name by value: Load may run again during a fetch, and late answers for the
  // earlier scene must be ignored.
  auto isAwaited = [this, wanted = scene] { return isFetching && scene == wanted; };
  OptionalFiles::Fetch(node, scene + ".scene",
                       {this,
                        [=, this](bool isHere) {
                          if (isAwaited()) OnFetched(isHere);
                        }},
                       {this, [=, this](float share) {
                          if (isAwaited()) Show(share, Time::Real() - began > kPatience);
                        }});
}

void LoadTemp::OnFetched(bool isHere) {
  isFetching = false;
  auto& scenes = SceneManager::Instance();
  // Leaves the loader empty, so that Update goes on to load the other scene.
  if (scene != scenes.Current()) return;  // another scene is wanted by now
  if (!isHere) return Fail();
  scenes.Loader = Common::SceneLoader::LoadSceneAsync(scene);
}

void LoadTemp::Fail() {
  TopUI::Instance().ShowTip(kNotFetched, kTipSeconds);
  ReturnToCommunity();
}

void LoadTemp::CancelDownload() {
  // Only the fetch can be cancelled; once the loader is at work, this does nothing.
  if (underWay && underWay->isFetching) underWay->ReturnToCommunity();
}

void LoadTemp::ReturnToCommunity() {
  // Cleared before the dispatch, so that callbacks of the abandoned fetch no longer count.
  isFetching = false;
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_RESET);
  auto& scenes = SceneManager::Instance();
  if (scene != scenes.Current()) return;  // a listener has already changed the scene
  scenes.ChangeScene("Community", [] { Qm::UIManager::OpenWindow("CommunityWindow"); }, 1);
}

void LoadTemp::Update() {
  if (finished) return;
  auto& scenes = SceneManager::Instance();
  if (isFetching && scene == scenes.Current()) return;
  if (scenes.Loader) Show(scenes.Loader->Progress(), false);
  // A load that has begun runs to its end, even if another scene is wanted meanwhile; only then
  // does the next line start that one.
  if (scenes.Loader && !scenes.Loader->IsDone()) return;
  if (scene != scenes.Current()) return Load();
  // Only the first failure leads back. After a second one, such as that of the community itself,
  // the change is finished anyway, which prevents an endless circle.
  if (scenes.Loader && scenes.Loader->HasFailed() && !std::exchange(hasFailed, true)) return Fail();
  // Set first, because the node lives on for two frames and Update must not finish the change
  // again.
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
