#pragma once
#include <deque>
#include <map>

#include "client/core/singleton.hpp"

class InputField;

// Unsent and undelivered texts by the name of their input line, such as "help". They outlive the window,
// which the start of a song may close at any time.
class Drafts : public Singleton<Drafts> {
 public:
  std::string Of(std::string line);
  void Keep(std::string line, std::string words);
  void Forget(std::string line);                     // the recipient is gone: drops texts on their way, too
  void Return(std::string line, std::string words);  // refused or lost text: shown once the line is empty
  // Sent texts without an answer. Each `way` is answered in the order of sending, until the connection ends.
  // A paid text has a number, see RequestNumber.
  void Await(const std::string& way, const std::string& line, const std::string& words,
             std::int64_t number = 0);
  void Answer(const std::string& way, bool hasArrived);
  bool RestoreUnanswered();  // false if no text was awaited; numbered texts become unsure
  bool HasUnconfirmed() const { return !unsure.empty(); }
  bool RestoreUnconfirmed(
      const std::vector<std::int64_t>& granted);     // restores texts not in `granted`; false if none
  void Follow(InputField* input, std::string line);  // shows the draft, and saves changes
  void SetOwner(int player);                         // a change of player clears the drafts

 private:
  struct Draft {
    std::string words;
    std::deque<std::string> returned;  // the oldest first
  };
  struct Sent {
    std::string way, line, words;
    std::int64_t number = 0;
  };
  std::map<std::string, Draft> drafts;
  std::deque<Sent> awaited, unsure;  // the oldest first
  int owner = 0;
};
