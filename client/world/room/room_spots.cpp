// The spots of a social room, such as chairs, swings, the carousel and the pool.
#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/base/time.hpp"

using namespace Qm;
using enum SOCIAL_ROOM_POS;

void Room::OnRoomEnterPos(const Bytes& ms) { SCRIPTED(Room, OnRoomEnterPos, ms); }
void Room::OnRoomPushSwing(const Bytes& ms) { SCRIPTED(Room, OnRoomPushSwing, ms); }
void Room::UpdateQiuQian(int swing) { SCRIPTED(Room, UpdateQiuQian, swing); }

void Room::SendRoomEnterPos(SOCIAL_ROOM_POS pos, int point, Vector3 position, Vector3 dir) {
  SCRIPTED_STATIC(Room, SendRoomEnterPos, pos, point, position, dir);
  // Only one request may be under way. The flag is set after sending, so a request refused for
  // lack of swimwear does not block the next one.
  if (iswaitingenterposres) return;
  // Without a current room or an avatar of one's own, `me` is null and swimming is refused with
  // the same message.
  if (Role* me = current ? current->GetMyRole() : nullptr; pos == POS_SWIM && !(me && me->CheckCanSwim())) {
    Box::Tell(Texts::kNoSwimwear);
    return;
  }
  Client::Send<CS_PacketRoomEnterPosReq>([&](auto& request) {
    request.pos = pos;
    request.point = point;
    // Other spots are fully given by pos and point. Only the pool also needs a place and a
    // direction.
    if (pos != POS_SWIM) return;
    request.posx = position.x, request.posy = position.y, request.posz = position.z;
    request.dirx = dir.x, request.diry = dir.y, request.dirz = dir.z;
  });
  iswaitingenterposres = true;
}

// Both the kind of spot and the point must match, as the same point number can occur at several
// kinds.
bool Room::PlayerInPos(SOCIAL_ROOM_POS pos, int point) {
  SCRIPTED(Room, PlayerInPos, pos, point);
  for (std::size_t i = 0; i < Players.size(); ++i)
    if (Slot* slot = OccupiedSlot(i); slot && slot->pos == pos && slot->point == point) return true;
  return false;
}

// Motion of swings and carousel

void Room::SendRoomPosSpeedReq() {
  SCRIPTED_STATIC(Room, SendRoomPosSpeedReq);
  Client::Send<CS_PacketRoomPosSpeedReq>();
}

void Room::SendRoomPushSwing(int point) {
  SCRIPTED_STATIC(Room, SendRoomPushSwing, point);
  Client::Send<CS_PacketRoomPushSwingReq>([&](auto& request) { request.point = point; });
}

void Room::OnRoomPosSpeedRes(const Bytes& ms) {
  SCRIPTED(Room, OnRoomPosSpeedRes, ms);
  if (IsGaming() || !Scene) return;
  auto answer = Message::Read<CS_PacketRoomPosSpeedRes>(ms);
  if (const auto carousel = Scene->node->Get<ClipPlayer>(); carousel && answer->carousel) {
    carousel->SetTime({}, answer->carousel->turned);
    carousel->SetSpeed({}, answer->carousel->speed);
  }
  // The cycles come before the speeds, because SetQiuqianSpeed compares with currentqiuqianspeed
  // and would return early on an old value. The smaller of the two counts is the limit, so a short
  // or long list from the server stays within the arrays.
  for (int swing = 0; swing < std::min<int>(kSwings, std::ssize(answer->cycles)); ++swing) {
    currentqiuqianspeed.at(swing) = -1;  // forces an update
    // Stores the moment the cycle began. At game time 100 with 3 already elapsed this is 97, and
    // UpdateQiuqianPlayers gets the 3 back by subtracting.
    SwingStartTime.at(swing) = static_cast<float>(Time::Game()) - answer->cycles[swing];
  }
  for (auto& spot : answer->speeds) {
    if (spot->pos == POS_SWING) SetQiuqianSpeed(spot->point, spot->speed);
    if (spot->pos != POS_HORSE) continue;
    // Both routines are stopped first, so that a start and a stop never act on the carousel
    // together. Speed 1 starts it, and any other value stops it.
    Scene->StopRoutine("MumaStart");
    Scene->StopRoutine("MumaStop");
    Scene->StartRoutine(spot->speed == 1 ? "MumaStart" : "MumaStop");
  }
}

// A moving swing changes speed at its next cycle, a resting one at once.
void Room::SetQiuqianSpeed(int point, int speed) {
  SCRIPTED(Room, SetQiuqianSpeed, point, speed);
  if (point < 0 || point >= kSwings)
    return LogError(Format("A speed is dropped: there is no swing {0}", point));
  // Stored before the early return below, so that a moving swing still finds the speed at its next
  // cycle.
  nextqiuqianspeed.at(point) = speed;
  // With 1 shown, a new speed of 2 is only stored. With 0 shown, it takes effect now, as it does
  // after the -1 that OnRoomPosSpeedRes sets.
  if (const int shown = currentqiuqianspeed.at(point); shown > 0 || shown == speed || !Scene) return;
  UpdateQiuQian(point);
  const char* cycles = point == 0 ? "UpdateSwing1" : "UpdateSwing2";
  Scene->StopRoutine(cycles);  // may still run from the last ride, out of phase
  Scene->StartRoutine(cycles);
}

void Room::UpdateQiuqianPlayers(int id) {
  SCRIPTED(Room, UpdateQiuqianPlayers, id);
  Role* riders[2] = {};  // left and right
  // Points number the seats, two to a swing: point 3 is swing 3 / 2 = 1, seat 3 % 2 = 1, the right
  // one. Negative points must be excluded, because -1 / 2 is 0 in C++ and would pass for swing 0,
  // with -1 as index into riders.
  for (std::size_t i = 0; i < Players.size(); ++i)
    if (Slot* slot = OccupiedSlot(i);
        slot && slot->pos == POS_SWING && slot->point >= 0 && slot->point / 2 == id)
      riders[slot->point % 2] = GetRole(slot->baseinfo->usersn);
  // Someone still walking is dropped here, so a partner who already sits gets the clip for one
  // rider until this runs again.
  for (Role*& rider : riders)
    if (rider && rider->Controller()->mMoving) rider = nullptr;  // still walking there
  // Speed 0 selects clip 1, for example "L_qiuqian_01", and speed 2 selects clip 3.
  const int clip = currentqiuqianspeed.at(id) + 1;
  // Both riders get the same phase, measured from the swing's start, so a rider who joins late is
  // in step.
  const float phase = static_cast<float>(Time::Game()) - SwingStartTime.at(id);
  auto play = [&](Role* rider, const char* name) {
    rider->PlayAnimation(Format(name, clip), 0.2f, phase, 1, false);
  };
  if (riders[0] && riders[1]) {
    play(riders[0], "L_qiuqian_0{0}");
    play(riders[1], "R_qiuqian_0{0}");
  } else if (Role* alone = riders[0] ? riders[0] : riders[1]) {
    play(alone, "qiuqian_0{0}");
  }
}
