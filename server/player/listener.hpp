#pragma once
// Player events for features, by hooks:
//
//   const PlayerListener kPets{{.getsPet = Pets::Give}};
//
// The player may be offline. For online players see When (server/core/handlers.hpp).
#include "client/protocol/enums.hpp"
#include "server/core/listener.hpp"

namespace Qm {
struct PacketUserInfo;
}

namespace Server {

class GameServer;

struct PlayerHooks {
  void (*isShown)(GameServer&, int usersn, Qm::PacketUserInfo&) = nullptr;  // fills in what others see
  void (*getsPet)(GameServer&, int usersn, int code, int count) = nullptr;
  void (*rises)(GameServer&, int usersn, int levels) = nullptr;
  void (*gathers)(GameServer&, Qm::RANK_TYPE what, int usersn, int points) = nullptr;  // `points`: new total
  void (*spends)(GameServer&, int usersn, int diamonds) = nullptr;  // once they cannot be refunded any more
  void (*buys)(GameServer&, int usersn) = nullptr;
  void (*brings)(GameServer&, int usersn, int newcomer) = nullptr;  // `newcomer` used the player's code
};
using PlayerListener = Listener<PlayerHooks>;

}  // namespace Server
