#pragma once
// Rules by kind of room. A feature defines its own kind at the top level of its source; the defaults, except
// `choose`, are those of a dance room:
//
//   const RoomKind kGardens{{ROOMKIND_WEDDING, ROOMKIND_VIP_WEDDING}, {.open = Open, .isHost = IsHost}};
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketGameStartReq;
struct CS_PacketRoomCreateReq;
}  // namespace Qm

namespace Server {

constexpr int kSmallRoom = 10, kBigRoom = 20;  // slots
constexpr int kFreeSingersSeat = 255;          // in a room's `ktvpos`; a taken seat holds a slot

struct KindRules {
  // Creating a room: `choose` only fills in settings, `open` does everything and seats the player. With
  // neither, players cannot create one.
  void (*choose)(Session&, const Qm::CS_PacketRoomCreateReq&, Qm::PacketRoomInfo& settings) = nullptr;
  Room& (*open)(Session&, const Qm::CS_PacketRoomCreateReq&) = nullptr;

  bool opensOnEntry = false;  // entering without a room number opens one

  int slots = kSmallRoom;
  bool hasWatchers = true;  // in the slots after the dancers'
  int singersSeats = 0;     // stage seats
  int company = 0;          // inhabitants who join the players; 0: as many as can dance
  std::optional<int> (*slotFor)(Room&, int usersn) = [](Room& room, int usersn) {
    const auto seat = room.MayDance(usersn) ? room.FreeSeat() : std::nullopt;
    return seat ? seat : room.FreeWatcherSlot();
  };

  bool isPrivate = false;   // by invitation only
  bool isDuel = false;      // one against one; the other slots are closed
  bool isRuled = true;      // the master may change settings and kick players
  bool hasRounds = true;    // false: no dance rounds, and no choice of mode or stage
  bool isArranged = false;  // players keep their slots
  bool (*keepsCompany)(Room&) = [](Room&) { return false; };             // inhabitants stay without players
  bool (*isHost)(Room&, int usersn) = [](Room&, int) { return false; };  // always has the master's rights
  bool (*outlivesMaster)(Room&) = [](Room&) { return true; };            // if so, another becomes master
  int (*secondsLeft)(Room&) = [](Room&) { return 0; };

  // Functions that run the kind's own rounds, in place of a dance round.
  void (*start)(Room&, Session&, const Qm::CS_PacketGameStartReq&) = nullptr;
  void (*report)(Room&, Session&, const Qm::PacketInGameEcho&) = nullptr;
  void (*finish)(Room&, Session&, bool isStopped) = nullptr;
};

struct RoomKind {
  RoomKind(std::initializer_list<Qm::ROOMKIND> kinds, KindRules rules);
  static const KindRules& Of(Qm::ROOMKIND kind);
  static const KindRules& Of(const Room& room) { return Of(room.info.roomkind); }
  static Room* OpenOnEntry(Session& player);  // null if no kind opens on entry
};

}  // namespace Server
