#pragma once
// Guilds: who belongs to which, and what each duty may do. A guild has one head, and a player one guild at
// most.
#include "client/config/rows/guilds.hpp"
#include "client/protocol/records/guilds.hpp"
#include "server/guilds/guilds_kept.hpp"
#include "server/player/players.hpp"

namespace Server {

struct GuildFounded {  // raised for its head
  int guild;
};
struct GuildIsFull {  // raised for whoever wants to join it; somebody may leave it then
  int guild;
};

namespace Guilds {

constexpr auto kHead = Qm::GUILDDUTY::GUILD_DUTY_SHAIKH, kDeputy = Qm::GUILDDUTY::GUILD_DUTY_CP,
               kPlain = Qm::GUILDDUTY::GUILD_DUTY_NORMAL;
constexpr std::size_t kLongestName = 12, kLongestNotice = 100;

int Of(GameServer& server, int usersn);                                        // 0: none
std::shared_ptr<Qm::PacketGuildInfo> Summary(GameServer& server, int usersn);  // for others; never absent
Kept::Guild* Find(GameServer& server, int number);                             // or none
Kept::GuildMember* Member(Kept::Guild& guild, int usersn);                     // or none
std::string HeadOf(GameServer& server, const Kept::Guild& guild);              // the nick
// Gives its number. It begins with one badge of a first level: the usual one, unless `badge` is another.
int Found(GameServer& server, int head, const std::string& name, const std::string& notice, int badge = 0);
void Enroll(GameServer& server, int number, int usersn);  // and forgets where else he has applied
// So that he hears of it when somebody else's guild has been faster.
void NoteInvitation(GameServer& server, int usersn, int officer);
void Accept(GameServer& server, int number, int usersn);  // an applicant, who is told so
// Ends an application, by a letter with the text named `why`.
void Refuse(GameServer& server, int number, int usersn, const char* why = "server_guild_no");
// An open guild leaves nobody outside who has applied before, so long as there is room.
void AcceptWhoWaits(GameServer& server, int number);
void Remove(GameServer& server, int usersn);  // the last one takes the guild with him
void Quit(Session& player);                   // of his own will
void Expel(GameServer& server, int usersn);
// Experience and points for the guild, and as much of his contribution.
void Earn(GameServer& server, int usersn, int forGuild, int contribution);

// For handlers. Each refuses with the code that it is given.
struct Place {
  Kept::Guild& guild;
  Kept::GuildMember& me;
  const Qm::GuildRight& rights;
};
Place PlaceOf(Session& player, Qm::ret_error_code outside);
const Qm::GuildRight* Rights(GameServer& server, Qm::GUILDDUTY duty);  // none for a duty that the table lacks
bool TakesPeopleIn(GameServer& server, const Kept::GuildMember& member);
int MembersWith(const Kept::Guild& guild, Qm::GUILDDUTY duty);
void Write(Kept::Guild& guild, GameServer& server, int usersn, Qm::GUILD_OPER what,
           const Qm::GuildOperLog& more = {});
void Tell(GameServer& server, int usersn, Qm::GUILD_UPDATE_TYPE news);  // his looks may have changed, too
void TellAll(GameServer& server, const Kept::Guild& guild, Qm::GUILD_UPDATE_TYPE news, int but = 0);
// They ask anew for what the guild's page shows, which may be open.
void TellMembers(GameServer& server, const Kept::Guild& guild, int but = 0);
void TellReaders(GameServer& server);  // of the list of all guilds
// Those who may take people in, after each change of who waits, and when a place becomes free. Their dot is
// on as long as somebody waits.
void TellOfficers(GameServer& server, const Kept::Guild& guild);
// Whom it has taken in, or expelled: by letter when he is away, or in a room, where clients say nothing.
void TellOrWrite(GameServer& server, int usersn, const std::string& guild, Qm::GUILD_UPDATE_TYPE news);

}  // namespace Guilds

}  // namespace Server
