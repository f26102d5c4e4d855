#pragma once
// TCP and UDP sockets. Their calls do not wait for the network and are thread-safe; events run on the thread
// of the socket's loop.
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

// A thread that serves sockets. Destroy it after its sockets, and never in an event.
class SocketLoop {
 public:
  SocketLoop();
  ~SocketLoop();
  SocketLoop(const SocketLoop&) = delete;

  void Post(std::function<void()> job);
  void After(double seconds, std::function<void()> job);  // `seconds` of real time

  struct Core;
  const std::unique_ptr<Core> core;
};

class TcpConnection {
 public:
  struct Events {
    std::function<void()> opened;
    // Returns the number of bytes taken. The rest comes again after 100 ms, before later data.
    std::function<std::size_t(std::string_view bytes)> received;
    // Called when the connection has ended, or could not be opened, but not after Close.
    std::function<void(const std::string& reason)> closed;
  };

  explicit TcpConnection(SocketLoop& loop);
  ~TcpConnection();  // closes the connection

  void Open(const std::string& host, int port, double timeout, Events events);
  void Listen(Events events);  // for a connection that TcpListener accepted
  bool IsOpen() const;
  bool Send(std::string bytes);  // false if not open, or if too much is unsent
  void Close();                  // no events afterwards; waits for a running event, unless called by it
  void CloseWhenSent();
  std::string Peer() const;   // "127.0.0.1:4000", once it is open
  std::string Local() const;  // this end's address; only if accepted

  struct Core;

 private:
  friend class TcpListener;
  std::shared_ptr<Core> core;
};

class TcpListener {
 public:
  // Port 0 takes a free port. Throws if the address is in use or not of this machine.
  TcpListener(SocketLoop& loop, const std::string& address, int port,
              std::function<void(std::shared_ptr<TcpConnection>)> accepted);
  ~TcpListener();
  int Port() const;

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// Exchanges datagrams with one address.
class UdpSocket {
 public:
  struct Events {
    std::function<void(std::string_view bytes)> received;
    std::function<void(const std::string& reason)> failed;  // on receive errors; the socket stays open
  };

  // Throws if the address is not numeric, or without a free socket.
  UdpSocket(SocketLoop& loop, const std::string& address, int port, Events events);
  ~UdpSocket();
  void Close();                              // as TcpConnection::Close
  std::size_t Send(std::string_view bytes);  // returns the bytes sent; throws system errors

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// Exchanges datagrams with any peer.
class UdpListener {
 public:
  struct Peer {
    std::string address;
    int port = 0;
    std::string local;  // own address that the peer writes to; answers must come from it
    auto operator<=>(const Peer&) const = default;
  };
  // Port 0 takes a free port. Throws if the address is in use or not of this machine.
  UdpListener(SocketLoop& loop, const std::string& address, int port,
              std::function<void(const Peer& from, std::string_view bytes)> received);
  ~UdpListener();
  int Port() const;
  void Send(const Peer& to, std::string_view bytes);  // errors are ignored

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// Returns the first address of a host, or "". Blocks for a DNS query unless `host` is an address.
std::string ResolveHost(const std::string& host);
bool IsAddress(const std::string& text);
bool IsAddress6(const std::string& text);
bool IsHostName(const std::string& text);  // an IPv4 address, or a possible host name
