// The inhabitants' guilds. Their heads take everybody in, and who is free joins a new one.
#include "client/protocol/messages/guilds.hpp"
#include "server/core/chance.hpp"
#include "server/core/names.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

using namespace Qm;

namespace {

constexpr double kReads = 3, kSignsAfter = 12, kHearsOfIt = 6, kApart = 5;
constexpr std::size_t kJoinANewOne = 3;

struct Club {
  const char* text;  // its name and its notice, parted by "|"
  int level;
  bool isOpen;
  std::vector<int> badges;          // the last one is worn
  std::vector<const char*> people;  // head and deputy first
};

const Club kClubs[] = {
    {"server_guild_bells",
     8,
     false,
     {1002, 3003},
     {"Kofimbo", "Zolimba", "Runalo", "Omarko", "Devimo", "Imanilu", "Dalimba", "Malikko"}},
    {"server_guild_soles",
     6,
     false,
     {1002, 2002},
     {"Ravolo", "Brunko", "Jossaro", "Ivolo", "Meilodi", "Kaialu", "Cembalo"}},
    {"server_guild_kites",
     5,
     false,
     {1002},
     {"Junjolo", "Inolli", "Freyolin", "Bombolu", "Tovelli", "Nikkeo"}},
    {"server_guild_street",
     3,
     true,
     {1001, 3001},
     {"Darimo", "Mikuli", "Sambolo", "Wrenlo", "Felko", "Piri"}},
    {"server_guild_sparks", 1, true, {1001, 2001}, {"Ottomi", "Theolo", "Noorli", "Albanjo"}},
};

void Gather(GameServer& server, const Club& club) {
  const std::string text = server.catalogue.Text(club.text);
  const auto words = Split(text, '|');
  const std::string name(words[0]);
  if (Names::Owner<Kept::Guild>(server.store, name)) return;
  auto numberOf = [&](const char* nick) { return Inhabitants::Named(server, nick).usersn; };
  for (auto* nick : club.people)
    if (Guilds::Of(server, numberOf(nick))) return;  // a player's guild has got one of them meanwhile
  const int number = Guilds::Found(server, numberOf(club.people[0]), name, std::string(words[1]));
  for (auto* nick : club.people)
    if (nick != club.people[0]) Guilds::Enroll(server, number, numberOf(nick));
  auto& guild = *Guilds::Find(server, number);
  guild.members[1]->duty = Guilds::kDeputy;
  guild.needacp = !club.isOpen;
  auto& levels = server.Rows<GuildLevellist>("guildlevellist");
  guild.level = std::min(club.level, static_cast<int>(levels.size()));
  guild.room = levels.at(static_cast<std::size_t>(guild.level - 1)).maxuser;
  guild.badges = club.badges;
  guild.icon = club.badges.back();
  constexpr int kDeepest = 1600;
  for (int given = club.level * kDeepest; auto& member : guild.members)
    member->given = std::exchange(given, given * 3 / 4);
}

void Begin(GameServer& server) {
  for (auto& club : kClubs) Gather(server, club);
}

void ReadNews(Session& me, const CS_PacketGuildNotcieRes& news) {
  if (news.type == GUILD_UPDATE_TYPE::GUILD_UPDATE_APPER) me.Ask<CS_PacketGuildMyInfoReq>(kReads);
  if (news.type == GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP) me.Ask<CS_PacketGuildSignReq>(kSignsAfter);
}

void TakeIn(Session& me, const CS_PacketGuildMyInfoRes& info) {
  if (info.duty != Guilds::kHead) return;
  for (auto& applicant : info.appuser)
    me.Ask<CS_PacketGuildAcpReq>(0, [&](auto& request) {
      request.targetsn = applicant->usersn;
      request.acp = true;
    });
}

void FollowInvitation(Session& me, const CS_PacketGuildInviteRes& invitation) {
  if (invitation.res != ret_error_code::ERROR_GUILD_INVITE_NOTICE) return;
  me.Ask<CS_PacketGuildAppReq>(kReads, [&](auto& request) {
    request.guildid = invitation.guildid;
    request.invited = true;
  });
}

// Three, and of the last few one, so that the next guild finds somebody, too.
void JoinNew(GameServer& server, int guild) {
  std::vector<Session*> free;
  for (Session* one : Inhabitants::All(server))
    if (!Guilds::Of(server, one->usersn) && one->My<Kept::Membership>().applied.empty()) free.push_back(one);
  const std::size_t count = free.size() < 2 * kJoinANewOne ? 1 : kJoinANewOne;
  for (std::size_t i = 0; i < count && !free.empty(); ++i)
    TakeAny(free)->Ask<CS_PacketGuildAppReq>(kApart * i, [&](auto& request) { request.guildid = guild; });
}

void HearOfANewOne(Session& head, const GuildFounded& news) {
  auto& server = head.server;
  server.After(kHearsOfIt, [&server, guild = news.guild] { JoinNew(server, guild); });
}

const Handlers kGuildFolk{Starts(Begin), Hears(ReadNews), Hears(TakeIn), Hears(FollowInvitation),
                          When(HearOfANewOne)};

}  // namespace

}  // namespace Server
