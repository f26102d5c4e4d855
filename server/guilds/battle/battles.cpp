/*
 * Keeps the guild battle going without a scheduler of its own: Battles::Current compares the
 * stored battle with the plan for this moment, ends an outdated one, opens the next and begins it
 * when its time has come. The request handlers and a tick each minute go through that call, so
 * whichever comes first moves the battle on. An empty song list means that a battle has not begun.
 * Points are worked out from the runs on demand, and frozen as standings when the battle ends and
 * is copied to the second record.
 */
#include "server/guilds/battle/battles.hpp"

#include <ranges>

#include "client/protocol/messages/guild_battles.hpp"
#include "engine/base/random.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/player/mail.hpp"
#include "server/player/portrait.hpp"
#include "server/rooms/choices.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using GuildBattles::Step;

namespace {

constexpr int kCurrent = 1, kLast = 2;  // record numbers
// The first limits a line-up. The second limits the standings, which is why DescribeSignUps may
// have to put the player's own guild back in.
constexpr std::size_t kMostDancers = 10, kMostListed = 800;

bool Contains(const std::vector<int>& list, int number) { return std::ranges::count(list, number) != 0; }

// Deputies and higher duties count as leaders. A player without a guild gets false, so callers
// that have required this may use the guild without a null check.
bool IsLeader(GameServer& server, int usersn) {
  auto* guild = Guilds::Find(server, Guilds::Of(server, usersn));
  return guild && Guilds::Member(*guild, usersn)->duty >= Guilds::kDeputy;
}

// Schedule

// Draws one song per mode, if possible all different.
void PickRandomSongs(GameServer& server, Kept::GuildBattle& battle) {
  // Bounds the search: if all 20 draws hit songs that other modes already have, the last draw is
  // kept as a duplicate.
  constexpr int kTries = 20, kLevels = 2;
  for (int mode = kClassic; mode <= kBubble; ++mode) {
    auto song = std::make_shared<GuildBattleSongInfo>();
    song->id = mode;
    // ReplaceLostSongs gets the mode back as the remainder by kModesInFamily, so both must use the
    // same formula.
    song->gamemode = static_cast<GAMEMODE>(Battles::kFamily * kModesInFamily + mode);
    song->diff = Choices::kEasy + Random(0, kLevels);
    for (int i = 0; i < kTries; ++i) {
      song->musicid = Choices::PickRandomSong(server, mode);
      if (!std::ranges::count(battle.songs, song->musicid, &GuildBattleSongInfo::musicid)) break;
    }
    battle.songs.push_back(song);
  }
}

// Replaces songs that were withdrawn meanwhile.
void ReplaceLostSongs(GameServer& server, Kept::GuildBattle& battle) {
  // Runs on each call of Battles::Current, so it also works in the middle of a battle. Just the
  // music changes; the song's id stays, because runs and retries are matched by it.
  for (auto& song : battle.songs) {
    const int mode = static_cast<int>(song->gamemode) % kModesInFamily;
    if (!Choices::Song(server, song->musicid, mode)) song->musicid = Choices::PickRandomSong(server, mode);
  }
}

// Returns null if not found or damaged.
Kept::Guild* FindReadableGuild(GameServer& server, int number) {
  Kept::Guild* guild = nullptr;
  SkipIfDamaged(server, [&] { guild = Guilds::Find(server, number); });
  return guild;
}

// Unreadable guilds must go before pairing, or a readable guild could get one as its rival.
// Filling the songs also marks the battle as begun, which keeps Battles::Current from beginning it
// twice.
void BeginBattle(GameServer& server, Kept::GuildBattle& battle) {
  std::erase_if(battle.guilds, [&](auto& entry) { return !FindReadableGuild(server, entry->guild); });
  PickRandomSongs(server, battle);
  Battles::PairGuilds(server, battle);
  Battles::LetInhabitantsDance(server, battle);
}

int Sum(const std::map<int, int>& points) {
  int sum = 0;
  for (auto [usersn, each] : points) sum += each;
  return sum;
}

// Rewards all who finished a run, and more if their guild won. Its rival may have another rival, so only runs
// of these two guilds count.
void SendRewards(GameServer& server, Kept::GuildBattle& battle, const Kept::BattleGuild& guild) {
  // When three guilds form a ring, A faces B, B faces C and C faces A. The result for A then rests
  // on runs of A and B alone, whatever C did.
  const auto runs = Battles::RunsOfBothGuilds(battle, guild);
  auto points = [&](int each) { return Sum(Battles::PointsByDancer(server, battle, each, runs)); };
  // A tie is no win: at 12 to 12 both guilds get the ordinary gift. So does a guild without a
  // rival.
  const bool won = guild.rival && points(guild.guild) > points(guild.rival);
  // A set, so that a dancer with several finished runs gets one mail.
  std::set<int> dancers;
  for (auto& run : battle.runs)
    if (run->iscomplete && run->guildid == guild.guild) dancers.insert(run->usersn);
  PacketNoteInfoLite head;
  head.titile = server.catalogue.Text("server_battle");
  Mail::Attach(head, server.catalogue.Value(won ? "FAMILY_MATCH_SENIOR_GIFT" : "FAMILY_MATCH_ORDINARY_GIFT"),
               1);
  const std::string text = server.catalogue.Text(won ? "server_battle_won" : "server_battle_danced");
  for (int usersn : dancers) SkipIfDamaged(server, [&] { Mail::Send(server, usersn, head, text); });
}

// The standings are stored in the battle before it is copied, so later changes to guilds don't
// alter the results shown. The caller clears or discards its own battle afterwards.
void EndBattle(GameServer& server, Kept::GuildBattle& battle) {
  if (battle.songs.empty()) BeginBattle(server, battle);  // not begun: the server was off, or simulates it
  battle.standings = Battles::Standings(server, battle);
  for (auto& guild : battle.guilds) SendRewards(server, battle, *guild);
  // The next battle numbers its runs from 1 again, so recordings left here would turn up under its
  // runs.
  for (std::size_t i = 1; i <= battle.runs.size(); ++i)
    SkipIfDamaged(server, [&] { Battles::RecordingOf(server, static_cast<int>(i)) = {}; });
  server.store.Get<Kept::GuildBattle>(kLast) = battle;
}

// Sends rewards on time, even if no client asks.
void CheckScheduleEachMinute(GameServer& server) {
  // The returned battle is not needed; the call is made for its side effects.
  Every(server, kMinute, [](GameServer& server) { Battles::Current(server); });
}

// Requests

std::shared_ptr<GuildBattleSignedGuild> InfoOf(const Kept::Guild& guild, int number, int points) {
  auto info = std::make_shared<GuildBattleSignedGuild>();
  info->guildid = number;
  info->name = guild.name;
  info->icon = guild.icon;
  info->level = guild.level;
  info->curmember = static_cast<int>(guild.members.size());
  info->maxmember = guild.room;
  info->point = points;
  return info;
}

void DescribeSignUps(Session& player, const CS_PacketBattleSignInfoReq&, CS_PacketBattleSignInfoRes& answer) {
  auto& server = player.server;
  auto& battle = Battles::Current(server);
  answer.guildinfo = Battles::Standings(server, battle);
  const int number = Guilds::Of(server, player.usersn);
  auto* guild = Guilds::Find(server, number);
  if (!guild) return;
  auto* signedUp = Battles::Find(battle, number);
  const auto points = signedUp ? Battles::PointsByDancer(server, battle, *signedUp) : std::map<int, int>();
  // A readable guild that signed up is missing just when the list is full, so back() exists. A
  // guild in 900th place is shown as the 800th entry, and the list keeps its length.
  if (signedUp && !std::ranges::count(answer.guildinfo, number, &GuildBattleSignedGuild::guildid))
    answer.guildinfo.back() = InfoOf(*guild, number, Sum(points));  // the guild was cut from the list
  for (auto& member : guild->members)
    SkipIfDamaged(server, [&] {
      auto& base = Players::Base(server, member->usersn);
      auto user = std::make_shared<GuildBattleSignedUser>();
      FillPlayerFields(*user, base);
      user->vip = base.vip;
      user->score = points.contains(member->usersn) ? points.at(member->usersn) : 0;
      // Asks IsChosen rather than reading the line-up, so that members who joined later and fill
      // free places are marked, too.
      user->issigned = Battles::IsChosen(server, battle, member->usersn);
      answer.userinfo.push_back(user);
    });
}

// Updates open views, as if their players had asked again.
template <class Request>
void RefreshViews(GameServer& server, int guild) {
  // This includes the player whose request caused the change. Players in a room are left out.
  for (Session* player : server.Players())
    SkipIfDamaged(server, [&] {
      if (!player->isInhabitant && !player->room && Guilds::Of(server, player->usersn) == guild)
        player->Ask<Request>(0);
    });
}

void SignUp(Session& player, const CS_PacketBattleSignReq&, CS_PacketBattleSignRes&) {
  auto& server = player.server;
  const int guild = Guilds::Of(server, player.usersn);
  auto& battle = Battles::Current(server);
  // The order of these checks decides which error a client sees. The first also covers players
  // without a guild, which Battles::SignUp relies on when it uses the guild unchecked.
  Require(IsLeader(server, player.usersn), ERROR_GUILD_BATTLE_SIGN_NODUTY);
  Require(!Battles::Find(battle, guild), ERROR_GUILD_BATTLE_SIGN_ALREADY);
  Require(Battles::Plan(server).step == Step::Signup, ERROR_GUILD_BATTLE_SIGN_NOTTIME);
  Battles::SignUp(server, battle, guild);
  RefreshViews<CS_PacketBattleSignInfoReq>(server, guild);
}

// Keeps changes by other leaders since the line-up was shown, as far as there is room.
void MergeLineupChanges(GameServer& server, Kept::GuildBattle& battle, int guild,
                        const std::vector<int>& shown, std::vector<int>& chosen) {
  // Reads the stored line-up, so this must run before ChooseDancers overwrites it. Example: 1, 2
  // and 3 were shown, then another leader replaced 2 by 5, and now 1, 2 and 4 arrive. 2 was shown
  // but no longer dances, so it goes; 5 dances but was not shown, so it is added. The result is 1,
  // 4, 5.
  const auto isDancing = [&](int usersn) { return Battles::IsChosen(server, battle, usersn); };
  // Removing comes first, as it frees places for the additions below.
  std::erase_if(chosen, [&](int usersn) { return Contains(shown, usersn) && !isDancing(usersn); });
  for (auto& member : Guilds::Find(server, guild)->members)
    if (!Contains(shown, member->usersn) && !Contains(chosen, member->usersn) && isDancing(member->usersn) &&
        chosen.size() < kMostDancers)
      chosen.push_back(member->usersn);
}

void ChooseDancers(Session& player, const CS_PacketBattleModifyMemberReq& request,
                   CS_PacketBattleModifyMemberRes&) {
  auto& server = player.server;
  const int number = Guilds::Of(server, player.usersn);
  Require(IsLeader(server, player.usersn), ERROR_GUILD_BATTLE_MODIFY_MEMBER_NODUTY);
  auto& battle = Battles::Current(server);
  auto* mine = Battles::Find(battle, number);
  constexpr int kOnItsWay = 10;  // seconds: choices that windows send at the end still count
  const auto plan = Battles::Plan(server);
  // With a battle that begins at 20:00:00, the last choice is accepted at 20:00:09. Unlike
  // sign-ups, line-ups may still change during Step::Sleep.
  const bool isOpen = plan.step == Step::Signup || plan.step == Step::Sleep ||
                      (plan.step == Step::Battle && Now() < plan.begins + kOnItsWay);
  Require(mine, ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOSIGNED);
  Require(isOpen, ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOTIME);
  std::vector<int> chosen;
  for (int usersn : request.usersn) {
    // Checked before each number, so once ten are chosen, one more entry fails the request, even a
    // duplicate or a player of another guild. Before that, such entries are skipped silently.
    Require(chosen.size() < kMostDancers, ERROR_GUILD_BATTLE_MODIFY_MEMBER_TOOMANY);
    if (Guilds::Of(server, usersn) == number && !Contains(chosen, usersn)) chosen.push_back(usersn);
  }
  // Without a shown line-up there is nothing to compare with, and the choice replaces the stored
  // one as it is.
  if (!request.shown.empty()) MergeLineupChanges(server, battle, number, request.shown, chosen);
  mine->dancers = chosen;
  // IsChosen lets in members who joined after this moment while there is room. Setting it anew
  // keeps out those who were already members and were not picked.
  mine->chosen = Now();
  RefreshViews<CS_PacketBattleSignInfoReq>(server, number);  // another leader may be choosing, too
}

void DescribeSongs(Session& player, const CS_PacketBattleSongInfoReq&, CS_PacketBattleSongInfoRes& answer) {
  auto& server = player.server;
  auto& battle = Battles::Current(server);
  Require(!battle.songs.empty(), ERROR_GUILD_BATTLE_SONGINFO_NOTOPEN);
  auto* mine = Battles::Find(battle, Guilds::Of(server, player.usersn));
  if (!mine || !mine->rival) return;  // the client reads 0 as no rival
  answer.guildid = mine->rival;
  // A guild can vanish after pairing while its number stays in the battle, so its runs still count
  // and just the name is replaced.
  if (auto* rival = FindReadableGuild(server, mine->rival)) {
    answer.guildname = rival->name;
    answer.guildicon = rival->icon;
    answer.guildlevel = rival->level;
  } else {
    answer.guildname = server.catalogue.Text("server_battle_gone");
  }
  answer.songinfo = battle.songs;
  auto& runs = answer.usersonginfo = Battles::RunsOfBothGuilds(battle, *mine);
  auto points = Battles::PointsByDancer(server, battle, mine->guild, runs);
  // Both maps come from the same runs, so places are shared between the two guilds. merge keeps
  // the first entry if a dancer is in both.
  points.merge(Battles::PointsByDancer(server, battle, mine->rival, runs));
  // Clients give medals by this order.
  std::ranges::stable_sort(runs, std::greater(), [&](auto& run) { return points[run->usersn]; });
  runs = Renewed(server, runs);
  auto& retries = player.My<Kept::BattleRetries>();
  // Retries belong to the battle in which they were bought. Those of an earlier one leave both
  // lists below empty.
  if (retries.signs != battle.signs) return;
  // The two lists run in parallel. If retries.songs holds 2, 2, 3, song 2 gets 2 and song 3 gets
  // 1.
  for (auto& song : battle.songs) {
    answer.musicuid.push_back(song->id);
    answer.buytimes.push_back(static_cast<int>(std::ranges::count(retries.songs, song->id)));
  }
}

void DescribeRanking(Session& player, const CS_PacketBattleRankInfoReq&, CS_PacketBattleRankInfoRes& answer) {
  answer.guildinfo = Battles::Standings(player.server, Battles::LatestBattle(player.server));
}

void DescribePlayers(Session& player, const CS_PacketBattleRankPlayerReq& request,
                     CS_PacketBattleRankPlayerRes& answer) {
  answer.guildid = request.guildid;
  auto& battle = Battles::LatestBattle(player.server);
  auto* guild = Battles::Find(battle, request.guildid);
  if (!guild) return;
  auto points = Battles::PointsByDancer(player.server, battle, *guild);
  std::vector<std::pair<int, int>> best(points.begin(), points.end());
  // The map is ordered by player number, so a stable sort lists equal scores by ascending number.
  std::ranges::stable_sort(best, std::greater(), &std::pair<int, int>::second);
  for (auto [usersn, score] : best) {
    answer.playersn.push_back(usersn);
    answer.score.push_back(score);
    // Counts unfinished runs, too, unlike the score.
    answer.cnt.push_back(
        static_cast<int>(std::ranges::count(battle.runs, usersn, &GuildBattleUserSongInfo::usersn)));
  }
}

const Handlers kBattles{OnServerStart(CheckScheduleEachMinute),
                        Answer(DescribeSignUps),
                        Answer(SignUp),
                        Answer(ChooseDancers),
                        Answer(DescribeSongs),
                        Answer(DescribeRanking),
                        Answer(DescribePlayers)};

}  // namespace

