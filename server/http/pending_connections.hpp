#pragma once
// Clients that have not sent a request yet. They cost a file handle but no thread. Each address keeps only
// the latest connections.
#include <poll.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

class PendingConnections {
 public:
  using Ready = std::function<void(const std::string& address, int socket)>;

  PendingConnections(int listening, Ready ready);
  ~PendingConnections();
  PendingConnections(const PendingConnections&) = delete;
  void Poll();  // waits briefly for connections and requests

 private:
  using Clock = std::chrono::steady_clock;
  struct PendingClient {
    std::string address;
    Clock::time_point since;
  };
  enum class Received { Nothing, Something, All };
  static Received PeekRequest(int socket);
  void AcceptAll();
  bool AcceptOne();  // false if none was accepted
  void Remove(std::size_t caller);
  void Close(std::size_t caller);

  const Ready ready;
  std::vector<PendingClient> callers;
  std::vector<pollfd> lines;  // [0] listens, then one per caller
};
