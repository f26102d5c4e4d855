/*
 * Plays red packets through on a running server, where diamonds (mcash) leave one purse and have
 * to arrive in others or come back. The fixture opens a wedding room first, because packets are
 * refused to guests outside it. From there a packet is either handed out in shares, whose id the
 * guests use to catch one, or presented in fixed amounts to chosen guests. The tests send client
 * messages for these steps, and read or set the purses directly inside server.Do.
 */
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/core/results.hpp"
#include "server/couples/couples.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

constexpr auto kYes = ret_error_code{};
constexpr int kPurse = 1000;

// Tests red packets at the wedding of Ada and Ben, with Cleo as their guest.
struct RedPackets : Hall {
  // The wedding status and Ada's gold have to be in place before she requests the room, which is
  // opened for engaged couples and costs gold. All three guests start with the same purse, so sums
  // can be compared with 3 * kPurse.
  RedPackets() {
    server.Do([&] {
      const int couple = Couples::Join(server, ada.usersn, ben.usersn, "Ours");
      Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
      Players::Base(server, ada.usersn).gcash = 5000;
      for (Guest* each : {&ada, &ben, &cleo}) Players::Base(server, each->usersn).mcash = kPurse;
    });
    auto fill = [](auto& request) {
      request.roomkind = ROOMKIND::ROOMKIND_WEDDING;
      request.passwd = kPassword;  // keeps inhabitants out of the room
    };
    // Enter takes no room, so number has to be set before Ben and Cleo come in.
    number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(fill)->roominfo->roomno;
    Enter(ben);
    Enter(cleo);
  }
  std::shared_ptr<CS_PacketHongbaoSendRes> HandOut(Guest& guest, int diamonds, int shares) {
    return guest.Ask<CS_PacketHongbaoSendRes, CS_PacketHongbaoSendReq>([&](auto& request) {
      request.mcash = diamonds;
      request.cnt = shares;
    });
  }
  std::shared_ptr<CS_PacketHongbaoGetRes> Catch(Guest& guest, int id) {
    return guest.Ask<CS_PacketHongbaoGetRes, CS_PacketHongbaoGetReq>([&](auto& request) { request.id = id; });
  }
  // The request holds two parallel lists, so the amount is repeated for each receiver: two guests
  // and an amount of 5 give {5, 5} and cost 10. With toAll the receivers are still listed.
  ret_error_code PresentDiamonds(Guest& from, std::vector<int> to, unsigned amount, bool toAll = false) {
    return from
        .Ask<CS_PacketCoupleHongBaoRes, CS_PacketCoupleHongBaoReq>([&](auto& request) {
          request.usersn = to;
          request.mcash.assign(to.size(), amount);
          request.allpeople = toAll;
        })
        ->res;
  }
  auto ListPackets(Guest& guest) {
    return guest.Ask<CS_PacketHongbaoInfoRes, CS_PacketHongbaoInfoReq>()->hongbao;
  }
  // The balance is copied out inside Do, which has finished by the time the local variable is
  // returned.
  int CountDiamonds(Guest& guest) {
    int diamonds = 0;
    server.Do([&] { diamonds = Players::Base(server, guest.usersn).mcash; });
    return diamonds;
  }
};

TEST_F(RedPackets, SharesAddUpAndEachGuestGetsOne) {
  const int id = HandOut(cleo, 50, 3)->hongbaoid;
  // The second request follows at once and is refused, and the purse shows that 50 diamonds were
  // taken, not 100.
  EXPECT_EQ(HandOut(cleo, 50, 3)->res, ERROR_SOCIAL_OPERATE_REPEAT) << "a doubled tap";
  EXPECT_EQ(CountDiamonds(cleo), kPurse - 50);
  int sum = 0;
  for (Guest* each : {&ada, &ben, &cleo}) {
    auto share = Catch(*each, id);
    EXPECT_EQ(share->res, kYes);
    EXPECT_GT(share->mcash, 0);
    sum += share->mcash;
    EXPECT_EQ(Catch(*each, id)->res, ERROR_HONGBAO_GET_ALREADY);
  }
  EXPECT_EQ(sum, 50);
  // The giver catches a share too, so all 50 diamonds return to the same three purses: 3000 - 50 +
  // 50 = 3000.
  EXPECT_EQ(CountDiamonds(ada) + CountDiamonds(ben) + CountDiamonds(cleo), 3 * kPurse);
  Guest dora(server, "Dora");
  // Being outside the room is reported before the lack of shares. Once Dora is inside, the same
  // packet answers that its three shares are gone, yet it is still listed with its receivers.
  EXPECT_EQ(Catch(dora, id)->res, ERROR_HONGBAO_SEND_NOTROOM);
  Enter(dora);
  EXPECT_EQ(Catch(dora, id)->res, ERROR_HONGBAO_GET_NOCNT);
  EXPECT_EQ(ListPackets(dora).at(0)->recv.size(), 3u);
}

