/*
 * Answers players' questions by keywords and passes them on to the operator. A reply is written
 * when the questions are first listed after a short wait, and no timer is needed for that. A timer
 * set by ScheduleLetter runs later: it appends the question to the operator's file and mails the
 * reply if the player has not read it. The stored flag owesLetter marks questions whose timer has
 * not run yet, so that a server start can schedule them again.
 */
#include "server/service/help_desk.hpp"

#include "engine/base/calendar.hpp"
#include "engine/base/signs.hpp"
#include "engine/device/files.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/operator_files.hpp"
#include "server/player/mail.hpp"
#include "server/player/players.hpp"

namespace Server {

namespace {

constexpr int kSecondsToAnswer = 8, kSecondsToRead = 10;
// The order counts, since the first topic with a matching keyword gives the answer.
constexpr std::pair<const char*, const char*> kTopics[] = {  // text keys of the keywords and the answer
    {"server_help_beat_words", "server_help_beat"},
    {"server_help_pay_words", "server_help_pay"},
    {"server_help_people_words", "server_help_people"}};

std::string ReplyTo(GameServer& server, std::string question) {
  // Only the question is put in lower case, so keywords in the catalogue must be in lower case
  // too. They also match inside longer words.
  for (char& letter : question) letter = static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  for (auto [wordsText, answer] : kTopics) {
    const std::string words = server.catalogue.Text(wordsText);
    for (auto word : Split(words, ' '))
      if (question.find(word) != std::string::npos) return server.catalogue.Text(answer);
  }
  return server.catalogue.Text("server_help_other");
}

// Appends the question to the operator's file questions.txt.
void AppendForOperator(GameServer& server, const Kept::Question& question) {
  const std::string file = OperatorFile(server, "questions.txt");
  if (file.empty()) return;
  // The date is in seconds and Date wants milliseconds; the ll makes the product 64 bits wide, as
  // it would overflow an int.
  std::string entry = Format("{0}  {1}\n", Date::Local(question.date * 1000ll).Text("yyyy-MM-dd HH:mm"),
                             Players::Base(server, question.owner).nick);
  // Each line of the player's text is indented, so it cannot pass for the heading of another
  // entry.
  for (auto* part : {&question.content, &question.name, &question.tel, &question.pictures})
    for (auto line : Split(*part, '\n'))
      if (const std::string words = WithoutControlCharacters(Trim(line)); !words.empty())
        entry += Format("    {0}\n", words);
  Files::Append(file, entry + "\n");
}

// Forwards the question to the operator's file, and mails the answer if the player has not read it.
void WriteLetters(GameServer& server, int id) {
  auto& question = server.store.Get<Kept::Question>(id);
  question.owesLetter = false;
  RunGuarded("a question for the host", [&] { AppendForOperator(server, question); });
  // QuestionsOf replies only from 8 seconds after the date, so the date must lie at least that far
  // back for the next call to write a reply.
  LimitDeadline(question.date, -kSecondsToAnswer);
  HelpDesk::QuestionsOf(server, question.owner);  // writes the reply if still missing
  if (question.read || !question.replied) return;
  Qm::PacketNoteInfoLite head;
  head.type = Qm::NOTE_TYPE::NOTE_TYPE_NORMAL;
  head.titile = server.catalogue.Text("server_help_name");
  Mail::Send(server, question.owner, head, question.reply);
}

// Sends letters that a shutdown prevented.
void ScheduleOwedLetters(GameServer& server) {
  ForEachRecord<Kept::Question>(server, [](GameServer& server, int id) {
    if (server.store.Get<Kept::Question>(id).owesLetter) HelpDesk::ScheduleLetter(server, id);
  });
}

const Handlers kHelpDesk{OnServerStart(ScheduleOwedLetters)};

}  // namespace

// Lists the newest question first. Only the newest can get a reply here; an older one that is
// still without a reply stays so.
std::vector<int> HelpDesk::QuestionsOf(GameServer& server, int usersn) {
  const auto& ids = server.store.Get<Kept::Questions>(usersn).ids;
  if (ids.empty()) return {};
  auto& newest = server.store.Get<Kept::Question>(ids.back());
  if (!newest.replied && Now() >= newest.date + kSecondsToAnswer) {
    newest.reply = ReplyTo(server, newest.content);
    // Records when the reply was due, not when it was written: for a question from second 100 that
    // is first listed at 130, this is 108.
    newest.replied = newest.date + kSecondsToAnswer;
  }
  return {ids.rbegin(), ids.rend()};
}

void HelpDesk::ScheduleLetter(GameServer& server, int id) {
  auto& question = server.store.Get<Kept::Question>(id);
  question.owesLetter = true;
  LimitDeadline(question.date, 0);
  // Counts from the question's date, not from this call: a question from second 100 that is
  // scheduled at 103 has its letter written 15 seconds later, at 118.
  server.After(question.date + kSecondsToAnswer + kSecondsToRead - Now(),
               [&server, id] { WriteLetters(server, id); });
}

}  // namespace Server
