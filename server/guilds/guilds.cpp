/*
 * Keeps guilds and their members, and spreads news of changes by messages, letters and red dots. A
 * membership is stored twice, as the number in the player's Kept::Membership and as an entry in
 * the guild's member list; AddMember and Remove change both, and code that dereferences Find() or
 * Member() relies on their agreement. Applications are likewise held by player and guild. Joining
 * runs through AddMember, leaving through Remove, which goes on to Dissolve or to
 * AutoAcceptApplicants.
 */
#include "server/guilds/guilds.hpp"

#include "client/protocol/messages/guilds.hpp"
#include "server/chat/talk.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/names.hpp"
#include "server/player/levels.hpp"
#include "server/player/listener.hpp"
#include "server/player/mail_if_disconnected.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr int kFirstNumber = 1001, kFirstBadge = 1001;
constexpr std::size_t kLongestLog = 60;

Kept::Membership& MembershipOf(GameServer& server, int usersn) {
  return server.store.Get<Kept::Membership>(usersn);
}

void SendLetter(GameServer& server, int usersn, const std::string& guild, const char* text,
                const std::string& about = {}) {
  PacketNoteInfoLite head;
  head.type = NOTE_TYPE::NOTE_TYPE_GUILD;
  head.titile = server.catalogue.Text("server_guild_title", guild);
  Mail::Send(server, usersn, head, server.catalogue.Text(text, about.empty() ? guild : about));
}

struct Invitations {  // guild invitations of the latest minutes
  struct Invitation {
    int usersn = 0, officer = 0;
    double sentAt = 0;
  };
  std::vector<Invitation> sent;
};

// Tells officers with open invitations that the player joined another guild.
void TellOtherInviters(GameServer& server, int number, int usersn) {
  auto& sent = server.notes.Of<Invitations>().sent;
  // Iterates over a copy, as letters are sent while the loop runs. Erasing from `invited` also
  // serves as a filter: if two officers of one guild invited the player, the first entry erases
  // the invitation and the second finds nothing, so one letter goes out. An officer who has no
  // guild by now gives null and is skipped.
  for (auto& one : std::vector(sent)) {
    const int other = one.usersn == usersn ? Guilds::Of(server, one.officer) : 0;
    auto* guild = Guilds::Find(server, other);
    if (!guild || other == number || !std::erase(guild->invited, usersn)) continue;
    SendLetter(server, one.officer, guild->name, "server_guild_elsewhere",
               Players::Base(server, usersn).nick);
  }
  std::erase_if(sent, [&](auto& one) { return one.usersn == usersn; });
}

void UpdateRedDot(GameServer& server, const Kept::Guild& guild, const Kept::GuildMember& member) {
  const bool isOn = Guilds::MayAccept(server, member) && !guild.applicants.empty();
  (isOn ? Dots::Light : Dots::Clear)(server, member.usersn, REDPOINT::REDPOINT_GUILD);
}

struct Visit {
  bool isTold = false;
};

void NoteArrival(Session& player, const Square::Arrived&) {
  auto& server = player.server;
  auto* guild = Guilds::Find(server, Guilds::Of(server, player.usersn));
  if (!guild) return Dots::Clear(server, player.usersn, REDPOINT::REDPOINT_GUILD);
  auto& me = *Guilds::Member(*guild, player.usersn);
  me.seen = Now();
  UpdateRedDot(server, *guild, me);
  // The first arrival of a session refreshes the other members' pages; later ones just update the
  // time and the dot, as exchange then returns true.
  if (!std::exchange(player.notes.Of<Visit>().isTold, true))
    Guilds::RefreshGuildPages(server, *guild, player.usersn);
}

void Dissolve(GameServer& server, int number) {
  auto& guild = server.store.Get<Kept::Guild>(number);
  // Refuse looks the guild up by Find, which needs the name, and erases from applicants; so this
  // runs on a copy and before the record is emptied.
  for (int usersn : std::vector(guild.applicants)) Guilds::Refuse(server, number, usersn);
  Names::Release<Kept::Guild>(server.store, guild.name, number);
  guild = {};
  guild.founded = Now();  // keeps the number in use, as battles may still name it
  Guilds::UpdateOpenLists(server);
}

void AddChatListeners(Session& player, const GuildListeners& event) {
  auto* guild = Guilds::Find(player.server, Guilds::Of(player.server, player.usersn));
  if (!guild) return;
  for (auto& member : guild->members) event.players.push_back(member->usersn);
}

void NoteDeparture(Session& player) {
  auto* guild = Guilds::Find(player.server, Guilds::Of(player.server, player.usersn));
  if (!guild) return;
  Guilds::Member(*guild, player.usersn)->seen = Now();
  Guilds::RefreshGuildPages(player.server, *guild, player.usersn);
}

