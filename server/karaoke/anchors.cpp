/*
 * Runs karaoke rooms that belong to an anchor, where other players pay to have songs sung.
 * RequestSong takes the money and notes it twice: in the room's queue and in the player's
 * PaidRequests, which outlast a restart. PayOrRefund later settles the request, either crediting
 * the anchor with popularity or returning the money, and takes the sum off PaidRequests. The
 * queue's first song is the one being sung unless the room is waiting, so withdrawals and refunds
 * leave it alone during a round.
 */
#include "server/karaoke/anchors.hpp"

#include <numeric>
#include <ranges>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"
#include "server/karaoke/anchors_kept.hpp"
#include "server/media/albums.hpp"
#include "server/media/uploads.hpp"
#include "server/player/portrait.hpp"
#include "server/player/prices.hpp"
#include "server/player/relations.hpp"
#include "server/player/spending.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/lobby.hpp"
#include "server/rooms/stars_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using Karaoke::Queue;

namespace {

constexpr int kLevels = 3;
constexpr std::size_t kLongestQueue = 20;

// Kept in the notes of a room. 0 means that the room has no anchor, which is how the functions
// here recognize other rooms.
struct Studio {
  int anchor = 0;
};

int KaraokeStars(GameServer& server, int usersn) {
  int stars = 0;
  for (auto& won : server.store.Get<Kept::Stars>(usersn).won)
    if (won->gamemode == GAMEMODE::SINGLE_GAMEMODE_KSONG) stars += won->star;
  return stars;
}

// Counts performances, not different songs. With a divisor of 10, up to 9 songs give level 1, 10
// to 19 give level 2, and 20 or more give level 3.
int LevelOf(GameServer& server, int usersn) {
  auto& times = server.store.Get<Kept::Anchor>(usersn).times;
  const int sung = std::accumulate(times.begin(), times.end(), 0);
  return std::min(1 + sung / server.catalogue.Divisor("ANCHOR_SONGS_PER_LEVEL"), kLevels);
}

// The lower limit applies on reading, too, so a stored price below the catalogue's present limit
// counts as that limit.
int PriceOf(GameServer& server, int usersn) {
  return std::max(server.store.Get<Kept::Anchor>(usersn).price, server.catalogue.Value("ANCHOR_COST_limit"));
}

// Describes the anchor without a room, with the nick as the room's name. The overload for a Room
// starts from this and adds the room's details.
std::shared_ptr<AnchorInfo> AnchorInfoOf(GameServer& server, int usersn) {
  auto& base = Players::Base(server, usersn);
  auto info = std::make_shared<AnchorInfo>();
  FillPlayerFields(*info, base);
  info->id = usersn;
  info->poplevel = base.popularlevel;
  info->popexp = base.popularexp;
  info->roomname = base.nick;
  info->level = LevelOf(server, usersn);
  info->mcash = PriceOf(server, usersn);
  return info;
}

// The room must have an anchor; both callers check this first. `ismaster` tells whether the anchor
// is seated there right now.
std::shared_ptr<AnchorInfo> AnchorInfoOf(Room& room) {
  auto info = AnchorInfoOf(room.server, Anchors::Of(room));
  info->stage = room.info.stageid;
  info->ismaster = room.SlotOf(info->usersn) >= 0;
  info->curuser = room.info.curmaleuser + room.info.curfemaleuser;
  info->maxuser = room.info.maxuser;
  info->channelno = room.place.channel;
  info->roomno = room.Number();
  info->realroomname = room.info.roomname;
  return info;
}

void TellIfAnchor(Session& player, const CS_PacketAmIZhuboReq&, CS_PacketAmIZhuboRes& answer) {
  answer.iszhubo = Anchors::IsAnchor(player.server, player.usersn);
  if (!answer.iszhubo) return;
  answer.anchorinfo = AnchorInfoOf(player.server, player.usersn);
  answer.anchorinfo->channelno = player.channel;
  // A fixed number in place of a real one, as the anchor may have no open room yet.
  answer.anchorinfo->roomno = Anchors::kOwnRoom;
}

void ListRooms(Session& player, const CS_PacketAchorInfoReq&, CS_PacketAchorInfoRes& answer) {
  constexpr std::size_t kMost = 100;
  for (Room* room : Rooms::All(player.server))
    if (Anchors::Of(*room) && room->place.gameServer == player.gameServer &&
        answer.anchorinfo.size() < kMost && Lobby::IsVisible(*room, player.usersn))
      SkipIfDamaged(player.server, [&] { answer.anchorinfo.push_back(AnchorInfoOf(*room)); });
}

void TellAboutAnchor(Room& room, Session& player, const CS_PacketRoomAnchorMucicReq& request) {
  constexpr std::size_t kPhotosOnStage = 5;
  const int anchor = Anchors::Of(room);
  if (!anchor) return;
  auto& store = room.server.store;
  auto& kept = store.Get<Kept::Anchor>(anchor);
  player.Send<CS_PacketRoomAnchorMucicRes>([&](auto& answer) {
    answer.anchor_sn = request.anchor_sn;
    // The two lists match by position: `cnt[i]` tells how often `musicid[i]` was sung. The photo
    // addresses and checksums below are paired in the same way.
    answer.musicid = kept.songs;
    answer.cnt = kept.times;
    answer.anchorinfo = AnchorInfoOf(room);
    for (int photo : Albums::PhotosOf(room.server, anchor) | std::views::take(kPhotosOnStage)) {
      answer.photo_url.push_back(Uploads::UrlFor(player, photo));
      answer.photo_md5.push_back(store.Get<Kept::Upload>(photo).md5);
    }
  });
}

// Player and song together identify a request, as RequestSong refuses a second one with the same
// pair. Returns the queue's end if there is none.
auto FindRequest(Room& room, int usersn, int song) {
  return std::ranges::find_if(Queue(room),
                              [&](auto& each) { return each.usersn == usersn && each.musicid == song; });
}

// All requirements come before the payment, so a refused request costs nothing. The anchor must be
// seated in the room, and must not have blocked the player.
void RequestSong(Room& room, Session& player, const CS_PacketAchorAddsongReq& request) {
  constexpr int kTimes = 10, kSeconds = 5;
  const int anchor = Anchors::Of(room);
  Require(room.SlotOf(anchor) >= 0, ERROR_ANCHOR_ADD_SONG_NOMASTER);
  Require(!Relations::HasBlocked(room.server, anchor, player.usersn), ERROR_SOCIAL_BLACKLIST_EXIST);
  Require(FindRequest(room, player.usersn, request.musicid) == Queue(room).end(),
          ERROR_ANCHOR_ADD_SONG_ALREADY);
  Require(Karaoke::Song(room.server, request.musicid), ERROR_OPERATE_FAILED);
  Require(Queue(room).size() < kLongestQueue, kSongListFull);
  Require(player.IsWithinRateLimit("request", kTimes, kSeconds), ERROR_ROOM_ACTION_CD);
  AnchorSong song;
  song.musicid = request.musicid;
  song.usersn = player.usersn;
  song.nick = Players::Base(room.server, player.usersn).nick;
  song.sec = Now();
  // Anchors request for free in their own room. The price is stored with the song, so a later
  // SetPrice changes neither the refund nor the popularity for it.
  song.mcash = player.usersn == anchor ? 0 : PriceOf(room.server, anchor);
  Prices::RequireShown(request.price, song.mcash);
  Spending::PayRefundable(player, MONEYTYPE::MCASH, song.mcash, ERROR_ANCHOR_ADD_SONG_NOMONEY);
  // Survives a restart, unlike the queue. After two requests at 30 this holds 60; once one is
  // settled, 30 remain, and RefundOldRequests would return just these.
  player.My<Kept::PaidRequests>().diamonds += song.mcash;
  Queue(room).push_back(song);
  room.Tell<CS_PacketAchorAddsongRes>([&](auto& push) {
    push.musicid = song.musicid;
    push.usersn = song.usersn;
    push.nick = song.nick;
  });
}

// Settles the request and tells the room, but leaves the queue alone: the callers erase the song
// afterwards. `by` is the player who caused the removal.
void Refund(Room& room, const AnchorSong& song, int by) {
  Anchors::PayOrRefund(room, song, false);
  room.Tell<CS_PacketAchorDelsongRes>([&](auto& push) {
    push.musicid = song.musicid;
    push.usersn = song.usersn;
    push.by = by;
  });
}

void WithdrawSong(Room& room, Session& player, const CS_PacketAchorDelsongReq& request) {
  auto song = FindRequest(room, request.usersn, request.musicid);
  // Both the player who requested the song and the anchor may withdraw it.
  Require(Anchors::Of(room) && (player.usersn == request.usersn || player.usersn == Anchors::Of(room)),
          ERROR_OPERATE_FAILED);
  Require(song != Queue(room).end(), ERROR_SOCIAL_OPERATE_REPEAT);
  Require(room.IsWaiting() || song != Queue(room).begin(), kSongHasBegun);
  // Must come before erasing, since it reads the song through the iterator.
  Refund(room, *song, player.usersn);
  Queue(room).erase(song);
}

void SetPrice(Room& room, Session& player, const CS_PacketAchorSetPriceReq& request) {
  constexpr int kTimes = 3, kSeconds = 5;
  auto& values = room.server.catalogue;
  Require(Anchors::Of(room) == player.usersn, ERROR_OPERATE_FAILED);
  Require(player.IsWithinRateLimit("price", kTimes, kSeconds), ERROR_ROOM_ACTION_CD);
  // The upper limit grows with the anchor's level: level 2 looks up "ANCHOR_COST_2". The lower
  // limit is the same for all levels.
  Require(request.mcash >= values.Value("ANCHOR_COST_limit") &&
              request.mcash <= values.Value(Format("ANCHOR_COST_{0}", LevelOf(room.server, player.usersn))),
          ERROR_ANCHOR_SET_PRICE_INVALID);
  player.My<Kept::Anchor>().price = request.mcash;
  player.Send<CS_PacketAchorSetPriceRes>([&](auto& answer) { answer.mcash = request.mcash; });
  // The others get the new price marked as a notice; the anchor has already received a plain
  // answer.
  room.Tell<CS_PacketAchorSetPriceRes>(
      [&](auto& push) {
        push.mcash = request.mcash;
        push.res = ERROR_ANCHOR_SET_PRICE_NOTICE;
      },
      &player);
}

// Refunds the requests of a player who leaves. The current song is settled when it ends.
void RefundRequests(Room& room, int usersn) {
  if (!Anchors::Of(room)) return;
  auto& queue = Queue(room);
  // Moves the leaver's songs to the end and keeps the others in order. If A leaves during a round
  // with the queue A B A C, the first A stays, the rest becomes B C A, and the last A is refunded
  // and erased.
  const auto hers = std::ranges::stable_partition(queue.begin() + (room.IsWaiting() ? 0 : 1), queue.end(),
                                                  [=](auto& song) { return song.usersn != usersn; });
  for (auto& song : hers) Refund(room, song, usersn);
  queue.erase(hers.begin(), hers.end());
}

// If somebody other than the anchor leaves, just that player's requests are refunded. If the
// anchor leaves, all waiting requests are refunded and the room is emptied.
void CloseWithAnchor(Room& room, int usersn) {
  if (Anchors::Of(room) != usersn) return RefundRequests(room, usersn);
  // Settles without the messages that Refund sends, as everybody is about to be kicked anyway.
  // During a round, the current song stays in the queue.
  for (auto& queue = Queue(room); std::ssize(queue) > (room.IsWaiting() ? 0 : 1); queue.pop_back())
    Anchors::PayOrRefund(room, queue.back(), false);
  // Kicks in a later job, so that the room does not close while it is still handling the anchor's
  // departure.
  room.After(0, [](Room& room) {
    std::vector<int> slots = room.DancerSlots();  // a copy, as kicking the last player closes the room
    for (int slot : slots) Rooms::Kick(room, slot);
  });
}

// Refreshes the lobby's list of anchors' rooms.
void RefreshLobby(Room& room) {
  if (Anchors::Of(room)) Lobby::SimulateRequestForAll(room.server, *Message::New<CS_PacketAchorInfoReq>());
}

// Sends singers their anchor status, in a later job since the new stars are counted in this one.
void TellNewAnchors(Room& room, std::vector<std::shared_ptr<PacketRecord>>& records) {
  // Stars won in these rooms can lift a singer over the limit in IsAnchor, so the client learns of
  // it without asking.
  if (room.info.roomkind != ROOMKIND::ROOMKIND_KTV) return;
  for (auto& record : records)
    if (Session* singer = room.server.FindPlayer(record->usersn)) singer->Ask<CS_PacketAmIZhuboReq>(0);
}

// Refunds requests from before a restart: no room is saved, so they will not be sung.
void RefundOldRequests(GameServer& server) {
  ForEachRecord<Kept::PaidRequests>(server, [](GameServer& server, int usersn) {
    // Sets the sum to 0 while reading it, so the next start does not pay it out again.
    Wallet::Give(server, usersn, MONEYTYPE::MCASH,
                 std::exchange(server.store.Get<Kept::PaidRequests>(usersn).diamonds, 0));
  });
}

const RoomListener kStudios{{.left = CloseWithAnchor, .closes = RefreshLobby, .roundEnds = TellNewAnchors}};
const Handlers kAnchors{OnServerStart(RefundOldRequests),
                        Answer(TellIfAnchor),
                        Answer(ListRooms),
                        InRoom<CS_PacketRoomAnchorMucicRes>(TellAboutAnchor),
                        InRoom<CS_PacketAchorAddsongRes>(RequestSong),
                        InRoom<CS_PacketAchorDelsongRes>(WithdrawSong),
                        InRoom<CS_PacketAchorSetPriceRes>(SetPrice)};

}  // namespace

