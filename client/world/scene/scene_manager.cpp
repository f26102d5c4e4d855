/*
 * Leads a scene change from the request to the hidden loading screen. ChangeScene records the
 * target, shows the loading screen and sets a one-frame timer, whose handler loads the small scene
 * in between. ChangeSceneFinish then sets up the camera for the new scene, runs the caller's
 * callback and has the loading screen hidden a frame later. Since a new change may be requested at
 * any stage, timers of the former one are removed before new ones are set.
 */
#include "client/world/scene/scene_manager.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/timer_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/load_temp.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/work_lead.hpp"
#include "engine/base/time.hpp"

CLASS(SceneManager, LuaObjectBase);
FIELDS(SceneManager, startLoad, Loader);
METHODS(SceneManager, Current, Previous, CurrentController);
MAY_BE_NONE(SceneManager, SetCurrentController, value);

namespace {
constexpr const char *kCommunity = "Community", *kCommunityScene = "Community2";

void EnableMainCamera(bool on) {
  if (auto* camera = CameraControl::Instance.get(); camera && camera->MainCamera())
    camera->MainCamera()->SetEnabled(on);
}
}  // namespace

// The controller is kept as a handle and looked up at each call, so callers must be ready for
// none.
Maybe<SceneController> SceneManager::CurrentController() const {
  return static_cast<SceneController*>(Handle::Find(controller));
}
void SceneManager::SetCurrentController(SceneController* value) {
  SCRIPTED(SceneManager, SetCurrentController, value);
  controller = value ? value->handle : Handle();
}

void SceneManager::ChangeScene(std::string sceneName, MethodCallback1 callBack, int loadingbg) {
  SCRIPTED(SceneManager, ChangeScene, sceneName, callBack, loadingbg);
  startLoad = true;
  auto& timers = TimerManager::Instance();
  // Otherwise the end of the previous change could hide the loading screen of this one.
  timers.DelTimer({this, &SceneManager::waiteCloseLoading});
  LogInfo("Start load scene : " + sceneName);
  startLoadTime = Time::Real();
  // Going from "wutai_010" to "Community" leaves "wutai_010" as previous and "Community2" as
  // current.
  previous = std::exchange(current, sceneName == kCommunity ? kCommunityScene : sceneName);
  EnableMainCamera(false);
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Show, {loadingbg});
  loadCallback = callBack;
  // Two requests within a frame thus lead to one load, of the later scene; the earlier callback
  // has been replaced too.
  timers.DelTimer({this, &SceneManager::WaiteFrameEnd});
  timers.AddFarmeTimer(1, {this, &SceneManager::WaiteFrameEnd});
}

void SceneManager::WaiteFrameEnd(Args pars) {
  SCRIPTED(SceneManager, WaiteFrameEnd, pars);
  // A LoadTemp that is still working takes up the new target itself.
  if (!LoadTemp::IsUnderWay()) Common::SceneLoader::LoadScene("LoadTemp");
}

void SceneManager::ChangeSceneFinish() {
  SCRIPTED(SceneManager, ChangeSceneFinish);
  startLoad = false;
  // Cancels a pending change to this same scene, which would load it again.
  TimerManager::Instance().DelTimer({this, &SceneManager::WaiteFrameEnd});
  if (CameraControl::Instance) CameraControl::Instance->UpdateSceneData(current);
  EnableMainCamera(true);
  Loader = nullptr;
  bool isCommunity = current == kCommunity || current == kCommunityScene;
  if (isCommunity)
    Overlook::EnterWorld();
  else if (current == "wutai_010")
    Overlook::EnterWeddingRoom1();
  else if (current == "wutai_011")
    Overlook::EnterWeddingRoom2();
  else
    Overlook::EnterEmpty();
  // Set before the callback runs, so that a ChangeScene called there can remove it again.
  TimerManager::Instance().AddFarmeTimer(1, {this, &SceneManager::waiteCloseLoading});
  // Emptied before the call, so that a callback stored by a new ChangeScene is not lost.
  if (auto callback = std::exchange(loadCallback, nullptr))
    RunGuarded("the end of a scene change", [&] { callback(); });
  if (isCommunity && !startLoad)  // not when changing scenes again
    ClientMsgDispatcher::Instance().Dispatch(MH_WorkLead, MA_WorkLead, {WorkLead::Step::Enter_World});
}

void SceneManager::waiteCloseLoading(Args pars) {
  SCRIPTED(SceneManager, waiteCloseLoading, pars);
  LogInfo(Format("Load scene : {0} finish, use time : {1}", current,
                 static_cast<float>(Time::Real() - startLoadTime)));
  ClientMsgDispatcher::Instance().Dispatch(MH_Loading, MA_Hide);
}

void SceneManager::waiteCloseLoadingNow() {
  SCRIPTED(SceneManager, waiteCloseLoadingNow);
  // Prevents the timer from hiding the loading screen a second time.
  TimerManager::Instance().DelTimer({this, &SceneManager::waiteCloseLoading});
  waiteCloseLoading({});
}
