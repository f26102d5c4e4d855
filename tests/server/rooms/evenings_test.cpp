// Tests that no player waits long, though players enter rooms at random times and keep dancing.
#include <random>

#include "client/protocol/guide_units.hpp"
#include "client/protocol/messages/account.hpp"
#include "server/rooms/rounds.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum GENDER;

namespace {

constexpr int kLongestWait = 15;  // seconds from the last "Ready" to the round

// Arrival and readiness count from the start of an evening. The guest is built first because the
// constructor's body needs his `usersn` to set the gender. `visitors` is emptied after each
// evening, so names made from an index in it would recur.
struct Visitor {
  Visitor(GameServer& server, int room, GENDER gender, int comes, int ready)
      : guest(server, Format("G{0}", server.store.Highest<Kept::Login>())),
        room(room),
        comes(comes),
        ready(ready) {
    server.Do([&] { Server::Players::Base(server, guest.usersn).gender = gender; });
  }
  Guest guest;
  int room, comes, ready;  // room number; seconds of arrival and of "Ready"
};

struct Evenings : Hall {
  int RandomNumber(int from, int to) { return std::uniform_int_distribution(from, to)(chance); }

  // Adds one to three visitors to `room`; if it is for couples, at most two of each gender.
  void AddVisitors(int room, bool areCouples, std::vector<GENDER> genders = {}) {
    // `genders` holds those already in the room and may have two entries at most, or the range of
    // the draw would be empty. A host's gender leaves room for one or two more visitors; an empty
    // list allows three.
    for (int more = RandomNumber(1, 3 - static_cast<int>(genders.size())); more > 0; --more) {
      GENDER gender = RandomNumber(0, 1) ? GENDER_MALE : GENDER_FEMALE;
      // With two men present, a third man drawn becomes a woman. The other gender cannot be full
      // as well, since no more than three people are counted here.
      if (areCouples && std::ranges::count(genders, gender) == Server::kOfEachGender)
        gender = gender == GENDER_MALE ? GENDER_FEMALE : GENDER_MALE;
      genders.push_back(gender);
      // The first factor is 0 about half the time, so many visitors come at second 0 and the rest
      // within twelve seconds. Each is ready one to nine seconds after arriving, thus at second 21
      // at the latest.
      const int comes = RandomNumber(0, 1) * RandomNumber(0, 12);
      visitors.emplace_back(server, room, gender, comes, comes + RandomNumber(1, 9));
    }
  }
  void OpenCouplesRoom() {
    // The room number is 0 until `Create` returns the real one. The host is ready from second 0
    // and counts as the first gender of his room.
    auto& host = visitors.emplace_back(server, 0, RandomNumber(0, 1) ? GENDER_MALE : GENDER_FEMALE, 0, 0);
    host.room = Create(host.guest, "", Server::kClassic, Server::kCouples);
    AddVisitors(host.room, true, {GenderOf(host)});
  }
  GENDER GenderOf(Visitor& visitor) {
    GENDER gender{};
    server.Do([&] { gender = Server::Players::Base(server, visitor.guest.usersn).gender; });
    return gender;
  }

