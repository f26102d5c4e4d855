// What the other dancers do reaches the running match through the room. Between rounds it is dropped.
#include "client/model/player/role_manager.hpp"
#include "client/model/room/room.hpp"
#include "client/protocol/messages/matches.hpp"

using namespace Qm;

namespace {
bool IsOther(int usersn) { return usersn != RoleManager::Instance().UID(); }
void Tell(Handle game, const char* method, const std::vector<Value>& arguments) {
  if (Object* match = Handle::Find(game)) reflect::Call(match, method, arguments);
}
}  // namespace

void Room::GetGameNotesSameTriggerRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameNotesSameTriggerRes, ms);
  auto echo = Message::Read<CS_PacketRoomNotesSameTriggerRes>(ms);
  Tell(Game.handle(), "GetSameNotesTrigger", {echo->preusersn, echo->backusersn, echo->panding});
}

void Room::GetGameComboRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameComboRes, ms);
  auto echo = Message::Read<CS_PacketSendComboRes>(ms);
  if (IsOther(echo->usersn)) Tell(Game.handle(), "ShowCombo", {echo->usersn, echo->num});
}

void Room::GetGameShowTimeRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameShowTimeRes, ms);
  auto echo = Message::Read<CS_PacketSendShowtimeRes>(ms);
  if (IsOther(echo->usersn))
    Tell(Game.handle(), "OnShowTime", {echo->usersn, echo->order, echo->isok, echo->isfinal});
}

void Room::GetGameExpressionRes(const Bytes& ms) {
  SCRIPTED(Room, GetGameExpressionRes, ms);
  auto echo = Message::Read<CS_PacketSendFaceRes>(ms);
  if (IsOther(echo->usersn)) Tell(Game.handle(), "OnExpression", {echo->usersn, echo->faceid});
}
