/*
 * Checks what the client does when the app is put away and comes back. In a room, pausing and
 * resuming must each send the server one message. At karaoke, three kinds of absence must each end
 * in one event that tells the seconds away, and in a microphone that records again.
 */
#include "client/protocol/messages/voice.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"

TEST_F(InRoom, TheRoomIsNotifiedWhenTheAppPausesAndResumes) {
  Create({.password = "1234"});
  for (bool away : {true, false}) {
    World::Pause(away);
    Until("the word", [&] {
      auto told = server.Received<Qm::CS_PacketHoutaiReq>();
      return !told.empty() && told.back()->houtai == away;
    });
  }
  // The waits above look at the last message only, so it takes this count to notice repeats.
  EXPECT_EQ(server.Received<Qm::CS_PacketHoutaiReq>().size(), 2u);
}

// Microphone permissions may have changed while the client was suspended. Computers sleep without notice;
// phones notify the client before it is suspended and when it resumes.
TEST_F(AtKaraoke, ResumingReportsTheAbsenceAndRestartsTheMicrophone) {
  constexpr double kAway = 12;
  std::vector<float> told;
  const EventSubscription back{MH_Reconnect, MA_Refresh,
                               [&](Args news) { told.push_back(news.Get<float>(0)); }};
  // First a long frame without notice, then the same frame between pause and resume, and last a
  // clock that jumps during the pause, with the long frame after resuming.
  const std::function<void()> absences[] = {[&] { Frames(1, kAway); },
                                            [&] {
                                              World::Pause(true);
                                              Frames(1, kAway);
                                              World::Pause(false);
                                            },
                                            [&] {
                                              World::Pause(true);
                                              Frames(1);
                                              Time::Turn(kAway);
                                              World::Pause(false);
                                              World::Frame(kAway);
                                            }};
  for (auto& isAway : absences) {
    // If the microphone were still recording, the wait after the absence could end at once without
    // a restart.
    Until("silence", [] { return !Microphone::IsRecording(); });
    told.clear();
    isAway();
    Until("the microphone", [] { return Microphone::IsRecording(); });
    ASSERT_EQ(told.size(), 1u);
    EXPECT_NEAR(told[0], kAway, 0.2);
  }
}
