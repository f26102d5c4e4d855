/*
 * Takes weddings on a running server from the opening of the garden to the ceremony, the rewards
 * and the closing. A couple needs the wedding status before OpenGarden succeeds; the room it gets
 * is kept in number, which the helpers for entering and finding slots rely on, while couple finds
 * the garden even without a room number. Guests may then take roles, and the ceremony starts once
 * both partners are inside. The clock is moved by hand, so days and minutes pass at once, and the
 * later tests let the town's inhabitants come as guests or marry themselves.
 */
#include "server/couples/weddings.hpp"

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "tests/server/own_catalogue.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;
using enum WEDDING_STAFF;

constexpr auto kYes = ret_error_code{};
constexpr auto kByDay = ROOMKIND::ROOMKIND_WEDDING, kByNight = ROOMKIND::ROOMKIND_VIP_WEDDING;
// kParts counts the roles open to guests: the five that takesPart tries in the test of seats and
// roles.
constexpr int kGold = 5000, kParts = 5;

// Ada and Ben are engaged; Cleo is their guest.
struct Weddings : Hall {
  // No garden is opened here, because the tests differ in who opens it, when, and with which
  // catalogue values.
  Weddings() {
    server.Do([&] {
      couple = Couples::Join(server, ada.usersn, ben.usersn, "Ours");
      Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
      for (Guest* each : {&ada, &ben}) Players::Base(server, each->usersn).gcash = kGold;
    });
  }
  // Asking again while the couple's garden is open leads into the same room, whatever kind is
  // requested. A refusal carries no room, so number then keeps its former value.
  ret_error_code OpenGarden(Guest& guest, ROOMKIND kind = kByDay) {
    auto fill = [&](auto& request) {
      request.roomkind = kind;
      request.passwd = kPassword;  // keeps inhabitants out of the room
    };
    auto answer = guest.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(fill);
    if (answer->roominfo) number = answer->roominfo->roomno;
    return answer->res;
  }
  // A guest who takes a role passes himself as both by and whom. STAFF_NONE takes the role away
  // again.
  ret_error_code Appoint(Guest& by, Guest& whom, WEDDING_STAFF staff) {
    auto fill = [&](auto& request) {
      request.usersn = whom.usersn;
      request.staff = staff;
    };
    return by.Ask<CS_PacketRoomWeddingStaffRes, CS_PacketRoomWeddingStaffReq>(fill)->res;
  }
  ret_error_code StartCeremony(Guest& guest) {
    return guest.Ask<CS_PacketCoupleStartWeddingRes, CS_PacketCoupleStartWeddingReq>()->res;
  }
  // The result is -1 both for a guest who is not in the room and for a room that has closed.
  int SlotOf(Guest& guest) {
    int slot = -1;
    server.Do([&] {
      if (auto* room = Rooms::Find(server, number)) slot = room->SlotOf(guest.usersn);
    });
    return slot;
  }
  int Gold(Guest& guest) {
    int gold = 0;
    server.Do([&] { gold = Players::Base(server, guest.usersn).gcash; });
    return gold;
  }
  // The list is the one Cleo gets, so tests of inhabitants' weddings put her on channel 1 before
  // they look for one.
  std::vector<std::shared_ptr<PacketWeddingRoomInfo>> ListWeddings() {
    return cleo.Ask<CS_PacketWeddingRoomlistRes, CS_PacketWeddingRoomlistReq>()->roominfo;
  }
  // Changes the running server's catalogue, and has to come before the garden is opened under the
  // new value. A name without an entry changes nothing.
  void SetCatalogueValue(const char* name, int value) {
    ChangeCatalogue(server, [&](auto& all) {
      for (auto& each : all.values)
        if (each->name == name) each->value = value;
    });
  }
  bool IsGardenOpen() {
    bool is = false;
    server.Do([&] { is = Server::Weddings::RoomOf(server, couple); });
    return is;
  }
  int couple = 0;
};

