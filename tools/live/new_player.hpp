#pragma once
#include "client/protocol/enums.hpp"
#include "server/core/game_server.hpp"

// Players of tests and other tools begin as real ones do: by the avatar maker's request, in a look that
// shares a piece with their first bag. But they have been through the guide.
namespace NewPlayer {

// Throws when the server does not make her. Not for a job of the server.
void Make(GameServer& server, int usersn, const std::string& nick,
          Qm::GENDER gender = Qm::GENDER::GENDER_MALE);
void MeetsTheGuide(GameServer& server, int usersn);  // as on her first day

}  // namespace NewPlayer
