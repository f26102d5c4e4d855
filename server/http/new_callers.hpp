#pragma once
// Callers who have not yet said what they want. They cost a file handle and no thread, and of each address
// only the latest ones stay.
#include <poll.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

class NewCallers {
 public:
  using Ready = std::function<void(const std::string& address, int socket)>;

  NewCallers(int listening, Ready ready);
  ~NewCallers();
  NewCallers(const NewCallers&) = delete;
  void Look();  // waits a while for somebody to come or speak

 private:
  using Clock = std::chrono::steady_clock;
  struct Caller {
    std::string address;
    Clock::time_point since;
  };
  enum class Heard { Nothing, Something, All };
  static Heard Hear(int socket);
  void LetIn();
  bool LetOneIn();  // false: there is none
  void Leave(std::size_t caller);
  void SendAway(std::size_t caller);

  const Ready ready;
  std::vector<Caller> callers;
  std::vector<pollfd> lines;  // theirs, behind the one for new callers
};
