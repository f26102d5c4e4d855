// Defines the singing rooms: karaoke rooms, with turns, and anchors' rooms.
#include "client/protocol/messages/rooms.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"
#include "server/rooms/programmes.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;
using enum ROOMKIND;

namespace {

// Adds what both kinds of singing room share. It works on a copy and overwrites these fields, so a
// value that a caller passes for one of them is lost, while others, such as `open`, pass through.
KindRules SingingRules(KindRules rules) {
  rules.hasWatchers = false;
  rules.singersSeats = 4;
  rules.company = 2;
  rules.start = Karaoke::Start;
  rules.report = Karaoke::Report;
  rules.finish = Karaoke::Finish;
  return rules;
}

void FillSingingSettings(Session&, const CS_PacketRoomCreateReq&, PacketRoomInfo& settings) {
  settings.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
  settings.diff = Choices::kEasy;
}

// The appointment must come first, since OpenRoom refuses players who are not anchors.
Room& OpenStudio(Session& player, const CS_PacketRoomCreateReq&) {
  if (player.isInhabitant) Anchors::Appoint(player.server, player.usersn);  // inhabitants need no stars
  return Anchors::OpenRoom(player);
}

// Compares addresses, so only one session qualifies: the last in the list of inhabitants.
bool IsInhabitantAnchor(Session& me) { return &me == Inhabitants::All(me.server).back(); }

const RoomKind kKaraoke{{ROOMKIND_KTV}, SingingRules({.choose = FillSingingSettings})};
// `outlivesMaster` is a function because the answer depends on the room at that moment: it may go
// on without its master only if it has no anchor.
const RoomKind kStudio{{ROOMKIND_ANCHOR, ROOMKIND_ANCHOR_SENIOR},
                       SingingRules({.open = OpenStudio,
                                     .opensOnEntry = true,
                                     .slots = kBigRoom,
                                     .outlivesMaster = [](Room& room) { return !Anchors::Of(room); }})};
// The anchor's programme is limited by `isFor` to a single inhabitant; the karaoke programme has
// no such condition.
const Programmes kSinging{{.name = "server_room_karaoke", .stage = 3, .kind = ROOMKIND_KTV},
                          {.name = "server_room_anchor",
                           .stage = 3,
                           .company = 1,
                           .kind = ROOMKIND_ANCHOR,
                           .isFor = IsInhabitantAnchor}};

}  // namespace

}  // namespace Server
