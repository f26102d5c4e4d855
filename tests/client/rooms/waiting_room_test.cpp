/*
 * Plays the waiting room before a dance round as the player Juno, with taps, keys and gestures on
 * one side and a server under the test's control on the other. Results are read from window paths,
 * from the client's room object and from what the server has received. Other players are Guest
 * objects that send requests to the same server, so their actions reach Juno as messages. Changes
 * inside the server go through server.Do. Since news takes time to cross the line, expected
 * results are awaited with Until or WaitFor, while a plain Seconds gives an unwanted result time
 * to show up.
 */
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/widgets/toggle.hpp"
#include "server/player/players.hpp"
#include "server/rooms/lobby.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// The paths are built by joining strings, so those that lead to children end in a slash. kWindow
// has to come first, because the others are initialised from it in order.
const std::string kWindow = "DanceWaitingWindow/Container/", kButtons = kWindow + "BottomRight/",
                  kPeople = kWindow + "TopRight/PlayersContainer/BG/", kCells = kPeople + "Scroll View/Grid/";
// Takes a slot number at its end: kPlates + "3" is the plate of slot 3. Slots count from 0, and
// the player who creates a room sits in slot 0.
const std::string kPlates = "DanceWaitingWindow/FreePads/Pad";
const std::string kYes = "MessageBoxWindow/Mask/Background/OK";

// Adds to InRoom the situations that several tests need: being a guest instead of the master,
// being moved by the server, and losing the connection. The methods that use usersn to find a room
// on the server need Juno to be in one.
struct WaitingRoom : InRoom {
  // Juno enters Ada's room as a guest.
  void EnterRoomOf(Guest& ada) {
    auto fill = [](auto& request) {
      request.roomname = "Ada's", request.passwd = "sesame", request.musicid = 20021;
    };
    // Ada's request has to be answered first, because the room number that Juno asks for comes
    // from that answer. Ada then holds slot 0 as master and Juno gets slot 1.
    GameNetHandler::EnterRoomReq(
        ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(fill)->roominfo->roomno, "sesame");
    WaitForRoom();
  }
  // Moves Juno to the watchers, as the server does if the others wait for her.
  void MoveToWatchers() {
    server.Do([this] {
      auto& hers = *Server::Rooms::FindByPlayer(server, usersn);
      // Both the room and the free watcher slot are dereferenced without a check, so Juno must be
      // in a room and a watcher slot must be free.
      Server::Rooms::Move(hers, hers.SlotOf(usersn), *hers.FreeWatcherSlot(), true);
    });
  }
  // Cuts the connection for longer than the room keeps Juno's slot.
  void CutLinesForLong() {
    server.CutLines();
    // One more than the limit, so that the clock stands past it and not on it. The empty job that
    // follows goes through the server once after the clock has moved.
    Time::Turn(Server::Lobby::kPlaceIsKept + 1);
    server.Do([] {});
  }
  // Counts the entry requests at the moment of the call and waits for one more, so earlier entries
  // don't count. Call it soon after a cut: if Juno's new request has already arrived, this waits
  // for yet another one. The half second at the end leaves time for the answer.
  void WaitForReturn() {
    const auto asked = server.Received<CS_PacketRoomEtnerReq>().size();
    Until("the way back", [&] { return server.Received<CS_PacketRoomEtnerReq>().size() > asked; });
    Seconds(0.5);
  }
  void WaitForSquare() {
    // Leaving can end in either of two windows, and both are accepted. The room must be gone as
    // well, since a window alone would not prove that Juno has left it.
    Until("the square",
          [this] { return !Room::CurrentRoom() && (Sees("CommunityWindow") || Sees("HallWindow")); });
  }
};

}  // namespace

TEST_F(WaitingRoom, TheMasterCanChangeTeamRenameKickAndLeave) {
  Create({.teams = 1});
  Frames(2);
  Shot("alone");
  // Plates stand on free places. Juno fills slot 0, so that plate is hidden while the plate of
  // slot 3 shows; once company has come, the plate of slot 3 must go too.
  EXPECT_TRUE(Sees("DanceWaitingWindow/FreePads/Pad3") && !Sees("DanceWaitingWindow/FreePads/Pad0"));
  WaitForCompany();
  Seconds(0.5);
  EXPECT_FALSE(Sees("DanceWaitingWindow/FreePads/Pad3"));
  Shot("full");
  EXPECT_TRUE(Sees(kButtons + "Begin") && !Sees(kButtons + "Ready"));
  EXPECT_TRUE(room().PlayerTeamOk());

  Tap(kWindow + "TopRight/ToggleTeamBlue");
  Until("blue", [this] { return room().PlayerTeam(usersn) == 2; });
  Frames(2);
  EXPECT_FALSE(WaitFor(kWindow + "TopRight/ToggleTeamRed")->Get<Toggle>()->Value());

  Tap(kWindow + "TopLeft/BG");
  // The typed text is added to the name already in the field, so a name ending in "blue" then ends
  // in "blue 2".
  Type("ModifyRoomName/Board/Name/Input", " 2");
  Shot("rename");
  Tap("ModifyRoomName/Board/OK");
  Until("the new name", [this] { return Text(kWindow + "TopLeft/LabelRoomName").ends_with("blue 2"); });

  Tap(kWindow + "TopRight/ButtonPlayers");
  Tap(kCells + "player_1_01");
  Seconds(0.3);
  Shot("people");
  UIManager::CloseWindow("PopupMenuWindow");
  // SlotID turns a slot into a player's number and IDSlot does the reverse, with a negative result
  // for a player who is not in the room. Number and name are read before the kick, because the
  // role they come from is gone afterwards.
  const int unwanted = room().SlotID(2);
  const std::string name = room().GetRole(unwanted)->Data()->Name;
  Tap(kCells + "player_1_02/ButtonKick");
  Tap(kYes);
  Until("the kick", [&] { return room().IDSlot(unwanted) < 0 && !room().RoleAt(2); });
  EXPECT_TRUE(ChatShows(name + " was removed by Juno."));

  Input::PostKey(Key::Escape);  // closes the player list, which is still open
  Seconds(1);
  EXPECT_TRUE(Sees(kButtons + "Begin") && !Sees(kPeople));
  Input::PostKey(Key::Escape);  // like a tap on "Back"
  WaitForSquare();
  // She was on the blue team in the room, so this shows that leaving resets the team on her own
  // data as well.
  EXPECT_EQ(RoleManager::Instance().SelfData()->mTeamIdx, TEAMIDX::TEAM_SINGLE);
}

