#pragma once
#include <deque>
#include <map>

#include "client/core/singleton.hpp"

class InputField;

// What the player has written and nobody has got yet, by the name of its line: "help". It outlives the
// window, which a song that begins may close at any moment.
class Drafts : public Singleton<Drafts> {
 public:
  std::string Of(std::string line);
  void Keep(std::string line, std::string words);
  void Forget(std::string line);                     // whom it was for has gone, also for what is on its way
  void Return(std::string line, std::string words);  // refused, or lost: they stand there when it is empty
  // On their way from their line. Each way has its answers in the order of sending, until the connection
  // ends. What costs something has a number, see Numbered.
  void Await(const std::string& way, const std::string& line, const std::string& words,
             std::int64_t number = 0);
  void Answer(const std::string& way, bool hasArrived);
  bool ReturnAwaited();  // false: there were none. What has a number stays unsure
  bool HasUnsure() const { return !unsure.empty(); }
  bool ReturnUnsure(const std::vector<std::int64_t>& granted);  // by the own record; false: all have arrived
  void Follow(InputField* input, std::string line);             // shows them, and keeps what is written
  void BelongTo(int player);                                    // nobody reads another player's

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
