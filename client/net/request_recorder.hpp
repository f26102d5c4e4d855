#pragma once
#include "client/net/frames.hpp"

// Records requests sent during its lifetime, for code that shows late answers itself. `others` is notified of
// all other requests.
class RequestRecorder {
 public:
  RequestRecorder() : before(std::exchange(now, this)) {}
  ~RequestRecorder() { now = before; }
  RequestRecorder(const RequestRecorder&) = delete;
  static void Record(std::string_view message) {
    if (now)
      now->questions.push_back(Frames::ReadIds(message));
    else if (others)
      others(Frames::ReadIds(message));
  }
  static inline std::function<void(Frames::Ids)> others;
  std::vector<Frames::Ids> questions;

 private:
  RequestRecorder* const before;
  static inline RequestRecorder* now = nullptr;
};
