/*
 * Plays the adoption, renaming and growth of babies through the windows of a client connected to a
 * test server, with a guest as the player's partner. The fixture marries the two on the server
 * before a test begins; from there a test taps the windows itself or lets the partner send the
 * request. Changes made by the partner or on the server reach the client later, so the tests wait
 * before they read the baby lists. Adoptions confirmed in the window pass through one shared
 * helper for the greeting.
 */
#include "client/babies/baby_bag_item.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/babies/baby_data.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "server/babies/babies.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;

struct Married : Playing {
  // The partner is constructed before the body runs, so both usersn values exist when the server
  // joins them. Marriage is written straight into the couple's record, without playing through the
  // steps that lead to it.
  Married() : partner(server, "Ada") {
    server.Do([&] {
      const int couple = Server::Couples::Join(server, usersn, partner.usersn, "Us");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Server::Couples::Grow(server, couple, 5000);
    });
  }
  // Static, so that wait conditions without a capture can call it.
  static auto& Babies() { return BabyManager::Instance().MyBabyInfo(); }
  // The argument names the window that must appear once the greeting is confirmed: the square by
  // default, the house when the adoption began there.
  void CloseBabyGreeting(const std::string& next = "CommunityWindow") {
    Until("the baby's greeting", [this] { return Sees("BabyAdoptWindow/Container/BtnOk"); });
    Shot("came");
    Tap("BabyAdoptWindow/Container/BtnOk");
    Until(next, [&] { return Sees(next); });
  }
  Guest partner;
};

TEST_F(Married, ABabyIsAdoptedAndRenamed) {
  Open("BabyAdoptWindow");
  Seconds(2);
  Shot("adopt");
  EXPECT_FALSE(Sees("BabyAdoptWindow/Container/NewBaby/BtnCallBack"));
  Tap("BabyAdoptWindow/Container/NewBaby/Girl/BtnAdopt");
  CloseBabyGreeting();
  ASSERT_EQ(Babies().size(), 1u);
  EXPECT_EQ(Babies()[0]->gender, GENDER::GENDER_FEMALE);

  const std::string firstName = Babies()[0]->name;
  // The window is opened under one name, but its node is called ModifyNameWindow, so paths and
  // Open differ.
  Open("BabyModifyNameWindow", {Babies()[0]->id});
  Shot("name");
  Tap("ModifyNameWindow/Mask/Board/input_name");
  Input::PostKey(Key::Return);
  Until("the same name is no change", [&] { return !Sees("ModifyNameWindow"); });
  Open("BabyModifyNameWindow", {Babies()[0]->id});
  Type("ModifyNameWindow/Mask/Board/input_name", "Coda");
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 100); });  // to pay for the new name
  // The partner renames the baby while the player's draft is still open. The leading space must be
  // gone when the name arrives.
  partner.Send<CS_PacketBabyRenameReq>(
      [](auto& request) { request.babyid = Babies()[0]->id, request.name = " Polka"; });
  Until("her choice", [] { return Babies()[0]->name == "Polka"; });
  Seconds(0.5);
  Shot("quicker");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  // The typed letters were added to the name that filled the box on opening. The result is
  // therefore the first name plus "Coda", not "PolkaCoda": the partner's change must leave the
  // draft alone.
  Until("the name", [&] { return Babies()[0]->name == firstName + "Coda" && !Sees("ModifyNameWindow"); });

  // The growth is written into the server's store, so the client has to ask for the babies again
  // to learn of it.
  server.Do([&] { server.store.Get<Kept::Baby>(Babies()[0]->id).info->evol = 3; });
  BabyManager::GetBabyInfo();
  Until("the grown one", [] { return Babies()[0]->evol == 3; });
  Open("BabyAdoptWindow");
  Seconds(1);
  Shot("second");
  EXPECT_FALSE(Sees("BabyAdoptWindow/Container/NewBaby/Girl"));
  Tap("BabyAdoptWindow/Container/TopLeft/Return");
  Until("the square", [this] { return Sees("CommunityWindow"); });
}

