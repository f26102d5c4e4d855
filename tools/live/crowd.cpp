/*
 * Fills the square with simulated players and counts those the client knows. Wander sends a walk
 * request and schedules itself again, so the strolling goes on without further calls.
 */
#include "tools/live/crowd.hpp"

#include <random>

#include "client/protocol/messages/social_rooms.hpp"
#include "server/player/players.hpp"
#include "server/town/square.hpp"
#include "tools/live/live_game.hpp"

namespace {

void Wander(Server::Session& player) {
  // One generator with a fixed seed serves the whole crowd, so its series of numbers is the same
  // in each run.
  static std::mt19937 chance(1);
  auto between = [](float low, float high) { return std::uniform_real_distribution(low, high)(chance); };
  player.Ask<Qm::CS_PacketRoomWalkReq>(0, [&](auto& walk) {
    walk.posx = between(-18, 18);
    walk.posz = between(-13, -4);
  });
  player.After(between(5, 20), Wander);
}

}  // namespace

void Crowd::AddPlayers(GameServer& server, int people) {
  for (int i = 0; i < people; ++i)
    server.Do([&] {
      // The session needs its character before it arrives and walks.
      auto& player = server.Admit(kFirstNumber + i);
      Server::Players::Make(player, Format("Dancer {0}", i + 1));
      Server::Square::Arrive(player, true);
      Wander(player);
    });
}

int Crowd::CountPlayersWithPosition() {
  // Asks the client's script, not the server, so it shows who has reached the client; a person
  // without a goal adds 0.
  return LiveGame::Lua(
             "local n = 0 for _, person in pairs(People.known) do n = n + (person.goal and 1 or 0) end "
             "return n")
      .To<int>();
}