TEST_F(Weddings, BothPartnersPayForTheGardenOnceADay) {
  // The price is taken once from both purses together: 10000 less the cost, however the partners
  // share it.
  const int paid = 2 * kGold - server.catalogue.Value("MARRIAGE_ROOM_COST_N");
  EXPECT_EQ(OpenGarden(cleo), ERROR_START_WEDDING_NOT_STATUS);
  EXPECT_EQ(OpenGarden(ada), kYes);
  const int first = number;
  EXPECT_EQ(OpenGarden(ben, kByNight), kYes);  // Ben joins the garden that Ada opened
  EXPECT_EQ(number, first);
  // The partners hold slots 0 and 1, in either order, so the sum is 1.
  EXPECT_EQ(SlotOf(ada) + SlotOf(ben), 1);
  EXPECT_EQ(Gold(ada) + Gold(ben), paid);
  // An empty garden vanishes from the list, but its day is paid: reopening it leaves the gold as
  // it was. After that day Ben is put out, and without gold he cannot open a new one.
  Leave(ada);
  Leave(ben);
  EXPECT_TRUE(ListWeddings().empty());
  EXPECT_EQ(OpenGarden(ben), kYes);
  EXPECT_EQ(Gold(ada) + Gold(ben), paid);
  Time::Turn(kDay + 1);
  server.Do([] {});
  EXPECT_EQ(SlotOf(ben), -1);
  server.Do([&] { Players::Base(server, ben.usersn).gcash = 0; });
  EXPECT_EQ(OpenGarden(ben), ERROR_COUPLE_MARRIAGEREPLY_NO_ITEMMONEY);
}

TEST_F(Weddings, ABlockedPartnerCanStillFindAndEnterTheGarden) {
  ada.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  const auto whereIsAda = [&] {
    return ben
        .Ask<CS_PacketGetUserStatusRes, CS_PacketGetUserStatusReq>(
            [&](auto& request) { request.usersn = {ada.usersn}; })
        ->info.at(0)
        ->status;
  };
  // Blocking hides Ada from Ben as if she were offline. An open garden of their own lifts this, or
  // he could not find his wedding.
  EXPECT_EQ(whereIsAda(), USER_STATUS::USER_STATUS_OFFLINE);
  EXPECT_EQ(OpenGarden(ada), kYes);
  EXPECT_EQ(whereIsAda(), USER_STATUS::USER_STATUS_INROOM);
  EXPECT_EQ(Enter(ben), kYes);
}

TEST_F(Weddings, EnteringAnExpiredGardenIsRefusedAndNotPaid) {
  auto enter = [&] {
    return ada
        .Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
          request.roomkind = kByDay;
          // A price of 0 is right while the paid day lasts. Afterwards the garden would cost gold
          // again, so the server has to refuse the request instead of charging more than it names.
          request.price = 0;
        })
        ->res;
  };
  OpenGarden(ada);
  Leave(ada);
  EXPECT_EQ(enter(), kYes);
  Leave(ada);
  const int gold = Gold(ada);
  Time::Turn(kDay + 1);
  EXPECT_EQ(enter(), kGardenHasClosed);
  EXPECT_EQ(Gold(ada), gold);
}

TEST_F(Weddings, ReopeningTheGardenCallsThePartnerOnceAMinute) {
  auto calls = [&] {
    return std::ranges::count(ben.Heard<CS_PacketCoupleCreateRoomRes>(), true,
                              [](auto& news) { return news->isopen; });
  };
  // Forty openings half a second apart take 20 seconds, so they fall within one minute and Ben is
  // called once. The last opening is not followed by leaving, so no call may be made up for when
  // the minute is over.
  for (int i = 0; i < 40; ++i, Time::Turn(0.5)) {
    OpenGarden(ada);
    if (i < 39) Leave(ada);
  }
  EXPECT_EQ(calls(), 1);
  Seconds(60);
  EXPECT_EQ(calls(), 1) << "it is open now";
}

