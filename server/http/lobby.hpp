#pragma once
// Callers who have not yet said what they want. They cost a file handle and no thread, and of each address
// only the latest ones stay.
#include <poll.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

class Lobby {
 public:
  using Ready = std::function<void(const std::string& address, int socket)>;

  Lobby(int listening, Ready ready);
  ~Lobby();
  Lobby(const Lobby&) = delete;
  void Look();  // waits a while for somebody to come or speak

 private:
  using Clock = std::chrono::steady_clock;
  struct Guest {
    std::string address;
    Clock::time_point since;
  };
  enum class Heard { Nothing, Something, All };
  static Heard Hear(int socket);
  void LetIn();
  bool LetOneIn();  // false: there is none
  void Leave(std::size_t guest);
  void SendAway(std::size_t guest);

  const Ready ready;
  std::vector<Guest> guests;
  std::vector<pollfd> lines;  // theirs, behind the one for new callers
};
