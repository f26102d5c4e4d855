/*
 * Loads an effect below the node and switches it on and off, at once or through calls scheduled by
 * name. Each new order cancels the scheduled calls that could undo it. While no effect is loaded,
 * showing and hiding do nothing.
 */
#include "client/world/scene/effect_target.hpp"

#include "client/core/helper.hpp"
#include "engine/objects/node.hpp"

CLASS(EffectTarget, LuaBehaviour);
FIELDS(EffectTarget, m_EffectId, m_AdjustPos, m_AwakeShow);
METHODS(EffectTarget, effect);

void EffectTarget::Wake() {
  LuaBehaviour::Wake();
  if (m_EffectId > 0) LoadEffect();
}

void EffectTarget::LoadEffect() {
  _effect = Helper::LoadEffect(m_EffectId, node);
  if (!_effect) return;
  _effect->SetLocalPosition(m_AdjustPos);
  _effect->SetActive(m_AwakeShow);
}

void EffectTarget::ShowEffect(float time) {
  SCRIPTED(EffectTarget, ShowEffect, time);
  if (!_effect) return;
  // Switching off first restarts an effect that is already visible.
  _effect->SetActive(false);
  _effect->SetActive(true);
  // Otherwise an older timer would end this showing early: after ShowEffect(5) and again
  // ShowEffect(5) at second 3, the effect hides at 8, not at 5.
  CancelCalls("HideEffect");
  CancelCalls("ShowEffectNoParam");
  if (time > 0) CallLater("HideEffect", time);
}

void EffectTarget::ShowEffectDelay(float delay, float time) {
  SCRIPTED(EffectTarget, ShowEffectDelay, delay, time);
  if (!_effect) return;
  // The scheduled call carries no arguments, so the duration waits here.
  _time = time;
  _effect->SetActive(false);
  CancelCalls("HideEffect");
  CancelCalls("ShowEffectNoParam");
  CallLater("ShowEffectNoParam", delay);
}

void EffectTarget::ShowEffectNoParam() {
  SCRIPTED(EffectTarget, ShowEffectNoParam);
  ShowEffect(_time);
}

void EffectTarget::HideEffect() {
  SCRIPTED(EffectTarget, HideEffect);
  if (!_effect) return;
  CancelCalls("ShowEffectNoParam");
  _effect->SetActive(false);
}

void EffectTarget::setEffectId(int effectId) {
  SCRIPTED(EffectTarget, setEffectId, effectId);
  if (effectId == m_EffectId) return;
  m_EffectId = effectId;
  Destroy(_effect);
  // An id below 1 loads nothing, and the empty reference then turns the other methods into no-ops.
  _effect = nullptr;
  if (effectId > 0) LoadEffect();
}
