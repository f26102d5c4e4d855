#pragma once
#include "client/core/client_msg_dispatcher.hpp"
#include "client/net/answers.hpp"
#include "engine/base/time.hpp"

// A request whose answer everybody hears: tells whether it is the own one, and keeps a second tap from asking
// again. An answer that got lost blocks nothing for long, and nothing at all on a new line. On a slow line it
// may still come.
class AwaitedAnswer {
 public:
  AwaitedAnswer() = default;
  AwaitedAnswer(const AwaitedAnswer&) = delete;
  bool Begin() {  // false while the last one is still on its way
    if (since && !isLost && (Time::Real() - *since < kPatience || Answers::MayStillCome(*since)))
      return false;
    since = Time::Real();
    isLost = false;
    return true;
  }
  bool End() { return std::exchange(since, std::nullopt).has_value(); }  // false when nothing was asked

 private:
  static constexpr double kPatience = 10;
  std::optional<double> since;
  bool isLost = false;
  Listening newLine{MH_Reconnect, MA_Refresh, [this](Args news) { isLost |= news.Get<bool>(1, false); }};
  Listening signedOut{MH_RESET, MA_RESET, [this](Args) { since = std::nullopt; }};
};
