/*
 * Answers requests to list, follow, block and look up players, and keeps the friend lists that
 * clients have open up to date. List notes in the session that the list may be open, and later
 * pushes check that note. Arrivals, departures and room changes pass through TellFans, which sends
 * a small status message, while new looks, levels and fans send the whole list through SendList.
 * Partings send it to both sides even when no list is open. Rows of full lists and pages come from
 * FriendLists::Entry, which describes a player as seen by the one who asks.
 */
#include "server/social/friend_lists.hpp"

#include <ranges>

#include "client/protocol/distance.hpp"
#include "client/protocol/messages/friends.hpp"
#include "server/core/damaged_record.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/listener.hpp"
#include "server/player/open_list.hpp"
#include "server/player/relations.hpp"
#include "server/player/relations_kept.hpp"
#include "server/player/requests_to_resend.hpp"
#include "server/rooms/lobby.hpp"
#include "server/town/square.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kMostBlocked = 100, kPage = 50;
constexpr int kNoticesPerMinute = 10;

// Oneself and an unknown number are refused with the same error. Follow and Block call this before
// they touch any list.
void RequireAnother(Session& player, int usersn) {
  Require(usersn != player.usersn && Players::Exists(player.server, usersn), ERROR_SOCIAL_USER_NOEXIST);
}

// Updates open friend lists when a friend comes, goes, changes rooms, or dances.

void SendStatusToFans(GameServer& server, int usersn) {
  // Walks the fans, not the followed, because a player's row appears in the lists of those who
  // follow them. The status is worked out anew for each reader, as StatusOf depends on who asks.
  for (int fan : server.store.Get<Kept::Friends>(usersn).fans) {
    Session* reader = server.FindPlayer(fan);
    if (!reader || !reader->notes.Of<OpenList<Kept::Friends>>().MayBeOpen()) continue;
    auto push = Message::New<CS_PacketGetUserStatusRes>();
    push->info = {Lobby::StatusOf(*reader, usersn)};
    reader->SendBatched(*push);
  }
}

// Limits the rate: however fast a player changes rooms, fans get only the latest state.
void TellFans(GameServer& server, int usersn) {
  constexpr double kBetweenNews = 1;
  // The job keeps the number, not the Session, because the player may have left by the time it
  // runs. It looks the session up again for that reason.
  server.After(0, [&server, usersn] {  // after the current job
    Session* player = server.FindPlayer(usersn);
    // Without a session there is nothing to hold the rate limit, so the news of a departure goes
    // out at once.
    if (!player) return SendStatusToFans(server, usersn);
    player->RunRateLimited("whereabouts", kBetweenNews,
                           [](Session& me) { SendStatusToFans(me.server, me.usersn); });
  });
}

void TellArrival(Session& player, const Square::Arrived&) { TellFans(player.server, player.usersn); }
void TellLeaving(Session& player) { TellFans(player.server, player.usersn); }
void TellFansOfEntering(Room& room, Session& player) { TellFans(room.server, player.usersn); }
void TellFansOfLeaving(Room& room, int usersn) { TellFans(room.server, usersn); }
void TellFansOfAllInRoom(Room& room) {
  // Slots without baseinfo have no player whose fans could be told.
  for (auto& slot : room.slots)
    if (slot->baseinfo) TellFans(room.server, slot->baseinfo->usersn);
}

// The entry is built inside SkipIfDamaged so that one damaged record costs its own row and not the
// whole list.
void AddEntry(std::vector<std::shared_ptr<FriendInfo>>& entries, Session& asker, int usersn) {
  SkipIfDamaged(asker.server, [&] { entries.push_back(FriendLists::Entry(asker, usersn)); });
}

void FillList(Session& player, CS_PacketFriendListRes& answer) {
  auto& mine = player.My<Kept::Friends>();
  for (int usersn : mine.follows) AddEntry(answer.info, player, usersn);
  // Both counts come from the stored lists, not from the rows, so ifan_cnt can exceed the number
  // of entries when a row was skipped.
  answer.myfan_cnt = static_cast<int>(mine.fans.size());
  answer.ifan_cnt = static_cast<int>(mine.follows.size());
}

void SendList(Session& reader) {
  constexpr double kBetweenNews = 2;
  // Callers share the key "friends", so a burst of changes does not send a full list for each. The
  // list is filled inside the callback and so shows the state at the time of sending.
  reader.RunRateLimited("friends", kBetweenNews, [](Session& reader) {
    reader.Send<CS_PacketFriendListRes>([&](auto& push) { FillList(reader, push); });
  });
}

void RefreshList(GameServer& server, int usersn) {
  Session* reader = server.FindPlayer(usersn);
  if (reader && reader->notes.Of<OpenList<Kept::Friends>>().MayBeOpen()) SendList(*reader);
}

