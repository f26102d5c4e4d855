#pragma once
// What letters consist of; Mail::Send is in players.hpp.
#include "server/player/players.hpp"

namespace Server::Mail {

constexpr std::size_t kMostLetters = 100, kMostBills = 20;

inline bool IsBill(const Qm::PacketNoteInfoLite& head) {  // a request to pay, not a thing to take
  return head.type == Qm::NOTE_TYPE::NOTE_TYPE_TAKE;
}

// The head of a letter that a player sends. Clients write its title: a player's words there would look like
// the game's.
Qm::PacketNoteInfoLite From(GameServer& server, int usersn, Qm::NOTE_TYPE type);
void Attach(Qm::PacketNoteInfoLite& head, int code, int count);
int CodeOf(Qm::MONEYTYPE money);  // to attach it; 0: letters bring none of that kind

}  // namespace Server::Mail
