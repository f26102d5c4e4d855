/*
 * Tests the rules of rooms: locks and invitations, the master's rights, teams, stages, names, and
 * how rooms outlive their master or close. Guests act through requests, while server.Do reaches
 * into the server's own state where a request would not serve. Create stores the new room's number
 * in the fixture, and Enter and Info work on that number, so a test with several rooms has to set
 * it. Heard returns the messages since its last call, which makes the order of these calls matter.
 */
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/friends.hpp"
#include "server/core/results.hpp"
#include "server/couples/gardens_kept.hpp"
#include "server/player/relations.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

TEST_F(Hall, ARoomPasswordNeverLeavesTheServer) {
  std::string everything;
  // In the lobby Ben also gets the news about rooms he is not in, so the recording below covers
  // that as well.
  ben.Ask<CS_PacketSetInLobbyRes, CS_PacketSetInLobbyReq>([](auto& request) { request.inLobby = true; });
  server.Do([&] {
    auto& inbox = server.FindPlayer(ben.usersn)->inbox;
    // The old inbox is captured by copy. By reference, the new function would call itself without
    // end. Messages are recorded and still passed on, so Ben's Ask and Heard keep working.
    inbox = [&everything, inbox](const std::string& body) { everything += body, inbox(body); };
  });
  Create(ada);
  EXPECT_EQ(List(ben).back()->passwdstr, Server::kLocked);
  // The list shows kLocked in place of the password, so that text must not open the room when a
  // client sends it back.
  for (auto* wrong : {"", "Sesame", Server::kLocked})
    EXPECT_EQ(Enter(ben, wrong), ERROR_ROOMENTER_PASSWORD_ERROR);

  // Ben is named twice in the request but gets a single invitation.
  SendRequest<CS_PacketInviteReq>(ada,
                                  [&](auto& request) { request.targetsn = {ben.usersn, ben.usersn, 77}; });
  EXPECT_EQ(ben.Heard<CS_PacketInviteRes>().size(), 1u);
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  SendRequest<CS_PacketInviteReq>(ben, [&](auto& request) { request.targetsn = {cleo.usersn}; });
  EXPECT_EQ(Enter(cleo, ""), ERROR_ROOMENTER_PASSWORD_ERROR) << "only the master opens the lock";
  // A client that renames the room knows only the placeholder. Sending it back must keep the old
  // password, with which Cleo then enters.
  SendRequest<CS_PacketRoomModifyReq>(
      ada, [](auto& request) { request.name = "Yours", request.passwd = Server::kLocked; });
  EXPECT_EQ(ben.Heard<CS_PacketRoomModifyRes>().at(0)->name, "Yours");
  EXPECT_EQ(Enter(cleo), ERROR_NONE);

  SendRequest<CS_PacketOperateSlotReq>(ada, [](auto& request) { request.slot = 1, request.operate = 2; });
  EXPECT_EQ(Enter(ben, ""), ERROR_ROOMENTER_PASSWORD_ERROR) << "a kick ends the invitation";
  server.Do([&] {
    EXPECT_EQ(everything.find(kPassword), std::string::npos);
    // The recorder refers to a local string, so it must be gone before the test returns.
    server.FindPlayer(ben.usersn)->inbox = nullptr;
  });
}

TEST_F(Hall, AnInvitationOpensALaterSetLockForAWhile) {
  Create(ada, "");
  // The room has no password yet; the invitations must still count once the next request sets one.
  SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = {ben.usersn, cleo.usersn}; });
  SendRequest<CS_PacketRoomModifyReq>(
      ada, [](auto& request) { request.samename = true, request.passwd = kPassword; });
  Seconds(25);
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  SendRequest<CS_PacketOperateSlotReq>(ada, [](auto& request) { request.slot = 1, request.operate = 2; });
  EXPECT_EQ(Enter(ben, ""), ERROR_ROOMENTER_PASSWORD_ERROR) << "who is sent away is invited no longer";
  // 25 and 6 seconds make 31. Ben got in after 25, so an invitation ends somewhere between the
  // two.
  Seconds(6);
  EXPECT_EQ(Enter(cleo, ""), ERROR_ROOMENTER_PASSWORD_ERROR) << "too late";
}