GuildBattles::Plan Battles::Plan(GameServer& server) {
  return GuildBattles::PlanAt(Now(), WallClocks::Here(Now()),
                              [&](auto& name) { return server.catalogue.Value(name); });
}

bool Battles::IsOn(GameServer& server) { return Plan(server).step == Step::Battle; }

// The sign-up time identifies a battle, and 0 means that none was stored yet. After a long
// shutdown just the stored battle is ended; those that would have come between are never created.
Kept::GuildBattle& Battles::Current(GameServer& server) {
  const auto plan = Plan(server);
  auto& battle = server.store.Get<Kept::GuildBattle>(kCurrent);
  if (battle.signs != plan.signs) {
    // Must come before the reset below, since rewards and standings are worked out from the old
    // runs.
    if (battle.signs) EndBattle(server, battle);
    battle = {};
    battle.signs = static_cast<int>(plan.signs);
    battle.begins = static_cast<int>(plan.begins);
    SignInhabitantsUp(server, battle);
  }
  // Also catches a battle first noticed after its start. The comparison relies on the order of the
  // steps.
  if (battle.songs.empty() && plan.step >= Step::Battle) BeginBattle(server, battle);
  ReplaceLostSongs(server, battle);
  return battle;
}

// On a new server, simulates an earlier battle to show.
Kept::GuildBattle& Battles::LatestBattle(GameServer& server) {
  auto& current = Current(server);
  if (!current.songs.empty()) return current;
  auto& last = server.store.Get<Kept::GuildBattle>(kLast);
  if (last.guilds.empty()) {
    // A local battle without songs makes EndBattle begin it first, then store it as the last one,
    // where the reference above finds it.
    Kept::GuildBattle first;
    SignInhabitantsUp(server, first);
    EndBattle(server, first);
  }
  return last;
}

