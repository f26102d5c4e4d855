#pragma once
// A thread for slow work. Addresses take turns, so that an address with many requests delays only itself.
#include <functional>
#include <mutex>

#include "engine/net/sockets.hpp"
#include "server/core/fair_queue.hpp"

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
    turns.AddServedTime(address, std::chrono::steady_clock::now() - begin);
  }

  std::mutex mutex;
  FairQueue<std::function<void()>> turns;
  SocketLoop thread;  // last, so destroyed first
};

}  // namespace Server
