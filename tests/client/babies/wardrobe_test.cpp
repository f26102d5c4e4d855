/*
 * Dresses, pays for and evolves a couple's baby through the shop and growth windows, and checks
 * the steps against the server's record, the client's data or the screen. The fixture marries Juno
 * and Theolo on the server, gives Juno gold and lets Theolo adopt, then waits until the client
 * knows both the couple and the baby. Garments belong to the couple's nursery, while each baby's
 * record holds the codes it wears, so owning and wearing are checked apart. A look that is tried
 * on stays with the client until it is saved, and the partner may change the baby's clothes
 * meanwhile.
 */
#include "client/babies/baby_bag_item.hpp"
#include "client/babies/baby_growth_window.hpp"
#include "client/babies/baby_shop_window.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/shop/shelves/shop_item_info.hpp"
#include "server/babies/babies.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;

// Item codes. By the sums that the tests expect, kBowl costs 300 gold, kPuffs 500 and kSailor 800.
constexpr int kBowl = 920008, kPuffs = 920009, kSailor = 920014, kDrummer = 920018, kBeeWings = 920022;
const std::string kHome = "CoupleHouseWindow/Container/BottomRight/Grid/", kShop = "BabyShopWindow/Mask/",
                  kGrowth = "BabyGrowthWindow/Mask/", kLines = "CartSaveWindow/Right/Board/",
                  kYes = "MessageBoxWindow/Mask/Background/OK",
                  kNo = "MessageBoxWindow/Mask/Background/Cancel";

// Juno and Theolo have a baby, and gold for its clothes.
struct BabyWardrobe : Playing {
  BabyWardrobe() {
    server.Do([&] {
      auto& partner = Server::Inhabitants::Named(server, "Theolo");
      couple = Server::Couples::Join(server, usersn, partner.usersn, "Us");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Server::Couples::Grow(server, couple, 5000);
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 50'000);
      partner.Ask<CS_PacketBabyAdoptReq>(0);
    });
    // The couple was written straight into the server's state, so the client has to ask before it
    // knows of its partner.
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the parents", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
    Until("the baby", [] { return !Babies().myBabysInfo.empty(); });
    id = Babies().myBabysInfo[0]->id;
  }
  static BabyManager& Babies() { return BabyManager::Instance(); }
  template <class Window>
  static Window& GetWindow() {
    return *UIManager::GetWindow<Window>();
  }
  std::vector<int> Worn() {  // the baby's clothes in the server's record
    std::vector<int> worn;
    // Copied out inside server.Do, so that the result can be compared outside of it.
    server.Do([&] { worn = server.store.Get<Kept::Baby>(id).info->avatarid; });
    return worn;
  }
  int Gold() { return RoleManager::Instance().SelfData()->Gold; }
  // Polls the shop's list until a cell shows the item, so the tab that holds it must be open
  // first.
  Node* FindShopCell(int code) {
    Node* found = nullptr;
    Until("its cell", [&] {
      for (auto& shown : GetWindow<BabyShopWindow>().shopBaby->loopSrollView->itemsList)
        if (shown->itemObj->Get<ShopItemInfo>()->_ItemData->ID == code) found = shown->itemObj.get();
      return found != nullptr;
    });
    return found;
  }
  // The cell is looked up on each call and not kept, since the list may have changed between taps.
  // The pause before lets the list settle, and the one after lets the tap take effect.
  void TapInCell(int code, const char* part) {
    Seconds(0.5);
    Tap(PointOf(FindShopCell(code)->Find(part)));
    Seconds(0.5);
  }
  Node* FindOwnedIcon(int code) {
    Node* found = nullptr;
    Until("what they own", [&] {
      for (auto& shown : GetWindow<BabyGrowthWindow>()
                             .GetChildComponent<UIScrollViewLoop>("Mask/BoardRight/layerItems/DragablePanel")
                             ->itemsList)
        if (shown->itemObj->Get<BabyBagItem>()->_ItemData->ID == code) found = shown->itemObj->Find("Icon");
      return found != nullptr;
    });
    return found;
  }
  void TapOwned(int code) {
    Tap(PointOf(FindOwnedIcon(code)));
    Seconds(0.5);
  }
  // Call this inside server.Do. It changes just the nursery, so the client hears of the garment
  // when Server::Babies::TellOfChange follows.
  void GiveGarment(int code) {
    auto& garment =
        *server.store.Get<Kept::Nursery>(couple).clothes.emplace_back(std::make_shared<BabyAvatar>());
    garment.itemcode = code;
    garment.sec = Server::Bag::kForEver;
  }
  void OpenShopTab(const char* tab) { Tap(kShop + "BottomRight/ShopBaby/Tabs/Words/" + tab); }
  int couple = 0, id = 0;
};