void CountDeed(GameServer& server, int usersn, Deed deed, int times) {
  if (deed != Deed::Dance && deed != Deed::Sing) return;
  if (auto* guild = Guilds::Find(server, Guilds::Of(server, usersn)))
    (deed == Deed::Dance ? guild->dances : guild->songs) += times;
}

void AddGuildInfo(GameServer& server, int usersn, PacketUserInfo& info) {
  // Set first, so that the info is an empty record and not null if a damaged record cuts the
  // lookup below short.
  info.guildinfo = std::make_shared<PacketGuildInfo>();
  SkipIfDamaged(server, [&] { info.guildinfo = Guilds::GuildInfoFor(server, usersn); });
}

const DeedListener kTogether{{.counted = CountDeed}};
const PlayerListener kMembers{{.isShown = AddGuildInfo}};
const Handlers kGuilds{When(AddChatListeners), When(NoteArrival), OnPlayerLeaving(NoteDeparture),
                       OnServerStart(Names::ReserveLookalikes<Kept::Guild>)};

}  // namespace

int Guilds::Of(GameServer& server, int usersn) { return MembershipOf(server, usersn).guild; }

// Found() creates a guild by Get on a new number, so having a record proves nothing; a name that
// is not empty does. Numbers below 1001, such as the 0 of a player without a guild, are rejected
// before the store is touched, which lets callers chain Find and Of.
Kept::Guild* Guilds::Find(GameServer& server, int number) {
  if (number < kFirstNumber) return nullptr;
  auto& guild = server.store.Get<Kept::Guild>(number);
  return guild.name.empty() ? nullptr : &guild;
}

Kept::GuildMember* Guilds::Member(Kept::Guild& guild, int usersn) {
  auto found = std::ranges::find(guild.members, usersn, &Kept::GuildMember::usersn);
  return found == guild.members.end() ? nullptr : found->get();
}

std::string Guilds::HeadNick(GameServer& server, const Kept::Guild& guild) {
  std::string nick;
  for (auto& member : guild.members)
    if (member->duty == kHead)
      SkipIfDamaged(server, [&] { nick = Players::Base(server, member->usersn).nick; });
  return nick;
}

std::shared_ptr<PacketGuildInfo> Guilds::GuildInfoFor(GameServer& server, int usersn) {
  auto info = std::make_shared<PacketGuildInfo>();
  auto& mine = MembershipOf(server, usersn);
  auto* guild = Find(server, mine.guild);
  if (!guild) return info;
  info->guildid = mine.guild;
  info->guildname = guild->name;
  info->guildduty = Member(*guild, usersn)->duty;
  info->icon = guild->icon;
  info->guild_level = guild->level;
  info->guild_exp = guild->exp;
  info->contribute_level = mine.level;
  info->contribute_point = mine.exp;
  info->shaikhnick = HeadNick(server, *guild);
  info->notice = guild->notice;
  info->cur_cnt = static_cast<int>(guild->members.size());
  info->max_cnt = guild->room;
  return info;
}

int Guilds::Found(GameServer& server, int head, const std::string& name, const std::string& notice,
                  int badge) {
  // The first guild gets 1001, later ones the number above the highest. Dissolved guilds keep
  // their records, so their numbers are not given out again.
  const int number = std::max(server.store.Highest<Kept::Guild>() + 1, kFirstNumber);
  auto& guild = server.store.Get<Kept::Guild>(number);
  // Must be set before AddMember, whose Find returns null for a guild without a name.
  guild.name = name;
  guild.notice = notice;
  // Accepts a number ending in 001 that the table lists: 3001 stays if it is there, while 3002
  // leaves 2 and the default 0 leaves 0, so both become 1001.
  const bool isFirst =
      badge % 1000 == 1 && std::ranges::count(server.Rows<GuildBadge>("guildbadge"), badge, &GuildBadge::id);
  guild.icon = isFirst ? badge : kFirstBadge;
  guild.badges = {guild.icon};
  guild.level = 1;
  guild.needacp = true;
  guild.room = server.Rows<GuildLevellist>("guildlevellist").at(0).maxuser;
  guild.founded = Now();
  Names::Reserve<Kept::Guild>(server.store, name, number);
  AddToLog(guild, server, head, GUILD_OPER::GUILD_OPER_CREATE);
  AddMember(server, number, head);
  // AddMember enters players as kPlain, so the head's duty can only be set afterwards.
  Member(guild, head)->duty = kHead;
  return number;
}

