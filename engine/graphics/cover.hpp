#pragma once
#include "engine/graphics/batch.hpp"
#include "engine/graphics/camera.hpp"

// Something opaque that fills the screen, such as a window's backdrop. It hides cameras of lower order, and
// in its own camera all of lower draw order. Hidden objects are not drawn, nor count as visible.
struct Cover {
  Ref<Camera> camera;
  DrawOrder order = 0;

  bool operator>(const Cover& other) const {
    return std::pair(camera->order, order) > std::pair(other.camera->order, other.order);
  }

  static Cover front;
  static inline std::set<int> still;  // ids of cameras replaced by a still image
  static bool Hides(const Camera& behind) {
    return still.contains(behind.Id()) || (front.camera && behind.order < front.camera->order);
  }
  static bool Hides(const Camera& by, DrawOrder order) {
    return front.camera.get() == &by && order < front.order;
  }

  // True if data cached for drawing can be freed, as it was not used for `frames` frames. Not while a cover
  // hides the scene: rebuilding all at once would take a long frame.
  static bool MayFree(std::int64_t drawn, int frames);
  static void SetFront(const Cover& cover);
};
inline Cover Cover::front;
