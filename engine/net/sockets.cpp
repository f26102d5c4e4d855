/*
 * Runs TCP and UDP sockets on background asio loops, each with one thread. The public objects are
 * handles to a shared Core: their calls mostly post jobs to the loop, and pending handlers hold
 * the Core, so it can outlive its handle until they are done. Events reach the owner on the loop's
 * thread through an EventGate, which a closing handle shuts so that no event follows. The counters
 * `moves` and `unended` record activity across the loops, and SettleSockets watches them to tell
 * when the process's own traffic has come to rest.
 */
#include "engine/net/sockets.hpp"

#include "engine/net/settle.hpp"

#define ASIO_STANDALONE
#define ASIO_NO_DEPRECATED
#include <fcntl.h>
#include <netinet/tcp.h>

#include <asio.hpp>
#include <cstring>
#include <deque>
#include <latch>
#include <mutex>
#include <set>
#include <thread>

#include "engine/base/log.hpp"

namespace {

using Tcp = asio::ip::tcp;
using Udp = asio::ip::udp;
using Error = std::error_code;

constexpr std::size_t kMostWaiting = 4 << 20;  // unsent bytes per connection
constexpr auto kFullPause = std::chrono::milliseconds(100);

std::atomic<int> moves = 0;     // events of all sockets (sent, received, closed), counted once handled
std::atomic<int> unended = 0;   // jobs of all loops, posted or running
std::atomic<int> settled = -1;  // `moves` when all was last quiet

struct CountedJob {
  // A moved-from object still counts down in its destructor, so the move constructor counts up
  // like the default one. That keeps `unended` above 0 from posting until the job is destroyed,
  // whether it ran or was dropped with its loop.
  CountedJob() { ++unended; }
  CountedJob(CountedJob&&) : CountedJob() {}
  ~CountedJob() { --unended; }
};

template <class F>
void After(asio::io_context& context, std::chrono::steady_clock::duration time, F job) {
  // The handler owns the timer: destroying it at the end of this function would cancel the wait.
  // Only the running job is counted, not the wait, so SettleSockets does not sit out timers.
  auto timer = std::make_shared<asio::steady_timer>(context, time);
  timer->async_wait([timer, job = std::move(job)](Error error) mutable {
    const CountedJob now;
    if (!error) job();
  });
}

// Runs `job` on the loop's thread. Drops it once the loop has stopped: some sockets end together with it.
template <class F>
void PostTo(asio::io_context& context, F job) {
  ++moves;
  if (!context.stopped()) asio::post(context, std::move(job));
}

// Detects silently lost connections, as after sleep or in a tunnel, within half a minute.
void EnableKeepAlive(int handle) {
  // An idle connection is probed after 10 s and then every 5 s, and 4 missing answers end it: 10 +
  // 4 * 5 = 30 s. TCP_USER_TIMEOUT, in milliseconds, puts the same limit on sent data that is not
  // acknowledged.
  auto set = [&](int level, int option, int value) {
    setsockopt(handle, level, option, &value, sizeof(value));
  };
  set(SOL_SOCKET, SO_KEEPALIVE, 1);
  set(IPPROTO_TCP, TCP_KEEPIDLE, 10);
  set(IPPROTO_TCP, TCP_KEEPINTVL, 5);
  set(IPPROTO_TCP, TCP_KEEPCNT, 4);
  set(IPPROTO_TCP, TCP_USER_TIMEOUT, 30'000);
}

// Keeps a browser that the game starts from inheriting the socket, and holding it open after a crash.
void SetCloseOnExec(int handle) { fcntl(handle, F_SETFD, FD_CLOEXEC); }

std::string TextOf(const Tcp::endpoint& place) {
  return place.address().to_string() + ":" + std::to_string(place.port());
}

// Lets the owner stop all events from another thread: events run under its lock.
class EventGate {
 public:
  // The lock is recursive since an event may close its own socket, which comes back to Close on
  // the same thread. The count follows the event, so that SettleSockets sees the change only when
  // the event's effects are there.
  template <class F>
  void Run(std::string_view place, F event) {
    {
      std::scoped_lock lock(mutex);
      if (open) RunGuarded(place, event);
    }
    ++moves;
  }
  // Waits for an event that is running on another thread; after the return none starts. A caller
  // must not hold a lock that an event needs, or both wait forever.
  void Close() {
    std::scoped_lock lock(mutex);
    open = false;
  }

 private:
  std::recursive_mutex mutex;
  bool open = true;
};

}  // namespace

// Socket loops

struct SocketLoop::Core {
  asio::io_context context{1};
  // Keeps run() from returning while the loop has nothing to do.
  asio::executor_work_guard<asio::io_context::executor_type> work = asio::make_work_guard(context);
  std::thread thread;
};

namespace {
struct AllLoops {
  std::mutex mutex;
  std::set<SocketLoop*> loops;
};
AllLoops& Loops() {
  static AllLoops& all = *new AllLoops;  // never freed: static loops may end later
  return all;
}
}  // namespace

SocketLoop::SocketLoop() : core(std::make_unique<Core>()) {
  core->thread = std::thread([core = core.get()] { core->context.run(); });
  std::scoped_lock lock(Loops().mutex);
  Loops().loops.insert(this);
}

SocketLoop::~SocketLoop() {
  {
    // Leaves the set first, and waits here while SettleSockets holds the lock: a stopped loop
    // would not run the job that SettleSockets waits for.
    std::scoped_lock lock(Loops().mutex);
    Loops().loops.erase(this);
  }
  core->context.stop();
  core->thread.join();
}

void SocketLoop::Post(std::function<void()> job) {
  asio::post(core->context, [now = CountedJob(), job = std::move(job)] { RunGuarded("socket loop", job); });
}

void SocketLoop::After(double seconds, std::function<void()> job) {
  auto time =
      std::chrono::duration_cast<std::chrono::steady_clock::duration>(std::chrono::duration<double>(seconds));
  Post([this, time, job = std::move(job)]() mutable {
    ::After(core->context, time, [job = std::move(job)] { RunGuarded("socket loop", job); });
  });
}

void SettleSockets() {
  // The lock keeps loops from coming or going during the wait. A job of a loop must not call this:
  // its thread would wait for a job that only it can run.
  std::scoped_lock lock(Loops().mutex);
  // Loops check their sockets between jobs, so only two quiet rounds prove that nothing has come.
  int before = 0;
  for (int quiet = 0; quiet < 2; ++quiet) {
    before = moves;
    std::latch served(std::ssize(Loops().loops));
    for (auto* loop : Loops().loops) asio::post(loop->core->context, [&] { served.count_down(); });
    served.wait();
    // With the loop's increment, -1 becomes 0, so both rounds start again: quiet, busy, quiet,
    // quiet takes four rounds.
    if (moves != before || unended) quiet = -1;
  }
  settled = before;
}

void SettleOwnSockets() {
  if (unended || moves != settled) SettleSockets();
}

// TCP

struct TcpConnection::Core : std::enable_shared_from_this<Core> {
  explicit Core(asio::io_context& context)
      : context(context), socket(context), resolver(context), limit(context) {}

