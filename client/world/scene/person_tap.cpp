/*
 * Works out which other player a tap is meant for: by the name board, by a ray against the body,
 * or by the seat that was hit. The three searches share one filtered list of avatars, built anew
 * for every call, and answer with the player's ID or 0. Offer then takes the ID found.
 */
#include "client/world/scene/person_tap.hpp"

#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"

CLASS(PersonTap, Object);

namespace {
// Bodies are hit-tested as stacked spheres.
constexpr float kHeights[] = {0.45f, 0.8f, 1.15f}, kRadius = 0.28f;

// Seated avatars are children of the scene's seats.
std::vector<Role*> OthersInSight() {
  auto& roles = RoleManager::Instance();
  auto others = roles.RoleRoot()->AllInChildren<Role>();
  if (const auto scene = SceneManager::Instance().CurrentController())
    std::ranges::copy(scene->node->AllInChildren<Role>(), std::back_inserter(others));
  // Dropping avatars without data here lets the searches read `Data()->ID` unchecked.
  std::erase_if(others, [&](const Role* role) {
    const auto eye = Camera::Main();
    return !role->node->IsActive() || !role->Data() || role->Data()->ID == roles.UID() ||
           (eye && !eye->Sees(role->node->layer));
  });
  return others;
}

// True for players on swings and beds: a tap there is for the seat, to push the swing or lie down, too.
bool IsTapForSeat(const Role& role) {
  using enum Qm::SOCIAL_ROOM_POS;
  const bool sits = role.node->Parent() != RoleManager::Instance().RoleRoot();  // false on the way there
  return sits && role.player && (role.player->pos == POS_SWING || role.player->pos == POS_HOUSE_BED);
}

}  // namespace

int PersonTap::PlayerWithNameAt(Vector2 finger) {
  for (Role* role : OthersInSight())
    if (const auto board = role->NameBoard(); board && board->IsNameAt(finger)) return role->Data()->ID;
  return 0;
}

int PersonTap::Find(const Ray& ray, float nearerThan) {
  int found = 0;
  for (Role* role : OthersInSight()) {
    if (IsTapForSeat(*role)) continue;
    // The centres are 0.35 apart and the spheres 0.56 across, so they overlap and cover heights
    // from 0.17 to 1.43.
    for (float height : kHeights) {
      const Vector3 centre = role->node->Position() + Vector3(0, height, 0);
      // Distance along the ray to the point closest to the centre, which needs a direction of unit
      // length.
      const float along = glm::dot(centre - ray.origin, ray.direction);
      if (along < 0 || along - kRadius > nearerThan || glm::distance(ray.At(along), centre) > kRadius)
        continue;
      // Later spheres must beat this distance, so the nearest player wins. A centre 5 units ahead
      // counts as 4.72 and still beats scenery hit at 4.8.
      nearerThan = along - kRadius;
      found = role->Data()->ID;
    }
  }
  return found;
}

int PersonTap::PlayerOnSeat(const Node& seat) {
  for (const Role* role : OthersInSight())
    if (role->node->Parent() == &seat && !IsTapForSeat(*role)) return role->Data()->ID;
  return 0;
}

bool PersonTap::Offer(int usersn, Vector2 finger) {
  SCRIPTED_STATIC(PersonTap, Offer, usersn, finger);
  return false;
}
