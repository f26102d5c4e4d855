/*
 * Runs a game server with guests as its clients and checks what players on the town square see of
 * each other, what a restart on the same database restores, and which game server a login
 * suggests. The clock moves only when a test turns it, and news that waits for the clock is read
 * afterwards. Reading news also removes it, so some tests read once just to discard what came
 * before the action they check. Server state is reached through `server.Do`, which finishes before
 * the test goes on.
 */
#include <gtest/gtest.h>
#include <sqlite3.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "engine/device/device.hpp"
#include "server/core/names.hpp"
#include "server/couples/couples_kept.hpp"
#include "server/karaoke/anchors_kept.hpp"
#include "server/media/opinions_kept.hpp"
#include "server/player/relations.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/raw_connection.hpp"

namespace {

using namespace Qm;
using namespace Server;

struct ServerTown : testing::Test {
  ServerTown() {
    Time::Turn(0);
    // Asking for the user list puts a guest on the square. The second on the clock then lets the
    // news of both arrivals go out.
    for (Guest* each : {&ada, &ben}) each->Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
    Time::Turn(1);
  }
  template <class Push>
  auto HeardOf(Guest& listener, int usersn) {
    // This takes all waiting news of the type, so what concerns other players is dropped here and
    // cannot be read by a later call.
    auto all = listener.Heard<Push>();
    std::erase_if(all, [&](auto& push) { return push->usersn != usersn; });
    return all;
  }
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};
};

TEST_F(ServerTown, NewcomersStandApartAndAreSeenWhereTheyStand) {
  auto hers = HeardOf<CS_PacketRoomWalkRes>(ada, ada.usersn).at(0);
  auto his = HeardOf<CS_PacketRoomWalkRes>(ben, ben.usersn).at(0);
  EXPECT_GT(std::hypot(hers->posx - his->posx, hers->posz - his->posz), 0.5f);
  // The answer itself is not used. Pending news is sent before an answer, so once it is here Ada
  // has heard where Ben stands.
  ada.Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
      [&](auto& request) { request.targetsn = ben.usersn; });
  EXPECT_EQ(HeardOf<CS_PacketRoomWalkRes>(ada, ben.usersn).at(0)->posx, his->posx);
}

TEST_F(ServerTown, NewcomersSpreadOutWithoutHidingEachOther) {
  constexpr float kMenusBegin = -10, kBroad = 0.7f, kDeep = 1.5f;  // `kBroad`, `kDeep`: size of an avatar
  constexpr std::size_t kOnDots = 12;
  std::vector<std::unique_ptr<Guest>> crowd;
  std::vector<std::shared_ptr<CS_PacketRoomWalkRes>> places;
  // The first numbers are totals, not additions: the crowd grows to 4, 40, 100 and then 200
  // people, and the distance required between any two shrinks as it fills.
  for (auto [people, apart] : {std::pair(4u, 1.5f), {40u, 0.8f}, {100u, 0.45f}, {200u, 0.3f}})
    while (places.size() < people) {
      // The guests are kept in `crowd` so that they stay on the square; one who left would free a
      // place.
      auto& guest = *crowd.emplace_back(std::make_unique<Guest>(server, Format("Guest {0}", places.size())));
      guest.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
      Time::Turn(4);
      const auto place = HeardOf<CS_PacketRoomWalkRes>(guest, guest.usersn).at(0);
      EXPECT_GE(place->posz, kMenusBegin);
      for (auto& other : places) {
        const float across = std::abs(place->posx - other->posx), along = std::abs(place->posz - other->posz);
        EXPECT_GT(std::hypot(across, along), apart) << places.size();
        // Among the first 12, being apart is not enough: two avatars must differ by more than a
        // body's width across or its depth along. A pair 0.5 across and 1.2 along is 1.3 apart,
        // yet one hides the other.
        EXPECT_TRUE(places.size() >= kOnDots || across > kBroad || along > kDeep)
            << "one of two hides the other, " << places.size();
      }
      places.push_back(place);
    }
}

