/*
 * Counts the free inhabitants first, and searches the duel rooms for another player with the same
 * last address only when five or fewer are left.
 */
#include "server/rooms/rivals.hpp"

#include "server/rooms/kinds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

bool Rivals::IsRivalAvailable(Session& player) {
  constexpr int kLastOnes = 5;
  GameServer& server = player.server;
  const int free = Inhabitants::CountFree(server);
  if (free > kLastOnes) return true;
  const std::string home = server.accounts.LastAddressOf(player.usersn);
  auto isNeighbour = [&](Session* one) {
    return one && one != &player && !one->isInhabitant && server.accounts.LastAddressOf(one->usersn) == home;
  };
  // With none free the answer is false at once; with 1 to 5, one such neighbour in a duel room is
  // enough to refuse.
  return free && std::ranges::none_of(Rooms::All(server), [&](Room* room) {
           return RoomKind::Of(*room).isDuel && std::ranges::any_of(room->sessions, isNeighbour);
         });
}

}  // namespace Server