TEST_F(Hall, ABlockedPlayersInvitationIsNotRepeatedAfterReconnecting) {
  Create(ada);
  for (Guest* guest : {&ben, &cleo})
    SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = {guest->usersn}; });
  // Blocking Ada drops her open invitation for good: lifting the block right away does not bring
  // it back.
  ben.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  ben.Send<CS_PacketBlackListDelReq>([&](auto& request) { request.usersn = ada.usersn; });
  for (Guest* guest : {&ben, &cleo}) {
    EXPECT_EQ(guest->Heard<CS_PacketInviteRes>().size(), 1u);
    // This request makes the server repeat open invitations, as for a client that has reconnected.
    // The Heard before it has taken the first copy, so Cleo's 1 is the repeated one.
    SendRequest<CS_PacketLeaveWordReq>(*guest);
    EXPECT_EQ(guest->Heard<CS_PacketInviteRes>().size(), guest == &ben ? 0u : 1u);
  }
}

TEST_F(Hall, AnInvitationReachesAllFriendsAtOnce) {
  std::deque<Guest> friends;
  std::vector<int> everybody;
  for (int i = 0; i < 29; ++i) {
    auto& one = friends.emplace_back(server, Format("Friend{0}", i));
    everybody.push_back(one.usersn);
    server.Do([&] { Server::Relations::AddFollower(server, one.usersn, ada.usersn); });
  }
  Create(ada);
  // One request names all 29 followers, and a limit on invitations must not cut any of them off.
  SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = everybody; });
  for (auto& one : friends) EXPECT_EQ(one.Heard<CS_PacketInviteRes>().size(), 1u);
}

TEST_F(Hall, OnlyTheMasterChangesSettingsKicksAndStarts) {
  Create(ada);
  Enter(ben);
  // The whole encoded room is compared at the end, so one check covers every refused request in
  // between, including fields that no request names.
  auto before = Info().Encode();
  SendRequest<CS_PacketChangeMusicReq>(ben, [](auto& request) { request.musicid = kSong + 1; });
  SendRequest<CS_PacketChangeStageReq>(ben, [](auto& request) { request.stageid = 2; });
  SendRequest<CS_PacketChangeGamemodeReq>(
      ben, [](auto& request) { request.gamemode = GAMEMODE::TEAM_GAMEMODE_VOS; });
  SendRequest<CS_PacketRoomModifyReq>(ben, [](auto& request) { request.name = "Mine"; });
  SendRequest<CS_PacketOperateSlotReq>(ben, [](auto& request) { request.slot = 0, request.operate = 2; });
  SendRequest<CS_PacketChangeMasterReq>(ben, [](auto& request) { request.slot = 1; });
  // Invalid requests of the master fail, too.
  SendRequest<CS_PacketChangeMusicReq>(ada, [](auto& request) { request.musicid = 5; });
  SendRequest<CS_PacketChangeStageReq>(ada, [](auto& request) { request.stageid = 101; });
  SendRequest<CS_PacketChangeGamemodeReq>(
      ada, [](auto& request) { request.gamemode = GAMEMODE::LADDER_GAMEMODE_VOS; });
  // Slot 0 is the master's own, 3 is empty, and -1 and 99 lie outside the room. None may be kicked
  // or made master.
  for (int slot : {-1, 0, 3, 99}) {
    SendRequest<CS_PacketOperateSlotReq>(ada,
                                         [&](auto& request) { request.slot = slot, request.operate = 2; });
    SendRequest<CS_PacketChangeMasterReq>(ada, [&](auto& request) { request.slot = slot; });
  }
  // The order of the starts matters: Ada fails while Ben is not ready, Ben fails because he is not
  // the master, and only then can Ada's start succeed.
  EXPECT_EQ(Start(ada), Server::kNotAllReady);
  GetReady(ben);
  EXPECT_EQ(Start(ben), Server::kNoLongerHost);
  EXPECT_EQ(Info().Encode(), before);
  EXPECT_EQ(Start(ada), ERROR_NONE);
  // Once the round has begun, a second start and a newcomer are refused with the same code.
  EXPECT_EQ(Start(ada), ERROR_ROOMENTER_NOT_STATE);
  EXPECT_EQ(Enter(cleo), ERROR_ROOMENTER_NOT_STATE);
}