  void Open(const std::string& host, int port, double timeout) {
    limit.expires_after(std::chrono::milliseconds(static_cast<int>(timeout * 1000)));
    limit.async_wait([self = shared_from_this()](Error error) {
      // Canceling the timer cannot take back a handler that is already queued, so isOpen is
      // checked, too.
      if (!error && !self->isOpen) self->End("no answer in time");
    });
    resolver.async_resolve(host, std::to_string(port), Tcp::resolver::numeric_service,
                           [self = shared_from_this()](Error error, Tcp::resolver::results_type found) {
                             if (error) return self->End(error.message());
                             asio::async_connect(self->socket, found,
                                                 [self](Error error, const Tcp::endpoint& there) {
                                                   if (error) return self->End(error.message());
                                                   self->limit.cancel();
                                                   self->peer = TextOf(there);
                                                   self->Start();
                                                 });
                           });
  }

  void Start() {
    if (ended) return;
    Error ignored;
    socket.set_option(Tcp::no_delay(true), ignored);
    EnableKeepAlive(socket.native_handle());
    SetCloseOnExec(socket.native_handle());
    // Set before the event, so that `opened` may send already. Reading begins after it, so bytes
    // cannot arrive before `opened`.
    isOpen = true;
    gate.Run("connection opened", [&] {
      if (events->opened) events->opened();
    });
    Read();
  }

