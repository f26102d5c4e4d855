// Changes to clothes, rides, badges or guilds show at once, on the player's screen and on a friend's: each
// shown avatar must equal a new one that is built from the server's data.
#include "client/core/prefab_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/pets.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "server/guilds/guilds.hpp"
#include "server/pay/vip.hpp"
#include "server/pets/pets.hpp"
#include "server/tasks/deeds.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tests/client/signing_in.hpp"

namespace {

using namespace Qm;

// Item codes as the server gives them; the rides, the throne and the pet come back from the avatar
// under the same numbers.
constexpr int kScooter = 23001, kDrum = 23002, kThrone = 23101, kNameCard = 100030, kStarGlitter = 29001,
              kPup = 24001;

// Turns an avatar into a set of texts, one for each visible feature, so that two avatars can be
// compared and a failure names just what differs. Juno is the player on this client. Ada has her
// own connection, and her avatar is seen through Juno's client.
struct AvatarChanges : InRoom {
  using Looks = std::set<std::string>;

  // Lists the pet, ride and throne, then each active renderer with its node's name, shape and
  // vertical texture offset, then the name board. As a set, it ignores the order in which parts
  // were added to the avatar.
  static Looks LooksOf(Role& role) {
    Looks seen{Format("pet {0}", role.PetID()),
               Format("ride {0}, throne {1}", role.MountID(), role.BaozuoID())};
    for (auto* part : role.node->AllInChildren<Renderer>()) {
      // A renderer may have no shape, or one whose asset is not set; both count as an empty path.
      const auto* shape = part->Shape();
      if (part->IsActive())
        seen.insert(Format("{0} {1} {2}", part->node->name, shape && *shape ? (*shape)->path : "",
                           part->textureOffset.y));
    }
    const auto& board = *role.NameBoard();
    seen.insert("name " + board.nameLabel->Text());
    // The VIP sign, badges and guild are entered only while active, so one that is wrongly hidden
    // or left over shows up as a difference.
    if (board.m_VipSpr->IsActive()) seen.insert(board.m_VipSpr->SpriteName());
    for (auto* badge : board.badgeGrid->node->AllInChildren<Image>())
      if (badge->IsActive()) seen.insert(badge->GetTexture()->path);
    if (board.guildGO->IsActive())
      seen.insert(
          Format("guild {0} {1}", board.guildNameLab->Text(), board.guildIconTex->GetTexture()->path));
    return seen;
  }
  // Builds a second avatar from what the server knows now, as if the player had just come into
  // sight, and returns its looks. It lives only as long as this call, so it cannot get into the
  // pictures or later comparisons.
  Looks LooksOfNewAvatar(int who) {
    std::shared_ptr<PacketUserInfo> known;
    // The copy is made within the server's turn, so later changes there cannot alter it while the
    // avatar is being built.
    server.Do([&] { known = Message::Copy(*Server::Players::Info(server, who)); });
    Node* node = PrefabManager::Load("anew", "Avatar/Role", RoleManager::Instance().RoleRoot());
    auto* role = node->Add<Role>();
    role->SetData(RoleData::GetRoleData(known), false, false);
    role->ShowName(true, false);
    // Gives the parts and pictures time to load before they are listed.
    Seconds(0.3);
    const Looks looks = LooksOf(*role);
    Destroy(node);
    return looks;
  }
  // Compares both players' shown avatars with new ones. The shown avatar may lag behind, so it is
  // looked at every 0.2 seconds, up to 20 times or about 4 seconds, until nothing differs.
  void ExpectSeen(const std::string& change, const std::string& place) {
    for (int who : {usersn, ada.usersn}) {
      const Looks anew = LooksOfNewAvatar(who);
      Looks differences;
      // The set of differences starts out empty, so the test for i == 0 is needed to make the
      // first comparison happen at all.
      for (int i = 0; i == 0 || (i < 20 && !differences.empty()); ++i) {
        Seconds(0.2);
        differences.clear();
        // Holds what is missing from the shown avatar as well as what it has too much of. Both
        // inputs have to be sorted, which sets are.
        std::ranges::set_symmetric_difference(LooksOf(*RoleManager::Instance().GetRole(who)), anew,
                                              std::inserter(differences, differences.end()));
      }
      EXPECT_EQ(differences, Looks()) << change << (who == usersn ? " on Juno, " : " on Ada, ") << place;
    }
  }