TEST_F(Hall, ALateRequestIsRefusedWithAReason) {
  Create(ada);
  Enter(ben);
  // The field usersn carries whom the sender believed to be in the slot. With 0 nothing is
  // compared; with another player's number the request is out of date and must not hit whoever
  // sits there now.
  auto operate = [](Guest& host, int slot, OPERATION what, int seen = 0) {
    return host
        .Ask<CS_PacketOperateSlotRes, CS_PacketOperateSlotReq>([&](auto& request) {
          request.slot = slot, request.operate = static_cast<int>(what), request.usersn = seen;
        })
        ->res;
  };
  // Tells the outcome by the master afterwards, since a refused handover leaves Ada in place.
  auto handOver = [&](int seen) {
    SendRequest<CS_PacketChangeMasterReq>(ada,
                                          [&](auto& request) { request.slot = 1, request.usersn = seen; });
    return Info().mastersn;
  };
  // An occupied slot cannot be closed, whoever the sender believed to be in it.
  for (int seen : {0, cleo.usersn})
    EXPECT_EQ(operate(ada, 1, OPERATION::OPERATION_CLOSE, seen), ERROR_HOUSE_POS_FULL);
  EXPECT_EQ(operate(ada, 1, OPERATION::OPERATION_KICK_USER, cleo.usersn), Server::kTheyHaveLeft);
  EXPECT_EQ(handOver(cleo.usersn), ada.usersn) << "Ben has come into her place";
  EXPECT_EQ(handOver(ben.usersn), ben.usersn);
  // Ben is master since the handover above, so Ada's requests now fail for that reason.
  EXPECT_EQ(operate(ada, 1, OPERATION::OPERATION_KICK_USER), Server::kNoLongerHost);
  // A refused change of music is answered with the result message of slot operations.
  EXPECT_EQ((ada.Ask<CS_PacketOperateSlotRes, CS_PacketChangeMusicReq>()->res), Server::kNoLongerHost);
  Leave(ada);
  EXPECT_EQ(operate(ben, 0, OPERATION::OPERATION_KICK_USER), Server::kTheyHaveLeft);
  EXPECT_EQ((ada.Ask<CS_PacketRoomReadyRes, CS_PacketRoomReadyReq>()->res), Server::kNoLongerInRoom);
}

TEST_F(Hall, ARoomIsListedLastForAPlayerKickedFromIt) {
  const int adas = Create(ada, ""), cleos = Create(cleo, "");
  auto lastOfBens = [&] { return List(ben).back()->roomno; };  // quick join prefers the top of the list
  EXPECT_EQ(lastOfBens(), cleos);
  // Create(cleo) has left her room's number in the fixture, so it is set back before Ben enters
  // Ada's.
  number = adas;
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  SendRequest<CS_PacketOperateSlotReq>(ada, [](auto& request) { request.slot = 1, request.operate = 2; });
  EXPECT_EQ(lastOfBens(), adas);
  Leave(ada);
  // Ada's new room gets the same number as her old one. It was listed before Cleo's at first, so
  // finding it last shows that the kick still counts against it.
  EXPECT_EQ(Create(ada, ""), adas);
  EXPECT_EQ(lastOfBens(), adas) << "nor into her next room";
}

TEST_F(Hall, TeamsAreAssignedAndMustBeEven) {
  Create(ada);
  Enter(ben);
  GetReady(ben);
  SendRequest<CS_PacketChangeGamemodeReq>(
      ada, [](auto& request) { request.gamemode = GAMEMODE::TEAM_GAMEMODE_VOS; });
  // Switching to team mode assigns the teams: Ben in slot 1 gets blue. His move to red then leaves
  // the teams uneven until Ada takes blue.
  EXPECT_EQ(Slots(ada)[1]->teamidx, TEAMIDX::TEAM_BLUE);
  SendRequest<CS_PacketChangeTeamReq>(ben, [](auto& request) { request.team = TEAMIDX::TEAM_RED; });
  EXPECT_EQ(Start(ada), Server::kTeamsUneven);
  SendRequest<CS_PacketChangeTeamReq>(ada, [](auto& request) { request.team = TEAMIDX::TEAM_BLUE; });
  SendRequest<CS_PacketEnterAudienceSlotReq>(ben);
  const auto slots = Slots(ada);
  // Ben is searched by his number, as his place in the audience is not fixed. Empty slots have no
  // baseinfo, which is checked before it is read.
  const auto watcher = std::ranges::find_if(
      slots, [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == ben.usersn; });
  EXPECT_EQ((*watcher)->teamidx, TEAMIDX::TEAM_SINGLE) << "who watches is in no team";
  // Back among the dancers Ben needs a team again and has to get ready anew. The start succeeds
  // only if he is put opposite Ada, who is blue.
  SendRequest<CS_PacketEnterUserSlotReq>(ben);
  GetReady(ben);
  EXPECT_EQ(Start(ada), ERROR_NONE);
}

