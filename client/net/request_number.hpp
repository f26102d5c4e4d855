#pragma once
#include <cstdint>
#include <memory>
#include <utility>

struct Message;

// For requests that cost something: gives the next request sent in its lifetime a unique number. The player's
// own record lists the latest granted numbers, so that after a reconnect it is certain what was paid.
class RequestNumber {
 public:
  RequestNumber() : before(std::exchange(wanted, number)) {}
  ~RequestNumber() { wanted = before; }
  RequestNumber(const RequestNumber&) = delete;

  const std::int64_t number = New();

  static bool IsNumberWanted() { return wanted != 0; }
  static std::int64_t Take() { return std::exchange(wanted, 0); }  // 0 if the next request needs no number
  // True if the latest message may answer `request`; always true if the server repeats no numbers.
  static bool IsAnswered(std::int64_t request) { return !areRepeated || heard == request; }
  static std::int64_t LastAnswered() { return heard; }  // number in the latest message, or 0
  static void OnReceived(std::int64_t number) {
    heard = number;
    areRepeated |= number != 0;
  }
  static void Forget() { areRepeated = false; }  // call at sign-in: the server may be another

 private:
  static std::int64_t New();
  const std::int64_t before;
  static inline std::int64_t wanted = 0, heard = 0;  // the next request's number; the latest message's
  static inline bool areRepeated = false;
};
