#pragma once
#include "server/player/mail.hpp"

namespace Server::Mail {

// Removes the letter from the box; null if missing.
std::shared_ptr<Kept::Letter> RemoveLetter(Session& player, int id);

}  // namespace Server::Mail
