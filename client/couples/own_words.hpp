#pragma once
#include "client/net/ears.hpp"

class InputField;

// What the couple says of itself, each in a request that leaves alone what the partner has made of the
// others. Words that went with the line are sent again on the next one, also when their window is gone by
// then, but never over what the partner has written since. Refused ones stand in their line, to be mended.
class OwnWords : public Singleton<OwnWords>, public Ears {
 public:
  OwnWords();
  void Send(InputField& written);                            // which then shows what is sent
  std::string LatestAfter(const std::string& notice) const;  // what she has written since, or the same
  static void Rename(const std::string& name);
  static void Wear(int ring);

 private:
  void Compare(const Bytes& record);
  std::pair<int, int> writtenBy;    // the player and the couple
  std::vector<std::string> drafts;  // until one is taken: what the server may have, the latest last
  std::int64_t latest = 0;          // the number of their request
  bool hasNewLine = false, isRefused = false;  // since they were sent
};
