#pragma once
// Guilds: members, and the rights of each duty. A guild has one head, and a player at most one guild.
#include "client/config/rows/guilds.hpp"
#include "client/protocol/records/guilds.hpp"
#include "server/guilds/guilds_kept.hpp"
#include "server/player/players.hpp"

namespace Server {

struct GuildFounded {  // raised for its head
  int guild;
};
struct GuildIsFull {  // raised for an applicant or the accepting officer; handlers may free a place
  int guild;
};

namespace Guilds {

constexpr auto kHead = Qm::GUILDDUTY::GUILD_DUTY_SHAIKH, kDeputy = Qm::GUILDDUTY::GUILD_DUTY_CP,
               kPlain = Qm::GUILDDUTY::GUILD_DUTY_NORMAL;
constexpr std::size_t kLongestName = 12, kLongestNotice = 100;

int Of(GameServer& server, int usersn);  // the player's guild; 0: none
std::shared_ptr<Qm::PacketGuildInfo> GuildInfoFor(GameServer& server, int usersn);  // for clients; never null
Kept::Guild* Find(GameServer& server, int number);                                  // null: not found
Kept::GuildMember* Member(Kept::Guild& guild, int usersn);                          // null: not a member
std::string HeadNick(GameServer& server, const Kept::Guild& guild);                 // returns the nick
// Returns the guild's number. `badge` must be a first-level one; any other is replaced by the default.
int Found(GameServer& server, int head, const std::string& name, const std::string& notice, int badge = 0);
void AddMember(GameServer& server, int number, int usersn);  // also drops all applications of the player
// Remembers the invitation, to notify `officer` if the player joins another guild.
void NoteInvitation(GameServer& server, int usersn, int officer);
void Accept(GameServer& server, int number, int usersn);  // accepts and notifies an applicant
// Refuses an applicant by a letter with the catalogue's text `why`.
void Refuse(GameServer& server, int number, int usersn, const char* why = "server_guild_no");
// If the guild needs no approval, accepts waiting applicants while there is room.
void AutoAcceptApplicants(GameServer& server, int number);
void Remove(GameServer& server, int usersn);  // dissolves the guild with its last member
void Quit(Session& player);                   // leaves the guild at the player's own wish
void Expel(GameServer& server, int usersn);
// Adds guild experience and points, and player contribution.
void AddContribution(GameServer& server, int usersn, int forGuild, int contribution);

// A member's guild, own record and rights. RequireMember refuses other players with the code `outside`.
struct MemberAccess {
  Kept::Guild& guild;
  Kept::GuildMember& me;
  const Qm::GuildRight& rights;
};
MemberAccess RequireMember(Session& player, Qm::ret_error_code outside);
const Qm::GuildRight* Rights(GameServer& server, Qm::GUILDDUTY duty);  // null for a duty missing in the table
bool MayAccept(GameServer& server, const Kept::GuildMember& member);
int CountWithDuty(const Kept::Guild& guild, Qm::GUILDDUTY duty);
void AddToLog(Kept::Guild& guild, GameServer& server, int usersn, Qm::GUILD_OPER what,
              const Qm::GuildOperLog& more = {});
void Tell(GameServer& server, int usersn, Qm::GUILD_UPDATE_TYPE news);  // may also raise LooksChanged
void TellAll(GameServer& server, const Kept::Guild& guild, Qm::GUILD_UPDATE_TYPE news, int but = 0);
// Makes clients reload the guild's page, which may be open.
void RefreshGuildPages(GameServer& server, const Kept::Guild& guild, int but = 0);
void UpdateOpenLists(GameServer& server);  // updates open lists of all guilds
// Notifies officers who may accept applicants, and lights their red dot while there are any.
void TellOfApplicants(GameServer& server, const Kept::Guild& guild);
// Tells an accepted or expelled player: by letter if offline, or in a room, where clients show nothing.
void SendOrMail(GameServer& server, int usersn, const std::string& guild, Qm::GUILD_UPDATE_TYPE news);

}  // namespace Guilds

}  // namespace Server