// Rewards fall due, and expire at midnight, while players wait in a room.
TEST_F(WaitingRoom, TheMenuButtonHasADotWhileARewardWaits) {
  constexpr auto kTasks = REDPOINT::REDPOINT_QUEST;
  // Begins and ends without a dot, so the same check can run first in the room and then in the
  // hall. Lighting the dot on the server shows that the news reaches a window that is already
  // open.
  auto tellsOfReward = [&](const std::string& dot) {
    EXPECT_FALSE(Sees(dot));
    server.Do([&] { Server::Dots::Light(server, usersn, kTasks); });
    Until("the dot", [&] { return Sees(dot); });
    server.Do([&] { Server::Dots::Clear(server, usersn, kTasks); });
    Until("no dot", [&] { return !Sees(dot); });
  };
  Create({.password = "sesame"});
  tellsOfReward(kWindow + "TopLeft/ButtonMenu/RedDot");
  Tap(kWindow + "TopLeft/Return");
  WaitFor("HallWindow/TopRight/Menu");
  tellsOfReward("HallWindow/TopRight/Menu/RedDot");
}

TEST_F(WaitingRoom, WatcherListScrollsBackWhenWatchersLeave) {
  Create({.password = "sesame"});
  // A deque leaves its elements where they are when one is added at the end, whereas a vector
  // would have to move the guests as it grows.
  std::deque<Guest> people;
  // Juno has slot 0 and the first three guests fill slots 1 to 3. Guest3 to Guest8 therefore
  // become watchers, the first of them in slot 4, which is the cell looked for below.
  for (int i = 0; i < 9; ++i) Join(people.emplace_back(server, Format("Guest{0}", i)), "sesame");
  Tap(kWindow + "TopRight/ButtonPlayers");
  Tap(kPeople + "TogglePangGuan");
  const std::string first = kCells + "player_1_04";
  const Vector2 top = PointOf(WaitFor(first));
  Seconds(0.7);
  Drag(top - Vector2(0, 150), top);
  Seconds(1);
  // If the first cell could still be reached, the last check would pass without any scrolling
  // back, so the test stops here.
  ASSERT_FALSE(Reaches(first));
  // Guest4 to Guest8 leave and Guest3 stays as the one watcher. The list is now too short for its
  // scrolled position and has to move back to show that watcher.
  for (int i = 4; i < 9; ++i) people[static_cast<std::size_t>(i)].Send<CS_PacketRoomLeaveReq>();
  Until("the first of them", [&] { return Reaches(first); });
}

TEST_F(WaitingRoom, ALateKickSparesANewPlayerInTheSlot) {
  Guest ben(server, "Ben"), cleo(server, "Cleo");
  Create({.password = "sesame"});
  Join(ben, "sesame");
  // Both numbers are kept now, because Ben's slot can't be looked up after he has left and Cleo
  // needs the room's number to enter.
  const int seat = room().IDSlot(ben.usersn), number = room().RoomInfo->roomno;
  Tap(kWindow + "TopRight/ButtonPlayers");
  Tap(Format("{0}player_1_{1:00}/ButtonKick", kCells, seat));
  WaitFor(kYes);
  {
    // While this object lives, Juno's client doesn't hear that Ben has left and Cleo has come. The
    // confirmation must be tapped inside the block, when the client still takes the seat for
    // Ben's.
    HeldServerMessages late(*this);
    ben.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
    cleo.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>(
        [&](auto& request) { request.roomno = number, request.passwd = "sesame"; });
    Tap(kYes);
  }
  // The kick did reach the server. Cleo is therefore spared although the request was sent, and not
  // because the client kept it back.
  EXPECT_EQ(server.Received<CS_PacketOperateSlotReq>().size(), 1);
  Until("the other guest", [&] { return room().IDSlot(cleo.usersn) == seat; });
  // A wrong kick could arrive a little after Cleo first appears, so her seat is checked again a
  // second later.
  Seconds(1);
  EXPECT_EQ(room().IDSlot(cleo.usersn), seat);
}

TEST_F(WaitingRoom, AGuestCanGetReadyWatchWalkAndBeKicked) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  EnterRoomOf(ada);
  Join(ben, "sesame");
  // In these requests operation 2 removes the player in a slot and operation 1 closes the slot.
  // Ada has slot 0, Juno 1 and Ben 2, which leaves slot 3 free to be closed.
  for (auto [slot, operation] : {std::pair(2, 2), std::pair(3, 1)})  // Ada removes Ben, and closes a slot
    ada.Send<CS_PacketOperateSlotReq>(
        [&](auto& request) { request.slot = slot, request.operate = operation; });
  Until("the closed place", [this] { return Text(kPlates + "3") == "Closed"; });
  EXPECT_TRUE(ChatShows("Ben was removed by Ada."));
  Tap(PointOf(WaitFor(kPlates + "3")));  // a guest cannot open the closed slot
  Tap(kButtons + "Ready");
  Shot("guest");
  Tap(kButtons + "Cancel");
  InterfaceCamera::Click(WaitFor(kButtons + "Ready"));  // ignored: too soon after "Cancel"
  Frames(3);
  EXPECT_FALSE(room().PlayerReady(usersn));

  Tap(kButtons + "Watch");
  WaitFor(kButtons + "Enter");
  EXPECT_EQ(room().GetWatchPlayerCount(), 1);
  Shot("watching");
  Tap(kButtons + "Enter");
  WaitFor(kButtons + "Ready");

  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  const Vector3 before = room().GetMyRole()->GetPosition();
  // The stick is pulled along one axis only, so the walk can be judged by z alone.
  Drag(stick + Vector2(0, -10), stick + Vector2(0, -60), 1.2);
  Seconds(0.5);
  Shot("walked");
  std::vector<std::shared_ptr<CS_PacketRoomWalkRes>> steps;
  // Ada hears the walk as a series of steps. Only the one marked as final tells where Juno
  // stopped, so the list is read again until its last entry has that mark.
  Until("the last step", [&] {
    steps = ada.Heard<CS_PacketRoomWalkRes>();
    return !steps.empty() && steps.back()->finalstep;
  });
  // Ada must have been told the same place that Juno's own client shows, to within 0.01. The next
  // check makes sure that Juno walked at all, as two unchanged positions would agree too.
  EXPECT_NEAR(steps.back()->posz, room().GetMyRole()->GetPosition().z, 0.01);
  EXPECT_GT(steps.back()->posz, before.z + 0.3f);

  // Juno is in slot 1 again: when she came back from watching, it was the lowest free slot for
  // dancers.
  ada.Send<CS_PacketOperateSlotReq>([](auto& request) { request.slot = 1, request.operate = 2; });
  WaitForSquare();
  EXPECT_TRUE(Sees("MessageBoxWindow"));
  Shot("sent_out");
}

