#pragma once
// A thread for slow work. Addresses take turns there, so that one that asks for much holds up itself alone.
#include <functional>
#include <mutex>

#include "engine/net/sockets.hpp"
#include "server/core/turns.hpp"

namespace Server {

class FairThread {
 public:
  void Post(const std::string& address, std::function<void()> work) {
    {
      std::scoped_lock lock(mutex);
      turns.Add(address, std::move(work));
    }
    thread.Post([this] { Work(); });
  }

 private:
  void Work() {
    std::unique_lock lock(mutex);
    const auto [address, work] = turns.Next();
    lock.unlock();
    const auto begin = std::chrono::steady_clock::now();
    work();
    lock.lock();
    turns.Count(address, std::chrono::steady_clock::now() - begin);
  }

  std::mutex mutex;
  Turns<std::function<void()>> turns;
  SocketLoop thread;  // ends before what it uses
};

}  // namespace Server
