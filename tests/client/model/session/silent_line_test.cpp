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