TEST_F(WaitingRoom, TheMasterCanCloseAndReopenASlotByItsPlate) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create({.password = "sesame"});
  Tap(kPlates + "1");
  Until("a closed place", [this] { return Text(kPlates + "1") == "Closed"; });
  Join(ada, "sesame");
  // Slot 1 is closed, so Ada is given the next one. After it has been opened again, Ben gets slot
  // 1 although he comes later.
  EXPECT_EQ(room().IDSlot(ada.usersn), 2);
  Shot("closed_place");
  Seconds(0.5);  // an immediate tap would count as a double tap
  Tap(kPlates + "1");
  Until("a free place", [this] { return Text(kPlates + "1") == "Free"; });
  Join(ben, "sesame");
  EXPECT_EQ(room().IDSlot(ben.usersn), 1);
}

TEST_F(WaitingRoom, PinchingAndTheMouseWheelZoom) {
  Create({.password = "sesame"});
  // Measures from the camera to Juno's own avatar, so a smaller number means that the view is
  // nearer.
  auto distance = [] {
    return glm::distance(CameraControl::Instance->node->Position(),
                         room().GetMyRole()->Controller()->Position());
  };
  auto turnWheel = [this](float notches) {
    Input::Post({.kind = InputEvent::Kind::Wheel, .position = {0, notches}});
    Frames(2);
  };
  Frames(2);
  const float usual = distance();
  const Vector2 middle(480, 330), apart(30, 0);
  // The fingers begin at x = 450 and x = 510, which is 60 apart. Only finger 1 then moves, to x =
  // 630, so the gap grows by 120 to 180 and the camera is expected 1.2 nearer.
  for (int finger : {0, 1}) Touch(TouchPhase::Began, middle + apart * (finger ? 1.0f : -1.0f), finger);
  Touch(TouchPhase::Moved, middle + apart * 5.0f, 1);
  for (int finger : {0, 1}) Touch(TouchPhase::Ended, middle + apart * (finger ? 5.0f : -1.0f), finger);
  Frames(2);
  EXPECT_NEAR(distance(), usual - 1.2f, 0.05);
  EXPECT_FALSE(room().GetMyRole()->isMoving) << "neither finger has tapped the ground";
  Shot("nearer");
  // A wheel event uses its position field for the notches, so the place of the pointer has to be
  // set by a mouse event beforehand.
  Input::Post({.kind = InputEvent::Kind::Mouse, .code = -1, .position = middle});
  turnWheel(2);
  EXPECT_NEAR(distance(), usual - 1.7f, 0.05);
  // Two notches brought the camera 0.5 nearer. Fifty notches the other way must still end at the
  // usual distance, which is thus the farthest one.
  turnWheel(-50);
  EXPECT_NEAR(distance(), usual, 0.05);
}

TEST_F(WaitingRoom, ButtonsOpenTheirWindowsAndALoneMasterCannotWatch) {
  Create({.password = "sesame"});
  for (const char* button : {"TopLeft/ButtonItems", "BottomRight/Grid/Gift", "BottomRight/Grid/Item",
                             "TopRight/ButtonMount", "TopLeft/ButtonMenu", "BottomRight/Grid/Setting",
                             "BottomRight/Grid/Invite", "BottomRight/Grid/Interact"}) {
    Tap(kWindow + button);
    Seconds(1);
    Shot(std::string(Split(button, '/').back()));
    UIManager::CloseAllHoverWindow();
    // Some buttons open a window over the room and others one in its place. If the room's window
    // is still hidden after the first kind has been closed, the second kind is left by going back.
    if (!Sees(kWindow + "Top")) UIManager::ReturnOpenWindow();
    Seconds(1.5);
  }
  Shot("afterwards");
  Tap(kButtons + "Watch");  // a lone player cannot watch
  Seconds(0.3);
  // Slot 0 is where Juno sat as the creator, so the tap on "Watch" has not moved her.
  EXPECT_EQ(room().SelfSlot(), 0);
}

TEST_F(WaitingRoom, ATapOutsideAMenuOnlyClosesIt) {
  const std::string board = "SmallChatBoardRoom/small_chat_window/BottomLeft/Chat_Input/txt/";
  Create({.password = "sesame"});
  // Each pair holds the button that opens a menu and the part of it that shows whether it is open.
  // Only the first pair names its type; the braces after it are converted to the same one.
  for (auto [opener, menu] : {std::pair(kWindow + "TopLeft/ButtonMenu", "HallMenuWindow/Container/Grid"),
                              {board + "ButtonExpression", "InputExpression/Container/center"}}) {
    Tap(opener);
    WaitFor(menu);
    // Taps the place of the room's "back" arrow while the menu is open. The menu must use up this
    // tap; the second of waiting below would reveal a departure from the room.
    Tap(PointOf(WaitFor(kWindow + "TopLeft/Return")));
    Until("no menu", [&] { return !Sees(menu); });
    Seconds(1);
    EXPECT_TRUE(Sees(kWindow + "TopLeft/Return")) << menu;
  }
}

