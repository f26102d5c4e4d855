#pragma once
// A thread for slow work. Addresses take turns there, so that one that asks for much holds up itself alone.
#include <deque>
#include <map>
#include <mutex>

#include "engine/net/sockets.hpp"

namespace Server {

class FairThread {
 public:
  void Post(const std::string& address, std::function<void()> work) {
    {
      std::scoped_lock lock(mutex);
      waiting[address].push_back(std::move(work));
    }
    thread.Post([this] { Next()(); });
  }

 private:
  std::function<void()> Next() {
    std::scoped_lock lock(mutex);
    auto turn = waiting.upper_bound(latest);
    if (turn == waiting.end()) turn = waiting.begin();
    latest = turn->first;
    auto work = std::move(turn->second.front());
    turn->second.pop_front();
    if (turn->second.empty()) waiting.erase(turn);
    return work;
  }

  std::mutex mutex;
  std::map<std::string, std::deque<std::function<void()>>> waiting;  // by address
  std::string latest;
  SocketLoop thread;  // ends before what it uses
};

}  // namespace Server