TEST_F(Hall, ARoomAlwaysHasADancingMasterAndClosesWhenEmpty) {
  cleo.Ask<CS_PacketSetInLobbyRes, CS_PacketSetInLobbyReq>([](auto& request) { request.inLobby = true; });
  Create(ada);
  auto watch = [](Guest& guest) {
    return guest.Ask<CS_PacketEnterAudienceSlotRes, CS_PacketEnterAudienceSlotReq>()->res;
  };
  // Alone, Ada may not watch, as no dancer would be left to be master. Once Ben is there she may,
  // and he becomes master.
  EXPECT_EQ(watch(ada), ERROR_ENTER_AUDIENCESLOT_ONLYONE);
  Enter(ben);
  EXPECT_EQ(watch(ada), ERROR_NONE);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  Leave(ben);
  EXPECT_EQ(Info().mastersn, ada.usersn);
  // When the last dancer leaves, the watching Ada is moved to slot 0 and is master again.
  EXPECT_TRUE(Slots(ada)[0]->ismaster);

  // Create overwrites the number, so the old one is kept. Opening a second room takes Ada out of
  // the first, which closes empty, and Cleo hears of it in the lobby.
  const int first = number;
  Create(ada);
  EXPECT_EQ(cleo.Heard<CS_PacketDeleteRoomRes>().at(0)->roomno, first);
}

TEST_F(Hall, GardenStagesNeedAGrantedGarden) {
  server.Do([&] {
    // The garden is granted directly in Ada's stored data, before she asks for her room kinds.
    server.store.Get<Kept::Gardens>(ada.usersn).kinds = {static_cast<int>(ROOMKIND::ROOMKIND_WEDDING)};
  });
  auto granted = ada.Ask<CS_PacketRoomKindInfoRes, CS_PacketRoomKindInfoReq>();
  EXPECT_EQ(granted->roomkind, std::vector{ROOMKIND::ROOMKIND_WEDDING});
  Create(ada);
  // Only 101 belongs to the granted garden. The later requests for 102 and 200 must leave it in
  // place.
  for (int stage : {101, 102, 200})
    SendRequest<CS_PacketChangeStageReq>(ada, [&](auto& request) { request.stageid = stage; });
  EXPECT_EQ(Info().stageid, 101);
}

TEST_F(Hall, RoomNamesWithUnsupportedCharactersAreRefused) {
  const std::pair<const char*, bool> names[] = {{"Łukasz & co., 9 o'clock!", true},
                                                {"踊ろう", true},
                                                {"♪ Swing ♥", true},
                                                {"Dance \U0001F483", false},
                                                {"غرفة الرقص", false},
                                                {"[ff0000]Red", false},
                                                {" ", false}};
  for (auto [name, isAllowed] : names) {
    const auto answer = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
        [name = name](auto& request) { request.roomname = name; });
    EXPECT_EQ(answer->res == ERROR_NONE, isAllowed) << name;
    // Ada leaves after each name, so that the next creation starts from outside a room.
    ada.Send<CS_PacketRoomLeaveReq>();
  }
}

TEST_F(Hall, APartyRoomHasNoModeStageOrRound) {
  auto party = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours";
    request.passwd = kPassword;
    request.roomkind = ROOMKIND::ROOMKIND_SNS;
  });
  // This room is made without Create, so its number is set by hand for Start and Info.
  number = party->roominfo->roomno;
  SendRequest<CS_PacketChangeGamemodeReq>(
      ada, [](auto& request) { request.gamemode = GAMEMODE::TEAM_GAMEMODE_VOS; });
  SendRequest<CS_PacketChangeStageReq>(ada, [](auto& request) { request.stageid = 1; });
  EXPECT_EQ(Start(ada), ERROR_OPERATE_FAILED);
  // The text equals that from the creation, so neither the mode nor the stage has changed.
  EXPECT_EQ(Info().Text(), party->roominfo->Text());
}

