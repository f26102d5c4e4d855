/*
 * Watches connections until their request header is complete, then hands the socket to `ready`;
 * those that take too long are closed. Poll does one round: it waits, checks the callers, then
 * accepts new ones. `callers[i]` belongs to `lines[i + 1]`, so both lists must change together.
 */
#include "server/http/pending_connections.hpp"

#include <arpa/inet.h>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <string_view>
#include <thread>
#include <utility>

namespace {
constexpr std::chrono::milliseconds kLook{50};
constexpr std::chrono::seconds kPatience{10};
constexpr int kMostOfAnAddress = 256;
}  // namespace

// The listening socket must not block, since AcceptAll calls accept until nobody is left. The
// destructor does not close it.
PendingConnections::PendingConnections(int listening, Ready ready)
    : ready(std::move(ready)), lines{{listening, POLLIN, 0}} {
  ::fcntl(listening, F_SETFL, ::fcntl(listening, F_GETFL) | O_NONBLOCK);
}

PendingConnections::~PendingConnections() {
  while (!callers.empty()) Close(callers.size() - 1);
}

void PendingConnections::Poll() {
  ::poll(lines.data(), lines.size(), static_cast<int>(kLook.count()));
  const bool isCalled = lines[0].revents;
  const auto now = Clock::now();
  // Runs backwards, as removing a caller shifts those behind it.
  for (std::size_t i = callers.size(); i-- > 0;) {
    auto& line = lines[i + 1];
    // A line without events had part of a header; poll no longer reports its data, so it is
    // checked each round.
    const Received heard = line.revents || !line.events ? PeekRequest(line.fd) : Received::Nothing;
    if (heard == Received::All) {
      // Copied, since Remove erases both entries. The socket stays open and passes to `ready`.
      const PendingClient caller = callers[i];
      const int socket = line.fd;
      Remove(i);
      // The time counts from accepting, so sending single bytes does not extend it.
      ready(caller.address, socket);
    } else if (now - callers[i].since > kPatience) {
      Close(i);
    } else if (heard == Received::Something) {
      line.events = 0;  // else poll returns at once every time
    }
  }
  if (isCalled) AcceptAll();
}

// Returns All for a complete or too long header, or a closed connection: a thread handles these.
PendingConnections::Received PendingConnections::PeekRequest(int socket) {
  std::array<char, 16 << 10> head;
  // Peeking leaves the bytes in the socket for whoever reads the request.
  const ssize_t size = ::recv(socket, head.data(), head.size(), MSG_PEEK | MSG_DONTWAIT);
  if (size < 0) return errno == EAGAIN || errno == EINTR ? Received::Nothing : Received::All;
  const std::string_view text(head.data(), static_cast<std::size_t>(size));
  const bool isWhole = text.empty() || text.size() == head.size() || text.find("\r\n\r\n") != text.npos;
  return isWhole ? Received::All : Received::Something;
}

// Accepts all pending connections, or a stream of new ones would keep the others waiting.
void PendingConnections::AcceptAll() {
  constexpr int kMostAtOnce = 1000;  // accepted connections must be served, too
  for (int i = 0; i < kMostAtOnce && AcceptOne(); ++i) {
  }
}

bool PendingConnections::AcceptOne() {
  sockaddr_in from{};
  socklen_t size = sizeof from;
  const int socket = ::accept4(lines[0].fd, reinterpret_cast<sockaddr*>(&from), &size, SOCK_CLOEXEC);
  if (socket < 0) {
    // Other errors may persist and poll would return at once, so with nobody to drop, the thread
    // sleeps instead of spinning.
    if (errno == EAGAIN) return false;
    // Drops the oldest connection, as there may be no file handle left.
    if (!callers.empty())
      Close(0);
    else
      std::this_thread::sleep_for(kLook);
    return false;
  }
  char address[INET_ADDRSTRLEN] = "";
  ::inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
  if (PeekRequest(socket) == Received::All) return ready(address, socket), true;
  // New callers go to the end, so the first match is the oldest of this address. Closing it before
  // adding keeps the limit at 256.
  if (std::ranges::count(callers, address, &PendingClient::address) >= kMostOfAnAddress)
    Close(static_cast<std::size_t>(std::ranges::find(callers, address, &PendingClient::address) -
                                   callers.begin()));
  callers.push_back({address, Clock::now()});
  lines.push_back({socket, POLLIN, 0});
  return true;
}

void PendingConnections::Remove(std::size_t caller) {
  callers.erase(callers.begin() + static_cast<std::ptrdiff_t>(caller));
  lines.erase(lines.begin() + static_cast<std::ptrdiff_t>(caller) + 1);
}

void PendingConnections::Close(std::size_t caller) {
  ::close(lines[caller + 1].fd);
  Remove(caller);
}
