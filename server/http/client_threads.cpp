/*
 * Hands accepted sockets to a pool of threads that grows on demand. Add queues a socket under its
 * address and wakes or starts a thread; each thread loops in ServeClients, asks NextAddress whose
 * turn it is, and runs the handler with the mutex released. The mutex guards the map, the queues
 * and the idle counts.
 */
#include "server/http/client_threads.hpp"

#include <unistd.h>

#include <system_error>
#include <utility>

#include "engine/base/log.hpp"
#include "engine/base/text.hpp"

namespace {
constexpr int kThreads = 512, kThreadsOfAnAddress = 128;  // enough for twenty players updating
constexpr int kLinesOfAnAddress = 512;                    // each connection needs a file handle
}  // namespace

ClientThreads::ClientThreads(ClientHandler serve) : serve(std::move(serve)) {
  threads.reserve(kThreads);
  StartThread();
}

// If no thread can be started, clients wait for the existing ones.
void ClientThreads::StartThread() {
  try {
    threads.emplace_back([this] { ServeClients(); });
    most = kThreads;
  } catch (const std::system_error& error) {
    if (threads.empty()) throw;
    const int left = static_cast<int>(threads.size());
    if (most.exchange(left) != left)
      LogWarning(Format("HTTP has to do with {0} threads: {1}", left, error.what()));
  }
}

void ClientThreads::Add(const std::string& address, int socket) {
  std::lock_guard lock(mutex);
  Address& from = addresses[address];
  if (hasEnded || from.lines >= kLinesOfAnAddress) {
    ::close(socket);
    return;
  }
  from.waiting.push_back(socket);
  ++from.lines;
  // Idle threads that were already notified are spoken for: with `idle` 2 and `woken` 2, another
  // socket starts a new thread instead of relying on them.
  if (idle > woken) {
    ++woken;
    changed.notify_one();
  } else if (threads.size() < kThreads) {
    StartThread();
  }
}

bool ClientThreads::AreOthersWaiting(const Address& address) const {
  return address.lines > kThreadsOfAnAddress || busy == most;
}

ClientThreads::Addresses::iterator ClientThreads::NextAddress() {
  auto turn = addresses.upper_bound(latest);
  for (std::size_t tried = 0; tried < addresses.size(); ++tried, ++turn) {
    if (turn == addresses.end()) turn = addresses.begin();
    // Lines less waiting sockets are those being served: 130 lines with 2 waiting means 128
    // threads, so this address is passed over.
    const int waiting = static_cast<int>(turn->second.waiting.size());
    if (waiting && turn->second.lines - waiting < kThreadsOfAnAddress) return turn;
  }
  return addresses.end();
}

void ClientThreads::ServeClients() {
  for (std::unique_lock lock(mutex); !hasEnded;) {
    const auto from = NextAddress();
    if (from == addresses.end()) {
      ++idle;
      changed.wait(lock, [&] { return woken || hasEnded; });
      --idle;
      if (woken) --woken;
      continue;
    }
    latest = from->first;
    const int socket = from->second.waiting.front();
    from->second.waiting.pop_front();
    ++busy;
    lock.unlock();
    RunGuarded("an HTTP caller", [&] { serve(socket, from->second); });
    lock.lock();
    --busy;
    // The count included this socket until now, which kept the entry, and so `from`, valid while
    // the mutex was released.
    if (!--from->second.lines) addresses.erase(from);
  }
}

void ClientThreads::End() {
  {
    std::lock_guard lock(mutex);
    hasEnded = true;
    for (auto& [name, address] : addresses) {
      for (int socket : std::exchange(address.waiting, {})) ::close(socket), --address.lines;
    }
  }
  changed.notify_all();
  // Add starts no thread once `hasEnded` is set, so the mutex is not needed here. Joining under it
  // would block threads that need it to finish.
  for (auto& thread : std::exchange(threads, {})) thread.join();
}
