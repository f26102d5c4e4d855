#pragma once
// What inhabitants say: sentences on a topic, and an answer to what they are told.
#include "server/core/session.hpp"

namespace Server {

// Of one who listens: which sentences she has heard, by topic.
struct Heard {
  std::map<std::string, std::vector<std::size_t>> said;
};

// A topic's sentences stand in one text, parted by "|". By chance, but none comes again before all others.
std::string Sentence(GameServer& server, Heard& heard, const std::string& topic,
                     const std::string& nick = "");

bool Names(const std::string& line, const std::string& nick);  // "Piri's turn" does, "high spirits" do not

// They know a few words, such as those of a farewell; to all others they say what fits any. Each greets a
// player once a day.
std::string AnswerTo(Session& speaker, Session& me, const std::string& line, bool isVoice);

}  // namespace Server
