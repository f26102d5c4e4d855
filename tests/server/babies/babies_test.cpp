/*
 * Checks the server's rules for babies by sending requests as guests and comparing result codes,
 * pushed messages and stored data. The fixture marries Ada and Ben, and its helpers wrap one
 * request each, acting on the baby whose id the last successful adoption left behind. Babies,
 * tasks, clothes and charms belong to a couple, so many tests let one partner act and check
 * through the other. Stored data is read and changed inside server.Do, and time passes when a test
 * turns the clock.
 */
#include "server/babies/babies.hpp"

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;
using enum GENDER;

// The zero value of the result codes, which means success.
constexpr auto kYes = ret_error_code{};
constexpr int kApple = 920201, kRattle = 920211, kHorse = 920215, kMoon = 920101, kSailor = 920014,
              kCurls = 920010;

// Starts each test with Ada and Ben married and far enough along to adopt, while Cleo is single.
struct Parents : Hall {
  Parents() { Marry(ada, ben); }
  // Sets the status directly instead of playing engagement and wedding. The growth matters too, as
  // adoption has a level requirement.
  void Marry(Guest& one, Guest& other) {
    server.Do([&] {
      const int couple = Couples::Join(server, one.usersn, other.usersn, "Us");
      Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Couples::Grow(server, couple, 5000);
    });
  }
  // Sends a request and keeps just its result code. The filling function may be left out for
  // requests without fields; helpers that need more of the answer call the guest's own Ask.
  template <class Reply, class Request>
  ret_error_code Ask(Guest& who, std::function<void(Request&)> fill = nullptr) {
    return who.Ask<Reply, Request>(fill)->res;
  }
  // Keeps the id if the answer carries a baby, so a refusal leaves the helpers on the earlier one.
  // Without a gender the server chooses, which it accepts for a couple's first baby.
  ret_error_code Adopt(Guest& who, GENDER gender = GENDER_NONE) {
    auto answer = who.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>([&](auto& r) { r.gender = gender; });
    if (answer->babyinfo) id = answer->babyinfo->id;
    return answer->res;
  }
  // Passing false brings the baby home again.
  ret_error_code TakeOut(Guest& who, bool out = true) {
    return Ask<CS_PacketBabyOutRes, CS_PacketBabyOutReq>(who, [&](auto& r) { r.babyid = id, r.out = out; });
  }
  ret_error_code Feed(Guest& who) {
    return Ask<CS_PacketBabyFeedRes, CS_PacketBabyFeedReq>(
        who, [&](auto& r) { r.babyid = id, r.itemcode = kApple, r.itemcnt = 1; });
  }
  ret_error_code Play(Guest& who, int toy) {
    return Ask<CS_PacketBabyPlayRes, CS_PacketBabyPlayReq>(
        who, [&](auto& r) { r.babyid = id, r.itemcode = toy, r.itemcnt = 1; });
  }
  template <class Reply, class Request>
  ret_error_code SendTaskRequest(Guest& who, int task) {
    return Ask<Reply, Request>(who, [&](auto& r) { r.taskid = task; });
  }
  ret_error_code Send(Guest& who, int task) {
    return Ask<CS_PacketBabyTaskTakeRes, CS_PacketBabyTaskTakeReq>(
        who, [&](auto& r) { r.taskid = task, r.babyid = id; });
  }
  ret_error_code Collect(Guest& who, int task) {
    return SendTaskRequest<CS_PacketBabyTaskGetRes, CS_PacketBabyTaskGetReq>(who, task);
  }
  // The codes are the whole outfit, not additions to it: an empty list undresses the baby.
  ret_error_code Dress(Guest& who, std::vector<int> codes) {
    return Ask<CS_PacketBabyAvatarRes, CS_PacketBabyAvatarReq>(
        who, [&](auto& r) { r.babyid = id, r.itemcode = codes; });
  }
  // Shops sell by product id, which is the item code times ten plus one: kSailor, 920014, becomes
  // 9200141.
  ret_error_code Buy(Guest& who, std::vector<int> codes) {
    return Ask<CS_PacketBabyAvatarBuyRes, CS_PacketBabyAvatarBuyReq>(who, [&](auto& r) {
      for (int code : codes) r.pid.push_back(code * 10 + 1);
    });
  }
  // Pays in the diamonds first, so that a refusal is not due to an empty purse.
  ret_error_code CallBabyBack(Guest& who) {
    server.Do([&] { Wallet::Give(server, who.usersn, MONEYTYPE::MCASH, 10); });
    return Ask<CS_PacketBabyCallbackRes, CS_PacketBabyCallbackReq>(who, [&](auto& r) { r.babyid = id; });
  }
  auto Info(Guest& who) { return who.Ask<CS_PacketBabyInfoRes, CS_PacketBabyInfoReq>(); }
  auto TaskBoard(Guest& who) {
    return who.Ask<CS_PacketBabyTaskInfoRes, CS_PacketBabyTaskInfoReq>()->taskinfo;
  }
  // Lists the kinds in the order of the answer, newest first.
  std::vector<MessageType> NewsTypes(Guest& who) {
    std::vector<MessageType> kinds;
    const auto answer = who.Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>();
    for (auto& line : answer->messagebox) kinds.push_back(line->type);
    return kinds;
  }
  // A reference into the server's store, to be used inside server.Do.
  BabyInfo& Baby() { return *server.store.Get<Kept::Baby>(id).info; }
  void Give(Guest& who, int code, int count) {
    server.Do([&] { Bag::Give(server, who.usersn, code, count); });
  }
  int Diamonds(Guest& who) {
    int diamonds = 0;
    server.Do([&] { diamonds = Players::Base(server, who.usersn).mcash; });
    return diamonds;
  }
  int id = 0;                    // id of the latest baby
  // Reads what others see at the player's side, which is kept apart from the couple's list of
  // babies.
  int CarriedBaby(Guest& who) {  // id of the baby seen with `who`, or 0
    int baby = 0;
    server.Do([&] {
      if (auto& along = Players::Base(server, who.usersn).babyinfo) baby = along->id;
    });
    return baby;
  }
};

