// Guilds whose players stay away. While only a few inhabitants are free for a new one, the others leave those
// where nobody has been seen for weeks. In the town's own guilds, whoever has been away longest makes room.
#include "client/protocol/messages/guilds.hpp"
#include "server/core/every.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr int kFew = 10;

bool IsInhabitant(GameServer& server, const Kept::GuildMember& member) {
  const Session* one = server.FindPlayer(member.usersn);
  return one && one->isInhabitant;
}

bool IsOfTheTown(GameServer& server, const Kept::Guild& guild) {
  return std::ranges::any_of(guild.members, [&](auto& member) {
    return member->duty == Guilds::kHead && IsInhabitant(server, *member);
  });
}

bool AreManyFree(GameServer& server) {
  return std::ranges::count_if(Inhabitants::All(server), [](Session* one) {
           const auto& mine = one->My<Kept::Membership>();
           return !mine.guild && mine.applied.empty();
         }) >= kFew;
}

bool IsDeserted(GameServer& server, const Kept::Guild& guild) {
  return !IsOfTheTown(server, guild) && std::ranges::all_of(guild.members, [&](auto& member) {
    return IsInhabitant(server, *member) || Now() - member->seen >= Inhabitants::kWait;
  });
}

// They apply when a guild is founded. Where nobody answers, they wait no longer than for people.
void MoveOn(Session& me) {
  auto& server = me.server;
  const auto& mine = me.My<Kept::Membership>();
  for (int number : mine.applied)
    if (const auto* asked = Guilds::Find(server, number);
        !asked || Now() - asked->founded >= Inhabitants::kWait)
      me.Ask<CS_PacketGuildCancelMyAppListReq>(0, [&](auto& request) { request.guildid = number; });
  const auto* guild = Guilds::Find(server, mine.guild);
  if (guild && IsDeserted(server, *guild) && !AreManyFree(server) && !Battles::Needs(server, me.usersn))
    Guilds::Quit(me);
}

void LookForTheAbsent(GameServer& server) {
  for (Session* one : Inhabitants::All(server)) one->After(0, MoveOn);
}

void MakeRoom(Session& player, const GuildIsFull& full) {
  auto& server = player.server;
  const auto& guild = *Guilds::Find(server, full.guild);
  if (!IsOfTheTown(server, guild)) return;
  auto people = guild.members;
  std::erase_if(people, [&](auto& member) { return IsInhabitant(server, *member); });
  const auto first = std::ranges::min_element(people, {}, &Kept::GuildMember::seen);
  if (first != people.end() && Now() - (*first)->seen >= Inhabitants::kWait)
    Guilds::Expel(server, (*first)->usersn);
}

const Handlers kAbsences{When(MakeRoom),
                         Starts([](GameServer& server) { Every(server, kHour, LookForTheAbsent); })};

}  // namespace

}  // namespace Server
