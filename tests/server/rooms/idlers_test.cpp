// Tests groups with an idle player: in locked and open rooms, before and after a dance.
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// One combination of conditions; each test of `IdleFriend` runs with all four.
struct Evening {
  bool isLocked, hasDanced;
};

struct IdleFriend : Hall, testing::WithParamInterface<Evening> {
  // Ada opens a room, and `others` join it. They dance a round if `hasDanced`.
  void FillRoom(std::initializer_list<Guest*> others) {
    // The same password serves for creating and entering. `Create` also sets `number`, on which
    // each `Enter` below depends.
    const std::string password = GetParam().isLocked ? kPassword : "";
    Create(ada, password);
    for (Guest* guest : others) {
      EXPECT_EQ(Enter(*guest, password), ERROR_NONE);
      GetReady(*guest);
    }
    if (!GetParam().hasDanced) return;
    Seconds(15);  // until inhabitants join an open room
    EXPECT_EQ(Start(ada), ERROR_NONE);
    std::vector<Guest*> dancers(others);
    // Ada is not among `others`, but she dances too: without her the later requests would cover
    // only the guests who joined.
    dancers.push_back(&ada);
    for (Guest* guest : dancers) SendRequest<CS_PacketGameSyncReq>(*guest);
    Seconds(5);
    // All dancers report the end, then the loop polls once a second until the room waits again.
    // Only then do the tests' own times begin.
    for (Guest* guest : dancers)
      SendRequest<CS_PacketGameEndReq>(*guest, [](auto& request) { request.score = 100; });
    while (Info().state != FIELD_STATE::FIELD_STATE_WAIT) Seconds(1);
    Seconds(8);  // the dancers read their results
  }
  bool HasDancerSlot(Guest& guest) {
    bool dances = false;
    server.Do([&] { dances = Server::Rooms::Find(server, number)->IsDancer(guest.usersn); });
    return dances;
  }
  // `Heard` hands out messages once, so a second call would not see the same push again.
  bool HasMadeWay(Guest& guest) {
    return std::ranges::any_of(guest.Heard<CS_PacketEnterAudienceSlotRes>(),
                               [](auto& push) { return push->hasMadeWay; });
  }
};

}  // namespace

TEST_P(IdleFriend, BecomesAWatcherAfterNinetySeconds) {
  FillRoom({&ben, &cleo});
  // Repeats Ben's "Ready" and withdraws Cleo's, so both are in the same state whether or not
  // `FillRoom` let them dance.
  GetReady(ben);
  SendRequest<CS_PacketRoomReadyReq>(cleo, [](auto& request) { request.ready = false; });
  // Ada touches the screen at seconds 0, 20, 40 and 60, so she does not count as an idle master
  // herself. Cleo still has her slot at second 80 and has lost it at 95, which puts the limit of
  // ninety seconds between the checks.
  for (int time = 0; time < 80; time += 20) {
    TouchScreen(ada);
    Seconds(20);
  }
  EXPECT_TRUE(HasDancerSlot(cleo));
  Seconds(15);
  EXPECT_FALSE(HasDancerSlot(cleo));
  EXPECT_TRUE(HasMadeWay(cleo)) << "her client can say why";
  EXPECT_TRUE(HasDancerSlot(ben));

  // Cleo may take her dancer slot back and is not sent away again at once for her earlier
  // idleness.
  EXPECT_EQ((cleo.Ask<CS_PacketEnterUserSlotRes, CS_PacketEnterUserSlotReq>()->res), ERROR_NONE);
  Seconds(20);
  EXPECT_TRUE(HasDancerSlot(cleo)) << "she has time to get ready";
}

TEST_P(IdleFriend, GetsTimeAgainAfterReturningToTheRoom) {
  FillRoom({&ben, &cleo});
  GetReady(ben);
  SendRequest<CS_PacketRoomReadyReq>(cleo, [](auto& request) { request.ready = false; });
  // Closes the slots behind those of the dancers, so there is no place for a watcher. Cleo then
  // has to enter the room again instead of only changing slots.
  for (int slot = Server::kDancerSlots; slot < std::ssize(Slots(ada)); ++slot)
    SendRequest<CS_PacketOperateSlotReq>(ada, [&](auto& request) {
      request.slot = slot;
      request.operate = static_cast<int>(OPERATION::OPERATION_CLOSE);
    });
  Seconds(95);
  EXPECT_FALSE(HasDancerSlot(cleo));
  EXPECT_EQ(Enter(cleo, GetParam().isLocked ? kPassword : ""), ERROR_NONE);
  // After returning she keeps the slot for at least 20 seconds but loses it by second 35. She gets
  // new time, though less than the first ninety seconds.
  Seconds(20);
  EXPECT_TRUE(HasDancerSlot(cleo));
  Seconds(15);
  EXPECT_FALSE(HasDancerSlot(cleo));
}

TEST_P(IdleFriend, BecomesAWatcherWhenOnlyTheMasterWaits) {
  FillRoom({&ben});
  SendRequest<CS_PacketRoomReadyReq>(ben, [](auto& request) { request.ready = false; });
  // The touch at second 60 restarts Ben's ninety seconds: he still dances at 140 and no longer at
  // 155, with the limit at 150. Ada's touch shows that somebody is waiting for him.
  Seconds(60);
  for (Guest* guest : {&ada, &ben}) TouchScreen(*guest);
  Seconds(80);
  EXPECT_TRUE(HasDancerSlot(ben)) << "he is there";
  Seconds(15);
  EXPECT_FALSE(HasDancerSlot(ben));
}