TEST_F(BabyWardrobe, BabyClothesAreTriedOnBoughtWornAndTakenOff) {
  CoupleHouse::SendEnterCoupleHouse(true);
  Tap(kHome + "btnShop");
  auto& shop = GetWindow<BabyShopWindow>();
  Until("the baby on its pedestal", [&] { return shop.m_Baby.get() != nullptr; });
  Seconds(1);
  Shot("shop");
  TapInCell(kBowl, "Preview");
  EXPECT_TRUE(FindShopCell(kBowl)->Get<ShopItemInfo>()->select->Active());
  OpenShopTab("item_01");
  TapInCell(kDrummer, "Preview");  // the baby is too young for this item
  // The refused item must leave the earlier choice as it was, with kBowl alone.
  EXPECT_EQ(Babies().GetSavedItems(id), std::vector{kBowl});
  // A tap on a chosen item takes it off again, so three taps in all put kSailor on, off and on,
  // and it is part of the purchase.
  TapInCell(kSailor, "Preview");
  TapInCell(kSailor, "Preview");
  EXPECT_EQ(Babies().GetSavedItemCount(id), 1) << "off again";
  TapInCell(kSailor, "Preview");
  Shot("tried_on");
  const int before = Gold();
  Tap(kShop + "LeftBottom/btn_save");
  WaitFor(kLines + "Pay");
  Seconds(0.5);
  Shot("purchase");
  Tap(kLines + "Pay");
  Until("the new look", [&] { return Worn().size() == 2; });
  // 300 for kBowl and 800 for kSailor make 1100 gold.
  Until("a smaller purse", [&] { return Gold() == before - 300 - 800; });
  Until("what it owns",
        [&] { return Babies().GetBabyAvatar(kSailor) && Babies().GetBabyAvatar(kSailor)->babyid == id; });
  EXPECT_EQ(Babies().GetSavedItemCount(id), 0);
  Seconds(1);
  Shot("bought");
  TapInCell(kSailor, "Buy");  // refused: this item is already bought
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Tap(kShop + "BottomRight/Bag");
  WaitFor(kGrowth + "BoardRight/layerItems");
  auto& growth = GetWindow<BabyGrowthWindow>();
  Until("the baby here", [&] { return growth.m_Baby.get() != nullptr; });
  Seconds(1);
  Shot("wardrobe");
  ASSERT_EQ(growth.m_loopSrollViewItems.size(), 2u);
  EXPECT_TRUE(RoleManager::Instance().Cart->CartItems.empty());

  // Each tap on an owned item switches it. After two taps the look equals the saved one and
  // nothing is left to save; the third tap takes kBowl off.
  TapOwned(kBowl);
  TapOwned(kBowl);
  EXPECT_FALSE(growth.m_SaveRedDot->Active()) << "off and on again";
  TapOwned(kBowl);
  EXPECT_TRUE(growth.m_SaveRedDot->Active());
  // Leaving the clothes with an unsaved look brings up the question, whose second button throws
  // the change away.
  Tap(kGrowth + "BoardRight/Top/ToggleGrowth");
  WaitFor(kNo);
  Shot("question");
  EXPECT_EQ(Text(kYes) + Text(kNo), "KeepDiscard") << "both go on";
  Tap(kNo);
  Seconds(0.5);
  Shot("growth");
  // The taps are a second apart, so both are sent; two calls without a pause must send one
  // request, as a later test checks.
  for (int tap = 0; tap < 2; ++tap, Seconds(1)) Tap(kGrowth + "BoardRight/layerGrowth/btn_Evolution");
  EXPECT_EQ(server.Received<CS_PacketBabyEvolReq>().size(), 2u) << "each tap tells what is missing";
  EXPECT_TRUE(growth.Wears(kBowl)) << "the old look is back";
  Tap(kGrowth + "BoardRight/Top/ToggleItems");
  Seconds(0.5);
  TapOwned(kBowl);
  Tap(kGrowth + "TopLeft/Return");
  Tap(kYes);
  Until("one thing less", [&] { return Worn() == std::vector{kSailor}; });
  Tap(kShop + "TopLeft/Return");
  Tap(kHome + "btnGrowth");
  // The window is opened again after the save, so it must show the saved look without a tap on any
  // garment.
  Until("its look", [&] {
    return UIManager::GetWindow("BabyGrowthWindow") && GetWindow<BabyGrowthWindow>().Wears(kSailor);
  });
  Tap(kGrowth + "TopLeft/Return");
  WaitFor("CoupleHouseWindow");
  Seconds(1);
  Shot("home");
}