  // Sends a request by Juno or her friend, over that player's connection.
  template <class Request>
  void Ask(int who, std::function<void(Request&)> fill) {
    if (who == usersn)
      Client::Send<Request>(fill);
    else
      ada.Send<Request>(fill);
  }
  // Puts an item on, or takes it off, by the request a player would send. An item to put on is
  // first added to the bag, so that the server finds it there when the request comes.
  void PutOn(int who, int code, bool on = true) {
    if (on) server.Do([&] { Server::Bag::Give(server, who, code, 1); });
    Ask<CS_PacketItemEquipReq>(who, [&](auto& request) { request.itemcode = code, request.inuse = on; });
  }
  void PutOn(int who, const std::string& thing, bool on = true) { PutOn(who, CodeOf(thing), on); }
  static int CodeOf(const std::string& thing) {
    return Lua("return Wardrobe.CodeOf '" + thing + "'").To<int>();
  }

  // Signs in through the server, which belongs to a base class and therefore exists before this
  // member.
  Guest ada{server, "Ada"};
};

TEST_F(AvatarChanges, ChangesToEitherAvatarShowOnTheSquareAndInRooms) {
  // `what` names the change in a failure message, and `make` applies it to one player.
  struct Change {
    std::string what;
    std::function<void(int who)> make;
  };
  // Is 0 on the square and 1 in the room. The choice between two things below takes the second one
  // in round 0 and the first in round 1, so hair goes from "puffs" to "quiff". Without this the
  // second round would put on what is already worn and change nothing.
  int round = 0;
  auto again = [&](const char* one, const char* other) { return round % 2 ? one : other; };
  const Change changes[] = {
      {"glitter on what lies in the bag",
       [&](int who) {
         constexpr int kStripes = 20446, kSneakers = 20846;  // items that every player starts with
         server.Do([&] { Server::Bag::Give(server, who, kStarGlitter, 1); });
         Ask<CS_PacketEffectFumoReq>(who, [&](auto& request) {
           request.avatarid = who == usersn ? kStripes : kSneakers, request.effectid = kStarGlitter;
         });
         if (who == usersn) GameNetHandler::Instance().GetSelfUserInfoReq();  // updates Juno, as the bag does
       }},
      {"other hair below a cap",
       [&](int who) {
         // The cap has to be on first, so that the hair changes while it is partly covered.
         PutOn(who, "cap");
         PutOn(who, again("quiff", "puffs"));
       }},
      {"boots below trousers",
       [&](int who) {
         // The same for the feet: the trousers are worn before the boots are put on.
         PutOn(who, "jeans");
         PutOn(who, again("boots", "rain_boots"));
       }},
      {"an outfit", [&](int who) { PutOn(who, again("bear_suit", "parade")); }},
      {"a coat instead", [&](int who) { PutOn(who, again("hoodie", "knit")); }},
      {"wings", [&](int who) { PutOn(who, again("feather_wings", "backpack")); }},
      {"nothing on the back", [&](int who) { PutOn(who, again("feather_wings", "backpack"), false); }},
      {"a ride", [&](int who) { PutOn(who, kScooter); }},
      {"no ride", [&](int who) { PutOn(who, kScooter, false); }},
      {"a VIP level",
       [&](int who) {
         // Round 0 pays 1000 and round 1 pays 5000, so the rounds do not repeat the same payment.
         server.Do(
             [&] { Server::Vip::CountPayment(*server.FindPlayer(who), "diamonds", round ? 5000 : 1000); });
       }},
      {"glitter on the coat",
       [&](int who) {
         // Picks the same coat as the change to a coat above, "knit" in round 0 and "hoodie" in
         // round 1, so the glitter goes on what is being worn. The two choices have to stay alike.
         const int coat = CodeOf(again("hoodie", "knit"));
         server.Do([&] { Server::Bag::Give(server, who, kStarGlitter, 1); });
         Ask<CS_PacketEffectFumoReq>(
             who, [&](auto& request) { request.avatarid = coat, request.effectid = kStarGlitter; });
         if (who == usersn) GameNetHandler::Instance().GetSelfUserInfoReq();  // updates Juno, as the bag does
       }},
      {"a badge",
       [&](int who) {
         // Badge 1 in the first round and 2 in the second. The order matters: the deeds are
         // counted first, then the badge is claimed, and only then can it be worn.
         const int badge = 1 + round;
         server.Do([&] { Server::Deeds::Count(server, who, Server::Deed::Dance, 1000); });
         Ask<CS_PacketAchGetReq>(who, [&](auto& request) { request.achid = badge; });
         Ask<CS_PacketBadgeEquipReq>(who,
                                     [&](auto& request) { request.badgeid = badge, request.inuse = true; });
       }},
      {"a guild",
       [&](int who) {
         server.Do([&] {
           // The name changes with the player and the round: a number ending in 07 gives "Drummers
           // 7" and then "Drummers 8".
           Server::Guilds::Found(server, who, Format("Drummers {0}", who % 100 + round), "");
           Server::Guilds::Tell(server, who, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
         });
       }},
      {"the guild's new name",
       [&](int who) {
         server.Do([&] {
           // Edits the server's record directly, so the players learn of it only through the
           // notice sent next. This needs the guild founded by the change before.
           Server::Guilds::Find(server, Server::Guilds::Of(server, who))->name += "!";
           Server::Guilds::Tell(server, who, GUILD_UPDATE_TYPE::GUILD_UPDATE_RENAME);
         });
       }},
      {"no guild",
       [&](int who) {
         server.Do([&] {
           // Leaves the player without a guild, so that the next round can found another.
           Server::Guilds::Remove(server, who);
           Server::Guilds::Tell(server, who, GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK);
         });
       }},
      {"a new name",
       [&](int who) {
         server.Do([&] { Server::Bag::Give(server, who, kNameCard, 1); });
         Ask<CS_PacketChangeNickReq>(who, [&](auto& request) {
           // Adds one letter in round 1, so "Runa" becomes "Runaa" and the name really changes
           // again.
           request.newnick = (who == usersn ? "Runa" : "Marlo") + std::string(round, 'a');
         });
       }},
      {"a pet",
       [&](int who) {
         server.Do([&] { Server::Bag::Give(server, who, kPup, 1); });
         // Round 0 takes the pet along and round 1 sends it away, which covers both directions.
         Ask<CS_PacketPetEquipReq>(who, [&](auto& request) { request.petuid = 1, request.equip = !round; });
       }},
  };
  ada.Send<CS_PacketUserlistReq>();
  // The comparison looks Ada's avatar up by her number and uses it unchecked, so it has to exist
  // before the first change.
  Until("Ada", [&] { return RoleManager::Instance().GetRole(ada.usersn) != nullptr; });
  // Makes each change for both players before comparing either. The changes build on one another,
  // as in getting off a ride that was mounted one step earlier, so their order in the list
  // matters.
  auto go = [&](const std::string& place) {
    for (auto& change : changes) {
      for (int who : {usersn, ada.usersn}) change.make(who);
      Seconds(0.3);
      ExpectSeen(change.what, place);
      Shot(place);
    }
    ++round;
  };
  go("on the square");
  // The second round runs in a locked room, where the avatars stand in another place but have to
  // follow the same changes.
  Create({.password = "sesame"});
  Join(ada, "sesame");
  go("in a room");
}

TEST_F(AvatarChanges, ClothesChangedWhileSwingingOrSwimmingShow) {
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  // Each part's text starts with its node's name and a space. With the space, "cap" matches "cap
  // ..." but not a longer name such as "cape ...".
  auto wears = [&](const std::string& thing) {
    return std::ranges::any_of(LooksOf(*her()), [&](auto& part) { return part.starts_with(thing + " "); });
  };
  // The seat is a field of the role on the script side, so it is asked for there.
  auto isSeated = [&] {
    return Lua(Format("return RoleManager.Instance:GetRole({0}).seat ~= nil", ada.usersn)).To<bool>();
  };
  for (const char* thing : {"tank", "bermudas"}) PutOn(ada.usersn, thing);
  ada.Send<CS_PacketUserlistReq>();
  Until("Ada", her);
  for (bool isInRoom : {false, true}) {
    if (isInRoom) {
      Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
      Join(ada, "sesame");
    }
    // Makes four stays in all: on a swing and in the water, first on the square and then in a
    // room.
    for (auto [spot, point] : {std::pair(SOCIAL_ROOM_POS::POS_SWING, 1), {SOCIAL_ROOM_POS::POS_SWIM, 0}}) {
      const bool swims = spot == SOCIAL_ROOM_POS::POS_SWIM;
      ada.Send<CS_PacketRoomEnterPosReq>([&](auto& request) { request.pos = spot, request.point = point; });
      // The cap may go on only once she is seated, or the change would reach an avatar that still
      // stands.
      Until("her there", isSeated);
      PutOn(ada.usersn, "cap");
      Until("the cap", [&] { return wears("cap"); });
      Shot("seated");
      // Shoes are shown on the swing and hidden in the water, so exactly one of the two values has
      // to be true.
      EXPECT_NE(wears("sneakers"), swims);
      PutOn(ada.usersn, "cap", false);
      // She gets up in a room by a position request that names no spot, and on the square by
      // walking away.
      if (isInRoom)
        ada.Send<CS_PacketRoomEnterPosReq>();
      else
        ada.Send<CS_PacketRoomWalkReq>([](auto& walk) { walk.posz = -8; });
      // Waits for both, as the shoes hidden in the water have to come back once she has left it.
      Until("her shoes", [&] { return !isSeated() && wears("sneakers"); });
    }
  }
}

TEST_F(AvatarChanges, TheProfileShowsTheThroneWithoutTheRide) {
  // Ride and throne can be worn at the same time, and the avatar data has to hold both before the
  // profile is opened.
  for (int seat : {kScooter, kThrone}) PutOn(usersn, seat);
  Until("both", [] {
    const auto me = RoleManager::Instance().SelfData();
    return me->MountID() == kScooter && me->BaozuoID() == kThrone;
  });
  Open("PersonalWindow");
  const Role* figure = RoleManager::Instance().Extra();
  // The figure in the profile drops the ride, shown by the number 0, but keeps the throne.
  EXPECT_EQ(std::pair(figure->MountID(), figure->BaozuoID()), std::pair(0, kThrone));
  Seconds(1);
  Shot("throne");
}

// The ride is refused even if the list still shows it.
TEST_F(AvatarChanges, AnExpiredRideDismountsThePlayerAndLeavesTheList) {
  const std::string rides = "MountWindow/Board/Rides/View/Grid/";
  server.Do([&] {
    for (int ride : {kScooter, kDrum}) Server::Bag::Give(server, usersn, ride, 1);
  });
  Until("both", [] { return BagDataManager::Instance().GetMountItems().size() == 2; });
  const Role* me = RoleManager::Instance().Self();
  Open("MountWindow");
  Tap(rides + "Item1");
  // Which ride comes first in the list is not assumed: its code is read from the avatar after the
  // tap.
  const int first = me->MountID();
  EXPECT_NE(first, 0);
  server.Do([&] {
    // Lets the ride run out two seconds from now, by the server's clock. This edits the server's
    // record only, so the request below fetches the new date for the client.
    Server::Bag::Find(server, usersn, first)->expireddate = static_cast<std::uint32_t>(Server::Now() + 2);
  });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  // She has to get off without any tap, and of two entries only one may remain.
  Until("her on foot", [&] { return me->MountID() == 0 && !Sees(rides + "Item2"); });
  Shot("ran_out");

  // Empties the bag without telling the client, whose list still shows the other ride. The tap on
  // it has to end with her on foot and an empty list.
  server.Do([&] { Server::Bag::Items(server, usersn).clear(); });
  Tap(rides + "Item1");
  Until("her on foot again", [&] { return me->MountID() == 0 && Sees("MountWindow/Board/Empty"); });
}

TEST_F(AvatarChanges, MountingIsUndoneAfterAServerError) {
  // Announces the text that the handler below throws, so that the logged error does not fail the
  // test.
  ExpectErrors("on purpose");
  server.Do([&] { Server::Bag::Give(server, usersn, kScooter, 1); });
  Until("the ride", [] { return BagDataManager::Instance().GetMountItems().size() == 1; });
  server.Replace<Qm::CS_PacketItemEquipReq>(
      [](auto&, const auto&) { throw std::runtime_error("on purpose"); });
  Open("MountWindow");
  Tap("MountWindow/Board/Rides/View/Grid/Item1");
  Until("her on foot", [] { return RoleManager::Instance().Self()->MountID() == 0; });
}

TEST_F(AvatarChanges, OverASlowConnectionTheLastChosenRideCounts) {
  const std::string rides = "MountWindow/Board/Rides/View/Grid/";
  server.Do([&] {
    for (int ride : {kScooter, kDrum}) Server::Bag::Give(server, usersn, ride, 1);
    // Holds back each message to a player for half a second. The body is copied into the callback,
    // because the reference passed in may be gone by the time it runs.
    server.between = [](Server::Session& player, const std::string& body) {
      player.After(0.5, [body](Server::Session& player) { player.SendBody(body); });
    };
  });
  Until("both", [] { return BagDataManager::Instance().GetMountItems().size() == 2; });
  Open("MountWindow");
  Tap(rides + "Item1");
  Seconds(0.7);  // until the server has confirmed the first ride
  Tap(rides + "Item2");
  const Role* me = RoleManager::Instance().Self();
  // Read right after the second tap, before a delayed answer can arrive, so this is the ride the
  // player has just chosen.
  const int ride = me->MountID();
  // Watches for 2 seconds, four times the delay, so that a late answer about the first ride would
  // be noticed if it changed the avatar or the list.
  for (int i = 0; i < 20; ++i) {
    Seconds(0.1);
    EXPECT_EQ(me->MountID(), ride);
    EXPECT_TRUE(World::Find(rides + "Item2")->Need<Toggle>()->Value());
  }
}

TEST_F(AvatarChanges, ARideChoiceLostWithTheConnectionEndsAtTheNextSignIn) {
  server.Do([&] { Server::Bag::Give(server, usersn, kScooter, 1); });
  Until("the ride", [] { return BagDataManager::Instance().GetMountItems().size() == 1; });
  Open("MountWindow");
  server.Replace<Qm::CS_PacketItemEquipReq>([](auto&, auto&) {});  // loses the choice
  Tap("MountWindow/Board/Rides/View/Grid/Item1");
  // The client already shows the ride, although the server has dropped the request.
  EXPECT_EQ(RoleManager::Instance().SelfData()->MountID(), kScooter);
  SignInAs(*this, usersn);
  Until("the square", [this] { return Sees("CommunityWindow") && !Sees("/TopUI/Loading/Picture"); });
  Seconds(1);
  // The new sign-in takes the server's word: the scooter is in the bag, but nobody is riding it.
  EXPECT_EQ(RoleManager::Instance().Self()->MountID(), 0);
}

}  // namespace