TEST_F(RedPackets, UncaughtSharesAreRefundedAfterTheirTime) {
  HandOut(cleo, 50, 5);
  const int id = HandOut(ada, 100, 8)->hongbaoid;
  const int caught = Catch(ben, id)->mcash;
  // Cleo's packet expires first. Her refund cannot be paid into a full purse, and this must not
  // keep Ada from getting hers.
  server.Do([&] { Players::Base(server, cleo.usersn).mcash = INT32_MAX; });  // leaves no room for a refund
  for (Guest* each : {&ada, &ben, &cleo}) Leave(*each);
  // After 59 minutes Ada still lacks the full 100. At 61 minutes the uncaught part returns, 900 +
  // (100 - caught), and at 63 minutes the balance is unchanged, so the refund is paid once.
  Time::Turn(59 * 60);
  server.Do([] {});
  EXPECT_EQ(CountDiamonds(ada), kPurse - 100);
  for (int i = 0; i < 2; ++i) {
    Time::Turn(2 * 60);
    server.Do([] {});
    EXPECT_EQ(CountDiamonds(ada), kPurse - caught);
  }
}

TEST_F(RedPackets, GuestsAreNotifiedWhenOneExpires) {
  HandOut(cleo, 50, 5);
  // The packets are 30 minutes apart, so 31 minutes later the first is 61 minutes old and gone,
  // while the second is 31 minutes old and remains. Cleo catches a share of her own second packet
  // to appear as giver and receiver.
  Time::Turn(30 * 60);
  Catch(cleo, HandOut(cleo, 50, 5)->hongbaoid);
  constexpr int kNameCard = 100030;
  server.Do([&] { Bag::Give(server, cleo.usersn, kNameCard, 1); });
  cleo.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  EXPECT_EQ(ListPackets(ada).at(0)->nick, "Marlo");
  Time::Turn(31 * 60);
  server.Do([] {});
  // Ben never requests the list, so the one message he has heard came from the server unasked. It
  // holds the remaining packet, with Cleo's new name in both places.
  const auto news = ben.Heard<CS_PacketHongbaoInfoRes>();
  ASSERT_EQ(news.size(), 1u);
  ASSERT_EQ(news[0]->hongbao.size(), 1u);
  EXPECT_EQ(news[0]->hongbao[0]->nick, "Marlo");
  EXPECT_EQ(news[0]->hongbao[0]->recv.at(0)->nick, "Marlo");
}

TEST_F(RedPackets, RefusalsCostNothing) {
  EXPECT_EQ(HandOut(ada, 51, 3)->res, kOtherRedPackets);
  EXPECT_EQ(HandOut(ada, 50, 0)->res, kOtherRedPackets);
  EXPECT_EQ(HandOut(ada, 1000, 1)->res, kOtherRedPackets);
  // The same 1000 diamonds in ten shares pass the check of amount and shares that refused them in
  // one share, and fail at the charm level instead.
  auto refused = HandOut(ada, 1000, 10);
  EXPECT_EQ(refused->res, ERROR_HONGBAO_SEND_NO_CHARM);
  EXPECT_EQ(refused->charmlevel, 3);
  Guest dora(server, "Dora");
  EXPECT_EQ(HandOut(dora, 50, 5)->res, ERROR_HONGBAO_SEND_NOTROOM);
  EXPECT_EQ(PresentDiamonds(ada, {dora.usersn}, 5), ERROR_HONGBAO_NOT_INROOM);
  EXPECT_EQ(PresentDiamonds(ada, {ben.usersn}, 6), ERROR_OPERATE_FAILED);
  EXPECT_EQ(CountDiamonds(ada), kPurse);
  // Two presents of 5 cost 10, one more than the 9 diamonds left, so the purse has to cover the
  // total and not just a single present.
  server.Do([&] { Players::Base(server, ada.usersn).mcash = 9; });
  EXPECT_EQ(HandOut(ada, 50, 5)->res, ERROR_HONGBAO_SEND_NOMONEY);
  EXPECT_EQ(PresentDiamonds(ada, {ben.usersn, cleo.usersn}, 5), ERROR_HONGBAO_NO_MONEY);
  EXPECT_EQ(CountDiamonds(ada), 9);
}