TEST_F(ServerTown, OthersAreNotifiedOfEquippedItems) {
  ben.Heard<CS_PacketEnterUserRes>();
  ada.Ask<CS_PacketItemEquipRes, CS_PacketItemEquipReq>([](auto& request) {
    request.itemcode = 23001;
    request.inuse = true;
  });
  EXPECT_EQ(ben.Heard<CS_PacketEnterUserRes>().at(0)->baseinfo->nick, "Ada");
}

TEST_F(ServerTown, OfManyWalksOnlyTheFirstAndTheLastAreSent) {
  // All 500 steps are made in one call, with the clock standing still. The first goes out at once,
  // and the rest wait and replace each other until the clock turns, leaving the last at 500 / 100
  // = 5.
  server.Do([&] {
    for (int step = 1; step <= 500; ++step)
      server.FindPlayer(ada.usersn)->Ask<CS_PacketRoomWalkReq>(0, [&](auto& request) {
        request.posx = static_cast<float>(step) / 100;
      });
  });
  Time::Turn(1);
  auto walks = HeardOf<CS_PacketRoomWalkRes>(ben, ada.usersn);
  ASSERT_EQ(walks.size(), 2u);
  EXPECT_EQ(walks.back()->posx, 5);
}

TEST_F(ServerTown, PendingNewsIsSentBeforeAnswersAndDisconnects) {
  Guest cleo(server, "Cleo"), dora(server, "Dora");
  server.Do([&] { Inhabitants::Reserve(server, 1000); });  // clears the square of inhabitants
  for (Guest* each : {&cleo, &dora}) each->Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  // A raw connection reads packets one by one in the order they came, which is what this test is
  // about.
  RawConnection line(server.Port());
  line.EnterAsGuest();
  line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([](auto& request) {
    request.nick = "Milo";
    request.gender = GENDER::GENDER_MALE;
    request.defaultavatar = {20403, 20762};
  });
  line.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  line.Hear<CS_PacketRoomWalkRes>();  // the server tells the client its place
  Time::Turn(1);                      // after this, the test clock stands still
  auto walks = [&](Guest& guest) {
    guest.Send<CS_PacketRoomWalkReq>([](auto& request) { request.posx = 9; });
  };
  auto isSeen = [&](Guest& guest) { return line.Hear<CS_PacketRoomWalkRes>()->usersn == guest.usersn; };
  walks(ada);
  EXPECT_TRUE(isSeen(ada)) << "at once, since she is alone";
  // The clock stands still, so these two walks have to wait. Only the ping makes the server send
  // them, and they must arrive ahead of its answer.
  walks(ben), walks(cleo);
  line.SendRequest<CS_PacketLoginPingReq>();
  EXPECT_TRUE(isSeen(ben) && isSeen(cleo)) << "with the answer, and before it";
  EXPECT_TRUE(line.Hear<CS_PacketLoginPingRes>());
  walks(dora);
  // Milo came last and so has the highest login number, by which he is found here. Dora's walk is
  // still pending and has to reach him before the kick does.
  server.Do([&] { server.Kick(*server.FindPlayer(server.store.Highest<Kept::Login>())); });
  EXPECT_TRUE(isSeen(dora) && line.Hear<CS_PacketKickRes>()) << "the last words";
  EXPECT_FALSE(line.Hear<CS_PacketKickRes>());
}

