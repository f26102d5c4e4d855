// Founding, finding, joining and leaving guilds.
#include "client/protocol/messages/guilds.hpp"
#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/names.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/channels.hpp"
#include "server/player/open_list.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/player/requests_to_resend.hpp"
#include "server/tasks/deeds.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum GUILD_OPER;
using enum GUILD_UPDATE_TYPE;

namespace {

constexpr std::size_t kMostApplicants = 50, kMostInvited = 100;
constexpr std::size_t kMostListed = 500;  // fits into a message, even with the longest names
constexpr int kInvitationsPerMinute = 40, kInvitationsOfOne = 3, kRequestsPerMinute = 20,
              kSearchesPerMinute = 30;

template <class List>
bool Has(const List& list, int number) {
  return std::ranges::count(list, number);
}
// Compares with >= and not ==, so a guild with more members than room also counts as full.
bool IsFull(const Kept::Guild& guild) { return std::ssize(guild.members) >= guild.room; }

void RequireFreePlace(Session& player, int number, ret_error_code full) {
  auto& guild = *Guilds::Find(player.server, number);
  // Handlers may free a place, so the guild is asked again afterwards instead of keeping the first
  // result. With 30 of 30 members, the call passes if a handler removes one, and otherwise ends
  // with `full`.
  if (IsFull(guild)) Raise(player, GuildIsFull{number});
  Require(!IsFull(guild), full);
}

std::shared_ptr<GuildLiteInfo> ListEntry(GameServer& server, int number, const Kept::Guild& guild) {
  auto line = std::make_shared<GuildLiteInfo>();
  line->guildid = number;
  line->name = guild.name;
  line->shaikhnick = Guilds::HeadNick(server, guild);
  line->maxuser = guild.room;
  line->curuser = static_cast<int>(guild.members.size());
  line->level = guild.level;
  line->icon = guild.icon;
  line->needacp = guild.needacp;
  return line;
}

std::shared_ptr<GuildInfoDetail> DetailOf(GameServer& server, int number, const Kept::Guild& guild) {
  auto detail = std::make_shared<GuildInfoDetail>();
  detail->guildid = number;
  detail->name = guild.name;
  detail->notice = guild.notice;
  detail->icon = guild.icon;
  detail->level = guild.level;
  detail->exp = guild.exp;
  detail->shaikhnick = Guilds::HeadNick(server, guild);
  detail->needacp = guild.needacp;
  detail->maxuser = guild.room;
  detail->curuser = static_cast<int>(guild.members.size());
  detail->createdate = std::to_string(guild.founded);
  detail->point_canuse = guild.points;
  return detail;
}

// Duty and the points given in this guild are left to the caller, as applicants are described by
// this method too.
std::shared_ptr<GuildMemberInfo> MemberInfoOf(Session& reader, int usersn) {
  auto& server = reader.server;
  auto& membership = server.store.Get<Kept::Membership>(usersn);
  auto person = std::make_shared<GuildMemberInfo>();
  FillPlayerFields(*person, Players::Base(server, usersn));
  person->contribute_level = membership.level;
  person->contribute_point = membership.exp;
  person->isonline = server.FindPlayer(usersn) && !Relations::HasBlocked(server, usersn, reader.usersn);
  return person;
}

// Searching

std::vector<std::shared_ptr<GuildLiteInfo>> FindByName(GameServer& server, const std::string& partOfName) {
  std::vector<std::shared_ptr<GuildLiteInfo>> found;
  // `partOfName` must already be a SearchKey, as it is compared with the SearchKey of the names;
  // an empty one matches each guild. Dissolved guilds are passed over, as Find returns null for
  // them, and the result ends at 500 entries.
  for (int number : server.store.Numbers<Kept::Guild>()) {
    if (found.size() == kMostListed) break;
    SkipIfDamaged(server, [&] {
      auto* guild = Guilds::Find(server, number);
      if (guild && (partOfName.empty() || SearchKey(guild->name).find(partOfName) != std::string::npos))
        found.push_back(ListEntry(server, number, *guild));
    });
  }
  return found;
}

// Limits searches, as they read every guild.
bool MaySearch(Session& player) { return player.IsWithinRateLimit("guild search", kSearchesPerMinute, 60); }

void List(Session& player, const CS_PacketGuildListReq&, CS_PacketGuildListRes& answer) {
  // Noted before the rate limit is asked, so a player over the limit gets an empty list now but is
  // still known to have asked for it, and UpdateOpenLists can send it later.
  player.notes.Of<OpenList<Kept::Guild>>().NoteRequest();
  if (MaySearch(player)) answer.guildinfo = FindByName(player.server, "");
}

// A number or a whole name finds one guild; a part of a name, all guilds with it.
void Search(Session& player, const CS_PacketGuildSearchReq& request, CS_PacketGuildSearchRes& answer) {
  auto& server = player.server;
  const auto name = Trim(request.name);
  // A number in the request wins, and the name is then ignored. If the whole name has no owner,
  // Find returns null and the name is tried as a part of others; only that search asks the rate
  // limit. An empty name is not searched, as it would match each guild.
  const int number = request.guildid ? request.guildid : Names::FindOwner<Kept::Guild>(server.store, name);
  if (auto* guild = Guilds::Find(server, number))
    answer.guildinfo.push_back(ListEntry(server, number, *guild));
  else if (!request.guildid && !name.empty() && MaySearch(player))
    answer.guildinfo = FindByName(server, SearchKey(name));
}

void DescribeGuild(Session& player, const CS_PacketGuildInfoReq& request, CS_PacketGuildInfoRes& answer) {
  if (auto* guild = Guilds::Find(player.server, request.guildid))
    answer.guildinfo = DetailOf(player.server, request.guildid, *guild);
}

void ListApplications(Session& player, const CS_PacketGuildMyAppListReq&,
                      CS_PacketGuildMyAppListRes& answer) {
  for (int number : player.My<Kept::Membership>().applied)
    SkipIfDamaged(player.server, [&] {
      if (auto* guild = Guilds::Find(player.server, number))
        answer.guildinfo.push_back(ListEntry(player.server, number, *guild));
    });
}

void DescribeOwnGuild(Session& player, const CS_PacketGuildMyInfoReq&, CS_PacketGuildMyInfoRes& answer) {
  auto& server = player.server;
  auto& mine = player.My<Kept::Membership>();
  auto* guild = Guilds::Find(server, mine.guild);
  if (!guild) return;
  // Daily figures are stored with the day they belong to. They are compared with today and not
  // reset here, so yesterday's are shown as 0 and the records stay unchanged.
  const int today = DayOf(Now());
  auto& me = *Guilds::Member(*guild, player.usersn);
  answer.guildinfo = DetailOf(server, mine.guild, *guild);
  answer.duty = me.duty;
  answer.contribute_level = mine.level;
  answer.contribute_point = mine.exp;
  answer.contribute_cnt = mine.givenDay == today ? mine.givenTimes : 0;
  answer.signed_today = mine.signedDay == today;
  answer.join_date = std::to_string(me.joined);
  answer.point_canuse = mine.points;
  answer.icon = guild->badges;
  if (Guilds::MayAccept(server, me))
    for (int usersn : guild->applicants)
      SkipIfDamaged(server, [&] { answer.appuser.push_back(MemberInfoOf(player, usersn)); });
  for (auto& member : guild->members)
    SkipIfDamaged(server, [&] {
      // MemberInfoOf runs before emplace_back adds a line, so a member whose record is damaged is
      // left out and leaves no half-filled entry.
      auto& person = *answer.memberlist.emplace_back(MemberInfoOf(player, member->usersn));
      person.duty = member->duty;
      person.contribute_here = member->given;
      // isonline is also false for a reader whom the member has blocked; that reader gets the time
      // since `seen` instead.
      person.offlinesec = person.isonline ? 0 : Now() - member->seen;
      auto& gift = *answer.contribute_list.emplace_back(std::make_shared<GuildContributeInfo>());
      gift.nick = person.nick;
      gift.todaypoint = member->day == today ? member->givenToday : 0;
      gift.totalpoint = member->given;
    });
  for (auto& line : guild->log) {
    auto& shown = *answer.operlog.emplace_back(Renewed(server, line->usersn, *line));
    shown.icon = line->icon;  // the guild's badge, not the player's portrait
    // Sent as an age: a line logged 600 seconds ago gives 600, so the client needs no clock that
    // agrees with the server's.
    shown.date = Now() - line->date;
  }
}

// Joining

void Create(Session& player, const CS_PacketGuildCreateReq& request, CS_PacketGuildCreateRes& answer) {
  auto& server = player.server;
  const std::string name(Trim(request.name));
  Require(!player.My<Kept::Membership>().guild, ERROR_GUILD_CREATE_ALREADY);
  Require(Players::Base(server, player.usersn).level >= server.catalogue.Value("CREATE_GUILD_LEVEL"),
          ERROR_GUILD_CREATE_NO_LEVEL);
  Require(IsAllowedName(name, Guilds::kLongestName), ERROR_GUILD_MODIFY_INVALID_PARA);
  RequireReadable(request.notice, Guilds::kLongestNotice);
  Require(!Names::FindOwner<Kept::Guild>(server.store, name), ERROR_GUILD_CREATE_SAMENAME);
  // Comes after the other checks, so a refusal for the level, name or notice costs nothing.
  Wallet::Pay(player, MONEYTYPE::MCASH, server.catalogue.Value("CREATE_GUILD"), ERROR_GUILD_CREATE_NO_MONEY);
  const int number = Guilds::Found(server, player.usersn, name, request.notice, request.icon);
  answer.guildinfo = Guilds::GuildInfoFor(server, player.usersn);
  Raise(player, GuildFounded{number});
  Raise(player, LooksChanged{});
}

// Refuses an applicant to make room for a new one, but never a player whom an officer follows.
void RefuseOneApplicant(GameServer& server, int number, Kept::Guild& guild) {
  // Known means that a member who may accept applicants follows this player; a follower without
  // that right does not count.
  auto isKnown = [&](int usersn) {
    return std::ranges::any_of(guild.members, [&](auto& member) {
      return Guilds::MayAccept(server, *member) && Relations::Follows(server, member->usersn, usersn);
    });
  };
  const int first = guild.applicants[Relations::PickToDrop(server, guild.applicants, isKnown)];
  Require(first != guild.applicants.back() && !isKnown(first), ERROR_GUILD_APP_MAX_APPUSER);
  Guilds::Refuse(server, number, first);
}

// Finds the player's request or adds one dated now, so an applicant without a stored request gets
// the full term from the first look. The entries are held by shared_ptr, so the reference stays
// valid when the vector grows.
Kept::GuildRequest& RequestOf(Kept::Guild& guild, int usersn) {
  const auto found = std::ranges::find(guild.requests, usersn, &Kept::GuildRequest::usersn);
  if (found != guild.requests.end()) return **found;
  auto& request = *guild.requests.emplace_back(std::make_shared<Kept::GuildRequest>());
  request.usersn = usersn;
  request.date = Now();
  return request;
}

void RefuseOldRequests(GameServer& server, int number) {
  constexpr int kRequestStays = 30 * kDay;
  auto* guild = Guilds::Find(server, number);
  if (!guild) return;
  // Accepting, refusing and withdrawing leave the request in place; it is dropped here once its
  // player is no longer among the applicants.
  std::erase_if(guild->requests, [&](auto& each) { return !Has(guild->applicants, each->usersn); });
  for (int usersn : std::vector(guild->applicants)) {
    int& date = RequestOf(*guild, usersn).date;
    LimitDeadline(date, 0);
    // A request dated noon on the 1st is refused by the first hourly run at or after noon on the
    // 31st, with a letter text of its own. Refuse erases from applicants, which is why the loop
    // uses a copy.
    if (Now() >= date + kRequestStays) Guilds::Refuse(server, number, usersn, "server_guild_no_word");
  }
}

// If the player is invited or no approval is needed, the answer contains the guild.
void Apply(Session& player, const CS_PacketGuildAppReq& request, CS_PacketGuildAppRes& answer) {
  auto& server = player.server;
  auto& mine = player.My<Kept::Membership>();
  Require(!mine.guild, ERROR_GUILD_APP_ALREADY);
  auto* guild = Guilds::Find(server, request.guildid);
  Require(guild, ERROR_GUILD_APP_NO_GUILD);
  Require(Players::Base(server, player.usersn).level >= server.catalogue.Value("JOIN_GUILD_LEVEL"),
          ERROR_GUILD_APP_NO_LEVEL);
  // Applies to invited players too: an invitation keeps no place free.
  RequireFreePlace(player, request.guildid, ERROR_GUILD_APP_MAX_MEMBER);
  // The flag in the request is not enough; the guild's own list must still hold the player. An
  // invitation that was withdrawn, or pushed out by newer ones, no longer counts.
  const bool isInvited = request.invited && Has(guild->invited, player.usersn);
  if (isInvited || !guild->needacp) {
    // AddMember does not log, so the entry is written here, as Accept does for approved
    // applicants. It also drops the player's open applications, so this path needs none of the
    // checks below.
    Guilds::AddMember(server, request.guildid, player.usersn);
    Guilds::AddToLog(*guild, server, player.usersn, GUILD_OPER_ENTER);
    answer.guildinfo = Guilds::GuildInfoFor(server, player.usersn);
    return Raise(player, LooksChanged{});
  }
  Require(!Has(mine.applied, request.guildid), ERROR_GUILD_APP_APPING);
  Require(std::ssize(mine.applied) < server.catalogue.Value("GUILD_MAX_APP_CNT"),
          ERROR_GUILD_APP_TOOMANY_APP);
  Require(player.IsWithinRateLimit("guild application", kRequestsPerMinute, 60), ERROR_GUILD_APP_FAILED);
  // An application goes into both lists; Withdraw, Refuse and AddMember take it out of both.
  mine.applied.push_back(request.guildid);
  guild->applicants.push_back(player.usersn);
  // Set explicitly, as RequestOf may return an older request that the hourly run has not dropped
  // yet; a player who applies again would otherwise keep the old date and be refused early.
  RequestOf(*guild, player.usersn).date = Now();
  if (guild->applicants.size() > kMostApplicants) RefuseOneApplicant(server, request.guildid, *guild);
  Guilds::TellOfApplicants(server, *guild);
}

// Ends the player's application and the guild's invitation, whichever there is.
void Withdraw(Session& player, const CS_PacketGuildCancelMyAppListReq& request,
              CS_PacketGuildCancelMyAppListRes& answer) {
  answer.guildid = request.guildid;
  auto* guild = Guilds::Find(player.server, request.guildid);
  // The guild may be gone, but the number is still taken off the player's own list. One erased
  // entry in either list is enough: an invitation without an application gives 0 + 1 and passes,
  // while 0 + 0 fails.
  const auto invitations = guild ? std::erase(guild->invited, player.usersn) : 0;
  Require(std::erase(player.My<Kept::Membership>().applied, request.guildid) + invitations,
          ERROR_GUILD_CANCEL_APP_FAIL);
  if (guild && std::erase(guild->applicants, player.usersn)) Guilds::TellOfApplicants(player.server, *guild);
}

void AnswerApplicant(Session& player, const CS_PacketGuildAcpReq& request, CS_PacketGuildAcpRes& answer) {
  auto& server = player.server;
  answer.targetsn = request.targetsn;
  answer.acp = request.acp;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_ACP_NO_DUTY);
  const int number = Guilds::Of(server, player.usersn);
  Require(place.rights.JoinPermission, ERROR_GUILD_ACP_NO_DUTY);
  // If two officers answer the same applicant, the second one ends here, as the first answer took
  // the player off the list.
  Require(Has(place.guild.applicants, request.targetsn), ERROR_GUILD_ACP_NO_APP);
  if (request.acp) {
    RequireFreePlace(player, number, ERROR_GUILD_ACP_FULL);
    Guilds::Accept(server, number, request.targetsn);
  } else {
    Guilds::Refuse(server, number, request.targetsn);
  }
}