TEST_F(WaitingRoom, ASecondTapOnTheArrowOfAWindowAboveDoesNotLeaveTheRoom) {
  constexpr double kDoubting = 0.5;
  const std::string arrow = kWindow + "TopLeft/Return";
  Create({.password = "sesame"});
  // The place is noted while nothing covers the arrow, because the same spot is tapped later when
  // another window is open.
  const Vector2 place = PointOf(WaitFor(arrow));
  // Opens a window, goes back twice with half a second between, and expects to be still in the
  // room: the first step closes the window and the second must be ignored. ASSERT_TRUE leaves only
  // this lambda, so after a failure the test goes on with the next window.
  auto close = [&](const std::string& opener, bool byKey) {
    Tap(kWindow + opener);
    Seconds(1);
    if (byKey) {
      Input::PostKey(Key::Escape);
      Seconds(kDoubting);
      Input::PostKey(Key::Escape);
    } else {
      TapTwice(*this, place, kDoubting);
    }
    Seconds(1);
    ASSERT_TRUE(Room::CurrentRoom() && Reaches(arrow)) << opener << byKey;
  };
  for (auto* opener : {"Setting", "Item"})  // "Song" lies over the room's window, the bag replaces it
    for (bool byKey : {false, true}) close(Format("BottomRight/Grid/{0}", opener), byKey);
  for (auto* list : {"ButtonMount", "ButtonPlayers"}) close(Format("TopRight/{0}", list), true);
  Tap(arrow);
  WaitForSquare();

  Create({.password = "sesame"});  // a player who has come in by mistake leaves at once
  Until("the arrow", [&] { return Reaches(arrow); });
  Seconds(kDoubting);
  TapBlindly(*this, place);
  WaitForSquare();
}

TEST_F(WaitingRoom, NoDancerStandsBehindTheStickOnAnyScreenSize) {
  Guest ada(server, "Ada");
  EnterRoomOf(ada);
  // Taps a point beside Ada's middle, given in her own coordinates and projected onto the screen.
  // Her menu opens only if the tap reaches her, so a joystick lying over that point would make the
  // check fail.
  auto expectFree = [&](const std::string& when) {
    Shot(when);
    const Vector3 arm = room().GetRole(ada.usersn)->node->ToWorld({0.15f, 0.7f, 0});  // near the joystick
    Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(arm)));
    Seconds(0.5);
    EXPECT_TRUE(Sees("PopupMenuWindow")) << when;
    UIManager::CloseWindow("PopupMenuWindow");
  };
  for (auto [width, height] : {std::pair(1280, 1024), {960, 640}, {1600, 720}, {1024, 768}}) {
    Screen::SetSize(width, height);
    Seconds(0.5);
    expectFree(Format("{0}x{1}", width, height));
  }
  // Watching and coming back changes who stands where, so the same check is made once more after
  // it.
  Tap(kButtons + "Watch");
  Tap(kButtons + "Enter");
  WaitFor(kButtons + "Ready");
  expectFree("back_from_watching");
  // The size was set by a static call and not by a local object, so leaving the test would not
  // undo the 1024x768 from the loop's last step.
  Screen::SetSize(960, 640);
}

TEST_F(WaitingRoom, ANarrowScreenShowsAWatchingFriend) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  Join(ada, "sesame");
  Screen::SetSize(1024, 768);
  Seconds(0.5);
  Camera& camera = *CameraControl::Instance->MainCamera();
  // Read after the change of size, so that it is the angle this narrow screen has without a
  // watcher. The view must return to it when Ada has left.
  const float usual = camera.fieldOfView;
  ada.Ask<CS_PacketEnterAudienceSlotRes, CS_PacketEnterAudienceSlotReq>();
  Seconds(1);
  Shot("watched");
  for (float side : {-0.15f, 0.15f}) {
    // Across the screen, viewport coordinates run from 0 to 1. Points on both sides of Ada are
    // tested, so she must be visible in her full width and not just by half.
    const float x = camera.WorldToViewport(room().GetRole(ada.usersn)->node->ToWorld({side, 0.5f, 0})).x;
    EXPECT_TRUE(x > 0 && x < 1) << x;
  }
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Seconds(1);
  EXPECT_NEAR(camera.fieldOfView, usual, 0.1f);
  Screen::SetSize(960, 640);
}

TEST_F(WaitingRoom, ConfirmingAKickSparesANewPlayerInTheSlot) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create({.password = "sesame"});
  Join(ada, "sesame");
  Tap(kWindow + "TopRight/ButtonPlayers");
  Tap(kCells + "player_1_01/ButtonKick");
  // The question about Ada is still open when she leaves and Ben takes her slot. This time Juno's
  // client hears of both before "OK" is tapped, so the answer must count for Ada and not for slot
  // 1.
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Join(ben, "sesame");
  Tap(kYes);
  Seconds(0.5);
  EXPECT_EQ(room().SlotID(1), ben.usersn);
}

TEST_F(WaitingRoom, AKickButtonThatJustMovedIgnoresATap) {
  Guest ada(server, "Ada"), ben(server, "Ben"), eve(server, "Eve");
  Create({.password = "sesame"});
  for (auto* guest : {&ada, &ben, &eve}) Join(*guest, "sesame");
  Tap(kWindow + "TopRight/ButtonPlayers");
  Seconds(1);
  const std::string ofEve = kCells + "player_1_03/ButtonKick";
  const Vector2 place = PointOf(WaitFor(kCells + "player_1_02/ButtonKick"));
  ada.Send<CS_PacketRoomLeaveReq>();
  // Ada, Ben and Eve have slots 1, 2 and 3. When Ada's cell goes, the others move up and Eve's
  // button lands exactly where Ben's was, so a tap meant for Ben would hit Eve.
  Until("Eve in Ben's place", [&] { return PointOf(World::Find(ofEve)) == place; });
  TapBlindly(*this, place);
  Seconds(1);
  EXPECT_FALSE(Sees(kYes));
  // The same place works again after a second, so the button was blocked for a short time only.
  Tap(place);
  WaitFor(kYes);
}

