#pragma once
// Serves each client on its own thread. Limits threads and connections per address, and addresses take turns,
// so that none can block the others.
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

class ClientThreads {
 public:
  struct Address {
    std::deque<int> waiting;  // sockets
    std::atomic<int> lines = 0;
    std::atomic<std::int64_t> arriving = 0;  // bytes of unanswered requests
  };
  using ClientHandler = std::function<void(int socket, Address& from)>;  // must close `socket`

  explicit ClientThreads(ClientHandler serve);
  ~ClientThreads() { End(); }
  void Add(const std::string& address, int socket);
  bool AreOthersWaiting(const Address& address) const;  // true if clients may be waiting for a thread
  bool HaveEnded() const { return hasEnded; }
  void End();  // closes waiting connections; others end as soon as their threads notice

  std::atomic<std::int64_t> arriving = 0;  // bytes of unanswered requests, from all addresses

 private:
  using Addresses = std::map<std::string, Address>;
  void StartThread();
  void ServeClients();
  Addresses::iterator NextAddress();

  const ClientHandler serve;
  std::mutex mutex;
  std::condition_variable changed;
  Addresses addresses;
  std::string latest;  // the address served last
  std::vector<std::thread> threads;
  int idle = 0, woken = 0;  // `woken`: idle threads notified
  std::atomic<int> busy = 0;
  std::atomic<bool> hasEnded = false;
  std::atomic<int> most;  // maximum number of threads
};
