#pragma once
// The way into the voice relay, for datagrams that came to it and for those who have no line.
#include "server/core/session.hpp"

namespace Server {

// To the others in the speaker's room, if he has the word there and does not send too much.
void PassVoice(Session& speaker, std::string_view datagram);

// Nobody has the word, unless a feature that hears this gives it to him.
struct WantsToSpeak {
  bool& hasTheWord;
};

}  // namespace Server
