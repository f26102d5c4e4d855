#pragma once
#include <atomic>
#include <deque>
#include <memory>
#include <set>

#include "engine/net/sockets.hpp"

// A simulated connection between a server and the clients of a test. Data of either side arrives after a
// delay, by the game's clock.
class SlowConnection {
 public:
  explicit SlowConnection(int serverPort);
  ~SlowConnection();
  int Port() const { return listener->Port(); }  // where clients connect
  void Deliver();                                // once a frame: delivers due data

  std::atomic<double> delay = 0;  // seconds each way

 private:
  using End = std::shared_ptr<TcpConnection>;
  struct DelayedData {
    double due;
    std::function<void()> arrive;
  };
  void Accept(const End& game);
  TcpConnection::Events Forward(const End& from, const End& to);
  void DeliverLater(std::function<void()> arrive);

  const int serverPort;
  std::set<End> ends;
  std::deque<DelayedData> underWay;
  SocketLoop loop;
  std::unique_ptr<TcpListener> listener;
};
