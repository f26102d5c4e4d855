#include <gtest/gtest.h>

#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "tests/server/guest.hpp"

using namespace Qm;
using namespace Server;
using enum ret_error_code;

TEST(Wishes, ArePaidOnceAndOnlyAsTheyWereMade) {
  GameServer server;
  Guest ada(server, "Ada"), ben(server, "Ben");
  auto roses = [](int count) {
    auto batch = std::make_shared<ShopBatch>();
    batch->shopid = {250011};
    batch->buycnt = {count};
    return batch;
  };
  auto wish = [&] {
    return ada
        .Ask<CS_PacketItemWishRes, CS_PacketItemWishReq>([&](auto& request) { request.shopbatch = roses(3); })
        ->res;
  };
  auto grant = [&](int count) {
    return ben
        .Ask<CS_PacketItemShopSendRes, CS_PacketItemShopSendReq>([&](auto& request) {
          request.targetsn = ada.usersn;
          request.shopbatch = roses(count);
          request.wishid = 1;
        })
        ->res;
  };
  EXPECT_EQ(wish(), ERROR_NONE);
  EXPECT_EQ(wish(), ERROR_WISH_CD);
  auto foreign =
      ben.Ask<CS_PacketItemWishDelRes, CS_PacketItemWishDelReq>([](auto& request) { request.id = 1; });
  EXPECT_EQ(foreign->res, ERROR_OPERATE_FAILED);
  EXPECT_EQ(grant(1), ERROR_SHOP_SEND_WISH_ALREADY);
  EXPECT_EQ(grant(3), ERROR_NONE);
  EXPECT_EQ(grant(3), ERROR_SHOP_SEND_WISH_ALREADY);
  EXPECT_EQ(wish(), ERROR_NONE);
}