TEST_F(Hall, EveryKindOfRoomHasItsSlotsAndOutlivesItsMaster) {
  using enum ROOMKIND;
  const std::tuple<ROOMKIND, std::size_t, bool> kinds[] = {
      // room kind; number of slots; true if it has singers' seats
      {ROOMKIND_NORMAL, 10, false},
      {ROOMKIND_KTV, 10, true},
      {ROOMKIND_SNS, 20, false},
      {ROOMKIND_ANCHOR, 20, true},
      {ROOMKIND_ANCHOR_SENIOR, 20, true},
      {ROOMKIND_GUILDBATTLE, 10, false}};  // for weddings see couples/weddings_test.cpp
  for (auto [kind, slots, sings] : kinds) {
    SCOPED_TRACE(static_cast<int>(kind));
    // Opening the room on the server lets one loop cover all kinds, without going through the
    // creation request.
    server.Do([&] {
      auto& master = *server.FindPlayer(ada.usersn);
      PacketRoomInfo settings;
      settings.roomkind = kind;
      auto& room = Server::Rooms::Open(server, Server::Place::Of(master), settings);
      Server::Rooms::SetPassword(room, kPassword);
      Server::Rooms::Seat(room, master, 0);
      room.invited = {ben.usersn};  // some room kinds admit only invited players
      number = room.Number();
    });
    ASSERT_EQ(Enter(ben), ERROR_NONE);
    EXPECT_EQ(Slots(ben).size(), slots);
    Leave(ada);
    EXPECT_EQ(Info().mastersn, ben.usersn);
    // Ben sits in slot 1 and is now master. Where there are singers' seats, the first one names
    // his slot; other kinds have an empty list.
    EXPECT_EQ(Info().ktvpos, (sings ? std::vector{1, 255, 255, 255} : std::vector<int>{}));
    Leave(ben);
  }
}

// If the listener's error stopped the removal, the room would keep a missing player.
TEST_F(Hall, ALeavingPlayerIsRemovedThoughAListenerFails) {
  // The listener is static and outlives this test, so it throws only while this flag is set. The
  // flag is cleared again below, or leaving a room would fail in later tests too.
  static bool fails = false;
  static const Server::RoomListener kDeaf{{.left = [](Server::Room&, int) {
    if (fails) throw std::out_of_range("a row that a host has taken out");
  }}};
  ExpectErrors("a row that a host has taken out");
  Create(ada);
  Enter(ben);
  Enter(cleo);
  fails = true;
  Leave(ada);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  Leave(ben);
  Leave(cleo);
  fails = false;
  // The listener failed at each of the three departures, yet the room was emptied and closed.
  server.Do([&] { EXPECT_FALSE(Server::Rooms::Find(server, number)); });
}

TEST_F(Hall, ARoomsPendingTimersEndWithIt) {
  Create(ada);
  const auto kept = std::make_shared<int>();
  int done = 0;
  server.Do([&] {
    Server::Room& room = *Server::Rooms::Find(server, number);
    // This timer would fire in an hour. It holds a share of kept, so the count shows whether its
    // function has been destroyed.
    room.After(3600, [kept](auto&) {});
    // Set in the order 2, 1 but due in the order 1, 2: done goes from 0 to 1 and then to 10 * 1 +
    // 2 = 12. Running them in the order they were set would give 21.
    for (int second : {2, 1}) room.After(second, [&done, second](auto&) { done = 10 * done + second; });
  });
  Seconds(3);
  EXPECT_EQ(done, 12);
  Leave(ada);
  server.Do([] {});
  // Only the test's own share is left, so the hour-long timer was dropped with the room.
  EXPECT_EQ(kept.use_count(), 1);
}

TEST_F(Hall, GuessingARoomPasswordIsLimitedByAddress) {
  Create(ada, "4711");
  int tries = 0;
  std::vector<Guest> guests;
  for (int i = 0; i < 50; ++i) {
    Guest& guest = guests.emplace_back(server, Format("Guest{0}", i), "10.0.0.1");
    // The guesses run from 1000 to 1029 and never hit 4711. Of 50 * 30 = 1500 tries from one
    // address, fewer than 100 may learn that they were wrong.
    for (int digits = 0; digits < 30; ++digits)
      tries += Enter(guest, std::to_string(1000 + digits)) == ERROR_ROOMENTER_PASSWORD_ERROR;
  }
  EXPECT_LT(tries, 100);
  EXPECT_EQ(Enter(guests[0], "4711"), Server::kTooManyTries) << "else he would know it now";
  Guest friendNextDoor{server, "Dora", "10.0.0.1"};
  EXPECT_EQ(Enter(friendNextDoor, ""), ERROR_ROOMENTER_PASSWORD_ERROR) << "knocking is no guess";
  // Dora shares the address but has not guessed, so the right password still lets her in.
  EXPECT_EQ(Enter(friendNextDoor, "4711"), ERROR_NONE);
  // After a minute a wrong guess gets its plain answer again, and one mistake does not keep Ben
  // out.
  Seconds(61);
  EXPECT_EQ(Enter(ben, "4712"), ERROR_ROOMENTER_PASSWORD_ERROR);
  EXPECT_EQ(Enter(ben, "4711"), ERROR_NONE);
}