  void Read() {
    if (ended) return;
    socket.async_read_some(asio::buffer(buffer.data() + kept, buffer.size() - kept),
                           [self = shared_from_this()](Error error, std::size_t size) {
                             // The last bytes can come before an error: they are delivered first,
                             // and Next ends the connection with lastError only when they are
                             // taken.
                             self->kept += size;
                             self->Deliver();
                             if (error)
                               self->lastError =
                                   error == asio::error::eof ? "the other end closed it" : error.message();
                             self->Next();
                           });
  }

  // The receiver returns how many bytes it took. If it takes 4 of 10, the other 6 move to the
  // front and `kept` becomes 6. Without a receiver the bytes are dropped, and a count above `kept`
  // is cut to it.
  void Deliver() {
    gate.Run("bytes received", [&] {
      std::size_t taken =
          kept && events->received ? std::min(kept, events->received({buffer.data(), kept})) : kept;
      std::copy(buffer.begin() + static_cast<std::ptrdiff_t>(taken),
                buffer.begin() + static_cast<std::ptrdiff_t>(kept), buffer.begin());
      kept -= taken;
    });
  }

  // Reads on only when everything is taken. Leftovers are offered again every 100 ms without new
  // bytes, so a receiver cannot leave half a message here to wait for the rest. Meanwhile TCP's
  // flow control slows the sender.
  void Next() {
    if (!kept) return lastError.empty() ? Read() : End(lastError);
    ::After(context, kFullPause, [self = shared_from_this()] {
      if (self->ended) return;
      self->Deliver();
      self->Next();
    });
  }

  // Joins all that the loop's thread sends in one job into one write, right after that job.
  void Add(std::string bytes) {
    // Runs only on the loop's thread. Three messages sent in one job queue three strings but post
    // one write, as willWrite stays true until that write's job runs.
    waiting.push_back(std::move(bytes));
    if (std::exchange(willWrite, true)) return;
    PostTo(context, [self = shared_from_this()] {
      self->willWrite = false;
      self->Write();
    });
  }

  void Write() {
    // Only one asio write may be in progress per socket, or their bytes could mix. What comes
    // meanwhile stays in `waiting`, and the end of the write calls this again.
    if (ended || writing) return;
    if (waiting.empty()) {
      // Nothing is queued or being written here, so a connection that CloseWhenSent marked can
      // end.
      if (closing) End({});
      return;
    }
    writing = true;
    // Sends all waiting messages in one call.
    sending.clear();
    for (auto& bytes : waiting) sending += bytes;
    waiting.clear();
    asio::async_write(socket, asio::buffer(sending), [self = shared_from_this()](Error error, std::size_t) {
      self->writing = false;
      self->unsent -= self->sending.size();
      if (error) return self->End(error.message());
      self->Write();
    });
    ++moves;
  }

  // Takes effect once, whatever fails first: closing the socket makes pending handlers come back
  // with errors, and they end up here again. An owner that called Close gets no `closed` event,
  // since its gate is shut; after CloseWhenSent it comes with an empty reason.
  void End(const std::string& reason) {
    if (std::exchange(ended, true)) return;
    isOpen = false;
    Error ignored;
    resolver.cancel();
    limit.cancel();
    socket.shutdown(Tcp::socket::shutdown_both, ignored);
    socket.close(ignored);
    gate.Run("connection closed", [&] {
      if (events->closed) events->closed(reason);
    });
    gate.Close();
    // Frees the events in a later job, or with the loop: they may own this connection, and one may be
    // running.
    PostTo(context, [old = std::exchange(events, std::make_shared<Events>())] {});
  }

