// Tests a room's way from waiting to the round and back, also if the round is aborted.
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/objects/world.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/client/no_place_comes.hpp"
#include "tests/client/rooms/in_room.hpp"

using namespace Qm;

namespace {

struct RoundFlow : InRoom {
  // Returns only when the state is playing, so loading is over. Tests that need the loading phase,
  // or whose guest has yet to report, tap Begin themselves.
  void Start() {
    Tap("DanceWaitingWindow/Container/BottomRight/Begin");
    Until("everybody on the stage",
          [] { return room().RoomInfo->state == FIELD_STATE::FIELD_STATE_PLAYING; });
  }
  // The room must have been created with the password used here. The wait is for the client's own
  // view of the guest, so Begin can be tapped right afterwards.
  void JoinAndGetReady(Guest& guest) {
    Join(guest, "sesame");
    guest.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
    Until("the guest", [] { return room().AllPlayerReady(); });
  }
  // Needs a room whose Game exists. Going back only asks, and the round is given up when the
  // message box is confirmed.
  void GiveUp() {
    Lua("Room.CurrentRoom().Game:OnBack()");
    Tap("MessageBoxWindow/Mask/Background/OK");
  }
};

}  // namespace

TEST_F(RoundFlow, TheWaitingRoomSurvivesScriptsDestroyingItsNodes) {
  // Stated before the scripts run, so that errors with this text do not count against the test.
  ExpectErrors("there is no");
  Create({.password = "sesame"});
  Lua("destroy(CameraControl.Instance.node)");
  // There is no assertion: the test passes if these frames run without the destroyed node causing
  // any other error.
  Frames(2);
  Lua("destroy(Qm.UIManager.GetWindow('DanceWaitingWindow').Root)");
  Frames(2);
}

TEST_F(RoundFlow, ARoomIsLeftEvenIfAScriptFails) {
  ExpectErrors("leaving a room");
  Create({.password = "sesame"});
  // Replaces Releas with a function that raises an error, so that leaving meets a failure on its
  // way. The room must be gone all the same.
  Lua("function Room:Releas() error 'late' end Room.SetCurrentRoom(nil)");
  EXPECT_FALSE(Room::CurrentRoom());
}

TEST_F(RoundFlow, AMasterStaysAfterAbortingARoundOnlyWhenAlone) {
  Create({.password = "sesame"});
  Start();
  // Copied while the round is on, so the comparison does not depend on the scene later.
  const Vector3 middle = room().Scene->showTimePosition->Position();
  EXPECT_LT(glm::distance(room().GetMyRole()->node->Position(), middle), 0.2f) << "who is alone";
  GiveUp();
  WaitForRoom();
  EXPECT_FALSE(Room::IsGaming());

  Guest ada(server, "Ada");
  JoinAndGetReady(ada);
  ada.Heard<CS_PacketGameStartRes>();
  // Start() would wait for the playing state, but Ada sends no CS_PacketGameSyncReq here, so the
  // dance window is awaited instead.
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  WaitFor("TaiguDanceWindow");
  GiveUp();
  // With a guest in the round, giving up also leaves the room. Either place outside is accepted.
  Until("the square",
        [this] { return !Room::CurrentRoom() && (Sees("CommunityWindow") || Sees("HallWindow")); });
}

TEST_F(RoundFlow, DancersStandOnTheStageFloorDuringARound) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  JoinAndGetReady(ada);
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  WaitFor("TaiguDanceWindow");
  Shot("on_the_floor");
  const float floor = room().Scene->showTimePosition->Position().y;
  // Slot 0 is the player and slot 1 is Ada. Only the height is compared, as they stand at
  // different spots.
  for (int slot : {0, 1}) EXPECT_NEAR(room().RoleAt(slot)->GetPosition().y, floor, 0.001f) << slot;
}

TEST_F(RoundFlow, ARoundSurvivesADisconnectAndEndsInTheRoom) {
  Create({.teams = 1});
  WaitForCompany();
  Start();
  Seconds(8);
  Shot("round");
  server.CutLines();
  Until("the way back", [this] { return server.Received<CS_PacketRoomEtnerReq>().size() == 1; });
  // Leaves time for the server's answer; the dance window must still be there after it, or the
  // rest of the test would prove nothing.
  Seconds(1);
  ASSERT_TRUE(Sees("TaiguDanceWindow"));
  Time::Turn(300);  // long after the song, so the server ends the round
  Until("the end", [this] { return !Sees("TaiguDanceWindow"); });
  Tap("DanceResultTeamWindow/Buttons/OK");
  WaitForRoom();
  Shot("back");
  EXPECT_FALSE(Room::IsGaming());
  // All four dancers, the player included, have kept their places through the cut and the end of
  // the round.
  EXPECT_EQ(room().GetDancePlayerNum(), 4);
}

