/*
 * Plays through the dance hall, room creation, quick join, invitations and following friends, with
 * Guest objects as the other players. A test arranges the server's state inside server.Do, drives
 * the client by taps or direct calls, and polls with Until, as answers arrive later. Traffic is
 * bent in two ways: server.Replace changes the answer to one kind of request, while server.between
 * receives outgoing messages and must pass on those that are to arrive. Rooms belong to the
 * channel their maker is on, so guests are placed on a channel before they create one.
 */
#include "client/protocol/messages/lobby.hpp"
#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/rooms/lobby/follow_windows.hpp"
#include "client/rooms/lobby/hall_window.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/device/settings.hpp"
#include "server/core/results.hpp"
#include "server/player/channels.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"
#include "server/player/relations_kept.hpp"
#include "server/rooms/lobby.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// Number of the text shown when a followed player's room cannot be entered. The tests below expect
// the same words for a newcomer's round, a challenge, a block by the host and a lack of seats.
constexpr int kIsDancing = 4300;

struct Lobby : Playing {
  // Both prefixes end in a slash, so that callers can append the rest of a path directly.
  static inline const std::string kHall = "HallWindow/", kList = "HallPlayersWindow/Container/BL/BG/";
  // Points at the left card of a row, which is where the friend of a player with a single friend
  // is found.
  static inline const std::string kJoin =
      "SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left/Act";

  // Returns once at least one cell is listed, so it cannot be used with a server that answers with
  // an empty list.
  void OpenHall() {
    Seconds(4);  // until the inhabitants have arrived
    Open("DanceHallWindow");
    Until("the rooms", [&] { return !CellNames().empty(); });
  }
  // The hall must be open, as the window is dereferenced at once.
  HallWindow& Hall() { return *UIManager::GetWindow<DanceHallWindow>(); }
  std::vector<std::string> CellNames() {  // returns the cells' names in layout order
    std::vector<std::string> names;
    for (Node* cell : Hall()._grid->ChildList()) names.push_back(cell->name);
    return names;
  }
  // Puts the guest on the channel first, because that decides where the room is listed. An empty
  // password leaves the room open. Tests pass 3 or 4 to place a room away from the player's own
  // channel. Returns the room's number.
  int Create(Guest& guest, const std::string& password, int channel = 1) {
    server.Do([&] { Server::Channels::Enter(*server.FindPlayer(guest.usersn), channel); });
    auto fill = [&](auto& request) {
      request.roomname = "Practice with Ada";
      request.passwd = password;
    };
    return guest.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(fill)->roominfo->roomno;
  }
  // Waits for the window, so it suits only invitations that are shown at once. Those that must be
  // held back or refused go through SendInvitation.
  void ReceiveInvitation(Guest& guest) {
    SendInvitation(guest);
    WaitFor("RoomAcceptInviteWindow");
  }
  void SendInvitation(Guest& guest) {
    // The request is made on the guest's session at the server, with the player as its single
    // target.
    server.Do([&] {
      server.FindPlayer(guest.usersn)->Ask<CS_PacketInviteReq>(0, [&](auto& request) {
        request.targetsn = {usersn};
      });
    });
  }
  // Looks a player up by nick and remembers the cell's name rather than the node. The tap then
  // finds the cell by its path, even if the list has been rebuilt since.
  void TapPlayer(const std::string& grid, const std::string& nick) {
    std::string row;
    Until(nick + "'s row", [&] {
      Node* list = WaitFor(grid);
      // The grid also holds cells that are inactive or scaled to nothing. They may still carry an
      // old nick, so they do not count.
      for (int i = 0; i < list->ChildCount(); ++i)
        if (Node* cell = list->Child(i); cell->IsActive() && cell->LocalScale().x > 0 &&
                                         cell->Find("LabelName")->Get<Label>()->Text() == nick)
          row = cell->name;
      return !row.empty();
    });
    Tap(grid + "/" + row + "/Row");
  }
  void ChooseMenuEntry(int text) {  // taps an entry of the open popup menu
    Node* grid = WaitFor("PopupMenuWindow")->GetInChildren<Grid>()->node;
    // Gives the menu time to finish opening, so that the position taken for the tap is the final
    // one.
    Seconds(0.3);
    for (Node* button : grid->Get<Grid>()->ChildList())
      if (button->GetInChildren<Label>()->Text() == Helper::GetLanguage(text))
        return Tap(PointOf(button->GetInChildren<Label>()->node));
    // Reached only if no label matched, as a match returns from inside the loop.
    FAIL() << "the menu has no " << Helper::GetLanguage(text);
  }
  void JoinQuickly(int mode, int teams) {
    Tap(kHall + "BottomRight/FastJoin");
    Tap(Format("FastJoinWindow/Select/Grid/Mode{0}", mode));
    // Entries are chosen by their text, numbered from 8120 upwards: teams 1 gives 8121, the entry
    // that makes a room with teammode 1 in the test of room settings.
    WaitFor("FastJoinWindow/Select/TeamMode/Border")
        ->Get<DropDown>()
        ->SetValue(Helper::GetLanguage(8120 + teams));
    Shot("quick_join");
    Tap("FastJoinWindow/Select/Ensure");
  }
  // Returns a copy, so the caller can go on using the details after the room has been left. The
  // pointer is tested first because there is no current room until the entry succeeds.
  PacketRoomInfo WaitForRoom() {
    Until("the room", [] { return Room::CurrentRoom() && Room::CurrentRoom()->enterRoomFinish; });
    Seconds(0.5);
    return *Room::CurrentRoom()->RoomInfo;
  }
  // Clears the field first, so that nothing of the earlier entry mixes with the new one.
  void Retype(const std::string& path, const std::string& text) {
    WaitFor(path)->Get<InputField>()->SetValue("");
    Type(path, text);
  }
  // Compares whole texts and accepts any active label of the top layer. A tip left over from an
  // earlier step counts too, so a test that expects the same words twice must let the first tip
  // fade.
  bool ShowsTip(const std::string& text) {
    return std::ranges::any_of(TopUI::Instance().node->AllInChildren<Label>(), [&](Label* label) {
      return label->node->IsActive() && label->Text() == text;
    });
  }
};

}  // namespace

