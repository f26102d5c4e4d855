// Tests ladder fights, by taps from the square and back.
#include "client/model/records/game_record_manager.hpp"
#include "client/rooms/ladder/fight_bar.hpp"
#include "client/rooms/ladder/fight_result.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/cover.hpp"
#include "server/rooms/ladder/fights.hpp"
#include "server/rooms/ladder/ladder_kept.hpp"
#include "server/rooms/ladder/standings.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

const std::string kLadder = "LadderWindow/", kOpening = "DanceGame1v1FightBegin/",
                  kBar = "DanceGame1v1RealTimeFight/mask/top/", kResult = "DanceGame1v1ResultWindow/";

struct LadderJourney : InRoom {
  // Each test starts with drumming as the only mode, which makes the draw predictable. Tests that
  // need another mode, or none, change it afterwards.
  LadderJourney() { SetMode(Server::kDrum); }
  void SetMode(int mode) {
    server.Do([&] { server.notes.Of<Server::Ladder::Modes>().drawnFrom = {mode}; });
  }
  // Counts wins directly on the server, with the player on both sides, so no rival or song is
  // needed. A win brings 30 points here: three of them show as 90 on the ladder.
  void WinFights(int fights) {
    server.Do([&] {
      for (int i = 0; i < fights; ++i)
        Server::Ladder::CountFight(server, usersn, usersn, Server::Outcome::Won);
    });
  }
  void GoToTheLadder() {
    Seconds(1);
    EnterTheHall(*this);
    Tap("HallWindow/Left/Elsewhere/LadderWindow");
    WaitFor(kLadder + "Page/Own");
  }
  // Puts the guest on the player's game server and channel first, so that the two searches can
  // meet. It returns once the rival is found, while the fight is still to come, which lets a test
  // act in between.
  void MatchWith(Guest& guest) {  // `guest` searches first, and so becomes master
    server.Do([&] {
      auto &me = *server.FindPlayer(usersn), &he = *server.FindPlayer(guest.usersn);
      he.gameServer = me.gameServer;
      he.channel = me.channel;
    });
    GoToTheLadder();
    guest.Send<Qm::CS_PacketLadderPPReq>([](auto& request) { request.ready = true; });
    Tap(kLadder + "Find");
    WaitFor("LadderOKMask/Board/Found");
  }
  // Checks both that the room is gone and that the window is back, since either alone could be
  // true in the middle of the change.
  void WaitForTheLadder() {
    Until("the ladder", [&] { return !Room::CurrentRoom() && Sees(kLadder + "Page/Own"); });
  }
};

}  // namespace

