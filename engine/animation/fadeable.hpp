#pragma once
#include "engine/base/math.hpp"

// Implemented by what can be faded (widgets, renderers): Tween::Fade, TweenAlpha and TweenColor reach it.
class Fadeable {
 public:
  virtual ~Fadeable() = default;
  virtual float GetAlpha() const = 0;
  virtual void SetAlpha(float alpha) = 0;
  virtual Color GetTint() const { return Color().Faded(GetAlpha()); }
  virtual void SetTint(Color color) { SetAlpha(color.a); }
  virtual bool FadesChildren() const { return false; }  // then a fade needs not go deeper
};
