#pragma once
// TCP and UDP sockets. Every call returns at once and may come from any thread; events come on the thread of
// the loop that serves the socket.
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

// A thread that serves sockets. It outlives them, and none of its own events ends it.
class SocketLoop {
 public:
  SocketLoop();
  ~SocketLoop();
  SocketLoop(const SocketLoop&) = delete;

  void Post(std::function<void()> job);
  void After(double seconds, std::function<void()> job);  // of real time

  struct Core;
  const std::unique_ptr<Core> core;
};

class TcpConnection {
 public:
  struct Events {
    std::function<void()> opened;
    // Gives how many of the bytes it took. The others come again, with what followed, 100 ms later.
    std::function<std::size_t(std::string_view bytes)> received;
    // The connection ended, or could not be opened. Not after Close.
    std::function<void(const std::string& reason)> closed;
  };

  explicit TcpConnection(SocketLoop& loop);
  ~TcpConnection();  // closes it

  void Open(const std::string& host, int port, double timeout, Events events);
  void Listen(Events events);  // for a connection that TcpListener accepted
  bool IsOpen() const;
  bool Send(std::string bytes);  // false when it is not open, or the other end has stopped reading
  void Close();  // no event starts after it, and one that runs has ended, unless it is the caller
  void CloseWhenSent();
  std::string Peer() const;   // "127.0.0.1:4000", once it is open
  std::string Local() const;  // this machine's address, as the peer knows it; of accepted ones

  struct Core;

 private:
  friend class TcpListener;
  std::shared_ptr<Core> core;
};

class TcpListener {
 public:
  // Port 0 takes a free one. Throws when the address is taken or is none of this machine.
  TcpListener(SocketLoop& loop, const std::string& address, int port,
              std::function<void(std::shared_ptr<TcpConnection>)> accepted);
  ~TcpListener();
  int Port() const;

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// Datagrams to and from one address.
class UdpSocket {
 public:
  struct Events {
    std::function<void(std::string_view bytes)> received;
    std::function<void(const std::string& reason)> failed;  // to receive; it goes on receiving
  };

  // Throws when the address is not a number or no socket can be had.
  UdpSocket(SocketLoop& loop, const std::string& address, int port, Events events);
  ~UdpSocket();
  void Close();                              // as TcpConnection::Close
  std::size_t Send(std::string_view bytes);  // gives what was sent; throws the system's error

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// Datagrams of anybody.
class UdpListener {
 public:
  struct Peer {
    std::string address;
    int port = 0;
    std::string local;  // this machine's address that the peer writes to, and expects answers from
    auto operator<=>(const Peer&) const = default;
  };
  // Port 0 takes a free one. Throws when the address is taken or is none of this machine.
  UdpListener(SocketLoop& loop, const std::string& address, int port,
              std::function<void(const Peer& from, std::string_view bytes)> received);
  ~UdpListener();
  int Port() const;
  void Send(const Peer& to, std::string_view bytes);  // what gets lost is lost

  struct Core;

 private:
  std::shared_ptr<Core> core;
};

// The first address of a host, or an empty text. Asks the network unless the host is an address already.
std::string ResolveHost(const std::string& host);
bool IsAddress(const std::string& text);
bool IsAddress6(const std::string& text);
bool IsHost(const std::string& text);  // an IPv4 address, or what may be the name of a machine