TEST_F(LadderJourney, AWinAgainstAnInhabitantLeadsToTheNextRung) {
  WinFights(3);
  // Set after WinFights, which counts wins of its own. The fight below then makes it 31, the
  // number in the cheer at the end.
  server.Do([&] { server.store.Get<Kept::Fighter>(usersn).wins = 30; });
  GoToTheLadder();
  EXPECT_EQ(Text(kLadder + "Mine/Plate/Points"), "90 / 100");
  Shot("ladder");
  // With no hearts left, the win brings the tip about the missing gift that is checked after the
  // fight.
  server.Do([&] { Server::Players::Base(server, usersn).tili = 0; });
  PerfectPlayer hands;
  Tap(kLadder + "Find");
  WaitFor("LadderOKMask/Board/Found");
  Shot("found");
  WaitFor("DanceGame1v1FightBegin");
  // Keeps the current frame hook, because the new one has to call it and it is put back after the
  // opening scene.
  const auto usual = eachFrame;
  // Watches every frame of the opening for avatars that jump in plain sight. The map of last
  // positions lives in the lambda, which must be mutable to update it between frames.
  eachFrame = [&, last = std::map<Node*, Vector3>()](double seconds) mutable {
    usual(seconds);
    constexpr float kLeap = 0.5f, kShown = 0.1f;
    // Compares a node's position with that of the last frame and stores the new one. A node seen
    // for the first time is entered at its present place, so its distance is 0. Moving from x 2.0
    // to 2.7 in one frame counts as a leap, as 0.7 is above 0.5.
    auto leaps = [&](Node* node) {
      const Vector3 before =
          std::exchange(last.try_emplace(node, node->Position()).first->second, node->Position());
      return glm::distance(before, node->Position()) > kLeap;
    };
    // Asked once per frame and kept, because a second call for the same node would compare the
    // position with itself and find no leap.
    const bool cuts = leaps(CameraControl::Instance->node);
    // leaps comes first in the condition so that it runs for each role, even when the camera cuts;
    // skipped, it would keep an old position and report a leap later. A jump is allowed when the
    // camera jumps too, or when the avatar is inactive or shrunk below a tenth of its size.
    for (auto& [id, role] : Room::CurrentRoom()->Game->m_Roles)
      EXPECT_TRUE(!leaps(role->node) || cuts || !role->node->IsActive() ||
                  role->node->LocalScale().x < kShown)
          << id << " is seen leaping";
  };
  Seconds(2.6);
  Shot("entrance");
  Seconds(3.3);
  Shot("rivals_entrance");
  WaitFor(kOpening + "Panel");
  Seconds(1.5);
  Shot("versus");
  // The hook reads the room's roles in each frame, so it comes off while the fight still has its
  // room.
  eachFrame = usual;
  EXPECT_EQ(Text(kOpening + "Panel/left/an/name"), "Juno");
  // The request that reports the client as ready must not go out while the opening is still
  // playing.
  EXPECT_TRUE(server.Received<Qm::CS_PacketGameSyncReq>().empty());
  WaitFor(kBar + "red");
  Seconds(30);
  Shot("fight");
  EXPECT_NE(Text(kBar + "rightscore"), "0");
  EXPECT_GT(WaitFor(kBar + "red")->Get<Sprite>()->Width(),
            WaitFor(kBar + "blue")->Get<Sprite>()->Width() / 2);
  // Calls the Lua calculation first, so that the target length fits the present score. A player
  // who hits everything must hold more than half of the bar.
  EXPECT_TRUE(
      Lua("local bar = Qm.UIManager.GetWindow 'DanceGame1v1RealTimeFight'; bar:CalcBlockMoveAction()\n"
          "return bar._targetlen > bar._maxlen / 2")
          .To<bool>());

  WaitFor("DanceGame1v1Upgrade", 200);
  Seconds(0.5);
  Shot("upgrade");
  Tap("DanceGame1v1Upgrade/Ok");
  WaitFor(kResult + "down/leftresult/win");
  Seconds(1.5);
  Shot("ladder_result");
  // The win adds 30 to the earlier 90. That passes the 100 of the first rung, which is why the
  // upgrade window came first and the ladder later shows 120 / 300.
  EXPECT_EQ(Text(kResult + "up/top/totalscore"), "120");
  bool showsTheDancers = false;
  const auto before = eachFrame;
  // Installed before the tap on Share, since the frame to catch comes right after it. One frame
  // with an active, uncovered avatar camera is enough, and |= keeps that result through later
  // frames.
  eachFrame = [&](double seconds) {
    before(seconds);
    if (Qm::UIManager::GetWindow("InviteNaiveBoyWindow"))
      for (auto* eye : AvatarCameras::Instance->node->AllInChildren<Camera>())
        showsTheDancers |= eye->IsActive() && !Cover::Hides(*eye);
  };
  Tap(kResult + "down/bottom/ButtonShare");
  Seconds(0.5);
  // Put back before the result is read, as the hook refers to local variables of this test.
  eachFrame = before;
  EXPECT_TRUE(showsTheDancers) << "in the frame that the poster copies";
  Shot("ladder_poster");
  Tap("InviteNaiveBoyWindow/Share");
  WaitFor("SelectSharePlatform/Board/Place");
  EXPECT_TRUE(Files::Exists(Text("SelectSharePlatform/Board/Place")));
  Tap("SelectSharePlatform/Board/OK");
  Tap("InviteNaiveBoyWindow/Close");
  Tap(kResult + "down/bottom/ButtonOK");
  WaitForTheLadder();
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "No hearts left, so no gift");
  WaitFor("LadderCrazykillingAnim");
  Seconds(0.5);
  Shot("back_at_the_ladder");
  EXPECT_EQ(Text("LadderCrazykillingAnim/Cheer/Label"), "31 wins in a row!");
  Until("the end of the cheer", [&] { return !Sees("LadderCrazykillingAnim"); });
  EXPECT_EQ(Text(kLadder + "Mine/Plate/Points"), "120 / 300");
  EXPECT_FALSE(GameRecordManager::Instance().CurRecorder());
}