TEST_F(Weddings, AGardenPaidUnderAFastClockExpiresAfterADay) {
  // The garden is paid while the clock is 30000 days ahead, so an end counted from that time would
  // lie 30000 days away once the clock is set back. The long literal is needed because the
  // product, about 2.6 billion seconds, does not fit into an int.
  Time::SetUtc(Time::Utc() + 30'000LL * kDay);
  EXPECT_EQ(OpenGarden(ada), kYes);
  Leave(ada);
  Time::SetUtc(Time::Utc() - 30'000LL * kDay);
  EXPECT_EQ(OpenGarden(ada), kYes);
  Time::Turn(kDay + 1);
  server.Do([] {});
  EXPECT_EQ(SlotOf(ada), -1);
}

TEST_F(Weddings, AGardenWithoutRemainingTimeClosesAtOnce) {
  // The opening itself is still answered with success, and the garden is gone by the time the next
  // call looks for it.
  SetCatalogueValue("MARRIAGE_ROOM_TIME_N", 0);
  EXPECT_EQ(OpenGarden(ada), kYes);
  EXPECT_FALSE(IsGardenOpen());
}

TEST_F(Weddings, AnInhabitantGivesTheLastSeatToAPlayer) {
  SetCatalogueValue("MARRIAGE_ROOM_NUM_N", 1);
  auto open = [](auto& request) { request.roomkind = kByDay; };
  number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(open)->roominfo->roomno;
  // The list does not count Ada, so curuser stays 0 until an inhabitant takes the single guest
  // seat. No password is set here, or none would come.
  for (int seconds = 0; ListWeddings().at(0)->curuser == 0 && seconds < 60; ++seconds) Seconds(1);
  Leave(ada);
  ASSERT_EQ(ListWeddings().at(0)->curuser, 1) << "of the town";
  EXPECT_EQ(Enter(cleo, ""), kYes);
  EXPECT_GE(SlotOf(cleo), kDancerSlots);
  // The count is still 1, since the inhabitant left as Cleo came in. Ada gets in although the seat
  // is taken, because the partners' places are kept apart from it.
  EXPECT_EQ(ListWeddings().at(0)->curuser, 1);
  EXPECT_EQ(Enter(ada, ""), kYes);
  Leave(cleo);
  Leave(ada);
  EXPECT_FALSE(IsGardenOpen());
}

TEST_F(Weddings, GuestsCannotTakeTheCouplesSlotsOrRights) {
  OpenGarden(ada);
  EXPECT_EQ(Enter(cleo), kYes);
  EXPECT_GE(SlotOf(cleo), kDancerSlots);
  EXPECT_EQ(Slots(cleo).size(), 20u);
  EXPECT_EQ((cleo.Ask<CS_PacketEnterUserSlotRes, CS_PacketEnterUserSlotReq>()->res), ERROR_OPERATE_FAILED);
  EXPECT_EQ(StartCeremony(cleo), ERROR_START_WEDDING_NOT_STATUS);
  EXPECT_EQ(Start(ada), ERROR_OPERATE_FAILED) << "a round would take everybody out of the garden";
  EXPECT_EQ(Appoint(cleo, ada, STAFF_MC), ERROR_OPERATE_FAILED);
  // With Ada gone and Cleo inside, the room keeps its absent master instead of passing to a guest.
  // It passes to Ben when he comes, but he cannot start the ceremony without Ada.
  Leave(ada);
  EXPECT_EQ(Info().mastersn, ada.usersn);
  EXPECT_EQ(Enter(ben, ""), kYes) << "his own wedding is not locked";
  EXPECT_EQ(Info().mastersn, ben.usersn);
  EXPECT_EQ(StartCeremony(ben), ERROR_START_WEDDING_NOT_INROOM);
  // Cleo's slot is captured when the lambda is made, while she is still seated. Ada then uses it
  // to remove her although Ben is the master, so both partners have this right.
  auto kick = [slot = SlotOf(cleo)](auto& request) {
    request.slot = slot;
    request.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
  };
  Enter(ada);
  EXPECT_EQ((ada.Ask<CS_PacketOperateSlotRes, CS_PacketOperateSlotReq>(kick)->res), kYes);
  EXPECT_EQ(SlotOf(cleo), -1);
}

TEST_F(Weddings, BothPartnersCanInviteGuestsFromAnyChannel) {
  // Ben is on another channel than the garden and Cleo. He still joins the room Ada opened, and
  // his invitation replaces the password that Cleo does not know.
  server.Do([&] {
    for (Guest* each : {&ada, &cleo}) server.FindPlayer(each->usersn)->channel = 1;
    server.FindPlayer(ben.usersn)->channel = 2;
  });
  OpenGarden(ada);
  const int first = number;
  EXPECT_EQ(OpenGarden(ben), kYes);
  EXPECT_EQ(number, first);
  EXPECT_EQ(Enter(cleo, ""), ERROR_ROOMENTER_PASSWORD_ERROR);
  SendRequest<CS_PacketInviteReq>(ben, [&](auto& request) { request.targetsn = {cleo.usersn}; });
  EXPECT_EQ(Enter(cleo, ""), kYes);
}

TEST_F(Weddings, EachWeddingRoleHasOneHolderAndOneReward) {
  OpenGarden(ada);
  OpenGarden(ben);
  Enter(cleo);
  Guest dora(server, "Dora");
  Enter(dora);
  EXPECT_EQ(Appoint(cleo, cleo, STAFF_MC), kYes);
  EXPECT_EQ(Appoint(ben, dora, STAFF_MC), ERROR_WEDDING_STAFF_FULL);
  // A partner can take a role from its holder, and this frees it for Dora. Cleo thus holds none
  // when the ceremony starts and gets no reward.
  EXPECT_EQ(Appoint(ada, cleo, STAFF_NONE), kYes);
  EXPECT_EQ(Appoint(ben, dora, STAFF_MC), kYes);
  EXPECT_EQ(ListWeddings().at(0)->startsec, 0u);
  EXPECT_EQ(StartCeremony(ben), kYes);
  EXPECT_EQ(StartCeremony(ada), ERROR_START_WEDDING_NOT_STATUS);
  EXPECT_NE(ListWeddings().at(0)->startsec, 0u);
  Leave(dora);
  auto rewards = [](Guest& guest) { return guest.Heard<CS_PacketRoomWeddingStaffRewardRes>().size(); };
  // Ada asks twice and Ben asks later, yet one reward arrives for each. Dora has left and never
  // asks, but her role at the start of the ceremony still counts.
  for (int i = 0; i < 2; ++i)
    for (Guest* each : {&ada, &cleo}) SendRequest<CS_PacketRoomWeddingStaffRewardReq>(*each);
  Seconds(5);
  SendRequest<CS_PacketRoomWeddingStaffRewardReq>(ben);
  Seconds(5);
  EXPECT_EQ(rewards(ada), 1u);
  EXPECT_EQ(rewards(ben), 1u);
  EXPECT_EQ(rewards(dora), 1u);
  EXPECT_EQ(rewards(cleo), 0u);
}

TEST_F(Weddings, ASeparationDuringTheCeremonyStillRewardsBoth) {
  OpenGarden(ada);
  OpenGarden(ben);
  EXPECT_EQ(StartCeremony(ada), kYes);
  // Neither partner asks for a reward or waits for the end, so the separation itself has to pay
  // out what the ceremony still owes.
  EXPECT_EQ((ben.Ask<CS_PacketCoupleBreakRes, CS_PacketCoupleBreakReq>()->res), kYes);
  for (Guest* each : {&ada, &ben}) EXPECT_EQ(each->Heard<CS_PacketRoomWeddingStaffRewardRes>().size(), 1u);
}

// Needs two servers in turn on one database file, so the fixture with its single server is not
// used. The guests end with the first server, and only Ada's number is carried over.
TEST(WeddingRewards, ArriveAfterAServerRestartDuringTheCeremony) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/wedding.db";
  int ada = 0;
  std::size_t owned = 0;
  {
    GameServer server({.database = file});
    Guest one(server, "Ada"), other(server, "Ben");
    ada = one.usersn;
    server.Do([&] {
      owned = Bag::Items(server, ada).size();
      auto& couple = Couples::Get(server, Couples::Join(server, ada, other.usersn, "Ours"));
      // Writes a participant who is still owed a reward straight into the couple's record, as if
      // the server had stopped during the ceremony. The next server has to find the entry in the
      // file and deliver the reward.
      couple.unthanked = {std::make_shared<Kept::WeddingParticipant>()};
      couple.unthanked[0]->usersn = ada;
    });
  }
  GameServer server({.database = file});
  server.Do([] {});
  Time::Turn(90);
  server.Do([] {});
  server.Do([&] { EXPECT_GT(Bag::Items(server, ada).size(), owned); });
}

TEST_F(Weddings, RemarryingCostsMoreThanItsRewardsAreWorth) {
  constexpr int kRing = 28001, kRose = 25001, kCake = 25008, kFiveRounds = 250, kGoldForADiamond = 150;
  Guest dora(server, "Dora"), emil(server, "Emil"), fay(server, "Fay"), gus(server, "Gus");
  const std::vector<Guest*> helpers{&cleo, &dora, &emil, &fay, &gus};
  auto accept = [](auto& request) { request.accept = true; };
  auto marry = [&] {
    OpenGarden(ada);
    OpenGarden(ben);
    // The five helpers take one role each by counting up from STAFF_MC, which relies on the roles
    // having consecutive values.
    for (int staff = static_cast<int>(STAFF_MC); Guest * helper : helpers) {
      Enter(*helper);
      Appoint(*helper, *helper, static_cast<WEDDING_STAFF>(staff++));
    }
    EXPECT_EQ(StartCeremony(ada), kYes);
    SendRequest<CS_PacketRoomWeddingStaffRewardReq>(ada);
    Seconds(5);
    for (Guest* each : {&cleo, &dora, &emil, &fay, &gus, &ada, &ben}) Leave(*each);
  };
  auto wealth = [&] {
    int gold = 0;
    for (Guest* each : {&cleo, &dora, &emil, &fay, &gus, &ada, &ben}) {
      // Rewards that are things are sold first, so that they count as gold. Diamonds are added at
      // 150 gold each, which makes one sum for all seven guests.
      each->Send<CS_PacketItemSellReq>([](auto& request) { request.itemcode = {kRose, kCake}; });
      server.Do([&] {
        auto& base = Players::Base(server, each->usersn);
        gold += base.gcash + base.mcash * kGoldForADiamond;
      });
    }
    return gold;
  };
  // The first wedding comes before the first measurement, so its rewards are part of the starting
  // sum. The loop then measures two full rounds of separation, proposal, ring and wedding.
  marry();
  for (int before = wealth(), wedding = 0; wedding < 2; ++wedding) {
    Time::Turn(kMinute);  // a new proposal has to wait a minute
    ada.Send<CS_PacketCoupleSeprateReq>();
    ben.Send<CS_PacketCoupleSeprateReplyReq>(accept);
    ada.Send<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = ben.usersn, request.content = "Once more?"; });
    ben.Send<CS_PacketCoupleReplyReq>(
        [&](auto& request) { request.sourcesn = ada.usersn, request.accept = true; });
    // Adds the growth directly, without any rounds being danced, before Ada buys the ring and asks
    // for the marriage.
    server.Do([&] { Couples::Grow(server, Couples::Of(server, ada.usersn), kFiveRounds); });
    ada.Send<CS_PacketCoupleBuyRingReq>([](auto& request) { request.itemcode = kRing; });
    ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRing; });
    ben.Send<CS_PacketCoupleMarriageReplyReq>(accept);
    marry();
    // The two calls of wealth may run in either order. The first sells the things, so the second
    // gives the same sum, while exchange returns the sum from before this wedding and keeps the
    // new one for the next.
    EXPECT_LT(wealth(), std::exchange(before, wealth()));
  }
}

