// Tests that pending rewards and events come exactly once, even if nobody is online or the server stops.
#include <gtest/gtest.h>

#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/media/opinions_kept.hpp"
#include "server/player/relations.hpp"
#include "server/tasks/tasks_kept.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/uploading.hpp"
#include "tests/start_date.hpp"

namespace {

using namespace Qm;
using namespace Server;

// Starts things that the server owes a player later, such as a parcel, a guild place or a returned
// sum, and checks that each comes exactly once. Tables pair a function that sets a promise off
// with one that measures what has come and the total expected. One test stops the server in
// several ways and starts it twice on the same file; the other sets the promises off under a clock
// that runs far ahead and then sets it back. Functions that read the server's store must run
// inside `server.Do`.
int FindInhabitant(GameServer& server, const char* nick) {
  int usersn = 0;
  server.Do([&] { usersn = Inhabitants::Named(server, nick).usersn; });
  return usersn;
}

// Counts only letters that carry something, so plain messages that arrive as well don't disturb
// the total. Must be called within a job of the server.
std::ptrdiff_t CountParcels(GameServer& server, int usersn) {
  return std::ranges::count_if(server.store.Get<Kept::Mailbox>(usersn).letters,
                               [](auto& letter) { return !letter->head->pid.empty(); });
}

// Buys every group offer of the day's sale without waiting for an answer. The table expects one
// parcel, whether the group fills up or the money comes back.
void JoinGroupPurchase(GameServer&, Guest& guest) {
  const auto sale = guest.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>();
  for (auto& offer : sale->shopinfo)
    if (offer->type == ZHEKOU_SHOPTYPE::ZHEKOU_TUANGOU)
      guest.Send<CS_PacketShopZhekouBuyReq>([&](auto& request) { request.id = offer->id; });
}

// The two lists belong together by position: one piece of the item at index 0. An inhabitant is
// asked, so no other player has to act.
void AskForAHoodie(GameServer& server, Guest& guest) {
  constexpr int kHoodieForAWeek = 204001;
  const int neighbour = FindInhabitant(server, "Solmi");
  guest.Send<CS_PacketItemShopTakeReq>([&](auto& request) {
    request.targetsn = neighbour;
    request.shopbatch = std::make_shared<ShopBatch>();
    request.shopbatch->shopid = {kHoodieForAWeek};
    request.shopbatch->buycnt = {1};
  });
}

void ApplyToInhabitantsGuild(GameServer& server, Guest& guest) {
  int bells = 0;
  server.Do([&] { bells = Guilds::Of(server, Inhabitants::Named(server, "Kofimbo").usersn); });
  guest.Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = bells; });
}

void CreateGuild(GameServer&, Guest& guest) {
  guest.Send<CS_PacketGuildCreateReq>([](auto& request) { request.name = "Roof Cats"; });
}

// The player must have a guild before the invitation. As its founder, the player is the one member
// that the table subtracts again.
void InviteIntoAGuild(GameServer& server, Guest& guest) {
  server.Do([&] { Guilds::Found(server, guest.usersn, "Moon Cats", ""); });
  const int neighbour = FindInhabitant(server, "Pazzu");
  guest.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = neighbour; });
}

// The couple is made directly on the server, which skips the proposal, so that only the parting
// itself remains pending.
void AskInhabitantToSeparate(GameServer& server, Guest& guest) {
  const int partner = FindInhabitant(server, "Theolo");
  server.Do([&] { Couples::Join(server, guest.usersn, partner, "Ours"); });
  guest.Send<CS_PacketCoupleSeprateReq>();
}

void Follow(GameServer& server, Guest& guest) {
  const int neighbour = FindInhabitant(server, "Solmi");
  guest.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = neighbour; });
}

// The dance is entered directly as an upload. The folder must be set before that, as this server
// has no folder for uploads from its options.
void ShareADance(GameServer& server, Guest& guest) {
  server.Do([&] {
    server.notes.Of<UploadSettings>().folder = testing::TempDir();
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_DANCE);
    upload.name = "Song";
    AddUpload(*server.FindPlayer(guest.usersn), upload, "dance");
  });
}

void StayForSixMinutes(GameServer& server, Guest& guest) {
  guest.Send<CS_PacketUserlistReq>();
  // The empty job after each minute lets the server notice the time that has passed. This is the
  // first entry of its table, so the six minutes go by before the other promises begin.
  for (int i = 0; i < 6; ++i) Time::Turn(kMinute), server.Do([] {});
}

