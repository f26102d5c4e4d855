#pragma once
// What differs between the kinds of rooms. Whoever has a kind of its own fills in its row, at the top level
// of its source; all that it leaves out is as in a room for dancing:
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
  // Opening one. Most kinds only choose what is played there; `open` does all of it, and seats who asks.
  // Where both are missing, nobody may.
  void (*choose)(Session&, const Qm::CS_PacketRoomCreateReq&, Qm::PacketRoomInfo& settings) = nullptr;
  Room& (*open)(Session&, const Qm::CS_PacketRoomCreateReq&) = nullptr;

  bool opensOnEntry = false;  // its owner enters it by no number, and finds it open

  int slots = kSmallRoom;
  bool hasWatchers = true;  // in all slots behind the dancers'
  int singersSeats = 0;     // on its stage
  int company = 0;          // inhabitants who join the people there; 0: as many as can dance
  std::optional<int> (*slotFor)(Room&, int usersn) = [](Room& room, int usersn) {
    const auto seat = room.MayDance(usersn) ? room.FreeSeat() : std::nullopt;
    return seat ? seat : room.FreeWatcherSlot();
  };

  bool isPrivate = false;   // nobody comes who was not brought or invited
  bool isDuel = false;      // one against one; the other slots are closed
  bool isRuled = true;      // its master may change what is played, and who is there
  bool hasRounds = true;    // for its master to start, in a mode and on a stage of his choice
  bool isArranged = false;  // each has a place of his own, and keeps it
  bool (*keepsCompany)(Room&) = [](Room&) { return false; };             // also while no person is there
  bool (*isHost)(Room&, int usersn) = [](Room&, int) { return false; };  // rules it, whoever is the master
  bool (*outlivesMaster)(Room&) = [](Room&) { return true; };            // another takes his place
  int (*secondsLeft)(Room&) = [](Room&) { return 0; };

  // In place of a dance
  void (*start)(Room&, Session&, const Qm::CS_PacketGameStartReq&) = nullptr;
  void (*report)(Room&, Session&, const Qm::PacketInGameEcho&) = nullptr;
  void (*finish)(Room&, Session&, bool isStopped) = nullptr;
};

struct RoomKind {
  RoomKind(std::initializer_list<Qm::ROOMKIND> kinds, KindRules rules);
  static const KindRules& Of(Qm::ROOMKIND kind);
  static const KindRules& Of(const Room& room) { return Of(room.info.roomkind); }
  static Room* OpenOnEntry(Session& player);  // none where no kind does
};

}  // namespace Server
