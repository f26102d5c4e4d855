// Guilds with absent players. When a player founds a guild and few inhabitants are free, inhabitants leave
// deserted guilds. Their own guilds remove the member absent for longest when room is needed.
#include "client/protocol/messages/guilds.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kFew = 6;

bool IsInhabitant(GameServer& server, const Kept::GuildMember& member) {
  const Session* one = server.FindPlayer(member.usersn);
  return one && one->isInhabitant;
}

bool IsInhabitantsGuild(GameServer& server, const Kept::Guild& guild) {
  return std::ranges::any_of(guild.members, [&](auto& member) {
    return member->duty == Guilds::kHead && IsInhabitant(server, *member);
  });
}

bool AreEnoughWithoutGuild(GameServer& server) {
  return std::ranges::count_if(Inhabitants::All(server), [](Session* one) {
           const auto& mine = one->My<Kept::Membership>();
           return !mine.guild && mine.applied.empty();
         }) >= kFew;
}

// Shorter absences do not count: founders may return the next evening, and members once a week.
constexpr int kAnEvening = 36 * kHour, kAWeek = 8 * kDay;

// True if absent for longer than the member was active, within limits.
bool StaysAway(GameServer& server, const Kept::GuildMember& member, int shortest) {
  return !server.FindPlayer(member.usersn) &&
         Now() - member.seen >= std::clamp(member.seen - member.joined, shortest, Inhabitants::kWait);
}

bool IsDeserted(GameServer& server, const Kept::Guild& guild) {
  return !IsInhabitantsGuild(server, guild) && std::ranges::all_of(guild.members, [&](auto& member) {
    return IsInhabitant(server, *member) || StaysAway(server, *member, kAnEvening);
  });
}

void LeaveDesertedGuild(Session& me) {
  auto& server = me.server;
  if (AreEnoughWithoutGuild(server)) return;
  const auto& mine = me.My<Kept::Membership>();
  for (int number : mine.applied)  // withdraws applications that nobody answers
    if (const auto* asked = Guilds::Find(server, number);
        !asked || Now() - asked->founded >= Inhabitants::kWait || IsDeserted(server, *asked))
      me.Ask<CS_PacketGuildCancelMyAppListReq>(0, [&](auto& request) { request.guildid = number; });
  const auto* guild = Guilds::Find(server, mine.guild);
  if (guild && IsDeserted(server, *guild) && !Battles::MustStayInGuild(server, me.usersn)) Guilds::Quit(me);
}

void LeaveDesertedGuilds(Session& head, const GuildFounded&) {
  for (Session* one : Inhabitants::All(head.server)) one->After(0, LeaveDesertedGuild);
}

void ExpelLongestAbsent(Session& player, const GuildIsFull& full) {
  auto& server = player.server;
  const auto& guild = *Guilds::Find(server, full.guild);
  if (!IsInhabitantsGuild(server, guild)) return;
  auto absent = guild.members;
  std::erase_if(absent, [&](auto& member) { return !StaysAway(server, *member, kAWeek); });
  const auto first = std::ranges::min_element(absent, {}, &Kept::GuildMember::seen);
  if (first != absent.end()) Guilds::Expel(server, (*first)->usersn);
}

const Handlers kAbsences{When(LeaveDesertedGuilds), When(ExpelLongestAbsent)};

}  // namespace

}  // namespace Server