TEST_F(BabyWardrobe, BabyWingsCanBePutOnAndTakenOff) {
  server.Do([&] {
    GiveGarment(kBeeWings);
    Server::Babies::TellOfChange(server, couple);
  });
  Until("the wings", [] { return !Babies().babyAvatars.empty(); });
  // As the second argument this opens the window at the clothes, without the tap on ToggleItems
  // that is needed otherwise.
  constexpr int kItems = 1;
  Open("BabyGrowthWindow", {id, kItems});
  Tap(kGrowth + "BoardRight/layerItems/SecondClassification/Scroll View/Grid/item_01");
  // The first tap puts the wings on and the second takes them off, so each round must end in the
  // look listed here, the last one empty.
  for (const auto& look : {std::vector{kBeeWings}, std::vector<int>{}}) {
    TapOwned(kBeeWings);
    EXPECT_EQ(GetWindow<BabyGrowthWindow>().Wears(kBeeWings), !look.empty());
    Tap(kGrowth + "BoardLeft/btn_save");
    // The red dot is awaited too, since the server can have the look before the client learns that
    // it was saved.
    Until("the look",
          [&] { return Worn() == look && !GetWindow<BabyGrowthWindow>().m_SaveRedDot->Active(); });
    Seconds(1);
    Shot("wings");
    EXPECT_EQ(GetWindow<BabyGrowthWindow>().Wears(kBeeWings), !look.empty());
  }
}

TEST_F(BabyWardrobe, ClothesPutOnByBothParentsStay) {
  server.Do([&] {
    for (int code : {kBowl, kSailor}) GiveGarment(code);
    Server::Babies::TellOfChange(server, couple);
  });
  Until("the clothes", [] { return Babies().babyAvatars.size() == 2; });
  constexpr int kItems = 1;
  Open("BabyGrowthWindow", {id, kItems});
  auto& growth = GetWindow<BabyGrowthWindow>();
  Until("the baby", [&] { return growth.m_Baby.get() != nullptr; });
  TapOwned(kBowl);
  // Theolo's request names kSailor alone, while Juno's kBowl is tried on but not saved. The client
  // has to merge both, or Juno's save would drop one of them.
  server.Do([&] {
    Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyAvatarReq>(0, [&](auto& request) {
      request.babyid = id;
      request.itemcode = {kSailor};
    });
  });
  Until("the partner's choice", [&] { return growth.Wears(kSailor); });
  EXPECT_TRUE(growth.Wears(kBowl) && growth.m_SaveRedDot->Active());
  Tap(kGrowth + "BoardLeft/btn_save");
  Until("both", [&] { return Worn().size() == 2; });
}