// Sends the lists, even if not open, since clients recognise friends by them; after the request's answer.
void RefreshAfterParting(GameServer& server, int one, int other) {
  for (int usersn : {one, other})
    if (Session* player = server.FindPlayer(usersn); player && !player->isInhabitant)
      player->After(0, SendList);
}

// Refreshes the lists in which this player has a row, which are those of the fans. The player's
// own list is not affected.
void RefreshListsWith(GameServer& server, int usersn) {
  for (int fan : server.store.Get<Kept::Friends>(usersn).fans) RefreshList(server, fan);
}

// The looks that friend lists show: name, picture and VIP level.
struct Card {
  std::string nick, headmd5;
  int icon = 0, vip = 0;
  bool operator==(const Card&) const = default;
};

void RefreshListsOnNewLooks(Session& player, const LooksChanged&) {
  auto& base = Players::Base(player.server, player.usersn);
  const Card card{base.nick, base.headmd5, base.icon, base.vip};
  // Stores the new card and compares the one it replaces, so a LooksChanged that leaves these four
  // fields alone sends nothing. A new session starts with an empty Card, so its first event
  // normally refreshes the fans' lists.
  if (std::exchange(player.notes.Of<Card>(), card) != card) RefreshListsWith(player.server, player.usersn);
}

void RefreshListsOnNewLevel(GameServer& server, int usersn, int levels) {
  if (levels) RefreshListsWith(server, usersn);
}

// Requests

void List(Session& player, const CS_PacketFriendListReq&, CS_PacketFriendListRes& answer) {
  // RefreshList and SendStatusToFans skip this player's session unless this note says that the
  // list may be open.
  player.notes.Of<OpenList<Kept::Friends>>().NoteRequest();
  FillList(player, answer);
}

void ListFans(Session& player, const CS_PacketFanInfoReq& request, CS_PacketFanInfoRes& answer) {
  answer.pageNo = request.pageNo;
  answer.info = FriendLists::Page(player, player.My<Kept::Friends>().fans, request.pageNo);
}

