/*
 * Keeps the words of each input line while they are typed, sent and answered. Follow fills a field
 * through Of and stores its changes through Keep. Await queues a sent text; Answer takes it out
 * and, if it was refused, returns it to its line. After a lost connection, RestoreUnanswered
 * returns plain texts at once, but numbered ones wait until RestoreUnconfirmed learns which were
 * granted.
 */
#include "client/ui/drafts.hpp"

#include "engine/widgets/input_field.hpp"

CLASS(Drafts, LuaObjectBase);
METHODS(Drafts, Of, Keep, Forget, Follow);

std::string Drafts::Of(std::string line) {
  const auto found = drafts.find(line);
  if (found == drafts.end()) return {};
  auto& [words, returned] = found->second;
  // A returned text moves in only when the line is empty, so it does not overwrite what the player
  // has typed.
  if (words.empty() && !returned.empty()) {
    words = returned.front();
    returned.pop_front();
  }
  return words;
}

void Drafts::Keep(std::string line, std::string words) {
  Draft& draft = drafts[line];
  draft.words = words;
  if (words.empty() && draft.returned.empty()) drafts.erase(line);
}

void Drafts::Forget(std::string line) {
  drafts.erase(line);
  // Blanked, not removed: Answer matches by order, so each entry must keep its place. Return then
  // ignores the empty words.
  for (auto& sent : awaited)
    if (sent.line == line) sent.words.clear();
}

void Drafts::Return(std::string line, std::string words) {
  if (!words.empty()) drafts[line].returned.push_back(words);
}

void Drafts::Await(const std::string& way, const std::string& line, const std::string& words,
                   std::int64_t number) {
  awaited.push_back({way, line, words, number});
}

void Drafts::Answer(const std::string& way, bool hasArrived) {
  const auto own = std::ranges::find(awaited, way, &Sent::way);
  if (own == awaited.end()) return;
  const Sent sent = *own;
  awaited.erase(own);
  if (!hasArrived) Return(sent.line, sent.words);
}

bool Drafts::RestoreUnanswered() {
  const auto lost = std::exchange(awaited, {});
  for (auto& sent : lost)
    if (sent.number)
      unsure.push_back(sent);
    else
      Return(sent.line, sent.words);
  return !lost.empty();
}

bool Drafts::RestoreUnconfirmed(const std::vector<std::int64_t>& granted) {
  auto lost = std::exchange(unsure, {});
  // If 7 and 8 are unsure and 7 was granted, only the text of 8 goes back to its line.
  std::erase_if(lost, [&](auto& sent) { return std::ranges::count(granted, sent.number) != 0; });
  for (auto& sent : lost) Return(sent.line, sent.words);
  return !lost.empty();
}

void Drafts::Follow(InputField* input, std::string line) {
  input->SetValue(Of(line));
  input->AddChange([input = Ref(input), line] { Instance().Keep(line, input->Value()); });
}

void Drafts::SetOwner(int player) {
  if (std::exchange(owner, player) == player) return;
  drafts.clear();
  unsure.clear();
}
