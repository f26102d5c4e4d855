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
  void Return(std::string line, std::string words);  // refused, or lost: they stand there when it is empty
  void Follow(InputField* input, std::string line);  // shows them, and keeps what is written
  void BelongTo(int player);                         // nobody reads another player's

 private:
  struct Draft {
    std::string words;
    std::deque<std::string> returned;  // the oldest first
  };
  std::map<std::string, Draft> drafts;
  int owner = 0;
};
