// What a room for singing is: a karaoke room, in which all take turns, or an anchor's.
#include "client/protocol/messages/rooms.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/kinds.hpp"

namespace Server {

using namespace Qm;
using enum ROOMKIND;

namespace {

KindRules ForSinging(KindRules rules) {
  rules.hasWatchers = false;
  rules.singersSeats = 4;
  rules.company = 2;
  rules.start = Karaoke::Start;
  rules.report = Karaoke::Report;
  rules.finish = Karaoke::Finish;
  return rules;
}

void ChooseSinging(Session&, const CS_PacketRoomCreateReq&, PacketRoomInfo& settings) {
  settings.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
  settings.diff = Choices::kEasy;
}

Room& OpenStudio(Session& player, const CS_PacketRoomCreateReq&) {
  if (player.isInhabitant) Anchors::Appoint(player.server, player.usersn);  // the town has always one
  return Anchors::OpenRoom(player);
}

const RoomKind kKaraoke{{ROOMKIND_KTV}, ForSinging({.choose = ChooseSinging})};
const RoomKind kStudio{{ROOMKIND_ANCHOR, ROOMKIND_ANCHOR_SENIOR},
                       ForSinging({.open = OpenStudio, .slots = kBigRoom, .outlivesMaster = [](Room& room) {
                                     return !Anchors::Of(room);  // it closes
                                   }})};

}  // namespace

}  // namespace Server
