#pragma once
#include "client/net/ears.hpp"

class InputField;

// Changes the couple's motto, name or ring by separate requests, so that the partner's changes to the others
// stay. A motto lost with the connection is sent again after reconnecting, even if its window is closed, but
// never over a newer one by the partner. A refused motto stays in its input field.
class CoupleEdits : public Singleton<CoupleEdits>, public Ears {
 public:
  CoupleEdits();
  void SendMotto(InputField& written);                       // also shows the validated text in `written`
  std::string LatestMotto(const std::string& notice) const;  // the player's newer text, or `notice`
  static void Rename(const std::string& name);
  static void WearRing(int ring);

 private:
  void ConfirmOrResend(const Bytes& record);
  std::pair<int, int> writtenBy;    // player id, couple id
  std::vector<std::string> drafts;  // texts the server may have, latest last; cleared when accepted
  std::int64_t latest = 0;          // number of the last motto request
  bool hasReconnected = false, isRefused = false;  // since the last motto was sent
};
