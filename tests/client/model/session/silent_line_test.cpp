#include "client/net/client.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/player/bans.hpp"
#include "tests/client/rooms/in_room.hpp"

// The server stays connected but sends nothing, so the operating system reports no loss.
TEST_F(Playing, ASilentServerCausesAReconnect) {
  const std::string calls = "ReconnectServerWindow/Board";
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap("CommunityWindow/BottomRight/Email");
  Until("the search for a new line", [&] { return Sees(calls); }, 60);
  server.Do([&] { server.between = nullptr; });
  Until("the new line", [&] { return !Sees(calls); }, 60);
  Open("DanceHallWindow");
  WaitFor("HallWindow/Page/Scroll View/Grid");
}

TEST_F(InRoom, AQuietRoomKeepsItsConnection) {
  Create({.password = "1234"});
  for (double time = 0; time < 60; time += 0.1, Seconds(0.1))
    ASSERT_TRUE(Client::Instance().tcpClient->IsConnected()) << time;
}

// Juno signs out while the answers to the reconnect's sign-in are under way.
TEST_F(Playing, SigningOutDuringAReconnectIsFinal) {
  const std::string out = "ReconnectServerWindow/Board/SignIn", in = "LoginWindow/Welcome/Continue";
  server.Do([&] {
    server.between = [](Server::Session& session, const std::string& body) {
      session.server.After(0.1, [line = session.weak_from_this(), body] {
        if (const auto to = line.lock()) to->SendBody(body);
      });
    };
  });
  server.CutLines();
  Until("the search", [&] { return Reaches(out); });
  Tap(PointOf(WaitFor(out)));
  WaitFor(in, 60);
  Seconds(3);
  EXPECT_TRUE(Reaches(in));
}

// A client that repeated refused requests would fill the server's log.
TEST_F(Playing, ARefusedClientSendsNoMoreRequests) {
  auto asked = [&] { return server.Received<Qm::CS_PacketMessageBoxReq>().size(); };
  Seconds(70);  // the client sends this request every 90 s, so the next is due within the test
  const auto before = asked();
  server.Do([&] {
    server.notes.Of<Server::Bans>().players[usersn] = {Server::Now() + 3600, "Too loud at night."};
    server.FindPlayer(usersn)->Close();
  });
  const std::string why = "ReconnectServerWindow/Board/Note";
  Until("why", [&] { return Sees(why) && Text(why).find("Too loud") != std::string::npos; }, 10);
  Seconds(30);
  EXPECT_EQ(asked(), before);
  Tap("ReconnectServerWindow/Board/SignIn");
  WaitFor("LoginWindow/Welcome/Continue");
}
