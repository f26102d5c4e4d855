/*
 * Counts down in whole seconds and then opens the march window. OnUpdate feeds two clocks: _sec
 * ends every second, lowers the number on the label and is reset, while _total runs once over the
 * whole countdown and leads to StartGame.
 */
#include "client/couples/wedding/wedding_begin_anim.hpp"

CLASS(WeddingBeginAnim, UIWindow);
FIELDS(WeddingBeginAnim, _tipLabel, _time, _total, _sec);
RECORD(WeddingBeginAnim::Tick);
FIELDS(WeddingBeginAnim::Tick, _time, _totaltime, _break);

namespace {
constexpr int kCount = 2464;
}

// Returns true only in the call that reaches the total, then false until reset: with a total of 1
// and steps of 0.4, the third call returns true.
bool WeddingBeginAnim::Tick::update(float seconds) {
  if (_break) return false;
  _time += seconds;
  return _break = _time >= _totaltime;
}
void WeddingBeginAnim::Tick::reset() {
  _time = 0;
  _break = false;
}

void WeddingBeginAnim::OnOpen(Args pars) {
  SCRIPTED(WeddingBeginAnim, OnOpen, pars);
  UIWindow::OnOpen(pars);
  _tipLabel = GetChildComponent<Label>("Container/LabelTip");
  // Takes the length from _time before OnUpdate starts to lower it.
  _total = std::make_shared<Tick>(0.0f, static_cast<float>(_time));
  _sec = std::make_shared<Tick>(0.0f, 1.0f);
  ShowCountdown();
  StartUpdate();
}

void WeddingBeginAnim::ShowCountdown() { _tipLabel->SetText(Format(Helper::GetLanguage(kCount), _time)); }

bool WeddingBeginAnim::OnUpdate(float seconds) {
  SCRIPTED(WeddingBeginAnim, OnUpdate, seconds);
  if (!IsOpen()) return true;
  if (_sec->update(seconds)) {
    --_time;
    ShowCountdown();
    _sec->reset();
  }
  if (_total->update(seconds)) StartGame();
  return false;
}

void WeddingBeginAnim::StartGame() {
  SCRIPTED(WeddingBeginAnim, StartGame);
  // Deferred, because StartWedding closes all windows and this call comes from inside the window's
  // own OnUpdate.
  TimerManager::Instance().AddFarmeTimer(1, {this, &WeddingBeginAnim::StartWedding});
}

void WeddingBeginAnim::StartWedding(Args pars) {
  SCRIPTED(WeddingBeginAnim, StartWedding, pars);
  Qm::UIManager::CloseAllWindow();
  Qm::UIManager::OpenWindow("WeddingMarchWindow");
}

Routine WeddingBeginAnim::StartWedding() {
  SCRIPTED_ROUTINE(WeddingBeginAnim, StartWedding);
  co_await EndOfFrame();
  StartWedding(Args());
}
