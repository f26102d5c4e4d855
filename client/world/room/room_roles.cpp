// The avatars of a room's slots, and whether they walk or fly.
#include "client/core/prefab_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/challenge/challenge_dace_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/properties.hpp"

FIELDS(Room, Scene, _roles, rolePos, roleAngles);
PROPERTIES(Room, _positions);
METHODS(Room, RoleAt, SetRoleAt);
METHODS(Role, Run);

namespace {
constexpr const char* kFlying = "flying";  // clip for moving; RoleMotion::FLY hovers

// Either moving clip counts, so an avatar that is under way stays under way when RolePlayIdleAnim
// switches it between walking and flying.
bool IsMoving(Role& role) { return role.IsPlayingAnim(kFlying) || role.IsPlayingAnim(RoleMotion::WALK); }
}  // namespace

// Empty slots and avatars without data are passed over, so a result that is not null has data. Of
// two avatars with the same id, the one in the lower slot is returned.
Maybe<Role> Room::GetRole(int id) {
  SCRIPTED(Room, GetRole, id);
  for (auto& role : _roles)
    if (role && role->Data() && role->Data()->ID == id) return role.get();
  return nullptr;
}

// Searches from the last slot backwards. If two avatars carry the player's own id, this returns
// the one in the higher slot, whereas GetRole returns the other.
Maybe<Role> Room::GetMyRole() {
  SCRIPTED(Room, GetMyRole);
  int self = RoleManager::Instance().UID();
  for (auto role = _roles.rbegin(); role != _roles.rend(); ++role)
    if (*role && (*role)->Data() && (*role)->Data()->ID == self) return role->get();
  return nullptr;
}

bool Room::RoleHasWing(int userSn) {
  SCRIPTED(Room, RoleHasWing, userSn);
  // GetRole matches only avatars that have data, so Data() needs no check of its own here.
  Role* role = GetRole(userSn);
  return role && role->Data()->CanFly();  // backpacks use the same slot
}

// The ids come in slot order. An avatar that exists but whose node is inactive is left out.
std::vector<int> Room::GetShowingRoleIds() {
  SCRIPTED(Room, GetShowingRoleIds);
  std::vector<int> ids;
  for (auto& role : _roles)
    if (role && role->Data() && role->node->IsActive()) ids.push_back(role->Data()->ID);
  return ids;
}

// An index out of range gives null, just like an empty slot, so callers can probe without knowing
// how many slots there are. SetRoleAt is stricter: at() throws there.
Maybe<Role> Room::RoleAt(int index) {
  return index >= 0 && index < std::ssize(_roles) ? _roles[index].get() : nullptr;
}
void Room::SetRoleAt(int index, Role* role) { _roles.at(index) = role; }

// Creating and removing avatars. Scripts decide the players' places.

void Room::UpdateRoles() { SCRIPTED(Room, UpdateRoles); }
void Room::RoomWalkRes(const Bytes& ms) { SCRIPTED(Room, RoomWalkRes, ms); }
void Room::OnRoomAddExpRes(const Bytes& ms) { SCRIPTED(Room, OnRoomAddExpRes, ms); }

bool Room::TryCreateRole(int index, int slot) {
  SCRIPTED(Room, TryCreateRole, index, slot);
  return false;
}

// The bubble and the entries in rolePos and roleAngles go first, since they need the avatar, and
// its node is destroyed after that. The maps are keyed by the object's Id(), not by the player's
// id in its data. The slot is emptied last, so that RoleAt reports it free again.
void Room::TryRemoveRole(int index) {
  SCRIPTED(Room, TryRemoveRole, index);
  Role* role = RoleAt(index);
  if (!role) return;
  Upstairs::ShowChatBubble(role, false);
  rolePos.erase(role->Id());
  roleAngles.erase(role->Id());
  Destroy(role->node);
  _roles.at(index) = nullptr;
}

void Room::ClearRoles() {
  SCRIPTED(Room, ClearRoles);
  // TryRemoveRole returns early for empty slots, so a room that is partly filled needs no special
  // care.
  for (int index = 0; index < kAvatars; ++index) TryRemoveRole(index);
}

void Room::CreateRoles() {
  SCRIPTED(Room, CreateRoles);
  // Set before the avatars are made, because placing them may need it: UpdateChallenger reads its
  // positions from Scene.
  Scene = SceneManager::Instance().CurrentController();
  UpdateRoles();
}

