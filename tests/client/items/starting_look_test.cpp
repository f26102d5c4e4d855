// A starting look may show clothes that are also in the first bag. They are worn only if the bag says so.
#include "client/world/avatar/fitting_room.hpp"
#include "client/world/avatar/role.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

// Both the starting looks and the bag draw on these codes, so a code in the look does not by
// itself mean that the bag item is worn.
constexpr int kSundress = 20003, kTee = 20420, kStripes = 20446, kJoggers = 20700, kSkirt = 20764,
              kSneakers = 20846;
// The order is that of the cells in the bag: entry i is expected in cell i + 1, so kStripes at
// index 2 is cell 3 and kSneakers at index 5 is cell 6.
constexpr int kFirstClothes[] = {kSundress, kTee, kStripes, kJoggers, kSkirt, kSneakers, 20880};

struct StartingLook : Playing {
  using Codes = std::vector<int>;
  struct Case {
    GENDER gender;
    Codes look;
    // The expected answer of CheckCanSwim while nothing from the bag is worn.
    bool isSwimwear;
  };
  // The looks share different amounts with kFirstClothes: the second has kTee, kJoggers and
  // kSneakers in common with it, the first just kSneakers, the last nothing.
  inline static const Case kCases[] = {
      {GENDER::GENDER_MALE, {20244, 20400, 20648, kSneakers, 1000}, false},
      {GENDER::GENDER_MALE, {20244, kTee, kJoggers, kSneakers, 1000}, false},
      {GENDER::GENDER_FEMALE, {20120, kStripes, kSkirt, kSneakers, 1500}, false},
      {GENDER::GENDER_FEMALE, {20120, 20461, 20688, 20862, 1500}, true},
  };
  inline static const std::string kAct = "BagWindow/Right/Act", kUndress = "BagWindow/Right/Undress",
                                  kCell = "BagWindow/Right/Page/Things/View/Grid/Choice";