TEST_F(Married, AReunitedCoupleCanCallBackItsEarlierBaby) {
  partner.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
  server.Do([&] {
    // Joining again makes a new couple. The baby stays with the former one, so the client must
    // list it as an earlier baby and show none of its own.
    Server::Couples::Separate(server, Server::Couples::Of(server, usersn));
    const int couple = Server::Couples::Join(server, usersn, partner.usersn, "Us again");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    Server::Couples::Grow(server, couple, 5000);
  });
  BabyManager::GetBabyInfo();
  Until("the earlier baby",
        [] { return BabyManager::Instance().OldBabyInfo().size() == 1 && Babies().empty(); });
  Open("BabyAdoptWindow");
  Tap("BabyAdoptWindow/Container/NewBaby/BtnCallBack");
  Seconds(1);
  Shot("earlier");
  Tap("BabyAdoptWindow/Container/OldBaby/BtnNewBaby");
  Tap("BabyAdoptWindow/Container/NewBaby/BtnCallBack");
  Tap("BabyAdoptWindow/Container/OldBaby/Baby1/BtnAdopt");
  CloseBabyGreeting();
  EXPECT_EQ(Babies().size(), 1u);
}

TEST_F(Married, TheFirstVisitToTheCoupleHouseOffersABaby) {
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Until("their closeness", [] { return RoleManager::Instance().SelfData()->CoupleLv > 0; });
  CoupleHouse::SendEnterCoupleHouse(true);
  Tap("BabyAdoptWindow/Container/NewBaby/RandomBaby/BtnAdopt");
  CloseBabyGreeting("CoupleHouseWindow");
  Until("the baby at home", [] { return CoupleHouse::CurrentHouse->CurrentBaby() != nullptr; });
  Seconds(1);
  Shot("at_home");
}

TEST_F(Married, TheAdoptionWindowGreetsABabyAdoptedByThePartner) {
  Open("BabyAdoptWindow");
  partner.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
  Seconds(2.2);
  Shot("surprise");
  CloseBabyGreeting();
  EXPECT_EQ(Babies().size(), 1u);
}

TEST_F(Married, TheEvolutionWindowShowsItsButtonAfterTheBabyHasGrown) {
  auto before = std::make_shared<BabyData>(GENDER::GENDER_FEMALE), after = std::make_shared<BabyData>(before);
  after->evol = 2;
  UIManager::OpenWindow("BabyEvolutionWindow", {before, after});
  Seconds(0.3);
  Shot("before");
  EXPECT_FALSE(Sees("BabyEvolutionWindow/Mask/BoardLeft/BtnOk"));
  Until("the button", [this] { return Sees("BabyEvolutionWindow/Mask/BoardLeft/BtnOk"); });
  Shot("grown");
  Tap("BabyEvolutionWindow/Mask/BoardLeft/BtnOk");
  Until("the square", [this] { return Sees("CommunityWindow"); });
}

TEST_F(Married, ATapOnDuplicateBabyClothesChoosesOnlyOne) {
  constexpr int kSailor = 920014, kDrummer = 920018, kMoon = 920101;
  const int baby = partner.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>()->babyinfo->id;
  Until("the baby", [] { return !Babies().empty(); });
  // A reference to the manager's own list: the clothes exist on the client only, and later edits
  // take effect at once.
  auto& owned = BabyManager::Instance().babyAvatars;
  for (int code : {kSailor, kSailor, kDrummer}) {
    owned.push_back(std::make_shared<BabyAvatar>());
    owned.back()->itemcode = code;
  }
  auto* row = PrefabManager::Load("UI/LD/BabyBagItem", UIManager::GetWindow("CommunityWindow")->Root.get())
                  ->Need<BabyBagItem>();
  row->node->SetLayerOfTree(row->node->Parent()->layer);
  int chosen = 0;
  // Returns how often the row reported the tapped item: 0 if it refused, 2 if both copies of the
  // sailor clothes were chosen.
  auto choose = [&](BagData data) {
    chosen = 0;
    row->SetData(data, [&](Value item) { chosen += item.To<std::shared_ptr<Item>>()->ID == data.ID; }, baby);
    row->OnClick();
    return chosen;
  };
  EXPECT_EQ(choose({kDrummer, -1}), 0);  // the baby is too young for this item
  EXPECT_EQ(choose({kSailor, -1}), 1);
  owned[0]->babyid = baby + 1;
  EXPECT_EQ(choose({kSailor, 90'000}), 1);  // another baby wears the owned item
  EXPECT_TRUE(row->hasEquip->IsActive());
  Seconds(0.5);
  Shot("row");
  // 90,000 s is a day and an hour. The odd second of 3,661 s is dropped, while 90 s shows as 2
  // min. The texts are joined without a separator.
  EXPECT_EQ(row->GetTimeText(90'000) + row->GetTimeText(3'661) + row->GetTimeText(90),
            "1 d 1 h1 h 1 min2 min");
  // This item is not among the owned ones, so the tap chooses nothing and opens a tip instead.
  EXPECT_EQ(choose({kMoon, 3}), 0);
  Until("its tip", [this] { return Sees("ItemTip"); });
  ::Destroy(row->node);
}

}  // namespace