TEST_F(WaitingRoom, MessagesWithInvalidNumbersAreDropped) {
  Create({.password = "sesame"});
  ExpectErrors("is dropped");
  // The whole player is encoded for comparison, so a change in any encoded field is noticed, and
  // not just one in the slot or the team.
  const std::string before = room().Players[0]->Encode();
  // One number lies below the range and the other above it. In the messages below the remaining
  // fields are filled with usable values, such as oldslot 0 for Juno's own place, so the bad
  // number is the reason for dropping them.
  for (int slot : {-1, 99}) {
    ReceivePush<CS_PacketRoomReadyRes>([&](auto& push) { push.slot = slot, push.ready = true; });
    ReceivePush<CS_PacketChangeMasterRes>([&](auto& push) { push.slot = slot; });
    ReceivePush<CS_PacketOperateSlotRes>([&](auto& push) { push.slot = slot, push.operate = 2; });
    ReceivePush<CS_PacketRoomLeaveNoticeRes>([&](auto& push) { push.slot = slot; });
    ReceivePush<CS_PacketEnterAudienceSlotRes>([&](auto& push) { push.oldslot = 0, push.newslot = slot; });
    ReceivePush<CS_PacketEnterRoomNoticeRes>([&](auto& push) {
      push.userinfo = Message::Copy(*room().Players[0]);
      push.userinfo->teamidx = static_cast<TEAMIDX>(slot);
    });
    ReceivePush<CS_PacketChangeTeamRes>([&](auto& push) { push.team = static_cast<TEAMIDX>(slot); });
  }
  ReceivePush<CS_PacketChangeMasterRes>([](auto& push) { push.slot = 3; });  // slot 3 is empty
  EXPECT_EQ(room().Players[0]->Encode(), before);
  EXPECT_EQ(room().RoomInfo->mastersn, usersn);
}

TEST_F(WaitingRoom, AFullReadyRoomAsksItsMasterAndStartsWithoutAnAnswer) {
  // The request is recorded but not acted on. No round begins, so the test can count how often the
  // client asks for one.
  server.Replace<CS_PacketGameStartReq>([](Session&, auto&) {});
  Create({});
  WaitForCompany();
  // The first question must not come within 29 seconds. Tap then waits for it and declines, and
  // for the next 55 seconds it must stay away before it is asked again.
  Seconds(29);
  EXPECT_FALSE(Sees("MessageBoxCountDownWindow"));
  Tap("MessageBoxCountDownWindow/Mask/Background/Cancel");
  Seconds(55);
  EXPECT_FALSE(Sees("MessageBoxCountDownWindow"));
  WaitFor("MessageBoxCountDownWindow");
  Shot("asked");
  EXPECT_EQ(Text("MessageBoxCountDownWindow/Mask/Background/Others"), "A question");
  EXPECT_TRUE(server.Received<CS_PacketGameStartReq>().empty());
  // The second question is left open, and the start must be requested without an answer.
  Until("the start", [this] { return server.Received<CS_PacketGameStartReq>().size() == 1; });
}

TEST_F(WaitingRoom, TheMasterIsNotAskedToStartAfterADancerLeaves) {
  const std::string question = "MessageBoxCountDownWindow", password = "sesame";
  Create({.password = password});
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  auto getReady = [](Guest& guest, bool yes = true) {
    guest.Send<CS_PacketRoomReadyReq>([&](auto& request) { request.ready = yes; });
  };
  for (Guest* guest : {&ada, &ben, &cleo}) Join(*guest, password), getReady(*guest);
  WaitFor(question, 60);
  cleo.Send<CS_PacketRoomLeaveReq>();
  // The limit of two seconds matters: the question has to close because Cleo left, and not because
  // its countdown ran out.
  Until("its end", [&] { return !Sees(question); }, 2);

  Join(cleo, password);
  getReady(cleo);
  WaitFor(question, 60);
  Tap(question + "/Mask/Background/Cancel");
  Until("the others know", [] { return ChatShows("The host wants to wait a little."); });
  for (bool yes : {false, true}) getReady(ada, yes);
  WaitFor(question, 90);  // Juno is asked again after Ada has changed her mind twice
  // News now reaches Juno a second late, so her "Cancel" answers a question that no longer fits
  // the room.
  line->delay = 1;        // Juno declines before she hears that Cleo left
  cleo.Send<CS_PacketRoomLeaveReq>();
  Tap(question + "/Mask/Background/Cancel");
  // Ninety seconds is as long as the repeated question was given above, so one that was still due
  // would have appeared by now.
  Seconds(90);
  EXPECT_FALSE(Sees(question));
  EXPECT_TRUE(server.Received<CS_PacketGameStartReq>().empty());
}

TEST_F(WaitingRoom, ARoundStartsDespiteAnAbsentMastersOpenSettings) {
  server.Replace<CS_PacketGameStartReq>([](Session&, auto&) {});
  Create({});
  // The settings are opened before the company arrives and are not touched again. Juno therefore
  // counts as absent and gets no extra time, unlike in the next test, where she opens them in a
  // full room.
  Tap(kButtons + "Grid/Setting");
  WaitForCompany();
  Until("the start", [this] { return server.Received<CS_PacketGameStartReq>().size() == 1; }, 50);
  EXPECT_FALSE(ChatShows("The host wants to wait a little.")) << "he has said nothing";
  Until(
      "it is said again, as after a lost line",
      [this] { return server.Received<CS_PacketGameStartReq>().size() == 2; }, 50);
}

TEST_F(WaitingRoom, ABusyMasterGetsMoreTimeOnceAndForEachChange) {
  const std::string question = "MessageBoxCountDownWindow";
  Create({});
  WaitForCompany();
  Tap(kButtons + "Grid/Setting");
  Until("more time", [] { return ChatShows("The host wants to wait a little."); }, 35);
  Seconds(50);
  Tap("DanceSettingWindow/Left/SelectModel/Right");
  Tap("DanceSettingWindow/Bottom/OK");
  Tap(kButtons + "Grid/Setting");
  // Together with the 50 seconds above, this makes 75 since the first delay was announced. There
  // is still no question, because the changed model has earned her more time.
  Seconds(25);
  EXPECT_FALSE(Sees(question));
  WaitFor(question, 10);
  Shot("asked_over_the_list");
  // The settings window is open at this moment, so the question has to lie above it to be
  // answered.
  EXPECT_TRUE(Reaches(question + "/Mask/Background/Cancel"));
  Until("the round", [] { return Room::IsGaming(); }, 20);
}

