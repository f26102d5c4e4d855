/*
 * Stands between client and server as a local relay: for each accepted connection it opens one to
 * the server, and passes the bytes of either side to the other. Data goes through one queue,
 * `underWay`, from which Deliver() releases what is due. Deliver() and the destructor post their
 * work to the loop instead of touching the queue themselves.
 */
#include "tools/live/slow_connection.hpp"

#include <future>

#include "engine/base/time.hpp"

static constexpr const char* kHere = "127.0.0.1";

SlowConnection::SlowConnection(int serverPort)
    : serverPort(serverPort),
      listener(std::make_unique<TcpListener>(loop, kHere, 0, [this](const End& game) { Accept(game); })) {}

SlowConnection::~SlowConnection() {
  std::promise<void> ended;
  loop.Post([&] {
    listener = nullptr;
    underWay.clear();
    for (auto& end : std::exchange(ends, {})) end->Close();  // breaks ref cycles
    ended.set_value();
  });
  // The posted work refers to `ended` on this stack and to members, so it must finish before
  // either goes away.
  ended.get_future().wait();
}

void SlowConnection::Accept(const End& game) {
  constexpr double kSeconds = 10;
  const auto server = std::make_shared<TcpConnection>(loop);
  ends.insert({game, server});
  auto events = Forward(server, game);
  // The game's side is listened to only once the server's side is open, so its bytes have
  // somewhere to go.
  events.opened = [this, game, server] { game->Listen(Forward(game, server)); };
  server->Open(kHere, serverPort, kSeconds, std::move(events));
}

TcpConnection::Events SlowConnection::Forward(const End& from, const End& to) {
  return {.received =
              [this, to](std::string_view bytes) {
                DeliverLater([to, bytes = std::string(bytes)] { to->Send(bytes); });
                return bytes.size();
              },
          .closed =
              [this, from, to](const std::string&) {
                ends.erase(from);
                // Closes the other end at once, unless data is still under way.
                underWay.empty() ? to->CloseWhenSent() : DeliverLater([to] { to->CloseWhenSent(); });
              }};
}

void SlowConnection::DeliverLater(std::function<void()> arrive) {
  // Even without a delay, new data queues behind older data still under way, or it would overtake
  // it.
  if (delay == 0 && underWay.empty()) return arrive();
  underWay.push_back({Time::Real() + delay, std::move(arrive)});
}

void SlowConnection::Deliver() {
  loop.Post([this] {
    while (!underWay.empty() && underWay.front().due <= Time::Real()) {
      const auto first = std::move(underWay.front());
      underWay.pop_front();
      first.arrive();
    }
  });
}
