// What a room knows of its avatars. It stands here, because model/ does not know what an avatar is.
#include "client/model/player/role_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"

FIELDS(Room, Scene);

// Passes over empty places and avatars that have no data yet; the first match counts, and null
// means no match.
Role* Room::GetRole(int id) {
  SCRIPTED(Room, GetRole, id);
  for (auto& role : _roles)
    if (role && role->Data() && role->Data()->ID == id) return role.get();
  return nullptr;
}

// Searches from the end, so that of several avatars with the player's id the one added last to the
// list is found.
Role* Room::GetMyRole() {
  SCRIPTED(Room, GetMyRole);
  int self = RoleManager::Instance().UID();
  for (auto role = _roles.rbegin(); role != _roles.rend(); ++role)
    if (*role && (*role)->Data() && (*role)->Data()->ID == self) return role->get();
  return nullptr;
}

bool Room::RoleHasWing(int userSn) {
  SCRIPTED(Room, RoleHasWing, userSn);
  Role* role = GetRole(userSn);
  // GetRole only returns avatars with data, so Data() needs no check here.
  return role && role->Data()->GetAvatar(IndependentPart::Wing) != 0;
}

std::vector<int> Room::GetShowingRoleIds() {
  SCRIPTED(Room, GetShowingRoleIds);
  std::vector<int> ids;
  for (auto& role : _roles)
    if (role && role->Data() && role->node->IsActive()) ids.push_back(role->Data()->ID);
  return ids;
}
