#pragma once
#include "client/net/ears.hpp"

class InputField;

// What the couple says of itself, until the server has it. Words that went with the line are sent again on
// the next one, also when their window is gone by then, but never over what the partner has written since.
class OwnWords : public Singleton<OwnWords>, public Ears {
 public:
  OwnWords();
  void Send(InputField& written);  // which then shows what is sent
  // The server takes all three at once; words that are still on their way go along.
  void Ask(const Qm::CoupleInfo& couple, const std::string& name, int ring);

 private:
  void Compare(const Bytes& record);
  int writtenFor = 0;               // the couple
  std::vector<std::string> drafts;  // while unanswered: what the server may have, the latest last
  bool hasNewLine = false;          // since they were sent
};
