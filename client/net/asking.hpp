#pragma once
#include "client/net/frames.hpp"

// Records requests sent during its lifetime, for code that shows late answers itself. `others` is notified of
// all other requests.
class Asking {
 public:
  Asking() : before(std::exchange(now, this)) {}
  ~Asking() { now = before; }
  Asking(const Asking&) = delete;
  static void Note(std::string_view message) {
    if (now)
      now->questions.push_back(Frames::ReadIds(message));
    else if (others)
      others(Frames::ReadIds(message));
  }
  static inline std::function<void(Frames::Ids)> others;
  std::vector<Frames::Ids> questions;

 private:
  Asking* const before;
  static inline Asking* now = nullptr;
};