TEST_F(Weddings, InhabitantsCelebrateWeddingsRegularly) {
  server.Do([&] { server.FindPlayer(cleo.usersn)->channel = 1; });
  for (int wedding = 0; wedding < 2; ++wedding) {
    // A wedding has to appear within 20 minutes. It is listed before it starts, has at least 3
    // guests after 100 seconds, has started after 140 and is gone after 380; the second pass shows
    // that another follows.
    for (int seconds = 0; ListWeddings().empty() && seconds < 1200; seconds += 10) Seconds(10);
    ASSERT_EQ(ListWeddings().size(), 1u);
    EXPECT_EQ(ListWeddings()[0]->startsec, 0u);
    Seconds(100);
    EXPECT_GE(ListWeddings()[0]->curuser, 3);
    Seconds(40);
    EXPECT_NE(ListWeddings().at(0)->startsec, 0u);
    Seconds(240);
    EXPECT_TRUE(ListWeddings().empty());
  }
}

TEST_F(Weddings, InhabitantsGiveSeatsAndWeddingRolesToPlayers) {
  auto open = [](auto& request) { request.roomkind = kByDay; };
  number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(open)->roominfo->roomno;
  EXPECT_EQ(Enter(ben, ""), kYes);
  Seconds(60);
  EXPECT_GE(ListWeddings().at(0)->curuser, 5) << "the town has come";
  const int seats = server.catalogue.Value("MARRIAGE_ROOM_NUM_N");
  // A deque leaves its elements in place when it grows, so the guests already connected are not
  // moved.
  std::deque<Guest> friends;
  auto takesPart = [&] {
    for (auto part : {STAFF_MC, STAFF_BESTMAN, STAFF_BESTMAN2, STAFF_BRIDESMAID, STAFF_BRIDESMAID2})
      if (Appoint(friends.back(), friends.back(), part) == kYes) return true;
    return false;
  };
  // Each friend takes a seat, but only the first five, i from 0 to 4, find a role. Once friends
  // fill all the seats Cleo is refused, while Ada and Ben still have their slots.
  for (int i = 0; i < seats; ++i) {
    friends.emplace_back(server, Format("Friend{0}", i));
    EXPECT_EQ(Enter(friends.back(), ""), kYes) << i;
    Seconds(6);  // until an inhabitant gives up a role for the friend
    EXPECT_EQ(takesPart(), i < kParts) << i;
  }
  EXPECT_EQ(Enter(cleo, ""), ERROR_ROOMENTER_OVERFLOW);
  for (Guest* each : {&ada, &ben}) EXPECT_GE(SlotOf(*each), 0);
}

