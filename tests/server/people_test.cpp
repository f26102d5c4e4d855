// Tests that an inhabitant's data agree everywhere: on the profile page, in rankings and lists, in badges,
// guild, couple and rounds.
#include <gtest/gtest.h>

#include <numeric>

#include "client/config/rows/events.hpp"
#include "client/config/rows/guilds.hpp"
#include "client/config/rows/outlines.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/quests.hpp"
#include "engine/device/device.hpp"
#include "server/badges/badges_kept.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/media/uploads.hpp"
#include "server/player/relations.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "server/rooms/performers.hpp"
#include "server/rooms/tally.hpp"
#include "server/social/social_kept.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/deeds_kept.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives_kept.hpp"
#include "tests/server/guest.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum RANK_TYPE;

// Resets the data to those of an older server, which gave inhabitants no past deeds.
void ResetToOldServer(GameServer& server) {
  auto& store = server.store;
  for (Session* one : Inhabitants::All(server)) {
    // Assigning empty values clears what the server remembers of the inhabitant's past, deeds and
    // caught toys.
    one->My<Kept::Inhabitant>() = {};
    one->My<Kept::Deeds>() = {};
    one->My<Kept::CaughtToys>() = {};
    // Gives everyone the same badges whatever they have done, so the badges no longer match any
    // deeds. The worn one, 46, is among those owned.
    one->My<Kept::Badges>().owned = {1, 2, 3, 44, 45, 46};
    Players::Base(server, one->usersn).badgeid = {46};
  }
  for (auto type : {RANK_TYPE_WAWA, RANK_TYPE_DANCE, RANK_TYPE_KSONG})
    store.Get<Kept::Ranking>(static_cast<int>(type)) = {};
  for (int number : store.Numbers<Kept::Guild>()) {
    auto& guild = store.Get<Kept::Guild>(number);
    // Leaves the guild without a past and in contradiction with itself: founded just now whatever
    // its level, no dances or songs, and 5000 given by each member whatever its experience. The
    // next start has to bring these values into agreement.
    guild.hasLived = false;
    guild.founded = Now();
    guild.dances = guild.songs = 0;
    for (auto& member : guild.members) member->given = 5000;
  }
  auto& ladder = store.Get<Kept::Ladder>();
  ladder.seated = 0;
  // Spreads the points from 0 to 1999 by player number alone, with no regard to skill. Number 2345
  // gives 345 * 7 = 2415, and so 415 points.
  for (auto& each : ladder.standings) each->points = each->usersn % 2000 * 7 % 2000;
}

// A server on a database file, with Ada as the reader who asks for pages and lists. The
// comparisons set what she is shown against what the server keeps. A second Town on the same file
// continues from what the first one stored.
struct Town {
  explicit Town(const std::string& file) : server({.database = file}) {
    // Gives the server one turn before the inhabitants are listed.
    server.Do([] {});
    server.Do([&] {
      for (Session* one : Inhabitants::All(server)) people.push_back(one->usersn);
    });
  }
  auto Ranking(RANK_TYPE type) {
    const auto answer =
        reader.Ask<CS_PacketRankInfoRes, CS_PacketRankInfoReq>([&](auto& request) { request.type = type; });
    std::map<int, std::shared_ptr<PacketRankInfo>> lines;
    // Keys the lines by player. Callers test contains() before they use [], which would otherwise
    // add a null line for a player who is not ranked.
    for (auto& line : answer->rankinfo) lines[line->usersn] = line;
    return lines;
  }

  // Returns all points that a player with `points` at `level` has earned.
  int TotalPoints(const char* table, int level, int points) {
    auto& sizes = server.Rows<int>(table);
    // Row i holds the points needed to get from level i + 1 to the next, so the first level - 1
    // rows are added to the points in the current level. With rows of 100 and 200, level 3 with 40
    // points makes 340. The level must be at least 1.
    return std::accumulate(sizes.begin(), sizes.begin() + level - 1, points);
  }