TEST_F(Parents, ADiscountCardAppliesToBabyClothes) {
  constexpr int kBearSuit = 9200161, kDrummer = 9200181, kButterflyWings = 9200241, kCoupon = 100009;
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 200); });
  Adopt(ada);
  Give(ada, kCoupon, 1);
  // Taken after the adoption, so that the difference holds the clothes alone: 30 + 50 + 60 is 140,
  // and the coupon takes off 50, which leaves 90.
  const int before = Diamonds(ada);
  const auto bought = ada.Ask<CS_PacketBabyAvatarBuyRes, CS_PacketBabyAvatarBuyReq>([&](auto& r) {
    r.pid = {kBearSuit, kDrummer, kButterflyWings};
    r.itemcode = kCoupon;
  });
  EXPECT_EQ(bought->res, kYes);
  EXPECT_EQ(Diamonds(ada), before - (30 + 50 + 60 - 50));
}

TEST_F(Parents, BothPartnersAdoptingAtOnceGetOneBaby) {
  server.Do([&] { Wallet::Give(server, ben.usersn, MONEYTYPE::MCASH, 100); });
  const int before = Diamonds(ben);
  // Cleo has no partner and is refused for the missing level.
  EXPECT_EQ(Adopt(cleo), ERROR_BABY_ADOPT_NOLEVEL);
  EXPECT_EQ(Adopt(ada), kYes);
  // Ben learns of the baby without asking. His own request, as if sent at the same moment, is then
  // refused and costs him nothing.
  EXPECT_EQ(ben.Heard<CS_PacketBabyAdoptRes>().size(), 1u);
  EXPECT_EQ(Adopt(ben, GENDER_MALE), ERROR_BABY_ADOPT_TOOYOUNG);
  EXPECT_EQ(Diamonds(ben), before);

  GENDER first{};
  // A second baby is allowed once the first has grown. The gender is read now, as a later adoption
  // moves Baby() on to the new one.
  server.Do([&] { Baby().evol = 3, first = Baby().gender; });
  EXPECT_EQ(Adopt(ben), ERROR_BABY_ADOPT_SAMEGENDER);  // a second baby's gender must be chosen
  EXPECT_EQ(Adopt(ben, first), ERROR_BABY_ADOPT_SAMEGENDER);
  EXPECT_EQ(Adopt(ben, first == GENDER_MALE ? GENDER_FEMALE : GENDER_MALE), kYes);
  EXPECT_EQ(Diamonds(ben), before - 30);
  EXPECT_EQ(Adopt(ben, GENDER_MALE), ERROR_BABY_ADOPT_FULL);
  EXPECT_EQ(Info(ada)->babyinfo.size(), 2u);
}