TEST_F(Lobby, ListsFiltersAndUpdatesItsRooms) {
  Guest ada(server, "Ada");
  constexpr auto kGrowth = REDPOINT::REDPOINT_GROWTASK;
  // The dot is lit and seen by the client before the hall opens, so the menu has to show a state
  // that it did not witness changing.
  server.Do([&] { Server::Dots::Light(server, usersn, kGrowth); });
  Until("a reward", [&] { return RedDotManager::Instance().IsRedDot(kGrowth); });
  OpenHall();
  EXPECT_TRUE(Sees(kHall + "TopRight/Menu/RedDot"));
  const int number = Create(ada, "sesame");
  // The number is padded to two digits: room 5 is room_9_05, while room 140 keeps its three. The
  // digit in the middle ranks the room, and 9 puts an ordinary one at the end.
  const std::string cell = Format("room_9_{0:00}", number);
  Until("the new room", [&] { return CellNames().back() == cell; });
  Shot("lobby_full");
  EXPECT_TRUE(Reaches(kHall + "Page/Scroll View/Grid/" + CellNames().front()))
      << "the list begins at its top";

  server.Do([&] {
    auto& room = *Server::Rooms::Find(server, number);
    room.info.roomtopcode = 100064;
    room.info.state = FIELD_STATE::FIELD_STATE_PLAYING;
    // Comes after both changes, so that the hall hears of them together. The room's rank turns
    // from 9 to 7, which moves its cell from the last place to the first.
    Server::Rooms::UpdateLobby(room);
  });
  Until("it is on top", [&] { return CellNames().front() == Format("room_7_{0:00}", number); });
  Tap(kHall + "Left/Dancing/Mode1");
  EXPECT_EQ(CellNames().size(), 3u) << "Ada's, and classic alone and as couples";
  Shot("lobby_classic");
  // Hides rooms that are already playing. Ada's was set to playing above, so 3 cells become 2.
  Tap(kHall + "BottomLeft/Waiting/Toggle");
  EXPECT_EQ(CellNames().size(), 2u);
  // Taken back before Ada leaves, so that the next fall from 3 to 2 comes from her going and not
  // from the filter.
  Tap(kHall + "BottomLeft/Waiting/Toggle");
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Until("it has gone", [&] { return CellNames().size() == 2; });

  // Makes the server answer with the given number of invented rooms, numbered from 101, and asks
  // for the list. The count is captured by value because the handler is used after this call has
  // returned.
  auto list = [&](int rooms) {
    server.Replace<CS_PacketRoomlistReq>([=](Session& player, auto&) {
      player.Send<CS_PacketRoomlistRes>([&](auto& answer) {
        for (int i = 1; i <= rooms; ++i) {
          answer.roominfo.push_back(std::make_shared<PacketRoomInfo>());
          answer.roominfo.back()->roomno = 100 + i;
          answer.roominfo.back()->roomname = Format("Party {0}", i);
        }
      });
    });
    // Replacing the handler changes nothing on screen by itself; the client has to ask again.
    Hall().GetRoomListReq(ROOMKIND::ROOMKIND_NORMAL);
  };
  list(40);
  // The fortieth room has the number 100 + 40.
  const std::string last = kHall + "Page/Scroll View/Grid/room_9_140";
  WaitFor(last);
  // Far more dragging than the list needs, to arrive at its very end. The rounds below depend on
  // this scrolled position.
  for (int i = 0; i < 8; ++i) Drag({400, 150}, {400, 500});
  Seconds(1);
  EXPECT_TRUE(Reaches(last));
  EXPECT_EQ(Text(last + "/Base/LabelName"), "Party 40");
  list(0);
  WaitFor(kHall + "Page/Empty");
  Shot("lobby_empty");
  // A list that was scrolled down and then emptied must begin at its top when it fills again. This
  // has to hold with and without a use of the filter in between.
  for (const bool choosesMeanwhile : {false, true}) {
    // The bool counts as 0 or 1, so this taps either not at all or twice. Two taps switch the
    // filter on and off again and leave the choice as it was.
    for (int i = 0; i < 2 * choosesMeanwhile; ++i) Tap(kHall + "BottomLeft/Waiting/Toggle");
    list(40);
    WaitFor(last);
    EXPECT_TRUE(Reaches(kHall + "Page/Scroll View/Grid/room_9_101")) << choosesMeanwhile;
    list(0);
    WaitFor(kHall + "Page/Empty");
  }
  Tap(kHall + "TopLeft/Back");
  WaitFor("CommunityWindow");
  // The hall's background is a window of its own and has to go together with the hall.
  EXPECT_FALSE(Sees("HallBackgroundWindow"));
}

TEST_F(Lobby, ATapOnAVanishedRoomEntersNoOther) {
  // Lists the rooms from 100 + first up to 103, all with one title. Thus 1 gives three rooms, and
  // 2 gives the same without room 101.
  auto list = [&](int first, const std::string& title) {
    server.Replace<CS_PacketRoomlistReq>([=](Session& player, auto&) {
      player.Send<CS_PacketRoomlistRes>([&](auto& answer) {
        for (int i = first; i <= 3; ++i) {
          answer.roominfo.push_back(std::make_shared<PacketRoomInfo>());
          answer.roominfo.back()->roomno = 100 + i;
          answer.roominfo.back()->roomname = title;
        }
      });
    });
  };
  auto entered = [&] { return server.Received<CS_PacketRoomEtnerReq>().size(); };
  // Requests to enter are recorded but not answered, so the hall stays open for the second touch.
  server.Replace<CS_PacketRoomEtnerReq>([](auto&, auto&) {});
  list(1, "Party");
  OpenHall();
  const std::string grid = kHall + "Page/Scroll View/Grid/";
  const Vector2 place = PointOf(WaitFor(grid + "room_9_101"));
  Touch(TouchPhase::Began, place);
  list(2, "Party");
  Hall().GetRoomListReq(ROOMKIND::ROOMKIND_NORMAL);
  Until("it has gone", [&] { return CellNames().size() == 2; });
  // Room 102 must have moved to exactly the place of 101. Otherwise the release below would hit
  // empty ground and prove nothing.
  EXPECT_EQ(PointOf(WaitFor(grid + "room_9_102")), place);
  Touch(TouchPhase::Ended, place);
  // Gives a wrongly sent request time to reach the server before it is counted.
  Seconds(1);
  EXPECT_EQ(entered(), 0u);
  // The counterpart: room 102 keeps its place and changes only its title during the touch, so this
  // tap has to count.
  Touch(TouchPhase::Began, place);
  list(2, "Ball");
  Hall().GetRoomListReq(ROOMKIND::ROOMKIND_NORMAL);
  Until("the same room's news", [&] { return Text(grid + "room_9_102/Base/LabelName") == "Ball"; });
  Touch(TouchPhase::Ended, place);
  Until("a room", [&] { return entered() == 1; });
}

