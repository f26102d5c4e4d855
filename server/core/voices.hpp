#pragma once
// The voice relay's entry, for datagrams that reach it and for players without a connection.
#include "server/core/session.hpp"

namespace Server {

// Sends `datagram` to the speaker's room, if the speaker may speak, within limits.
void RelayVoice(Session& speaker, std::string_view datagram);

// Asks whether a player may speak. Features that handle it set `hasTheWord`; otherwise nobody may.
struct SpeakPermissionQuery {
  bool& hasTheWord;
};

}  // namespace Server
