#pragma once
#include "engine/graphics/batch.hpp"
#include "engine/graphics/camera.hpp"

// How far something that fills the screen hides what lies behind it, as the cloth of a window hides the town:
// cameras below its own, and of its own what has a lower draw order. None of that is drawn, nor counts as
// seen.
struct Cover {
  Ref<Camera> camera;
  DrawOrder order = 0;

  bool operator>(const Cover& other) const {
    return std::pair(camera->order, order) > std::pair(other.camera->order, other.order);
  }

  static Cover front;
  static inline std::set<int> still;  // ids of cameras that draw nothing, since a picture stands for theirs
  static bool Hides(const Camera& behind) {
    return still.contains(behind.Id()) || (front.camera && behind.order < front.camera->order);
  }
  static bool Hides(const Camera& by, DrawOrder order) {
    return front.camera.get() == &by && order < front.order;
  }

  // What was made to draw somebody can go when they have not been drawn for so many frames. Who stands behind
  // a window comes back all at once, so that would be a long frame.
  static bool Forgets(std::int64_t drawn, int frames);
  static void Hang(const Cover& cover);  // the front of this frame
};
inline Cover Cover::front;
