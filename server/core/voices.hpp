#pragma once
// Access to the voice relay, for datagrams that reach it and players without a connection.
#include "server/core/session.hpp"

namespace Server {

// Sends `datagram` to the speaker's room, if the speaker may speak, within limits.
void PassVoice(Session& speaker, std::string_view datagram);

// Players may not speak unless a feature that handles this allows it.
struct SpeakPermissionQuery {
  bool& hasTheWord;
};

}  // namespace Server
