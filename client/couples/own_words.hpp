#pragma once
#include "client/net/ears.hpp"

class InputField;

// What the couple says of itself, until the server has it. Words that went with the line are sent again on
// the next one, also when their window is gone by then.
class OwnWords : public Singleton<OwnWords>, public Ears {
 public:
  OwnWords();
  void Send(InputField& written);  // which then shows what is sent

 private:
  struct Words {
    int couple;
    std::string text;
  };
  void Ask(const Qm::CoupleInfo& couple);
  void Compare(const Bytes& record);
  std::optional<Words> unanswered;
  bool hasNewLine = false;  // since they were sent
};
