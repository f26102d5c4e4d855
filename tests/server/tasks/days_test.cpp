// Tests daily rewards and tasks across days, also after clock changes.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "server/pay/vip.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/square.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/own_catalogue.hpp"

using namespace Qm;
using enum ret_error_code;
using Server::Deed;

namespace {

// The server is declared before Mia because her initializer uses it, and members are destroyed in
// reverse order, so she goes before the server does. The constructor's body runs after both exist.
struct Days : testing::Test {
  Days() { Time::Turn(0); }
  // The product is an int, which holds up to 24855 days; the longest step in these tests is 6.
  void PassDays(int days) { Time::Turn(days * 24 * 60 * 60); }
  // Counts deeds directly in the server instead of playing them, so a test decides exactly how
  // much progress Mia has.
  void Do(Deed deed, int times) {
    server.Do([&] { Server::Deeds::Count(server, mia.usersn, deed, times); });
  }
  auto TakeSignInGift() { return mia.Ask<CS_PacketSignGetRes, CS_PacketSignGetReq>()->res; }
  int MoneyInGold() {  // returns Mia's money, in gold
    int gold = 0;
    // Diamonds are converted at the catalogue's rate, so a gift in either currency changes the one
    // sum that tests compare.
    server.Do([&] {
      auto& base = Server::Players::Base(server, mia.usersn);
      gold = base.gcash + base.mcash * server.catalogue.Value("GOLD_FOR_A_DIAMOND");
    });
    return gold;
  }
  auto TakeDailyReward(int id) {
    return mia.Ask<CS_PacketQuestGetRes, CS_PacketQuestGetReq>([&](auto& ask) { ask.questid = id; })->res;
  }
  auto TakeSevenDayReward(int id) {
    return mia.Ask<CS_PacketSevenDayGetRes, CS_PacketSevenDayGetReq>([&](auto& ask) { ask.taskid = id; })
        ->res;
  }
  // The request to light a piece is sent without reading a result. A refusal therefore shows only
  // as an unchanged number of completed pieces in the second answer.
  std::size_t LightPuzzlePiece(int id) {
    mia.Send<CS_PacketPicTaskGetReq>([&](auto& ask) { ask.taskid = id; });
    return mia.Ask<CS_PacketPicTaskInfoRes, CS_PacketPicTaskInfoReq>()->completeid.size();
  }

  GameServer server;
  Guest mia{server, "Mia"};
};

}  // namespace

TEST_F(Days, EachHasOneSignInAndItsOwnTasks) {
  constexpr int kSignIn = 1, kSheet = 28;
  // Runs 29 days for a sheet of 28: on the last, 28 % 28 + 1 = 1, so the sheet has to begin again.
  // The order within a day matters, since the sign-in task has no goal reached until the gift is
  // taken.
  for (int day = 0; day <= kSheet; ++day, PassDays(1)) {
    EXPECT_EQ(TakeDailyReward(kSignIn), ERROR_QUEST_GET_NO_GOAL);
    EXPECT_EQ(TakeSignInGift(), ERROR_NONE);
    EXPECT_EQ(TakeSignInGift(), ERROR_QUEST_GET_ALREADY);
    EXPECT_EQ(TakeDailyReward(kSignIn), ERROR_NONE);
    EXPECT_EQ(TakeDailyReward(kSignIn), ERROR_QUEST_GET_ALREADY);
    EXPECT_EQ((mia.Ask<CS_PacketSignInfoRes, CS_PacketSignInfoReq>()->signday), day % kSheet + 1);
  }
}

// An error in the log would fail the test.
TEST_F(Days, MayBeginWhileANewcomerIsStillInTheAvatarMaker) {
  server.Do([&] { server.Admit(server.accounts.Add("newcomer")); });
  PassDays(1);
  // The newcomer has an account but no character. These empty calls give the server turns on the
  // new day while that is so.
  for (int turn = 0; turn < 3; ++turn) server.Do([] {});
}

TEST_F(Days, TheFinalSignInGiftIsStillValuableTheSecondTime) {
  constexpr int kSheet = 28;
  int before = 0;
  for (int day = 1; day <= 2 * kSheet; ++day, PassDays(1)) {
    // Measured just ahead of the 56th gift, so the difference below is that gift alone and not the
    // sum of the earlier ones.
    if (day == 2 * kSheet) before = MoneyInGold();
    EXPECT_EQ(TakeSignInGift(), ERROR_NONE);
  }
  const int brought = MoneyInGold() - before;
  EXPECT_GT(brought, 640) << "more than on the day before";
  auto news = mia.Heard<CS_PacketMessageBoxRes>();
  ASSERT_EQ(news.size(), 1u);
  EXPECT_EQ(news[0]->messagebox.at(0)->itemcnt, brought);
}

