/*
 * Plays the start of a journey: making an avatar, then trying out the square with its news, bench,
 * bag and rides. MakeAnAvatar ends when CommunityWindow shows, which is where WalkAboutTown
 * begins. Taps are followed by waits for their effect, such as a window or a change in the
 * avatar's data, so a tap without effect makes Player::Until throw. The order counts, since later
 * steps start from the view and the clothes that earlier ones left.
 */
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/person_tap.hpp"
#include "engine/base/time.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "tools/journey/double_tap.hpp"
#include "tools/journey/journeys.hpp"

namespace {

// Avoids avatars in the way: a tap on one would open its menu.
void TapPlace(Player& player, const std::string& mark) {
  Camera& camera = *Camera::Main();
  const Vector2 middle(camera.WorldToScreen(player.WaitFor(mark)->Position()));
  // What the mark's middle hits is the measure: a spot beside it counts only if it hits the same
  // node, so the tap still means this place.
  const auto place = Physics::Pick(camera, middle);
  Vector2 point = middle;
  // Leaves the tried spot in `point`. As any_of stops at the first success, that is the spot
  // tapped below.
  auto isFree = [&](float aside) {
    point = middle + Vector2(aside, 0);
    const auto hit = Physics::Pick(camera, point);
    return hit && place && hit->node == place->node &&
           !PersonTap::Find(camera.ScreenRay(point), hit->distance);
  };
  // Tries the nearest spots first and all of them again on each frame, as avatars move. If the
  // middle is at x = 400 and both 400 and 420 are blocked, 380 is next.
  player.Until("a free spot at " + mark,
               [&] { return std::ranges::any_of(std::array{0, 20, -20, 40, -40, 70, -70}, isFree); });
  player.Tap(point);
}

Role& OwnRole() {
  Role* me = RoleManager::Instance().Self();
  if (!me) throw std::runtime_error("the player's avatar is not there");
  return *me;
}

void OpenBag(Player& player) {
  player.Tap("CommunityWindow/BottomRight/BagWindow");
  player.WaitFor("BagWindow");
  player.Seconds(0.5);
}

}  // namespace

void MakeAnAvatar(Player& player) {
  const std::string page = "CreateRoleWindow/Right/Page/";
  player.WaitFor(page + "Things/View/Grid/Choice2");
  player.Seconds(1);
  player.Shot("make_avatar");
  player.Tap(page + "Clothes");
  player.Tap(page + "Things/View/Grid/Choice2");
  // Takes five digits from the clock: 1234567890123 / 1000 % 100000 gives "Juno 67890".
  player.Type(page + "Name", Format("Juno {0}", Time::Utc() / 1000 % 100000));  // a free name
  player.Seconds(0.5);
  player.Shot("clothes");
  // Measured before the first tap, since the button may be gone by the second.
  const Vector2 done = Player::PointOf(player.WaitFor(page + "Done"));
  player.Tap(page + "Done");
  TapBlindly(player, done);  // taps again, like a hasty player
  player.WaitFor("CommunityWindow");
}

void WalkAboutTown(Player& player) {
  player.Seconds(3);
  player.Shot("square");
  player.Tap("CommunityWindow/TopLeft/News");
  player.Seconds(0.5);
  player.Shot("news");
  player.Tap("DynamicActivityWindow/Board/Close");
  // TapPlace looks only at the scene, not at windows in front of it, so the news must be gone
  // first.
  player.Until("the news closed", [&] { return !player.Sees("DynamicActivityWindow"); });
  TapPlace(player, "seat_bench_10");
  player.Until("sitting on the bench", [] { return OwnRole().IsPlayingAnim(RoleMotion::SIT1); });
  player.Seconds(0.5);

  OpenBag(player);
  player.Shot("bag");
  // Compared with the coat worn afterwards, so the test needs no item number, only that the second
  // choice differs from what is worn.
  int coat = OwnRole().Data()->GetAvatar(RolePart::Coat);
  player.Tap("BagWindow/Right/Page/Things/View/Grid/Choice2");
  player.Until("other clothes", [&] { return OwnRole().Data()->GetAvatar(RolePart::Coat) != coat; });
  player.Seconds(0.5);
  player.Shot("changed");
  player.Tap("BagWindow/TopLeft/Back");
  player.WaitFor("CommunityWindow");

  player.Drag({700, 300}, {200, 300});
  player.Seconds(1);
  player.Shot("harbour_side");
  // Two drags of 600 pixels to the right undo the 500 to the left and go 700 beyond.
  player.Drag({200, 300}, {800, 300});
  player.Drag({200, 300}, {800, 300});
  player.Seconds(1);
  player.Shot("pool_side");

  OpenBag(player);
  player.Tap("BagWindow/Right/Page/Rides");
  player.Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
  player.Until("a ride", [] { return OwnRole().MountID() != 0; });
  player.Seconds(1);
  player.Shot("ride");
  player.Tap("BagWindow/TopLeft/Back");
  player.WaitFor("CommunityWindow");
  player.Drag({700, 300}, {450, 300});
  TapPlace(player, "positions_6");
  // `start` is taken after the tap's frames have run, so the avatar must cover more than 2 units
  // from there, not from where it stood before the tap.
  player.Until("the ride there", [start = OwnRole().GetPosition()] {
    return glm::distance(OwnRole().GetPosition(), start) > 2;
  });
}