// The pointer stays valid when more guilds sign up, because the list holds shared pointers to the
// entries.
Kept::BattleGuild* Battles::Find(Kept::GuildBattle& battle, int guild) {
  auto found = std::ranges::find(battle.guilds, guild, &Kept::BattleGuild::guild);
  return found == battle.guilds.end() ? nullptr : found->get();
}

void Battles::SignUp(GameServer& server, Kept::GuildBattle& battle, int guild) {
  // A copy, so that sorting doesn't reorder the guild's own members.
  auto members = Guilds::Find(server, guild)->members;
  std::ranges::stable_sort(members, std::greater(), [&](auto& member) {
    // Players who are connected count as seen right now, ahead of those who have left.
    return server.FindPlayer(member->usersn) ? Now() : member->seen;
  });
  auto& entry = *battle.guilds.emplace_back(std::make_shared<Kept::BattleGuild>());
  entry.guild = guild;
  entry.chosen = Now();
  for (auto& member : members | std::views::take(kMostDancers)) entry.dancers.push_back(member->usersn);
}

// Example: a line-up of 7 was chosen at time 1000. A member outside it who joined at 1200 may
// dance, one who joined at 900 may not. With 10 in the line-up, neither may.
bool Battles::IsChosen(GameServer& server, Kept::GuildBattle& battle, int usersn) {
  const int number = Guilds::Of(server, usersn);
  auto* entry = Find(battle, number);
  const bool isOthers = std::ranges::any_of(
      battle.runs, [&](auto& run) { return run->usersn == usersn && run->guildid != number; });
  if (!entry || isOthers) return false;
  return Contains(entry->dancers, usersn) ||
         (entry->dancers.size() < kMostDancers &&
          Guilds::Member(*Guilds::Find(server, number), usersn)->joined > entry->chosen);
}