TEST_F(Days, ClockChangesTakeAwayNoDailyRewards) {
  auto tokens = [&] { return mia.Ask<CS_PacketClawToyInfoRes, CS_PacketClawToyInfoReq>()->tokens; };
  auto card = [&] {
    server.Do([&] { Server::Vip::CountPayment(*server.FindPlayer(mia.usersn), "month1", 30); });
  };
  // The LL suffix matters: 40 days are 3,456,000,000 milliseconds, more than an int can hold.
  constexpr std::int64_t kAhead = 40LL * 24 * 60 * 60 * 1000;
  Time::SetUtc(Time::Utc() + kAhead);
  // Created while the clock is ahead, so once it is set back this player's first day lies in the
  // future. That must still count as day 1, not as a negative day.
  Guest early(server, "Early");
  EXPECT_EQ(TakeSignInGift(), ERROR_NONE);
  const int before = tokens();
  card();
  Time::SetUtc(Time::Utc() - kAhead);
  // Mia's last gift is now dated 40 days ahead, which must not make today's count as already
  // taken.
  EXPECT_EQ(TakeSignInGift(), ERROR_NONE);
  EXPECT_EQ(tokens(), before + 1);
  auto dayOf = [](Guest& guest) {
    return guest.Ask<CS_PacketSevenDayInfoRes, CS_PacketSevenDayInfoReq>()->createday;
  };
  EXPECT_EQ(dayOf(early), 1);
  auto letters = [&] {
    std::size_t count = 0;
    server.Do([&] { count = server.store.Get<Kept::Mailbox>(mia.usersn).letters.size(); });
    return count;
  };
  // Asking once before counting settles what the card owes for today, so the next day can add just
  // one letter.
  mia.Ask<CS_PacketRechargeInfoRes, CS_PacketRechargeInfoReq>();
  const auto paid = letters();
  PassDays(1);
  mia.Ask<CS_PacketRechargeInfoRes, CS_PacketRechargeInfoReq>();
  EXPECT_EQ(letters(), paid + 1) << "the card's next day";
  EXPECT_EQ(dayOf(early), 2);

  // Now the clock falls behind Mia's own first day: she is on day 1 while it does, and back on day
  // 2 afterwards.
  Time::SetUtc(Time::Utc() - kAhead);
  EXPECT_EQ(dayOf(mia), 1);
  Time::SetUtc(Time::Utc() + kAhead);
  EXPECT_EQ(dayOf(mia), 2) << "a clock that was behind takes none of her first days, either";
}

TEST_F(Days, OnlineGiftsComeDueThoughAnEarlierCheckFailed) {
  constexpr int kMinute = 60;
  ExpectErrors("TASKS_");
  auto release = [&](bool isWhole) {
    // With `isWhole` nothing is erased. The value can return only because each change starts from
    // the full catalogue.
    ChangeCatalogue(server, [&](auto& all) {
      if (!isWhole) std::erase_if(all.values, [](auto& value) { return value->name == "TASKS_online"; });
    });
  };
  auto shines = [&] {
    return std::ranges::any_of(mia.Heard<CS_PacketRedPointRes>(),
                               [](auto& dot) { return dot->point == REDPOINT::REDPOINT_QUEST && dot->bNew; });
  };
  auto wait = [&](int minutes) {
    // Goes minute by minute with a server turn after each, so the check for due gifts runs, and
    // fails, many times instead of once after a long jump.
    for (int minute = 0; minute < minutes; ++minute) Time::Turn(kMinute), server.Do([] {});
  };
  release(false);
  server.Do([&] { Server::Square::Arrive(*server.FindPlayer(mia.usersn)); });
  wait(6);
  EXPECT_FALSE(shines());
  release(true);
  // 6 + 9 = 15 minutes. The second gift is due only if the minutes during the failing checks were
  // counted as well.
  wait(9);
  EXPECT_TRUE(shines());
  const auto second = mia.Ask<CS_PacketActivityGetRes, CS_PacketActivityGetReq>(
      [](auto& request) { request.id = 1, request.getid = 2; });
  EXPECT_EQ(second->res, ERROR_NONE) << "after a quarter of an hour";
}