TEST_F(BabyWardrobe, TheClothesListKeepsItsScrollPosition) {
  // The twelve garments run from kBowl, 920008, to 920019, so kLast, 920020, is not owned until
  // the last case. kRead, 920014, is the seventh and the one whose place is watched.
  constexpr int kClothes = 12, kItems = 1, kRead = kSailor, kLast = kBowl + kClothes;
  server.Do([&] {
    for (int i = 0; i < kClothes; ++i) GiveGarment(kBowl + i);
    Server::Babies::TellOfChange(server, couple);
  });
  Until("the clothes", [] { return Babies().babyAvatars.size() == kClothes; });
  Open("BabyGrowthWindow", {id, kItems});
  Seconds(1);
  const Vector2 top = PointOf(WaitFor(kGrowth + "BoardRight/layerItems/DragablePanel"));
  for (int i = 0; i < 2; ++i) Drag(top, top + Vector2(0, 150));
  Seconds(2);
  const float read = PointOf(FindOwnedIcon(kRead)).y;
  // Makes sure that the drags have left kRead near the panel's own point; without that the later
  // comparisons would prove little.
  ASSERT_NEAR(read, top.y, 150);
  // The cases run in order on the same window and build on each other: the second saves 920015,
  // and the third wears it together with the new 920020, which makes 13 things.
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"the partner cares for it",
       [&] {
         const auto asked = server.Received<CS_PacketBabyInfoReq>().size();
         server.Do([&] { Server::Babies::TellOfChange(server, couple); });
         Until("the news", [&] { return server.Received<CS_PacketBabyInfoReq>().size() > asked; });
       }},
      {"a look is saved, which leads the list",
       [&] {
         TapOwned(kRead + 1);
         Tap(kGrowth + "BoardLeft/btn_save");
         Until("the look", [&] { return Worn() == std::vector{kRead + 1}; });
       }},
      {"the partner puts on something new", [&] {
         server.Do([&] {
           GiveGarment(kLast);
           Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyAvatarReq>(0, [&](auto& request) {
             request.babyid = id;
             request.itemcode = {kRead + 1, kLast};
           });
         });
         Until("what is new", [&] { return Babies().babyAvatars.size() == kClothes + 1; });
       }}};
  for (auto& [what, happens] : cases) {
    happens();
    Seconds(1);
    Shot("far_down");
    EXPECT_NEAR(PointOf(FindOwnedIcon(kRead)).y, read, 1) << what;
  }
}

TEST_F(BabyWardrobe, TheCartChargesADuplicateGarmentOnce) {
  Open("BabyShopWindow", {id});
  TapInCell(kBowl, "Buy");
  TapInCell(kBowl, "Buy");
  TapInCell(kPuffs, "Buy");
  TapInCell(kPuffs, "Preview");
  // Leaving now asks first, and the second button keeps the shop open for the next taps.
  Tap(kShop + "TopLeft/Return");
  EXPECT_EQ(Text("MessageBoxWindow"), Helper::GetLanguage(461));
  Tap(kNo);
  Tap(kShop + "LeftBottom/Cart");
  Seconds(0.5);
  Shot("cart");
  const int before = Gold();
  Tap("CartWindow/Right/Board/Pay");
  Until("two things", [] { return Babies().babyAvatars.size() == 2; });
  // kBowl was put in the cart twice but is charged once: 300 and 500 make 800 gold.
  EXPECT_EQ(Gold(), before - 300 - 500);
  Seconds(0.5);
  Shot("owned");
  EXPECT_EQ(FindShopCell(kBowl)->Get<ShopItemInfo>()->labObtain->Text(), Helper::GetLanguage("shop_owned"));
  Tap(kShop + "LeftBottom/btn_save");  // saves the baby's look, whose items are all owned
  Until("the new hair", [&] { return Worn() == std::vector{kPuffs}; });
  Tap(kShop + "TopLeft/Return");
  WaitFor("CommunityWindow");
}

TEST_F(BabyWardrobe, ALostAnswerNeitherBlocksTheCartNorChargesTwice) {
  const std::string pay = "CartWindow/Right/Board/Pay";
  const int before = Gold();
  Open("BabyShopWindow", {id});
  TapInCell(kBowl, "Buy");
  Tap(kShop + "LeftBottom/Cart");
  server.Replace<CS_PacketBabyAvatarBuyReq>([](auto&, auto&) {});  // the server ignores the purchase request
  Tap(pay);
  // While a purchase is pending the button cannot be reached, which bars a second tap. It must
  // come back by itself within 20 seconds, though no answer arrives.
  EXPECT_FALSE(Reaches(pay));
  Until("a second chance", [&] { return Reaches(pay); }, 20);
  server.Restore<CS_PacketBabyAvatarBuyReq>();
  server.Do([&] { server.between = [](auto&, auto&) {}; });  // the server's answer gets lost
  Tap(pay);
  // Gives the request time to reach the server while its answers are still dropped.
  Seconds(0.3);
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  Until("the purchase", [&] { return !Sees("CartWindow") && Babies().GetBabyAvatar(kBowl); });
  EXPECT_TRUE(RoleManager::Instance().Cart->CartItems.empty());
  // Two requests were sent, but just one was carried out, so the price is paid once.
  Until("its price", [&] { return Gold() == before - 300; });
}

