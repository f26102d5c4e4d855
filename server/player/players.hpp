#pragma once
// What every feature needs of a player, whether there or away. Each change tells the player by itself.
#include "server/core/game_server.hpp"
#include "server/player/kept.hpp"

namespace Server {

// A message for somebody who may be away.
template <class Push>
void Tell(GameServer& server, int usersn, std::function<void(Push&)> fill = nullptr) {
  if (Session* player = server.FindPlayer(usersn)) player->Send<Push>(std::move(fill));
}

namespace Players {
Qm::PacketBaseInfo& Make(Session& player, const std::string& nick);  // with what everybody starts with
Qm::PacketBaseInfo& Base(GameServer& server, int usersn);            // refuses when there is no such player
}  // namespace Players

namespace Wallet {
void Give(GameServer& server, int usersn, Qm::MONEYTYPE money, std::int64_t amount);
void Pay(Session& player, Qm::MONEYTYPE money, std::int64_t amount, Qm::ret_error_code tooLittle);
}  // namespace Wallet

namespace Bag {
Qm::PacketItemInfo* Find(GameServer& server, int usersn, int code);
void Give(GameServer& server, int usersn, int code, int count);
void Take(Session& player, int code, int count, Qm::ret_error_code tooFew);
}  // namespace Bag

namespace Dots {
void Light(GameServer& server, int usersn, Qm::REDPOINT point);
}

namespace Mail {
void Send(GameServer& server, int usersn, Qm::PacketNoteInfoLite head, const std::string& text);
}

}  // namespace Server
