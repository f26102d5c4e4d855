/*
 * Shows one key of the falling notes as pressed or released and plays its effects. The key stands
 * on a panel seen by the 3D camera, while its effects live in a window seen by the 2D camera, so
 * OverPanel converts the place between them. Start must have made the effects before they can
 * show. Hits borrow an effect from m_HitEffect, keep it in m_ShowHit while it plays and give it
 * back in HitEnd.
 */
#include "client/game/falling/dance_key.hpp"

#include "client/game/rhythm/match_windows.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/graphics/camera.hpp"

CLASS(DanceKey, LuaBehaviour);
FIELDS(DanceKey, m_PressSprites, m_KeyId, m_Pressed, m_HitEffect, m_ShowHit, m_BoomHit, m_PressEffect,
       m_EffectPos);
METHODS(DanceKey, IsPressed);

namespace {
constexpr int kHoldEffect = 23, kHitEffect = 24, kHitsAtOnce = 5;
constexpr float kHitSeconds = 0.5f, kAutoSeconds = 0.05f;
}  // namespace

Camera* OverPanel::Camera2D() { return TopUI::Instance().node->NeedInChildren<Camera>(); }

Vector2 OverPanel::ScreenPointOf(const Node* onPanel) {
  return Vector2(ThreeDUI::Instance->Camera3D->WorldToScreen(onPanel->Position()));
}

Vector3 OverPanel::Place(const Node* onPanel) {
  // Goes through the screen: the point seen by the 3D camera becomes the point at depth 0 that the
  // 2D camera shows in the same spot.
  return Camera2D()->ScreenToWorld({ScreenPointOf(onPanel), 0});
}

EffectTarget* OverPanel::AddEffect(int id) {
  const auto window = Qm::UIManager::GetWindow<DanceControllerWindow>();
  // Without the window there is no parent for the effect, so this throws instead of returning
  // null.
  if (!window || !window->Root) throw std::runtime_error("the notes panel stands without its window");
  auto* effect = (new Node(Format("Effect{0}", id), window->Root.get()))->Add<EffectTarget>();
  // Keeps the effect from showing as soon as it is made. It waits for Show.
  effect->m_AwakeShow = false;
  effect->setEffectId(id);
  return effect;
}

void DanceKey::Wake() {
  LuaBehaviour::Wake();
  OnHidePressSprites();
}

void DanceKey::Start() {
  LuaBehaviour::Start();
  m_EffectPos = OverPanel::Place(node);
  for (int i = 0; i < kHitsAtOnce; ++i) m_HitEffect.push_back(OverPanel::AddEffect(kHitEffect));
  m_PressEffect = OverPanel::AddEffect(kHoldEffect);
  m_BoomHit = OverPanel::AddEffect(kHitEffect);
}

// Removes the effect of a hold, which would stay in the window.
void DanceKey::OnDestroy() {
  LuaBehaviour::OnDestroy();
  if (m_PressEffect) Destroy(m_PressEffect->node);
}

// Recomputes the place, as the screen may have been resized.
void DanceKey::Show(EffectTarget& effect, float seconds) {
  m_EffectPos = OverPanel::Place(node);
  effect.node->SetPosition(m_EffectPos);
  effect.ShowEffect(seconds);
}

void DanceKey::ShowPressed(bool pressed) {
  for (auto& part : m_PressSprites) part->SetActive(pressed);
}

void DanceKey::PressKey(bool isAuto) {
  SCRIPTED(DanceKey, PressKey, isAuto);
  ShowPressed(m_Pressed = true);
  // No finger lifts an automatic press, so it releases itself after a moment.
  if (isAuto) CallLater("ReleaseKey", kAutoSeconds);
}

void DanceKey::ReleaseKey() {
  SCRIPTED(DanceKey, ReleaseKey);
  ShowPressed(m_Pressed = false);
}

void DanceKey::MoveInKey() {
  SCRIPTED(DanceKey, MoveInKey);
  ShowPressed(m_Pressed = true);
}

void DanceKey::MoveOutKey() {
  SCRIPTED(DanceKey, MoveOutKey);
  OnHidePressSprites();
  m_Pressed = false;
}

void DanceKey::OnHidePressSprites() {
  SCRIPTED(DanceKey, OnHidePressSprites);
  ShowPressed(false);
}

void DanceKey::HitEffet() {
  SCRIPTED(DanceKey, HitEffet);
  // With all five effects in use, a further hit shows none.
  if (m_HitEffect.empty()) return;
  m_ShowHit.push_back(m_HitEffect.front());
  m_HitEffect.erase(m_HitEffect.begin());
  Show(*m_ShowHit.back(), kHitSeconds);
  // Every hit lasts equally long, so the calls to HitEnd come in the order of the hits, and taking
  // the front of m_ShowHit ends the oldest.
  CallLater("HitEnd", kHitSeconds);
}

void DanceKey::HitEnd() {
  SCRIPTED(DanceKey, HitEnd);
  if (m_ShowHit.empty()) return;
  m_HitEffect.push_back(m_ShowHit.front());
  m_ShowHit.erase(m_ShowHit.begin());
  if (m_HitEffect.back()) m_HitEffect.back()->HideEffect();
}

void DanceKey::BoomEffet() {
  SCRIPTED(DanceKey, BoomEffet);
  // Uses an effect of its own, so it works even when the hits have used up theirs.
  if (m_BoomHit) Show(*m_BoomHit, kHitSeconds);
}

void DanceKey::PressEffectStart() {
  SCRIPTED(DanceKey, PressEffectStart);
  // No length is given here, as a hold can last any time. PressEffectEnd hides the effect.
  if (m_PressEffect) Show(*m_PressEffect, 0);
}

void DanceKey::PressEffectEnd() {
  SCRIPTED(DanceKey, PressEffectEnd);
  if (m_PressEffect) m_PressEffect->HideEffect();
}