TEST_F(ServerTown, ChangingTheChannelMovesAPlayerToItsSquare) {
  auto changes = [&](Guest& guest) {
    guest.Ask<CS_PacketChannelenterRes, CS_PacketChannelenterReq>(
        [](auto& request) { request.channelno = 2; });
    guest.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
    Time::Turn(1);
    server.Do([] {});
  };
  auto isSeen = [&] {
    ada.Send<CS_PacketRoomWalkReq>([](auto& request) { request.posx = 9; });
    Time::Turn(1);
    return !HeardOf<CS_PacketRoomWalkRes>(ben, ada.usersn).empty();
  };
  changes(ada);
  EXPECT_EQ(HeardOf<CS_PacketLeaveUserRes>(ben, ada.usersn).size(), 1u);
  // Discards Ada's walks from before the change, or `isSeen` would take an old one for the new.
  HeardOf<CS_PacketRoomWalkRes>(ben, ada.usersn);
  EXPECT_FALSE(isSeen());
  changes(ben);
  EXPECT_TRUE(isSeen());
}

TEST_F(ServerTown, AReservedInhabitantLeavesTheSquareAndReturns) {
  Session* mika = nullptr;
  auto live = [&] {
    // Time passes second by second with a server turn after each, so that inhabitants can act in
    // between. `mika` must be set before the first call.
    for (int second = 0; second < 40; ++second) Time::Turn(1), server.Do([] {});
    return HeardOf<CS_PacketRoomWalkRes>(ada, mika->usersn).size();
  };
  server.Do([&] { mika = &Inhabitants::Named(server, "Mikuli"); });
  EXPECT_GT(live(), 0u);
  server.Do([&] {
    EXPECT_TRUE(Inhabitants::Reserve(*mika));
    // The second call asks for more inhabitants than there are and takes all that are free,
    // without Mikuli, who is reserved already. That is why the third finds nobody.
    EXPECT_FALSE(std::ranges::count(Inhabitants::Reserve(server, 1000), mika));
    EXPECT_TRUE(Inhabitants::Reserve(server, 1).empty());
  });
  EXPECT_EQ(HeardOf<CS_PacketLeaveUserRes>(ada, mika->usersn).size(), 1u);
  EXPECT_EQ(live(), 0u);
  server.Do([&] { Inhabitants::Release(*mika); });
  // Two spans of 40 seconds, as she may need longer than one to come back and walk.
  EXPECT_GT(live() + live(), 0u);
}

TEST_F(ServerTown, SeatedPlayersMakeNoGesturesAndStandUpInFreePlaces) {
  constexpr float kHisX = -0.6f, kHisZ = -7.4f;
  const int theo = [&] {
    int id = 0;
    server.Do([&] { id = Inhabitants::Named(server, "Theolo").usersn; });
    return id;
  }();
  // Ben stands still at this spot for the whole watch, so whoever gets up must choose a place more
  // than 0.6 away from him.
  ben.Send<CS_PacketRoomWalkReq>([](auto& request) { request.posx = kHisX, request.posz = kHisZ; });
  bool sits = false;
  int stands = 0;
  for (int second = 0; second < 300; ++second) {
    Time::Turn(1), server.Do([] {});
    // Read before the walks but applied after them: if Theolo stands up and sits down again within
    // one second, he counts as seated when his gestures are checked.
    const bool hasSatDown = !HeardOf<CS_PacketRoomEnterPosRes>(ada, theo).empty();
    for (auto& walk : HeardOf<CS_PacketRoomWalkRes>(ada, theo)) {
      sits = false, ++stands;
      EXPECT_GT(std::hypot(walk->posx - kHisX, walk->posz - kHisZ), 0.6f) << "where somebody stands";
    }
    sits |= hasSatDown;
    if (!HeardOf<CS_PacketRoomSnsActionRes>(ada, theo).empty()) EXPECT_FALSE(sits);
  }
  // Without enough walks, the distance check above would have had next to nothing to examine.
  EXPECT_GT(stands, 4);
  ben.Send<CS_PacketRoomEnterPosReq>(
      [](auto& request) { request.pos = SOCIAL_ROOM_POS::POS_CHAIR, request.point = 3; });
  ben.Send<CS_PacketRoomSnsActionReq>([](auto& request) { request.action = 1; });
  Time::Turn(1), server.Do([] {});
  EXPECT_TRUE(HeardOf<CS_PacketRoomSnsActionRes>(ada, ben.usersn).empty());
}