void Invite(Session& player, const CS_PacketGuildInviteReq& request, CS_PacketGuildInviteRes&) {
  auto& server = player.server;
  const int usersn = request.targetsn;
  auto place = Guilds::RequireMember(player, ERROR_GUILD_INVITE_NO_DUTY);
  Require(place.rights.Invite, ERROR_GUILD_INVITE_NO_DUTY);
  // Asks IsFull directly and so, unlike RequireFreePlace, does not raise GuildIsFull: an
  // invitation alone makes no handler free a place.
  Require(!IsFull(place.guild), ERROR_GUILD_INVITE_FULL);
  Require(Players::Exists(server, usersn) && !Guilds::Of(server, usersn) &&
              !Relations::HasBlocked(server, usersn, player.usersn),
          ERROR_GUILD_INVITE_NOTAVIABLE);
  // This check is also what allows the result of FindPlayer to be dereferenced below.
  Require(server.FindPlayer(usersn), ERROR_GUILD_INVITE_OFFLINE);
  Require(Players::Base(server, usersn).level >= server.catalogue.Value("JOIN_GUILD_LEVEL"),
          ERROR_GUILD_INVITE_NOLEVEL);
  Require(player.IsWithinRateLimit("guild invitation", kInvitationsPerMinute, 60) &&
              player.IsWithinRateLimit(Format("guild invitation of {0}", usersn), kInvitationsOfOne, 60) &&
              Relations::MayInterrupt(server, usersn, player.usersn, "guild invitations"),
          ERROR_GUILD_INVITE_FAILED);
  auto& invited = place.guild.invited;
  // Moves a repeated invitation to the end, so the list has no duplicates and a 101st entry pushes
  // out the oldest.
  std::erase(invited, usersn);
  invited.push_back(usersn);
  if (invited.size() > kMostInvited) invited.erase(invited.begin());
  // The invited player gets the same message type as the officer's answer; the code
  // ERROR_GUILD_INVITE_NOTICE marks it as the question.
  auto question = Message::New<CS_PacketGuildInviteRes>();
  question->res = ERROR_GUILD_INVITE_NOTICE;
  question->sourcesn = player.usersn;
  question->sourcenick = Players::Base(server, player.usersn).nick;
  question->guildid = Guilds::Of(server, player.usersn);
  question->guildname = place.guild.name;
  server.FindPlayer(usersn)->Send(*question);
  // Kept for ResendInvitation, in case the invited player misses the message. NoteInvitation below
  // serves another end, the letter to the officer if the player joins elsewhere.
  server.notes.Of<RequestsToResend>().Remember(usersn, player.usersn, question);
  Guilds::NoteInvitation(server, usersn, player.usersn);
}