TEST_F(Lobby, ALockedRoomCanBeFoundByNumberAndNeedsItsPassword) {
  Guest ada(server, "Ada");
  const int number = Create(ada, "sesame");
  OpenHall();
  Tap(kHall + "BottomRight/Search");
  // No room has this number, so the search must end in a tip and leave its window open for another
  // try.
  Type("SearchRoomWindow/RoomNumber", "777");
  Tap("SearchRoomWindow/Ensure");
  Until("the tip", [&] { return ShowsTip(Helper::GetLanguage(292)); });
  Shot("search");
  Retype("SearchRoomWindow/RoomNumber", std::to_string(number));
  Tap("SearchRoomWindow/Ensure");
  // This is the text that a locked room's details carry in place of the password. Typing it must
  // not open the door.
  Type("PasswordWindow/InputPassword", Server::kLocked);
  Tap("PasswordWindow/ButtonOK");
  Until("the refusal", [&] { return ShowsTip("That is not the password."); });
  Shot("password");
  Retype("PasswordWindow/InputPassword", "sesame");
  Tap("PasswordWindow/ButtonOK");
  EXPECT_EQ(WaitForRoom().roomno, number);
}

TEST_F(Lobby, ASecondTapOverASlowConnectionIsNotAWrongPassword) {
  // Every message from the server takes 4 seconds. The taps come at 0 and about 3.2 seconds, so
  // the first answer arrives at 4 and opens the password window, and the second arrives at about
  // 7.2, when that window is already open.
  constexpr double kLate = 4, kBetweenTaps = 3.2;
  Guest ada(server, "Ada");
  const std::string cell = Format("{0}Page/Scroll View/Grid/room_9_{1:00}", kHall, Create(ada, "sesame"));
  OpenHall();
  WaitFor(cell);
  server.Do([&] {
    server.between = [](Session& session, const std::string& body) {
      session.After(kLate, [body](Session& late) { late.SendBody(body); });
    };
  });
  Tap(cell);
  Seconds(kBetweenTaps);
  Tap(cell);
  WaitFor("PasswordWindow");
  // Counted from the window's opening at about 4 seconds, this ends at about 7.5, just after the
  // second answer.
  Seconds(kBetweenTaps + 0.3);
  // Proves that the second tap was really sent; without it the check for a missing tip would mean
  // nothing.
  EXPECT_EQ(server.Received<CS_PacketRoomEtnerReq>().size(), 2u);
  EXPECT_FALSE(ShowsTip("That is not the password."));
  // A password that was really typed must still be refused in words.
  Type("PasswordWindow/InputPassword", "guess");
  Tap("PasswordWindow/ButtonOK");
  Until("the refusal", [&] { return ShowsTip("That is not the password."); });
}

TEST_F(Lobby, QuickJoinEntersARoomOfTheChosenModeOrGivesUp) {
  OpenHall();
  // No room of this kind is open, so the search has to end by itself with a tip.
  JoinQuickly(Server::kBubble, Server::kCouples);
  Shot("quick_join_looking");
  Until("it gives up", [&] { return ShowsTip(Helper::GetLanguage(376)); });
  Seconds(0.5);
  JoinQuickly(0, Server::kTeams);
  EXPECT_EQ(WaitForRoom().gamemode, GAMEMODE::TEAM_GAMEMODE_TAIKO);
}

TEST_F(Lobby, QuickJoinFindsAnotherRoomIfTheInhabitantsRoomIsFull) {
  Guest ada(server, "Ada");
  OpenHall();
  // Zero means that no room has been found yet. The loop runs on after a match, but the test of
  // taken keeps the first one.
  int taken = 0;
  server.Do([&] {
    Server::Channels::Enter(*server.FindPlayer(ada.usersn), 1);
    for (auto* room : Server::Rooms::All(server))
      if (!taken && room->info.roomkind == ROOMKIND::ROOMKIND_NORMAL && room->Mode() == Server::kClassic)
        taken = room->Number();
  });
  ada.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = taken; });
  // Ada has taken one seat, and the others need this long to fill up.
  constexpr double kUntilItIsFull = 8;
  Seconds(kUntilItIsFull);
  JoinQuickly(Server::kClassic, Server::kNoTeams);
  EXPECT_NE(WaitForRoom().roomno, taken);
}

TEST_F(Lobby, QuickJoinSkipsCouplesRoomsWithoutASuitablePlace) {
  // A deque leaves its elements in place when it grows, so the guests need not be moved and
  // references to them stay valid.
  std::deque<Guest> girls;
  std::vector<int> rooms;
  // The first girl opens rooms[0], the second joins her there, and the third opens rooms[1]. All
  // have the player's gender, so rooms[0] has two waiting for partners and no place for a third,
  // while rooms[1] has one girl and still suits the player.
  for (int i = 0; i < 3; ++i) {
    Guest& girl = girls.emplace_back(server, Format("Girl{0}", i));
    server.Do([&] {
      Server::Players::Base(server, girl.usersn).gender = Server::Players::Base(server, usersn).gender;
      Server::Channels::Enter(*server.FindPlayer(girl.usersn), 1);
      for (auto* boy : Server::Inhabitants::All(server))  // keeps inhabitants from joining
        server.store.Get<Kept::Friends>(girl.usersn).blocked.push_back(boy->usersn);
    });
    if (i == 1) {
      girl.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>(
          [&](auto& request) { request.roomno = rooms[0]; });
      continue;
    }
    const auto answer = girl.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Two and two";
      request.gamemode = static_cast<GAMEMODE>(Server::kBubble);
      request.teammode = Server::kCouples;
    });
    rooms.push_back(answer->roominfo->roomno);
  }
  OpenHall();
  JoinQuickly(Server::kBubble, Server::kCouples);
  EXPECT_EQ(WaitForRoom().roomno, rooms[1]);
  // One girl and the player. A count of 3 would mean that the pair's room had been entered.
  EXPECT_EQ(Room::CurrentRoom()->GetDancePlayerNum(), 2);
}