void Guilds::NoteInvitation(GameServer& server, int usersn, int officer) {
  constexpr double kAtOnce = 2 * 60;  // seconds for which invitations are remembered
  auto& sent = server.notes.Of<Invitations>().sent;
  // Drops expired entries, and an earlier one of the same officer and player, so that a pair has
  // one entry with the latest time. An invitation sent at 1000 expires once the clock passes 1120.
  std::erase_if(sent, [&](auto& one) {
    return one.sentAt < Time::Real() - kAtOnce || (one.usersn == usersn && one.officer == officer);
  });
  sent.push_back({usersn, officer, Time::Real()});
}

// The caller must make sure that the player has no guild and that a place is free; nothing here
// checks it.
void Guilds::AddMember(GameServer& server, int number, int usersn) {
  auto& mine = MembershipOf(server, usersn);
  // Empties the player's list first and walks the old one, taking the player off the applicants of
  // those guilds, this one included. Numbers that Find does not know are skipped.
  for (int other : std::exchange(mine.applied, {}))
    if (auto* guild = Find(server, other)) {
      std::erase(guild->applicants, usersn);
      TellOfApplicants(server, *guild);
    }
  mine.guild = number;
  mine.level = std::max(mine.level, 1);
  auto& guild = *Find(server, number);
  std::erase(guild.invited, usersn);
  TellOtherInviters(server, number, usersn);
  auto& member = *guild.members.emplace_back(std::make_shared<Kept::GuildMember>());
  member.usersn = usersn;
  member.duty = kPlain;
  member.joined = member.seen = Now();
  RefreshGuildPages(server, guild, usersn);
  Deeds::Count(server, usersn, Deed::JoinGuild);
}

