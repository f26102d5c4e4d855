/*
 * Declares a window driven by a queue: callers push entries with addEffect, and OnUpdate takes
 * them off the front, keeping the one in play in currentEff while totalTime is measured against
 * its destroySec.
 */
#pragma once
#include <deque>

#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class Label;
class Sprite;
class TweenPosition;
class TweenScale;

// Plays notices one after the other above everything: an effect, a count and a short text.
class EffectWindow : public UIWindow {
 public:
  class EffThing : public Object {
   public:
    EffThing() = default;
    EffThing(int effId, int count, float destroySec, std::string noticeStr)
        : effId(effId), count(count), destroySec(destroySec), noticeStr(std::move(noticeStr)) {}
    int effId = 0, count = 0;
    // How long the effect stays before OnUpdate removes it; entries behind it wait at least this
    // long.
    float destroySec = 0;
    std::string noticeStr;
  };

  void OnOpen(Args pars) override;
  bool OnUpdate(float time) override;
  void addEffect(std::shared_ptr<EffThing> eff);
  void onTwnPosFinished();
  void cbSetWidth(Args pars);
  void callbackHide(Args pars);

 private:
  static constexpr int kLayer = 7;  // layer in the overlay
  Ref<Node> effGO;
  std::deque<std::shared_ptr<EffThing>> effs;
  Held<EffThing> currentEff;
  bool isPlaying = false;
  float totalTime = 0;
  Ref<Label> countEffLab, noticeLab;
  Ref<TweenPosition> effTwnPos;
  Ref<TweenScale> effTwnScale;
  Ref<Sprite> noticeSpr;
};
