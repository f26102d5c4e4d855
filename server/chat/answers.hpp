#pragma once
// Sentences of inhabitants: on a topic, and in answer to players.
#include "server/core/session.hpp"

namespace Server {

// Sentences that a listener has heard already, by topic.
struct HeardSentences {
  std::map<std::string, std::vector<std::size_t>> said;
};

// Returns a random sentence of a topic, whose text is split by "|". Repeats none until all were used.
std::string PickSentence(GameServer& server, HeardSentences& heard, const std::string& topic,
                         const std::string& nick = "");

bool MentionsName(const std::string& line, const std::string& nick);  // "Piri": in "Piri's", not in "spirits"

// Recognises some phrases, such as farewells; anything else gets a general answer. Inhabitants greet a player
// once a day.
std::string AnswerTo(Session& speaker, Session& me, const std::string& line, bool isVoice);

}  // namespace Server