TEST_F(RoundFlow, ARoundStartsDespiteADisconnectWhileLoading) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  JoinAndGetReady(ada);
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  // The round counts as gaming before the state is playing, so the cut below falls into the
  // loading phase.
  Until("the start", [] { return Room::IsGaming(); });
  server.CutLines();
  // Ada reports only after the cut, so the client has to learn of the start in spite of its lost
  // connection.
  ada.Send<CS_PacketGameSyncReq>();
  Until("the signal", [] { return room().RoomInfo->state == FIELD_STATE::FIELD_STATE_PLAYING; });
}

TEST_F(RoundFlow, ADancerWhoseSlotWasTakenDuringADisconnectLearnsThatSheWatches) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  JoinAndGetReady(ada);
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  Until("the start", [] { return Room::IsGaming(); });
  // Stays an empty function while the server ends the round and moves the player, and is reset
  // before the cut. The client then meets its new place when it resumes.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  server.Do([&] {
    Server::Room& hers = *Server::Rooms::FindByPlayer(server, usersn);
    // Both dancers report their end, so the round is over before the move.
    for (Server::Session* each : {server.FindPlayer(usersn), server.FindPlayer(ada.usersn)})
      each->Ask<CS_PacketGameEndReq>(0);
    // The number of dancer slots is also the index of the first place behind them, which makes her
    // a watcher.
    Server::Rooms::Move(hers, hers.SlotOf(usersn), Server::kDancerSlots);
  });
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  const std::string enter = "DanceWaitingWindow/Container/BottomRight/Enter";
  // Enter is the button that watchers get in place of Begin.
  WaitFor(enter);
  Seconds(1);
  Tap(enter);
  Until(
      "the reason",
      [&] { return ShowsTip("You became a watcher while you were offline. Tap Dance to join the others."); },
      1);
}

TEST_F(RoundFlow, ATipNamesADancerWhoLeavesTheRound) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create({.password = "sesame"});
  for (Guest* each : {&ada, &ben}) {
    Join(*each, "sesame");
    each->Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  }
  Until("both", [] { return room().AllPlayerReady(); });
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  // Ada must have heard of the start before the guests report that they are loaded.
  Until("the start", [&] { return !ada.Heard<CS_PacketGameStartRes>().empty(); });
  for (Guest* each : {&ada, &ben}) each->Send<CS_PacketGameSyncReq>();
  // Game may not exist yet, so it is tested before its flag is read.
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  ada.Send<CS_PacketRoomLeaveReq>();
  Until("the line", [&] { return Sees("/TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Ada has left.");
  Shot("one_has_left");
}

TEST_F(RoundFlow, AWatcherWhoseDancersAllLeaveBecomesTheMaster) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  Join(ada, "sesame");
  Tap("DanceWaitingWindow/Container/BottomRight/Watch");
  WaitFor("DanceWaitingWindow/Container/BottomRight/Enter");
  // With the player watching, Ada is the only dancer. She starts the round, and her own report is
  // enough to begin it.
  ada.Send<CS_PacketGameStartReq>();
  ada.Send<CS_PacketGameSyncReq>();
  WaitFor("TaiguDanceWindow");
  Seconds(7);
  Shot("watched_round");
  // No dancer is left now, so the round is aborted. The Begin button then shows that the player
  // has become the master.
  ada.Send<CS_PacketRoomLeaveReq>();
  WaitFor("DanceWaitingWindow/Container/BottomRight/Begin", 5);  // an aborted round has no results
}

TEST_F(RoundFlow, AWatchersNameCoversNoDancerAndTheDanceCanBeSaved) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create({.teams = 1, .password = "sesame"});
  for (Guest* each : {&ada, &ben}) Join(*each, "sesame");
  Tap("DanceWaitingWindow/Container/BottomRight/Watch");
  WaitFor("DanceWaitingWindow/Container/BottomRight/Enter");
  // Only Ben reports ready, since Ada is the one who sends the start.
  ben.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  ada.Send<CS_PacketGameStartReq>();
  for (Guest* each : {&ada, &ben}) each->Send<CS_PacketGameSyncReq>();
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  for (int i = 0; i < 8; ++i) {  // checks several times, as the camera moves
    Seconds(1);
    const Role& me = *room().GetMyRole();
    // The horizontal distance on the screen between the name and its owner. A label at 500 with
    // its owner at 430 is 70 away and passes; one 150 away passes only if it is fully faded out.
    const float away =
        PointOf(me.NameBoard()->nameLabel->node).x - Camera::Main()->WorldToScreen(me.node->Position()).x;
    EXPECT_TRUE(me.NameBoard()->panel->GetAlpha() == 0 || std::abs(away) < 80) << away;
    Shot(Format("watcher_{0}", i));
  }
  // Both dancers end with the same score, which brings the results to the watcher as well.
  for (Guest* each : {&ada, &ben})
    each->Send<CS_PacketGameEndReq>([](auto& request) { request.score = 100; });
  Tap("DanceResultTeamWindow/Buttons/Save");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Room::LeaveRoomReq();
  WaitFor("HallWindow/BottomRight/Create");
  auto& records = GameRecordManager::Instance();
  // If nothing was saved, at(0) throws and the test ends here.
  records.ReplayGame(records.ListRecordings().at(0));
  Until("the dance again",
        [] { return Room::Replay && Room::Replay->Game && Room::Replay->Game->m_IsStart; });
}

