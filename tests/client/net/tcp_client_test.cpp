/*
 * Drives the client's TCP and UDP sockets against real local ones. Peer accepts connections and
 * exchanges raw bytes on its SocketLoop, while the test runs world frames and calls Run to handle
 * messages. Socket callbacks may come at any moment, so what they share with the test is locked,
 * and outcomes are polled with BecomesTrue instead of being checked once.
 */
#include "client/net/tcp_client.hpp"

#include <gtest/gtest.h>

#include "client/core/rc4.hpp"
#include "client/net/frames.hpp"
#include "client/net/udp_client.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "tests/errors.hpp"

namespace {

using namespace Qm;

// Masking with 15 also removes the sign bits that shifting a negative char brings in: for the byte
// AB, -85 >> 4 is -6, and -6 & 15 is 10, which gives A.
std::string Hex(std::string_view bytes) {
  std::string text;
  for (char c : bytes)
    for (int shift : {4, 0}) text += "0123456789ABCDEF"[c >> shift & 15];
  return text;
}

// Simulates a server that sends and receives raw bytes.
class Peer {
 public:
  Peer()
      : listener(loop, "127.0.0.1", 0, [this](std::shared_ptr<TcpConnection> connection) {
          connection->Listen({.received = [this](std::string_view bytes) {
            std::scoped_lock lock(mutex);
            received += bytes;
            return bytes.size();
          }});
          std::scoped_lock lock(mutex);
          // A newer connection replaces the previous one, so Send and CurrentConnection mean the
          // latest.
          line = connection;
        }) {}

  // Needs an accepted connection, because line is null until then; wait for CurrentConnection
  // first.
  void Send(std::string bytes) { CurrentConnection()->Send(std::move(bytes)); }
  std::shared_ptr<TcpConnection> CurrentConnection() {
    std::scoped_lock lock(mutex);
    return line;
  }
  std::string Received() {
    std::scoped_lock lock(mutex);
    return received;
  }
  int Port() const { return listener.Port(); }

