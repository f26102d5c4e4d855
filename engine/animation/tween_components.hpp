#pragma once
#include "engine/animation/fadeable.hpp"
#include "engine/common.hpp"

ENUM(TweenStyle, Once, Loop, PingPong);

// A tween described in a template. It plays when the object is shown, unless `playOnShow` is off.
class TweenComponent : public Component {
 public:
  float duration = 1, delay = 0;
  Curve curve;  // maps 0..1 to 0..1; without points, eases in and out
  TweenStyle style = TweenStyle::Once;
  bool playOnShow = true;

  CallbackList<> finished;
  void SetFinished(Callback<void()> callback) { finished.Set(std::move(callback)); }
  void PlayForward() { Play(true); }
  void PlayReverse() { Play(false); }
  void Play(bool forward);  // continues from the current factor
  void Rewind();            // stops at the start
  void Restart();           // plays from the start
  void Stop() { playing = false; }
  bool IsPlaying() const { return playing; }
  float Factor() const { return factor; }

  void OnEnable() override;
  void Update() override;

 protected:
  virtual void Apply(float t) = 0;

 private:
  void ApplyFactor();
  float factor = 0, waited = 0;
  bool forward = true, playing = false;
};

class TweenPosition : public TweenComponent {
 public:
  Vector3 from{0}, to{0};
  bool world = false;

 protected:
  void Apply(float t) override;
};

class TweenScale : public TweenComponent {
 public:
  Vector3 from{1}, to{1};

 protected:
  void Apply(float t) override;
};

class TweenRotation : public TweenComponent {
 public:
  Vector3 from{0}, to{0};  // degrees; may exceed a full turn

 protected:
  void Apply(float t) override;
};

class TweenAlpha : public TweenComponent {
 public:
  float from = 1, to = 1;

 protected:
  void Apply(float t) override;
};

class TweenColor : public TweenComponent {
 public:
  Color from, to;

 protected:
  void Apply(float t) override;
};