TEST_F(Lobby, ANewRoomHasTheChosenSettingsAndFriendsCanBeInvited) {
  Guest ada(server, "Ada");
  // Puts Ada among the friends whom the invitation window lists first.
  SocialSystemMgr::Ins().AddFriend(ada.usersn);
  OpenHall();
  const std::string form = "CreateDanceRoomWindow/";
  Tap(kHall + "BottomRight/Create");
  Tap(form + "SelectScene/Left");
  Type(form + "Password", "sesame");
  Tap(form + "TeamMode/Border");
  Shot("create_room_teams");
  WaitFor(form + "TeamMode/Border")->Get<DropDown>()->Close();
  WaitFor(form + "TeamMode/Border")->Get<DropDown>()->SetValue(Helper::GetLanguage(8121));
  Seconds(1);
  Shot("create_room");
  Tap(form + "Ensure");
  auto room = WaitForRoom();
  // The password itself does not come back: a locked room's details hold kLocked instead of what
  // was typed.
  EXPECT_EQ(std::tuple(room.wutai, room.teammode, room.passwdstr), std::tuple(2, 1, Server::kLocked));

  Tap("DanceWaitingWindow/Container/BottomRight/Grid/Invite");
  TapPlayer("RoomInviteWindow/Board/Scroll View/Grid", "Ada");
  Shot("invite_friends");
  // Switches from friends to other players. Ada's selection has to survive this, as both are
  // invited by one tap at the end.
  Tap("RoomInviteWindow/TogglePlayers");
  TapPlayer("RoomInviteWindow/Board/Scroll View/Grid", "Mikuli");
  Shot("invite_players");
  const auto scrolled = [this] { return WaitFor("RoomInviteWindow/Board/Scroll View")->LocalPosition().y; };
  // The resting position, against which the drag is measured. Without a real movement of more than
  // 50, the later comparison could not show that the list stays where it is.
  const float top = scrolled();
  Drag({480, 200}, {480, 360});
  Seconds(2);  // until the list has stopped scrolling
  const float place = scrolled();
  EXPECT_GT(place, top + 50);
  GameNetHandler::Instance().GetUserListReq();  // refreshes the list, as after a reconnect
  Seconds(1);
  EXPECT_EQ(scrolled(), place) << "news take nobody back to the top";
  Tap("RoomInviteWindow/Ensure");
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "The invitations are on their way.");
  // Mikuli accepts and makes two. Ada merely hears the invitation, which is checked next.
  Until("her coming", [] { return Room::CurrentRoom()->GetDancePlayerNum() == 2; });
  EXPECT_EQ(ada.Heard<CS_PacketInviteRes>().size(), 1u);
}

TEST_F(Lobby, AChosenChannelShowsItsOwnRooms) {
  Guest ada(server, "Ada");
  // Channel 3 is not the player's own, so the room can appear only after the change.
  const int number = Create(ada, "", 3);
  OpenHall();
  Tap(kHall + "TopLeft/Channels");
  WaitFor("SelectChannelWindow/Board/Channels/Channel3");
  Shot("channels");
  // Counted before the line is cut, so that a further request shows that the client has
  // reconnected and asked for the channels anew.
  const auto asked = server.Received<CS_PacketChannellistReq>().size();
  server.CutLines();
  Until("the new line", [&] { return server.Received<CS_PacketChannellistReq>().size() > asked; }, 40);
  Seconds(1);
  EXPECT_TRUE(Sees("SelectChannelWindow")) << "nobody has chosen yet";
  // A refusal must leave the window open, as the same channel is tapped again once the usual
  // handler is back.
  server.Replace<CS_PacketChannelenterReq>([](Session& player, auto&) {
    player.Send<CS_PacketChannelenterRes>([](auto& answer) { answer.res = Server::kChannelFull; });
  });
  Tap("SelectChannelWindow/Board/Channels/Channel3");
  Until("the refusal", [this] { return ShowsTip("This channel is full."); });
  server.Restore<CS_PacketChannelenterReq>();
  Tap("SelectChannelWindow/Board/Channels/Channel3");
  Until("the other channel",
        [&] { return !Sees("SelectChannelWindow") && !RoleManager::Instance().InNewerChannel(); });
  // Asks for exactly one cell, so a room listed twice fails as well as a missing one.
  Until("Ada's room", [&] { return std::ranges::count(CellNames(), Format("room_9_{0:00}", number)) == 1; });
  Shot("other_channel");
}

TEST_F(Lobby, FollowingAFriendContinuesAfterReconnecting) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  const int adas = Create(ada, "sesame"), bens = Create(ben, "");
  ReceiveInvitation(ada);
  // The line fails once before the server gets the request and once after it has answered. In the
  // second case the server has already acted, though the client does not know it.
  for (auto lose : {LoseRequest<CS_PacketRoomEtnerReq>, LoseAnswer<CS_PacketRoomEtnerReq>}) {
    WaitFor("RoomAcceptInviteWindow");  // the invitation reopens once the outcome is known
    lose(*this, [&] { Tap("RoomAcceptInviteWindow/Ensure"); });
  }
  Tap("RoomAcceptInviteWindow/Ensure");
  EXPECT_EQ(WaitForRoom().roomno, adas);
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  Until("the square", [] { return !Room::CurrentRoom(); });
  WaitFor("HallWindow");
  // Following begins with the question of where Ben is. This time that question is lost, and the
  // client has to repeat it and then enter the room by itself.
  LoseRequest<CS_PacketGetUserStatusReq>(*this,
                                         [&] { GameNetHandler::Instance().GoToPlayerRoom({ben.usersn}); });
  EXPECT_EQ(WaitForRoom().roomno, bens);
}