 private:
  // The mutex and the text are declared before the loop so that they outlive it, since its
  // callbacks use both. The listener comes last because accepting a connection writes line.
  std::mutex mutex;
  std::string received;
  SocketLoop loop;
  std::shared_ptr<TcpConnection> line;
  TcpListener listener;
};

// Gives the condition 2000 tries, about two seconds at least, and advances the world by a
// millisecond before each pause. A condition that succeeds is evaluated once more for the result,
// so it must stay true when repeated.
template <class F>
bool BecomesTrue(F test) {
  for (int i = 0; i < 2000 && !test(); ++i) {
    World::Frame(0.001);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return test();
}

std::string Frame(const Message& message) { return *Frames::Pack(message.Encode(), Rc4::BuiltInKey()); }

class TcpClientTest : public testing::Test {
 protected:
  void SetUp() override {
    // Client and peer learn of the connection separately, so the setup waits for both before a
    // test may send from either end.
    client.Connect("127.0.0.1", peer.Port(), [this](bool success) { connected = success; });
    ASSERT_TRUE(BecomesTrue(
        [&] { return connected && peer.CurrentConnection() && peer.CurrentConnection()->IsOpen(); }));
  }
  Peer peer;
  TCPClient client;
  bool connected = false;
};

TEST_F(TcpClientTest, SendsNumberedEncryptedFrames) {
  ExpectErrors("too long to be sent");
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(client.Channel->Send(Message::New<CS_PacketLoginPingReq>()));
  ASSERT_TRUE(BecomesTrue([&] { return peer.Received().size() >= 14; }));
  // A frame here has 7 bytes, 2 of length and 5 of body, and the length counts itself. The bodies
  // therefore start at 2 and at 7 + 2 = 9. Each is deciphered on its own, starting afresh with the
  // key.
  std::string bytes = peer.Received(), first = bytes.substr(2, 5), second = bytes.substr(9);
  EXPECT_EQ(Hex(bytes.substr(0, 2)), "0700");
  Frames::Decipher(first, Rc4::BuiltInKey());
  Frames::Decipher(second, Rc4::BuiltInKey());
  // The two bodies differ only in their last byte, the frame's number: 00, then 01.
  EXPECT_EQ(Hex(first), "0800100B00");
  EXPECT_EQ(Hex(second), "0800100B01");

  auto long_ = Message::New<CS_PacketLoginRegisterReq>();
  // More than 65535, the largest number that a two-byte length can hold.
  long_->phone = std::string(70000, 'x');
  EXPECT_FALSE(client.Channel->Send(long_));
  client.Close();
  EXPECT_FALSE(client.Channel->Send(Message::New<CS_PacketLoginPingReq>()));
}

TEST_F(TcpClientTest, ReadsFiveMessagesAFrameAndTheLastOnesAfterADisconnect) {
  ExpectErrors("only this handler ends");
  std::vector<int> order;
  HandleMsgCallback second = [&](const Bytes&) { order.push_back(2); };
  // Unregisters the next handler in the middle of a dispatch and then throws. The second handler
  // must be skipped at once, and the third must still be called.
  client.Dispatcher->Register<CS_PacketEnterGameRes>([&](const Bytes& stream) {
    order.push_back(Message::Read<CS_PacketEnterGameRes>(stream)->gsid);
    client.Dispatcher->Unregister(PacketID::LOGIN_PROTOCOL, PacketID2::LOGIN_ENTER_GAME, second);
    throw std::runtime_error("only this handler ends");
  });
  client.Dispatcher->Register<CS_PacketEnterGameRes>(second);
  client.Dispatcher->Register<CS_PacketEnterGameRes>([&](const Bytes&) { order.push_back(3); });
  auto message = Message::New<CS_PacketEnterGameRes>();
  message->gsid = 77;
  std::string bytes;
  for (int i = 0; i < 7; ++i) bytes += Frame(*message);
  peer.Send(bytes + bytes.substr(0, 5));  // the last message is incomplete
  peer.CurrentConnection()->CloseWhenSent();
  ASSERT_TRUE(BecomesTrue([&] { return !client.CanSend(); }));
  client.Run();
  // Each message adds two entries, 77 and 3. The first Run handles five of the seven messages,
  // which makes 10, and the next one handles the other two, which makes 14. The client counts as
  // connected until those are handled, although the line has already ended.
  EXPECT_EQ(order.size(), 10u);
  EXPECT_EQ((std::vector{order[0], order[1]}), (std::vector{77, 3}));
  EXPECT_TRUE(client.IsConnected());
  client.Run();
  EXPECT_EQ(order.size(), 14u);
  EXPECT_FALSE(client.IsConnected());
}

TEST_F(TcpClientTest, SurvivesRandomBytesAndClosesAfterAnInvalidLength) {
  ExpectErrors("impossible length");
  std::uint32_t seed = 234;
  // The seed is fixed, so a failure can be repeated. The low 8 bits are dropped because they
  // repeat after short cycles in such a generator. The first call returns 1403403073 >> 8 =
  // 5482043, so the first body has 5482043 % 40 = 3 bytes.
  auto next = [&] { return seed = seed * 1664525 + 1013904223, seed >> 8; };
  for (int i = 0; i < 100'000; ++i) {
    Bytes body;
    body.resize(next() % 40);
    for (char& c : body) c = static_cast<char>(next());
    try {
      client.Channel->Handle(body);
    } catch (const std::exception&) {
      // The caller logs the error.
    }
  }
  // A length of 1 is impossible, since the length field alone takes 2 bytes. The explicit size
  // keeps the zero byte in the string.
  peer.Send(std::string("\1\0", 2));
  EXPECT_TRUE(BecomesTrue([&] {
    client.Run();
    return !client.IsConnected();
  })) << "after a length that cannot be, nothing can be trusted";
}

// The message and the end of the connection arrive while the client looks for messages.
TEST(TcpClient, HandlesTheLastMessageHoweverCloseTheEndFollows) {
  Peer peer;
  constexpr int kConnections = 150;
  int heard = 0;
  for (int i = 0; i < kConnections; ++i) {
    // Peer still holds the previous round's connection, so the wait below must see a different
    // one. Keeping this pointer also prevents the new connection from reusing its address.
    const auto last = peer.CurrentConnection();
    TCPClient client;
    client.Dispatcher->Register<CS_PacketEnterGameRes>([&](const Bytes&) { ++heard; });
    client.Connect("127.0.0.1", peer.Port(), [](bool) {});
    ASSERT_TRUE(BecomesTrue([&] {
      const auto now = peer.CurrentConnection();
      return client.IsConnected() && now != last && now->IsOpen();
    }));
    peer.Send(Frame(*Message::New<CS_PacketEnterGameRes>()));
    peer.CurrentConnection()->CloseWhenSent();
    while (client.IsConnected()) client.Run();
  }
  EXPECT_EQ(heard, kConnections);
}

TEST(TcpClient, ReportsAFailedConnection) {
  // The temporary Peer is destroyed at the end of this statement, which leaves a port where nobody
  // listens.
  int free = Peer().Port();
  TCPClient client;
  std::optional<bool> answer;
  client.Connect("127.0.0.1", free, [&](bool success) { answer = success; });
  ASSERT_TRUE(BecomesTrue([&] { return answer.has_value(); }));
  EXPECT_FALSE(*answer);
}

TEST(TcpClient, ConnectsToAServerByHostName) {
  Peer peer;  // listens on only one of the host name's addresses
  TCPClient client;
  client.Connect("localhost", peer.Port(), [](bool) {});
  EXPECT_TRUE(BecomesTrue([&] { return client.IsConnected(); }));
}

TEST(TcpClient, ConnectsToTheAddressGivenByScripts) {
  Peer peer;
  TCPClient client;
  Script::Start(nullptr);
  Script::Run("function NetworkHelper.GetIPType() return '127.0.0.1', 2 end", "test");
  client.Connect("127.0.0.2", peer.Port(), [](bool) {});
  Script::Stop();
  EXPECT_TRUE(BecomesTrue([&] { return client.IsConnected(); }));
}

TEST(UdpClient, TalksToOneAddressAndReportsFailures) {
  std::mutex mutex;
  std::vector<std::string> got, errors;
  auto keep = [&](const Bytes& bytes, int) {
    std::scoped_lock lock(mutex);
    got.push_back(bytes);
  };
  auto fail = [&](const std::string& text) {
    std::scoped_lock lock(mutex);
    errors.push_back(text);
  };
  UDPClient client;
  // 70000 is no valid port. The failure must be reported before StartReceive returns, and the
  // callback may itself call StopReceive.
  client.StartReceive("127.0.0.1", 70000, keep, [&](const std::string& text) {
    client.StopReceive();
    fail(text);
  });
  EXPECT_EQ(errors.size(), 1u);
  errors.clear();
  SocketLoop loop;
  UdpListener echo(loop, "127.0.0.1", 0, [&](auto& from, std::string_view bytes) { echo.Send(from, bytes); });
  client.StartReceive("127.0.0.1", echo.Port(), keep, fail);
  // The second argument limits what is sent: 5 of the 8 bytes, "la la".
  client.Send(Bytes("la la la"), 5);
  EXPECT_TRUE(BecomesTrue([&] {
    std::scoped_lock lock(mutex);
    return got == std::vector<std::string>{"la la"};
  }));
  client.StopReceive();
  client.Send(Bytes("x"), 1);
  EXPECT_EQ(errors, std::vector<std::string>{"send buffer fail!  The udpClient is null!"});
}

}  // namespace
