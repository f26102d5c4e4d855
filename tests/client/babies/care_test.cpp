/*
 * Plays through the care of a baby in the couple's house: buying and using food and toys, sending
 * it on tasks, its moods, and the close-up while it is fed. The fixture makes Juno and Ada a
 * married couple and lets Ada adopt, then waits until the client has learned of the baby. Ada is
 * driven by messages, while Juno's side is mostly tapped through windows. Tests that need a
 * certain state write it to the server's record first and then have the client ask for it, since
 * the client works on its own copy.
 */
#include "client/babies/care_windows.hpp"

#include "client/babies/baby_task_window.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/baby_name_board.hpp"
#include "client/world/avatar/role.hpp"
#include "server/babies/babies.hpp"
#include "tests/client/couples/in_love.hpp"

namespace {

using namespace Qm;

// In the food and toy lists, the cell of an item has the prefix b_ while it must be bought and a_
// once it is owned. So b_920201 gives way to a_920201 after the purchase and is back after the
// meal.
const std::string kHouse = "CoupleHouseWindow/Container/",
                  kFoods = "BabyFeedWindow/Mask/Board/item_list/Grid/",
                  kToys = "BabyPlayWindow/Mask/Board/item_list/Grid/";
const std::string kTask = "BabyTaskWindow/Mask/BoardRight/bg/task_list/Grid/TaskInfo(Clone)/";

// The layer that the parent's node has while the feeding close-up lasts.
constexpr int kHidden = 31;

struct BabyCare : InLove {
  BabyCare() : ada(server, "Ada") {
    BecomeCouple(5000, "Ada");
    Marry();
    ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
    Until("a baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  }
  // Refers to the server's own record, not to the client's copy that MyBaby returns.
  BabyInfo& ServerBaby() { return *Server::Babies::Of(server, Server::Couples::Of(server, usersn)).front(); }
  static BabyInfo& MyBaby() { return *BabyManager::Instance().MyBabyInfo().front(); }
  void GoHome() {
    CoupleHouse::SendEnterCoupleHouse(true);
    Until("home", [this] { return Sees("CoupleHouseWindow"); });
    Seconds(1);
  }
  void ClosePanel(const std::string& panel) {
    Tap(panel + "/Mask/Board/Background/btn_close");
    Until("its end", [&] { return !Sees(panel); });
  }
  void Buy(const std::string& thing) {
    Tap(thing + "/btn_buy");
    Tap("ItemBuyWindow/Mask/Board/Information/btn_buy");
    Until("the purchase", [&] { return !Sees("ItemBuyWindow"); });
  }
  Guest ada;
};

TEST_F(BabyCare, AWithdrawnItemCannotBeBought) {
  GoHome();
  // Prices.Of now yields nothing and the client's shop data is emptied, so the food has no price
  // left. Its cell stays but must lose its buy button.
  Lua("Prices.Of = function() end ShopDataManager.Instance:Clear()");
  Tap(kHouse + "TopRight/BabyFeed/button");
  Until("the close-up", [this] { return Sees(kFoods + "b_920201"); });
  EXPECT_FALSE(Sees(kFoods + "b_920201/btn_buy"));
  ClosePanel("BabyFeedWindow");  // closing the window also ends the baby's close-up
}

TEST_F(BabyCare, FoodAndToysAreBoughtAndUsedAtHome) {
  GoHome();
  Tap(kHouse + "TopRight/BabyFeed/button");
  Until("the close-up", [this] { return Sees(kFoods + "b_920201"); });
  Seconds(1.5);
  Shot("close_up");
  Buy(kFoods + "b_920201");
  Tap(kFoods + "a_920201/btn_use");
  Until("a meal", [] { return MyBaby().feed == 70; });
  Seconds(0.5);
  Shot("eats");
  Until("that it is used up", [this] { return Sees(kFoods + "b_920201"); });
  ClosePanel("BabyFeedWindow");
  Seconds(1);
  Shot("after");
  EXPECT_EQ(Text(kHouse + "TopRight/BabyFeed/progressBar/label"), "70/100");

  Tap(kHouse + "TopRight/BabyHappy/button");
  Buy(kToys + "b_920215");
  Tap(kToys + "a_920215/btn_use");  // refused: this toy needs both parents
  Seconds(0.5);
  Shot("alone");
  Buy(kToys + "b_920211");
  Tap(kToys + "a_920211/btn_use");
  Until("a game", [] { return MyBaby().happy == 70; });
  Seconds(0.5);
  Shot("plays");
  ClosePanel("BabyPlayWindow");

  ada.Send<CS_PacketBabyInRoomReq>([](auto& request) { request.inRoom = true, request.posx = -1; });
  Until("both", [this] { return CoupleHouse::CurrentHouse->GetRole(ada.usersn) != nullptr; });
  Until("the end of the game", [] { return !CoupleHouse::CurrentHouse->CurrentBaby()->m_isPlaying; });
  Tap(kHouse + "TopRight/BabyHappy/button");
  // The toy refused earlier is still owned, as a refusal uses nothing up, so it is not bought
  // again. It works now because Ada has entered the house.
  Tap(kToys + "a_920215/btn_use");
  Until("a game of three", [] { return MyBaby().happy == 100; });
  Seconds(1);
  Shot("all_play");
  const auto plays = [] { return CoupleHouse::CurrentHouse->CurrentBaby()->m_isPlaying; };
  Until("the end of that game", [&] { return !plays(); });
  Buy(kToys + "b_920211");
  Tap(kToys + "a_920211/btn_use");  // refused: it is as happy as can be
  Seconds(0.5);
  EXPECT_FALSE(plays());
}

TEST_F(BabyCare, ABabyCompletesATaskAndLevelsUpDespiteADisconnect) {
  server.Do([&] {
    // With 19 points to begin with, one task's reward is enough for the next level.
    ServerBaby().exp = 19;
    ServerBaby().feed = ServerBaby().happy = ServerBaby().activity = 100;
  });
  BabyManager::GetBabyInfo();
  GoHome();
  Tap(kHouse + "BottomRight/Grid/btnTask");
  Seconds(1);
  Shot("tasks");
  Tap(kTask + "btn_Start");
  Until("that it is away", [this] { return Sees(kTask + "btn_Finish"); });
  Seconds(1);
  Shot("on_its_way");
  auto isMarked = [] { return CoupleHouse::CurrentHouse->CurrentBaby()->mNameBoard->m_InTask->Active(); };
  EXPECT_TRUE(isMarked());
  EXPECT_FALSE(BabyManager::Instance().m_BabyTaskReady);  // the couple has no other baby to send out
  Tap(kTask + "btn_Finish");
  Seconds(0.5);
  Shot("hurry");
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap("BabyTaskWindow/Mask/TopLeft/Return");
  Tap(kHouse + "TopRight/BabyActivity/button");
  Seconds(0.5);
  Shot("no_walk");
  EXPECT_FALSE(Sees("BabyOutConfirmWindow")) << "asks what would be refused";

  // Juno's client asks to enter the house again after reconnecting, so one more such request shows
  // that the new line is in use.
  const auto asked = server.Received<CS_PacketBabyInRoomReq>().size();
  server.CutLines();  // Juno is offline when the baby's task ends
  // Five hours take the clock past the end of the task, so its reward is due once Juno is back.
  Time::Turn(5 * 60 * 60);
  Until("the new line", [&] { return server.Received<CS_PacketBabyInRoomReq>().size() > asked; }, 60);
  Seconds(1);
  Tap(kHouse + "BottomRight/Grid/btnTask");
  Seconds(0.5 + 2 * ConnectionDelay());  // until the server's list has arrived
  Tap(kTask + "btn_Reward");
  Tap("CommonRewardWindow/Board/Ok");
  Until("what it has learned", [this] { return Sees("BabyLevelUpWindow"); });
  Seconds(1);
  Shot("level_up");
  EXPECT_GT(MyBaby().level, 1);
  Tap("BabyLevelUpWindow/Board/Ok");
  // The board over the baby in the window must show the new level too, not just the client's
  // record.
  EXPECT_EQ(UIManager::GetWindow<BabyTaskWindow>()->m_Baby->mNameBoard->nameLabel->Text(),
            Format("Lv.{0} {1}", MyBaby().level, MyBaby().name));
  Tap(kTask + "btn_Start");
  Tap(kTask + "btn_Finish");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("its end", [this] { return Sees(kTask + "btn_Reward"); });
  Until("no mark any more", [&] { return !isMarked(); });
  Tap("BabyTaskWindow/Mask/BoardRight/bg/btn_Refresh");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Two things have been paid for, the early finish and the new list of tasks; the early finish
  // that was cancelled before must have cost nothing.
  Until("the price of both", [] { return RoleManager::Instance().SelfData()->Diamond == 92; });
  EXPECT_EQ(BabyManager::Instance().m_TaskList.size(), 4u);
  Shot("renewed");
  server.Do([&] { server.store.Get<Kept::Nursery>(Server::Couples::Of(server, usersn)).tasks.clear(); });
  BabyManager::SendBabyTaskInfoReq();
  Seconds(0.5);
  Shot("all_done");
  Tap("BabyTaskWindow/Mask/TopLeft/Return");
  Until("home", [this] { return Sees("CoupleHouseWindow"); });
}

TEST_F(BabyCare, ANewMarriageShowsNoTaskRewardOfTheEarlierOne) {
  auto& babies = BabyManager::Instance();
  Until("the tasks", [&] { return !babies.m_TaskList.empty(); });
  server.Do([&] {
    Server::Bag::Give(server, ada.usersn, static_cast<int>(ItemID::CoupleDivorceCard), 1);
    auto& task = *Server::Babies::Nursery(*server.FindPlayer(ada.usersn)).tasks.front();
    // The task is given to the baby with its end set to now, so that its reward is ready at once.
    task.babyid = ServerBaby().id;
    task.sec = Server::Now();
  });
  BabyManager::SendBabyTaskInfoReq();
  Until("its reward", [&] { return babies.m_BabyTaskRewardReady; });
  ada.Send<CS_PacketCoupleBreakReq>();
  Until("the parting", [&] { return babies.MyBabyInfo().empty(); });
  BabyManager::SendBabyTaskInfoReq();  // the task board sends this request, too
  Seconds(1);
  Guest ben(server, "Ben");
  BecomeCouple(5000, "Ben");
  Marry();
  ben.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
  Until("another baby's tasks", [&] { return !babies.MyBabyInfo().empty() && !babies.m_TaskList.empty(); });
  // The new baby has been sent on no task, so a mark that is still set could come just from the
  // first marriage.
  EXPECT_FALSE(babies.m_BabyTaskRewardReady);
}

TEST_F(BabyCare, AHungryBabyCriesAndLaughsAfterItsMeal) {
  server.Do([this] { ServerBaby().feed = 20; });
  BabyManager::GetBabyInfo();
  GoHome();
  // The name board is reached through the baby, so feeling must not be called before this.
  Until("the baby", [] { return CoupleHouse::CurrentHouse->CurrentBaby() != nullptr; });
  auto feeling = [] { return CoupleHouse::CurrentHouse->CurrentBaby()->mNameBoard->m_Expression; };
  Until("tears", [&] { return feeling()->node->Active(); });
  Shot("hungry");
  // The tears must go before the meal, or the later wait would end at once on them instead of on
  // laughter.
  Until("their end", [&] { return !feeling()->node->Active(); });
  // Ada feeds the baby, so Juno's client learns of the meal from the server and not from its own
  // tap.
  server.Do([this] { Server::Bag::Give(server, ada.usersn, 920201, 1); });
  ada.Send<CS_PacketBabyFeedReq>(
      [](auto& request) { request.babyid = MyBaby().id, request.itemcode = 920201, request.itemcnt = 1; });
  Until("laughter", [&] { return feeling()->node->Active(); });
  Shot("fed");
}

TEST_F(BabyCare, TakingOutTheBabyEndsItsFeedingCloseUp) {
  GoHome();
  Tap(kHouse + "TopRight/BabyFeed/button");
  Role* me = CoupleHouse::CurrentHouse->GetRole(usersn);
  // The close-up has begun when the food list is shown and the parent has moved to the hidden
  // layer. Waiting for both gives the later check, that the parent has left this layer, its
  // meaning.
  Until("the close-up", [&] { return Sees(kFoods + "b_920201") && me->node->layer == kHidden; });
  ada.Ask<CS_PacketBabyOutRes, CS_PacketBabyOutReq>([](auto& request) {
    request.babyid = MyBaby().id;
    request.out = true;
  });
  Until("its end", [this] { return !Sees("BabyFeedWindow"); });
  EXPECT_NE(me->node->layer, kHidden);
  Seconds(1);
  Shot("both_gone");
}

TEST_F(BabyCare, TheOtherBabyCanBeSelectedWhileTheFirstIsOnATask) {
  GENDER other{};
  server.Do([&] {
    ServerBaby().evol = 3;
    // The second child is asked for with the other gender, so this is worked out from the first
    // before the request is sent.
    other = ServerBaby().gender == GENDER::GENDER_MALE ? GENDER::GENDER_FEMALE : GENDER::GENDER_MALE;
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 100);
  });
  ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>([&](auto& request) { request.gender = other; });
  BabyManager::GetBabyInfo();
  Until("two babies", [] { return BabyManager::Instance().MyBabyInfo().size() == 2; });
  Open("BabyTaskWindow", {MyBaby().id});
  Seconds(1);
  Shot("grown_up");
  Tap(kTask + "btn_Start");
  Until("that it is away", [this] { return Sees(kTask + "btn_Finish"); });
  Tap("BabyTaskWindow/Mask/BoardLeft/select/btnRight");
  // One step to the right leads from the first baby to the last of the two.
  EXPECT_EQ(UIManager::GetWindow<BabyTaskWindow>()->m_babyId,
            BabyManager::Instance().MyBabyInfo().back()->id);
  Seconds(1);
  Shot("its_brother_or_sister");
}

}  // namespace
