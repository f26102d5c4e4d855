/*
 * Follows a couple through raising one baby: adopting, feeding and dressing it, sending it on a
 * task, letting it evolve and taking it out to the square. The fixture joins the player and Ada as
 * a married couple, and its single test is one long chain in which later stages need the state
 * that earlier ones leave. Taps drive the player's client, Ada sends her packets directly, and
 * server.Do edits the server's data where real play would take weeks. Since results arrive over a
 * connection, the steps wait for a visible effect before they go on.
 */
#include "client/babies/baby_shop_window.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "server/babies/babies.hpp"
#include "tests/client/couples/in_love.hpp"

using namespace Qm;

namespace {

// The feeding window's paths repeat the number of kMilk as b_920201 and a_920201, so those
// literals must change along with it.
constexpr int kMilk = 920201, kSailor = 920014, kMoon = 920101;
const std::string kHome = "CoupleHouseWindow/Container/", kMenu = kHome + "BottomRight/Grid/",
                  kMeal = "BabyFeedWindow/Mask/Board/", kShop = "BabyShopWindow/Mask/",
                  kTasks = "BabyTaskWindow/Mask/", kGrowth = "BabyGrowthWindow/Mask/",
                  kTask = kTasks + "BoardRight/bg/task_list/Grid/TaskInfo(Clone)/",
                  kYes = "MessageBoxWindow/Mask/Background/OK";

struct HouseJourney : InLove {
  HouseJourney() : ada(server, "Ada") {
    BecomeCouple(5000, "Ada");
    Marry();
  }
  static BabyInfo& OwnBaby() { return *BabyManager::Instance().MyBabyInfo().front(); }
  void GoHome() {  // the house is at the square's left end
    const std::string sign = "sign_my_house/Board";
    for (int drags = 0; drags < 8 && !Reaches(sign); ++drags) {
      Drag({300, 170}, {700, 170});
      Seconds(1);
    }
    Shot("my_house");
    Tap(sign);
  }
  // Finds the garment by its ID, so the order of goods on the shelf doesn't matter. The shop must
  // be open already. The search runs again after the pause, because an iterator kept from the wait
  // could be stale if the list changed meanwhile.
  void TryOn(int garment) {
    auto& shelf = UIManager::GetWindow<BabyShopWindow>()->shopBaby->loopSrollView->itemsList;
    auto isIt = [&](auto& shown) {
      return shown->itemObj->template Get<ShopItemInfo>()->_ItemData->ID == garment;
    };
    Until("the shelf", [&] { return std::ranges::any_of(shelf, isIt); });
    Seconds(0.5);
    Tap(PointOf((*std::ranges::find_if(shelf, isIt))->itemObj->Find("Preview")));
  }
  Guest ada;
};

TEST_F(HouseJourney, ABabyGrowsUpWithBothItsParents) {
  GoHome();
  Tap("BabyAdoptWindow/Container/NewBaby/Girl/BtnAdopt");
  Tap("BabyAdoptWindow/Container/BtnOk");
  WaitFor(kMenu + "btnTask");
  ada.Send<CS_PacketBabyInRoomReq>(
      [](auto& request) { request.inRoom = true, request.posx = -1, request.posz = 0.5f; });
  Until("the family", [this] {
    auto& house = *CoupleHouse::CurrentHouse;
    return house.GetRole(usersn) && house.GetRole(ada.usersn) && house.CurrentBaby();
  });
  Seconds(1.5);
  Shot("family");

  Tap(kHome + "TopRight/BabyFeed/button");
  Tap(kMeal + "item_list/Grid/b_920201/btn_buy");
  Tap("ItemBuyWindow/Mask/Board/Information/btn_buy");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kMilk, 1); });
  Tap(kMeal + "item_list/Grid/a_920201/btn_use");
  ada.Send<CS_PacketBabyFeedReq>([](auto& request) {  // Ada feeds the baby at the same moment
    request.babyid = OwnBaby().id, request.itemcode = kMilk, request.itemcnt = 1;
  });
  // Waits for the total of both meals, so a meal lost when the two requests meet would leave the
  // value short of 80.
  Until("two meals", [] { return OwnBaby().feed == 80; });
  Seconds(0.5);
  Shot("meal");
  Tap(kMeal + "Background/btn_close");
  Until("that both saw it",
        [this] { return Text(kHome + "TopRight/BabyFeed/progressBar/label") == "80/100"; });

  Tap(kMenu + "btnShop");
  WaitFor(kShop + "BottomRight/ShopBaby");
  Tap(kShop + "BottomRight/ShopBaby/Tabs/Words/item_01");
  TryOn(kSailor);
  Tap(kShop + "LeftBottom/btn_save");
  Tap("CartSaveWindow/Right/Board/Pay");
  // Counts instead of merely finding: the garment must be worn exactly once, not added twice.
  Until("its new clothes", [] { return std::ranges::count(OwnBaby().avatarid, kSailor) == 1; });
  Seconds(1);
  Shot("dressed");
  Tap(kShop + "TopLeft/Return");

  server.Do([&] {  // makes the baby older, as after some weeks and tasks
    const int couple = Server::Couples::Of(server, usersn);
    auto& baby = *Server::Babies::Of(server, couple).front();
    // With 79 exp at level 4, the reward of the single task below is enough to bring up
    // BabyLevelUpWindow.
    baby.level = 4, baby.exp = 79;
    auto& nursery = server.store.Get<Kept::Nursery>(couple);
    nursery.things = {kMoon}, nursery.counts = {2};
    // Comes last, so that the news covers the baby's new level as well as the stock of two kMoon.
    Server::Babies::TellOfChange(server, couple);
  });
  Tap(kMenu + "btnTask");
  Tap(kTask + "btn_Start");
  WaitFor(kTask + "btn_Finish");
  Seconds(1);
  Shot("on_a_task");
  Tap(kTask + "btn_Finish");
  Tap(kYes);
  Tap(kTask + "btn_Reward");
  Tap("CommonRewardWindow/Board/Ok");
  Tap("BabyLevelUpWindow/Board/Ok");
  Tap(kTasks + "TopLeft/Return");

  Tap(kMenu + "btnGrowth");
  Tap(kGrowth + "BoardRight/layerGrowth/btn_Evolution");
  WaitFor("BabyEvolutionWindow/Mask/BoardLeft/BtnOk");
  Seconds(0.5);
  Shot("grown");
  Tap("BabyEvolutionWindow/Mask/BoardLeft/BtnOk");
  EXPECT_EQ(OwnBaby().evol, 2);
  // Ada took no part in the evolution, yet as the other parent she must hear of it, and only once.
  EXPECT_EQ(ada.Heard<CS_PacketBabyEvolRes>().size(), 1u);
  Seconds(1);
  Shot("growth");
  Tap(kGrowth + "TopLeft/Return");
  Until("it at home", [] { return CoupleHouse::CurrentHouse->CurrentBaby() != nullptr; });
  Seconds(1.5);
  Shot("at_home_again");

  Tap(kHome + "TopRight/BabyActivity/button");
  Tap("BabyOutConfirmWindow/Mask/Background/OK");
  Until("it at her hand", [this] { return OwnBaby().usersn == usersn; });
  Tap(kHome + "TopLeft/Return");
  Until("it beside Juno on the square", [this] {
    // Self() is tested before mBaby is read, as there may be no avatar yet while the scenes
    // change.
    Role* juno = RoleManager::Instance().Self();
    return Sees("CommunityWindow") && juno && juno->mBaby;
  });
  Seconds(2);
  Shot("on_the_square");
}

}  // namespace
