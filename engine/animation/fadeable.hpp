#pragma once
#include "engine/base/math.hpp"

// Components that can fade (widgets, renderers), for tweens and animation clips.
class Fadeable {
 public:
  virtual ~Fadeable() = default;
  virtual float GetAlpha() const = 0;
  virtual void SetAlpha(float alpha) = 0;
  virtual Color GetTint() const { return Color().Faded(GetAlpha()); }
  virtual void SetTint(Color color) { SetAlpha(color.a); }
  virtual bool FadesChildren() const { return false; }  // true if alpha also applies to child nodes
};