  // Compares each inhabitant's profile page, toys and badges with three rankings and with the
  // deeds counted on the server. Ada's requests are answered first, and their results are then
  // compared inside server.Do, where the server's own data can be read.
  void ComparePages() {
    auto levels = Ranking(RANK_TYPE_LEVEL), toys = Ranking(RANK_TYPE_WAWA),
         riches = Ranking(RANK_TYPE_CONSUME);
    for (int usersn : people) {
      const auto page = reader.Ask<CS_PacketUserinfoDetailRes, CS_PacketUserinfoDetailReq>(
          [&](auto& request) { request.targetsn = usersn; });
      const auto& base = *page->baseinfo;
      SCOPED_TRACE(base.nick);
      const auto caught = reader.Ask<CS_PacketWawaInfoRes, CS_PacketWawaInfoReq>(
          [&](auto& request) { request.usersn = usersn; });
      const auto badges = reader.Ask<CS_PacketBadgeInfoRes, CS_PacketBadgeInfoReq>(
          [&](auto& request) { request.targetsn = usersn; });
      ASSERT_TRUE(levels.contains(usersn) && riches.contains(usersn));
      EXPECT_EQ(levels[usersn]->level, base.level);
      EXPECT_EQ(riches[usersn]->consumelevel, base.consumelevel);
      server.Do([&] {
        auto done = [&](Deed deed) { return Deeds::Total(server, usersn, deed); };
        int points = 0;
        for (std::size_t i = 0; i < caught->itemcode.size(); ++i)
          points += caught->itemcnt[i] * server.catalogue.Item(caught->itemcode[i])->value;
        // Toys count by value: three toys worth 20 each make 60 points. A player who is missing
        // from the ranking must have no points at all.
        EXPECT_EQ(toys.contains(usersn) ? toys[usersn]->wawapoint : 0, points);
        EXPECT_EQ(done(Deed::WinToy), std::accumulate(caught->itemcnt.begin(), caught->itemcnt.end(), 0));
        EXPECT_EQ(done(Deed::Follow), base.ifan_cnt);
        // Spending is kept in two forms, as a total of deeds and as a level with a remainder. Both
        // must come to the same number of diamonds.
        EXPECT_EQ(done(Deed::SpendDiamond),
                  TotalPoints("consumelevellist", base.consumelevel, base.consumeexp));
        int popularity = 0;
        for (std::size_t i = 0; i < page->itemcode.size(); ++i)
          popularity += page->itemcnt[i] * server.catalogue.Item(page->itemcode[i])->value;
        // The items on the page set a lower bound: two items worth 50 each require at least 100
        // points, but a player may have more.
        EXPECT_GE(TotalPoints("popularlevellist", base.popularlevel, base.popularexp), popularity);
        EXPECT_LE(done(Deed::DanceWithoutMiss), done(Deed::Dance));
        for (auto& badge : server.Rows<BadgeInfo>("badge")) {
          auto value = [&](const char* what) {
            // Each badge's rule is in the catalogue under its number, such as BADGE_46_DEED for
            // the deed and BADGE_46_GOAL for the amount.
            return server.catalogue.Value(Format("BADGE_{0}_{1}", badge.badgeid, what));
          };
          // Compares a count with a truth value, so the badge must be listed exactly once if the
          // goal is reached and not at all otherwise. A badge listed twice fails too.
          EXPECT_EQ(std::ranges::count(badges->badgeid, badge.badgeid),
                    done(static_cast<Deed>(value("DEED"))) >= value("GOAL"))
              << badge.badgeid;
        }
        for (int worn : base.badgeid) EXPECT_TRUE(std::ranges::count(badges->badgeid, worn)) << worn;
      });
    }
  }

  // Checks the dance and song rankings in both directions: whoever has danced or sung is ranked,
  // and nobody else is.
  void CompareBestRounds() {
    auto dances = Ranking(RANK_TYPE_DANCE), songs = Ranking(RANK_TYPE_KSONG);
    server.Do([&] {
      for (int usersn : people) {
        EXPECT_EQ(dances.contains(usersn), Deeds::Total(server, usersn, Deed::Dance) > 0);
        EXPECT_EQ(songs.contains(usersn), Deeds::Total(server, usersn, Deed::Sing) > 0);
      }
      for (int id : server.store.Numbers<Kept::Upload>()) {
        const auto& upload = server.store.Get<Kept::Upload>(id);
        if (!Uploads::IsRecording(upload)) continue;
        const bool isSong = upload.type == static_cast<int>(MEDIA_TYPE::MEDIA_KTV);
        auto& lines = isSong ? songs : dances;
        ASSERT_TRUE(lines.contains(upload.owner));
        // The ranking shows a player's best result, so no recording may beat it. A recording with
        // 900 points needs a ranked score of 900 or more.
        EXPECT_GE(isSong ? lines[upload.owner]->ksong : lines[upload.owner]->classic, upload.goals);
      }
    });
  }

