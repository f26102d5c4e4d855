/*
 * Decides whether a tap or a turn of the wheel is meant for the scene or for a window above it,
 * and passes taps on. Tap asks ReachesScene first, then offers the tap to a player, and last to
 * the receiver on the object hit. OnClick and OnDrag forward to underscored methods, which
 * subclasses such as UnopenBuilding override.
 */
#include "client/world/scene/scene_input_receiver.hpp"

#include "client/core/helper.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/person_tap.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/drawn.hpp"
#include "engine/widgets/interface.hpp"

CLASS(SceneInputReceiver, LuaBehaviour);
FIELDS(SceneInputReceiver, lastHit);
CLASS(UnopenBuilding, SceneInputReceiver);
FIELDS(UnopenBuilding, budingName);

constexpr int kNotOpenYet = 448;

// Marks windows that belong to the scene, such as chat bubbles.
struct PartOfScene : Component {};
CLASS(PartOfScene, Component);

// True for panels of windows with colliders, so not for tips and effects.
static bool BelongsToWindow(const Panel& panel) {
  if (SceneInputReceiver::BelongsToScene(panel.node) || panel.node->GetInParents<PartOfScene>()) return false;
  // Climbs to the topmost node below the interface's root or camera. Going further would count the
  // colliders of other windows too.
  const Node* window = panel.node;
  for (const Node* above = window->Parent(); above; above = above->Parent()) {
    if (above->Get<InterfaceRoot>() || above->Get<InterfaceCamera>()) break;
    window = above;
  }
  return window->GetInChildren<Collider>().get();
}

bool SceneInputReceiver::ReachesScene(Vector2 screenPoint) {
  const auto top = InterfaceCamera::TopMost(screenPoint);
  // The second test catches parts of a window that are drawn at the point but take no touches
  // themselves.
  return (!top || top->Get<TouchCheck>()) && !HasVisibleWidgetAt(screenPoint, BelongsToWindow);
}

void SceneInputReceiver::Tap(Vector2 screenPoint) {
  Camera* camera = CameraControl::Instance ? CameraControl::Instance->MainCamera() : nullptr;
  if (!camera || !camera->IsActive() || !ReachesScene(screenPoint)) return;
  auto hit = Physics::Pick(*camera, screenPoint);
  int person = PersonTap::PlayerWithNameAt(screenPoint);
  // A body counts if it is nearer than the scenery hit; with no hit, at any distance.
  if (!person) person = PersonTap::Find(camera->ScreenRay(screenPoint), hit ? hit->distance : INFINITY);
  if (!person && hit) person = PersonTap::PlayerOnSeat(*hit->node);
  if (person && PersonTap::Offer(person, screenPoint * InterfaceRoot::PixelSize())) return;
  const auto receiver = hit ? hit->node->Get<SceneInputReceiver>() : nullptr;
  if (!receiver) return;
  // Set before OnClick, so that the receiver can read the point there.
  lastHit = hit->point;
  receiver->OnClick();
}

bool SceneInputReceiver::BelongsToScene(const Node* touched) {
  constexpr int kLayer = 8;
  return touched && touched->layer == kLayer;
}

float SceneInputReceiver::Wheel() {
  const float notches = Input::Wheel();
  // With nothing under the mouse the result is 0 as well, since BelongsToScene is false for null.
  return notches != 0 && BelongsToScene(InterfaceCamera::TopMost(Input::MousePosition()).get()) ? notches : 0;
}

void SceneInputReceiver::OnClick() { _OnClick(); }
void SceneInputReceiver::OnDrag(Vector2 dir) { _OnDrag(dir); }
void SceneInputReceiver::_OnClick() {
  SCRIPTED(SceneInputReceiver, _OnClick);
  LogInfo("_OnClick");
}
void SceneInputReceiver::_OnDrag(Vector2 dir) { SCRIPTED(SceneInputReceiver, _OnDrag, dir); }

// Shows a brief tip with the building's name filled into the translated text.
void UnopenBuilding::_OnClick() {
  SCRIPTED(UnopenBuilding, _OnClick);
  TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kNotOpenYet), budingName), 0.5f);
}