TEST_F(Days, AFestivalParcelComesEveryFewHours) {
  const int wait = server.catalogue.Value("HOLIDAY_GIFT_CD"),
            parcel = server.catalogue.Value("HOLIDAY_GIFT_ID");
  auto left = [&] { return mia.Ask<CS_PacketHolidayRewardInfoRes, CS_PacketHolidayRewardInfoReq>()->sec; };
  for (int taken = 1; taken <= 3; ++taken, Time::Turn(wait)) {
    EXPECT_EQ(left(), 0);
    // Two requests are sent each time the wait is over, but the parcels must number 1, 2 and 3, so
    // the second tap brings nothing.
    for (int tap = 0; tap < 2; ++tap) mia.Send<CS_PacketHolidayRewardGetReq>();
    EXPECT_NEAR(left(), wait, 5);
    server.Do([&] { EXPECT_EQ(Server::Bag::Find(server, mia.usersn, parcel)->itemcnt, taken); });
  }
}

TEST_F(Days, SevenDaysAreForTasksAndTheEighthForRewards) {
  Do(Deed::Dance, 100);
  EXPECT_EQ(TakeSevenDayReward(101), ERROR_NONE);
  EXPECT_EQ(TakeSevenDayReward(101), ERROR_SEVENDAY_ALREADY);
  PassDays(6);
  EXPECT_EQ(TakeSevenDayReward(701), ERROR_QUEST_GET_NO_GOAL) << "those rounds came before its day";
  // Task 701 ignored the 100 dances of day 1, so the deeds are repeated on day 7 to reach the
  // goals of that day's tasks.
  for (Deed deed : {Deed::Dance, Deed::ShareSong, Deed::DanceWithoutMiss, Deed::EarnStar}) Do(deed, 100);
  EXPECT_EQ(TakeSevenDayReward(705), ERROR_NONE);
  PassDays(1);
  // On day 8 new deeds no longer help, as task 103 shows, but what was earned on day 7 can still
  // be collected. On day 9 that ends, too.
  Do(Deed::Chat, 100);
  EXPECT_EQ(TakeSevenDayReward(103), ERROR_QUEST_GET_NO_GOAL);
  EXPECT_EQ(TakeSevenDayReward(701), ERROR_NONE);
  PassDays(1);
  EXPECT_EQ((mia.Ask<CS_PacketSevenDayInfoRes, CS_PacketSevenDayInfoReq>()->createday), 9);
  EXPECT_EQ(TakeSevenDayReward(702), ERROR_QUEST_GET_FAIL);
}

TEST_F(Days, ActionsBeforeAPuzzlePieceIsLitCountForTheNext) {
  constexpr int kOneRound = 1, kThreeRounds = 5, kSixRounds = 9;
  // Lit pieces use up their rounds: of 9, the first two take 1 + 3 and leave 5, one short of the
  // third's 6. The count stays at 2 until another round is danced.
  Do(Deed::Dance, 1 + 3 + 5);
  EXPECT_EQ(LightPuzzlePiece(kOneRound), 1u);
  EXPECT_EQ(LightPuzzlePiece(kThreeRounds), 2u);
  EXPECT_EQ(LightPuzzlePiece(kSixRounds), 2u);
  Do(Deed::Dance, 1);
  EXPECT_EQ(LightPuzzlePiece(kSixRounds), 3u);
}

TEST_F(Days, ThreePuzzlePiecesAreLitADayAndTheLastWinsThePrize) {
  EXPECT_EQ(LightPuzzlePiece(1), 0u);
  for (int task = 1; task <= 12; ++task) {
    for (Deed deed : {Deed::Dance, Deed::ShareSong, Deed::EarnStar, Deed::Chat}) Do(deed, 100);
    // True for tasks 4, 7 and 10, the fourth attempt of a day. It is refused, so task 4 leaves 3
    // pieces; after midnight the same deeds still suffice to light it.
    if (task > 1 && task % 3 == 1) {
      EXPECT_EQ(LightPuzzlePiece(task), task - 1u);
      PassDays(1);
    }
    EXPECT_EQ(LightPuzzlePiece(task), task + 0u);
  }
  // Asking again for the last piece must not bring a second prize.
  LightPuzzlePiece(12);
  server.Do([&] {
    auto* prize = Server::Bag::Find(server, mia.usersn, server.catalogue.Value("PICTASK_GIFTID"));
    EXPECT_EQ(prize ? prize->itemcnt : 0, 1);
  });
}
