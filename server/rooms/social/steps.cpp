// Requests to walk, sit down or wave are the same in a room and on the square.
#include "server/rooms/social/movement.hpp"
#include "server/town/square.hpp"

namespace Server {

namespace {

template <class Request>
Handler Wherever(void (*inRoom)(Room&, Session&, const Request&),
                 void (*onSquare)(Session&, const Request&)) {
  return On<Request>([=](Session& player, const Request& request) {
    if (Room* room = Rooms::Of(player))
      inRoom(*room, player, request);
    else
      onSquare(player, request);
  });
}

const Handlers kSteps{Wherever(InRooms::Walk, Square::Walk), Wherever(InRooms::TakeSpot, Square::Sit),
                      Wherever(InRooms::Act, Square::Act)};

}  // namespace

}  // namespace Server
