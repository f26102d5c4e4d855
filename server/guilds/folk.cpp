// The inhabitants' guilds accept all applicants while there is room. Inhabitants without one join new guilds.
#include <ranges>

#include "client/protocol/messages/guilds.hpp"
#include "server/core/chance.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/names.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/levels.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/lives.hpp"

namespace Server {

using namespace Qm;

namespace {

// Delays for Ask and After. A new guild gets its first applicant after 6 and, if it awaits three,
// the others after 11 and 16.
constexpr double kReads = 3, kSignsAfter = 12, kHearsOfIt = 6, kApart = 5;
constexpr int kJoinANewOne = 3;

struct TownGuild {
  const char* text;  // catalogue text: name and notice, split by "|"
  int level, days;   // guild's level, and days since its founding
  bool isOpen;
  std::vector<int> badges;          // the last one is worn
  std::vector<const char*> people;  // head and deputy first
};

// Each guild needs a level of at least 1, a badge and two people, since the code uses level - 1 as
// an index, the last badge and the second member. A nick may stand in one guild only: the next
// guild would find it taken, and not be founded.
const TownGuild kClubs[] = {
    {"server_guild_bells",
     8,
     200,
     false,
     {1002, 3003},
     {"Kofimbo", "Zolimba", "Runalo", "Omarko", "Devimo", "Imanilu", "Dalimba", "Malikko"}},
    {"server_guild_soles",
     6,
     110,
     false,
     {1002, 2002},
     {"Ravolo", "Brunko", "Jossaro", "Ivolo", "Meilodi", "Kaialu", "Cembalo"}},
    {"server_guild_kites",
     5,
     80,
     false,
     {1002},
     {"Junjolo", "Inolli", "Freyolin", "Bombolu", "Tovelli", "Nikkeo"}},
    {"server_guild_street",
     3,
     40,
     true,
     {1001, 3001},
     {"Darimo", "Mikuli", "Sambolo", "Wrenlo", "Felko", "Piri"}},
    {"server_guild_sparks", 1, 12, true, {1001, 2001}, {"Ottomi", "Theolo", "Noorli", "Albanjo"}},
};

// Adds up the levels already passed: at level 3 with 50 points, after levels of 100 and 200, the
// sum is 350. At level 1, nothing is added.
int ExperienceOf(GameServer& server, const Kept::Guild& guild) {
  int all = guild.exp;
  for (auto& level : server.Rows<GuildLevellist>("guildlevellist") | std::views::take(guild.level - 1))
    all += level.exp;
  return all;
}

// Simulates the guild's past: its members' contributions add up to its experience, and they have danced and
// sung together since it was founded.
void SimulatePast(GameServer& server, const TownGuild& club) {
  const int founder = Inhabitants::Named(server, club.people[0]).usersn;
  auto& guild = *Guilds::Find(server, Guilds::Of(server, founder));
  const bool isOurs = guild.members.front()->usersn == founder;  // false for a player's guild
  // The flag is set before the work, and for the town's own guild alone, so later server starts
  // change nothing.
  if (!isOurs || std::exchange(guild.hasLived, true)) return;
  guild.founded -= club.days * kDay;
  for (auto& line : guild.log)
    if (line->oper == GUILD_OPER::GUILD_OPER_CREATE) line->date = guild.founded;
  int left = ExperienceOf(server, guild), levels = 0;
  std::vector<std::pair<Kept::GuildMember*, int>> givers;
  for (auto& member : guild.members) {
    Session* one = server.FindPlayer(member->usersn);
    if (!one || !one->isInhabitant) {
      // What players gave stays as it is, and leaves less to share out among the inhabitants.
      left -= member->given;
      continue;
    }
    const Life life = Life::Of(*one);
    const int days = std::min(club.days, life.days);
    member->joined -= days * kDay;
    // Takes the part of a life spent in the guild. Multiplies first, because whole numbers drop
    // the fraction: 300 dances in 100 days give 120 for 40 days.
    guild.dances += life.dances * days / life.days;
    guild.songs += life.songs * days / life.days;
    levels += givers.emplace_back(member.get(), Players::Base(server, one->usersn).level).second;
  }
  for (auto [member, level] : givers) {
    // Shares by level out of what remains, so rounding loses nothing: 100 points for levels 3 and
    // 4 become 42, then all 58 left. The wider type keeps the product from overflowing, and a
    // negative rest gives 0. The levels must add up to more than 0.
    member->given = static_cast<int>(std::int64_t{std::max(left, 0)} * level / levels);
    left -= member->given, levels -= level;
    auto& mine = server.store.Get<Kept::Membership>(member->usersn);
    // Starts over, because `given` is the full sum and would otherwise come on top of earlier
    // points.
    mine.level = 1, mine.exp = 0;
    AddPoints(mine.level, mine.exp, member->given, server.Rows<int>("contributelevellist"));
  }
}

void CreateTownGuild(GameServer& server, const TownGuild& club) {
  auto numberOf = [&](const char* nick) { return Inhabitants::Named(server, nick).usersn; };
  // On later server starts the founder is already in a guild, so nothing is founded again.
  if (Guilds::Of(server, numberOf(club.people[0]))) return SimulatePast(server, club);
  const std::string text = server.catalogue.Text(club.text);
  const auto words = Split(text, '|');
  const std::string name(words[0]);
  if (Names::FindOwner<Kept::Guild>(server.store, name)) return;
  // Checks everyone before founding, so that no guild is left half filled.
  for (auto* nick : club.people)
    if (Guilds::Of(server, numberOf(nick))) return;  // this inhabitant has joined a player's guild
  const int number = Guilds::Found(server, numberOf(club.people[0]), name, std::string(words[1]));
  for (auto* nick : club.people)
    if (nick != club.people[0]) Guilds::AddMember(server, number, numberOf(nick));
  auto& guild = *Guilds::Find(server, number);
  // This is the first one added after the founder, so the order of `people` decides.
  guild.members[1]->duty = Guilds::kDeputy;
  guild.needacp = !club.isOpen;
  auto& levels = server.Rows<GuildLevellist>("guildlevellist");
  guild.level = std::min(club.level, static_cast<int>(levels.size()));
  guild.room = levels.at(static_cast<std::size_t>(guild.level - 1)).maxuser;
  guild.badges = club.badges;
  guild.icon = club.badges.back();
  // Halfway through its level, such as 250 of 500. Level and points must be set before
  // SimulatePast, which shares out their total.
  guild.exp = levels.at(static_cast<std::size_t>(guild.level - 1)).exp / 2;
  SimulatePast(server, club);
}

void CreateTownGuilds(GameServer& server) {
  for (auto& club : kClubs) SkipIfDamaged(server, [&] { CreateTownGuild(server, club); });
}

// The answer comes back as a message to AcceptApplicants, which does the accepting.
void ReadApplications(Session& me) { me.Ask<CS_PacketGuildMyInfoReq>(kReads); }

void ReadNews(Session& me, const CS_PacketGuildNotcieRes& news) {
  if (news.type == GUILD_UPDATE_TYPE::GUILD_UPDATE_APPER) ReadApplications(me);
  if (news.type == GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP) me.Ask<CS_PacketGuildSignReq>(kSignsAfter);
}

void AcceptApplicants(Session& me, const CS_PacketGuildMyInfoRes& info) {
  if (info.duty != Guilds::kHead) return;
  for (auto& applicant : info.appuser)
    me.Ask<CS_PacketGuildAcpReq>(0, [&](auto& request) {
      request.targetsn = applicant->usersn;
      request.acp = true;
    });
}

// Serves HearInvitation, when the message arrives, and AnswerPending, for invitations still open
// at the hourly round.
void FollowInvitation(Session& me, int guild) {
  me.Ask<CS_PacketGuildAppReq>(kReads, [&](auto& request) {
    request.guildid = guild;
    request.invited = true;
  });
}

void HearInvitation(Session& me, const CS_PacketGuildInviteRes& invitation) {
  if (invitation.res == ret_error_code::ERROR_GUILD_INVITE_NOTICE) FollowInvitation(me, invitation.guildid);
}

// Lets three inhabitants join, or one if few are free, so that the next guild finds some, too.
void ApplyToNewGuild(GameServer& server, int number) {
  auto* guild = Guilds::Find(server, number);
  if (!guild || !guild->awaited) return;
  // Leaves out those with an application pending elsewhere.
  std::vector<Session*> free;
  for (Session* one : Inhabitants::All(server))
    if (!Guilds::Of(server, one->usersn) && one->My<Kept::Membership>().applied.empty()) free.push_back(one);
  if (free.empty()) return;  // retried hourly
  // Decided before the first application, as the count is 3 only until then: with five free, one
  // applies; with six, three do.
  if (guild->awaited == kJoinANewOne && free.size() < 2 * kJoinANewOne) guild->awaited = 1;
  TakeRandom(free)->Ask<CS_PacketGuildAppReq>(0, [&](auto& request) { request.guildid = number; });
  // Captures the number, not the guild, which may be gone by then; the next call looks it up
  // again.
  if (--guild->awaited) server.After(kApart, [&server, number] { ApplyToNewGuild(server, number); });
}

void NoticeNewGuild(Session& head, const GuildFounded& news) {
  auto& server = head.server;
  Guilds::Find(server, news.guild)->awaited = kJoinANewOne;
  server.After(kHearsOfIt, [&server, guild = news.guild] { ApplyToNewGuild(server, guild); });
}

void AnswerPending(GameServer& server, int number) {
  ApplyToNewGuild(server, number);
  const auto* guild = Guilds::Find(server, number);
  if (!guild) return;
  auto inhabitant = [&](int usersn) {
    Session* one = server.FindPlayer(usersn);
    return one && one->isInhabitant ? one : nullptr;
  };
  for (int usersn : guild->invited)
    if (Session* one = inhabitant(usersn); one && !Guilds::Of(server, usersn)) FollowInvitation(*one, number);
  if (guild->applicants.empty()) return;
  // Only a head who is an inhabitant reads them; in a guild led by a player, applicants wait for
  // the player.
  for (auto& member : guild->members)
    if (Session* one = inhabitant(member->usersn); one && member->duty == Guilds::kHead)
      ReadApplications(*one);
}

void AnswerAllPending(GameServer& server) { ForEachRecord<Kept::Guild>(server, AnswerPending); }

// Requests made with Ask continue in these message handlers: without AcceptApplicants, for
// example, ReadApplications would have no effect.
const Handlers kGuildFolk{OnServerStart(CreateTownGuilds),
                          OnServerStart([](GameServer& server) { Every(server, kHour, AnswerAllPending); }),
                          OnInhabitantMessage(ReadNews),
                          OnInhabitantMessage(AcceptApplicants),
                          OnInhabitantMessage(HearInvitation),
                          When(NoticeNewGuild)};

}  // namespace

}  // namespace Server