// Every check comes before AddFollower, so a refused request changes nothing. A block in either
// direction prevents following, with a different error for each.
void Follow(Session& player, const CS_PacketFriendAddReq& request, CS_PacketFriendAddRes& answer) {
  auto& server = player.server;
  const int usersn = answer.usersn = request.usersn;
  RequireAnother(player, usersn);
  auto& follows = player.My<Kept::Friends>().follows;
  Require(!Relations::Follows(server, player.usersn, usersn), ERROR_SOCIAL_FRIEND_ALREADY);
  Require(!Relations::HasBlocked(server, player.usersn, usersn), ERROR_SOCIAL_BLACKLIST_ALREADY);
  Require(!Relations::HasBlocked(server, usersn, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  // A player with 199 follows may add one more; with 200 the request is refused.
  Require(follows.size() < FriendLists::kMostFriends, ERROR_SOCIAL_FRIEND_LIMIT);
  Relations::AddFollower(server, player.usersn, usersn);
  answer.info = FriendLists::Entry(player, usersn);
  RefreshList(server, usersn);  // shows the new fan count, even without a notice
  Raise(player, BeganToFollow{usersn});
  // The follow stands even when the notice is withheld. The limit belongs to the follower, ten
  // notices in 60 seconds over all targets, and MayInterrupt is asked only within that limit.
  if (!player.IsWithinRateLimit("new fan", kNoticesPerMinute, 60) ||
      !Relations::MayInterrupt(server, usersn, player.usersn, "new fans"))
    return;
  Tell<CS_PacketFriendAddNoticeRes>(server, usersn, [&](auto& push) {
    push.usersn = player.usersn;
    push.nick = Players::Base(server, player.usersn).nick;
  });
}

void Unfollow(Session& player, const CS_PacketFriendDelReq& request, CS_PacketFriendDelRes& answer) {
  answer.usersn = request.usersn;
  // A false result means there was nothing to undo. No list is pushed here, as RefreshAfterParting
  // is registered for partings.
  Require(Relations::Unfollow(player.server, player.usersn, request.usersn), ERROR_SOCIAL_OPERATE_REPEAT);
}

void ListBlocked(Session& player, const CS_PacketBlackListReq&, CS_PacketBlackListRes& answer) {
  for (int usersn : player.My<Kept::Friends>().blocked) AddEntry(answer.info, player, usersn);
}

void Block(Session& player, const CS_PacketBlackListAddReq& request, CS_PacketBlackListAddRes& answer) {
  const int usersn = answer.usersn = request.usersn;
  RequireAnother(player, usersn);
  auto& blocked = player.My<Kept::Friends>().blocked;
  Require(!std::ranges::count(blocked, usersn), ERROR_SOCIAL_BLACKLIST_ALREADY);
  Require(blocked.size() < kMostBlocked, ERROR_SOCIAL_FAILED);
  // The change is kept in a lambda because, for a player in a room, it must happen inside
  // ChangeVisibility, which is given the room and the step that alters who sees whom. Outside a
  // room it runs directly.
  const auto block = [&] { blocked.push_back(usersn); };
  if (Room* room = Rooms::Of(player))
    Lobby::ChangeVisibility(*room, block);
  else
    block();
  // Ends following in both directions before the entry is built, so that its isfriend field shows
  // the new relation.
  Relations::UnfollowBoth(player.server, player.usersn, usersn);
  answer.info = FriendLists::Entry(player, usersn);
  // Requests between the two that still wait to be resent are dropped, or they could turn up after
  // the block.
  player.server.notes.Of<RequestsToResend>().ForgetBetween(player.usersn, usersn);
}

void Unblock(Session& player, const CS_PacketBlackListDelReq& request, CS_PacketBlackListDelRes& answer) {
  answer.usersn = request.usersn;
  // std::erase returns how many elements it removed, so 0, for a player who was not blocked, fails
  // the request.
  Require(std::erase(player.My<Kept::Friends>().blocked, request.usersn), ERROR_SOCIAL_OPERATE_REPEAT);
  if (Room* room = Rooms::Of(player)) Lobby::TellChanged(*room);
}

void Search(Session& player, const CS_PacketSearchUserReq& request, CS_PacketSearchUserRes& answer) {
  // Unlike RequireAnother, this lets players look up themselves.
  Require(Players::Exists(player.server, request.usersn), ERROR_SOCIAL_USER_NOEXIST);
  answer.info = FriendLists::Entry(player, request.usersn);
}

const Handlers kFriendLists{Answer(List),
                            Answer(ListFans),
                            Answer(Follow),
                            Answer(Unfollow),
                            Answer(ListBlocked),
                            Answer(Block),
                            Answer(Unblock),
                            Answer(Search),
                            When(TellArrival),
                            When(RefreshListsOnNewLooks),
                            OnPlayerLeaving(TellLeaving)};
const PlayerListener kRises{{.rises = RefreshListsOnNewLevel}};
const RelationListener kPartings{{.parted = RefreshAfterParting}};
const RoomListener kSteps{
    {.entered = TellFansOfEntering, .left = TellFansOfLeaving, .changesState = TellFansOfAllInRoom}};

}  // namespace

std::shared_ptr<FriendInfo> FriendLists::Entry(Session& asker, int usersn) {
  auto& base = Players::Base(asker.server, usersn);
  auto status = Lobby::StatusOf(asker, usersn);
  auto entry = std::make_shared<FriendInfo>();
  entry->usersn = usersn;
  entry->name = base.nick;
  entry->level = base.level;
  entry->gender = base.gender;
  entry->headicon = base.icon;
  entry->headiconurl = base.headurl;
  entry->md5 = base.headmd5;
  entry->viplevel = base.vip;
  entry->guildid = Guilds::Of(asker.server, usersn);
  entry->city = base.location;
  entry->photos = base.photos;
  entry->medias = base.medias;
  entry->status = status->status;
  entry->channelid = status->channelno;
  entry->roomid = status->roomno;
  // Tells whether the listed player follows the asker, not the reverse. In the asker's own friend
  // list it therefore marks mutual follows.
  entry->isfriend = Relations::Follows(asker.server, usersn, asker.usersn);
  // The next step dereferences the result of FindPlayer, so it relies on any other status meaning
  // that a session exists. Offline players keep the default position.
  if (entry->status == USER_STATUS::USER_STATUS_OFFLINE) return entry;
  if (auto place = PositionOf(asker, *asker.server.FindPlayer(usersn)))
    entry->xpos = place->x, entry->ypos = place->y;
  return entry;
}

std::optional<Vector2> FriendLists::PositionOf(Session& asker, Session& other) {
  // This is a copy, so adding the asker's place below leaves the stored offset unchanged for the
  // next asker.
  auto place = other.notes.Of<Whereabouts>().place;
  // An inhabitant with offset (0.01, 0.02) appears at (10.01, 50.02) to an asker at (10, 50). An
  // asker without a known place counts as standing at kTownCentre.
  if (place && other.isInhabitant) *place += asker.notes.Of<Whereabouts>().place.value_or(kTownCentre);
  return place;
}

std::vector<std::shared_ptr<FriendInfo>> FriendLists::Page(Session& asker, const std::vector<int>& players,
                                                           int page) {
  std::vector<std::shared_ptr<FriendInfo>> entries;
  // std::views::drop does not allow a negative count, so negative pages end here.
  if (page < 0) return entries;
  // Page 1 drops the first 50 players and takes the 51st to the 100th. A page past the end comes
  // out empty, and skipped damaged records shorten a page without drawing in players from the
  // next.
  for (int usersn : players | std::views::drop(page * kPage) | std::views::take(kPage))
    AddEntry(entries, asker, usersn);
  return entries;
}

}  // namespace Server
