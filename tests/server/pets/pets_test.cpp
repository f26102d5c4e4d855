/*
 * Tests one pet through duplicates, hunger, feeding and evolution. The fixture gives Ada a turtle
 * and equips it as pet 1, the number that the helpers use unless told otherwise. Her requests go
 * through the protocol, while items, gold and finished rounds are handed straight to the server.
 * The pet keeps its state between calls, so the order of steps within a test matters.
 */
#include "server/pets/pets.hpp"

#include "client/protocol/messages/pets.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

constexpr int kTurtle = 24001, kCrystal = 100201, kFish = 24104, kRose = 25001;

struct PetOwner : Hall {
  PetOwner() {
    Give(kTurtle, 1);
    ada.Send<CS_PacketPetEquipReq>([](auto& request) { request.petuid = 1, request.equip = true; });
  }
  void Give(int code, int count) {
    server.Do([&] { Bag::Give(server, ada.usersn, code, count); });
  }
  int CountItem(int code) {
    int count = 0;
    server.Do([&] {
      if (auto* item = Bag::Find(server, ada.usersn, code)) count = item->itemcnt;
    });
    return count;
  }
  auto ListPets() { return ada.Ask<CS_PacketPetInfoRes, CS_PacketPetInfoReq>()->petinfo; }
  int Dance(int experience) {  // returns the gold earned, 100 without the pet's help
    // EarnInRound changes the record in place, so the gold is read from it afterwards.
    PacketRecord round;
    round.usersn = ada.usersn, round.base_exp = experience, round.base_gcash = 100;
    server.Do([&] { Pets::EarnInRound(server, round); });
    return round.base_gcash;
  }
  ret_error_code Feed(int code, std::uint32_t pet = 1) {
    auto fill = [&](auto& request) { request.petuid = pet, request.itemcode = code, request.itemcnt = 1; };
    return ada.Ask<CS_PacketPetFeedRes, CS_PacketPetFeedReq>(fill)->res;
  }
  ret_error_code Evolve() {
    return ada.Ask<CS_PacketPetEvolRes, CS_PacketPetEvolReq>([](auto& request) { request.petuid = 1; })->res;
  }
};

TEST_F(PetOwner, ADuplicatePetIsResolvedAtAnyStage) {
  // Two more turtles of a later stage leave one pet in the list and become 30 crystals, 15 for
  // each.
  Give(kTurtle + 2, 2);
  EXPECT_EQ(ListPets().size(), 1u);
  EXPECT_EQ(CountItem(kCrystal), 30);
}

TEST_F(PetOwner, AStarvingPetNeitherHelpsNorLearnsUntilItIsFed) {
  EXPECT_EQ(Dance(1), 105);
  // Together with the dance above, these make six rounds that still teach. The seventh brings
  // plain gold and no experience.
  for (int round = 0; round < 5; ++round) Dance(1);
  EXPECT_EQ(Dance(1), 100);
  EXPECT_EQ(ListPets()[0]->exp, 6);

  Give(kRose, 1);
  // A rose she has but the pet does not eat, and a fish she lacks, give the same error.
  EXPECT_EQ(Feed(kRose), ERROR_PET_FEED_NOITEM);
  EXPECT_EQ(Feed(kFish), ERROR_PET_FEED_NOITEM);
  Give(kFish, 2);
  EXPECT_EQ(Feed(kFish, 2), ERROR_OPERATE_FAILED);
  EXPECT_EQ(Feed(kFish), ret_error_code{});
  EXPECT_EQ(Feed(kFish), ERROR_PET_FEED_FULL);
  EXPECT_EQ(CountItem(kFish), 1);
}

TEST_F(PetOwner, EvolvingAPetNeedsItsLevelCrystalsAndGold) {
  EXPECT_EQ(Evolve(), ERROR_PET_EVOL_NOLEVEL);
  Dance(100'000);
  EXPECT_EQ(ListPets()[0]->level, 5);
  EXPECT_EQ(Evolve(), ERROR_PET_NOEVOL_ITEM);
  Give(kCrystal, 10);
  // One coin short of the price of 2000. The refusal must leave the crystals untouched.
  server.Do([&] { Players::Base(server, ada.usersn).gcash = 1999; });
  EXPECT_EQ(Evolve(), ERROR_SHOP_BUY_NO_MONEY);
  EXPECT_EQ(CountItem(kCrystal), 10);
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 1); });
  EXPECT_EQ(Evolve(), ret_error_code{});
  EXPECT_EQ(Evolve(), ERROR_PET_EVOL_NOLEVEL);
  auto third = [](auto& request) { request.petuid = 1, request.evol = 3; };
  EXPECT_EQ((ada.Ask<CS_PacketPetChangeEvolRes, CS_PacketPetChangeEvolReq>(third)->res),
            ERROR_PET_EVOL_NOLEVEL);
}

}  // namespace
