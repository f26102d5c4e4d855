// Forwards the other dancers' actions to the running match; drops them between rounds.
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/matches.hpp"

using namespace Qm;

FIELDS(Room, Game);
MAY_BE_NONE(Room, Game);

namespace {
// With a UID of 7, an echo from 7 is held back and one from 8 goes on to the match.
bool IsOtherPlayer(int usersn) { return usersn != RoleManager::Instance().UID(); }
}  // namespace

// Names two players and is passed on without the IsOtherPlayer test, so it reaches the match even
// if one of them is the local player.
void Room::GetGameNotesSameTriggerRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameNotesSameTriggerRes, ms);
  auto echo = Message::Read<CS_PacketRoomNotesSameTriggerRes>(ms);
  if (Game) Game->GetSameNotesTrigger(echo->preusersn, echo->backusersn, echo->panding);
}

void Room::GetGameComboRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameComboRes, ms);
  auto echo = Message::Read<CS_PacketSendComboRes>(ms);
  // Game is tested before it is used because it may be none; the message is read in either case,
  // then dropped.
  if (Game && IsOtherPlayer(echo->usersn)) Game->ShowCombo(echo->usersn, echo->num);
}

void Room::GetGameShowTimeRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameShowTimeRes, ms);
  auto echo = Message::Read<CS_PacketSendShowtimeRes>(ms);
  // The order and both flags go to the match unchanged, and a failed show time is forwarded like a
  // successful one.
  if (Game && IsOtherPlayer(echo->usersn))
    Game->OnShowTime(echo->usersn, echo->order, echo->isok, echo->isfinal);
}

void Room::GetGameExpressionRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameExpressionRes, ms);
  auto echo = Message::Read<CS_PacketSendFaceRes>(ms);
  if (Game && IsOtherPlayer(echo->usersn)) Game->OnExpression(echo->usersn, echo->faceid);
}
