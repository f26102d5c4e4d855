// Tests that glitter is on one item at a time and visible to others. Refusals must cost nothing.
#include <gtest/gtest.h>

#include "client/protocol/messages/lottery.hpp"
#include "tests/server/guest.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// One guest, Ada, sends glitter requests to a game server, and the answers are checked against the
// glitter then stored on her clothes. The fixture fills her bag; its senders return just the
// result code, while its readers look into the server's own state. The test is one long chain:
// each step starts from the bag, glitter and gold that the steps before it left, so their order
// matters.
constexpr int kStars = 29001, kHearts = 29002, kHoodie = 20400, kHat = 20960, kRose = 25001;

struct GlitterRules : testing::Test {
  GlitterRules() {
    server.Do([&] {
      // The hearts are missing here, so sprinkling them can first fail for lack of material.
      for (int code : {kStars, kHoodie, kHat, kRose}) Bag::Give(server, ada.usersn, code, 1);
      Bag::Find(server, ada.usersn, kHoodie)->inuse = true;
    });
  }
  auto Sprinkle(int clothes, int glitter) {
    return ada
        .Ask<CS_PacketEffectFumoRes, CS_PacketEffectFumoReq>(
            [&](auto& request) { request.avatarid = clothes, request.effectid = glitter; })
        ->res;
  }
  auto MoveGlitter(int from, int glitter, int to) {
    return ada
        .Ask<CS_PacketEffectTransferRes, CS_PacketEffectTransferReq>([&](auto& request) {
          request.orgavatarid = from, request.effectid = glitter, request.desavatarid = to;
        })
        ->res;
  }
  auto BrushOff(int clothes) {
    return ada
        .Ask<CS_PacketEffectClearRes, CS_PacketEffectClearReq>(
            [&](auto& request) { request.avatarid = clothes; })
        ->res;
  }
  auto ListGlitter() { return ada.Ask<CS_PacketEffectInfoRes, CS_PacketEffectInfoReq>()->effectid; }
  int GlitterOn(int clothes) {
    int glitter = 0;
    server.Do([&] { glitter = Bag::Find(server, ada.usersn, clothes)->effectid; });
    return glitter;
  }
  int GlitterSeenByOthers() {
    int glitter = 0;
    server.Do([&] { glitter = Players::Info(server, ada.usersn)->iteminfo.at(0)->effectid; });
    return glitter;
  }
  void SetGold(int gold) {
    server.Do([&] { Players::Base(server, ada.usersn).gcash = gold; });
  }

  // The server must be declared before Ada, who is built from it.
  GameServer server;
  Guest ada{server, "Ada"};
};

}  // namespace

TEST_F(GlitterRules, GlitterIsUsedUpMovedForGoldAndBrushedOff) {
  const int price = server.catalogue.Value("GLITTER_MOVE");
  EXPECT_EQ(ListGlitter(), std::vector{kStars});
  // Ada owns the rose, but it can neither wear glitter nor, three lines below, serve as glitter.
  EXPECT_EQ(Sprinkle(kRose, kStars), ERROR_ITEM_EQUIP_NOITEM);
  EXPECT_EQ(Sprinkle(kHoodie + 1, kStars), ERROR_ITEM_EQUIP_NOITEM) << "not hers";
  EXPECT_EQ(Sprinkle(kHoodie, kHearts), ERROR_FUMO_NO_MATERIAL);
  EXPECT_EQ(Sprinkle(kHoodie, kRose), ERROR_FUMO_NO_MATERIAL);
  EXPECT_EQ(GlitterOn(kHoodie), 0);
  EXPECT_EQ(Sprinkle(kHoodie, kStars), ERROR_NONE);
  EXPECT_EQ(GlitterSeenByOthers(), kStars);
  EXPECT_TRUE(ListGlitter().empty());

  SetGold(price - 1);
  EXPECT_EQ(MoveGlitter(kHoodie, kStars, kHat), ERROR_FUMO_TRANSFER_NOMONEY);
  SetGold(price);
  // The bare hat has no stars to give, the hoodie wears no hearts, and nothing moves onto itself.
  // Ada holds exactly the price, so the valid move below also shows that these three took no gold.
  for (auto [from, glitter, to] :
       {std::tuple(kHat, kStars, kHoodie), {kHoodie, kHearts, kHat}, {kHoodie, kStars, kHoodie}})
    EXPECT_EQ(MoveGlitter(from, glitter, to), ERROR_ITEM_USE_LIMITED);
  EXPECT_EQ(GlitterOn(kHoodie), kStars);
  EXPECT_EQ(MoveGlitter(kHoodie, kStars, kHat), ERROR_NONE);
  EXPECT_EQ(GlitterOn(kHoodie), 0);
  EXPECT_EQ(GlitterOn(kHat), kStars);

  server.Do([&] { Bag::Give(server, ada.usersn, kHearts, 1); });
  // The hat still wears the stars, so the hearts are refused and must stay in the bag.
  EXPECT_EQ(Sprinkle(kHat, kHearts), ERROR_ITEM_USE_LIMITED);
  EXPECT_EQ(ListGlitter(), std::vector{kHearts});
  EXPECT_EQ(BrushOff(kHat), ERROR_NONE);
  EXPECT_EQ(BrushOff(kHat), ERROR_ITEM_USE_LIMITED);
  EXPECT_EQ(GlitterOn(kHat), 0);
}
