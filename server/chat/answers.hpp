#pragma once
// What inhabitants say: sentences on a topic, and answers to players.
#include "server/core/session.hpp"

namespace Server {

// Sentences that a listener has heard already, by topic.
struct Heard {
  std::map<std::string, std::vector<std::size_t>> said;
};

// Returns a random sentence of a topic, whose text is split by "|". Repeats none until all were used.
std::string Sentence(GameServer& server, Heard& heard, const std::string& topic,
                     const std::string& nick = "");

bool Names(const std::string& line, const std::string& nick);  // "Piri's" names Piri, "spirits" does not

// Recognises some phrases, such as farewells; anything else gets a general answer. Inhabitants greet a player
// once a day.
std::string AnswerTo(Session& speaker, Session& me, const std::string& line, bool isVoice);

}  // namespace Server
