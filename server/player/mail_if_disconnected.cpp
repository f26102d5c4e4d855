/*
 * Holds letters in the session's notes until the fate of the connection is known: a sign of life
 * discards them, and the player's leaving writes them.
 */
#include "server/player/mail_if_disconnected.hpp"

#include "server/core/handlers.hpp"

namespace Server {

namespace {

struct PendingLetters {
  std::vector<std::function<void()>> writes;
};

void DropPendingLetters(Session& player, const SignOfLife&) {
  player.notes.Of<PendingLetters>().writes.clear();
}

void SendPendingLetters(Session& player) {
  // Empties the list before the first call, so that no letter is written twice.
  for (auto& write : std::exchange(player.notes.Of<PendingLetters>().writes, {})) write();
}

const Handlers kUnheard{When(DropPendingLetters), OnPlayerLeaving(SendPendingLetters)};

}  // namespace

void MailIfDisconnected(Session& player, std::function<void()> write) {
  if (!player.isInhabitant) player.notes.Of<PendingLetters>().writes.push_back(std::move(write));
}

}  // namespace Server
