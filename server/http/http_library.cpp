/*
 * Runs the HTTP library's request handling on sockets and threads of our own. Accept passes new
 * connections to ClientThreads, whose threads call Serve; this wraps the socket in a ClientStream
 * and lets the library answer one request after another through it. The stream polls in short
 * steps, charges the client for the time and gives time back for bytes that move. Counts of
 * unanswered bytes, shared through `callers`, limit the memory that requests take.
 */
#include "server/http/http_library.hpp"

#include <linux/sockios.h>
#include <poll.h>
#include <sys/ioctl.h>

#include <array>
#include <chrono>
#include <cmath>
#include <utility>

#include "engine/base/log.hpp"
#include "server/http/pending_connections.hpp"

namespace {

constexpr double kIdle = 1;       // seconds to wait for the next request
constexpr double kRequest = 300;  // seconds for a whole request
constexpr int kLook = 50;         // milliseconds between checks of a wait's limits
// The 64 KiB above the largest body leave room for the request line and the headers.
constexpr std::int64_t kLargestRequest = HttpLibrary::kLargestPost + (64 << 10);
constexpr std::int64_t kMostArriving = 512 << 20, kSmallRequest = 1 << 20;

struct WaitLimits {
  double seconds;         // to wait for a client
  double bytesPerSecond;  // so many bytes extend the wait by a second
};
constexpr WaitLimits kUsual{10, 4 << 10}, kWhileOthersWait{3, 32 << 10};

double SecondsNow() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Owns the socket, which is closed with the stream. Bytes still counted are given back then, as a
// broken request would otherwise reduce everybody's share for good.
class ClientStream : public httplib::Stream {
 public:
  ClientStream(int descriptor, ClientThreads& callers, ClientThreads::Address& address)
      : descriptor(descriptor), callers(callers), address(address) {}
  ~ClientStream() override {
    CountArrived(-arrived);
    ::shutdown(descriptor, SHUT_RDWR);
    ::close(descriptor);
  }

  bool HasNextRequest() {
    CountArrived(-arrived);
    waited = 0;
    // Bytes left in the buffer already begin the next request, so they need no wait. `began` is
    // set afterwards, so that idle time does not count towards kRequest.
    const bool begins = !hasFailed && !callers.HaveEnded() && (taken < filled || Wait(POLLIN, kIdle));
    began = SecondsNow();
    return begins;
  }

  bool is_readable() const override { return true; }  // read and write wait themselves
  bool is_writable() const override { return true; }
  ssize_t read(char* to, std::size_t size) override {
    if (taken == filled) {
      // Checked only before fetching more, so `arrived` can pass kLargestRequest by at most one
      // buffer of 16 KiB.
      if (SecondsNow() - began > kRequest || arrived > kLargestRequest || ExceedsShare()) return Fail();
      const ssize_t more =
          Transfer(POLLIN, [&] { return ::recv(descriptor, buffer.data(), buffer.size(), MSG_DONTWAIT); });
      if (more <= 0) return more;
      taken = 0, filled = static_cast<std::size_t>(more);
      CountArrived(more);
      ExtendWait(more);
    }
    const std::size_t now = std::min(size, filled - taken);
    std::copy_n(buffer.data() + taken, now, to);
    taken += now;
    return static_cast<ssize_t>(now);
  }
  ssize_t write(const char* from, std::size_t size) override {
    const ssize_t sent =
        Transfer(POLLOUT, [&] { return ::send(descriptor, from, size, MSG_DONTWAIT | MSG_NOSIGNAL); });
    underway += std::max<ssize_t>(0, sent);
    return sent;
  }
  void get_remote_ip_and_port(std::string& ip, int& port) const override {
    ReadAddress(::getpeername, ip, port);
  }
  void get_local_ip_and_port(std::string& ip, int& port) const override {
    ReadAddress(::getsockname, ip, port);
  }
  socket_t socket() const override { return descriptor; }

 private:
  WaitLimits CurrentWaitLimits() const {
    return callers.AreOthersWaiting(address) ? kWhileOthersWait : kUsual;
  }

  void CountArrived(std::int64_t bytes) {
    arrived += bytes, address.arriving += bytes, callers.arriving += bytes;
  }
  // True if unanswered requests from this address take more memory than is still free.
  bool ExceedsShare() const {
    // If other addresses hold 200 MiB, this one may hold 156 MiB: beyond that, its bytes exceed
    // what is left of the 512 MiB. Requests of up to 1 MiB are exempt.
    return arrived > kSmallRequest && address.arriving > kMostArriving - callers.arriving;
  }

