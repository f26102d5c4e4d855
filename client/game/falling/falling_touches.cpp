// Maps fingers to keys of the falling notes, live and from a recording.
#include "client/game/falling/vos_dance_controller.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/device/device.hpp"
#include "engine/physics/physics.hpp"

using enum TouchPhase;

namespace {

constexpr int kPanelLayers = 1 << 9;
constexpr float kSampleSeconds = 0.1f;

// Returns when the finger last moved in this frame, if it did.
std::optional<double> LastMoveTime(int finger) {
  std::optional<double> time;
  // Runs through the whole list without stopping at a match, so that the last move wins.
  for (auto& event : Input::Events())
    if (event.kind == InputEvent::Kind::Touch && event.code == finger && event.phase == Moved)
      time = event.time;
  return time;
}

}  // namespace

Maybe<DanceKey> VosDanceController::GetTargerKey(Vector3 pos) {
  SCRIPTED(VosDanceController, GetTargerKey, pos);
  if (auto hit = Physics::Pick(*ThreeDUI::Instance->Camera3D, Vector2(pos), kPanelLayers))
    for (auto& key : m_Keys)
      if (key->node == hit->node.get()) return key.get();
  return nullptr;
}

void VosDanceController::CheckInput() {
  SCRIPTED(VosDanceController, CheckInput);
  // In a replay, ReplayTouch calls HandleTouch with the recorded fingers instead.
  if (m_IsReplay) return;
  for (Touch touch : Input::Touches()) {
    if (touch.phase == Cancelled) touch.phase = Ended;  // else the key would stay down
    // A flick may arrive at its arrow and lift within one frame.
    if (auto moved = touch.phase == Ended ? LastMoveTime(touch.finger) : std::nullopt)
      Handle({.finger = touch.finger, .phase = Moved, .position = touch.position, .time = *moved});
    Handle(touch);
  }
}

void VosDanceController::Handle(const Touch& touch) {
  // Lives until the function returns, so that judging and recording both run under the touch's own
  // time, not the frame's.
  const TouchTimeScope then(*this, touch.time);
  const bool changedKey = HandleTouch(touch.finger, touch.phase, touch.position);
  if (!m_Start || m_IsTest) return;
  m_RecordKeyTime += Time::Frame();
  // Moves along one key are thinned out to about one per 0.1 s, roughly every sixth frame at 60
  // frames a second with one finger down. Begins, ends and changes of key are recorded regardless,
  // as a replay needs them to reach the same keys.
  const bool sampled = m_RecordKeyTime >= kSampleSeconds;
  if (sampled) m_RecordKeyTime = 0;
  if (sampled || changedKey || touch.phase == Began || touch.phase == Ended)
    RecordKey(touch.finger, static_cast<int>(touch.phase), touch.position);
}

// Serves live and replayed touches alike. Returns true when the finger moved onto or off a key,
// which Handle then records.
bool VosDanceController::HandleTouch(int touchId, TouchPhase phase, Vector2 point) {
  DanceKey* key = GetTargerKey({point, 0});
  const auto entry = m_PressedKey.find(touchId);
  DanceKey* pressed = entry == m_PressedKey.end() ? nullptr : entry->second.get();
  const Vector3 place = m_EffectCamera->ScreenToWorld({point, 0});
  if (auto ring = m_ShowingEffect.find(touchId); ring != m_ShowingEffect.end())
    ring->second->node->SetPosition(place);

  // A finger leaves its key in any phase once no key is under it, but slides onto one only with
  // Moved. A lift over another key therefore releases the old key, and a Began goes on to the
  // press below.
  if (key != pressed && (!key || phase == Moved)) {
    // Out before in: MoveOutKey makes the slide's next segment current for MoveInKey to continue,
    // and it erases the finger's entry, which MoveInKey then sets again.
    if (pressed) MoveOutKey(touchId, pressed);
    if (key) MoveInKey(touchId, key);
    return true;
  }
  if (key && phase == Began) {
    if (m_Start && !Device::IsPhone()) PassSlideToKey(key->Index());
    if (!PressKey(touchId, key)) ShowTouchRing(touchId, place);
  } else if (key && phase == Ended) {
    if (pressed) ReleaseKey(touchId, pressed);
    HideTouchRing(touchId);
  }
  return false;
}

