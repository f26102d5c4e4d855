/*
 * Sends gift codes as two players and counts what arrives in their bags, so a refused code shows
 * only as a missing item.
 */
#include "client/protocol/messages/rewards.hpp"
#include "tests/server/guest.hpp"

TEST(GiftCodes, WorkOncePerPlayerAndGuessingIsLimited) {
  constexpr int kStars = 29001, kChest = 27101;
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
  auto write = [](Guest& who, const std::string& code) {
    who.Send<Qm::CS_PacketCDkeyExchangeReq>([&](auto& request) { request.cdkey = code; });
  };
  auto count = [&](Guest& who, int thing) {
    int pieces = 0;
    server.Do([&] {
      if (auto* owned = Server::Bag::Find(server, who.usersn, thing)) pieces = owned->itemcnt;
    });
    return pieces;
  };
  for (auto* code : {"", "LANTERN", "LANTERNS", " lanterns "}) write(ada, code);
  EXPECT_EQ(count(ada, kStars), 1);
  EXPECT_EQ(count(ben, kStars), 0);
  // Twenty wrong guesses exhaust Ben's tries; even a working code then brings nothing until a
  // minute has passed.
  for (int i = 0; i < 20; ++i) write(ben, "A" + std::to_string(i));
  write(ben, "ENCORE");
  EXPECT_EQ(count(ben, kChest), 0);
  Time::Turn(61);
  write(ben, "ENCORE");
  EXPECT_EQ(count(ben, kChest), 1);
}