TEST_F(Parents, ABabyStaysWithOneParentAndReturnsAfterADisconnect) {
  Adopt(ada);
  EXPECT_EQ(TakeOut(ada), kYes);
  EXPECT_EQ(TakeOut(ben), ERROR_BABY_OUT_BYCOUPLE);
  EXPECT_EQ(TakeOut(ben, false), ERROR_BABY_OUT_NOTWITHYOU);
  EXPECT_EQ(CarriedBaby(ada), id);
  EXPECT_EQ(CarriedBaby(ben), 0);

  // The baby stays out for a while after its parent has gone: 100 seconds are not enough to send
  // it home, 130 are. The 130 seconds after the reconnection show that the first countdown was
  // dropped.
  Disconnect(ada);
  Seconds(100);
  EXPECT_EQ(Info(ben)->babyinfo[0]->usersn, ada.usersn);  // Ada keeps the baby briefly after disconnecting
  Reconnect();
  Seconds(130);
  EXPECT_EQ(CarriedBaby(ada), id);
  Disconnect(ada);
  // Takes the messages heard so far, so that the next call returns just the one about the return
  // home.
  ben.Heard<CS_PacketBabyOutRes>();
  Seconds(130);
  const auto news = ben.Heard<CS_PacketBabyOutRes>();
  EXPECT_TRUE(news.size() == 1 && news[0]->babyid == id && !news[0]->out) << "Ben need not ask";
  EXPECT_EQ(CarriedBaby(ada), 0);
  EXPECT_EQ(TakeOut(ben), kYes);
}

// Uses servers of its own, as the state has to pass through the database file from one server to
// the next.
TEST(ABabyThatIsOut, ComesHomeAfterARestartUnlessItsParentReconnects) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/babies.db";
  int ada = 0, baby = 0;
  {
    // The inner block destroys this server, and so ends its run, before the loop opens the same
    // file again.
    GameServer server({.database = file});
    Guest one(server, "Ada"), other(server, "Ben");
    ada = one.usersn;
    server.Do([&] {
      auto& couple = Couples::Get(server, Couples::Join(server, ada, other.usersn, "Us"));
      couple.status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      couple.level = 100;
    });
    baby = one.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>()->babyinfo->id;
    one.Send<CS_PacketBabyOutReq>([&](auto& request) { request.babyid = baby, request.out = true; });
  }
  // The order matters: after the first pass the baby is still out with Ada, which the second pass
  // needs. The second ends with the baby at home.
  for (const bool returns : {true, false}) {
    GameServer server({.database = file});
    Guest ben(server, "Ben");
    EXPECT_EQ((ben.Ask<CS_PacketBabyInfoRes, CS_PacketBabyInfoReq>()->babyinfo[0]->usersn), ada);
    // A temporary guest that lasts for this statement. Signing in once is enough to keep the baby
    // with her.
    if (returns) Guest(server, "Ada");
    Time::Turn(130);
    EXPECT_EQ(ben.Heard<CS_PacketBabyOutRes>().size(), returns ? 0 : 1);
    server.Do([&] { EXPECT_EQ(server.store.Get<Kept::Baby>(baby).info->usersn, returns ? ada : 0); });
  }
}

