// Inhabitants in singing rooms. While a real player is there, they take seats, queue songs now and then, sing
// in turn, like songs, and pay real players who are anchors for songs. A singer who does not start is
// skipped; where a real player is master, only if others want to sing and the singer is silent. Masters and
// guests: server/rooms/regulars.cpp.
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/matches.hpp"
#include "engine/base/random.hpp"
#include "server/core/chance.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/rooms/idlers.hpp"
#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;
using namespace Karaoke;

namespace {

// Seconds.
constexpr double kLooksEvery = 1, kLetsPeopleChoose = 40, kClearsThroat = 10, kWishes = 25, kPatience = 30,
                 kFriendsPatience = 120, kPatienceLater = 15;  // after a first skip
constexpr int kLikesOneLineIn = 8;

struct SingingState {
  double quietSince = 0;  // time of the latest song's end, real player's arrival or inhabitant's choice
  bool isWatched = false;
  int called = 0;  // real player who is due while others wait
  double calledSince = 0;
  std::set<int> passedOver;  // skipped singers, until they sing
};

void ChooseSong(Room& room, Session& me) {
  const int song = PickRandom(room.server.Rows<KSongInfo>("ksong")).id;
  if (Anchors::Of(room)) return me.Ask<CS_PacketAchorAddsongReq>(0, [&](auto& ask) { ask.musicid = song; });
  me.Ask<CS_PacketRoomSelectSongReq>(0, [&](auto& ask) { ask.song = song; });
}

// Gives `fan` the missing diamonds to request a song: the anchor earns popularity, not diamonds.
void PayForSong(Room& room, Session& fan) {
  const int price = Anchors::Price(room), owned = Players::Base(room.server, fan.usersn).mcash;
  if (owned < price) Wallet::Give(room.server, fan.usersn, MONEYTYPE::MCASH, price - owned);
  ChooseSong(room, fan);
}

// Keeps one seat free for real players: an inhabitant who is not singing steps down.
void FreeASeat(Room& room) {
  auto& seats = room.info.ktvpos;
  if (Anchors::Of(room) || std::ranges::count(seats, kFreeSeat)) return;
  for (int slot : std::vector(seats.begin() + 1, seats.end()))
    if (room.PlayerIn(slot) && room.sessions[slot] && room.sessions[slot]->isInhabitant &&
        room.PlayerIn(slot) != Singer(room))
      return room.sessions[slot]->Ask<CS_PacketRoomSetPosReq>(0,
                                                              [](auto& ask) { ask.pos = EPOS::E_OBSERVE; });
}

void TakeFreeSeat(Room& room, Session& me) {
  auto& seats = room.info.ktvpos;
  auto free = std::ranges::find(seats, kFreeSeat);
  if (Anchors::Of(room) || std::ranges::count(seats, room.SlotOf(me.usersn)) ||
      std::ranges::count(seats, kFreeSeat) < 2)
    return;
  me.Ask<CS_PacketRoomSetPosReq>(0, [&](auto& ask) { ask.pos = static_cast<EPOS>(free - seats.begin()); });
}

void SkipSilentSinger(Room& room) {
  auto isPerson = [](Session* one) { return one && !one->isInhabitant; };
  const int next = Queue(room).empty() ? 0 : Queue(room).front().usersn;
  Session *singer = room.server.FindPlayer(next), *host = room.server.FindPlayer(room.info.mastersn);
  const bool isCalled = room.IsWaiting() && !Anchors::Of(room) && isPerson(singer) && host &&
                        (!isPerson(host) || Queue(room).size() > 1) &&
                        std::ranges::count_if(room.sessions, isPerson) > 1;
  SingingState& evening = room.notes.Of<SingingState>();
  if (const int called = isCalled ? next : 0; std::exchange(evening.called, called) != called)
    evening.calledSince = Time::Real();
  evening.passedOver.erase(Singer(room));
  const double patience = evening.passedOver.contains(next) ? kPatienceLater : kPatience;
  const double since = Time::Real() - evening.calledSince;
  if (!isCalled ||
      (isPerson(host) ? Idlers::SecondsSilent(room, next, since) < kFriendsPatience : since < patience))
    return;
  evening.passedOver.insert(next);
  SkipSinger(room, next, isPerson(host) ? next : host->usersn);  // never in a real master's name
  const auto speaker =
      std::ranges::find_if(room.sessions, [](auto* one) { return one && one->isInhabitant; });
  if (speaker == room.sessions.end()) return;
  (*speaker)->Ask<CS_PacketChatRoomReq>(0, [&](auto& ask) {
    ask.content =
        room.server.catalogue.Text("server_talk_passed_over", Players::Base(room.server, next).nick);
  });
}

void UpdateRoom(Room& room) {
  SkipSilentSinger(room);
  const int anchor = Anchors::Of(room);
  std::vector<Session*> singers, fans;
  bool hasListeners = false;
  for (Session* one : room.sessions) {
    if (one && !one->isInhabitant) hasListeners = true;
    if (one && one->isInhabitant) (!anchor || one->usersn == anchor ? singers : fans).push_back(one);
  }
  if (hasListeners) FreeASeat(room);
  double& quietSince = room.notes.Of<SingingState>().quietSince;
  if (!hasListeners || !room.IsWaiting()) quietSince = Time::Real();
  if (!room.IsWaiting()) return;

  const double quiet = Time::Real() - quietSince;
  if (singers.empty()) {  // a real anchor, or no inhabitants
    if (fans.empty() || !Queue(room).empty() || quiet < kWishes) return;
    quietSince = Time::Real();
    return PayForSong(room, *PickRandom(fans));
  }
  Session& somebody = *PickRandom(singers);
  TakeFreeSeat(room, somebody);
  if (Queue(room).empty()) {
    if (quiet < kLetsPeopleChoose) return;
    quietSince = Time::Real();
    return ChooseSong(room, somebody);
  }
  auto next = std::ranges::find(singers, anchor ? anchor : Queue(room).front().usersn, &Session::usersn);
  if (next != singers.end() && quiet >= kClearsThroat) (*next)->Ask<CS_PacketGameStartReq>(0);
}

// Delays the inhabitants' next song when a player enters.
void DelayNextSong(Room& room, Session& player) {
  if (!room.IsForSinging()) return;
  SingingState& evening = room.notes.Of<SingingState>();
  if (!player.isInhabitant) evening.quietSince = Time::Real();
  if (!std::exchange(evening.isWatched, true)) room.Every([](Room&) { return kLooksEvery; }, UpdateRoom);
}

void LikeSong(Session& me, const CS_PacketGameInGameRes& push) {
  Room* room = Rooms::Of(me);
  if (!room || !Singer(*room) || Singer(*room) == me.usersn || Anchors::Of(*room) || !push.echo->combo)
    return;
  if (Random(0, kLikesOneLineIn) == 0) me.Ask<CS_PacketRoomPraiseReq>(0);
}

const RoomListener kWelcoming{{.entered = DelayNextSong}};
const Handlers kSingers{OnInhabitantMessage(LikeSong)};

}  // namespace

}  // namespace Server