TEST_P(IdleFriend, KeepsTheSlotWhileNoPlayerWaits) {
  FillRoom({&ben});
  // Nobody touches the screen and Ben is not ready, so even 200 seconds, more than twice the usual
  // limit, do not cost him his slot.
  SendRequest<CS_PacketRoomReadyReq>(ben, [](auto& request) { request.ready = false; });
  Seconds(200);
  EXPECT_TRUE(HasDancerSlot(ben)) << "the host is silent, too";
}

TEST_P(IdleFriend, HandsOverTheRoomAsItsMaster) {
  FillRoom({&ben, &cleo});
  for (Guest* guest : {&ben, &cleo}) GetReady(*guest);
  const auto [isLocked, hasDanced] = GetParam();
  // An open room waits 90 seconds, a locked one 120 after a dance and 300 before the first. The
  // checks come 10 seconds before and 15 after the limit. Ben, who entered before Cleo, must be
  // the new master.
  const int patience = !isLocked ? 90 : hasDanced ? 120 : 300;  // seconds until an idle master is replaced
  Seconds(patience - 10);
  EXPECT_EQ(Info().mastersn, ada.usersn);
  Seconds(25);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  EXPECT_TRUE(HasMadeWay(ada));
  EXPECT_EQ(Start(ben), ERROR_NONE);
}

INSTANTIATE_TEST_SUITE_P(Evenings, IdleFriend,
                         testing::Values(Evening{false, false}, Evening{false, true}, Evening{true, false},
                                         Evening{true, true}));

// The master's connection may end right after a touch, and the client may notice the loss late.
TEST_F(Hall, AnActiveMasterKeepsTheRoomDespiteALateOrLostReport) {
  // Runs 3 x 3 x 4 = 36 cases. A hanging connection is noticed 50 seconds after the touch, and the
  // client is back five seconds after the loss is noticed. `kAtLongest` ends a case in which the
  // room is not handed over.
  constexpr int kPatience = 90, kPingsEvery = 30, kNoticed = 50, kReconnects = 5, kAtLongest = 300;
  enum class Connection { Stays, Ends, Hangs };
  Guest dora(server, "Dora");
  for (Connection connection : {Connection::Stays, Connection::Ends, Connection::Hangs})
    for (int touch : {40, 61, 89})
      for (int firstPing : {0, 10, 20, 29}) {
        SCOPED_TRACE(
            Format("connection {0}, touch {1}, ping {2}", static_cast<int>(connection), touch, firstPing));
        Create(ada);
        for (Guest* guest : {&ben, &cleo, &dora}) {
          EXPECT_EQ(Enter(*guest), ERROR_NONE);
          GetReady(*guest);
        }
        // `lost` is when pings stop, `noticed` when the server learns of it. They are equal if the
        // connection ends, but 50 seconds apart if it hangs. If it stays, both lie at second 300,
        // which the loop does not reach.
        const int lost = connection == Connection::Stays ? kAtLongest : touch,
                  noticed = connection == Connection::Hangs ? touch + kNoticed : lost;
        int touched = 0, handedOn = 0;
        for (int now = 0; !handedOn && now < kAtLongest; ++now) {
          if (now == touch) touched = now;
          if (now == noticed) Disconnect(ada);
          if (now == noticed + kReconnects) {
            Reconnect();
            EXPECT_EQ(Enter(ada), ERROR_NONE);
          }
          // A ping due in the second of the touch is lost with the connection. With touch 40 and
          // pings at 10, 40 and 70, the connection ends at 40 and is back at 45. The ping at 70
          // then reports 30 untouched seconds, which points back to 40.
          const bool isConnected = now < lost || now > noticed + kReconnects;
          if (isConnected && now % kPingsEvery == firstPing) Ping(ada, now - touched);
          Seconds(1);
          if (Info().mastersn != ada.usersn) handedOn = now;
        }
        // For a touch at 40 the room must change hands between 129 and 161: ninety seconds of
        // patience, up to one ping interval more, and a second of tolerance on either side. If it
        // is not handed over, `handedOn` stays 0 and fails here.
        EXPECT_GE(handedOn, touch + kPatience - 1);
        EXPECT_LE(handedOn, touch + kPatience + kPingsEvery + 1);
        for (Guest* guest : {&ada, &ben, &cleo, &dora}) Leave(*guest);
      }
}

TEST_F(Hall, ASilentMasterOfThreeHandsOverATeamRoom) {
  Create(ada, kPassword, Server::kDrum, Server::kTeams);
  for (Guest* guest : {&ben, &cleo}) {
    EXPECT_EQ(Enter(*guest), ERROR_NONE);
    GetReady(*guest);
  }
  // The room is locked and nobody has danced, so the long patience of 300 seconds applies. The new
  // master must also be able to start a team round in a room that three people entered.
  Seconds(310);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  Seconds(10);
  EXPECT_EQ(Start(ben), ERROR_NONE);
}
