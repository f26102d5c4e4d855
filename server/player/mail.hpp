#pragma once
// Parts of letters; Mail::Send is in players.hpp.
#include "server/player/players.hpp"

namespace Server::Mail {

constexpr std::size_t kMostLetters = 100, kMostBills = 20;

inline bool IsBill(const Qm::PacketNoteInfoLite& head) {  // a payment request, not an attachment
  return head.type == Qm::NOTE_TYPE::NOTE_TYPE_TAKE;
}

// Returns the head of a player's letter, without a title, which would look official: clients add one.
Qm::PacketNoteInfoLite MakeLetterHead(GameServer& server, int usersn, Qm::NOTE_TYPE type);
void Attach(Qm::PacketNoteInfoLite& head, int code, int count);
int ItemCodeOf(Qm::MONEYTYPE money);  // item code to attach; 0: letters cannot carry it

}  // namespace Server::Mail
