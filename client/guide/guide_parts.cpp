/*
 * Converts between screen points and the local space of interface nodes for the guide's layouts,
 * and gives its windows common ways to route a voice and to report a finished step.
 */
#include "client/guide/guide_parts.hpp"

#include "client/model/songs/music_manager.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/sound/audio_mixer.hpp"

Vector2 GuideParts::ScreenPointOf(Node* target) {
  const auto interface = InterfaceRoot::Of(target) ? InterfaceCamera::For(target) : nullptr;
  // Objects outside the interface are seen by the main camera; with no camera at all the result is
  // (0, 0).
  const auto camera = interface ? interface->GetCamera() : Camera::Main();
  const auto widget = target->Get<Widget>();
  return camera ? Vector2(camera->WorldToScreen(widget ? widget->WorldCenter() : target->Position()))
                : Vector2(0);
}

Vector3 GuideParts::LocalPointOf(Vector2 screenPoint, Node* space) {
  const auto camera = InterfaceCamera::For(space)->GetCamera();
  return {Vector2(space->ToLocal(camera->ScreenToWorld(Vector3(screenPoint, 0)))), 0};
}

float GuideParts::ClampToScreen(float x, float width, Node* space) {
  constexpr float kMargin = 12;
  const float left = LocalPointOf(Vector2(0), space).x,
              right = LocalPointOf(Vector2(Screen::Width(), 0), space).x;
  // With edges at -640 and 640, a box 300 wide at 600 moves to 478. The left limit is applied
  // last, so it wins when the box is too wide for both.
  return std::max(left + kMargin + width / 2, std::min(x, right - kMargin - width / 2));
}

void GuideParts::RouteToMixer(AudioSource& source) {
  if (auto mixer = MusicManager::Mixer()) source.group = mixer->FindGroup("npc");
}

void GuideParts::ReportStepDone(Args answer) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Guide, MA_GuideNext, std::move(answer));
}