TEST_F(RedPackets, AnotherPacketIsRefusedWhileTooManyWait) {
  // Fifteen packets cost 750 of the 1000 diamonds, so the next one is affordable and is refused
  // for the number waiting. The pauses keep the requests from being taken for doubled taps.
  for (int i = 0; i < 15; ++i) {
    EXPECT_EQ(HandOut(ada, 50, 5)->res, kYes) << i;
    Seconds(3);
  }
  EXPECT_EQ(HandOut(ada, 50, 5)->res, kManyRedPackets);
}

TEST_F(RedPackets, PacketsForChosenGuestsArePaidAndDeliveredOnce) {
  // The second Cleo and the giver herself are dropped from the list. Cleo and Ben remain, in that
  // order, and Ada pays 2 * 10.
  EXPECT_EQ(PresentDiamonds(ada, {cleo.usersn, cleo.usersn, ada.usersn, ben.usersn}, 10), kYes);
  EXPECT_EQ(CountDiamonds(ada), kPurse - 20);
  EXPECT_EQ(CountDiamonds(cleo), kPurse + 10);
  const auto heard = cleo.Heard<CS_PacketCoupleHongBaoRes>();
  ASSERT_EQ(heard.size(), 1u);
  EXPECT_EQ(heard[0]->usersn, (std::vector{cleo.usersn, ben.usersn}));
  EXPECT_EQ(PresentDiamonds(ada, {ben.usersn}, 5), kYes) << "another guest, at once";
  EXPECT_EQ(PresentDiamonds(ada, {ben.usersn}, 5), ERROR_SOCIAL_OPERATE_REPEAT) << "a doubled tap";
  EXPECT_EQ(PresentDiamonds(cleo, {ben.usersn, ada.usersn}, 5, true), kYes);
  EXPECT_EQ(PresentDiamonds(cleo, {ben.usersn}, 5), kYes) << "one of them, at once";
  EXPECT_EQ(PresentDiamonds(cleo, {ben.usersn, ada.usersn}, 5, true), ERROR_SOCIAL_OPERATE_REPEAT);
}

TEST_F(RedPackets, InhabitantsHandOutAndCatchPackets) {
  // Without a password inhabitants can come in, and the loop gives them up to two minutes to hand
  // out a packet.
  server.Do([&] { Rooms::SetPassword(*Rooms::Find(server, number), ""); });
  for (int i = 0; i < 120 && ListPackets(cleo).empty(); ++i) Seconds(1);
  auto packets = ListPackets(cleo);
  ASSERT_EQ(packets.size(), 1u);
  EXPECT_EQ(Catch(cleo, packets[0]->id)->res, kYes) << "players are quicker";
  for (int i = 0; i < 12; ++i) {  // each inhabitant skips about half of the packets
    HandOut(cleo, 50, 5);
    Seconds(5);
  }
  Seconds(30);
  // Cleo has caught a share of an inhabitant's packet herself, so that one would prove nothing.
  // Packets of her own, which she never catches here, show that somebody else did.
  auto isCaught = [&](auto& packet) { return packet->usersn == cleo.usersn && !packet->recv.empty(); };
  EXPECT_TRUE(std::ranges::any_of(ListPackets(cleo), isCaught));
}

}  // namespace