void VosDanceController::ShowTouchRing(int touchId, Vector3 place) {
  if (!m_ShowingEffect.contains(touchId)) {
    if (m_PressEffecs.empty()) m_PressEffecs.push_back(OverPanel::AddEffect(kRingEffect));
    // Stored in the map before it leaves the idle list, so that the ring is held throughout.
    m_ShowingEffect[touchId] = m_PressEffecs.front();
    m_PressEffecs.erase(m_PressEffecs.begin());
  }
  m_ShowingEffect[touchId]->node->SetPosition(place);
  m_ShowingEffect[touchId]->ShowEffect(0);
}

void VosDanceController::HideTouchRing(int touchId) {
  if (auto ring = m_ShowingEffect.extract(touchId)) m_PressEffecs.emplace_back(ring.mapped())->HideEffect();
}

// Recordings keep points in the panel's space, so that they fit any screen.

void VosDanceController::RecordKey(int touchId, int state, Vector2 pos) {
  SCRIPTED(VosDanceController, RecordKey, touchId, state, pos);
  auto recorder = Recording();
  if (!recorder) return;
  // m_RecordPosObj serves as a converter: placed in the world, it yields the point in its parent's
  // space. ReplayTouch goes the opposite way. The object is absent in test mode, where Handle
  // returns before recording.
  m_RecordPosObj->SetPosition(ThreeDUI::Instance->Camera3D->ScreenToWorld({pos, 1}));
  const Vector3 local = m_RecordPosObj->LocalPosition();
  auto record = std::make_shared<Qm::DanceTouchRecord>();
  record->touchId = touchId;
  record->touchState = state;
  record->touchPosX = local.x, record->touchPosY = local.y, record->touchPosZ = local.z;
  recorder->AddSelfHitTouch(m_MusicTime, record);
}

void VosDanceController::Replay(std::shared_ptr<DanceRecorder> recorder) {
  SCRIPTED(VosDanceController, Replay, recorder);
  DanceController::Replay(recorder);
  // Takes the due records one after another, so that several within one slow frame are still
  // judged at their own times.
  while (auto due = recorder->GetSelfHitTouch(m_MusicTime)) {
    const TouchTimeScope then = When(due->time);
    UpdateReplayKeys(due);
  }
}

void VosDanceController::UpdateReplayKeys(std::shared_ptr<Qm::DanceTouchRecords> record) {
  SCRIPTED(VosDanceController, UpdateReplayKeys, record);
  if (!record) return;
  std::set<int> fingers;
  for (auto& touch : record->touchs) {
    if (!fingers.insert(touch->touchId).second) ReplayTouch();  // a flick: its move comes before its end
    // Keeps the latest entry per finger, also across calls: a finger absent from this record is
    // replayed where it last was.
    auto known =
        std::ranges::find_if(m_ReplayKeys, [&](auto& old) { return old->touchId == touch->touchId; });
    (known == m_ReplayKeys.end() ? m_ReplayKeys.emplace_back() : *known) = touch;
  }
  ReplayTouch();
}

void VosDanceController::ReplayTouch() {
  SCRIPTED(VosDanceController, ReplayTouch);
  if (!m_RecordPosObj) return;
  for (auto& touch : m_ReplayKeys) {
    // Recordings store the phase as a number, so reordering TouchPhase would change what existing
    // ones replay.
    const auto phase = static_cast<TouchPhase>(touch->touchState);
    m_RecordPosObj->SetLocalPosition({touch->touchPosX, touch->touchPosY, touch->touchPosZ});
    HandleTouch(touch->touchId, phase, OverPanel::ScreenPointOf(m_RecordPosObj.get()));
    if (phase == Began) touch->touchState = static_cast<int>(Moved);  // the finger stays down until its end
  }
  std::erase_if(m_ReplayKeys, [](auto& touch) { return touch->touchState == static_cast<int>(Ended); });
}
