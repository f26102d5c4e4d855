#pragma once
// Callers get a thread each. An address gets only so many threads and lines, and addresses take turns:
// whoever holds lines keeps nobody else out.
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

class Callers {
 public:
  struct Address {
    std::deque<int> waiting;  // their sockets
    std::atomic<int> lines = 0;
    std::atomic<std::int64_t> arriving = 0;  // bytes of requests that have not been answered
  };
  using Serve = std::function<void(int socket, Address& from)>;  // and closes it

  explicit Callers(Serve serve);
  ~Callers() { End(); }
  void Add(const std::string& address, int socket);
  bool WaitBehind(const Address& address) const;  // for a thread that one from there has
  bool HaveEnded() const { return hasEnded; }
  void End();  // of those who wait at once, and of the others as soon as they notice

  std::atomic<std::int64_t> arriving = 0;  // from all addresses

 private:
  using Addresses = std::map<std::string, Address>;
  void Start();
  void Work();
  Addresses::iterator Next();

  const Serve serve;
  std::mutex mutex;
  std::condition_variable changed;
  Addresses addresses;
  std::string latest;  // whose turn it was
  std::vector<std::thread> threads;
  int idle = 0, woken = 0;  // some of the idle ones have been called
  std::atomic<int> busy = 0;
  std::atomic<bool> hasEnded = false;
  std::atomic<int> most;  // threads that there can be
};
