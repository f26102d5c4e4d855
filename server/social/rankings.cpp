/*
 * Keeps a list of players and values for each ranking, best first, and answers list requests from
 * it. New values arrive through Report, which moves a player up only for a better value. An hourly
 * check notices when a new week has begun; it then ranks competitors by their gains since the
 * saved week start, mails prizes to those who were online, and saves a new week start. The players
 * and values of a ranking are parallel, so a change to one must be made to the other.
 */
#include "server/social/rankings.hpp"

#include "client/config/rows/rankings.hpp"
#include "client/protocol/messages/quests.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/couples/couples.hpp"
#include "server/player/levels.hpp"
#include "server/player/listener.hpp"
#include "server/player/mail.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/rooms.hpp"
#include "server/social/social_kept.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum RANK_TYPE;

namespace {

constexpr std::size_t kMostKept = 1000, kMostShown = 50;
constexpr int kWeek = 7, kFirstMonday = 4;  // days; the first Monday of 1970 was the 5th

// The columns of "rankreward" that belong to a ranking.
struct Prize {
  RANK_TYPE type;
  const char* name;
  // Pointers to members let SendPrize read the right columns of a row without a branch for each
  // ranking.
  int RankInfo::*maleItem, RankInfo::*maleCount, RankInfo::*femaleItem, RankInfo::*femaleCount;
};
using R = RankInfo;
// Only the rankings in this table get weekly prizes and a saved week start; the dance and karaoke
// lists, for example, do not.
const Prize kPrizes[] = {
    {RANK_TYPE_CHARM, "server_rank_charm", &R::charm_maleid, &R::charm_malecnt, &R::charm_femaleid,
     &R::charm_femalecnt},
    {RANK_TYPE_POPULAR, "server_rank_pop", &R::pop_maleid, &R::pop_malecnt, &R::pop_femaleid,
     &R::pop_femalecnt},
    {RANK_TYPE_CONSUME, "server_rank_consume", &R::consume_maleid, &R::consume_malecnt, &R::consume_femaleid,
     &R::consume_femalecnt},
    {RANK_TYPE_LEVEL, "server_rank_level", &R::level_maleid, &R::level_malecnt, &R::level_femaleid,
     &R::level_femalecnt},
    {RANK_TYPE_FRIEND, "server_rank_friend", &R::friend_maleid, &R::friend_malecnt, &R::friend_femaleid,
     &R::friend_femalecnt},
    {RANK_TYPE_COUPLE, "server_rank_couple", &R::couple_maleid, &R::couple_malecnt, &R::couple_femaleid,
     &R::couple_femalecnt},
};

// The number of the type is the key of the stored list, so renumbering RANK_TYPE would hand lists
// to other rankings.
Kept::Ranking& Of(GameServer& server, RANK_TYPE type) {
  return server.store.Get<Kept::Ranking>(static_cast<int>(type));
}

// A player who is not listed is found at the end, where no value exists, and so counts as 0.
int ValueOf(GameServer& server, RANK_TYPE type, int usersn) {
  auto& ranking = Of(server, type);
  const auto place = std::ranges::find(ranking.players, usersn) - ranking.players.begin();
  return place < std::ssize(ranking.values) ? ranking.values[static_cast<std::size_t>(place)] : 0;
}

std::shared_ptr<PacketRankInfo> MakeEntry(GameServer& server, RANK_TYPE type, std::size_t place) {
  auto& ranking = Of(server, type);
  auto& base = Players::Base(server, ranking.players[place]);
  auto line = std::make_shared<PacketRankInfo>();
  line->rank = static_cast<int>(place) + 1;
  FillPlayerFields(*line, base);
  line->charmlevel = base.charmlevel;
  line->charmexp = base.charmexp;
  line->popularlevel = base.popularlevel;
  line->popularexp = base.popularexp;
  line->consumelevel = base.consumelevel;
  line->consumeexp = base.consumeexp;
  if (type == RANK_TYPE_DANCE) line->classic = ranking.values[place];
  if (type == RANK_TYPE_KSONG) line->ksong = ranking.values[place];
  if (type == RANK_TYPE_FRIEND) line->friendpoint = ranking.values[place];
  if (type == RANK_TYPE_WAWA || type == RANK_TYPE_WAWA_WEEK) line->wawapoint = ranking.values[place];
  return line;
}

// Lists the best players, then the asker's own entry if it is not among them.
void List(Session& player, const CS_PacketRankInfoReq& request, CS_PacketRankInfoRes& answer) {
  answer.type = request.type;
  auto& players = Of(player.server, request.type).players;
  // Runs through the whole list, not just the part shown, to find the asker. An asker at index 70
  // gets the first fifty entries and then their own, with rank 71.
  for (std::size_t place = 0; place < players.size(); ++place) {
    const bool isOwn = players[place] == player.usersn;
    if (isOwn) answer.myrank = static_cast<int>(place) + 1;
    if (isOwn || place < kMostShown)
      SkipIfDamaged(player.server,
                    [&] { answer.rankinfo.push_back(MakeEntry(player.server, request.type, place)); });
  }
  answer.myfriendpoint = player.My<Kept::Friendship>().points;
  SkipIfDamaged(player.server, [&] {
    answer.mywawapoint = ValueOf(player.server, RANK_TYPE_WAWA, player.usersn);
    answer.my_week_wawapoint = ValueOf(player.server, RANK_TYPE_WAWA_WEEK, player.usersn);
  });
  // Comes last, because listeners receive a reference to the answer and can still change what was
  // filled in above.
  Raise(player, Rankings::ListRequested{request.type, answer});
}

void SendPrize(GameServer& server, const Prize& prize, const RankInfo& band, int usersn, int place) {
  const bool isMale = Players::Base(server, usersn).gender == GENDER::GENDER_MALE;
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text(prize.name);
  Mail::Attach(head, band.*(isMale ? prize.maleItem : prize.femaleItem),
               band.*(isMale ? prize.maleCount : prize.femaleCount));
  // Without a first attachment there is nothing to win, so no letter goes out.
  if (head.pid[0])
    Mail::Send(server, usersn, head, server.catalogue.Text("server_rank_prize", place, head.titile));
}

// A couple competes as one but lists its partners, so that each of them can get the prize for its
// place.
struct Competitor {
  int number = 0;  // player or couple number
  int points = 0;
  std::vector<int> players;
};

std::vector<Competitor> Competitors(GameServer& server, RANK_TYPE type) {
  std::vector<Competitor> all;
  if (type == RANK_TYPE_COUPLE) {
    for (int number : Couples::CouplesByCloseness(server)) {
      auto& couple = Couples::Get(server, number);
      // Turns level and closeness into one total, so that couples of different levels can be
      // compared and a rise in level does not look like a loss.
      all.push_back({number, TotalPoints(server.Rows<int>("couplelevellist"), couple.level, couple.closeness),
                     couple.partners});
    }
    return all;
  }
  const auto& ranking = Of(server, type);
  for (std::size_t i = 0; i < ranking.players.size(); ++i)
    all.push_back({ranking.players[i], ranking.values[i], {ranking.players[i]}});
  return all;
}

void NoteWeekStart(GameServer& server) {
  for (auto& prize : kPrizes) {
    auto& start = server.store.Get<Kept::WeekStart>(static_cast<int>(prize.type));
    // Empties last week's snapshot first, so that competitors who are no longer listed do not
    // linger in it.
    start = {};
    for (auto& one : Competitors(server, prize.type)) {
      start.competitors.push_back(one.number);
      start.points.push_back(one.points);
    }
  }
  // Set only after the loop, when all the prize rankings have a start to compare with.
  server.store.Get<Kept::RankingWeek>().hasStart = true;
}

// Inhabitants gain hardly any points now, so an average week of their simulated past counts.
int AverageWeek(GameServer& server, RANK_TYPE type, const Competitor& inhabitants) {
  const int days = type == RANK_TYPE_COUPLE ? (Now() - Couples::Get(server, inhabitants.number).since) / kDay
                                            : Life::Of(*server.FindPlayer(inhabitants.number)).days;
  // For example, 3000 points in 60 days make 3000 * 7 / 60 = 350. A past shorter than a week
  // counts as a full week, which also rules out a division by zero. The product is 64 bits wide,
  // as seven times the points may not fit an int.
  return static_cast<int>(std::int64_t{inhabitants.points} * kWeek / std::max(days, kWeek));
}

// Returns the competitors that have gained points this week, with these points, the best first.
std::vector<Competitor> BestOfWeek(GameServer& server, RANK_TYPE type) {
  const bool isKnown = server.store.Get<Kept::RankingWeek>().hasStart;  // if not, totals compete
  const auto& start = server.store.Get<Kept::WeekStart>(static_cast<int>(type));
  std::map<int, int> before;
  for (std::size_t i = 0; i < start.competitors.size(); ++i)
    before[start.competitors[i]] = start.points.at(i);
  auto all = Competitors(server, type);
  for (auto& one : all) {
    // Stays 0 if a record is damaged, which removes the competitor below.
    int gained = 0;
    SkipIfDamaged(server, [&] {
      // A couple counts as simulated only if both partners are inhabitants; with a player in it,
      // its real gain counts. Whoever is missing from the snapshot starts from 0, so their whole
      // total is a gain.
      gained =
          isKnown && std::ranges::all_of(one.players, [&](int who) { return Inhabitants::Has(server, who); })
              ? AverageWeek(server, type, one)
              : one.points - before[one.number];
    });
    one.points = gained;
  }
  std::erase_if(all, [](auto& one) { return one.points <= 0; });
  // Stable, so equal gains keep the order of the full list. A rise from 300 to 400 beats one from
  // 850 to 900.
  std::ranges::stable_sort(all, std::greater(), &Competitor::points);
  return all;
}

// Inhabitants are never noted, so they can hold a place in the week's ranking but get no prize.
// Noting a player twice has no effect.
void NoteVisitor(Session& player) {
  auto& visitors = player.server.store.Get<Kept::RankingWeek>().visitors;
  if (!player.isInhabitant && !std::ranges::count(visitors, player.usersn)) visitors.push_back(player.usersn);
}

void NoteArrival(Session& player, const Square::Arrived&) { NoteVisitor(player); }

// Rewards players who were online this week for their gains in it, though the lists are of all time. A
// damaged record does not stop other prizes.
void EndTheWeek(GameServer& server) {
  // Makes the number change on Mondays: day 4 gives week 0, day 10 still 0, and day 11 gives 1.
  const int week = (DayOf(Now()) - kFirstMonday) / kWeek;
  auto& running = server.store.Get<Kept::RankingWeek>();
  // The new week is stored before prizes are sent, so if something fails later, the next hourly
  // run does not pay them again.
  const int before = std::exchange(running.week, week);
  // Nothing has ended on the very first run, within the same week, or if the clock went back.
  // After a gap of several weeks, prizes are sent once.
  if (before == 0 || before >= week) {
    if (!running.hasStart) NoteWeekStart(server);
    return;
  }
  // Players who stayed online may have arrived in an earlier week, so they are noted before the
  // list is taken.
  std::ranges::for_each(server.Players(), [](Session* player) { NoteVisitor(*player); });
  const auto visitors = std::exchange(running.visitors, {});
  std::ranges::for_each(server.Players(), [](Session* player) { NoteVisitor(*player); });  // for the new week
  Of(server, RANK_TYPE_WAWA_WEEK).players.clear();
  Of(server, RANK_TYPE_WAWA_WEEK).values.clear();
  for (auto& prize : kPrizes) {
    const auto best = BestOfWeek(server, prize.type);
    // Places count from 1 and both ends of a band are included: a band from 4 to 10 with six
    // competitors pays places 4 to 6. An absent winner keeps the place, and nobody moves up.
    for (auto& band : server.Rows<RankInfo>("rankreward"))
      for (int place = band.rank1; place <= band.rank2 && place <= std::ssize(best); ++place)
        for (int usersn : best[static_cast<std::size_t>(place - 1)].players)
          if (std::ranges::count(visitors, usersn))
            RunGuarded("a weekly prize", [&] { SendPrize(server, prize, band, usersn, place); });
  }
  // Must follow the prizes: a fresh snapshot would reduce the gains they are based on to nothing.
  NoteWeekStart(server);
}

// Since Report keeps the best value, these two rankings show a player's best single round, not a
// sum.
void ReportRound(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  for (auto& record : records)
    Rankings::Report(room.server, Rankings::IsKaraokeRoom(room) ? RANK_TYPE_KSONG : RANK_TYPE_DANCE,
                     record->usersn, record->score);
}

// As the check is hourly, prizes can come up to an hour after the week changes.
const Handlers kRankings{Answer(List), When(NoteArrival),
                         OnServerStart([](GameServer& server) { Every(server, kHour, EndTheWeek); })};
const PlayerListener kPoints{{.gathers = Rankings::Report}};
const RoomListener kBestRounds{{.roundEnds = ReportRound}};

}  // namespace