  void CompareGuildsAndCouples() {
    server.Do([&] {
      // Reads buildsec as the time at which a player came to town. Nothing in a guild's or
      // couple's past may be earlier for that player.
      auto came = [&](int usersn) { return static_cast<int>(Players::Base(server, usersn).buildsec); };
      for (int number : server.store.Numbers<Kept::Guild>()) {
        const auto& guild = server.store.Get<Kept::Guild>(number);
        SCOPED_TRACE(guild.name);
        int experience = guild.exp, given = 0, dances = 0, songs = 0;
        // Adds the experience of the levels already passed. With rows of 100 and 200, a guild at
        // level 3 with 50 points has 350, and its members' gifts must add up to exactly that.
        for (int level = 1; level < guild.level; ++level)
          experience +=
              server.Rows<GuildLevellist>("guildlevellist")[static_cast<std::size_t>(level - 1)].exp;
        for (auto& member : guild.members) {
          given += member->given;
          dances += Deeds::Total(server, member->usersn, Deed::Dance);
          songs += Deeds::Total(server, member->usersn, Deed::Sing);
          EXPECT_GE(member->joined, came(member->usersn));
        }
        EXPECT_EQ(given, experience);
        // A guild needs at least one day for each level, so one at level 4 must be four days old
        // or more.
        EXPECT_GE(Now() - guild.founded, guild.level * kDay);
        EXPECT_GE(guild.founded, came(guild.members[0]->usersn));
        // Not an equality, because members' own totals may include rounds that are not counted for
        // the guild.
        EXPECT_LE(guild.dances, dances);
        EXPECT_LE(guild.songs, songs);
        for (auto& badge : server.Rows<GuildBadge>("guildbadge"))
          if (std::ranges::count(guild.badges, badge.id)) {
            const int progress[] = {guild.level, guild.dances, guild.songs};
            // The thousands of a badge's id choose what it measures: 1 is the level, 2 the dances
            // and 3 the songs, so id 2003 reads progress[1]. Ids have to stay between 1000 and
            // 3999 for this index to be valid.
            EXPECT_GE(progress[badge.id / 1000 - 1], badge.condition) << badge.name;
          }
      }
      for (int number : server.store.Numbers<Kept::Couple>()) {
        const auto& couple = Couples::Get(server, number);
        for (int usersn : couple.partners) EXPECT_GE(couple.since, came(usersn)) << couple.name;
      }
    });
  }

  // Splits the inhabitants into fifths by ladder place, and compares the levels and scores of these groups.
  void CompareDancing() {
    constexpr std::size_t kParts = 5;
    // The groups are compared by sums, not averages, which is fair only while all five have the
    // same size.
    ASSERT_EQ(people.size() % kParts, 0u);
    server.Do([&] {
      auto byPlace = people;
      // Highest points first. Players with equal points keep their order from `people`, so the
      // groups are the same on each run.
      std::ranges::stable_sort(byPlace, std::greater(), [&](int one) { return Ladder::Points(server, one); });
      std::array<double, kParts> scores{}, levels{};
      for (std::size_t place = 0; place < byPlace.size(); ++place) {
        // Integer division gives the group: with 100 people, place 37 is in group 37 * 5 / 100 =
        // 1. Group 0 holds the top of the ladder.
        const std::size_t part = place * kParts / byPlace.size();
        levels[part] += Players::Base(server, byPlace[place]).level;
        for (auto& chart : server.Rows<ChartOutline>("outlines")) {
          if (chart.diff != 2) continue;
          // A new tally for each dancer and chart, so that one round's accuracy does not carry
          // over into the next.
          Tally tally(chart);
          for (auto& [time, report] : Performers::PlanReports(*server.FindPlayer(byPlace[place]), chart))
            if (auto* notes = dynamic_cast<CS_PacketGameInGameReq*>(report.get()))
              for (PANJUNG judgement : notes->echo->panding) {
                EXPECT_NE(judgement, PANJUNG::TAIKO_HIT) << "no client reports it";
                tally.Count(judgement);
              }
          scores[part] += tally.Accuracy();
        }
      }
      // Sorted here means that no group is better than the one above it. Equal neighbours pass.
      EXPECT_TRUE(std::ranges::is_sorted(scores, std::greater())) << testing::PrintToString(scores);
      EXPECT_TRUE(std::ranges::is_sorted(levels, std::greater())) << testing::PrintToString(levels);
    });
  }

  void CompareAll() {
    ComparePages();
    CompareBestRounds();
    CompareGuildsAndCouples();
    CompareDancing();
  }

  GameServer server;
  Guest reader{server, "Ada"};
  std::vector<int> people;
};

}  // namespace

TEST(InhabitantsData, AgreeInEveryListAlsoFromAnOldDatabase) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/town.db";
  {
    // The block destroys the first server before the next one opens the same file. The reset comes
    // last, so the old data are what the next start finds.
    Town town(file);
    town.CompareAll();
    town.server.Do([&] { ResetToOldServer(town.server); });
  }
  // The temporary Town is destroyed at the end of the statement, so the file is free again for the
  // restart below.
  Town(file).CompareAll();
  Town(file).CompareAll();  // a restart gives no past again
  // Returns to the real clock, as the clock is shared with the tests that run after this one.
  Time::UseSystemClock();
}
