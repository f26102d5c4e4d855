#pragma once
#include "client/protocol/records/rooms.hpp"
#include "server/player/players.hpp"

namespace Server::Pets {

// What Bag::Give does with a pet: the first of a kind moves in, each further one is resolved into things.
void Give(GameServer& server, int usersn, int code, int count);
// The pet taken along adds its skill to a round's rewards, learns from it and gets hungrier.
void JoinRound(GameServer& server, Qm::PacketRecord& record);

}  // namespace Server::Pets