  // Runs once a second for each visitor. `Enter` reads `number`, so that is set first. Once ready,
  // a visitor repeats both requests every second until `CheckWaitingTime` moves his `ready` into
  // the future; the answers are not checked.
  void Act(Visitor& visitor, int second) {
    if (second == visitor.comes) number = visitor.room, Enter(visitor.guest, "");
    if (second < visitor.ready) return;
    GetReady(visitor.guest);
    SendRequest<CS_PacketGameStartReq>(visitor.guest);  // only the room's master can start
  }
  // Checks that ready visitors do not wait long, and ends rounds after five seconds.
  void CheckWaitingTime(Server::Room& room, int second) {
    // The first loop finds out whether any visitor dancing here is past his "Ready", the second
    // clears the flag if another one is not. Watchers and visitors in other rooms have no
    // influence, and a room without dancing visitors is not waited for.
    bool isWaitedFor = false;
    for (Visitor& visitor : visitors)
      isWaitedFor |= room.IsDancer(visitor.guest.usersn) && second > visitor.ready;
    for (Visitor& visitor : visitors)
      isWaitedFor &= !room.IsDancer(visitor.guest.usersn) || second > visitor.ready;
    int& waited = waits[room.Number()];
    waited = isWaitedFor && room.IsWaiting() ? waited + 1 : 0;
    // Compares with exactly 16, so a long wait is reported once and not again every second after
    // it.
    EXPECT_NE(waited, kLongestWait + 1) << room.info.roomname << " at " << second;
    // Seconds are counted only while the room dances, because `||` stops at a waiting room. The
    // count runs on across rounds: rounds ended here stop at 5, 10, 15 and so on. Visitors then
    // pause for one to twelve seconds.
    if (room.IsWaiting() || ++rounds[room.Number()] % 5) return;
    Server::Rounds::EndNow(room);
    for (Visitor& visitor : visitors)
      if (visitor.room == room.Number()) visitor.ready = second + RandomNumber(1, 12);
  }
  void PassNinetySeconds() {
    for (int second = 0; second < 90; ++second) {
      // Everyone acts before the second passes, and the rooms are checked after it, so the check
      // sees what the server made of these requests.
      for (Visitor& visitor : visitors) Act(visitor, second);
      Seconds(1);
      server.Do([&] {
        for (auto* room : Server::Rooms::All(server)) CheckWaitingTime(*room, second);
      });
    }
  }

  // The fixed seed gives the same sequence of draws in each run with the same standard library, so
  // a failing evening can be repeated.
  std::mt19937 chance{3};
  std::deque<Visitor> visitors;
  std::map<int, int> waits, rounds;  // room number -> seconds waited; seconds danced
};

}  // namespace

// Each evening mixes visitors in the rooms already listed with three couples rooms opened by
// visitors. Everybody leaves before `visitors` is cleared, so that the next evening starts without
// them. Ada only reads the list.
TEST_F(Evenings, RoundsBeginSoonWithAnyMixOfPlayers) {
  for (int evening = 0; evening < 12; ++evening) {
    SCOPED_TRACE(evening);
    Seconds(15);
    for (auto& room : List(ada)) AddVisitors(room->roomno, room->teammode == Server::kCouples);
    for (int i = 0; i < 3; ++i) OpenCouplesRoom();
    PassNinetySeconds();
    for (Visitor& visitor : visitors) Leave(visitor.guest);
    visitors.clear();
  }
}

TEST_F(Evenings, ANewPlayerKeepsDancingWhileThePresentWaits) {
  NewPlayer::MeetsTheGuide(server, ada.usersn);
  Seconds(6);
  number = List(ada).front()->roomno;
  for (Guest* guest : {&ada, &ben}) EXPECT_EQ(Enter(*guest, ""), ret_error_code::ERROR_NONE);
  for (int round = 0; round < 3; ++round) {
    for (Guest* guest : {&ada, &ben}) GetReady(*guest);
    Seconds(kLongestWait);
    // Exactly one start is expected in each round, so `Heard` must hand out only what has arrived
    // since the last call.
    EXPECT_EQ(ada.Heard<CS_PacketGameStartRes>().size(), 1u) << round;
    for (Guest* guest : {&ada, &ben}) SendRequest<CS_PacketGameSyncReq>(*guest);
    SendRequest<CS_PacketGameInGameReq>(ada, [](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding = {PANJUNG::PERFECT};
    });
    // Ends the round at once, so the next pass can test the wait again without playing the song.
    server.Do([&] { Server::Rounds::EndNow(*Server::Rooms::Find(server, number)); });
  }
  const auto guides = ada.Ask<CS_PacketIntroInfoRes, CS_PacketIntroInfoReq>()->introlist;
  EXPECT_TRUE(std::ranges::count(guides, GuideUnits::kFirstShow) &&
              !std::ranges::count(guides, GuideUnits::kPresent));
}