// Ada, the master, leaves while Juno enters.
TEST_F(WaitingRoom, BecomingMasterWhileEnteringIsAnnounced) {
  Guest ada(server, "Ada");
  const int number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
                            [](auto& request) { request.roomname = "Ada's", request.passwd = "sesame"; })
                         ->roominfo->roomno;
  GameNetHandler::EnterRoomReq(number, "sesame");
  // Ada hears of the entry once the server has let Juno in. If she left before that, the room
  // could be gone; if she left after Juno's client had finished entering, the case would not be
  // tested.
  Until("her entry", [&] { return !ada.Heard<CS_PacketEnterRoomNoticeRes>().empty(); });
  ada.Send<CS_PacketRoomLeaveReq>();
  WaitForRoom();
  Until("the news", [&] { return ShowsTip("You are the host now."); }, 1);
  EXPECT_TRUE(Sees(kButtons + "Begin"));
  EXPECT_EQ(room().RoomInfo->mastersn, usersn);
}

TEST_F(WaitingRoom, TheLoadingScreenStaysUntilThePlayersAreKnown) {
  std::string late;
  server.Do([&] {
    // Each message body on its way out passes through this hook, which has to send it on itself.
    // The list of players is stored instead of sent. The cast to void gives both branches of the
    // conditional the same type.
    server.between = [&](Server::Session& to, const std::string& body) {
      const bool isList = Frames::ReadIds(body).Key() == Server::MessageKeyOf<CS_PacketRoomSlotlistRes>();
      isList ? void(late = body) : to.SendBody(body);
    };
  });
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomname = "Ours"; });
  Until("the list", [&] { return !late.empty(); });
  Seconds(2);
  EXPECT_TRUE(Sees("/TopUI/Loading/Picture"));
  server.Do([&] {
    // The hook must go before the list is sent, or it would catch the list a second time. It also
    // refers to a local string, so it must not outlive the test.
    server.between = nullptr;
    server.FindPlayer(usersn)->SendBody(late);
  });
  WaitForRoom();
  Frames(2);
  EXPECT_FALSE(Sees("/TopUI/Loading/Picture"));
}

TEST_F(WaitingRoom, ADisconnectWhileEnteringShowsTheReconnectWindow) {
  // Without an answer to this request the client has a room but doesn't know its people, and is
  // held in the middle of entering.
  server.Replace<CS_PacketRoomSlotlistReq>([](Session&, auto&) {});
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomname = "Ours"; });
  Until("the room", [] { return Room::CurrentRoom() != nullptr; });
  // From here on nothing the server sends gets through, so the attempts to reconnect can't succeed
  // until the hook is removed below.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  server.CutLines();
  Until("a way out", [&] { return Reaches("ReconnectServerWindow/Board/SignIn"); });
  server.Do([&] { server.between = nullptr; });
  server.Restore<CS_PacketRoomSlotlistReq>();
  Until("its people", [] { return Room::CurrentRoom() && room().GetMyRole(); }, 40);
}

TEST_F(WaitingRoom, AnAnswerLostWhileReconnectingDoesNotLoseTheRoom) {
  Create({.password = "sesame"});
  const int number = room().RoomInfo->roomno;
  server.CutLines();
  WaitForReturn();  // so that the next cut follows a reconnect
  // Swallows one kind of request during a reconnect and restores its handler once the request has
  // been seen, so that a repeated one is answered. The argument only tells the lambda which type
  // to use. Success means being in the room with the same number, not in a new one.
  auto loseOne = [&]<class Request>(const Request&) {
    server.Replace<Request>([](Session&, const auto&) {});
    const auto asked = server.Received<Request>().size();
    server.CutLines();
    Until("a request", [&] { return server.Received<Request>().size() > asked; });
    server.Restore<Request>();
    WaitForReturn();
    EXPECT_TRUE(Room::CurrentRoom() && room().RoomInfo->roomno == number) << typeid(Request).name();
  };
  loseOne(CS_PacketLoginKeyReq());
  loseOne(CS_PacketLoginLoginReq());
  loseOne(CS_PacketEnterGameReq());
  loseOne(CS_PacketBinFileVerReq());
}

TEST_F(WaitingRoom, MasterRightsAndOpenSettingsSurviveADisconnect) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create({.password = "sesame"});
  Join(ada, "sesame");
  const int number = room().RoomInfo->roomno, song = room().RoomInfo->musicid;
  ada.Send<CS_PacketChatRoomReq>([](auto& request) { request.content = "555 123"; });
  Tap(kButtons + "Grid/Setting");
  // Picks the third song without confirming it. The choice exists only in the open window, so the
  // room must still have the old song after the return, and "OK" must still apply the new one.
  Tap(PointOf(WaitFor("DanceSettingWindow/Bord/Scroll View/Grid")->Get<Grid>()->ChildList().at(2)));
  server.CutLines();
  auto enter = [&](auto& request) { request.roomno = number, request.passwd = "sesame"; };
  ben.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>(enter);  // Ben can enter: the room still exists
  // Ada moves while Juno is offline. The count of watchers at the end shows that Juno learns on
  // her return what she has missed.
  ada.Send<CS_PacketEnterAudienceSlotReq>();
  WaitForReturn();
  Until("the two", [&] { return room().GetRole(ada.usersn) && room().GetRole(ben.usersn); });
  EXPECT_EQ(room().RoomInfo->musicid, song);
  Tap("DanceSettingWindow/Bottom/OK");
  Until("her choice", [&] { return room().RoomInfo->musicid != song; });
  Shot("after_the_cut");
  EXPECT_TRUE(ChatShows("555 123"));
  EXPECT_TRUE(Sees(kButtons + "Begin"));
  EXPECT_EQ(room().GetWatchPlayerCount(), 1);
}