void ResendInvitation(Session& player, const MissedMessagesRequested&) {
  constexpr double kUnnoticed = 2 * 60;  // seconds; older invitations are not repeated
  const auto question =
      player.server.notes.Of<RequestsToResend>().Latest<CS_PacketGuildInviteRes>(player.usersn, kUnnoticed);
  const auto* guild = question ? Guilds::Find(player.server, question->guildid) : nullptr;
  // The guild's list is asked again, as joining this guild or declining erases the invitation, and
  // the question would then be out of date.
  if (guild && Has(guild->invited, player.usersn)) player.Send(*question);
}

// Leaving

void Quit(Session& player, const CS_PacketGuildQuitReq&, CS_PacketGuildQuitRes&) {
  auto place = Guilds::RequireMember(player, ERROR_GUILD_QUIT_NO_GUILD);
  // A head can leave only as the last member, and Remove then dissolves the guild; so quitting
  // leaves no guild that has members but no head.
  Require(place.me.duty != Guilds::kHead || place.guild.members.size() == 1, ERROR_GUILD_QUIT_ADMIN);
  Require(!Battles::MustStayInGuild(player.server, player.usersn), ERROR_GUILD_QUIT_BATTLE);
  Guilds::Quit(player);
}

void Expel(Session& player, const CS_PacketGuildKickReq& request, CS_PacketGuildKickRes&) {
  auto place = Guilds::RequireMember(player, ERROR_GUILD_KICK_NO_DUTY);
  auto* member = Guilds::Member(place.guild, request.targetsn);
  Require(member, ERROR_GUILD_KICK_NO_BODY);
  // Strictly lower, so members can expel neither themselves nor others of the same duty.
  Require(place.rights.Expel && member->duty < place.me.duty, ERROR_GUILD_KICK_NO_DUTY);
  Guilds::Expel(player.server, request.targetsn);
}

