/*
 * Feeds server replies to the client and checks how the red packet manager orders its list and
 * tracks a send. Each reply is encoded and dispatched by family and message number, so the manager
 * is reached through the client's own message handling.
 */
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;

// Simulates server messages to a player with number 0.
struct RedPacketList : Stage {
  template <class Reply>
  void Receive(std::function<void(Reply&)> fill) {
    auto reply = Message::New<Reply>();
    fill(*reply);
    Client::Dispatcher().Dispatch(reply->kFamily, reply->kMessage, Bytes(reply->Encode()));
  }
  void ReceiveList(std::vector<int> caught) {
    Receive<CS_PacketHongbaoInfoRes>([&](auto& reply) {
      for (int id : {1, 2, 3}) {
        auto& packet = *reply.hongbao.emplace_back(std::make_shared<HongbaoInfo>());
        packet.id = id;
        // A packet counts as caught when clickedsn holds the player's own number, here 0.
        if (std::ranges::count(caught, id)) packet.clickedsn = {0};
      }
    });
  }
  void ReceiveSendResult(ret_error_code result) {
    Receive<CS_PacketHongbaoSendRes>([&](auto& reply) { reply.res = result; });
  }
  HongBaoMgr& packets = HongBaoMgr::Instance();
};

TEST_F(RedPacketList, UncaughtPacketsAreListedFirstAndNewestFirst) {
  ReceiveList({2});
  std::vector<int> order;
  for (auto& packet : packets.getHongbaoSortInfo()) order.push_back(packet->id);
  // Packets 3 and 1 are uncaught, so they come first by descending id, and caught packet 2 goes
  // last.
  EXPECT_EQ(order, (std::vector{3, 1, 2}));
  EXPECT_EQ(packets.GetNewHongBaoNum(), 2);
}

TEST_F(RedPacketList, SendingAPacketEndsWithTheListAnErrorOrATimeout) {
  packets.HongBaoSendReq(50, 5);
  ReceiveSendResult(ERROR_HONGBAO_SEND_NOTICE);  // this notice is about another player's packet
  // A list that arrives before the send is accepted must not end the wait; only the one after
  // ERROR_NONE does.
  ReceiveList({});
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kAsked);
  ReceiveSendResult(ERROR_NONE);
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kAccepted);
  ReceiveList({});
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kIdle);

  packets.HongBaoSendReq(50, 5);
  ReceiveSendResult(ERROR_HONGBAO_SEND_NO_CHARM);
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kIdle);

  packets.HongBaoSendReq(50, 5);
  Seconds(6);
  packets.HongBaoSendReq(50, 5);
  Seconds(6);
  // Twelve seconds have passed since the first request but only six since the second, so a timer
  // not restarted by the second could have expired.
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kAsked) << "the time counts from the latest request";
  Seconds(5);
  // Now eleven seconds after the latest request, the wait has timed out without any reply.
  EXPECT_EQ(packets._hongbaostep, HongBaoMgr::kIdle);
}

}  // namespace