TEST_F(Lobby, OnlyAnAcceptedInvitationLeadsToAnotherChannel) {
  Guest ada(server, "Ada");
  const int number = Create(ada, "sesame", 3);
  ReceiveInvitation(ada);
  TapBlindly(*this, PointOf(WaitFor("RoomAcceptInviteWindow/Ensure")));  // meant for the ground: ignored
  Seconds(0.5);
  Shot("invitation");
  // A change of channel while the invitation is open must neither accept it nor keep it from
  // running out.
  GameNetHandler::Instance().ChangeChannelReq(2, false);
  Until("it has run out", [&] { return !Sees("RoomAcceptInviteWindow"); }, 32);
  TapBlindly(*this, PointOf(World::Find("CommunityWindow/BottomRight/More")));  // aimed at the invitation
  EXPECT_FALSE(Sees("CommunityWindow/Drawer"));
  EXPECT_TRUE(server.Received<CS_PacketRoomEtnerReq>().empty());

  ReceiveInvitation(ada);
  // The first tap turns invitations off and the third line turns them on again, so the acceptance
  // happens with the usual setting.
  Tap("RoomAcceptInviteWindow/Switch");
  EXPECT_EQ(Settings::GetInt("RefuseInvite"), 1);
  Tap("RoomAcceptInviteWindow/Switch");
  Tap("RoomAcceptInviteWindow/Ensure");
  EXPECT_EQ(WaitForRoom().roomno, number);
  EXPECT_EQ(RoleManager::Instance().Channel, 3);
}

TEST_F(Lobby, TheInvitationsSwitchUpdatesTheOpenSettings) {
  Guest ada(server, "Ada");
  Create(ada, "sesame");
  Open("SysSet");
  ReceiveInvitation(ada);
  Tap("RoomAcceptInviteWindow/Switch");
  Frames(2);
  // The toggle shows the opposite of the stored value: one tap on the switch stores 1 for
  // RefuseInvite, and the toggle then reads false.
  EXPECT_FALSE(WaitFor("SysSet/Board/RefuseInvite")->Need<Toggle>()->Value());
}

TEST_F(Lobby, InvitationsAreNotShownWhenTurnedOff) {
  Guest ada(server, "Ada");
  Create(ada, "sesame");
  ReceiveInvitation(ada);
  Tap("RoomAcceptInviteWindow/Switch");
  Tap("RoomAcceptInviteWindow/Cancel");
  // Does not wait for the window, as none may come. The pause that follows gives a wrong one time
  // to appear.
  SendInvitation(ada);
  Seconds(2);
  EXPECT_FALSE(Sees("RoomAcceptInviteWindow"));
}

TEST_F(Lobby, AnInvitationIsKeptForHalfAMinuteWhileInARoom) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create(ada, "sesame");
  const int bens = Create(ben, "sesame");
  GameNetHandler::EnterRoomReq(bens, "sesame");
  WaitForRoom();
  auto stale = Message::New<CS_PacketInviteRes>();
  stale->roominfo = std::make_shared<PacketRoomInfo>();
  // Queues an invitation that looks 31 seconds old, one second beyond the half minute for which
  // they are kept. It has to be dropped when the queue is worked off.
  NoticeMsgMgr::Ins().add(NoticeClassName::CS_PacketInviteRes,
                          Args{static_cast<float>(Time::Real() - 31), stale});
  NoticeMsgMgr::Ins().ExcuteMsg(NoticeClassName::CS_PacketInviteRes);
  SendInvitation(ada);
  Seconds(1);
  EXPECT_FALSE(Sees("RoomAcceptInviteWindow"));
  // Ada's invitation came while the player was in Ben's room and was held back. Leaving is what
  // brings it up, without another message from Ada.
  Room::LeaveRoomReq({});
  WaitFor("RoomAcceptInviteWindow");
  Shot("kept_invitation");
  Tap("RoomAcceptInviteWindow/Ensure");
  // The host tells the two invitations apart: the old one had empty room details, so only Ada's
  // leads here.
  EXPECT_EQ(WaitForRoom().mastersn, ada.usersn);
}

TEST_F(Lobby, AJustLockedRoomNeedsItsPasswordExceptByInvitation) {
  Guest ada(server, "Ada");
  const int number = Create(ada, "");
  // Sets or, with an empty text, removes the password of Ada's room while it exists.
  auto lock = [&](const std::string& password) {
    ada.Send<CS_PacketRoomModifyReq>(
        [&](auto& request) { request.name = "Practice", request.passwd = password; });
  };
  ReceiveInvitation(ada);
  // The invitation was sent while the room was open. Accepting it must still work without asking
  // for the password set since.
  lock("sesame");
  Tap("RoomAcceptInviteWindow/Ensure");
  EXPECT_EQ(WaitForRoom().roomno, number);
  Room::LeaveRoomReq({});
  Until("the way out", [] { return !Room::CurrentRoom(); });
  // Invitations hold for half a minute, so by now the earlier one no longer opens the door.
  Seconds(30);

  lock("");
  const std::string cell = Format("{0}Page/Scroll View/Grid/room_9_{1:00}", kHall, number);
  OpenHall();
  WaitFor(cell);
  server.Do([&] {  // drops the room's update, as if still under way
    server.between = [](Session& session, const std::string& body) {
      if (Frames::ReadIds(body).Key() != Server::MessageKeyOf<CS_PacketRoomUpdateRes>())
        session.SendBody(body);
    };
  });
  // The update is dropped, so the cell still looks unlocked when it is tapped. The question for
  // the password can come only from the server's refusal.
  lock("sesame");
  Tap(cell);
  WaitFor("PasswordWindow");
  Seconds(0.5);
  Shot("locked_meanwhile");
}

TEST_F(Lobby, ASecondInvitationWaitsForTheFirst) {
  constexpr double kLate = 2;
  Guest ada(server, "Ada"), ben(server, "Ben");
  Create(ada, "sesame");
  Create(ben, "sesame");
  // Tests for the window first, so that the text is read only while there is one.
  auto isFrom = [&](const std::string& host) {
    return Sees("RoomAcceptInviteWindow") &&
           Text("RoomAcceptInviteWindow/LabelTip").find(host) != std::string::npos;
  };
  ReceiveInvitation(ada);
  SendInvitation(ben);
  Seconds(1);
  EXPECT_TRUE(isFrom("Ada"));
  Tap("RoomAcceptInviteWindow/Cancel");
  Until("the other", [&] { return isFrom("Ben"); });
  // This waits behind Ben's open invitation. When his turns out to be void, hers must come up
  // instead of being lost with it.
  SendInvitation(ada);
  ben.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Seconds(1);
  Tap("RoomAcceptInviteWindow/Ensure");  // too late: Ben has left his room
  Until("the first once more", [&] { return isFrom("Ada"); });
  // A new room and a new invitation, which now waits behind Ada's.
  Create(ben, "sesame");
  SendInvitation(ben);
  Seconds(1);
  server.Do([&] {
    // With every message 2 seconds late, there is a gap between accepting Ada's invitation and
    // entering her room. Ben's must not use that gap to open.
    server.between = [](Session& session, const std::string& body) {
      session.After(kLate, [body](Session& late) { late.SendBody(body); });
    };
  });
  Tap("RoomAcceptInviteWindow/Ensure");
  Seconds(kLate);
  EXPECT_FALSE(Sees("RoomAcceptInviteWindow")) << "she is on her way";
  EXPECT_EQ(WaitForRoom().mastersn, ada.usersn);
}