bool Room::TryCreateNpcRole(int index, int slot) {
  SCRIPTED(Room, TryCreateNpcRole, index, slot);
  // A taken slot is refused, so repeated calls do not put a second avatar on top of the first.
  if (index < 0 || index >= kDancers || RoleAt(index) || !Is(Qm::ROOMKIND::ROOMKIND_CHALLENGE)) return false;
  auto data = ChallengeDaceMgr::Ins().TryCreateNpcRole();
  if (!data) return false;
  Role* role =
      PrefabManager::Load(data->Name, "Avatar/Role", RoleManager::Instance().RoleRoot())->Add<Role>();
  role->SetData(data, false, false);
  Upstairs::ShowChatBubble(role, true);
  role->ShowName(true, false);
  // The slot is filled last, once the avatar has its data, bubble and name.
  SetRoleAt(index, role);
  return true;
}

void Room::UpdateChallenger() {
  SCRIPTED(Room, UpdateChallenger);
  // The challenger is placed only when it has just been created. A later call finds slot 1 taken,
  // gets false and leaves the avatar where it stands.
  if (TryCreateNpcRole(1, 1)) _roles[1]->SetPosition(Scene->positions.at(1)->Position());
}

void Room::ResetCamera() {
  if (CameraControl::Instance) CameraControl::Instance->Reset();
}

// Flying

bool Room::IsRolePlayIdleAnim(Role* role) {
  SCRIPTED(Room, IsRolePlayIdleAnim, role);
  // SwitchFly asks this first, so that a change of fly state does not break off some other clip.
  return role && (IsMoving(*role) || role->IsPlayingAnim(RoleMotion::FLY) ||
                  role->IsPlayingAnim(RoleMotion::STANDBY) || role->IsPlayingAnim(""));
}

void Room::RolePlayIdleAnim(Role* role) {
  SCRIPTED(Room, RolePlayIdleAnim, role);
  if (!role || !role->Data()) return;
  RoleData& data = *role->Data();
  // Flying needs both the ability and the room's consent through IsPlayerFly. For the player's own
  // avatar, mFlyState must agree as well, so it walks while that state is anything but STATE_FLY.
  const bool flies = data.CanFly() && IsPlayerFly(data.ID) &&
                     (data.ID != RoleManager::Instance().UID() || data.mFlyState == Qm::FLY_STATE::STATE_FLY);
  const char* moving = flies ? kFlying : RoleMotion::WALK;
  const char* resting = flies ? RoleMotion::FLY : RoleMotion::STANDBY;
  // Keeps motion and rest apart: an avatar that plays WALK and may now fly goes on with kFlying,
  // while one in STANDBY changes to FLY.
  role->PlayAnimation(IsMoving(*role) ? moving : resting, 0.2f, 0, 1, false);
}

void Room::SwitchFly(int userSn, Qm::FLY_STATE state) {
  SCRIPTED(Room, SwitchFly, userSn, state);
  // The slot takes the new state even if the player has no avatar at the moment.
  if (Slot* slot = SlotOf(userSn)) slot->flystate = state;
  Role* role = GetRole(userSn);
  if (!role) return;
  // Must precede RolePlayIdleAnim, which reads mFlyState to choose the clip for the player's own
  // avatar.
  role->Data()->mFlyState = state;
  if (IsRolePlayIdleAnim(role)) RolePlayIdleAnim(role);
}

void Room::SendRoomFlyState(Qm::FLY_STATE state) {
  SCRIPTED_STATIC(Room, SendRoomFlyState, state);
  Client::Send<Qm::CS_PacketRoomFlyStateReq>([&](auto& request) { request.state = state; });
}

void Room::OnRoomFlyState(const Bytes& ms) {
  SCRIPTED(Room, OnRoomFlyState, ms);
  auto answer = Message::Read<Qm::CS_PacketRoomFlyStateRes>(ms);
  // Answers about the player's own state are not applied here, nor are failed ones or those that
  // arrive during a game.
  if (!IsGaming() && answer->res == Qm::ret_error_code::ERROR_NONE &&
      answer->usersn != RoleManager::Instance().UID())
    SwitchFly(answer->usersn, answer->state);
}
