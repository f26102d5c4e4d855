#include "server/chat/answers.hpp"

#include "engine/base/look.hpp"
#include "server/core/chance.hpp"
#include "server/core/days.hpp"
#include "server/player/players.hpp"

namespace Server {

namespace {

struct Acquaintance : HeardSentences {
  int greetedOn = 0;  // day of the latest greeting
};
struct Acquaintances {  // per inhabitant
  std::map<int, Acquaintance> by;
};

// Returns a line in lower case, with single blanks and no letter twice in a row: "Byeee!!" is " bye ". Phones
// type curly apostrophes.
std::string NormalizeText(const std::string& line) {
  std::string plain = " ";
  for (char letter : LowerUnicode(Replace(Replace(line, "'", ""), "\xe2\x80\x99", ""))) {
    const bool isLetter = static_cast<signed char>(letter) < 0 || (letter >= 'a' && letter <= 'z');
    if (const char next = isLetter ? letter : ' '; plain.back() != next) plain += next;
  }
  return plain.back() == ' ' ? plain : plain + ' ';
}

bool ContainsPhrase(GameServer& server, const std::string& line, const char* words) {
  const std::string all = server.catalogue.Text(words);
  return std::ranges::any_of(Split(all, '|'), [&](auto phrase) {
    return line.find(NormalizeText(std::string(phrase))) != line.npos;
  });
}

// Returns the topic of the answer. A hello is a greeting only in a short line.
const char* TopicOf(GameServer& server, Acquaintance& her, const std::string& line) {
  constexpr std::ptrdiff_t kGreeting = 3;  // most words in a greeting
  const std::string plain = NormalizeText(line);
  const bool isShort = std::ssize(Words(plain)) <= kGreeting;
  auto has = [&](const char* words) { return ContainsPhrase(server, plain, words); };
  const bool asks = line.find('?') != line.npos || has("server_heard_question");
  const bool isGlad = has("server_heard_glad");  // "glad to see you" is no farewell
  if (has("server_heard_how")) return "server_talk_how";
  if (asks && !isShort) return "server_talk_question";
  if (!isGlad && has("server_heard_bye")) return "server_talk_bye";
  if (has("server_heard_thanks")) return "server_talk_thanks";
  if (isGlad || (isShort && has("server_heard_hello")))
    return SetToToday(her.greetedOn) ? "server_talk_hello" : "server_talk_again";
  return asks ? "server_talk_question" : "server_talk_any";
}

}  // namespace

bool MentionsName(const std::string& line, const std::string& nick) {
  std::string beginning = NormalizeText(nick);
  beginning.pop_back();
  return NormalizeText(line).find(beginning) != std::string::npos;
}

std::string PickSentence(GameServer& server, HeardSentences& heard, const std::string& topic,
                         const std::string& nick) {
  const std::string all = server.catalogue.Text(topic, "{0}");
  const auto sentences = Split(all, '|');
  auto& said = heard.said[topic];
  if (said.size() >= sentences.size()) said = {said.back()};
  std::vector<std::size_t> others;
  for (std::size_t i = 0; i < sentences.size(); ++i)
    if (!std::ranges::count(said, i)) others.push_back(i);
  said.push_back(others.empty() ? 0 : PickRandom(others));
  return Format(sentences[said.back()], nick);
}

std::string AnswerTo(Session& speaker, Session& me, const std::string& line, bool isVoice) {
  auto& her = me.notes.Of<Acquaintances>().by[speaker.usersn];
  return PickSentence(me.server, her, isVoice ? "server_talk_voice" : TopicOf(me.server, her, line),
                      Players::Base(me.server, speaker.usersn).nick);
}

}  // namespace Server
