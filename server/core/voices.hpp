#pragma once
// Access to the voice relay, for datagrams that reach it and players without a connection.
#include "server/core/session.hpp"

namespace Server {

// To the others in the speaker's room, if he may speak there and does not send too much.
void PassVoice(Session& speaker, std::string_view datagram);

// Players may not speak unless a feature that handles this allows it.
struct WantsToSpeak {
  bool& hasTheWord;
};

}  // namespace Server