void Guilds::Accept(GameServer& server, int number, int usersn) {
  auto& guild = *Find(server, number);
  AddMember(server, number, usersn);
  AddToLog(guild, server, usersn, GUILD_OPER::GUILD_OPER_ENTER);
  SendOrMail(server, usersn, guild.name, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
}

void Guilds::AutoAcceptApplicants(GameServer& server, int number) {
  auto& guild = *Find(server, number);
  if (guild.needacp) return;
  // Accept erases from applicants, hence the copy. The room is compared again for each applicant:
  // with 28 members, 30 places and 5 applicants, two enter and three keep waiting.
  for (int usersn : std::vector(guild.applicants))
    if (std::ssize(guild.members) < guild.room)
      SkipIfDamaged(server, [&] { Accept(server, number, usersn); });
}

void Guilds::Refuse(GameServer& server, int number, int usersn, const char* why) {
  auto& guild = *Find(server, number);
  // Both sides go together; a number left in `applied` would still count towards the player's
  // limit and block a new application to this guild.
  std::erase(guild.applicants, usersn);
  std::erase(MembershipOf(server, usersn).applied, number);
  TellOfApplicants(server, guild);
  SendLetter(server, usersn, guild.name, why);
}

void Guilds::Remove(GameServer& server, int usersn) {
  // Of returns 0 from here on, so callers that need the guild must fetch it before. The player
  // must be in a guild, as the result of Find is dereferenced.
  const int number = std::exchange(MembershipOf(server, usersn).guild, 0);
  auto& guild = *Find(server, number);
  std::erase_if(guild.members, [&](auto& member) { return member->usersn == usersn; });
  Dots::Clear(server, usersn, REDPOINT::REDPOINT_GUILD);
  if (guild.members.empty()) return Dissolve(server, number);
  RefreshGuildPages(server, guild, usersn);
  AutoAcceptApplicants(server, number);
  if (!guild.applicants.empty())
    TellOfApplicants(server, guild);  // officers may accept one in the free place
}

void Guilds::Quit(Session& player) {
  auto& server = player.server;
  // Logged before Remove, after which the guild could not be found through the player.
  AddToLog(*Find(server, Of(server, player.usersn)), server, player.usersn, GUILD_OPER::GUILD_OPER_LEAVE);
  Remove(server, player.usersn);
  Raise(player, LooksChanged{});
}

void Guilds::Expel(GameServer& server, int usersn) {
  auto& guild = *Find(server, Of(server, usersn));
  AddToLog(guild, server, usersn, GUILD_OPER::GUILD_OPER_KICK);
  Remove(server, usersn);
  SendOrMail(server, usersn, guild.name, GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK);
}

void Guilds::AddContribution(GameServer& server, int usersn, int forGuild, int contribution) {
  auto& mine = MembershipOf(server, usersn);
  auto& guild = *Find(server, mine.guild);
  guild.points += forGuild;
  auto& levels = server.Rows<GuildLevellist>("guildlevellist");
  AddPoints(guild.level, guild.exp, forGuild, static_cast<int>(levels.size()),
            [&](int level) { return levels.at(static_cast<std::size_t>(level - 1)).exp; });

  mine.points += contribution;
  AddPoints(mine.level, mine.exp, contribution, server.Rows<int>("contributelevellist"));

  auto& member = *Member(guild, usersn);
  // The daily sum is reset by the first contribution of a new day, not at midnight, so readers
  // must compare `day` before they use givenToday.
  if (SetToToday(member.day)) member.givenToday = 0;
  member.given += contribution;
  member.givenToday += contribution;
  RefreshGuildPages(server, guild, usersn);
}

// Also refuses a member whose duty has no row in the table. The references returned point into the
// guild's record, and `me` must not be used once the member is removed.
Guilds::MemberAccess Guilds::RequireMember(Session& player, ret_error_code outside) {
  auto* guild = Find(player.server, Of(player.server, player.usersn));
  Require(guild, outside);
  auto& me = *Member(*guild, player.usersn);
  const auto* rights = Rights(player.server, me.duty);
  Require(rights, outside);
  return {*guild, me, *rights};
}

const GuildRight* Guilds::Rights(GameServer& server, GUILDDUTY duty) {
  auto& rows = server.Rows<GuildRight>("guildright");
  auto row = std::ranges::find(rows, static_cast<int>(duty), &GuildRight::duty);
  return row == rows.end() ? nullptr : &*row;
}

bool Guilds::MayAccept(GameServer& server, const Kept::GuildMember& member) {
  const auto* rights = Rights(server, member.duty);
  return rights && rights->JoinPermission;
}

int Guilds::CountWithDuty(const Kept::Guild& guild, GUILDDUTY duty) {
  return static_cast<int>(std::ranges::count(guild.members, duty, [](auto& member) { return member->duty; }));
}

void Guilds::AddToLog(Kept::Guild& guild, GameServer& server, int usersn, GUILD_OPER what,
                      const GuildOperLog& more) {
  auto line = std::make_shared<GuildOperLog>(more);
  line->usersn = usersn;
  line->nick = Players::Base(server, usersn).nick;
  line->oper = what;
  line->date = Now();
  // Newest first. A call adds one line, so dropping one from the end is enough to keep the log at
  // 60.
  guild.log.insert(guild.log.begin(), line);
  if (guild.log.size() > kLongestLog) guild.log.pop_back();
}

void Guilds::Tell(GameServer& server, int usersn, GUILD_UPDATE_TYPE news) {
  Session* player = server.FindPlayer(usersn);
  if (!player) return;
  player->Send<CS_PacketGuildNotcieRes>([&](auto& push) { push.type = news; });
  if (news != GUILD_UPDATE_TYPE::GUILD_UPDATE_APPER) Raise(*player, LooksChanged{});
}

void Guilds::TellAll(GameServer& server, const Kept::Guild& guild, GUILD_UPDATE_TYPE news, int but) {
  for (auto& member : guild.members)
    if (member->usersn != but) Tell(server, member->usersn, news);
}

void Guilds::RefreshGuildPages(GameServer& server, const Kept::Guild& guild, int but) {
  constexpr double kBetweenNews = 2;
  UpdateOpenLists(server);
  for (auto& member : guild.members) {
    Session* player = server.FindPlayer(member->usersn);
    if (!player || player->isInhabitant || member->usersn == but) continue;
    player->RunRateLimited("guild members", kBetweenNews, [](Session& player) {
      Tell(player.server, player.usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_APPER);
    });
  }
}

void Guilds::TellOfApplicants(GameServer& server, const Kept::Guild& guild) {
  // The dot is updated for each member, as UpdateRedDot also clears it for those who have no right
  // to accept; the news goes just to those who have it.
  for (auto& member : guild.members) {
    UpdateRedDot(server, guild, *member);
    if (MayAccept(server, *member)) Tell(server, member->usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_APPER);
  }
}

void Guilds::SendOrMail(GameServer& server, int usersn, const std::string& guild, GUILD_UPDATE_TYPE news) {
  const bool isOut = news == GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK;
  // Copies the guild's name, as the letter may be written after this call has returned, when the
  // caller's string may be gone. Only the server is held by reference.
  const auto write = [=, &server] {
    SendLetter(server, usersn, guild, isOut ? "server_guild_out" : "server_guild_yes");
  };
  Tell(server, usersn, news);
  Session* player = server.FindPlayer(usersn);
  // An online player outside a room is left to MailIfDisconnected; one who is offline or in a room
  // gets the letter at once.
  player && !player->room ? MailIfDisconnected(*player, write) : write();
}

}  // namespace Server
