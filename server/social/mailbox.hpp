#pragma once
#include "server/player/mail.hpp"

namespace Server::Mail {

// Out of the player's own box; none when it is not there.
std::shared_ptr<Kept::Letter> TakeOut(Session& player, int id);

}  // namespace Server::Mail