  asio::io_context& context;
  Tcp::socket socket;
  Tcp::resolver resolver;
  asio::steady_timer limit;
  std::shared_ptr<Events> events = std::make_shared<Events>();
  EventGate gate;
  std::vector<char> buffer = std::vector<char>(64 << 10);
  std::size_t kept = 0;
  std::deque<std::string> waiting;
  std::string sending, peer, local, lastError;
  // Used only on the loop's thread; the atomics below are also used by callers on other threads.
  bool willWrite = false, writing = false, closing = false, ended = false;
  std::atomic<bool> isOpen = false;
  std::atomic<std::size_t> unsent = 0;
};

TcpConnection::TcpConnection(SocketLoop& loop) : core(std::make_shared<Core>(loop.core->context)) {}

TcpConnection::~TcpConnection() { Close(); }

void TcpConnection::Open(const std::string& host, int port, double timeout, Events events) {
  PostTo(core->context, [core = core, host, port, timeout, events = std::move(events)]() mutable {
    if (core->ended) return;
    *core->events = std::move(events);
    core->Open(host, port, timeout);
  });
}

// Starts a connection that a TcpListener accepted. Nothing is read before this, so no bytes are
// lost while no events are set.
void TcpConnection::Listen(Events events) {
  PostTo(core->context, [core = core, events = std::move(events)]() mutable {
    if (core->ended) return;
    *core->events = std::move(events);
    core->Start();
  });
}

bool TcpConnection::IsOpen() const { return core->isOpen; }

bool TcpConnection::Send(std::string bytes) {
  // The limit includes bytes being written: with 4,000,000 unsent, 200,000 more would exceed
  // 4,194,304 and are refused whole. True means queued, not received by the peer.
  if (!core->isOpen || core->unsent + bytes.size() > kMostWaiting) return false;
  core->unsent += bytes.size();
  if (core->context.get_executor().running_in_this_thread()) return core->Add(std::move(bytes)), true;
  PostTo(core->context, [core = core, bytes = std::move(bytes)]() mutable {
    core->waiting.push_back(std::move(bytes));
    core->Write();
  });
  return true;
}

// Refuses new sends, then stops events, then ends the connection on its loop; queued bytes are
// dropped. The job holds the Core, so the handle may be destroyed at once.
void TcpConnection::Close() {
  core->isOpen = false;
  core->gate.Close();
  if (core->context.stopped()) return;
  ++moves;
  asio::dispatch(core->context, [core = core] { core->End({}); });  // immediate on the loop's thread
}

// The handle must live until the bytes are out, as its destructor calls Close and would drop them.
void TcpConnection::CloseWhenSent() {
  PostTo(core->context, [core = core] {
    core->closing = true;
    core->Write();
  });
}

// Peer is "address:port"; Local is an address without port and set only for accepted connections.
std::string TcpConnection::Peer() const { return core->peer; }
std::string TcpConnection::Local() const { return core->local; }

struct TcpListener::Core : std::enable_shared_from_this<Core> {
  // Opens, binds and listens, and throws if that fails, as when the port is taken.
  Core(SocketLoop& loop, Tcp::endpoint place) : loop(loop), acceptor(loop.core->context, place) {
    SetCloseOnExec(acceptor.native_handle());
  }

  void Accept() {
    auto connection = std::make_shared<TcpConnection>(loop);
    acceptor.async_accept(connection->core->socket, [self = shared_from_this(), connection](Error error) {
      if (!self->acceptor.is_open()) return;
      // Retries later: there may be no free handles.
      if (error) return ::After(self->loop.core->context, kFullPause, [self] { self->Accept(); });
      self->HandOver(connection);
      self->AcceptWaiting();
      self->Accept();
    });
  }

  // Accepts further waiting connections at once: one per turn would be slow when many players connect.
  void AcceptWaiting() {
    constexpr int kMostAtOnce = 100;
    Error error;
    // Makes accept return an error when no connection waits, which ends the loop below instead of
    // blocking the thread.
    acceptor.non_blocking(true, error);
    for (int i = 0; i < kMostAtOnce && !error; ++i) {
      auto connection = std::make_shared<TcpConnection>(loop);
      acceptor.accept(connection->core->socket, error);
      if (!error) HandOver(connection);
    }
  }

  void HandOver(const std::shared_ptr<TcpConnection>& connection) {
    Error ignored;
    connection->core->local = connection->core->socket.local_endpoint(ignored).address().to_string();
    connection->core->peer = TextOf(connection->core->socket.remote_endpoint(ignored));
    // The callback has to keep the pointer, or the connection closes as soon as the accepting code
    // drops its own.
    gate.Run("connection accepted", [&] { accepted(connection); });
  }