TEST_F(LadderJourney, ASearchEndsWhenTheServerFailsToBeginTheFight) {
  ExpectErrors("there is nothing to draw from");
  GoToTheLadder();
  // Leaves the server without a mode to draw, so that the search succeeds in starting but the
  // fight can't begin.
  server.Do([&] { server.notes.Of<Server::Ladder::Modes>().drawnFrom.clear(); });
  const double usual = line.value().delay.exchange(1.5);  // seconds: the client retries before the answer
  Tap(kLadder + "Find");
  WaitFor("LadderOKMask/Board/Looking");
  WaitForTip(*this, "That did not work. Please try again.");
  Until("its end", [&] { return !Sees("LadderOKMask"); });
  // Makes fights possible again before the wait. A search that was still running could now lead to
  // a room within the six seconds, so having none shows that it really ended.
  SetMode(Server::kDrum);
  Seconds(6);
  EXPECT_FALSE(Room::CurrentRoom()) << "nobody looks for a rival any more";
  line->delay = usual;
  Tap(kLadder + "Find");
  WaitFor("LadderOKMask/Board/Found");
}

TEST_F(LadderJourney, TheWindowShowsItsListsAndASearchCanBeCancelled) {
  GoToTheLadder();
  Shot("newcomer");
  for (auto* tab : {"LastSeason", "Fights"}) {
    Tap(kLadder + "Page/" + tab);
    WaitFor(kLadder + "Page/Empty");
  }
  Shot("no_fights");
  Tap(kLadder + "Rewards");
  Seconds(0.5);
  Shot("rewards");
  Tap("DanceGame1v1FightRankReward/Board/Close");
  Tap(kLadder + "Rules");
  Seconds(0.5);
  Shot("rules");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Tap(kLadder + "Find");
  Seconds(0.5);
  Shot("looking");
  Tap("LadderOKMask/Board/Looking/Cancel");
  // Gives a search that survived the cancel time to lead to a room, which the next check would
  // then find.
  Seconds(6);
  EXPECT_FALSE(Room::CurrentRoom());
  Tap(kLadder + "TopLeft/Back");
  WaitFor("HallWindow");
  Seconds(0.5);
  Shot("hall");
}

TEST_F(LadderJourney, ALossWithoutPointsIsNotShownAsADraw) {
  for (auto outcome : {Server::Outcome::Even, Server::Outcome::Lost}) {
    server.Do([&] { Server::Ladder::CountFight(server, usersn, usersn, outcome); });
    Seconds(1);
  }
  GoToTheLadder();
  Tap(kLadder + "Page/Fights");
  // A newcomer has no points to lose, so the loss is worth 0. Only the minus sign tells it from
  // the draw counted before it.
  Until("the fights",
        [&] { return Text(kLadder + "Page/List/View/board/element(Clone)/Row/Standing/Points") == "-0"; });
  Seconds(0.5);
  Shot("lost_nothing");
}

TEST_F(LadderJourney, ARivalLeavingTheFightLosesAndTheFightReplays) {
  Guest ada(server, "Ada");
  MatchWith(ada);
  PerfectPlayer hands;
  WaitFor("DanceGame1v1FightBegin");
  // Ada has no client that plays the opening scene, so the test reports her as ready.
  ada.Send<Qm::CS_PacketGameSyncReq>();
  // Looks for the label before reading its text. A score proves that the fight is under way, so
  // that Ada's leaving counts as a loss and not as a cancelled fight.
  Until("a score", [&] { return Sees(kBar + "rightscore") && Text(kBar + "rightscore") != "0"; }, 40);
  ada.Send<Qm::CS_PacketRoomLeaveReq>();
  WaitFor(kResult + "down/rightresult/win");
  EXPECT_TRUE(Sees(kResult + "middle/leftescape"));
  Seconds(2);
  Shot("escaped");
  Tap(kResult + "down/bottom/ButtonSave");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  WaitForTheLadder();  // the count-down leads back to the ladder
  EXPECT_EQ(Text(kLadder + "Mine/Plate/Points"), "30 / 100");

  Qm::UIManager::CloseAllHoverWindow();  // closes any window with a gift
  Tap(kLadder + "Page/Fights");
  Shot("fights");
  Tap(kLadder + "TopLeft/Back");
  const LibraryTaps library{*this};
  library.Enter();
  library.Tap(0);
  WaitFor(kBar + "red", 30);
  EXPECT_FALSE(Room::Replay->Game->m_IsStart);  // the music waits for the opening scene
  Seconds(6);
  Shot("playback");
  WaitFor(kResult + "down/rightresult/win", 40);
  // The same result window closes a replay, but there it must not offer to save the recording
  // again.
  EXPECT_FALSE(Sees(kResult + "down/bottom/ButtonSave"));
  Tap(kResult + "down/bottom/ButtonOK");
  Until("the list", [&] { return Reaches(library.kBack); });
}