TEST(ServerStart, SucceedsDespiteDamagedRecords) {
  ExpectErrors("damaged");
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/town.db";
  int ben = 0;
  std::size_t sums = 0;
  {
    // The inner scope closes the first server before the file is opened directly and then by the
    // second server.
    GameServer server({.database = file});
    Guest payers[] = {{server, "Ada"}, {server, "Ben"}};
    ben = payers[1].usersn;
    server.Do([&] {
      for (auto& payer : payers) server.store.Get<Kept::PaidRequests>(payer.usersn).diamonds = 7;
      const auto summed = server.store.Numbers<Kept::Reception>();
      for (int id : summed) server.store.Get<Kept::Reception>(id) = {};  // older databases lack these sums
      sums = summed.size();
    });
  }
  sqlite3* store = nullptr;  // opened to damage a record of each kind read at start
  sqlite3_open(file.c_str(), &store);
  // A single byte 0xff replaces the record with the lowest number of each kind. The three changes
  // counted below prove that every kind had a record to damage.
  for (auto* kind :
       {Kept::PaidRequests::Table().name, Kept::Couple::Table().name, Kept::Opinions::Table().name})
    EXPECT_EQ(sqlite3_exec(store,
                           Format("UPDATE records SET bytes = x'ff' WHERE kind = '{0}' AND number = (SELECT "
                                  "min(number) FROM records WHERE kind = '{0}')",
                                  kind)
                               .c_str(),
                           nullptr, nullptr, nullptr),
              SQLITE_OK);
  EXPECT_EQ(sqlite3_total_changes(store), 3);
  sqlite3_close(store);
  GameServer server({.database = file});
  Guest reader(server, "Cleo");
  constexpr int kAllCouples = 1;
  const auto board = reader.Ask<CS_PacketBlessListRes, CS_PacketBlessListReq>(
      [](auto& request) { request.type = kAllCouples; });
  EXPECT_FALSE(board->couplebless.empty()) << "the others are there";
  server.Do([&] {
    EXPECT_GT(Inhabitants::All(server).size(), 20u);
    // Ben's payment record is not the damaged one, so his balance of 107 includes the 7 diamonds
    // paid before the restart.
    EXPECT_EQ(Players::Base(server, ben).mcash, 107);
    // The emptied sums are made anew from the stored opinions; the one damaged record of those
    // costs exactly one sum.
    EXPECT_EQ(server.store.Numbers<Kept::Reception>().size(), sums - 1);
  });
}

TEST(ServerStart, PutsInhabitantsWithManyItemsOnTheSquare) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/town.db";
  auto people = [](GameServer& server) {
    std::ptrdiff_t count = 0;
    server.Do([&] {
      count = std::ranges::count_if(Inhabitants::All(server), [](auto* one) { return Square::Has(*one); });
    });
    return count;
  };
  std::ptrdiff_t before = 0;
  {
    GameServer server({.database = file});
    before = people(server);
    server.Do([&] {
      const int first = Inhabitants::All(server)[0]->usersn;
      // The first inhabitant gets a hungry pet and one of each avatar item. After the restart she
      // must still be on the square, with her pet fed.
      Players::Base(server, first).petinfo->feed = 0;
      auto& items = Bag::Items(server, first);
      for (auto* thing : server.catalogue.Items(static_cast<int>(BIGTYPE::BIGTYPE_AVATAR)))
        items.emplace_back(std::make_shared<PacketItemInfo>())->itemcode = thing->id;
    });
  }
  GameServer server({.database = file});
  EXPECT_GT(before, 10);
  EXPECT_EQ(people(server), before);
  server.Do([&] { EXPECT_GT(Players::Base(server, Inhabitants::All(server)[0]->usersn).petinfo->feed, 0); });
}

