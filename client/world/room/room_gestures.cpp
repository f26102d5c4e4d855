// Gestures of a room's avatars: alone, at a spot, and in pairs.
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"

using namespace Qm;

namespace {
// False for own gestures, already shown, and during a round.
bool ShouldShowGesture(int usersn) { return !Room::IsGaming() && usersn != RoleManager::Instance().UID(); }
}  // namespace

void Room::SendRoomTakePos(int action) {
  SCRIPTED_STATIC(Room, SendRoomTakePos, action);
  Client::Send<CS_PacketRoomSnsActionReq>([&](auto& request) { request.action = action; });
}

void Room::OnRoomTakePosRes(const Bytes& ms) { SCRIPTED(Room, OnRoomTakePosRes, ms); }

void Room::SendRoomAction(int action) {
  SCRIPTED_STATIC(Room, SendRoomAction, action);
  Client::Send<CS_PacketRoomPushWaterReq>([&](auto& request) { request.op = action; });
}

void Room::OnRoomAction(const Bytes& ms) {
  SCRIPTED(Room, OnRoomAction, ms);
  auto notice = Message::Read<CS_PacketRoomPushWaterRes>(ms);
  Role* role = ShouldShowGesture(notice->usersn) ? GetRole(notice->usersn) : nullptr;
  if (role && !role->Controller()->mMoving) role->TakeActionOnPos(notice->op);
}

// Gestures in pairs. Both clips are made for one place, so the giver's avatar moves to the receiver's.

void Room::playInteractAnim(int itemCode, int sourcesn, int targetsn) {
  SCRIPTED(Room, playInteractAnim, itemCode, sourcesn, targetsn);
}

void Room::SetInteractivePos(Role* sc, Role* tg) {
  SCRIPTED(Room, SetInteractivePos, sc, tg);
  if (!sc || !tg) return;
  for (Role* role : {sc, tg}) {
    if (!role->frozen()) role->Frozen(0);  // a second call would save the interaction's clip as its motion
    rolePos[role->Id()].push_back(role->GetPosition());
    roleAngles[role->Id()].push_back(role->GetRotation());
  }
  tg->setRotation(Vector3(0));
  sc->SetPosition(tg->GetPosition());
  sc->setRotation(Vector3(0));
}

// Returns the avatar to its place before the first of overlapping interactions. UpdateRoles then moves it if
// its player has been given another place.
void Room::RecoverRolePos(Role* role) {
  SCRIPTED(Room, RecoverRolePos, role);
  if (!role || !role->frozen()) return;
  if (auto angles = roleAngles.extract(role->Id())) role->setRotation(angles.mapped().front());
  auto places = rolePos.extract(role->Id());
  if (!places) return;
  role->SetPosition(places.mapped().front());
  role->UnFrozen();
  role->DelAllHangings();
  UpdateRoles();
}

void Room::ClearInteractData() {
  SCRIPTED(Room, ClearInteractData);
  rolePos.clear();
  roleAngles.clear();
}