// Covers two moments: Ada leaves first during the opening scene, then as soon as the rival is
// found. Neither may count as a win, so the points stay at 0.
TEST_F(LadderJourney, ARivalLeavingBeforeTheMusicCancelsTheFight) {
  Guest ada(server, "Ada");
  MatchWith(ada);
  WaitFor("DanceGame1v1FightBegin");
  Seconds(1);
  ada.Send<Qm::CS_PacketRoomLeaveReq>();
  WaitForTheLadder();
  EXPECT_EQ(Text(kLadder + "Mine/Plate/Points"), "0 / 100");

  Tap(kLadder + "TopLeft/Back");
  MatchWith(ada);
  ada.Send<Qm::CS_PacketRoomLeaveReq>();  // Ada leaves before the round begins
  WaitForTheLadder();
  Tap("MessageBoxWindow/Mask/Background/OKOne");
}

TEST_F(LadderJourney, TheFightStartsEvenIfItsOpeningSceneFails) {
  ExpectErrors("the fighters' avatars", "opening fails at step 2");
  // Replaces the function on the window's Lua class before a fight opens it, so the opening scene
  // fails when it sets up its avatars.
  Lua("function DanceGame1v1FightBegin:InitRole() error 'no avatars' end");
  GoToTheLadder();
  Tap(kLadder + "Find");
  WaitFor(kBar + "red", 30);
  Until("the music", [] { return room().Game->m_IsStart; });
  room().Game->OnBack();
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Board/Label"),
            "Whoever leaves during the song loses the fight. Do you want to leave?");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitForTheLadder();
}

// Cuts the lines at three moments: during the search, at the end of the opening scene and on the
// result window. Each time the client has to reconnect and carry on from where it was.
TEST_F(LadderJourney, ADisconnectEndsNeitherTheSearchNorTheFight) {
  GoToTheLadder();
  Tap(kLadder + "Find");
  server.CutLines();
  WaitFor(kOpening + "Panel", 60);
  Seconds(3.2);
  server.CutLines();  // disconnects just when the opening scene ends
  Until("the music", [] { return room().Game->m_IsStart; });
  Time::Turn(300);  // time for the server to end the song
  WaitFor(kResult + "down/bottom/ButtonOK");
  server.CutLines();
  WaitForTheLadder();
}

TEST_F(LadderJourney, FightsRunInEveryMode) {
  GoToTheLadder();
  for (auto& mode : PerfectPlayer::Modes()) {
    // Drumming is the fixture's own mode and the other tests already fight in it.
    if (mode.number == Server::kDrum) continue;
    SCOPED_TRACE(mode.name);
    SetMode(mode.number);
    // Made anew in each round, after the mode is set, and gone before the next mode begins.
    PerfectPlayer hands;
    Tap(kLadder + "Find");
    WaitFor(kOpening + "Panel", 30);
    Shot("versus_" + mode.name);
    Until("a score", [&] { return Sees(kBar + "leftscore") && Text(kBar + "leftscore") != "0"; }, 60);
    Shot("fight_" + mode.name);
    // Leaves without playing the song to its end. The wait that follows matters, because the next
    // round starts its search from the ladder.
    room().Game->LeaveCallBack(true);
    WaitForTheLadder();
  }
}
