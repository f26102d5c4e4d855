#include "client/world/scene/scene_input_receiver.hpp"

#include "client/core/helper.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/room/room.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/overlook.hpp"
#include "engine/physics/physics.hpp"

CLASS(SceneInputReceiver, LuaBehaviour);
FIELDS(SceneInputReceiver, lastHit);
CLASS(UnopenBuilding, SceneInputReceiver);
FIELDS(UnopenBuilding, budingName);

void SceneInputReceiver::Tap(Vector2 screenPoint) {
  Camera* camera = CameraControl::Instance ? CameraControl::Instance->MainCamera() : nullptr;
  auto hit = camera && camera->IsActive() ? Physics::Pick(*camera, screenPoint) : std::nullopt;
  auto* receiver = hit ? hit->node->Get<SceneInputReceiver>() : nullptr;
  if (!receiver) return;
  lastHit = hit->point;
  receiver->OnClick();
}

void SceneInputReceiver::OnClick() { _OnClick(); }
void SceneInputReceiver::OnDrag(Vector2 dir) { _OnDrag(dir); }
void SceneInputReceiver::_OnClick() {
  SCRIPTED(SceneInputReceiver, _OnClick);
  LogInfo("_OnClick");
}
void SceneInputReceiver::_OnDrag(Vector2 dir) { SCRIPTED(SceneInputReceiver, _OnDrag, dir); }

void UnopenBuilding::_OnClick() {
  SCRIPTED(UnopenBuilding, _OnClick);
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(448), budingName), 0.5f);
}
