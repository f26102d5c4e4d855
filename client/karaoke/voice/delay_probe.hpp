#pragma once
#include <deque>
#include <mutex>

#include "engine/base/value.hpp"

// Measures the round trip to the voice relay, with datagrams of player id and time.
class DelayProbe {
 public:
  static constexpr int kSize = 12;
  static constexpr double kEverySeconds = 0.2;

  Bytes Next(int usersn, double now);               // next datagram to send
  void RecordEcho(const Bytes& bytes, double now);  // thread-safe; only the player's own count
  // Returns 0: no lag, 1: lag, 2: heavy lag; from packet loss in the current series of ten, and the last five
  // delays.
  int Level();

 private:
  std::mutex mutex;
  std::deque<double> delayTimes;
  int sendTimes = 0, reciveTimes = 0, sender = 0;
};
