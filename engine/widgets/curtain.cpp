#include "engine/graphics/cover.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/image.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"

namespace {

// On an opaque image, such as a window's backdrop: while it fills the screen, nothing behind it is drawn.
// Several may be active; the one that counts is found anew each frame.
class Curtain : public Component {
 public:
  void OnEnable() override { hung.push_back(this); }
  void OnDisable() override {
    std::erase(hung, this);
    Cover::front = {};
  }

  static void FindFront() {
    Cover front;
    for (auto* curtain : hung)
      if (const Cover cover = curtain->Covers(); cover.camera && (!front.camera || cover > front))
        front = cover;
    Cover::SetFront(front);
  }

 private:
  // Returns an empty Cover unless the image is opaque and fills the screen.
  Cover Covers() const {
    constexpr float kSolid = 0.999f;
    const auto image = node->Get<Image>();
    const auto camera = InterfaceCamera::For(node);
    const auto eye = camera ? camera->GetCamera() : nullptr;
    if (!image || !image->IsActive() || !eye || !eye->IsActive() || eye->viewport != Rect{0, 0, 1, 1})
      return {};
    const auto panel = image->GetPanel();
    if (!panel || !panel->ClipsOfContent()->empty() || !image->GetTexture() || image->GetMaterial() ||
        image->FinalAlpha() < kSolid)
      return {};
    const auto corners = image->WorldCorners();
    for (int i = 0; i < 4; ++i) {
      const Vector3 at = eye->WorldToViewport(corners[static_cast<std::size_t>(i)]);
      const bool isRight = i > 1, isUpper = i == 1 || i == 2;
      if ((isRight ? at.x < 1 : at.x > 0) || (isUpper ? at.y < 1 : at.y > 0)) return {};
    }
    return {eye.get(), panel->OrderOfContent()};
  }

  static inline std::vector<Curtain*> hung;
};

const bool joined = [] {
  constexpr int kAfterWidgets = 20;
  World::On(World::Phase::Late, "curtains", Curtain::FindFront, kAfterWidgets);
  return true;
}();

}  // namespace

CLASS(Curtain, Component);