TEST_F(Parents, FoodAndToysAreUsedUpOnlyWhenTheyHelp) {
  Adopt(ada);
  EXPECT_EQ(Feed(ada), ERROR_BABY_FEED_NOMONEYNOITEM);
  Give(ada, kApple, 5);
  // Four apples fill the baby. The fifth is refused and must stay in the bag, so 5 - 4 leaves 1.
  for (int meal = 0; meal < 4; ++meal) EXPECT_EQ(Feed(ada), kYes);
  EXPECT_EQ(Feed(ada), ERROR_BABY_FEED_FULL);
  server.Do([&] { EXPECT_EQ(Bag::Find(server, ada.usersn, kApple)->itemcnt, 1); });
  EXPECT_EQ(ben.Heard<CS_PacketBabyFeedRes>().back()->feed, 100);

  Give(ben, kRattle, 1);
  Give(ben, kHorse, 1);
  EXPECT_EQ(Play(ben, kApple), ERROR_BABY_PLAY_NOMONEYNOITEM);
  // Ben has the horse, but this baby cannot use it yet; the rattle works.
  EXPECT_EQ(Play(ben, kHorse), ERROR_BABY_PLAY_NOBODY);
  EXPECT_EQ(Play(ben, kRattle), kYes);
  EXPECT_EQ(Info(ada)->babyinfo[0]->happy, 70);
}

TEST_F(Parents, ABabyHasOneTaskAtATimeAndItPaysOnce) {
  EXPECT_TRUE(TaskBoard(ada).empty());
  Adopt(ada);
  const auto board = TaskBoard(ada);
  ASSERT_EQ(board.size(), 4u);
  EXPECT_EQ(TaskBoard(ben)[0]->taskid, board[0]->taskid);
  const int task = board[0]->taskid, other = board[1]->taskid;

  TakeOut(ben);
  // A baby that is out can take no task, and the refusal tells whether the partner or the player
  // has it.
  EXPECT_EQ(Send(ada, task), ERROR_BABY_OUT_BYCOUPLE);
  EXPECT_EQ(Send(ben, task), ERROR_BABY_OUT_ALREADY);
  TakeOut(ben, false);
  EXPECT_EQ(Send(ada, task), kYes);
  // The task is taken for both partners, and the baby is busy for other tasks and for going out.
  EXPECT_EQ(Send(ben, task), ERROR_BABY_TASK_TAKE_TASK_NOTAVAIL);
  EXPECT_EQ(Send(ben, other), ERROR_BABY_TASK_TAKE_BABY_NOTAVAIL);
  EXPECT_EQ(TakeOut(ben), ERROR_BABY_TASK_TAKE_BABY_NOTAVAIL);
  EXPECT_EQ(Collect(ada, task), ERROR_BABY_TASK_GET_NOTTIME);

  const auto adopted = std::vector{MessageType::MessageType_BabyAdopt};
  const auto done = std::vector{MessageType::MessageType_BabyTask, MessageType::MessageType_BabyAdopt};
  EXPECT_EQ(NewsTypes(ben), adopted);
  Time::Turn(5 * 60 * 60);  // long enough for the task, and for a new task board
  // Reading the news must not record the finished task again, so the second answer is the same.
  EXPECT_EQ(NewsTypes(ben), done);
  EXPECT_EQ(NewsTypes(ben), done) << "once";
  // Ada adopted the baby herself, so her news holds the task but not the adoption that Ben was
  // told of.
  EXPECT_EQ(NewsTypes(ada).size(), 1u) << "for both";
  const auto later = TaskBoard(ben);
  // The board has been renewed meanwhile, but a finished task stays on it until somebody collects
  // the reward.
  EXPECT_TRUE(
      std::ranges::any_of(later, [&](auto& each) { return each->taskid == task && each->babyid == id; }));
  EXPECT_EQ(Collect(ada, task), kYes);
  EXPECT_EQ(Collect(ben, task), ERROR_BABY_TASK_COMPLETE_NOTASK);
  // The sum of experience and level covers both outcomes: a new baby has 0 + 1, and a reward may
  // raise either number.
  EXPECT_GT(Info(ada)->babyinfo[0]->exp + Info(ada)->babyinfo[0]->level, 1);
}

