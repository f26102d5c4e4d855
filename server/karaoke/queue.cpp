// A singing room's queue, in karaoke with one waiting song per player, and the seats on its stage.
#include "client/protocol/messages/karaoke.hpp"
#include "server/core/results.hpp"
#include "server/karaoke/anchors.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using namespace Karaoke;

namespace {

// Kept in `room.notes` by type, so each room has its own queue, reached through Karaoke::Queue.
struct SongQueue {
  std::vector<AnchorSong> songs;
};

bool HasSingingTurns(const Room& room) { return room.info.roomkind == ROOMKIND::ROOMKIND_KTV; }

// Anchors' rooms get whole entries, copied so that the message does not share them with the queue.
// Karaoke rooms get two parallel lists: `usersn[i]` chose `musicid[i]`.
std::shared_ptr<Message> DescribeQueue(Room& room) {
  if (Anchors::Of(room)) {
    auto list = Message::New<CS_PacketAchorSonglistRes>();
    for (auto& song : Queue(room)) list->songlist.push_back(std::make_shared<AnchorSong>(song));
    return list;
  }
  auto list = Message::New<CS_PacketRoomSonglistRes>();
  for (auto& song : Queue(room)) {
    list->usersn.push_back(song.usersn);
    list->musicid.push_back(song.musicid);
  }
  return list;
}

template <class Request>
void List(Room& room, Session& player, const Request&) {
  player.Send(*DescribeQueue(room));
}

// Removes one waiting song of `owner` and tells the room; does nothing if there is none. It relies
// on the karaoke rule that the first entry belongs to the singer while a song runs.
void RemoveSong(Room& room, int owner, int by, bool hasMadeWay = false) {
  auto& queue = Queue(room);
  // Used as an offset of 0 or 1. With player 7 singing and the queue 7, 9, 7, the search starts at
  // the second entry and removes the last one.
  const bool isSinging = owner == Singer(room);  // the current song stays
  const auto song = std::ranges::find(queue.begin() + isSinging, queue.end(), owner, &AnchorSong::usersn);
  if (song == queue.end()) return;
  queue.erase(song);
  room.Tell<CS_PacketRoomDeleteSongRes>([&](auto& push) {
    push.usersn = owner;
    push.operte_usersn = by;
    push.isnext = isSinging;
    push.hasMadeWay = hasMadeWay;
  });
}

// The songs and seats share this one allowance: SelectSong, TakeSeat, SeatGuest and
// OpenOrCloseSeat all draw on "karaoke".
bool IsWithinChangeLimit(Session& player) {
  constexpr int kTimes = 10, kSeconds = 5;
  return player.IsWithinRateLimit("karaoke", kTimes, kSeconds);
}

// Replaces the player's waiting song, if any; the current song stays.
void SelectSong(Room& room, Session& player, const CS_PacketRoomSelectSongReq& request) {
  if (!HasSingingTurns(room) || !Song(room.server, request.song) || !IsWithinChangeLimit(player)) return;
  auto& queue = Queue(room);
  // During a song the first entry is being sung and must not change. A singer who chooses again
  // therefore gets a second entry: A becomes A, A.
  auto waiting = queue.begin() + (Singer(room) ? 1 : 0);
  if (auto own = std::ranges::find(waiting, queue.end(), player.usersn, &AnchorSong::usersn);
      own != queue.end()) {
    // Changed in place, so the player keeps their position in the queue. The room gets the whole
    // queue instead of the message for an added song.
    own->musicid = request.song;
    return TellQueue(room);
  }
  auto& entry = queue.emplace_back();
  entry.musicid = request.song;
  entry.usersn = player.usersn;
  room.Tell<CS_PacketRoomSelectSongRes>([&](auto& push) {
    push.usersn = player.usersn;
    push.song = request.song;
  });
}

void DeleteSong(Room& room, Session& player, const CS_PacketRoomDeleteSongReq& request) {
  // A request without a player means the sender's own song. Only the master may name somebody
  // else.
  const int owner = request.usersn ? request.usersn : player.usersn;
  if (!HasSingingTurns(room) || (owner != player.usersn && player.usersn != room.info.mastersn)) return;
  RemoveSong(room, owner, player.usersn);
}

// Seats. The first is the master's.

bool IsGuestSeat(const Room& room, EPOS pos) {
  return pos > EPOS::E_MASTER && static_cast<int>(pos) < std::ssize(room.info.ktvpos);
}

// Sends a move as two messages, since clients do not clear a player's old seat by themselves.
template <class Push>
void Reseat(Room& room, int slot, EPOS pos) {
  // Seats hold slot numbers, not player numbers. All checks come before the first change, so a
  // refused move leaves the seats and the clients as they were.
  auto& seats = room.info.ktvpos;
  Require(room.PlayerIn(slot), kTheyHaveLeft);
  Require(seats.front() != slot && (pos == EPOS::E_OBSERVE || IsGuestSeat(room, pos)), ERROR_OPERATE_FAILED);
  // Closed seats fail here too, as does the seat that the player already has.
  Require(pos == EPOS::E_OBSERVE || seats[static_cast<int>(pos)] == kFreeSeat, kSomebodyWasQuicker);
  auto tell = [&](EPOS now) {
    room.Tell<Push>([&](auto& push) {
      push.slot = slot;
      push.pos = now;
    });
  };
  // Only a slot that has a seat is announced as leaving it. If slot 5 moves from seat 1 to seat 2,
  // the room hears E_OBSERVE and then 2; if it comes from the audience, it hears only 2.
  if (std::ranges::count(seats, slot)) tell(EPOS::E_OBSERVE);
  std::ranges::replace(seats, slot, kFreeSeat);
  if (pos == EPOS::E_OBSERVE) return;
  seats[static_cast<int>(pos)] = slot;
  tell(pos);
}

void TakeSeat(Room& room, Session& player, const CS_PacketRoomSetPosReq& request) {
  // In an anchor's room, players may step down by themselves, but only the anchor seats them,
  // through SeatGuest.
  const bool mayChoose = HasSingingTurns(room) || (Anchors::Of(room) && request.pos == EPOS::E_OBSERVE);
  Require(mayChoose, ERROR_OPERATE_FAILED);
  Require(IsWithinChangeLimit(player), ERROR_ROOM_ACTION_CD);
  Reseat<CS_PacketRoomSetPosRes>(room, room.SlotOf(player.usersn), request.pos);
}

void SeatGuest(Room& room, Session& player, const CS_PacketAchorShowReq& request) {
  Require(Anchors::Of(room) == player.usersn, ERROR_OPERATE_FAILED);
  // The slot may have passed to another player since the anchor's client sent this, so a player
  // number, if given, must still match.
  Require(!request.usersn || room.PlayerIn(request.slot) == request.usersn, kTheyHaveLeft);
  Require(IsWithinChangeLimit(player), ERROR_ROOM_ACTION_CD);
  Reseat<CS_PacketAchorShowRes>(room, request.slot, request.pos);
}

void OpenOrCloseSeat(Room& room, Session& player, const CS_PacketOperateDisplayReq& request) {
  if (room.info.mastersn != player.usersn || !IsGuestSeat(room, request.ktvpos) ||
      !IsWithinChangeLimit(player))
    return;
  int& seat = room.info.ktvpos[static_cast<int>(request.ktvpos)];
  // A seat with somebody in it can be neither opened nor closed; closing it would overwrite the
  // slot number of its occupant.
  if (seat != kFreeSeat && seat != kClosedSeat) return;
  seat = request.open ? kFreeSeat : kClosedSeat;
  room.Tell<CS_PacketOperateDisplayRes>([&](auto& push) {
    push.ktvpos = request.ktvpos;
    push.open = request.open;
  });
}

// Removes the waiting song of a player who leaves. RemoveSinger ends the current one.
void RemoveSongOf(Room& room, int usersn) {
  // Works before or after RemoveSinger: before, the leaving singer is passed over here; after,
  // their songs are already gone and RemoveSong finds nothing.
  if (HasSingingTurns(room) && Singer(room) != usersn) RemoveSong(room, usersn, usersn);
}

const RoomListener kForgetting{{.left = RemoveSongOf}};
const Handlers kQueue{InRoom<CS_PacketRoomSonglistRes>(List<CS_PacketRoomSonglistReq>),
                      InRoom<CS_PacketAchorSonglistRes>(List<CS_PacketAchorSonglistReq>),
                      InRoom<CS_PacketRoomSelectSongRes>(SelectSong),
                      InRoom<CS_PacketRoomDeleteSongRes>(DeleteSong),
                      InRoom<CS_PacketRoomSetPosRes>(TakeSeat),
                      InRoom<CS_PacketRoomSetPosRes>(SeatGuest),
                      InRoom<CS_PacketOperateDisplayRes>(OpenOrCloseSeat)};

}  // namespace

// The result points into the server's own rows and is not a copy. Songs can close while they wait,
// so Start looks them up again.
const KSongInfo* Karaoke::Song(GameServer& server, int id) {
  auto& songs = server.Rows<KSongInfo>("ksong");
  auto found = std::ranges::find(songs, id, &KSongInfo::id);
  return found != songs.end() && found->isopen ? &*found : nullptr;
}

std::vector<AnchorSong>& Karaoke::Queue(Room& room) { return room.notes.Of<SongQueue>().songs; }
void Karaoke::TellQueue(Room& room) { room.Tell(*DescribeQueue(room)); }
// The final `true` sets `hasMadeWay` in the message, which tells a skipped singer's song from one
// that was deleted.
void Karaoke::SkipSinger(Room& room, int singer, int by) { RemoveSong(room, singer, by, true); }

}  // namespace Server