// Appointed anchors stay so whatever their stars. For others the stars are compared anew on each
// call, so a change of the limit in the catalogue takes effect at once.
bool Anchors::IsAnchor(GameServer& server, int usersn) {
  return server.store.Get<Kept::Anchor>(usersn).appointed ||
         KaraokeStars(server, usersn) >= server.catalogue.Value("ANCHOR_STARS");
}

void Anchors::Appoint(GameServer& server, int usersn) {
  server.store.Get<Kept::Anchor>(usersn).appointed = true;
}

int Anchors::Of(Room& room) { return room.notes.Of<Studio>().anchor; }

int Anchors::Price(Room& room) { return PriceOf(room.server, Of(room)); }

// Returns the room that the player already leads and is in, if there is one, so asking again does
// not open a second. Otherwise opens a karaoke room with the player in slot 0.
Room& Anchors::OpenRoom(Session& player) {
  GameServer& server = player.server;
  Require(IsAnchor(server, player.usersn), ERROR_ROOMENTER_FIELD_NOT_EXIST);
  if (Room* open = Rooms::FindByPlayer(server, player.usersn); open && Of(*open) == player.usersn)
    return *open;
  PacketRoomInfo settings;
  settings.roomname = server.catalogue.Text("server_room_anchor", Players::Base(server, player.usersn).nick);
  const bool isSenior = LevelOf(server, player.usersn) == kLevels;  // such rooms show the anchor's lag
  settings.roomkind = isSenior ? ROOMKIND::ROOMKIND_ANCHOR_SENIOR : ROOMKIND::ROOMKIND_ANCHOR;
  settings.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
  settings.diff = Choices::kEasy;
  settings.stageid = server.catalogue.Value("KARAOKE_STAGE");
  Room& room = Rooms::Open(server, Place::Of(player), settings);
  // Must be set before RefreshLobby, which does nothing for a room without an anchor.
  room.notes.Of<Studio>().anchor = player.usersn;
  Rooms::Seat(room, player, 0);
  RefreshLobby(room);
  return room;
}