TEST_F(BabyWardrobe, TwoBabiesShareClothesAndADoubleTapEvolvesABabyOnce) {
  server.Do([&] {
    auto& first = *server.store.Get<Kept::Baby>(id).info;
    first.evol = 3, first.level = 14;
    auto& nursery = server.store.Get<Kept::Nursery>(couple);
    for (int code : {kBowl, kSailor, kDrummer, kBeeWings}) {
      auto& garment = *nursery.clothes.emplace_back(std::make_shared<BabyAvatar>());
      garment.itemcode = code, garment.sec = -1, garment.buyersn = usersn;
    }
    // The two lists belong together by position: three of 920101 and one of 920102.
    nursery.things = {920101, 920102}, nursery.counts = {3, 1};
    Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyAdoptReq>(0, [&](auto& request) {
      request.gender = first.gender == GENDER::GENDER_MALE ? GENDER::GENDER_FEMALE : GENDER::GENDER_MALE;
    });
    Server::Wallet::Give(server, Server::Players::Find(server, "Theolo"), MONEYTYPE::MCASH, 100);
  });
  Until("two babies", [] { return Babies().myBabysInfo.size() == 2; });
  Open("BabyGrowthWindow", {id});
  auto& growth = GetWindow<BabyGrowthWindow>();
  Until("the baby here", [&] { return growth.m_Baby.get() != nullptr; });
  Seconds(1);
  Shot("grown_up");
  Tap(kGrowth + "TopLeft/btnHelp");
  Seconds(0.5);
  Shot("help");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Tap(kGrowth + "BoardRight/Top/ToggleItems");
  server.Do([&] {  // Theolo dresses the baby while Juno looks at its clothes
    Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyAvatarReq>(0, [&](auto& request) {
      request.babyid = id, request.itemcode = {kDrummer, kBeeWings};
    });
  });
  Until("his choice", [&] { return growth.Wears(kDrummer); });
  // The four garments less the wings, which have a tab of their own, leave three.
  EXPECT_EQ(growth.m_loopSrollViewItems.size(), 3u) << "hair and clothes that have come meanwhile";
  Seconds(1);
  Shot("two_babies");
  Tap(kGrowth + "BoardLeft/select/btnRight");
  Until("the other", [&] { return growth.m_Baby && growth.m_Baby->babyData->id != id; });
  Seconds(1);
  Shot("other_baby");
  for (auto* tab : {"item_01", "item_02"}) {
    Tap(kGrowth + "BoardRight/layerItems/SecondClassification/Scroll View/Grid/" + tab);
    Seconds(0.5);
    Shot(tab);
  }
  server.Do([&] {
    // After the tap on btnRight, growth.m_babyId names the second baby, so this raises the level
    // of that one.
    auto& second = *server.store.Get<Kept::Baby>(growth.m_babyId).info;
    second.level = 5;
    Server::Babies::TellOfChange(server, couple);
  });
  Tap(kGrowth + "BoardRight/Top/ToggleGrowth");
  Until("its level", [&] { return Text(kGrowth + "BoardRight/layerGrowth/level/labellevel") == "Lv.5"; });
  Shot("can_grow");
  Tap(kGrowth + "BoardRight/layerGrowth/items/item1/frame");
  Seconds(0.5);
  Shot("charm");
  Tap(Vector2(30, 600));
  WaitFor(kGrowth + "BoardRight/layerGrowth/btn_Evolution");
  // Calls the handler twice with no frame between, which two taps cannot ensure; the second call
  // must send nothing.
  for (int tap = 0; tap < 2; ++tap) growth.OnBtnEvolution();
  Seconds(0.7);
  Shot("grows");
  EXPECT_EQ(server.Received<CS_PacketBabyEvolReq>().size(), 1u);
  Tap("BabyEvolutionWindow/Mask/BoardLeft/BtnOk");
  WaitFor(kGrowth + "BoardRight/layerGrowth/btn_Evolution");
  Until("the grown one", [&] {
    auto& back = GetWindow<BabyGrowthWindow>();
    return back.m_Baby && back.m_Baby->babyData->evol == 2;
  });
  Seconds(1);
  Shot("has_grown");
  Tap(kGrowth + "TopLeft/Return");
  WaitFor("CommunityWindow");
}

}  // namespace
