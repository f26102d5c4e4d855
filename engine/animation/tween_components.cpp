/*
 * Plays tweens described by fields: Update moves a factor between 0 and 1, a curve shapes it, and
 * the subclass's Apply turns the result into a position, scale, rotation, alpha or tint.
 * Direction, style and delay decide how the factor moves and what happens at its ends. Play
 * continues from the present factor, while Restart goes through Rewind, which also clears the
 * delay already waited.
 */
#include "engine/animation/tween_components.hpp"

CLASS(TweenComponent, Component);
FIELDS(TweenComponent, duration, delay, curve, style, playOnShow);
METHODS(TweenComponent, SetFinished, PlayForward, PlayReverse, Play, Rewind, Restart, Stop, IsPlaying,
        Factor);
CLASS(TweenPosition, TweenComponent);
FIELDS(TweenPosition, from, to, world);
CLASS(TweenScale, TweenComponent);
FIELDS(TweenScale, from, to);
CLASS(TweenRotation, TweenComponent);
FIELDS(TweenRotation, from, to);
CLASS(TweenAlpha, TweenComponent);
FIELDS(TweenAlpha, from, to);
CLASS(TweenColor, TweenComponent);
FIELDS(TweenColor, from, to);

void TweenComponent::OnEnable() {
  if (playOnShow) Restart();
}

void TweenComponent::Play(bool ahead) {
  forward = ahead;
  playing = true;
  SetEnabled(true);
}

void TweenComponent::Rewind() {
  playing = false;
  waited = 0;
  forward = true;
  factor = 0;
  // Shows the start value at once, even while a delay is still to come.
  ApplyFactor();
}

void TweenComponent::Restart() {
  Rewind();
  playing = true;
}

void TweenComponent::ApplyFactor() {
  // Without a curve, factor 0.25 becomes about 0.16 and 0.5 stays 0.5.
  Apply(curve.points.empty() ? factor * factor * (3 - 2 * factor) : curve.At(factor));
}

void TweenComponent::Update() {
  if (!playing) return;
  if (waited < delay) {
    waited += Time::Frame();
    if (waited < delay) return;
  }
  // A duration of zero or less covers the whole range in one step.
  float step = duration > 0 ? Time::Frame() / duration : 1;
  factor += forward ? step : -step;
  bool over = factor > 1 || factor < 0 || duration <= 0;
  if (over && style == TweenStyle::Loop) {
    // Keeps the overshoot: 1.1 goes on from 0.1, and in reverse -0.1 goes on from 0.9.
    factor -= std::floor(factor);
  } else if (over && style == TweenStyle::PingPong) {
    // Mirrors the overshoot at the end it passed: 1.1 becomes 0.9 and -0.1 becomes 0.1.
    factor = factor > 1 ? 2 - factor : -factor;
    forward = !forward;
  }
  factor = Clamp01(factor);
  ApplyFactor();
  // The exact comparison works because Clamp01 has set a factor beyond the range to exactly 0 or
  // 1.
  if (style != TweenStyle::Once || factor != (forward ? 1.0f : 0.0f)) return;
  // Cleared before the callbacks, so that one of them can start the tween again.
  playing = false;
  finished.Run(Component::StepName("finished"));
}

void TweenPosition::Apply(float t) {
  Vector3 now = from + (to - from) * t;
  world ? node->SetPosition(now) : node->SetLocalPosition(now);
}
void TweenScale::Apply(float t) { node->SetLocalScale(from + (to - from) * t); }
// Interpolates the angles themselves, so 0 to 720 makes two full turns; quaternions would see no
// difference between the ends.
void TweenRotation::Apply(float t) { node->SetLocalAngles(from + (to - from) * t); }
void TweenAlpha::Apply(float t) {
  if (const auto fadeable = node->Get<Fadeable>()) fadeable->SetAlpha(from + (to - from) * t);
}
void TweenColor::Apply(float t) {
  if (const auto fadeable = node->Get<Fadeable>()) fadeable->SetTint(::Lerp(from, to, t));
}
