#pragma once
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"

// Creates players for tests and tools as the game does: by the avatar maker's request, in a look that shares
// a piece with their first bag. They have already finished the guide.
namespace NewPlayer {

// Throws if the server refuses. Do not call it from a server job.
void Make(GameServer& server, int usersn, const std::string& nick,
          Qm::GENDER gender = Qm::GENDER::GENDER_MALE);
void MeetsTheGuide(GameServer& server, int usersn);  // the player begins the guide anew

}  // namespace NewPlayer
