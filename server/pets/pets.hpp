#pragma once
#include "client/protocol/records/rooms.hpp"
#include "server/player/players.hpp"

namespace Server::Pets {

// Called by Bag::Give for pets: adds the first of a kind, and turns further ones into items.
void Give(GameServer& server, int usersn, int code, int count);
// The pet taken along adds its skill to a round's rewards, learns from it and gets hungrier.
void EarnInRound(GameServer& server, Qm::PacketRecord& record);

}  // namespace Server::Pets