  SocketLoop& loop;
  Tcp::acceptor acceptor;
  EventGate gate;
  std::function<void(std::shared_ptr<TcpConnection>)> accepted;
};

TcpListener::TcpListener(SocketLoop& loop, const std::string& address, int port,
                         std::function<void(std::shared_ptr<TcpConnection>)> accepted)
    : core(std::make_shared<Core>(
          loop, Tcp::endpoint(asio::ip::make_address(address), static_cast<std::uint16_t>(port)))) {
  core->accepted = std::move(accepted);
  PostTo(loop.core->context, [core = core] { core->Accept(); });
}

TcpListener::~TcpListener() {
  // After this no connection is handed over; the acceptor itself closes on its loop, where the
  // handlers use it.
  core->gate.Close();
  PostTo(core->loop.core->context, [core = core] {
    Error ignored;
    core->acceptor.close(ignored);
  });
}

// With port 0 the system picks a free one, which this tells.
int TcpListener::Port() const { return core->acceptor.local_endpoint().port(); }

// UDP

struct UdpSocket::Core : std::enable_shared_from_this<Core> {
  Core(asio::io_context& context, const Udp::endpoint& target)
      : context(context), socket(context, target.protocol()) {
    constexpr int kBuffer = 128 << 10;
    socket.set_option(asio::socket_base::send_buffer_size(kBuffer));
    socket.set_option(asio::socket_base::receive_buffer_size(kBuffer));
    SetCloseOnExec(socket.native_handle());
    socket.connect(target);  // the system now drops packets from others
    // Set now, or the first receive would set it on the loop's thread, perhaps during a send.
    socket.native_non_blocking(true);
  }

  void Receive() {
    socket.async_receive(asio::buffer(buffer), [self = shared_from_this()](Error error, std::size_t size) {
      // Other errors, such as a refusal by the target's machine, do not end the chain: they go to
      // `failed`, if set, and receiving goes on. `received` must be set. Its bytes lie in the
      // shared buffer and hold only during the event.
      if (error == asio::error::operation_aborted || !self->socket.is_open()) return;
      self->gate.Run("datagram received", [&] {
        if (!error)
          self->events.received({self->buffer.data(), size});
        else if (self->events.failed)
          self->events.failed(error.message());
      });
      self->Receive();
    });
  }

  asio::io_context& context;
  Udp::socket socket;
  Events events;
  EventGate gate;
  std::vector<char> buffer = std::vector<char>(64 << 10);
};

UdpSocket::UdpSocket(SocketLoop& loop, const std::string& address, int port, Events events)
    : core(std::make_shared<Core>(loop.core->context, Udp::endpoint(asio::ip::make_address(address),
                                                                    static_cast<std::uint16_t>(port)))) {
  core->events = std::move(events);
  PostTo(loop.core->context, [core = core] { core->Receive(); });
}

UdpSocket::~UdpSocket() { Close(); }

void UdpSocket::Close() {
  core->gate.Close();
  PostTo(core->context, [core = core] {
    Error ignored;
    core->socket.close(ignored);
  });
}

std::size_t UdpSocket::Send(std::string_view bytes) {
  // Sends on the caller's thread, not on the loop. asio throws if the system reports an error.
  const std::size_t sent = core->socket.send(asio::buffer(bytes));
  ++moves;
  return sent;
}

struct UdpListener::Core : std::enable_shared_from_this<Core> {
  Core(asio::io_context& context, const Udp::endpoint& place) : context(context), socket(context, place) {
    const int yes = 1;
    // Asks the system to attach the local IPv4 address to each datagram, which LocalAddress reads.
    setsockopt(socket.native_handle(), IPPROTO_IP, IP_PKTINFO, &yes, sizeof(yes));
  }

  void Receive() {
    // Only waits for data: asio's own receive does not give the attached address, so ReceiveOne
    // calls recvmsg itself.
    socket.async_wait(Udp::socket::wait_read, [self = shared_from_this()](Error error) {
      if (error == asio::error::operation_aborted || !self->socket.is_open()) return;
      self->ReceiveOne();
      self->Receive();
    });
  }

  void ReceiveOne() {
    Udp::endpoint from;
    Datagram datagram(from, buffer.data(), buffer.size());
    // Must not block the loop if the datagram is gone after all, as after a bad checksum; then the
    // next wait follows.
    const ssize_t size = recvmsg(socket.native_handle(), &datagram.head, MSG_DONTWAIT);
    if (size < 0) return;
    // The system wrote the address into `from` directly, so its real length has to be set before
    // use.
    from.resize(datagram.head.msg_namelen);
    gate.Run("datagram received", [&] {
      received({from.address().to_string(), from.port(), datagram.LocalAddress()},
               {buffer.data(), static_cast<std::size_t>(size)});
    });
  }

