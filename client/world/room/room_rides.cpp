// Passengers: a player whose mount has seats can carry others.
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/avatar/role.hpp"

using namespace Qm;

namespace {

// Ids of texts. The words for kWouldRatherWalk, kAskAgainIn and kLetYouOff pass through Format,
// which puts in a nick or the seconds left; the others are shown as they are.
constexpr int kWouldRatherWalk = 8406, kAskAgainIn = 8407, kLetYouOff = 8408, kTheyAreBusy = 8409,
              kYouAreBusy = 8410, kTheyHaveToGetUp = 8411, kGetUpFirst = 8412, kComeCloser = 8424;

int Self() { return RoleManager::Instance().UID(); }

// Returns false so that a condition can show its reason and fail in one expression.
bool Refuse(int text) {
  TopUI::Instance().ShowTip(text);
  return false;
}

// False for a while after a refusal or after being let off.
bool MayAskAgain(const std::map<int, unsigned>& refusals, int usersn, const char* pauseKey) {
  auto refusal = refusals.find(usersn);
  if (refusal == refusals.end()) return true;
  // Signed 64-bit arithmetic lets the result fall below zero once the pause is over. With a
  // refusal at 1000 and a pause of 60, left is 15 at 1045, which shows the tip, and 0 at 1060,
  // which allows asking again.
  const std::int64_t left =
      std::int64_t{refusal->second} + Helper::GetGlobalConfig(pauseKey) - Client::Instance().ServerTime();
  if (left > 0) TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kAskAgainIn), left));
  return left <= 0;
}

}  // namespace

// Measured in steps, five to a unit: avatars 2 units apart are 10 steps apart. If either avatar is
// missing the result is 0, which counts as near.
float Room::GetDistance(int usersn1, int usersn2) {
  SCRIPTED(Room, GetDistance, usersn1, usersn2);
  constexpr float kStepsPerUnit = 5;
  Role *one = GetRole(usersn1), *other = GetRole(usersn2);
  // World positions, since seated avatars have the seat as parent.
  return one && other ? kStepsPerUnit * glm::distance(one->node->Position(), other->node->Position()) : 0;
}

bool Room::IsNearEnoughToRide(int usersn) {
  return GetDistance(Self(), usersn) <=
             static_cast<float>(Helper::GetGlobalConfig("MOUNT_INVITATION_DISTANCE")) ||
         Refuse(kComeCloser);
}

// Both players must be neither frozen, as during a gesture in pairs, nor seated. The other player
// is checked first, and the first failure ends the check, so at most one tip appears.
bool Room::CheckCanDrive(int usersn) {
  SCRIPTED(Room, CheckCanDrive, usersn);
  auto isFree = [this](int id, int frozenText, int seatedText) {
    Role* role = GetRole(id);
    // Without an avatar there is nothing to check, so the player counts as free.
    if (!role) return true;
    if (role->frozen()) return Refuse(frozenText);
    return !SlotOf(id) || SlotOf(id)->pos == SOCIAL_ROOM_POS::POS_NONE || Refuse(seatedText);
  };
  return isFree(usersn, kTheyAreBusy, kTheyHaveToGetUp) && isFree(Self(), kYouAreBusy, kGetUpFirst);
}

// Each check shows its own tip and stops the chain, so the player reads one reason at a time. The
// pause comes last and is mentioned only if nothing else is in the way.
void Room::InvitePassenger(int usersn) {
  SCRIPTED(Room, InvitePassenger, usersn);
  if (IsNearEnoughToRide(usersn) && CheckCanDrive(usersn) &&
      MayAskAgain(passengerInviteRejectTime, usersn, "REFUSE_INVITE_MOUNTS_CD"))
    Client::Send<CS_PacketInviteHidemeReq>([&](auto& request) { request.walkersn = usersn; });
}

// The opposite of InvitePassenger: here usersn is the driver. The pause comes from a separate map,
// so a declined invitation does not stop the player from asking for a ride.
void Room::RequestPassenger(int usersn) {
  SCRIPTED(Room, RequestPassenger, usersn);
  if (CheckCanDrive(usersn) && IsNearEnoughToRide(usersn) &&
      MayAskAgain(passengerKickTime, usersn, "KICK_MOUNTS_RIDE_CD"))
    Client::Send<CS_PacketHideAppReq>([&](auto& request) { request.driversn = usersn; });
}

void Room::KickPassenger(int usersn) {
  SCRIPTED(Room, KickPassenger, usersn);
  Client::Send<CS_PacketHideKickReq>([&](auto& request) { request.usersn = usersn; });
}

void Room::PassengerOff() {
  SCRIPTED(Room, PassengerOff);
  Client::Send<CS_PacketHideOffReq>();
}

void Room::OnRoomHideUpdateRes(const Bytes& ms) { SCRIPTED(Room, OnRoomHideUpdateRes, ms); }
void Room::OnRoomHideInviteRes(const Bytes& ms) { SCRIPTED(Room, OnRoomHideInviteRes, ms); }

void Room::OnRoomHideInviteRespRes(const Bytes& ms) {
  SCRIPTED(Room, OnRoomHideInviteRespRes, ms);
  auto answer = Message::Read<CS_PacketInviteHideResponsRes>(ms);
  if (answer->driversn == Self() && answer->res == ret_error_code::ERROR_NONE && !answer->agree) {
    const auto walker = SlotOf(answer->walkersn);
    // A walker who already has a driver did not simply decline, so the tip uses other words.
    const bool rides = walker && walker->driversn;
    const auto words =
        rides ? Helper::GetLanguage("room_rides_elsewhere") : Helper::GetLanguage(kWouldRatherWalk);
    TopUI::Instance().ShowTip(Format(words, answer->respnick));
    // Stored under the walker's id, where InvitePassenger looks it up; server time matches the
    // clock in MayAskAgain.
    passengerInviteRejectTime[answer->walkersn] = Client::Instance().ServerTime();
  } else if (answer->walkersn == Self()) {
    Helper::CheckServerErrorCode(answer->res);
  }
}

void Room::OnRoomHideKickRes(const Bytes& ms) {
  SCRIPTED(Room, OnRoomHideKickRes, ms);
  auto answer = Message::Read<CS_PacketHideKickRes>(ms);
  if (answer->walkersn == Self() && answer->res == ret_error_code::ERROR_NONE) {
    TopUI::Instance().ShowTip(Format(Helper::GetLanguage(kLetYouOff), answer->drivernick));
    // Stored under the driver's id, because RequestPassenger asks by driver.
    passengerKickTime[answer->driversn] = Client::Instance().ServerTime();
  } else if (answer->driversn == Self()) {
    Helper::CheckServerErrorCode(answer->res);
  }
}

// Reports only the result of the player's own request to ride.
void Room::OnRoomHideAppRes(const Bytes& ms) {
  SCRIPTED(Room, OnRoomHideAppRes, ms);
  Helper::CheckServerErrorCode(Message::Read<CS_PacketHideAppRes>(ms)->res);
}
