// Tests a phone that sleeps while the server goes on.
#include "client/model/items/item.hpp"
#include "client/pay/riches.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/signing_in.hpp"

namespace {

using namespace Qm;

struct AppPauses : Playing {
  Guest ada{server, "Ada"};
  bool hasNewSocket = false;
  // Once true, the flag stays true, so a test must reset it before the step it watches.
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [this](Args news) { hasNewSocket |= news.Get<bool>(1, false); }};

  // Runs `meanwhile` while the app is paused and before time moves, so what it sends is as old as
  // the whole pause when the app wakes. No frame runs in between.
  void PauseApp(double seconds, const std::function<void()>& meanwhile = [] {}) {
    World::Pause(true);
    meanwhile();
    Time::Turn(seconds);
    // Do waits for its job, so the server gets a turn at the new time before the app wakes.
    server.Do([] {});
    World::Pause(false);
  }
  void SendInvitation() {
    ada.Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {usersn}; });
  }
};

}  // namespace

TEST_F(AppPauses, OfMoreThanAMinuteLeadToAReconnect) {
  ada.Send<CS_PacketRoomCreateReq>([](auto& room) {
    room.roomname = "Late", room.passwd = "sesame";
    room.gamemode = GAMEMODE::SINGLE_GAMEMODE_TAIKO, room.musicid = 20021;
  });
  PauseApp(600, [&] { SendInvitation(); });
  Until("a new line", [&] { return hasNewSocket; }, 3);
  Seconds(3);
  EXPECT_FALSE(Sees("RoomAcceptInviteWindow")) << "that was ten minutes ago";

  hasNewSocket = false;
  // Stays below the minute that leads to a new line, so this invitation still arrives.
  PauseApp(50, [&] { SendInvitation(); });
  WaitFor("RoomAcceptInviteWindow");
  EXPECT_FALSE(hasNewSocket);
  PauseApp(50);
  Until("the end of its time", [&] { return !Sees("RoomAcceptInviteWindow"); }, 1);
}

// The phone may sleep at each step of the reconnect.
TEST_F(AppPauses, MayHappenDuringAReconnect) {
  constexpr int kWayBack = 30;  // frames that a reconnect takes at most
  // Runs 15 rounds, with 0, 2, 4 up to 28 frames, so that the long pause meets the reconnect at a
  // different step each time.
  for (int frames = 0; frames < kWayBack; frames += 2) {
    server.CutLines();
    Seconds(0.1);
    PauseApp(1);  // on waking, the client notices that it is disconnected
    Frames(frames);
    // Reset only here, so that a line gained before the long pause does not count.
    hasNewSocket = false;
    PauseApp(100);
    Until("a new line", [&] { return hasNewSocket && !Sees("ReconnectServerWindow"); }, 10);
  }
}

TEST_F(AppPauses, DoNotInterruptSigningIn) {
  constexpr double kNap = 20;  // seconds; longer than any request's timeout
  for (int frames : {5, 10}) {
    SignInAs(*this, ada.usersn);
    Frames(frames);
    PauseApp(kNap);
    Until("the square", [&] { return Sees("CommunityWindow") && !Sees("/TopUI/Loading/Picture"); }, 60);
  }
}

// Simulates a machine so slow that game time falls behind the clock.
TEST_F(AppPauses, CountersFollowTheClockThoughFramesAreSlow) {
  constexpr double kLongFrame = 4;
  // Covers the time in frames of 4 s: 20 minutes are 300 frames. The cast drops a remainder below
  // one frame.
  auto wait = [&](int seconds) { Frames(static_cast<int>(seconds / kLongFrame), kLongFrame); };
  const auto hearts = [] { return RoleManager::Instance().SelfData()->Tili; };
  server.Do([&] {
    Server::Hearts::Take(server, usersn, 5);
    Server::Mail::Send(server, usersn, {}, "Hello");
  });
  const int period = Helper::GetGlobalConfig("HEART_GROWUP_SEC");
  // The client must have heard of the loss first, or `before` would hold the old count.
  Until("fewer hearts", [&] { return hearts() < Helper::GetGlobalConfig("MAX_HEART"); });
  const int before = hearts();
  // The 60 s allow for delay, and must not complete a second period.
  wait(period + 60);
  EXPECT_EQ(hearts(), before + 1);

  Tap("CommunityWindow/BottomRight/Email");
  int id = 0;
  // The newest mail's number is part of its row's path in the window.
  server.Do([&] { id = server.store.Get<Kept::Mailbox>(usersn).last; });
  const std::string age =
      Format("Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid/{0}/background/time", id);
  // atoi reads the number at the start and ignores the words behind it.
  const auto minutes = [&] { return std::atoi(Text(age).c_str()); };
  const int first = minutes();
  wait(20 * 60);
  EXPECT_EQ(minutes(), first + 20) << Text(age);
}

TEST_F(AppPauses, KeepTheCarouselInStepWithTheClock) {
  constexpr float kDegreesPerSecond = 9;
  Node* carousel = World::Find("muma1");
  const Quaternion before = carousel->LocalRotation();
  PauseApp(10);
  Frames(1);
  // In 10 s the carousel turns 90 degrees, and the tolerance is one second's turn, 9 degrees. The
  // inverse leaves only the rotation made since `before`.
  EXPECT_NEAR(glm::degrees(glm::angle(glm::inverse(before) * carousel->LocalRotation())),
              10 * kDegreesPerSecond, kDegreesPerSecond);
}