TEST_F(Lobby, AnAnchorsRoomIsEnteredOnItsOwnChannel) {
  Guest ada(server, "Ada");
  auto anchor = std::make_shared<AnchorInfo>();
  anchor->roomno = Create(ada, "", 3);
  // An empty pointer stands for an anchor without details. It must give a tip and leave no notice
  // behind.
  UIManager::OpenWindow("EnterAnchorRoomWindow", {std::shared_ptr<AnchorInfo>()});
  Until("the tip", [&] { return ShowsTip(Helper::GetLanguage(473)) && !Sees("on_the_way"); });
  // There is no such channel, so the server refuses. The notice must then close without a tap.
  anchor->channelno = 9999;
  UIManager::OpenWindow("EnterAnchorRoomWindow", {anchor});
  Until("the refusal, which ends it", [&] { return !Sees("on_the_way"); });
  // Sets a delay of one second and returns the former one, which is restored below. Without the
  // delay the refusal could close the notice before Cancel is tapped.
  const double usual = line.value().delay.exchange(1);
  UIManager::OpenWindow("EnterAnchorRoomWindow", {anchor});
  Tap("on_the_way/Cancel");
  Until("it has gone", [&] { return !Sees("on_the_way"); });
  Seconds(2);  // until the server has refused the request
  line->delay = usual;
  // The window was given a shared pointer, so changing the anchor here is enough for the next
  // opening. Channel 3 is where Ada's room really is.
  anchor->channelno = 3;
  UIManager::OpenWindow("EnterAnchorRoomWindow", {anchor});
  EXPECT_EQ(WaitForRoom().roomno, anchor->roomno);
  EXPECT_FALSE(Sees("on_the_way"));
}

TEST_F(Lobby, PlayersCanBeBefriendedAndFollowedFromAnotherRoom) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  OpenHall();
  Tap(kHall + "BottomLeft/Players");
  TapPlayer(kList + "Scroll View/Grid", "Ada");
  Shot("players");
  ChooseMenuEntry(4010);
  // Shows friends only. Finding Ada in this list also proves that the menu entry above has
  // befriended her.
  Tap(kList + "ToggleFriends");
  const int first = Create(ada, "");
  TapPlayer(kList + "Scroll View/Grid", "Ada");
  ChooseMenuEntry(4012);
  EXPECT_EQ(WaitForRoom().roomno, first);

  // The player is now in Ada's room. Ben's differs in both channel and lock, so one call has to
  // cover leaving, changing the channel and asking for the password.
  const int second = Create(ben, "sesame", 4);
  QuicklyEnterRoom::EnterRoom(ben.usersn);
  Type("PasswordWindow/InputPassword", "sesame");
  Tap("PasswordWindow/ButtonOK");
  EXPECT_EQ(WaitForRoom().roomno, second);
}

TEST_F(Lobby, FriendsCanBeFollowedFromARoomToAnotherChannelsSquare) {
  Guest ada(server, "Ada");
  // The first round starts on the square and the second in the room created at the end of the
  // first, so both ways of leaving are covered.
  for (const int channel : {3, 4}) {
    server.Do([&] { Server::Channels::Enter(*server.FindPlayer(ada.usersn), channel); });
    ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
    SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
    WaitFor("SocialSystemMenu/Actions/followit");
    const auto join = [&] { Tap("SocialSystemMenu/Actions/followit"); };
    // The request to change the channel is lost, so the client has to resume the journey after
    // reconnecting.
    LoseRequest<CS_PacketChannelenterReq>(*this, join);
    // The channel alone is not enough: the room must be left, the square open and Ada's figure
    // present.
    Until("her", [&] {
      return RoleManager::Instance().Channel == channel && !Room::CurrentRoom() &&
             RoleManager::Instance().GetRole(ada.usersn) && Sees("CommunityWindow");
    });
    EXPECT_TRUE(ShowsTip("You're here!"));
    Shot("on_her_square");
    Lua("AskServer('CS_PacketRoomCreateReq', { roomname = 'Mine', musicid = 20021, gamemode = 2 })");
    WaitForRoom();
  }
}

TEST_F(Lobby, AFriendIsFollowedIntoARoomDespiteADisconnect) {
  Guest ada(server, "Ada");
  const int number = Create(ada, "");
  server.Do([&] { Server::Relations::AddFollower(server, usersn, ada.usersn); });
  line.value().delay = 1.2;  // seconds, which makes reconnecting slow
  const std::string inMenu = "SocialSystemMenu/Actions/followit", inList = kJoin;
  // Covers both buttons with a lost request to enter, and the list's button also with a lost
  // question about where Ada is. The menu's button is reached through Ada's page, the other
  // through the friend list.
  for (auto [button, lose] : {std::pair(inMenu, &LoseRequest<CS_PacketRoomEtnerReq>),
                              {inList, &LoseRequest<CS_PacketRoomEtnerReq>},
                              {inList, &LoseRequest<CS_PacketGetUserStatusReq>}}) {
    button == inMenu ? SocialSystemMgr::Ins().GoLookPlayer(ada.usersn) : Open("SocialSystemWindow");
    WaitFor(button);
    lose(*this, [&] { Tap(button); });
    EXPECT_EQ(WaitForRoom().roomno, number);
    Room::LeaveRoomReq();
    // The next round begins with a tap, which the loading picture would catch.
    Until("the hall", [&] { return Sees("HallWindow") && !Sees("/TopUI/Loading/Picture"); });
  }
}

