/*
 * Plays whole sessions with pets: taps and typed text drive the client's windows, while server.Do
 * puts gifts, rounds and arrivals straight into the server. Results are read from three sides:
 * labels in the windows, the flags and list in PetManager, and the Pet nodes in the scene. Answers
 * from the server arrive some frames later, so the steps wait with Until, WaitFor or Seconds
 * before they rely on them. PetJourney adds helpers for buying, and the Playing tests borrow its
 * static ones to look at roles.
 */
#include "client/protocol/messages/pets.hpp"

#include "client/model/pets/pet_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/pet.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/floating_words.hpp"
#include "server/pets/pets.hpp"
#include "server/town/square.hpp"
#include "tests/client/shop/shopping.hpp"
#include "tools/journey/double_tap.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

using namespace Qm;

namespace {

// The tests use kPup + 1 and kPup + 2 as later stages of the same pet, so they count on
// consecutive codes.
constexpr int kPup = 24011, kPanda = 24041, kCrystal = 100201;
const std::string kPets = "PetWindow/Mask/Board/", kFeed = kPets + "Right/Feed/",
                  kEvolve = kPets + "Right/Upgrade/", kOpen = "CommunityWindow/BottomRight/PetWindow";

struct PetJourney : Shopping {
  static Role& OwnRole() { return *RoleManager::Instance().Self(); }
  // Searches below the parent of the owner's node, so that a pet standing beside the owner is
  // found too, and keeps those whose m_Owner is this role. A model left behind after a redraw
  // would show as 2, while other people's pets do not count.
  static auto CountPetsOf(Role& owner) {
    return std::ranges::count(owner.node->Parent()->AllInChildren<Pet>(), &owner,
                              [](Pet* pet) { return pet->m_Owner.get(); });
  }
  // Needs the shop open on the pets. A failed ASSERT_EQ leaves only this helper, and the calling
  // test goes on.
  void BuyThePup() {
    ASSERT_EQ(AddToCart(1), kPup);
    Tap(kShop + "Cart");
    Tap(kCart + "Pay");
    Seconds(1);
  }
  void BuyInTheTip() {
    Tap("ItemTip2/Mask/Board/Information/btn_ok");
    Until("the purchase", [&] { return !Sees("ItemTip2"); });
    Seconds(0.5);
    Shot("bought");
    // Passing nullptr for both puts the two bounds in one common space, although the widgets hang
    // under different parents.
    const auto boundsOf = [this](const std::string& path) {
      return WaitFor(path)->Need<Widget>()->BoundsIn(nullptr);
    };
    // The message about the purchase must not cover the gold, which has just changed.
    EXPECT_FALSE(
        FreePlaces::DoOverlap(boundsOf("/TopUI/Tips/Tip(Clone)"), boundsOf("/TopUI/Riches/Riches/Gold")));
  }
};

TEST_F(PetJourney, APetIsBoughtFedEvolvedAndWalked) {
  Tap("ShopWindow/TopLeft/Back");
  Tap(kOpen);
  WaitFor(kPets + "Empty");
  Shot("no_pets");
  Tap(kPets + "Empty/btn_shop");
  Seconds(1);
  ASSERT_EQ(TryOn(1), kPup);
  // Trying on changes her double, not Juno herself, so the pet is looked for on Extra().
  Until("it beside her double", [] { return RoleManager::Instance().Extra()->PetID() == kPup; });
  Shot("pets_for_sale");
  BuyThePup();
  EXPECT_FALSE(Sees("PetResolveWindow"));
  // The first purchase must not open PetResolveWindow; this second one must, because a duplicate
  // is exchanged for rewards instead of joining the list.
  BuyThePup();
  Tap(kYes);  // Juno owns this pet already, and confirms
  EXPECT_EQ(Text("PetResolveWindow/Mask/Board/Reward/2/lab_count"), "5");
  Shot("resolved");
  Tap("PetResolveWindow/Mask/Board/btn_ok");
  server.Do([&] { Server::Bag::Give(server, usersn, kPanda, 1); });
  Seconds(0.5);
  Tap("ShopWindow/TopLeft/Back");

  WaitFor(kPets + "Left/btn_equip");
  Seconds(1);
  // Both taps fall on one point, whatever has appeared there meanwhile. If the second took the pet
  // off again, btn_remove would be gone.
  TapTwice(*this, PointOf(WaitFor(kPets + "Left/btn_equip")));
  Seconds(1);
  EXPECT_TRUE(Sees(kPets + "Left/btn_remove"));
  for (int food : {3, 2, 1}) {  // a second tap neither buys nor closes the offer
    constexpr double kDoubting = 0.5;
    const int gold = Me().Gold;
    TapTwice(*this, PointOf(WaitFor(Format("{0}food_view/food_{1}/Background/frame", kFeed, food))),
             kDoubting);
    Seconds(1);
    EXPECT_EQ(Me().Gold, gold);
    // Food 1 comes last and its offer stays open, because BuyInTheTip confirms it next.
    if (food != 1) Tap("ItemTip2/Mask/Board/Background/btn_close");
  }
  BuyInTheTip();
  Tap(kFeed + "food_view/food_1/Background/frame");
  Tap("ItemTip/Board/Use");
  // The same frame that offered a purchase before now opens ItemTip with Use, since one portion is
  // owned. Eating it brings the count back to 0.
  Until("a meal", [&] { return Text(kFeed + "Information/lab_feed_degree") == "80/100"; });
  EXPECT_EQ(Text(kFeed + "food_view/food_1/lab_count"), "0");
  Seconds(0.4);
  Shot("fed");
  // The model in the window is a different node from the pet beside Juno. Dragging sideways across
  // its picture has to turn this one about y.
  Node* shown = WaitFor("PetAvatarBoardWindow/Role")->GetInChildren<Pet>()->node;
  const Vector2 belly = PointOf(WaitFor(kPets + "Left/PetAvatar")) + Vector2(0, 60);
  Drag(belly, belly + Vector2(40, 0));
  EXPECT_NE(shown->LocalAngles().y, 0);
  Tap(kFeed + "btn_change_name");
  // The leading space is typed on purpose: the label must show the name without it.
  Type("ModifyNameWindow/Mask/Board/input_name", " Biscuit");
  Shot("rename");
  Input::PostKey(Key::Return);
  Until("its name", [&] { return Text(kFeed + "Information/lab_name") == "Biscuit"; });
  Tap(kFeed + "btn_help");
  Seconds(0.5);
  Shot("help");
  Tap("MessageBoxWindow/Mask/Background/OKOne");

  server.Do([&] {
    PacketRecord round;
    round.usersn = usersn, round.base_exp = 500;
    Server::Pets::EarnInRound(server, round);
    Server::Bag::Give(server, usersn, kCrystal, 4);
  });
  Until("its new level", [] { return PetManager::Instance().isLevelUp; });
  // News of the pet waits until the role's own level window is closed, so the test opens that one
  // by hand. PetLevelUpWindow follows, and its Ok clears isLevelUp.
  Open("RoleLevelUpWindow", {2, std::vector<int>(), 0});
  Tap("RoleLevelUpWindow/Board/Ok");
  Seconds(0.5);
  Shot("level_up");
  Tap("PetLevelUpWindow/Board/Ok");
  EXPECT_FALSE(PetManager::Instance().isLevelUp);

  Tap(kPets + "TopRight/Material/Button");
  Tap("ConstellationTipWindow/Mask/Background/OKOne");
  Tap(kPets + "Right/TopButtons/tog_upgrade");
  Seconds(0.5);
  Shot("one_crystal_short");
  EXPECT_TRUE(Sees(kEvolve + "Information/lab_item1_value/Enough/On"));
  EXPECT_FALSE(Sees(kEvolve + "Information/lab_item2_value/Enough/On"));
  // Tapping the icon of the material that falls short opens an offer for it. The one bought here
  // completes the price, so evolving later leaves a count of 0.
  Tap(kEvolve + "Information/tex_icon2");
  BuyInTheTip();
  Tap(kEvolve + "btn_upgrade");
  Until("its second stage", [] { return OwnRole().PetID() == kPup + 1; });
  Seconds(0.6);
  Shot("evolved");
  Until("the crystals gone", [&] { return Text(kPets + "TopRight/Material/lab_count") == "0"; });
  // Goes back to the first look and then to the second again. The window may stay open between the
  // two choices, hence the check before btn_change.
  for (const char* stage : {"Pet_0", "Pet_1"}) {
    if (!Sees("PetChooseWindow")) Tap(kEvolve + "btn_change");
    Tap(Format("PetChooseWindow/Mask/Board/{0}/btn_change", stage));
    WaitFor(Format("PetChooseWindow/Mask/Board/{0}/spr_equip", stage));
  }
  Seconds(1);
  Shot("looks");
  Tap("PetChooseWindow/Mask/Board/Background/btn_close");
  Tap(kPets + "Left/pet_view/Grid/pet_1/frame");
  WaitFor(kPets + "Left/btn_equip");
  Tap(kPets + "TopLeft/btn_close");

  WaitFor(kOpen);
  const Vector3 from = OwnRole().node->Position();
  OwnRole().UpdateData(RoleManager::Instance().SelfData());  // redraws Juno, as after a change of clothes
  Tap(Vector2(580, 150));                                    // walks to a point on the ground
  Seconds(1.4);
  Shot("walk");
  Seconds(4);
  EXPECT_GT(glm::distance(OwnRole().node->Position(), from), 2);
  ASSERT_EQ(CountPetsOf(OwnRole()), 1);
  // Comparing local positions works because the pet and its owner hang under the same parent. The
  // distance must be below 1 after a walk of more than 2, so the pet really followed.
  EXPECT_LT(glm::distance(OwnRole().mPet->node->LocalPosition(), OwnRole().node->LocalPosition()), 1);
  Shot("arrived");

  Tap(kOpen);
  // The other pet was chosen when the window closed. That btn_remove can be tapped now shows that
  // the window opens on the pet that walks with her.
  Tap(kPets + "Left/btn_remove");
  Until("it at home", [] { return CountPetsOf(OwnRole()) == 0; });
}

TEST_F(Playing, APetJoinsARoundAndLevelsUp) {
  server.Do([&] { Server::Bag::Give(server, usersn, kPup, 1); });
  Until("the pup", [] { return !PetManager::Instance().pets.empty(); });
  // Sends the request directly, without the pet window; petuid 1 is the first pet this player got.
  Client::Send<CS_PacketPetEquipReq>([](auto& request) { request.petuid = 1, request.equip = true; });
  Until("it beside Juno", [] { return PetJourney::OwnRole().PetID() == kPup; });
  OpenARoom(*this);
  Seconds(1.5);
  Shot("pet_in_room");
  Role* me = Room::CurrentRoom()->GetMyRole();
  EXPECT_EQ(me->PetID(), kPup);
  // Counts the pets of everybody in the room, so a second copy would be noticed whoever owned it.
  EXPECT_EQ(me->node->Parent()->AllInChildren<Pet>().size(), 1u);
  DanceARound(*this, PerfectPlayer::Modes()[0].number);
  Shot("pet_result");
  EXPECT_TRUE(PetManager::Instance().isLevelUp);
  EXPECT_EQ(PetManager::Instance().currentPet->feed, 50);
  Until("the way back", [&] { return !Sees("DanceResultWindow"); }, 60);
  Seconds(3);
  // Whether Juno herself gains a level in the round is left open, so this window is closed only if
  // it came.
  if (Sees("RoleLevelUpWindow")) Tap("RoleLevelUpWindow/Board/Ok");
  Seconds(1);
  Shot("pet_news");
  // Asks for the role again, since the one from before the round need not be the one standing here
  // now.
  me = Room::CurrentRoom()->GetMyRole();
  EXPECT_EQ(me->node->Parent()->AllInChildren<Pet>().size(), 1u);
}

TEST_F(Playing, AHungryPetDroopsAndAGrownOneEvolvesNoFurther) {
  server.Do([&] {
    // The grid counts from 0 in the order of these gifts: pet_0 is the grown pup and pet_5 is
    // 24051.
    for (int code : {kPup + 2, 24001, 24021, 24031, kPanda, 24051})
      Server::Bag::Give(server, usersn, code, 1);
  });
  Until("six pets", [] { return PetManager::Instance().pets.size() == 6; });
  Tap(kOpen);
  Tap(kPets + "Left/btn_equip");
  Until("it beside Juno", [] { return PetJourney::OwnRole().PetID() == kPup + 2; });
  server.Do([&] {
    for (int rounds = 0; rounds < 6; ++rounds) {
      PacketRecord round;
      round.usersn = usersn;
      Server::Pets::EarnInRound(server, round);
    }
  });
  Until("its hunger", [] { return PetManager::Instance().needMsgFeed; });
  // As with a new level, the message about hunger comes once this window closes, and that clears
  // needMsgFeed.
  Open("RoleLevelUpWindow", {2, std::vector<int>(), 0});
  Tap("RoleLevelUpWindow/Board/Ok");
  EXPECT_FALSE(PetManager::Instance().needMsgFeed);
  Tap(kPets + "Right/TopButtons/tog_upgrade");
  Seconds(0.5);
  Shot("grown_and_hungry");
  EXPECT_EQ(Text(kEvolve + "btn_upgrade/Label"), "Fully grown");
  for (Node* pet :
       {PetJourney::OwnRole().mPet->node, WaitFor("PetAvatarBoardWindow/Role")->GetInChildren<Pet>()->node})
    EXPECT_EQ(pet->Get<Animator>()->State(), "hungry_daiji01");
  // The sixth pet lies outside the visible part of the list until it is dragged by 300.
  const Vector2 third = PointOf(WaitFor(kPets + "Left/pet_view/Grid/pet_2/frame"));
  Drag(third, third + Vector2(0, 300));
  Seconds(1);
  Tap(kPets + "Left/pet_view/Grid/pet_5/frame");
  WaitFor(kPets + "Left/btn_equip");
  Until("its model", [&] { return WaitFor("PetAvatarBoardWindow/Role")->GetInChildren<Pet>() != nullptr; });
  Shot("the_last_of_six");
  Tap(kPets + "Left/btn_equip");
  Until("the last beside Juno", [] { return PetJourney::OwnRole().PetID() == 24051; });
  Tap(kPets + "TopLeft/btn_close");
  // With the last pet equipped, the list must open already scrolled to it: pet_5 is tapped below
  // without a drag.
  Tap(kOpen);
  Seconds(1);
  Shot("opened_on_the_last");
  Tap(kPets + "Left/pet_view/Grid/pet_5/frame");
  Seconds(1);
  // The point is worked out once, before both taps. If the first tap made the list scroll, the
  // second would choose whichever pet had moved there.
  const Vector2 second = PointOf(WaitFor(kPets + "Left/pet_view/Grid/pet_1/frame"));
  TapTwice(*this, second);
  Seconds(1);
  EXPECT_TRUE(Sees(kPets + "Left/pet_view/Grid/pet_1/chosen")) << "the list has moved between the two taps";
  Tap(second);
  Seconds(0.2);
  // Comes 0.2 seconds after the tap before it, while that choice may still be taking effect. The
  // later choice must win.
  Tap(PointOf(WaitFor(kPets + "Left/pet_view/Grid/pet_4/frame")));
  Until("another one, chosen in haste", [&] { return Sees(kPets + "Left/pet_view/Grid/pet_4/chosen"); });
  Seconds(1);
  const std::string last = kPets + "Left/pet_view/Grid/pet_5";
  // The height of the last row stands for the scroll position: a list built anew from the top
  // would move it by more than 1.
  const float place = PointOf(WaitFor(last)).y;
  const auto lists = server.Received<CS_PacketPetInfoReq>().size();
  PetManager::Instance().petInfoReq();  // clients request the pets again after reconnecting
  for (int i = 0; i < 15; ++i) {
    Frames(1);
    EXPECT_NEAR(PointOf(WaitFor(last)).y, place, 1) << "the list begins anew under her eyes";
  }
  // Without this the loop would prove nothing, as the list also stays still if no request ever
  // reached the server.
  EXPECT_GT(server.Received<CS_PacketPetInfoReq>().size(), lists);
}

TEST_F(Playing, RenamingChangesTheChosenPetDespiteANewArrival) {
  server.Do([&] {
    for (int code : {kPup, 24001}) Server::Bag::Give(server, usersn, code, 1);
  });
  Until("two pets", [] { return PetManager::Instance().pets.size() == 2; });
  Tap(kOpen);
  // Equips the first pet and then chooses the second, so that a rename applied to the equipped pet
  // would be noticed.
  Tap(kPets + "Left/btn_equip");
  WaitFor(kPets + "Left/btn_remove");
  Tap(kPets + "Left/pet_view/Grid/pet_1/frame");
  Tap(kFeed + "btn_change_name");
  Type("ModifyNameWindow/Mask/Board/input_name", "Biscuit");
  // The new pet refreshes the list while the name is still being typed, and the choice must
  // survive that.
  server.Do([&] { Server::Bag::Give(server, usersn, kPanda, 1); });
  Until("the third", [] { return PetManager::Instance().pets.size() == 3; });
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Until("its name", [&] { return Text(kFeed + "Information/lab_name") == "Biscuit"; });
  EXPECT_EQ(PetManager::Instance().getPetByItemCode(24001)->name, "Biscuit");
}

TEST_F(PetJourney, ADoubleTapClosesOnlyOneDuplicatePetMessage) {
  const std::string ok = "PetResolveWindow/Mask/Board/btn_ok",
                    pet = "PetResolveWindow/Mask/Board/Reward/1/lab_name";
  server.Do([&] {
    for (int code : {kPup, kPanda}) Server::Bag::Give(server, usersn, code, 1);
  });
  Until("the first two", [] { return PetManager::Instance().pets.size() == 2; });
  Tap(kShop + "Shelves/Tabs/Things");
  Tap(kShop + "Shelves/Tabs/Words/item_01");
  Seconds(0.5);
  // Sets are compared because it does not matter which of the two places holds which pet.
  ASSERT_EQ((std::set{AddToCart(1), AddToCart(4)}), (std::set{kPup, kPanda}));
  Tap(kShop + "Cart");
  Tap(kCart + "Pay");
  Tap(kYes);
  WaitFor(ok);
  Seconds(1);
  // Either duplicate may be announced first, so the test remembers the name instead of expecting a
  // certain one.
  const std::string first = Text(pet);
  TapTwice(*this, PointOf(WaitFor(ok)));
  Seconds(1);
  ASSERT_TRUE(Sees(ok)) << "the second half is not meant for the next one";
  EXPECT_NE(Text(pet), first);
  Tap(ok);
  Until("its end", [&] { return !Sees("PetResolveWindow"); });
}

TEST_F(Playing, RewardWindowsResolveDuplicatePets) {
  server.Do([&] { Server::Bag::Give(server, usersn, kPup, 1); });
  Until("the pup", [] { return PetManager::Instance().petExist(kPup); });
  const std::pair<const char*, const char*> kWindows[] = {
      {"RechargeWindow", "{ BagData { ID = 24011, Number = 1 } }"},
      {"SevenBatWindow", "{ 24011 }, { 1 }"},
      {"LotteryWindow", ""}};
  for (auto [window, rewards] : kWindows) {
    Open(window, {1});
    Seconds(1);
    if (!*rewards)
      Lua("local lights = Qm.UIManager.GetWindow('LotteryWindow') "
          "lights.RewardIds, lights.RewardNums = { 24011 }, { 1 }");
    // Format replaces {0} but leaves the other braces alone, so they reach Lua as a table around
    // the rewards.
    Lua(Format("ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_Pet, MsgAction.MA_PetResolve, { {0} })",
               rewards));
    Tap("PetResolveWindow/Mask/Board/btn_ok");
    UIManager::CloseWindow(window);
  }
}

TEST_F(Playing, AnotherPlayersPetAppearsAndDisappears) {
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Bag::Give(server, ada.usersn, kPanda, 1);
    Server::Square::Arrive(*server.FindPlayer(ada.usersn), true);
  });
  Until("Ada", [&] { return RoleManager::Instance().GetRole(ada.usersn) != nullptr; });
  for (bool along : {true, false}) {
    ada.Send<CS_PacketPetEquipReq>([&](auto& request) { request.petuid = 1, request.equip = along; });
    Role& her = *RoleManager::Instance().GetRole(ada.usersn);
    Until("her pet", [&] { return her.PetID() == (along ? kPanda : 0); });
    // PetID changes first; the frames give the scene time to add or remove the model before it is
    // counted, 1 with the pet and 0 without.
    Frames(2);
    EXPECT_EQ(PetJourney::CountPetsOf(her), along);
  }
}

}  // namespace