TEST_F(Weddings, HelpersAtAnInhabitantsWeddingAreRewardedAtItsEnd) {
  server.Do([&] { server.FindPlayer(cleo.usersn)->channel = 1; });
  for (int seconds = 0; ListWeddings().empty() && seconds < 1200; seconds += 10) Seconds(10);
  number = ListWeddings().at(0)->roomno;
  Seconds(15);  // until the bride, an inhabitant, has come
  EXPECT_EQ(Enter(cleo, ""), kYes);
  cleo.Ask<CS_PacketEnterUserSlotRes, CS_PacketEnterUserSlotReq>();
  // Cleo has just asked for a dancer's slot. Inhabitants give up seats and roles for players, but
  // the bride has to keep slot 1 at her own wedding.
  server.Do([&] { EXPECT_TRUE(Rooms::Find(server, number)->sessions[1]) << "she made way for a guest"; });
  EXPECT_EQ(Appoint(cleo, cleo, STAFF_MC), kYes);
  for (int seconds = 0; ListWeddings().at(0)->startsec == 0 && seconds < 150; ++seconds) Seconds(1);
  // No reward has come 70 seconds after the start, and one has by 85 seconds, without a request
  // from Cleo.
  Seconds(70);
  EXPECT_TRUE(cleo.Heard<CS_PacketRoomWeddingStaffRewardRes>().empty());
  Seconds(15);
  EXPECT_EQ(cleo.Heard<CS_PacketRoomWeddingStaffRewardRes>().size(), 1u);
}