// Call this once per request; the caller removes it from the queue. Returns the popularity that
// the anchor gained, which is 0 for refunds and free songs.
int Anchors::PayOrRefund(Room& room, const AnchorSong& request, bool wasSung) {
  GameServer& server = room.server;
  // Done in both cases: once settled, the request must not be refunded again after a restart.
  server.store.Get<Kept::PaidRequests>(request.usersn).diamonds -= request.mcash;
  if (!wasSung) {
    if (request.mcash) Wallet::Give(server, request.usersn, MONEYTYPE::MCASH, request.mcash);
    return 0;
  }
  // Counted as spent only now, since until the song was sung the payment could still be returned.
  if (request.mcash) Spending::Count(server, request.usersn, MONEYTYPE::MCASH, request.mcash);
  const int popularity = request.mcash * server.catalogue.Value("SING_MONEY_POPULAR");
  if (popularity) Experience::GivePopularity(server, Of(room), popularity);
  auto& kept = server.store.Get<Kept::Anchor>(Of(room));
  // `songs` and `times` run in parallel. With songs 7, 9 and times 3, 1, a first performance of
  // song 12 gets index 2; resizing adds a 0, and the times become 3, 1, 1. Free songs count as
  // well, and so raise the level in LevelOf.
  const auto index = std::ranges::find(kept.songs, request.musicid) - kept.songs.begin();
  if (index == std::ssize(kept.songs)) kept.songs.push_back(request.musicid);
  kept.times.resize(kept.songs.size());
  ++kept.times[index];
  return popularity;
}

}  // namespace Server
