#pragma once
#include <cstdint>
#include <memory>
#include <utility>

struct Message;

// For requests that cost something: the next one that is sent while this lives carries a number of its own.
// The own record lists the numbers of the latest that the server has granted, so that after a lost line
// nobody need guess what was paid.
class Numbered {
 public:
  Numbered() : before(std::exchange(wanted, number)) {}
  ~Numbered() { wanted = before; }
  Numbered(const Numbered&) = delete;

  const std::int64_t number = New();

  static bool IsWanted() { return wanted != 0; }
  static std::int64_t Take() { return std::exchange(wanted, 0); }  // 0: the request needs none
  // What answers a request repeats its number. Of a server that has never done so, anything may be the
  // answer.
  static bool IsAnswered(std::int64_t request) { return !areRepeated || heard == request; }
  static std::int64_t Heard() { return heard; }  // also by the news that comes with the answer
  static void NoteHeard(std::int64_t number) {
    heard = number;
    areRepeated |= number != 0;
  }
  static void Forget() { areRepeated = false; }  // she signs in, perhaps at another server

 private:
  static std::int64_t New();
  const std::int64_t before;
  static inline std::int64_t wanted = 0, heard = 0;  // of the next request; of the latest message
  static inline bool areRepeated = false;
};
