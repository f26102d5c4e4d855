#include "server/game_server.hpp"

#include <gtest/gtest.h>

#include <fstream>

#include "client/net/client.hpp"
#include "engine/objects/world.hpp"

namespace {

using namespace Qm;

class GameServerTest : public testing::Test {
 protected:
  void TearDown() override { Singletons::Clear(); }

  std::string Guest() {
    return Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
               [](auto& request) { request.mac = "0123456789abcdef"; })
        ->username;
  }

  template <class F>
  static bool Soon(F test) {
    for (int i = 0; i < 5000 && !test(); ++i) {
      World::Frame(0.001);
      Client::Instance().Update(0.001f);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return test();
  }

  // Sends and gives the one answer; none when the line breaks first.
  template <class Answer, class Request>
  std::shared_ptr<Answer> Ask(std::function<void(Request&)> fill = nullptr) {
    std::shared_ptr<Answer> answer;
    MsgListening listening(Client::Dispatcher(), Answer::kFamily, Answer::kMessage,
                           [&](const Bytes& stream) { answer = Message::Read<Answer>(stream); });
    auto request = Message::New<Request>();
    if (fill) fill(*request);
    Client::Channel().Send(request);
    Soon([&] { return answer || !Client::Instance().tcpClient->IsConnected(); });
    return answer;
  }

  void Connect(GameServer& server) {
    bool connected = false;
    Client::Instance().tcpClient->Connect("127.0.0.1", server.Port(),
                                          [&](bool success) { connected = success; });
    ASSERT_TRUE(Soon([&] { return connected; }));
    auto reply = Ask<CS_PacketLoginKeyRes, CS_PacketLoginKeyReq>();
    ASSERT_TRUE(reply && reply->key.size() == 8);
    Bytes key;
    for (int byte : reply->key) key += static_cast<char>(byte);
    Client::Channel().SetKey(key);
  }

  ret_error_code SignIn(const std::string& name, const std::string& password) {
    auto answer = Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>([&](auto& request) {
      request.username = name;
      request.passwd = password;
    });
    return answer ? answer->res : static_cast<ret_error_code>(-1);
  }
};

TEST_F(GameServerTest, KeepsAccountsWithoutTheirPasswords) {
  auto folder = std::filesystem::temp_directory_path() / Format("game_server_test_{0}", getpid());
  std::string file = (folder / "accounts.json").string(), guest;
  {
    GameServer server({.accounts = file});
    Connect(server);
    auto registered = Ask<CS_PacketLoginRegisterRes, CS_PacketLoginRegisterReq>([](auto& request) {
      request.username = "Mika.Hale";
      request.passwd = "jingle-jangle";
    });
    EXPECT_EQ(registered->res, ret_error_code::ERROR_NONE);
    guest = Guest();
  }
  GameServer server({.accounts = file});
  Connect(server);
  EXPECT_EQ(Guest(), guest);
  EXPECT_NE(SignIn("mika.hale", "jingle"), ret_error_code::ERROR_NONE);
  EXPECT_NE(SignIn("nobody", "jingle-jangle"), ret_error_code::ERROR_NONE);
  EXPECT_EQ(SignIn("mika.hale", "jingle-jangle"), ret_error_code::ERROR_NONE);
  std::ifstream in(file);
  std::string kept(std::istreambuf_iterator<char>(in), {});
  EXPECT_NE(kept.find("Mika.Hale"), std::string::npos);
  EXPECT_EQ(kept.find("jingle"), std::string::npos);
  EXPECT_EQ(kept.find("0123456789abcdef"), std::string::npos);
  std::filesystem::remove_all(folder);
}

}  // namespace