struct PendingEvent {
  const char* what;
  void (*ask)(GameServer&, Guest&);
  std::ptrdiff_t (*come)(GameServer&, int usersn);  // returns the amount received so far
  // Compared for equality, so a reward that comes twice fails just like one that never comes.
  std::ptrdiff_t all;
};
const PendingEvent kPromises[] = {
    {"a gift for five minutes in the game", StayForSixMinutes,
     [](GameServer& server, int usersn) {
       // Gives 1 once five minutes of presence are stored and 0 before, which shows that the time
       // counted survives the stop.
       return std::ptrdiff_t{server.store.Get<Kept::TasksOfDay>(usersn).secondsOnline >= 5 * kMinute};
     },
     1},
    {"a group's goods, or its money", JoinGroupPurchase, CountParcels, 1},
    {"a gift that was asked for", AskForAHoodie, CountParcels, 1},
    {"a place in a guild of the town", ApplyToInhabitantsGuild,
     [](GameServer& server, int usersn) { return std::ptrdiff_t{Guilds::Of(server, usersn) != 0}; }, 1},
    {"neighbours for a new guild", CreateGuild,
     [](GameServer& server, int usersn) {
       return std::ssize(Guilds::Find(server, Guilds::Of(server, usersn))->applicants);
     },
     3},
    {"an invited neighbour", InviteIntoAGuild,
     [](GameServer& server, int usersn) {
       // The founder is a member too, so one guest in the guild makes two members and a result of
       // 1.
       return std::ssize(Guilds::Find(server, Guilds::Of(server, usersn))->members) - 1;
     },
     1},
    {"a parting", AskInhabitantToSeparate,
     [](GameServer& server, int usersn) { return std::ptrdiff_t{!Couples::Of(server, usersn)}; }, 1},
    {"a friend who follows back", Follow,
     [](GameServer& server, int usersn) {
       return std::ptrdiff_t{Relations::Follows(server, Inhabitants::Named(server, "Solmi").usersn, usersn)};
     },
     1},
    {"visitors of a shared dance", ShareADance,
     [](GameServer& server, int) {
       // The shared dance is the only upload of the test, so the last upload number is its own.
       // Visits are the records without text; written opinions are not counted.
       auto& all = server.store.Get<Kept::Opinions>(server.store.Get<Kept::UploadCount>().last).records;
       return std::ranges::count_if(all, [](auto& one) { return one->content.empty(); });
     },
     3},
};

void HandOutARedPacket(GameServer& server, Guest& guest) {
  const int neighbour = FindInhabitant(server, "Theolo");
  server.Do([&] {
    // The sum is set and not added, so the numbers are exact: 1000 less 50 is 950 while the packet
    // is open, and back to 1000 once nobody has caught anything.
    Players::Base(server, guest.usersn).mcash = 1000;
    const int couple = Couples::Join(server, guest.usersn, neighbour, "Ours");
    // The wedding status is set directly, and the wedding room must be created before the packet
    // is sent.
    Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
  });
  guest.Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomkind = ROOMKIND::ROOMKIND_WEDDING;
    request.passwd = "ours";  // keeps inhabitants out of the room
  });
  guest.Send<CS_PacketHongbaoSendReq>([](auto& request) { request.mcash = 50, request.cnt = 3; });
  server.Do([&] { EXPECT_EQ(Players::Base(server, guest.usersn).mcash, 950); });
}

void WishForRoses(GameServer&, Guest& guest) {
  constexpr int kRoses = 250011;
  guest.Send<CS_PacketItemWishReq>([](auto& request) {
    request.shopbatch = std::make_shared<ShopBatch>();
    request.shopbatch->shopid = {kRoses};
    request.shopbatch->buycnt = {3};
  });
}

void AskPlayerToSeparate(GameServer& server, Guest& guest) {
  // Ben never answers, so the wish to part must lapse by itself. The couple remains, and only its
  // open parting goes away, unlike the parting from an inhabitant above.
  const Guest partner(server, "Ben");
  server.Do([&] { Couples::Join(server, guest.usersn, partner.usersn, "Yours"); });
  guest.Send<CS_PacketCoupleSeprateReq>();
}

// Rewards and events that are due at a stored time.
const PendingEvent kInTime[] = {
    {"diamonds that nobody has caught", HandOutARedPacket,
     [](GameServer& server, int usersn) { return std::ptrdiff_t{Players::Base(server, usersn).mcash}; },
     1000},
    {"a wish that is granted", WishForRoses, CountParcels, 1},
    {"the end of a wish to part", AskPlayerToSeparate,
     [](GameServer& server, int usersn) {
       return std::ptrdiff_t{Couples::Get(server, Couples::Of(server, usersn)).partings.empty()};
     },
     1},
};

struct ServerStop {
  const char* how;
  int after, off;  // seconds before the stop; seconds until the restart
  bool isKill;
};

