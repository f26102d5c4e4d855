#include "tests/client/playing.hpp"

#include "client/net/client.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"

using namespace Qm;

TEST_F(Playing, AGiftReachesTheScreen) {
  server.Do([&] {
    Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 500);
    Server::Mail::Send(server, usersn, {}, "For you");
  });
  Until("the gold", [] { return RoleManager::Instance().SelfData()->Gold == 2500; });
  Until("the dot", [] { return RedDotManager::Instance().IsRedDot(REDPOINT::REDPOINT_NOTE); });
  Open("BagWindow");
  Seconds(2);
  Shot("bag");
}

TEST_F(Playing, AnotherPlayerHearsOfIt) {
  Guest ada(server, "Ada");
  Client::Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  Until("the notice", [&] { return !ada.Heard<CS_PacketFriendAddNoticeRes>().empty(); });
}

TEST_F(Playing, AMinutePasses) { Seconds(60); }
