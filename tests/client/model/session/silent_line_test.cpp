#include "client/net/client.hpp"
#include "tests/client/playing.hpp"

// The connection stands, but nothing comes over it: no kernel ends that wait.
TEST_F(Playing, AServerThatSaysNothingMoreIsCalledAnew) {
  const std::string calls = "ReconnectServerWindow/Board";
  Seconds(60);
  ASSERT_TRUE(Client::Instance().tcpClient->IsConnected()) << "a quiet town is none that hangs";
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap("CommunityWindow/BottomRight/Email");
  Until("the search for a new line", [&] { return Sees(calls); }, 60);
  server.Do([&] { server.between = nullptr; });
  Until("the new line", [&] { return !Sees(calls); }, 60);
  Open("DanceHallWindow");
  WaitFor("HallWindow/Page/Scroll View/Grid");
}

// The answers to the new sign-in are still on their way then.
TEST_F(Playing, WhoSignsOutWhileTheNewLineIsMadeIsOut) {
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
