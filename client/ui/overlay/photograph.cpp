/*
 * Copies the screen at the end of the frame while the overlay's camera is off, and hands the
 * texture to a callback. A scope object switches the camera off and on again.
 */
#include "client/ui/overlay/photograph.hpp"

#include "client/ui/overlay/touch_effects.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"

CLASS(Photograph, Object);
METHODS(Photograph, Take);

namespace {

class ScopedOverlayHider {
 public:
  ScopedOverlayHider() { Show(false); }
  ~ScopedOverlayHider() {
    Show(true);
    // Scripts hide the touch effects before a screenshot, and expect them to be shown again after it.
    if (const auto effects = TopTouchEffect::Instance()) effects->node->Parent()->SetActive(true);
  }
  ScopedOverlayHider(const ScopedOverlayHider&) = delete;
  ScopedOverlayHider& operator=(const ScopedOverlayHider&) = delete;

 private:
  static void Show(bool on) {
    if (const auto eye = World::Find("/TopUI/Camera")) eye->Need<Camera>()->SetEnabled(on);
  }
};

}  // namespace

Routine Photograph::Take(Callback<void(std::shared_ptr<Texture>)> show) {
  // Lives across the wait and the callback, so the overlay returns only after show has run.
  const ScopedOverlayHider alone;
  co_await EndOfFrame();
  show(Screen::Copy());
}
