#include "server/player/mail_if_disconnected.hpp"

#include "server/core/handlers.hpp"

namespace Server {

namespace {

struct PendingWrites {
  std::vector<std::function<void()>> writes;
};

void DropWrites(Session& player, const SignOfLife&) { player.notes.Of<PendingWrites>().writes.clear(); }

void RunWrites(Session& player) {
  for (auto& write : std::exchange(player.notes.Of<PendingWrites>().writes, {})) write();
}

const Handlers kUnheard{When(DropWrites), OnPlayerLeaving(RunWrites)};

}  // namespace

void MailIfDisconnected(Session& player, std::function<void()> write) {
  if (!player.isInhabitant) player.notes.Of<PendingWrites>().writes.push_back(std::move(write));
}

}  // namespace Server