TEST_F(RoundFlow, DanceRoomsCannotGetTheKaraokeStage) {
  constexpr int kKaraokeRoom = 3, kDraws = 20;
  Create({.password = "sesame"});
  for (int i = 0; i < kDraws; ++i) Room::RandStageReq(), Frames(2);
  Room::ChangeStageReq(kKaraokeRoom, false);
  // This request was sent last, so once it has arrived the random draws before it have arrived
  // too.
  Until("the last request", [&] {
    const auto heard = server.Received<CS_PacketChangeStageReq>();
    return !heard.empty() && heard.back()->stageid == kKaraokeRoom;
  });
  Seconds(0.5);
  const auto asked = server.Received<CS_PacketChangeStageReq>();
  // The one match is the direct request above, so none of the 20 draws asked for this stage.
  EXPECT_EQ(std::ranges::count(asked, kKaraokeRoom, &CS_PacketChangeStageReq::stageid), 1);
  EXPECT_NE(room().RoomInfo->stageid, kKaraokeRoom);
}

TEST_F(RoundFlow, ADoubleTapOnStartDrawsRandomSettingsOnce) {
  // The server ignores the start, so the room stays as it is and Begin is still there for the
  // second tap.
  server.Replace<CS_PacketGameStartReq>([](Session&, auto&) {});
  Create({.mode = 4, .teams = 0, .password = "sesame"});
  Room::ChangeModeReq(4, true);
  Room::ChangeStageReq(1, true);
  Room::ChangeMusicReq(20021, 1, 1, true);
  // The music was requested last, so its answer shows that the mode and the stage were handled as
  // well.
  Until("chance", [] { return room().RoomInfo->randmusic; });
  for (int i = 0; i < 2; ++i) Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  Seconds(0.3);
  Shot("chance");
  // The mode was 4 until the tap; a drawn mode below it must have taken its place.
  EXPECT_LT(static_cast<int>(room().RoomInfo->gamemode), 4);
  // One request is the choice made above and one is the draw at the start. A second draw would
  // make three.
  EXPECT_EQ(server.Received<CS_PacketChangeStageReq>().size(), 2u);
  EXPECT_EQ(server.Received<CS_PacketGameStartReq>().size(), 1u);
}

TEST_F(InRoom, ClosingAWindowReopenedInARoomReturnsToTheRoom) {
  Open("RechargeWindow", {1});
  Create({.password = "sesame"});
  // The same window was first opened outside the room. Closing it must lead to where it was opened
  // last, not first.
  Open("RechargeWindow", {1});
  Tap("RechargeWindow/Mask/Board/TopLeft/btn_close");
  Until("the room", [this] { return Sees("DanceWaitingWindow"); });
}

TEST_F(RoundFlow, AFailedStageDownloadRemovesThePlayerFromTheRoom) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  JoinAndGetReady(ada);
  // Runs after the room is complete but before Begin, so only the loading of the stage is
  // affected.
  Lua(kNoPlaceComes);
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  WaitFor("HallWindow");  // leaving a dance room leads to its hall
  Until("the server's word for it", [&] {
    // Starts as true, so the wait can end only after the server itself finds the player in no
    // room.
    bool isIn = true;
    server.Do([&] { isIn = Server::Rooms::FindByPlayer(server, usersn) != nullptr; });
    return !isIn;
  });
}

TEST_F(RoundFlow, AWatcherResumingDuringALaterRoundWaitsForTheNext) {
  Create({});
  WaitForCompany();
  // The player only watches, so the rounds go on without her taps.
  Client::Send<CS_PacketEnterAudienceSlotReq>();
  auto watches = [] { return room().RoomInfo->state == FIELD_STATE::FIELD_STATE_PLAYING; };
  Until("a round", watches, 200);
  World::Pause(true);
  // The client is paused, so the state is read from the server. Time is turned on in steps of 1
  // until the first round is over, and then until a later one is running.
  for (const auto state : {FIELD_STATE::FIELD_STATE_WAIT, FIELD_STATE::FIELD_STATE_PLAYING})
    for (bool isThere = false; !isThere; Time::Turn(1))
      server.Do([&] { isThere = Server::Rooms::Find(server, room().RoomInfo->roomno)->info.state == state; });
  World::Pause(false);
  // The server is in the middle of a round here, yet the client must show the waiting room and
  // join in only at the next start.
  WaitFor("DanceWaitingWindow", 15);
  Until("another round", watches, 300);
}
