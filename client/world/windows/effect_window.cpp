/*
 * Shows queued notices one at a time. addEffect appends to effs, and OnUpdate either ages the
 * running effect until destroySec is over or takes the next entry and starts its effect, count and
 * tweens. The labels keep their own time: the end of the position tween starts a timer that hides
 * them.
 */
#include "client/world/windows/effect_window.hpp"

#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(EffectWindow, UIWindow);
RECORD(EffectWindow::EffThing);
FIELDS(EffectWindow::EffThing, effId, count, destroySec, noticeStr);

void EffectWindow::OnOpen(Args pars) {
  SCRIPTED(EffectWindow, OnOpen, pars);
  countEffLab = GetChildComponent<Label>("lab_count_eff");
  effTwnPos = countEffLab->node->Get<TweenPosition>();
  effTwnScale = countEffLab->node->Get<TweenScale>();
  effTwnPos->SetFinished({this, &EffectWindow::onTwnPosFinished});
  noticeLab = GetChildComponent<Label>("lab_notice");
  noticeSpr = GetChildComponent<Sprite>("lab_notice/Sprite");
  Root->SetLayerOfTree(kLayer);
  StartUpdate();
}

bool EffectWindow::OnUpdate(float time) {
  SCRIPTED(EffectWindow, OnUpdate, time);
  if (isPlaying) {
    totalTime += time;
    if (totalTime > currentEff->destroySec) {
      DestroyNow(effGO.get());
      isPlaying = false;
    }
    return false;
  }
  // Resetting here gives the next notice its full destroySec; it starts at the earliest one update
  // after the last one ended.
  totalTime = 0;
  if (effs.empty()) return false;
  currentEff = effs.front();
  effs.pop_front();
  effGO = Helper::LoadEffect(currentEff->effId, Root.get());
  if (effGO) effGO->SetLayerOfTree(kLayer);
  isPlaying = true;
  countEffLab->SetText(Format("x{0}", currentEff->count));
  for (TweenComponent* tween : std::initializer_list<TweenComponent*>{effTwnPos.get(), effTwnScale.get()}) {
    tween->Rewind();
    tween->PlayForward();
  }
  noticeLab->node->SetActive(false);
  if (!currentEff->noticeStr.empty()) {
    noticeLab->SetText(currentEff->noticeStr);
    // The label stays hidden for a frame so that cbSetWidth can measure the new text: a width of
    // 200 makes the sprite 250 wide.
    TimerManager::Instance().AddFarmeTimer(1, {this, &EffectWindow::cbSetWidth});
  }
  return false;
}

void EffectWindow::addEffect(std::shared_ptr<EffThing> eff) {
  SCRIPTED(EffectWindow, addEffect, eff);
  effs.push_back(eff);
}

void EffectWindow::onTwnPosFinished() {
  SCRIPTED(EffectWindow, onTwnPosFinished);
  // Count and text hide 2 s after the position tween ends, whatever destroySec says.
  TimerManager::Instance().AddTimer(2, {this, &EffectWindow::callbackHide});
}

void EffectWindow::cbSetWidth(Args pars) {
  SCRIPTED(EffectWindow, cbSetWidth, pars);
  constexpr int kMargin = 50;
  if (!noticeLab) return;
  noticeSpr->SetWidth(noticeLab->Width() + kMargin);
  noticeLab->node->SetActive(true);
}

void EffectWindow::callbackHide(Args pars) {
  SCRIPTED(EffectWindow, callbackHide, pars);
  if (countEffLab) countEffLab->SetText("");
  if (noticeLab) noticeLab->node->SetActive(false);
}
