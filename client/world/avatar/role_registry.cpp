// RoleManager's avatars, here because model/ does not know Role.
#include "client/model/player/role_manager.hpp"
#include "client/world/avatar/role.hpp"

// Stores the avatar's handle and not a pointer; GetRole looks the handle up at each call. A second
// avatar with the same uid replaces the first entry. The role must not be null.
void RoleManager::AddRole(int uid, Role* role) {
  SCRIPTED(RoleManager, AddRole, uid, role);
  roles[uid] = role->handle;
}

Maybe<Role> RoleManager::GetRole(int uid) {
  SCRIPTED(RoleManager, GetRole, uid);
  auto found = roles.find(uid);
  return found == roles.end() ? nullptr : static_cast<Role*>(Handle::Find(found->second));
}

Maybe<Role> RoleManager::Self() {
  SCRIPTED(RoleManager, Self);
  return GetRole(selfUid);
}

// The entry goes even if its avatar can no longer be found.
void RoleManager::DestroyRole(int uid) {
  SCRIPTED(RoleManager, DestroyRole, uid);
  if (Role* role = GetRole(uid)) Destroy(role->node);
  roles.erase(uid);
}

// Null clears the extra avatar.
void RoleManager::SetExtra(Role* role) {
  SCRIPTED(RoleManager, SetExtra, role);
  extra = role ? role->handle : Handle();
}
Maybe<Role> RoleManager::Extra() {
  SCRIPTED(RoleManager, Extra);
  return static_cast<Role*>(Handle::Find(extra));
}
