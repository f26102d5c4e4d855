#pragma once
#include "server/player/mail.hpp"

namespace Server::Mail {

// Removes it from the player's own box; null if missing.
std::shared_ptr<Kept::Letter> TakeOut(Session& player, int id);

}  // namespace Server::Mail