TEST(ServerStart, RestoresInhabitantsNamesUnlessAPlayerHasThem) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/town.db";
  int wife = 0, husband = 0, other = 0;
  std::string hers;
  {
    GameServer server({.database = file});
    Guest ada(server, "Ada");
    server.Do([&] {
      // Changes the name directly in the store, then raises the event so that copies of it, such
      // as the one in the husband's couple data, can follow.
      auto rename = [&](int usersn, const char* nick) {
        Names::Change<Kept::Character>(server.store, Players::Base(server, usersn).nick, nick, usersn);
        Raise(*server.FindPlayer(usersn), LooksChanged{});
      };
      auto& people = Inhabitants::All(server);
      wife = people[0]->usersn, husband = people[1]->usersn, other = people[2]->usersn;
      hers = Players::Base(server, wife).nick;
      // A copy is needed, since the next renaming of `other` changes the nick it is read from.
      // That renaming must also come before Ada's, because it sets the name free.
      const std::string taken = Players::Base(server, other).nick;
      rename(wife, "Mika");
      rename(other, "Sol");
      rename(ada.usersn, taken.c_str());
    });
  }
  GameServer server({.database = file});
  server.Do([] {});
  server.Do([&] {
    EXPECT_EQ(Players::Base(server, wife).nick, hers);
    // Zero means that nobody has the name: Mika was given up when the wife got her own back. Sol
    // stays, because Ada now holds the name it replaced.
    EXPECT_EQ(Players::Find(server, "Mika"), 0);
    EXPECT_EQ(Players::Base(server, husband).coupleinfo->femalenick, hers);
    EXPECT_EQ(Players::Find(server, "Sol"), other) << "a player has the new one";
  });
}

TEST_F(ServerTown, InhabitantsWearOnlyItemsOfTheCatalogue) {
  server.Do([&] {
    for (Session* one : Inhabitants::All(server))
      for (int code : Players::Base(server, one->usersn).defaultavatar)
        EXPECT_TRUE(server.catalogue.Item(code)) << code;
  });
}

TEST(SuggestedServer, IsThatOfFriendsThenTheLastThenTheFullest) {
  constexpr int kOthers = 3, kHers = 4;
  GameServer server;
  RawConnection first(server.Port()), second(server.Port()), third(server.Port());
  int newcomer = 0;
  // Registers with the same device each time, so that every connection logs in to the same
  // account, and returns the server suggested at login. It also sets `newcomer`, which the later
  // steps need.
  const auto suggested = [&](RawConnection& line) {
    const auto guest = line.Ask<CS_PacketLoginRegisterRes, CS_PacketLoginAutoRegisterReq>(
        [](auto& request) { request.mac = "the newcomer's device"; });
    server.Do([&] { newcomer = server.accounts.Find(guest->username); });
    return line
        .Ask<CS_PacketLoginLoginRes, CS_PacketLoginLoginReq>(
            [&](auto& request) { request.username = guest->username, request.passwd = guest->passwd; })
        ->lastgsid;
  };
  EXPECT_EQ(suggested(first), 1);
  Guest ada(server, "Ada");
  // With Ada there, server 3 is the fullest, which decides for an account that has neither friends
  // nor a last server.
  server.Do([&] { server.FindPlayer(ada.usersn)->gameServer = kOthers; });
  EXPECT_EQ(suggested(first), kOthers);

  // She enters 1 and then 4, so 4 is the last and must win over the fuller 3.
  for (int each : {1, kHers})
    first.Ask<CS_PacketEnterGameRes, CS_PacketEnterGameReq>([&](auto& request) { request.gsid = each; });
  server.Do([&] { Players::Make(*server.FindPlayer(newcomer), "Ben"); });
  EXPECT_EQ(suggested(second), kHers) << "where she was last";
  // Following Ada makes 3 win again, although the newcomer was last on 4.
  server.Do([&] { Relations::AddFollower(server, newcomer, ada.usersn); });
  EXPECT_EQ(suggested(third), kOthers) << "whom she follows";
}

}  // namespace