  void ExtendWait(std::int64_t bytes) {
    // At the usual rate, 16 KiB take back 4 seconds; while others wait, only half a second. The
    // floor of 0 keeps a fast start from earning credit for a later stall.
    waited = std::max(0., waited - static_cast<double>(bytes) / CurrentWaitLimits().bytesPerSecond);
  }
  // Extends the wait by the bytes that the client has received meanwhile.
  void CountDelivered() {
    int left = 0;
    if (::ioctl(descriptor, SIOCOUTQ, &left) != 0) return;
    // With 100 KB underway before and 60 KB still in the socket's send queue, 40 KB have been
    // delivered.
    ExtendWait(std::exchange(underway, left) - left);
  }

  bool Wait(short event, double most = INFINITY) {
    // Polls in slices of 50 ms, because the limits, the delivered bytes and the end of the server
    // can change during the wait. `waited` adds up over all waits of a request, while `most`
    // limits this one alone.
    for (double from = SecondsNow(), last = from;;) {
      pollfd one{descriptor, event, 0};
      const bool isReady = ::poll(&one, 1, kLook) > 0;
      const double now = SecondsNow();
      waited += now - std::exchange(last, now);
      if (event == POLLOUT) CountDelivered();
      if (isReady) return true;
      if (now - from > most || waited > CurrentWaitLimits().seconds || callers.HaveEnded()) return false;
    }
  }

  ssize_t Fail() {  // stops the library from answering
    hasFailed = true;
    return -1;
  }

  template <class Step>
  ssize_t Transfer(short event, Step step) {
    for (;;) {
      // Tries first, and waits only if the socket would block or a signal interrupted the call. A
      // 0 from `recv`, the client's end of sending, is passed on unchanged.
      const ssize_t moved = step();
      if (moved >= 0) return moved;
      if ((errno != EAGAIN && errno != EINTR) || !Wait(event)) return Fail();
    }
  }

  template <class Which>
  void ReadAddress(Which which, std::string& ip, int& port) const {
    // Reads IPv4 addresses. If the call fails, `ip` and `port` stay as they were.
    sockaddr_in address{};
    socklen_t size = sizeof address;
    char text[INET_ADDRSTRLEN] = "";
    if (which(descriptor, reinterpret_cast<sockaddr*>(&address), &size) != 0) return;
    ip = ::inet_ntop(AF_INET, &address.sin_addr, text, sizeof text) ? text : "";
    port = ntohs(address.sin_port);
  }

  const int descriptor;
  bool hasFailed = false;
  ClientThreads& callers;
  ClientThreads::Address& address;
  std::array<char, 16 << 10> buffer;
  std::size_t taken = 0, filled = 0;
  std::int64_t underway = 0;  // bytes sent but not received yet
  // Of the current request.
  double began = 0, waited = 0;  // `waited`: seconds for the client, less those earned by bytes
  std::int64_t arrived = 0;
};

}  // namespace

HttpLibrary::HttpLibrary() {
  set_payload_max_length(kLargestPost);
  set_keep_alive_max_count(1000000);  // this and the timeout are sent to clients
  set_keep_alive_timeout(static_cast<time_t>(kIdle));
}

void HttpLibrary::Begin() {
  constexpr int kQueue = 512;  // the library's own backlog is 5
  ::listen(svr_sock_, kQueue);
  accepting = std::thread([this] { Accept(); });
}

void HttpLibrary::Accept() {
  PendingConnections silent(svr_sock_,
                            [this](const std::string& address, int caller) { callers.Add(address, caller); });
  while (!callers.HaveEnded()) RunGuarded("new HTTP callers", [&] { silent.Poll(); });
}

void HttpLibrary::End() {
  // The order matters: Accept loops until the callers have ended, so joining it first would never
  // return, and it uses the listening socket until it is joined.
  callers.End();
  accepting.join();
  ::close(svr_sock_);
}

// While others wait, closes each connection after one request.
void HttpLibrary::Serve(int socket, ClientThreads::Address& from) {
  ClientStream line(socket, callers, from);
  auto answer = [&](auto& caller, bool closes, bool& isLast, auto prepare) {
    if constexpr (requires { process_request(caller, closes, isLast, prepare); }) {
      return process_request(caller, closes, isLast, prepare);
    } else {  // newer library versions need both addresses
      std::string ip, ownIp;
      int port = 0, ownPort = 0;
      caller.get_remote_ip_and_port(ip, port);
      caller.get_local_ip_and_port(ownIp, ownPort);
      return process_request(caller, ip, port, ownIp, ownPort, closes, isLast, prepare);
    }
  };
  for (bool isLast = false; !isLast && line.HasNextRequest();) {
    // Read once per request, so that what the library tells the client about closing agrees with
    // what this loop does.
    const bool othersWait = callers.AreOthersWaiting(from);
    const auto endsWithAForm = [&](httplib::Request& request) {  // closes, as the body may be unread
      if (request.method == "GET" || request.method == "HEAD") return;
      request.set_header("Connection", "close");
      isLast = true;
    };
    if (!answer(line, othersWait, isLast, endsWithAForm)) return;
    isLast |= othersWait;
  }
}