bool Battles::MustStayInGuild(GameServer& server, int usersn) {
  // Reads the record directly instead of through Current, so this question never ends or begins a
  // battle.
  auto& runs = server.store.Get<Kept::GuildBattle>(kCurrent).runs;
  return IsOn(server) && std::ranges::count(runs, usersn, &GuildBattleUserSongInfo::usersn);
}

void Battles::RefreshBothGuilds(GameServer& server, const Kept::GuildBattle& battle, int guild) {
  // In a ring, the guild's own rival may face a third guild. Its view doesn't show this guild's
  // runs, so it needs no refresh.
  for (auto& entry : battle.guilds)
    if (entry->guild == guild || entry->rival == guild)
      RefreshViews<CS_PacketBattleSongInfoReq>(server, entry->guild);
}

const GuildBattleSongInfo* Battles::FindSong(const Kept::GuildBattle& battle, int id) {
  auto found = std::ranges::find(battle.songs, id, &GuildBattleSongInfo::id);
  return found == battle.songs.end() ? nullptr : found->get();
}

GuildBattles::Runs Battles::RunsOfBothGuilds(const Kept::GuildBattle& battle,
                                             const Kept::BattleGuild& guild) {
  // Copies the pointers, so erasing leaves the battle's list intact while the runs themselves are
  // shared.
  auto runs = battle.runs;
  std::erase_if(runs, [&](auto& run) { return run->guildid != guild.guild && run->guildid != guild.rival; });
  return runs;
}

