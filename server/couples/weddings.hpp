#pragma once
// Wedding rooms. An engaged couple pays for its garden once, and may open it until its time is over. The two
// have the first two slots, whoever is there; guests watch, and some of them help.
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketRoomCreateReq;
}

namespace Server::Weddings {

bool IsKind(Qm::ROOMKIND kind);
inline bool Is(const Room& room) { return IsKind(room.info.roomkind); }
int CoupleOf(Room& room);             // whose wedding it is
bool IsHost(Room& room, int usersn);  // one of the two
int SecondsLeft(Room& room);          // 0 for rooms of other kinds
std::optional<int> SlotFor(Room& room, int usersn);

// For one of an engaged couple, who gets seated. Whoever comes second finds the room open.
Room& OpenRoom(Session& player, const Qm::CS_PacketRoomCreateReq& request);
void Close(GameServer& server, int couple);  // everybody is put out

}  // namespace Server::Weddings