const Handlers kJoining{
    Answer(List),
    Answer(Search),
    Answer(DescribeGuild),
    Answer(ListApplications),
    Answer(Create),
    Answer(Apply),
    Answer(Withdraw),
    Answer(DescribeOwnGuild),
    Answer(AnswerApplicant),
    Answer(Invite),
    When(ResendInvitation),
    Answer(Quit),
    Answer(Expel),
    OnServerStart([](GameServer& server) {
      Every(server, kHour, [](GameServer& server) { ForEachRecord<Kept::Guild>(server, RefuseOldRequests); });
    })};

}  // namespace

// Sends the same message as the answer of List, but without asking MaySearch, and limited per
// player instead. The list is built inside the callback, so it shows the guilds as they are when
// the callback runs, and the work of reading them is spent just on sessions that may have the list
// open.
void Guilds::UpdateOpenLists(GameServer& server) {
  constexpr double kBetweenNews = 5;
  for (Session* player : server.Players())
    if (player->notes.Of<OpenList<Kept::Guild>>().MayBeOpen())
      player->RunRateLimited("all guilds", kBetweenNews, [](Session& reader) {
        reader.Send<CS_PacketGuildListRes>(
            [&](auto& list) { list.guildinfo = FindByName(reader.server, ""); });
      });
}

}  // namespace Server
