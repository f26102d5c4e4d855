#include "server/http/http_library.hpp"

#include <poll.h>

#include <array>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

namespace {

constexpr std::size_t kThreads = 256;
constexpr int kCrowd = 128;       // callers; from then on only those stay who get on
constexpr double kIdle = 1;       // seconds until the next request begins
constexpr double kRequest = 300;  // seconds for all of a request
constexpr int kLook = 50;         // milliseconds between looks at what else ends a wait
constexpr std::int64_t kLargestRequest = HttpLibrary::kLargestPost + (64 << 10);
constexpr std::int64_t kMostArriving = 256 << 20, kSmallRequest = 1 << 20;

struct Patience {
  double seconds;         // of waiting for a caller
  double bytesPerSecond;  // that win them back
};
constexpr Patience kUsual{10, 4 << 10}, kInACrowd{1, 32 << 10};

double Seconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// One for each caller, as many as there have been at a time. Further callers wait.
class Threads : public httplib::TaskQueue {
 public:
  void enqueue(std::function<void()> task) override {
    std::lock_guard lock(mutex);
    tasks.push_back(std::move(task));
    if (tasks.size() > idle && threads.size() < kThreads) threads.emplace_back([this] { Work(); });
    changed.notify_one();
  }
  void shutdown() override {
    {
      std::lock_guard lock(mutex);
      hasEnded = true;
    }
    changed.notify_all();
    for (auto& thread : threads) thread.join();
  }

 private:
  void Work() {
    for (std::unique_lock lock(mutex);;) {
      ++idle;
      changed.wait(lock, [&] { return hasEnded || !tasks.empty(); });
      --idle;
      if (tasks.empty()) return;
      auto task = std::move(tasks.front());
      tasks.pop_front();
      lock.unlock();
      task();
      lock.lock();
    }
  }

  std::mutex mutex;
  std::condition_variable changed;
  std::deque<std::function<void()>> tasks;
  std::vector<std::thread> threads;
  std::size_t idle = 0;
  bool hasEnded = false;
};

class Line : public httplib::Stream {
 public:
  Line(int descriptor, const std::atomic<socket_t>& listening, HttpLibrary::Load& load)
      : descriptor(descriptor), listening(listening), load(load) {
    ++load.callers;
  }
  ~Line() override {
    load.arriving -= arrived;
    --load.callers;
    ::shutdown(descriptor, SHUT_RDWR);
    ::close(descriptor);
  }

  bool BeginsARequest() {
    load.arriving -= std::exchange(arrived, 0);
    waited = 0;
    const bool begins = !hasFailed && (taken < filled || Wait(POLLIN, kIdle));
    began = Seconds();
    return begins;
  }

  bool is_readable() const override { return true; }  // reading and writing wait themselves
  bool is_writable() const override { return true; }
  ssize_t read(char* to, std::size_t size) override {
    if (taken == filled) {
      if (Seconds() - began > kRequest || arrived > kLargestRequest ||
          (arrived > kSmallRequest && load.arriving > kMostArriving))
        return Fail();
      const ssize_t more =
          Move(POLLIN, [&] { return ::recv(descriptor, buffer.data(), buffer.size(), MSG_DONTWAIT); });
      if (more <= 0) return more;
      taken = 0, filled = static_cast<std::size_t>(more);
      arrived += more, load.arriving += more;
    }
    const std::size_t now = std::min(size, filled - taken);
    std::copy_n(buffer.data() + taken, now, to);
    taken += now;
    return static_cast<ssize_t>(now);
  }
  ssize_t write(const char* from, std::size_t size) override {
    return Move(POLLOUT, [&] { return ::send(descriptor, from, size, MSG_DONTWAIT | MSG_NOSIGNAL); });
  }
  void get_remote_ip_and_port(std::string& ip, int& port) const override { Name(::getpeername, ip, port); }
  void get_local_ip_and_port(std::string& ip, int& port) const override { Name(::getsockname, ip, port); }
  socket_t socket() const override { return descriptor; }

 private:
  Patience Allowed() const { return load.callers > kCrowd ? kInACrowd : kUsual; }

  bool Wait(short event, double most = kUsual.seconds) {
    const double from = Seconds();
    for (pollfd one{descriptor, event, 0}; ::poll(&one, 1, kLook) <= 0;) {
      const double now = Seconds() - from;
      if (now > most || waited + now > Allowed().seconds || listening == INVALID_SOCKET) return false;
    }
    waited += Seconds() - from;
    return true;
  }

  ssize_t Fail() {  // the library would answer, and let him go on
    hasFailed = true;
    return -1;
  }

  template <class Step>
  ssize_t Move(short event, Step step) {
    for (;;) {
      const ssize_t moved = step();
      if (moved >= 0) {
        waited = std::max(0., waited - static_cast<double>(moved) / Allowed().bytesPerSecond);
        return moved;
      }
      if ((errno != EAGAIN && errno != EINTR) || !Wait(event)) return Fail();
    }
  }

  template <class Which>
  void Name(Which which, std::string& ip, int& port) const {
    sockaddr_in address{};
    socklen_t size = sizeof address;
    char text[INET_ADDRSTRLEN] = "";
    if (which(descriptor, reinterpret_cast<sockaddr*>(&address), &size) != 0) return;
    ip = ::inet_ntop(AF_INET, &address.sin_addr, text, sizeof text) ? text : "";
    port = ntohs(address.sin_port);
  }

  const int descriptor;
  bool hasFailed = false;
  const std::atomic<socket_t>& listening;
  HttpLibrary::Load& load;
  std::array<char, 16 << 10> buffer;
  std::size_t taken = 0, filled = 0;
  // Of this request.
  double began = 0, waited = 0;  // for its caller, less what he has won back
  std::int64_t arrived = 0;
};

}  // namespace

HttpLibrary::HttpLibrary() {
  new_task_queue = [] { return new Threads; };
  set_payload_max_length(kLargestPost);
  set_keep_alive_max_count(1000000);  // these two are told to callers
  set_keep_alive_timeout(static_cast<time_t>(kIdle));
}

bool HttpLibrary::process_and_close_socket(socket_t socket) {
  Line line(socket, svr_sock_, load);
  for (bool isClosed = false; !isClosed && line.BeginsARequest();)
    if (!process_request(line, false, isClosed, nullptr)) return false;
  return true;
}