TEST_F(WaitingRoom, ReturningFromTheShopKeepsTheCurrentTeam) {
  Create({.teams = 1, .password = "sesame"});
  Tap(kWindow + "TopRight/ToggleTeamBlue");
  Until("blue", [this] { return room().PlayerTeam(usersn) == 2; });
  Open("ShopWindow");
  server.Do([&] {  // the server changes Juno's team, as after a change of mode
    // The request is handled as if it came from Juno, although her client sent nothing. The client
    // last asked for blue, so it must not go back to that choice when the shop closes.
    server.FindPlayer(usersn)->Ask<CS_PacketChangeTeamReq>(
        0, [](auto& request) { request.team = TEAMIDX::TEAM_RED; });
  });
  Until("red", [this] { return room().PlayerTeam(usersn) == 1; });
  UIManager::ReturnOpenWindow();
  Seconds(1);
  EXPECT_EQ(room().PlayerTeam(usersn), 1);
}

TEST_F(WaitingRoom, TheMastersChosenSongSurvivesADisconnect) {
  Create({.password = "sesame"});
  // A copy and not a reference, because the room's data changes once the new song is accepted.
  const auto before = *room().RoomInfo;
  Tap(kButtons + "Grid/Setting");
  Tap(PointOf(WaitFor("DanceSettingWindow/Bord/Scroll View/Grid")->Get<Grid>()->ChildList().at(2)));
  LoseRequest<CS_PacketChangeMusicReq>(*this, [&] { Tap("DanceSettingWindow/Bottom/OK"); });
  Until("her choice", [&] { return room().RoomInfo->musicid != before.musicid; });
  int song = 0;
  // The client showing the new song is not enough, since the request was lost once. The server's
  // own record has to agree with it.
  server.Do([&] { song = Server::Rooms::Find(server, before.roomno)->info.musicid; });
  EXPECT_EQ(song, room().RoomInfo->musicid);
}

TEST_F(WaitingRoom, AWatcherStaysAWatcherAfterReconnecting) {
  Guest ada(server, "Ada");
  EnterRoomOf(ada);
  Tap(kButtons + "Watch");
  WaitFor(kButtons + "Enter");
  server.CutLines();
  WaitForReturn();
  EXPECT_TRUE(Sees(kButtons + "Enter"));
  EXPECT_EQ(room().GetDancePlayerNum(), 1);
}

TEST_F(WaitingRoom, MovingAnIdlePlayerToTheWatchersIsExplainedAtTheNextTap) {
  Guest ada(server, "Ada");
  EnterRoomOf(ada);
  for (bool isLineDead : {false, true}) {
    SCOPED_TRACE(isLineDead);
    const std::string why = isLineDead
                                ? "You became a watcher while you were offline. Tap Dance to join the others."
                                : "The others were waiting, so you are watching. Tap Dance to join them.";
    Until("no other tip", [&] { return !ShowsTip(why); });
    Time::Turn(60);
    // On the dead line the server moves Juno, but the message about it is thrown away. She learns
    // of it only by reconnecting after the cut, and therefore gets the other explanation.
    if (isLineDead) server.Do([&] { server.between = [](auto&, auto&) {}; });
    MoveToWatchers();
    server.Do([&] { server.between = nullptr; });
    if (isLineDead) server.CutLines();
    WaitFor(kButtons + "Enter");
    Seconds(1);
    EXPECT_FALSE(ShowsTip(why)) << "she is not there yet";
    Tap(kButtons + "Enter");
    Until("the reason", [&] { return ShowsTip(why); }, 1);
    WaitFor(kButtons + "Ready");
  }
}

TEST_F(WaitingRoom, GettingReadyOverridesASimultaneousMoveToTheWatchers) {
  Guest ada(server, "Ada");
  EnterRoomOf(ada);
  {
    const HeldServerMessages late(*this);
    // The server has already made Juno a watcher, but her client still shows "Ready" because the
    // message is held back. Her tap must bring her back among the dancers and make her ready.
    MoveToWatchers();
    Tap(kButtons + "Ready");
  }
  WaitFor(kButtons + "Cancel");
  // The reason for a move is told at the player's next tap, so one more tap is needed to show that
  // no tip is waiting.
  Tap(kWindow + "TopRight/ButtonPlayers");
  Seconds(0.5);
  EXPECT_FALSE(Sees("TopUI/Tips/Tip(Clone)")) << "nothing has gone wrong";
}

TEST_F(WaitingRoom, AWatcherChoosingATeamIsToldToJoinTheDancersFirst) {
  Create({.teams = 1, .password = "sesame"});
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  Tap(kButtons + "Watch");
  WaitFor(kButtons + "Enter");
  Tap(kWindow + "TopRight/ToggleTeamBlue");
  Until("the reason", [&] { return ShowsTip("Join the dancers first."); });
}

TEST_F(WaitingRoom, AMessageExplainsWhyAnIdleGuestWasRemoved) {
  Guest ada(server, "Ada");
  EnterRoomOf(ada);
  server.Do([&] {
    auto& hers = *Server::Rooms::FindByPlayer(server, usersn);
    // The server removes her by itself here, without a request from the master. The message must
    // therefore name the waiting players as the reason.
    Server::Rooms::Kick(hers, hers.SlotOf(usersn));
  });
  WaitFor("MessageBoxWindow");
  EXPECT_TRUE(Text("MessageBoxWindow/Mask/Background/Board/Label")
                  .starts_with("The others were waiting, and no place was free"));
}

TEST_F(WaitingRoom, AMasterBrowsingSongsStaysMasterUntilInactive) {
  Create({.password = "sesame"});
  Guest ada(server, "Ada");
  Join(ada, "sesame");
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Tap(kButtons + "Grid/Setting");
  const auto songs = WaitFor("DanceSettingWindow/Bord/Scroll View/Grid")->Get<Grid>()->ChildList();
  // Moves the clock second by second and gives the server a job after each step, so it sees the
  // time pass gradually and not in one jump.
  const auto pass = [&](int seconds) {
    for (int second = 0; second < seconds; ++second) {
      Time::Turn(1);
      server.Do([] {});
    }
    Frames(2);
  };
  for (int minute = 0; minute < 7; ++minute) {
    pass(55);
    // Seven rounds of 55 seconds make 385, more than the 310 that cost Juno her place below, so it
    // is the taps that keep her master. The remainder by 3 makes each tap choose a different song
    // from the one before.
    Tap(PointOf(songs.at(minute % 3)));
  }
  EXPECT_EQ(room().RoomInfo->mastersn, usersn);
  pass(310);
  Until("another host", [&] { return room().RoomInfo->mastersn == ada.usersn; });
}