TEST_F(Lobby, SigningOutCancelsFollowingAFriend) {
  Guest ada(server, "Ada");
  Create(ada, "");
  server.Do([&] { Server::Relations::AddFollower(server, usersn, ada.usersn); });
  Open("SocialSystemWindow");
  WaitFor(kJoin);
  // Silences the server before the tap, so that following Ada is still unfinished when the player
  // signs out.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap(kJoin);
  SignOutWhileOffline(*this);
  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow");
  // Ada's leaving and her new room send fresh news of her. Neither this nor the new session may
  // revive the old wish to join.
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Create(ada, "");
  Seconds(3);
  EXPECT_FALSE(Room::CurrentRoom());
}

TEST_F(Lobby, JoiningAPlayerOnAnotherServerExplainsTheFailure) {
  Guest ada(server, "Ada");
  // Marks Ada as being on server 3, so that she is online but out of reach.
  server.Do([&] { server.FindPlayer(ada.usersn)->gameServer = 3; });
  GameNetHandler::Instance().GoToPlayerRoom({ada.usersn});
  Until("plain words", [&] { return ShowsTip("This player is elsewhere: at home, or on another server."); });
  Shot("on_another_server");
}

TEST_F(Lobby, EnteringANewcomersFirstRoundExplainsTheRefusal) {
  Guest ada(server, "Ada");
  NewPlayer::MeetsTheGuide(server, ada.usersn);
  const int room = Create(ada, Server::kLocked);
  GameNetHandler::Instance().GoToPlayerRoom({ada.usersn});
  Until("plain words", [&] { return ShowsTip(Helper::GetLanguage(kIsDancing)); });
  Shot("first_show");
  // A password could not help here, so none may be asked for, and the notice of the journey must
  // be gone.
  EXPECT_FALSE(Sees("PasswordWindow") || Sees("on_the_way"));

  OpenHall();
  // Entering from the list leads to the same refusal, but in words about the room rather than
  // about a friend.
  Tap(Format("{0}Page/Scroll View/Grid/room_9_{1:00}", kHall, room));
  Until("plain words in the hall",
        [&] { return ShowsTip("A newcomer is learning in there. The door opens after the first round."); });
  EXPECT_FALSE(Sees("PasswordWindow"));
}

// To follow a friend to another channel, a master gives up her room.
TEST_F(Lobby, AMasterKeepsTheRoomIfTheFriendsRoomCannotBeEntered) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Ada is on channel 4, so following her means leaving the channel and with it the player's own
  // room.
  server.Do([&] { Server::Channels::Enter(*server.FindPlayer(ada.usersn), 4); });
  auto inAChallenge = [&] {
    ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
      request.roomname = "Challenge";
      request.roomkind = ROOMKIND::ROOMKIND_CHALLENGE;
      request.gamemode = GAMEMODE::SINGLE_GAMEMODE_TAIKO;
      request.musicid = 20021;
    });
  };
  // Ben, the host, has blocked the player, while Ada is just a guest with him. Looking at Ada
  // alone would therefore not reveal the obstacle.
  auto withWhomHasBlockedHer = [&] {
    ben.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = usersn; });
    const int room = Create(ben, "", 4);
    ada.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = room; });
  };
  auto whereAllSeatsAreTaken = [&] {
    Create(ada, "sesame", 4);
    // A slot without baseinfo is empty. Closing these leaves the room without a free seat,
    // although few players are in it.
    server.Do([&] {
      for (auto& slot : Server::Rooms::Of(*server.FindPlayer(ada.usersn))->slots)
        if (!slot->baseinfo) slot->slotstate = SLOT_STATE::STATE_CLOSE;
    });
  };
  Lua("AskServer('CS_PacketRoomCreateReq', { roomname = 'Mine', musicid = 20021, gamemode = 2 })");
  const int mine = WaitForRoom().roomno;
  // The lambdas have different types, so they are wrapped in std::function to fit into one list.
  for (const std::function<void()>& dances :
       {std::function<void()>(inAChallenge), {withWhomHasBlockedHer}, {whereAllSeatsAreTaken}}) {
    dances();
    SocialSystemMgr::Ins().FollowHim(ada.usersn);
    Until("why", [&] { return ShowsTip(Helper::GetLanguage(kIsDancing)); });
    // Leaves time for a departure that was begun by mistake. The number is compared as well, since
    // a new room of her own would not do.
    Seconds(3);
    EXPECT_TRUE(Room::CurrentRoom() && Room::CurrentRoom()->RoomInfo->roomno == mine);
  }
}

TEST_F(Lobby, TheOpenFriendListUpdatesWhereFriendsAre) {
  Guest ada(server, "Ada");
  SocialSystemMgr::Ins().SendAddFriendtReq(ada.usersn);
  Open("SocialSystemWindow");
  const std::string card = "SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left",
                    state = card + "/State";
  WaitFor(state);
  const int room = Create(ada, "");
  // The number is padded to three digits: room 7 reads "In room 007".
  Until("her room", [&] { return Text(state) == Format("In room {0:000}", room); });
  Shot("friend_in_room");
  Seconds(0.5);  // a tap on content that has just changed does not count
  const Vector2 place = PointOf(WaitFor(card));
  // The card's text changes between the two halves of this tap, but it still belongs to the same
  // friend, so her page has to open.
  Touch(TouchPhase::Began, place);
  ada.Ask<CS_PacketRoomLeaveRes, CS_PacketRoomLeaveReq>();
  Until("her return", [&] { return !Text(state).starts_with("In room"); });
  Touch(TouchPhase::Ended, place);
  WaitFor("PersonalWindow");
}

TEST_F(Lobby, ATapOnAVanishedFriendOpensNoOthersPage) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  for (auto* guest : {&ada, &ben}) SocialSystemMgr::Ins().SendAddFriendtReq(guest->usersn);
  Open("SocialSystemWindow");
  const std::string row = "SocialSystemWindow/Page/List/View/board/element(Clone)/Row/";
  WaitFor(row + "Right/Act");
  // The order of the two friends is not assumed but read from the cards, and the one on the left
  // is removed.
  const std::string first = Text(row + "Left/Name"), second = Text(row + "Right/Name");
  const Vector2 place = PointOf(WaitFor(row + "Left"));
  Touch(TouchPhase::Began, place);
  SocialSystemMgr::Ins().SendDelFriendtReq((first == "Ada" ? ada : ben).usersn);
  // Now the finger rests on the other friend's card, which has moved to the left. Releasing it
  // there must do nothing.
  Until("the other in that place", [&] { return Text(row + "Left/Name") == second; });
  Touch(TouchPhase::Ended, place);
  Seconds(1);
  EXPECT_TRUE(Reaches(row + "Left")) << "nobody's page has opened";
}

