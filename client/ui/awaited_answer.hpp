#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/net/client.hpp"
#include "client/net/last_heard.hpp"

// A request whose answer everybody hears: tells whether it is the own one, and keeps a second tap from asking
// again. An answer that got lost blocks nothing for long, and nothing at all on a new line. On a silent line
// it may still come.
class AwaitedAnswer {
 public:
  AwaitedAnswer() = default;
  AwaitedAnswer(const AwaitedAnswer&) = delete;
  bool Begin() {  // false while the last one is still on its way
    if (since && !isLost && (Time::Real() - *since < kPatience || IsLineSilent())) return false;
    since = Time::Real();
    isLost = false;
    return true;
  }
  bool Waits() const { return since.has_value(); }
  bool End() { return std::exchange(since, std::nullopt).has_value(); }  // false when nothing was asked

 private:
  static constexpr double kPatience = 10;
  bool IsLineSilent() const {
    return Client::Instance().tcpClient->IsConnected() && lastHeard < *since + kPingAfterTap;
  }
  std::optional<double> since;
  bool isLost = false;
  Listening newLine{MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); }};
};