std::map<int, int> Battles::PointsByDancer(GameServer& server, const Kept::GuildBattle& battle,
                                           const Kept::BattleGuild& guild) {
  return PointsByDancer(server, battle, guild.guild, RunsOfBothGuilds(battle, guild));
}

std::map<int, int> Battles::PointsByDancer(GameServer& server, const Kept::GuildBattle& battle, int guild,
                                           const GuildBattles::Runs& runs) {
  constexpr std::size_t kPaidPlaces = 5;
  std::map<int, int> points;
  for (auto& song : battle.songs) {
    const auto best = GuildBattles::BestRuns(runs, song->id);
    // Places count across both guilds. If the best runs are by A, B, A, guild A gets the values
    // for places 1 and 3. Unfinished runs and those from the sixth place on add 0, which still
    // enters their dancers in the map, so they are listed with 0 points.
    for (std::size_t place = 0; place < best.size(); ++place)
      if (best[place]->guildid == guild)
        points[best[place]->usersn] +=
            best[place]->iscomplete && place < kPaidPlaces
                ? server.catalogue.Value(Format("FAMILY_MATCH_SONG_SCORES{0}", place + 1))
                : 0;
  }
  return points;
}

std::vector<std::shared_ptr<GuildBattleSignedGuild>> Battles::Standings(GameServer& server,
                                                                        const Kept::GuildBattle& battle) {
  // Set once a battle has ended; from then on the frozen result is returned.
  if (!battle.standings.empty()) return battle.standings;
  std::map<int, GuildBattles::Runs> runs;  // by guild: scanning all for each would take a second
  for (auto& run : battle.runs) runs[run->guildid].push_back(run);
  std::vector<std::shared_ptr<GuildBattleSignedGuild>> all;
  for (auto& entry : battle.guilds) {
    auto* guild = FindReadableGuild(server, entry->guild);
    if (!guild) continue;
    // A copy, because the rival's runs are appended. Otherwise a guild handled later, whose rival
    // is this one, would find a third guild's runs among them.
    auto both = runs[entry->guild];
    if (entry->rival) std::ranges::copy(runs[entry->rival], std::back_inserter(both));
    all.push_back(InfoOf(*guild, entry->guild, Sum(PointsByDancer(server, battle, entry->guild, both))));
  }
  // Guilds with equal points keep their order in the battle. Sorting must precede the cut, so that
  // the lowest are dropped.
  std::ranges::stable_sort(all, std::greater(), &GuildBattleSignedGuild::point);
  if (all.size() > kMostListed) all.resize(kMostListed);
  return all;
}

}  // namespace Server
