// Requests to walk, sit down or wave are the same in a room and on the square.
#include "server/rooms/social/movement.hpp"
#include "server/town/square.hpp"

namespace Server {

namespace {

template <class Request>
Handler InRoomOrSquare(void (*inRoom)(Room&, Session&, const Request&),
                       void (*onSquare)(Session&, const Request&)) {
  return On<Request>([=](Session& player, const Request& request) {
    Room* room = Rooms::Of(player);
    if (!room) return onSquare(player, request);
    if (player.isInhabitant || player.notes.Of<InRooms::Arrival>().isThere) inRoom(*room, player, request);
  });
}

const Handlers kSteps{InRoomOrSquare(InRooms::Walk, Square::Walk),
                      InRoomOrSquare(InRooms::TakeSpot, Square::Sit),
                      InRoomOrSquare(InRooms::Act, Square::Act)};

}  // namespace

}  // namespace Server