// Runs the same promises once for each way of stopping. The fixed date, noon on a June day, keeps
// the result independent of when the tests run, and the destructor gives later tests the real
// clock back.
struct PendingEvents : StartDate, testing::TestWithParam<ServerStop> {
  PendingEvents() : StartDate({.year = 2026, .month = 6, .day = 2, .hour = 12}) { Time::Turn(0); }
  ~PendingEvents() override { Time::UseSystemClock(); }

  // Small steps with a job after each let the server handle whatever has fallen due, in order, as
  // in a running game. An odd number is rounded up: 5 seconds become 6.
  static void PassTime(GameServer& server, int seconds) {
    for (int i = 0; i < seconds; i += 2) {
      Time::Turn(2);
      server.Do([] {});
    }
  }
  // Copies the database as a killed server would leave it.
  std::string CopyDatabase() {
    const std::string copy = file + ".killed";
    // SQLite may keep the latest commits only in the "-wal" file, so both parts must be copied
    // together. An old copy is removed first, so that no outdated log remains beside a new
    // database.
    for (auto* part : {"", "-wal"}) {
      std::filesystem::remove(copy + part);
      if (std::filesystem::exists(file + part)) std::filesystem::copy_file(file + part, copy + part);
    }
    return copy;
  }
  std::string file = Device::persistentPath + "/promises.db";
};

}  // namespace

TEST_P(PendingEvents, HappenOnceAcrossServerRestarts) {
  const auto stop = GetParam();
  std::vector<int> players;
  {
    GameServer server({.database = file});
    // A deque keeps its guests in place as it grows, so references to earlier ones stay valid. It
    // is declared after the server and destroyed before it.
    std::deque<Guest> guests;
    for (auto& promise : kPromises) {
      auto& guest = guests.emplace_back(server, Format("Ada{0}", guests.size()));
      server.Do([&] {
        // Money and level are given in advance, so that no promise is refused because a new player
        // is too poor or too low.
        for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
          Wallet::Give(server, guest.usersn, money, 10'000);
        Players::Base(server, guest.usersn).level = 20;
      });
      promise.ask(server, guest);
      players.push_back(guest.usersn);
    }
    PassTime(server, stop.after);
    // From here on `file` names the copy, taken before the orderly goodbye below. Whatever the
    // server still saves on its way out reaches only the original, and the restart doesn't see it.
    if (stop.isKill) file = CopyDatabase();
    server.Do([&] {
      for (int usersn : players) server.Leave(*server.FindPlayer(usersn));
    });
  }
  Time::Turn(stop.off);
  // The first start must deliver what is still owed, and the second must not deliver it again.
  // Both compare with the same total.
  for (int start = 0; start < 2; ++start) {
    GameServer server({.database = file});
    PassTime(server, 90);
    server.Do([&] {
      for (std::size_t i = 0; i < players.size(); ++i)
        EXPECT_EQ(kPromises[i].come(server, players[i]), kPromises[i].all)
            << kPromises[i].what << " at start " << start + 1;
    });
  }
}

TEST(ScheduledEvents, HappenInTimeWhenBegunUnderAFastClock) {
  // 40,000 days are 3,456,000,000 seconds, more than an int can hold, hence the LL. Due times
  // taken from such a clock lie about 109 years ahead.
  constexpr std::int64_t kAhead = 40'000LL * kDay;
  const StartDate noon({.year = 2026, .month = 6, .day = 2, .hour = 12});
  Time::Turn(0);
  GameServer server;
  std::deque<Guest> guests;
  Time::SetUtc(Time::Utc() + kAhead);
  for (auto& promise : kInTime)
    promise.ask(server, guests.emplace_back(server, Format("Ada{0}", guests.size())));
  // Once the clock is right again, the stored times are far in the future. The promises must still
  // be kept within the 65 minutes that follow, and not a century later.
  Time::SetUtc(Time::Utc() - kAhead);
  for (int minute = 0; minute < 65; ++minute) Time::Turn(kMinute), server.Do([] {});
  server.Do([&] {
    for (std::size_t i = 0; i < guests.size(); ++i)
      EXPECT_EQ(kInTime[i].come(server, guests[i].usersn), kInTime[i].all) << kInTime[i].what;
  });
  Time::UseSystemClock();
}

// The four cases stop the server right after the requests, in the same moment by a kill, ten
// seconds later by a kill, and for two days, in which things fall due while no server runs.
INSTANTIATE_TEST_SUITE_P(Stops, PendingEvents,
                         testing::Values(ServerStop{"AtOnce", 0, 0, false}, ServerStop{"ByAKill", 0, 0, true},
                                         ServerStop{"HalfwayByAKill", 10, 0, true},
                                         ServerStop{"ForTwoDays", 0, 2 * kDay, false}),
                         [](auto& stop) { return stop.param.how; });