TEST_F(WaitingRoom, ReconnectingLateReturnsOnlyToTheSameRoom) {
  Guest ada(server, "Ada");
  Create({.password = "sesame"});
  Join(ada, "sesame");
  const int number = room().RoomInfo->roomno;
  CutLinesForLong();
  WaitFor(kButtons + "Ready");  // Ada has become the master
  EXPECT_TRUE(ChatShows("Ada is the host now."));

  // Juno's slot must have expired before Ada leaves. The old room is then empty and closes, which
  // frees its number.
  CutLinesForLong();
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  auto open = [](auto& request) { request.roomname = "Another"; };
  ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(open);  // the new room reuses the free number
  // If the new room had a different number, the test would prove nothing, because Juno would
  // simply find no room.
  server.Do([&] { EXPECT_TRUE(Server::Rooms::Find(server, number)); });
  WaitForSquare();
}

TEST_F(WaitingRoom, APlayerRemovedByTheServerReadsWhyInTheHall) {
  Create({.password = "sesame"});
  Tap(kButtons + "Grid/Setting");
  // Slot 0 is Juno's own, as she created the room. She is removed while the settings are open, so
  // that window must not keep the message or the hall from being used.
  server.Do([&] { Server::Rooms::Kick(*Server::Rooms::FindByPlayer(server, usersn), 0); });
  WaitFor("HallWindow");
  Seconds(1);
  Shot("put_out");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Tap("HallWindow/BottomRight/Create");
}

TEST_F(WaitingRoom, AnIdleDancerBecomesAWatcherAndMayDanceAgain) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Seconds(5);
  int number = 0;
  // Takes the first room the server has, so at least one must exist by now; front() on an empty
  // list is undefined.
  server.Do([&] { number = Server::Rooms::All(server).front()->Number(); });
  GameNetHandler::EnterRoomReq(number, "");
  WaitForRoom();
  Join(ada);
  ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
  Seconds(15);
  Join(ben);  // the round waits longer for a new player
  // Ada has been ready for 25 seconds, yet Juno still dances, because Ben's arrival ten seconds
  // ago has prolonged the wait. The tap on "Enter" then waits until she has been made a watcher.
  Seconds(10);
  EXPECT_TRUE(Sees(kButtons + "Ready"));
  Tap(kButtons + "Enter");
  WaitFor(kButtons + "Ready");
  Shot("dances_again");
  const auto lines = ChatManager::Instance().GetChatMessageList(ChatChannel::Room, 0, 0);
  EXPECT_TRUE(std::ranges::any_of(
      lines, [](auto& line) { return line->content.starts_with("We're starting, Juno!"); }));
}

TEST_F(WaitingRoom, TheNextRoundsLabelsAreNotTruncated) {
  Create({.mode = 2, .diff = 2});
  for (const char* name : {"LabelModeName", "LabelDiff", "LabelSceneName"}) {
    const auto label = WaitFor(kWindow + "Top/" + name)->Get<Label>();
    // ProcessedText is what the label really draws, so it differs from Text when the words don't
    // fit.
    EXPECT_EQ(label->ProcessedText(), label->Text());
  }
  Shot("next_round");
}

TEST_F(WaitingRoom, ANewRoomHasTheModeOfTheOpenTab) {
  Open("DanceHallWindow");
  Tap("HallWindow/Left/Dancing/Mode3");
  Tap("HallWindow/BottomRight/Create");
  // Confirms without choosing a mode in this window, so the mode can only come from the tab tapped
  // before.
  Tap("CreateDanceRoomWindow/Ensure");
  WaitForRoom();
  EXPECT_EQ(room().RoomInfo->gamemode, GAMEMODE::SINGLE_GAMEMODE_TAIKO);
}

TEST_F(WaitingRoom, ScriptsCanAccessTheRoomsAvatars) {
  Create({.password = "sesame"});
  // Lua counts from 1, so _roles[1] is Juno in slot 0, and writing _positions[2] must show up as
  // _positions[1] in C++ below. That _roles[2] stays empty shows that the two lists are separate.
  EXPECT_TRUE(Lua(R"(local room = Room.CurrentRoom()
    local me = room._roles[1]
    room._positions[2] = me
    room:SetInteractivePos(me, me)
    return me == room:GetMyRole() and not room._roles[2] and room.rolePos ~= nil and room.roleAngles ~= nil)")
                  .To<bool>());
  EXPECT_TRUE(room()._positions[1]);
}

TEST_F(WaitingRoom, SigningOutLeavesTheRoom) {
  Create({.password = "sesame"});
  GameNetHandler::Instance().ReturnLoginUI();
  Until("no room", [] { return !Room::CurrentRoom(); });
  WaitFor("LoginWindow");
}

TEST_F(WaitingRoom, ATasksGoButtonSaysWhatCanBeDoneInTheRoom) {
  constexpr int kDance = 1, kChat = 4, kPresent = 10, kSing = 27;
  const std::string here = "You can do that right here.", tip = "TopUI/Tips/Tip(Clone)";
  Create({.password = "sesame"});
  for (auto& [deed, words] :
       {std::pair{kDance, here}, {kSing, "Leave the room first."}, {kChat, here}, {kPresent, here}}) {
    Lua(Format("Helper.OpenTraceWindowById({0}, nil)", deed));
    Until(words.c_str(), [&] { return Sees(tip) && Text(tip) == words; });
    // Chatting and giving a present have the same words. Without this wait, the tip left over from
    // the first would pass for the second.
    Until("its end", [&] { return !Sees(tip); });
  }
}