TEST_F(Parents, ATaskBegunUnderAFastClockEndsInTime) {
  // The task begins 30,000 days ahead of the later clock. An end time stored as it was would then
  // lie 30,000 days away.
  Time::SetUtc(Time::Utc() + 30'000LL * kDay);
  Adopt(ada);
  const int task = TaskBoard(ada).at(0)->taskid;
  ASSERT_EQ(Send(ada, task), kYes);
  Time::SetUtc(Time::Utc() - 30'000LL * kDay);
  TaskBoard(ada);
  EXPECT_EQ(Collect(ada, task), ERROR_BABY_TASK_GET_NOTTIME);
  // From the corrected clock on, the task may last no longer than the catalogue says; one second
  // more makes sure that it is over.
  Time::Turn(server.catalogue.Value(Format("BABY_TASK_{0}_SECONDS", task)) + 1);
  EXPECT_EQ(Collect(ada, task), kYes);
}

TEST_F(Parents, RenewingTasksAndHurryingOneArePaidOnce) {
  Adopt(ada);
  server.Do([&] {
    for (auto& guest : {&ada, &ben}) Wallet::Give(server, guest->usersn, MONEYTYPE::MCASH, 100);
  });
  // Either partner may pay, so the tests compare the sum of both purses.
  const int before = Diamonds(ada) + Diamonds(ben);
  const auto shown = TaskBoard(ben);
  auto renew = [&](Guest& who) {
    return who.Ask<CS_PacketBabyTaskRefreshRes, CS_PacketBabyTaskRefreshReq>([&](auto& request) {
      for (auto& task : shown) request.taskid.push_back(task->taskid);
    });
  };
  // Both renew the board that Ben saw. The second request names tasks that are gone by then, so it
  // returns the new board free of charge: 3 diamonds in all, not 6.
  for (auto* who : {&ada, &ben}) {
    const auto answer = renew(*who);
    EXPECT_EQ(answer->res, kYes);
    EXPECT_EQ(answer->taskinfo[0]->taskid, TaskBoard(ada)[0]->taskid);
    Time::Turn(5);
  }
  EXPECT_EQ(Diamonds(ada) + Diamonds(ben), before - 3);

  // Without task ids the server cannot tell a repeated request, so it renews and charges another
  // 3.
  const auto old = ada.Ask<CS_PacketBabyTaskRefreshRes, CS_PacketBabyTaskRefreshReq>();
  EXPECT_EQ(old->res, kYes) << "an older game does not say what it shows";
  EXPECT_EQ(Diamonds(ada) + Diamonds(ben), before - 6);

  const int task = TaskBoard(ada)[0]->taskid;
  auto hurry = [&](Guest& who) {
    return SendTaskRequest<CS_PacketBabyTaskCompleteRes, CS_PacketBabyTaskCompleteReq>(who, task);
  };
  // Only a task under way can be hurried. Ada's request costs 5, which makes 3 + 3 + 5 = 11, and
  // Ben's comes too late to cost anything.
  EXPECT_EQ(hurry(ada), ERROR_BABY_TASK_COMPLETE_NOTASK);
  Send(ada, task);
  EXPECT_EQ(hurry(ada), kYes);
  EXPECT_EQ(hurry(ben), ERROR_BABY_TASK_COMPLETE_NONEED);
  // Marks all tasks as taken, so there is nothing left to renew and no charge.
  server.Do([&] {
    for (auto& each : server.store.Get<Kept::Nursery>(Couples::Of(server, ada.usersn)).tasks)
      each->babyid = id;
  });
  EXPECT_EQ(renew(ada)->res, kAllTasksTaken);
  EXPECT_EQ(Diamonds(ada) + Diamonds(ben), before - 11);
}

TEST_F(Parents, EvolvingABabyNeedsItsLevelAndCharms) {
  Adopt(ada);
  auto grow = [&](Guest& who) {
    return Ask<CS_PacketBabyEvolRes, CS_PacketBabyEvolReq>(who, [&](auto& r) { r.babyid = id; });
  };
  // The level is checked before the charms, as the couple lacks both here.
  EXPECT_EQ(grow(ada), ERROR_BABY_EVOL_BABYLEVEL);
  server.Do([&] { Babies::GainExperience(server, Baby(), 100'000); });
  // The experience would do for more, but the level stops at 5 until the baby evolves.
  EXPECT_EQ(Info(ada)->babyinfo[0]->level, 5);
  EXPECT_EQ(grow(ada), ERROR_BABY_EVOL_NOITEM);
  server.Do([&] {
    auto& nursery = server.store.Get<Kept::Nursery>(Couples::Of(server, ada.usersn));
    // Two parallel lists: the count at an index belongs to the charm at the same index.
    nursery.things = {kMoon}, nursery.counts = {3};
  });
  EXPECT_EQ(grow(ada), kYes);
  // Evolving asks for more levels again, so a second tap by the partner uses up nothing. Of 3
  // charms 1 is left, so one step took 2.
  EXPECT_EQ(grow(ben), ERROR_BABY_EVOL_BABYLEVEL);
  EXPECT_EQ(NewsTypes(ben).front(), MessageType::MessageType_BabyEvol);
  EXPECT_EQ(Info(ben)->itemcnt, std::vector{1});
}

TEST_F(Parents, ABabyGarmentIsBoughtOncePerCouple) {
  Adopt(ada);
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 10'000); });
  EXPECT_EQ(Dress(ada, {kSailor}), ERROR_OPERATE_FAILED);
  EXPECT_EQ(Buy(ada, {28001}), ERROR_OPERATE_FAILED);  // 28001 is a ring, not baby clothes
  // The same garment twice refuses the whole purchase. Nothing was bought, or the next line would
  // fail.
  EXPECT_EQ(Buy(ada, {kSailor, kSailor}), ERROR_BABY_AVATAR_BUY_ALREADY);
  EXPECT_EQ(Buy(ada, {kSailor}), kYes);
  EXPECT_EQ(Buy(ben, {kSailor}), ERROR_BABY_AVATAR_BUY_ALREADY);
  TakeOut(ben);
  // Zeros stand for empty places and are dropped: the stored outfit is the sailor suit alone. Ben
  // carries the baby, so his visible copy must change although Ada dresses it.
  EXPECT_EQ(Dress(ada, {0, 0, kSailor, 0}), kYes);
  server.Do([&] { EXPECT_EQ(Players::Base(server, ben.usersn).babyinfo->avatarid, std::vector{kSailor}); });
  EXPECT_EQ(Dress(ada, {kSailor, kSailor}), ERROR_OPERATE_FAILED);
  EXPECT_EQ(Info(ben)->babyavatar[0]->babyid, id);
}

TEST_F(Parents, AfterASeparationTheFirstToRemarryCanCallTheBabyBack) {
  Adopt(ada);
  TakeOut(ada);
  // Brings the baby home and takes it from both former partners until one of them has married
  // again.
  server.Do([&] { Couples::Separate(server, Couples::Of(server, ada.usersn)); });
  EXPECT_EQ(CarriedBaby(ada), 0);
  EXPECT_TRUE(Info(ada)->babyinfo.empty());
  Guest dina(server, "Dina");
  Marry(ada, cleo);
  Marry(ben, dina);
  ASSERT_EQ(Info(ada)->babyinfo_callback.size(), 1u);
  // Cleo may call as well, being Ada's partner now. After that the baby is gone for Ben, and Ada's
  // couple has it already.
  EXPECT_EQ(CallBabyBack(cleo), kYes);
  EXPECT_EQ(CallBabyBack(ben), ERROR_BABY_CALLBACK_NOT_AVAILABLE);
  EXPECT_EQ(CallBabyBack(ada), ERROR_BABY_CALLBACK_FULL);
  EXPECT_EQ(Info(ada)->babyinfo[0]->id, id);
}

TEST_F(Parents, ASeparationKeepsBabyClothesCharmsAndTasks) {
  Adopt(ada);
  server.Do([&] {
    Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 10'000);
    auto& nursery = server.store.Get<Kept::Nursery>(Couples::Of(server, ada.usersn));
    nursery.things = {kMoon}, nursery.counts = {2};
  });
  // Two garments with different fates: the suit is worn when the couple parts, the curls are not.
  ASSERT_EQ(Buy(ada, {kSailor, kCurls}), kYes);
  ASSERT_EQ(Dress(ada, {kSailor}), kYes);
  const int task = TaskBoard(ada)[0]->taskid;
  ASSERT_EQ(Send(ada, task), kYes);
  server.Do([&] { Couples::Separate(server, Couples::Of(server, ada.usersn)); });

  auto wardrobe = [&](Guest& who) {
    std::map<int, int> wearers;  // item code -> id of the baby that wears the item
    const auto info = Info(who);
    for (auto& garment : info->babyavatar) wearers[garment->itemcode] = garment->babyid;
    return wearers;
  };
  Guest dina(server, "Dina");
  Marry(ada, cleo);
  Marry(ben, dina);
  // The unworn curls go with Ada, who bought them, into her new marriage; 0 means that no baby
  // wears them. The suit stays with the baby.
  EXPECT_EQ(wardrobe(cleo), (std::map{std::pair(kCurls, 0)}));
  EXPECT_TRUE(wardrobe(ben).empty());
  // Ada may buy the suit again while the first is away. After the call back, the suit that the
  // baby wears must still show as worn.
  ASSERT_EQ(Buy(ada, {kSailor}), kYes);
  Time::Turn(kDay);
  ASSERT_EQ(CallBabyBack(ada), kYes);
  EXPECT_EQ(wardrobe(ada), (std::map{std::pair(kSailor, id), std::pair(kCurls, 0)}));
  EXPECT_EQ(Info(ada)->itemcode, std::vector{kMoon});
  // The task begun before the separation has ended in the meantime, and the new partner can
  // collect its reward.
  EXPECT_EQ(Collect(cleo, task), kYes);
}

TEST_F(Parents, BabyClothesKeepTheirBuyerAfterACallBack) {
  Adopt(ada);
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 10'000); });
  ASSERT_EQ(Buy(ada, {kSailor}), kYes);
  ASSERT_EQ(Dress(ben, {kSailor}), kYes);
  const auto part = [&](Guest& who) {
    server.Do([&] { Couples::Separate(server, Couples::Of(server, who.usersn)); });
  };
  part(ada);
  Guest dina(server, "Dina");
  Marry(ben, dina);
  ASSERT_EQ(CallBabyBack(ben), kYes);
  // The worn suit came to Ben with the baby, but Ada is still recorded as its buyer.
  EXPECT_EQ(Info(dina)->babyavatar.at(0)->buyersn, ada.usersn);
  // Undressed before the next separation, as a worn garment would stay with the baby. Now the suit
  // must go to Ada, its buyer, and not to Ben, who had it last.
  ASSERT_EQ(Dress(ben, {}), kYes);
  part(ben);
  Marry(ben, dina);
  Marry(ada, cleo);
  EXPECT_TRUE(Info(ben)->babyavatar.empty());
  EXPECT_EQ(Info(ada)->babyavatar.at(0)->itemcode, kSailor);
}

}  // namespace
