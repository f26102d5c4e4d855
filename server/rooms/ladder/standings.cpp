/*
 * Keeps the ladder's points and ranking, turns the seasons and hands out rewards. Requests, fights
 * and a timer pass through CurrentSeason, which ends an expired season and ranks the inhabitants
 * before points are read or changed. CountFight then converts an outcome into a change, moves the
 * player within the standings, pays rung rewards and stores the fight in the history that
 * HaveMetLately and TellStandings read. Points live twice, in the standings and in the player's
 * base record, so both must change together.
 */
#include "server/rooms/ladder/standings.hpp"

#include <ranges>

#include "client/protocol/messages/matches.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/player/mail.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/rooms/skill.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr std::size_t kListed = 50, kFightsKept = 20;

template <class Entry>
std::shared_ptr<Entry> EntryOf(GameServer& server, int usersn, int points) {
  auto entry = std::make_shared<Entry>();
  FillPlayerFields(*entry, Players::Base(server, usersn));
  entry->point = points;
  return entry;
}

std::vector<std::shared_ptr<LadderInfo>> TopPlayers(GameServer& server, const Kept::Ladder& ladder) {
  std::vector<std::shared_ptr<LadderInfo>> best;
  // Counts entries made, not standings visited, so the next player takes the place of one with a
  // damaged record.
  for (auto& each : ladder.standings)
    if (best.size() < kListed)
      SkipIfDamaged(server, [&] { best.push_back(EntryOf<LadderInfo>(server, each->usersn, each->points)); });
  return best;
}

// Ranks the player below older entries with equal points.
void SetPoints(GameServer& server, Kept::Ladder& ladder, int usersn, int points) {
  Players::Base(server, usersn).ladderpoint = points;
  auto& all = ladder.standings;
  // Removing the old entry first keeps one entry per player. The new one goes before the first
  // with fewer points, which keeps the list in descending order: 70 added to 90, 70, 40 lands
  // before 40.
  std::erase_if(all, [&](auto& each) { return each->usersn == usersn; });
  auto place = std::ranges::find_if(all, [&](auto& each) { return each->points < points; });
  auto& standing = **all.insert(place, std::make_shared<Kept::Standing>());
  standing.usersn = usersn;
  standing.points = points;
}

// Returns the item for the player's gender, or 0 if the table names an unknown one.
int RewardFor(GameServer& server, int usersn, const LadderRewardlist& reward) {
  const bool isMale = Players::Base(server, usersn).gender == GENDER::GENDER_MALE;
  const int code = isMale ? reward.malerewardid : reward.femalerewardid;
  if (server.catalogue.Item(code)) return code;
  LogError(Format("The ladder's reward {0} is no known thing", reward.id));
  return 0;
}

// Places inhabitants by skill, most on low rungs, so that everybody finds a rival. Rooms take inhabitants in
// list order, in which skills are mixed, so rooms never empty a whole rung.
void RankInhabitants(GameServer& server, Kept::Ladder& ladder) {
  if (std::exchange(ladder.seated, ladder.season) == ladder.season) return;
  double top = 0;
  for (auto& rung : server.Rows<LadderLevellist>("ladderlevellist"))
    top = std::max<double>(top, rung.needpoint2);
  constexpr int kRoundTo = 5;
  auto pointsOf = [&](Session& one) {
    // Cubing crowds middling skills towards the bottom, and integer division rounds down to a
    // multiple of 5: with a top of 1000, a skill of 0.6 gives about 216, stored as 215.
    return static_cast<int>(top * std::pow(Skill(one), 3)) / kRoundTo * kRoundTo;
  };
  for (Session* one : Inhabitants::All(server))
    SkipIfDamaged(server, [&] { SetPoints(server, ladder, one->usersn, pointsOf(*one)); });
}

void SendSeasonPrize(GameServer& server, int season, int usersn, const LadderRewardlist& reward) {
  const int code = RewardFor(server, usersn, reward);
  if (!code) return;
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text("server_season_prize_title", season);
  Mail::Attach(head, code, Bag::kForEver);
  Mail::Send(server, usersn, head, server.catalogue.Text("server_season_prize", reward.rank));
}

// Half of the points carry over to the next season, but a prize needs a win in the season that ends.
void EndSeason(GameServer& server, Kept::Ladder& ladder) {
  // Taken before the halving below, so that the list shows final points.
  ladder.lastSeason = TopPlayers(server, ladder);
  for (auto& reward : server.Rows<LadderRewardlist>("ladderreward")) {
    // Rows without a rank belong to RewardRungs. The upper bound keeps the index below within the
    // standings.
    if (reward.rank <= 0 || reward.rank > std::ssize(ladder.standings)) continue;
    const int usersn = ladder.standings[reward.rank - 1]->usersn;
    SkipIfDamaged(server, [&] {
      // RewardRungs writes this season number, and it runs only after a gain of points; points
      // carried over or given to inhabitants do not set it.
      if (server.store.Get<Kept::Fighter>(usersn).season == ladder.season)
        SendSeasonPrize(server, ladder.season, usersn, reward);
    });
  }
  for (auto& each : ladder.standings) {
    // Halving rounds down, as 45 becomes 22, but never swaps two entries, so the list needs no
    // sorting.
    each->points /= 2;
    SkipIfDamaged(server, [&] { Players::Base(server, each->usersn).ladderpoint = each->points; });
  }
}