TEST_F(Weddings, TheGardenStaysOpenUntilTheCeremonyIsOver) {
  auto wait = [&](int seconds) {
    Time::Turn(seconds);
    server.Do([] {});
  };
  OpenGarden(ada);
  OpenGarden(ben);
  // The ceremony starts ten seconds before the garden's day ends. After 80 more seconds the day is
  // over by 70, yet Ben is still inside; another 300 seconds later he has been put out.
  wait(kDay - 10);
  EXPECT_EQ(StartCeremony(ada), kYes);
  wait(80);
  EXPECT_NE(SlotOf(ben), -1);
  wait(300);
  EXPECT_EQ(SlotOf(ben), -1);
}

TEST_F(Weddings, TheCeremonyContinuesWhenTheCoupleIsGone) {
  auto open = [](auto& request) { request.roomkind = kByDay; };
  number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(open)->roominfo->roomno;
  Enter(ben, "");
  Seconds(60);  // until inhabitants have come as guests
  EXPECT_EQ(StartCeremony(ada), kYes);
  // One partner leaves and the other is disconnected, but the inhabitants stay as guests. The
  // garden is still open a minute later and closes within the next four.
  Leave(ada);
  ada.Heard<CS_PacketCoupleCreateRoomRes>();
  SendRequest<CS_PacketLeaveWordReq>(ada);
  EXPECT_TRUE(ada.Heard<CS_PacketCoupleCreateRoomRes>().empty());
  server.Do([&] { server.Leave(*server.FindPlayer(ben.usersn)); });
  Seconds(60);
  EXPECT_TRUE(IsGardenOpen());
  Seconds(240);
  EXPECT_FALSE(IsGardenOpen());
}

TEST_F(Weddings, TheCeremonyWaitsForADisconnectedCouple) {
  OpenGarden(ada);
  OpenGarden(ben);
  EXPECT_EQ(StartCeremony(ada), kYes);
  server.Do([&] {
    for (Guest* each : {&ada, &ben}) server.Leave(*server.FindPlayer(each->usersn));
  });
  // Nobody else is inside, as the password keeps inhabitants out. The garden lasts while the
  // places of the disconnected partners are kept: it is open one second before that time ends and
  // closed one second after.
  Seconds(Lobby::kPlaceIsKept - 1);
  EXPECT_TRUE(IsGardenOpen());
  Seconds(2);
  EXPECT_FALSE(IsGardenOpen());
}

TEST_F(Weddings, ASeparationClosesTheGarden) {
  OpenGarden(ada);
  Enter(cleo);
  // Separating on the server puts the remaining guests out at once, and the former partners no
  // longer have the status to open a garden.
  server.Do([&] { Couples::Separate(server, couple); });
  EXPECT_EQ(SlotOf(cleo), -1);
  EXPECT_TRUE(ListWeddings().empty());
  EXPECT_EQ(OpenGarden(ada), ERROR_START_WEDDING_NOT_STATUS);
}

}  // namespace
