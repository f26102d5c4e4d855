/*
 * Real connections over the loopback address test the socket classes. Their callbacks run apart
 * from the test's own thread, so they put what they get into an Inbox, where the test waits for
 * it. Listeners ask for port 0, which lets the system choose a free one, and Port() tells the
 * clients which. Connections are declared after their loop, so they end before it does.
 */
#include "engine/net/sockets.hpp"

#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>

#include "engine/net/settle.hpp"

namespace {

// Collects received data, so that a test can wait for it.
class Inbox {
 public:
  void Add(std::string_view bytes) {
    std::scoped_lock lock(mutex);
    text += bytes;
    changed.notify_all();
  }
  // Returns all that has come so far, not just `size` bytes, and keeps it. After five seconds it
  // returns even if too little has come, so a lost message fails the comparison instead of hanging
  // the test.
  std::string WaitForBytes(std::size_t size) {
    std::unique_lock lock(mutex);
    changed.wait_for(lock, std::chrono::seconds(5), [&] { return text.size() >= size; });
    return text;
  }

 private:
  std::mutex mutex;
  std::condition_variable changed;
  std::string text;
};

TEST(Sockets, CarryBytesBothWaysAndReportTheEnd) {
  Inbox atServer, atClient, end;
  SocketLoop loop;
  std::shared_ptr<TcpConnection> accepted;
  TcpListener listener(loop, "127.0.0.1", 0, [&](std::shared_ptr<TcpConnection> connection) {
    // Keeps the connection alive after this callback, and the handlers send through it.
    accepted = connection;
    connection->Listen({.received = [&](std::string_view bytes) {
      atServer.Add(bytes);
      accepted->Send("welcome");
      accepted->CloseWhenSent();
      return bytes.size();
    }});
  });
  TcpConnection client(loop);
  EXPECT_FALSE(client.Send("too early"));
  client.Open("localhost", listener.Port(), 5,
              {.opened = [&] { client.Send("hello"); },
               // Takes up to six bytes; the connection offers the rest again.
               .received =
                   [&](std::string_view bytes) {
                     // The seven bytes of `welcome` take at least two calls, for example `welcom`
                     // and then `e`. The returned number tells the connection how much is done
                     // with.
                     std::size_t taken = bytes.size() > 6 ? 6 : bytes.size();
                     atClient.Add(bytes.substr(0, taken));
                     return taken;
                   },
               .closed = [&](const std::string&) { end.Add("closed"); }});
  EXPECT_EQ(atServer.WaitForBytes(5), "hello");
  EXPECT_EQ(atClient.WaitForBytes(7), "welcome");
  EXPECT_EQ(end.WaitForBytes(6), "closed");
  EXPECT_FALSE(client.Send("too late"));
}

TEST(Sockets, AreNotInheritedByOtherPrograms) {
  const auto inherited = [] {
    std::string all;
    // The shell and its children inherit each descriptor that is not closed on exec, and Linux
    // shows a socket among them as a link whose text begins with `socket`.
    FILE* program = popen("readlink /proc/self/fd/* | grep socket", "r");
    for (int letter; (letter = std::fgetc(program)) != EOF;) all += static_cast<char>(letter);
    pclose(program);
    return all;
  };
  const std::string before = inherited();
  SocketLoop loop;
  Inbox opened;
  std::shared_ptr<TcpConnection> accepted;
  TcpListener listener(loop, "127.0.0.1", 0, [&](std::shared_ptr<TcpConnection> connection) {
    accepted = connection;
    connection->Listen({.opened = [&] { opened.Add("!"); }});
  });
  TcpConnection client(loop);
  client.Open("127.0.0.1", listener.Port(), 5, {.opened = [&] { opened.Add("!"); }});
  // Both ends must be open before the second look, or a socket that does not exist yet would pass
  // unnoticed.
  ASSERT_EQ(opened.WaitForBytes(2), "!!");
  EXPECT_EQ(inherited(), before);
}

TEST(Sockets, SettlingWaitsForEveryAnswer) {
  SocketLoop here, there;
  std::shared_ptr<TcpConnection> accepted;
  TcpListener listener(there, "127.0.0.1", 0, [&](std::shared_ptr<TcpConnection> connection) {
    accepted = connection;
    connection->Listen({.received = [&](std::string_view bytes) {
      accepted->Send(std::string(bytes));
      return bytes.size();
    }});
  });
  std::atomic<int> answers = 0;
  Inbox opened;
  TcpConnection client(here);
  client.Open("127.0.0.1", listener.Port(), 5,
              {.opened = [&] { opened.Add("!"); },
               .received =
                   [&](std::string_view bytes) {
                     ++answers;
                     return bytes.size();
                   }});
  ASSERT_EQ(opened.WaitForBytes(1), "!");
  // Each job posts the next one and the last one sends. With 3 the jobs run on `here`, `there` and
  // `here`, and then `?` goes out; with 0 it is sent at once from the test's thread.
  std::function<void(int)> pass = [&](int times) {
    if (!times) return void(client.Send("?"));
    (times % 2 ? here : there).Post([&, times] { pass(times - 1); });
  };
  for (int sent = 1; sent <= 1000; ++sent) {
    pass(sent % 10);  // passes through up to 9 jobs, on both loops in turn
    SettleOwnSockets();
    ASSERT_EQ(answers, sent);
  }
  client.Close();
  accepted->Close();
}

TEST(Sockets, AnswerFromTheAddressThatWasAsked) {
  SocketLoop loop;
  // The handler uses `listener` while that is still being made, which works because it first runs
  // when a datagram arrives.
  UdpListener listener(loop, "0.0.0.0", 0,
                       [&](auto& from, std::string_view bytes) { listener.Send(from, bytes); });
  for (const char* address : {"127.0.0.1", "127.0.0.2"}) {
    Inbox answers;
    UdpSocket client(loop, address, listener.Port(),
                     {.received = [&](std::string_view bytes) { answers.Add(bytes); }});
    client.Send("hello");
    EXPECT_EQ(answers.WaitForBytes(5), "hello") << address;
  }
}

TEST(Sockets, ReportARefusedConnection) {
  Inbox end;
  SocketLoop loop;
  // The listener ends with this statement, which leaves a port on which nobody listens.
  int free = TcpListener(loop, "127.0.0.1", 0, [](auto) {}).Port();
  TcpConnection client(loop);
  client.Open("127.0.0.1", free, 5, {.closed = [&](const std::string& reason) { end.Add(reason); }});
  EXPECT_FALSE(end.WaitForBytes(1).empty());
}

}  // namespace