bool Rankings::IsKaraokeRoom(const Room& room) {
  using enum ROOMKIND;
  const auto kind = room.info.roomkind;
  return kind == ROOMKIND_KTV || kind == ROOMKIND_ANCHOR || kind == ROOMKIND_ANCHOR_SENIOR;
}

// Starts from 0 for a player who is not listed. Zero or negative points change nothing, since
// Report ignores a value that is not better.
void Rankings::Add(GameServer& server, RANK_TYPE type, int usersn, int points) {
  Report(server, type, usersn, ValueOf(server, type, usersn) + points);
}

void Rankings::Report(GameServer& server, RANK_TYPE type, int usersn, int value) {
  if (value <= 0 || !Players::Exists(server, usersn)) return;
  auto& ranking = Of(server, type);
  auto &players = ranking.players, &values = ranking.values;
  if (const auto former = std::ranges::find(players, usersn) - players.begin();
      former < std::ssize(players)) {
    // An equal value also returns here, so repeating a score does not cost the player their place
    // among equals.
    if (values[static_cast<std::size_t>(former)] >= value) return;
    players.erase(players.begin() + former);
    values.erase(values.begin() + former);
  }
  // Of equal values, the earliest comes first.
  const auto place = std::ranges::upper_bound(values, value, std::greater()) - values.begin();
  // With 90, 70, 70 and 50 in the list, a new 70 goes to index 3, just before the 50.
  players.insert(players.begin() + place, usersn);
  values.insert(values.begin() + place, value);
  // The entry dropped may be the one just added, if it is worse than all the others.
  if (players.size() > kMostKept) players.pop_back(), values.pop_back();
}

}  // namespace Server