TEST_F(Lobby, OpeningAChatIgnoresAnotherPlayersStatusUpdate) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  SocialSystemMgr::Ins().SendAddFriendtReq(ada.usersn);
  Open("SocialSystemWindow");
  const std::string row = "SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left/";
  WaitFor(row + "Act");
  // Every question about Ada is answered with Ben's status first. The chat must wait for the news
  // of the player it asked about. Ben's number is copied, as the handler runs later.
  server.Replace<CS_PacketGetUserStatusReq>([other = ben.usersn](Server::Session& player, auto& request) {
    for (int usersn : {other, request.usersn.at(0)})  // first the other player's news, then the answer
      player.Send<CS_PacketGetUserStatusRes>(
          [&](auto& push) { push.info = {Server::Lobby::StatusOf(player, usersn)}; });
  });
  // This button leads into a friend's room if she has one. Ada has none, so it opens a chat.
  Tap(row + "Act");
  WaitFor("ChatWindow");
}

TEST_F(Lobby, LeadsToTheSocialRooms) {
  OpenHall();
  Tap(kHall + "Left/Elsewhere/CarnivalHallWindow");
  Until("a room", [] { return !UIManager::GetWindow<CarnivalHallWindow>()->_roomInfos.empty(); });
  Seconds(0.3);
  Shot("social_lobby");
  // Counted beforehand, so that the request caused by the refresh can be told from earlier ones.
  const auto asked = server.Received<CS_PacketRoomlistReq>().size();
  ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {1.0f});  // as if the client resumed
  Until("the rooms of now", [&] { return server.Received<CS_PacketRoomlistReq>().size() > asked; });
  Tap("CarnivalHallWindow/Mask/CreateRoom");
  Seconds(0.3);
  Shot("create_social_room");
  Tap("CreateCarnivalRoomWindow/Cancel");
  Tap("CarnivalHallWindow/Mask/FastJoin");
  EXPECT_EQ(WaitForRoom().roomkind, ROOMKIND::ROOMKIND_SNS);

  Tap("SocialRoomWindow/Container/TopLeft/Return");
  Tap("CarnivalHallWindow/Mask/CreateRoom");
  Tap("CreateCarnivalRoomWindow/Ensure");
  EXPECT_EQ(WaitForRoom().mastersn, usersn);
  Shot("own_social_room");
  Tap("SocialRoomWindow/Container/TopLeft/Return");
  Tap("CarnivalHallWindow/Mask/ButtonClose");
  WaitFor("CommunityWindow");
}

TEST_F(Lobby, AVipStageOpensAQuestionInsteadOfARoom) {
  // Changes the loaded row of the first stage, before the form that reads it is opened.
  DataManager::Instance()._sceneWaitingRooms->GetUnit(1)->jurisdiction = 2;
  OpenHall();
  Tap(kHall + "BottomRight/Create");
  Tap("CreateDanceRoomWindow/Ensure");
  Seconds(0.5);
  Shot("create_room_vip");
  // Cancel must leave the form open, as its button is tapped again. OK closes it, and in neither
  // case may a room be requested.
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap("CreateDanceRoomWindow/Ensure");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the form has gone", [&] { return !Sees("CreateDanceRoomWindow"); });
  EXPECT_TRUE(server.Received<CS_PacketRoomCreateReq>().empty());
}

TEST_F(Lobby, TheKaraokeHallListsAnchorsAndKeepsVipRoomsForVips) {
  Guest ada(server, "Ada");
  ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Sing along";
    request.roomkind = ROOMKIND::ROOMKIND_KTV;
  });
  server.Replace<CS_PacketAchorInfoReq>([](Session& player, auto&) {
    player.Send<CS_PacketAchorInfoRes>([](auto& answer) {
      // The absent anchor is sent first and the present one second. The expected names show the
      // sorting: room_0_001 is the present one at index 1, and room_1_000 the absent one at index
      // 0.
      for (bool present : {false, true}) {
        auto& anchor = *answer.anchorinfo.emplace_back(std::make_shared<AnchorInfo>());
        anchor.roomname = "Noor";
        anchor.realroomname = "Songs of the harbour";
        anchor.icon = 4, anchor.curuser = 5, anchor.maxuser = 20, anchor.ismaster = present;
      }
    });
  });
  OpenHall();
  // Turns the open hall into the karaoke hall by setting the kind and running the opening steps
  // again.
  Hall()._roomkind = ROOMKIND::ROOMKIND_KTV;
  Hall().OnOpen({});
  Until("the karaoke room", [&] { return !CellNames().empty(); });
  Shot("karaoke_lobby");
  Tap(kHall + "Left/Singing/Anchors");
  Until("the anchors", [&] { return CellNames() == std::vector<std::string>{"room_0_001", "room_1_000"}; });
  // The anchor is not counted among the guests: 5 present of 20 become 4 of 19.
  EXPECT_EQ(Text(kHall + "Page/Scroll View/Grid/room_0_001/Anchor/LabelAll"), "4/19");
  Shot("anchors");
  Tap(kHall + "BottomRight/Create");
  Tap("CreateKTVRoomWindow/ToggleVIP");
  Shot("create_karaoke_room");
  Tap("CreateKTVRoomWindow/Ensure");
  Tap("MessageBoxWindow/Mask/Background/Cancel");  // only VIPs may open VIP rooms, on any stage
  EXPECT_EQ(server.Received<CS_PacketRoomCreateReq>().size(), 1u) << "that was Ada's";
  // Raises the level in the client's own data, so the question that stopped the first attempt no
  // longer appears.
  RoleManager::Instance().SelfData()->VIPLevel = 1;
  Tap("CreateKTVRoomWindow/SelectScene/Right");
  EXPECT_EQ(Text("CreateKTVRoomWindow/SelectScene/LabelSceneName"), "Lantern Garden by Night");
  Tap("CreateKTVRoomWindow/Ensure");
  Until("the tip", [&] { return ShowsTip(Helper::GetLanguage(416)); });
}
