/*
 * Corrects the fixed camera once a frame so that the panels at the sides cover no dancer. Step
 * puts the camera back on its fixed position, Measure takes the dancers' extent from there, and
 * CameraOffsetFor turns it into a shift aside and backwards. The shift is eased over several
 * frames and kept in `way`, which the next frame starts from.
 */
#include "client/game/rhythm/held_view.hpp"

#include "client/game/rhythm/dance_game.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(HeldView, Component);
FIELDS(HeldView, ranking, buttons);

namespace {
constexpr float kHead = 0.3f;  // half the width of a head with hair
constexpr float kTopOfName = 1.32f;
constexpr float kGap = 8;         // layout units, between words
constexpr float kFollows = 0.3f;  // seconds in which the view follows dancers who change places
}  // namespace

void HeldView::OnEnable() {
  static Ref<HeldView> shown;
  static std::once_flag once;
  // The callback is registered once for the whole run and reads the static `shown`, so a later
  // view takes over without a second registration.
  std::call_once(once, [] {  // runs after StageLift, before the name boards
    World::On(
        World::Phase::Animate, "the held view",
        [] {
          if (shown && shown->IsActive()) shown->Step();
        },
        2);
  });
  shown = this;
  isHeld = false;
}

void HeldView::Step() {
  const auto game = node->Get<DanceGame>();
  const auto control = CameraControl::Instance;
  const auto held = game && control ? control->FixedViewPosition() : std::nullopt;
  // Keeps last frame's state, so that the first held frame takes the wanted offset at once and
  // only later ones glide.
  const bool wasHeld = std::exchange(isHeld, held.has_value());
  if (!held) return;
  // Must come before Measure, which reads the camera's position. Otherwise last frame's offset
  // would enter the new measurement.
  control->node->SetPosition(*held);
  const Camera& camera = *control->MainCamera();
  const auto dancers = Measure(*game, camera);
  // With nobody to measure, the current offset stays.
  const Vector3 wanted = dancers ? CameraOffsetFor(*dancers, camera) : way;
  // A frame of 0.03 s covers a tenth of the remaining way. The cap at 1 stops a frame longer than
  // kFollows from overshooting.
  way = wasHeld ? Lerp(way, wanted, std::min(Time::Frame() / kFollows, 1.0f)) : wanted;
  control->node->SetPosition(*held + way);
}

std::optional<HeldView::DancerBounds> HeldView::Measure(const DanceGame& game, const Camera& camera) const {
  std::optional<DancerBounds> all;
  for (auto& [id, role] : game.m_Roles) {
    if (!role) continue;
    const Vector3 there = role->GetPosition() - camera.node->Position();
    const float x = glm::dot(there, camera.node->Right()), depth = glm::dot(there, camera.node->Forward());
    const auto board = role->NameBoard();
    const float words = board && board->nameLabel ? static_cast<float>(board->nameLabel->Width()) / 2 : 0;
    if (!all) all = DancerBounds{x, x, depth, words, words, 0};
    if (x < all->left) all->left = x, all->leftWords = words;
    if (x > all->right) all->right = x, all->rightWords = words;
    // The nearest dancer counts, as the same width fills more of the screen at a smaller depth.
    all->depth = std::min(all->depth, depth);
    const Vector3 name = role->GetPosition() + Vector3(0, kTopOfName, 0);
    all->top = std::max(all->top, camera.WorldToScreen(name).y * InterfaceRoot::PixelSize());
  }
  return all;
}

Vector3 HeldView::CameraOffsetFor(const DancerBounds& dancers, const Camera& camera) const {
  const Vector2 half = InterfaceRoot::Size() / 2.0f;
  // Layout units = `scale` * width / depth.
  const float scale = half.y * camera.viewport.height / std::tan(glm::radians(camera.fieldOfView) / 2);
  const float head = kHead * scale / dancers.depth;
  // Both sides are measured from the middle of the screen, hence the subtraction of half the
  // height. A panel that starts above the names takes no room from them.
  auto isBeside = [&](const Rect& part) { return part.y * half.y < dancers.top - half.y; };
  float left = -half.x, right = half.x;
  if (ranking->IsActive())
    if (const Rect part = ranking->BoundsIn(nullptr); isBeside(part)) left = (part.x + part.width) * half.y;
  if (buttons->IsActive())
    if (const Rect part = buttons->BoundsIn(nullptr); isBeside(part)) right = part.x * half.y;
  left += kGap + std::max(head, dancers.leftWords);
  right -= kGap + std::max(head, dancers.rightWords);
  // Steps back only if the dancers don't fit. Dancers 4 units apart, at scale 1000 with 500 layout
  // units free, need depth 8; from depth 6 the camera retreats by 2.
  const float depth = std::max(dancers.depth, (dancers.right - dancers.left) * scale / (right - left));
  // Sideways shifts that just bring the rightmost dancer to the right limit and the leftmost to
  // the left limit, at the new depth.
  const float least = dancers.right - right * depth / scale, most = dancers.left - left * depth / scale;
  // Takes the shift closest to zero within these limits. When the dancers fit exactly, rounding
  // may put `least` above `most`, which std::clamp doesn't allow, hence the std::min.
  const float aside = std::clamp(0.0f, std::min(least, most), most);
  return camera.node->Right() * aside - camera.node->Forward() * (depth - dancers.depth);
}