Kept::Ladder& CurrentSeason(GameServer& server) {
  auto& ladder = server.store.Get<Kept::Ladder>();
  const int days = server.catalogue.Value("LADDER_SEASON_DAYS");
  LimitDeadline(ladder.ends, (days + 1) * kDay);
  if (ladder.ends <= Now()) {
    // Season 0 means that none has begun, so there is nothing to close. Prizes must go out before
    // the number rises, because EndSeason compares it with each fighter's.
    if (ladder.season) EndSeason(server, ladder);
    ++ladder.season;
    ladder.ends = Midnight(days);
  }
  RankInhabitants(server, ladder);
  return ladder;
}

void RewardRungs(GameServer& server, int usersn, int season, int points) {
  auto& fighter = server.store.Get<Kept::Fighter>(usersn);
  // The first gain of a season forgets the rewards of an earlier one, so each can be earned again.
  if (std::exchange(fighter.season, season) != season) fighter.rewards.clear();
  for (auto& reward : server.Rows<LadderRewardlist>("ladderreward")) {
    // One gain can pay several rewards: reaching 210 points pays unpaid ones at 100 and 200. Rows
    // with a rank are season prizes.
    if (reward.rank || points < reward.needpoint || std::ranges::count(fighter.rewards, reward.id)) continue;
    fighter.rewards.push_back(reward.id);
    if (const int code = RewardFor(server, usersn, reward)) Bag::Reward(server, usersn, code, Bag::kForEver);
  }
}

// Stores a fight. The list cannot show long streaks, nor tell defeats without lost points from draws.
void StoreFight(Kept::Fighter& fighter, std::shared_ptr<LadderRes> fight, Outcome outcome) {
  auto& fights = fighter.fights;
  fights.insert(fights.begin(), fight);
  if (fights.size() > kFightsKept) fights.pop_back();
  // Counts the gains at the front of the list, 20 at most; at the 25th win in a row, `wins` + 1
  // supplies the larger number.
  const auto listed =
      std::ranges::find_if(fights, [](auto& each) { return each->point <= 0; }) - fights.begin();
  fighter.wins = outcome == Outcome::Won ? std::max(fighter.wins + 1, static_cast<int>(listed)) : 0;
  if (outcome == Outcome::Lost && !fight->point) fighter.lostNothing.push_back(fight->sec);
  std::erase_if(fighter.lostNothing, [&](int sec) { return sec < fights.back()->sec; });
}

void TellStandings(Session& player, const CS_PacketLadderInfoReq&, CS_PacketLadderInfoRes& answer) {
  auto& ladder = CurrentSeason(player.server);
  answer.curladderinfo = TopPlayers(player.server, ladder);
  answer.lastladderinfo = Renewed(player.server, ladder.lastSeason);
  const auto& fighter = player.My<Kept::Fighter>();
  for (auto& fight : fighter.fights)
    answer.ladderes.push_back(Renewed(player.server, fight->othersn, *fight));
  answer.wins = fighter.wins;
  answer.lostnothing = fighter.lostNothing;
  // The rank is counted in the whole standings, so it can exceed the 50 listed; a player without
  // an entry leaves both fields as they were.
  if (auto own = std::ranges::find(ladder.standings, player.usersn, &Kept::Standing::usersn);
      own != ladder.standings.end()) {
    answer.mypoint = (*own)->points;
    answer.myrank = static_cast<int>(own - ladder.standings.begin()) + 1;
  }
  answer.isopen = true;
  answer.sec = ladder.ends - Now();
  answer.title = player.server.catalogue.Text("server_season", ladder.season);
}

// The season is checked every minute, so that prizes go out when it ends.
const Handlers kStandings{Answer(TellStandings), OnServerStart([](GameServer& server) {
                            Every(server, kMinute, [](GameServer& server) { CurrentSeason(server); });
                          })};

}  // namespace

int Ladder::Points(GameServer& server, int usersn) {
  CurrentSeason(server);
  return Players::Base(server, usersn).ladderpoint;
}

bool Ladder::HaveMetLately(GameServer& server, int usersn, int rival) {
  constexpr int kLately = 3;  // fights
  auto& fights = server.store.Get<Kept::Fighter>(usersn).fights;
  return std::ranges::count(fights | std::views::take(kLately), rival,
                            [](auto& fight) { return fight->othersn; });
}

// Takes the highest level whose needpoint1 is reached, whatever the order of the rows; if none is
// reached, the result is a default row.
LadderLevellist Ladder::Rung(GameServer& server, int points) {
  LadderLevellist reached;
  for (auto& rung : server.Rows<LadderLevellist>("ladderlevellist"))
    if (rung.needpoint1 <= points && rung.level > reached.level) reached = rung;
  return reached;
}

int Ladder::CountFight(GameServer& server, int usersn, int rival, Outcome outcome) {
  const int before = Points(server, usersn);
  const auto rung = Rung(server, before);
  // A loss takes no more than the player has, so points stop at 0. There the change is 0 as well,
  // which is why StoreFight notes such losses separately.
  const int change = outcome == Outcome::Won    ? rung.pointincrease
                     : outcome == Outcome::Lost ? -std::min(rung.pointreduce, before)
                                                : 0;
  auto& ladder = CurrentSeason(server);
  SetPoints(server, ladder, usersn, before + change);
  if (change > 0) RewardRungs(server, usersn, ladder.season, before + change);

  auto fight = EntryOf<LadderRes>(server, rival, change);
  fight->othersn = rival;
  fight->sec = Now();
  StoreFight(server.store.Get<Kept::Fighter>(usersn), fight, outcome);
  return change;
}

}  // namespace Server