  static RoleData& Me() { return *RoleManager::Instance().SelfData(); }
  // Writes the look straight into the server's record, then has the client ask for it, since the
  // change itself sends nothing. It can be called again for the next case with the same player.
  void StartWithLook(const Case& one) {
    server.Do([&] {
      auto& base = Server::Players::Base(server, usersn);
      base.gender = one.gender, base.defaultavatar = one.look;
      // Without this, clothes put on in an earlier case would still cover the new look.
      for (auto& item : Server::Bag::Items(server, usersn)) item->inuse = false;
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("her look", [&] { return Shows(one.look); });
  }
  // Ignores order and further parts: it is true for {kTee, kSkirt} even if hair and shoes are in
  // the avatar as well.
  static bool Shows(const Codes& codes) {
    return std::ranges::all_of(codes, [](int code) { return std::ranges::count(Me().Avatar, code); });
  }
  Codes Worn() {  // codes of the clothes worn in the server's record
    Codes worn;
    server.Do([&] {
      for (auto& item : Server::Bag::Worn(server, usersn)) worn.push_back(item->itemcode);
    });
    return worn;
  }
  // Builds the parts from a copy of the server's info instead of from the client's own RoleData,
  // so a comparison with Me().Avatar shows whether both sides arrive at the same look.
  RoleData::Parts LookSeenByFriends() {
    std::shared_ptr<PacketUserInfo> known;
    server.Do([&] { known = Message::Copy(*Server::Players::Info(server, usersn)); });
    return RoleData::GetRoleData(known)->Avatar;
  }
};

TEST_F(StartingLook, EveryStarterGarmentCanBePutOnAndTakenOff) {
  Tap("CommunityWindow/BottomRight/BagWindow");
  for (auto& one : kCases) {
    SCOPED_TRACE(Format("{0} {1}", one.look[1], one.look[2]));
    StartWithLook(one);
    const auto start = Me().Avatar;
    EXPECT_EQ(RoleManager::Instance().Self()->CheckCanSwim(), one.isSwimwear);
    for (std::size_t i = 0; i < std::size(kFirstClothes); ++i) {
      const int code = kFirstClothes[i];
      const std::string cell = kCell + std::to_string(i + 1);
      // In the second case she already appears in kTee, yet its cell must not be marked, because
      // the bag item is not in use.
      EXPECT_FALSE(Sees(cell + "/Worn")) << code;
      Tap(cell);
      Until("it on her", [&] { return Sees(cell + "/Worn"); });
      // Exactly one code, as each garment is taken off before the next is tapped.
      EXPECT_EQ(Worn(), Codes{code});
      EXPECT_EQ(Me().Avatar, LookSeenByFriends()) << code;
      EXPECT_EQ(Text(kAct), "Take off") << code;
      // This matters for the last case, where the answer has to change from true to false once the
      // dress covers the swimwear.
      if (code == kSundress) EXPECT_FALSE(RoleManager::Instance().Self()->CheckCanSwim());
      Tap(kAct);
      Until("it off", [&] { return !Sees(cell + "/Worn"); });
      EXPECT_EQ(Worn(), Codes{});
      // Taking the garment off must bring back the starting look, including a part with the same
      // code.
      EXPECT_EQ(Me().Avatar, start) << code;
    }
  }
}

TEST_F(StartingLook, TheUndressButtonAlsoPutsTheClothesBackOn) {
  Tap("CommunityWindow/BottomRight/BagWindow");
  for (auto& one : kCases) {
    SCOPED_TRACE(Format("{0} {1}", one.look[1], one.look[2]));
    StartWithLook(one);
    const auto start = Me().Avatar;
    for (int place : {1, 3, 6}) {  // the striped top replaces the sundress
      Tap(kCell + std::to_string(place));
      Until("it on her", [&] { return Sees(kCell + std::to_string(place) + "/Worn"); });
    }
    // Three cells were tapped but two garments remain, since kStripes pushed out kSundress.
    EXPECT_EQ(Worn(), (Codes{kStripes, kSneakers}));
    Tap(kUndress);
    // Waits for the mark in the bag and for the look, so that the second tap does not come while
    // the first is still taking effect.
    Until("her as she began", [&] { return !Sees(kCell + "3/Worn") && Me().Avatar == start; });
    Seconds(1);
    Tap(kUndress);
    // Worn() reads the server's record and Shows() the client's look; both must have the clothes
    // back.
    Until("both again", [&] { return Worn().size() == 2 && Shows({kStripes, kSneakers}); });
    Shot("dressed_again");
  }
}

TEST_F(StartingLook, StartingClothesReplaceADressWhenTriedOn) {
  for (auto& one : kCases) {
    SCOPED_TRACE(one.look[1]);
    StartWithLook(one);
    // Puts the dress on in the record alone, so the client has to ask for its info again before it
    // shows.
    server.Do([&] { Server::Bag::Find(server, usersn, kSundress)->inuse = true; });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the sundress", [] { return Shows({kSundress}); });
    Open("ShopWindow");
    const auto figure = RoleManager::Instance().Extra();
    // Tries on the second and third codes of the look, 20400 and 20648 in the first case, although
    // the bag's dress hides them at this moment.
    for (int code : {one.look[1], one.look[2]}) {
      const auto thing = ItemDataManager::Instance().GetItem(code);
      FittingRoom::PutOn(thing, false);
      EXPECT_TRUE(FittingRoom::IsTriedOn(thing).value_or(false)) << code;
      // Slot 0 must be empty while the garment is tried on. After TakeOff the figure has to equal
      // the worn look again, sundress included.
      EXPECT_EQ(figure->Data()->Avatar[0], 0) << code;
      FittingRoom::TakeOff(thing);
      EXPECT_EQ(figure->Data()->Avatar, Me().Avatar) << code;
    }
    UIManager::CloseAllWindow();
    Open("CommunityWindow");
  }
}

TEST_F(StartingLook, TryingOnATopAfterADressRestoresTheWornSkirt) {
  // This look comes with kJoggers; the skirt from the bag then takes their place, which gives the
  // test a bottom part that differs from the starting one.
  StartWithLook(kCases[1]);
  server.Do([&] { Server::Bag::Find(server, usersn, kSkirt)->inuse = true; });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Until("the skirt", [] { return Shows({kTee, kSkirt}); });
  Open("ShopWindow");
  const auto figure = RoleManager::Instance().Extra();
  const auto stripes = ItemDataManager::Instance().GetItem(kStripes);
  FittingRoom::PutOn(ItemDataManager::Instance().GetItem(kSundress), false);
  FittingRoom::PutOn(stripes, false);
  // The dress had displaced the skirt on the figure. Once the top displaces the dress, the worn
  // kSkirt must return, not kJoggers from the starting look and not an empty slot.
  EXPECT_EQ(figure->Data()->GetAvatar(RolePart::Pant), kSkirt);
  FittingRoom::TakeOff(stripes);
  EXPECT_EQ(figure->Data()->Avatar, Me().Avatar);
}

}  // namespace