  void Send(const Peer& to, std::string_view bytes) {
    Udp::endpoint there(asio::ip::make_address(to.address), static_cast<std::uint16_t>(to.port));
    Datagram datagram(there, const_cast<char*>(bytes.data()), bytes.size());
    datagram.SetLocalAddress(to.local);
    sendmsg(socket.native_handle(), &datagram.head, MSG_DONTWAIT | MSG_NOSIGNAL);
  }

  // A datagram with both addresses: clients accept answers only from the address they wrote to, and a machine
  // may have several.
  struct Datagram {
    Datagram(Udp::endpoint& peer, char* bytes, std::size_t size) : part{bytes, size} {
      head.msg_name = peer.data(), head.msg_namelen = static_cast<socklen_t>(peer.capacity());
      head.msg_iov = &part, head.msg_iovlen = 1;
      head.msg_control = control, head.msg_controllen = sizeof(control);
    }
    // `head` points to this object's own `part` and `control`; in a copy it would still point to
    // the old ones.
    Datagram(const Datagram&) = delete;

    std::string LocalAddress() {
      for (auto* item = CMSG_FIRSTHDR(&head); item; item = CMSG_NXTHDR(&head, item)) {
        if (item->cmsg_level != IPPROTO_IP || item->cmsg_type != IP_PKTINFO) continue;
        in_pktinfo info;
        std::memcpy(&info, CMSG_DATA(item), sizeof(info));
        return asio::ip::address_v4(ntohl(info.ipi_spec_dst.s_addr)).to_string();
      }
      return {};
    }
    void SetLocalAddress(const std::string& address) {
      Error none;
      in_pktinfo info{};
      info.ipi_spec_dst.s_addr = htonl(asio::ip::make_address_v4(address, none).to_uint());
      // Without a valid IPv4 address there is no control data, and the system chooses the sender's
      // address. This also covers the empty text that LocalAddress returns when nothing was
      // attached.
      if (none) return void(head.msg_controllen = 0);
      auto* item = CMSG_FIRSTHDR(&head);
      item->cmsg_level = IPPROTO_IP, item->cmsg_type = IP_PKTINFO, item->cmsg_len = CMSG_LEN(sizeof(info));
      std::memcpy(CMSG_DATA(item), &info, sizeof(info));
    }

    msghdr head{};
    iovec part;
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))] = {};
  };

  asio::io_context& context;
  Udp::socket socket;
  std::function<void(const Peer&, std::string_view)> received;
  EventGate gate;
  std::vector<char> buffer = std::vector<char>(64 << 10);
};

UdpListener::UdpListener(SocketLoop& loop, const std::string& address, int port,
                         std::function<void(const Peer&, std::string_view)> received)
    : core(std::make_shared<Core>(loop.core->context, Udp::endpoint(asio::ip::make_address(address),
                                                                    static_cast<std::uint16_t>(port)))) {
  core->received = std::move(received);
  PostTo(core->context, [core = core] { core->Receive(); });
}

UdpListener::~UdpListener() {
  core->gate.Close();
  PostTo(core->context, [core = core] {
    Error ignored;
    core->socket.close(ignored);
  });
}

int UdpListener::Port() const { return core->socket.local_endpoint().port(); }

void UdpListener::Send(const Peer& to, std::string_view bytes) {
  core->Send(to, bytes);
  ++moves;
}

// Host names

bool IsAddress(const std::string& text) {
  Error error;
  asio::ip::make_address(text, error);
  return !error;
}

bool IsAddress6(const std::string& text) {
  Error error;
  asio::ip::make_address_v6(text, error);
  return !error;
}

bool IsHostName(const std::string& text) {
  constexpr std::size_t kLongest = 253;
  Error error;
  if (const auto address = asio::ip::make_address_v4(text, error); !error) return !address.is_unspecified();
  auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
  auto mayBeInName = [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '-' || c == '_'; };
  return text.size() <= kLongest && std::ranges::all_of(text, mayBeInName) &&
         std::ranges::any_of(text, isLetter);
}

// Blocks the caller during the lookup, so keep it off the loops' threads. Returns the first
// address found, or an empty string on failure.
std::string ResolveHost(const std::string& host) {
  if (IsAddress(host)) return host;
  asio::io_context context;
  Error error;
  auto found = Tcp::resolver(context).resolve(host, "", error);
  return error || found.empty() ? std::string() : found.begin()->endpoint().address().to_string();
}
