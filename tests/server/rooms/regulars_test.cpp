/*
 * Checks how inhabitants keep rooms open, join those of players, make way and go home again. A
 * typical test lets some seconds pass so that they can act, picks a room from the list or creates
 * one, and then looks at its dancers, master or messages. `number` names the room under test and
 * is set anew whenever a test moves to another one. Several tests let crowds use up the town's
 * people and then check that one more player still finds company.
 */
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/core/results.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/rounds.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;
using enum ret_error_code;

namespace {

// With three men, a room for couples always has one too many, as it takes two of each gender.
struct ThreeBoys : Hall {
  ThreeBoys() {
    server.Do([&] {
      for (Guest* guest : {&ada, &ben, &cleo})
        Server::Players::Base(server, guest->usersn).gender = GENDER::GENDER_MALE;
    });
  }
};

// Returns the number of the room that a quick join would choose, or 0.
int FirstOpenRoom(const std::vector<std::shared_ptr<PacketRoomInfo>>& rooms, int mode) {
  const auto found = std::ranges::find_if(rooms, [&](auto& room) {
    const int its = static_cast<int>(room->gamemode);
    // Mode 0 accepts any mode below `kModesInFamily`; another mode must match exactly. The room
    // must also be waiting and have a free place.
    return (its == mode || (!mode && its < Server::kModesInFamily)) &&
           room->state == FIELD_STATE::FIELD_STATE_WAIT &&
           room->curmaleuser + room->curfemaleuser < room->maxuser;
  });
  return found == rooms.end() ? 0 : (*found)->roomno;
}

}  // namespace

TEST_F(Hall, InhabitantsHostEveryModeAndDanceItsChart) {
  Seconds(6);
  std::map<int, int> rooms;  // mode -> number of an open room
  for (auto& room : List(ada)) {
    EXPECT_LT(room->diff, Server::Choices::kHard) << "this channel is for beginners";
    // A later room of the same mode replaces an earlier one. Full rooms are left out, as Ada has
    // to get in below.
    if (room->curmaleuser + room->curfemaleuser < room->maxuser)
      rooms[static_cast<int>(room->gamemode)] = room->roomno;
  }
  for (int mode : {1, 2, 3, 4, 103, 201}) {
    SCOPED_TRACE(mode);
    // `at` throws if no room of this mode is open, which fails the test.
    number = rooms.at(mode);
    ASSERT_EQ(Enter(ada, ""), ERROR_NONE);
    Seconds(6);
    EXPECT_TRUE(ada.Heard<CS_PacketGameStartRes>().empty()) << "they wait for her";
    GetReady(ada);
    Seconds(4);
    ASSERT_EQ(ada.Heard<CS_PacketGameStartRes>().size(), 1u);
    // Copied inside `server.Do` while the round is on, since the results are compared with it
    // after the song.
    ChartOutline chart;
    server.Do([&] { chart = Server::Rounds::Chart(*Server::Rooms::Find(server, number)); });
    SendRequest<CS_PacketGameSyncReq>(ada);
    Seconds(100);
    SendRequest<CS_PacketGameEndReq>(ada, [](auto& request) { request.score = 100; });
    auto results = ada.Heard<CS_PacketGameEndRes>();
    ASSERT_EQ(results.size(), 1u) << "they finish before the song does: " << chart.Text();
    auto& records = results[0]->record;
    ASSERT_EQ(records.size(), 4u);
    auto& best = *records[0];
    // The best dancer must hit more than a third of the notes, and the judgements may not exceed
    // what the chart offers. With 90 notes and 10 holds, that is at least 31 hits and at most 100
    // judgements.
    EXPECT_GT(best.perfect + best.great, std::ssize(chart.notes) / 3);
    EXPECT_LE(best.perfect + best.great + best.miss, std::ssize(chart.notes) + std::ssize(chart.holds));
    // Six showtime messages are expected in each mode but `kFalling`, which has none.
    EXPECT_EQ(ada.Heard<CS_PacketSendShowtimeRes>().size(), mode == Server::kFalling ? 0u : 3 * 2u);
    Leave(ada);
  }
}

TEST_F(Hall, InhabitantsKeepRoomsOfOtherKindsOpen) {
  Seconds(6);
  std::multimap<ROOMKIND, int> hosts;
  int anchor = 0;
  server.Do([&] {
    // Stores the host of each room by its kind, so `count` tells how many rooms of a kind are
    // open. The anchor's room must belong to the last of the inhabitants.
    for (auto* room : Server::Rooms::All(server)) hosts.emplace(room->info.roomkind, room->info.mastersn);
    anchor = Server::Inhabitants::All(server).back()->usersn;
  });
  EXPECT_EQ(hosts.count(ROOMKIND::ROOMKIND_SNS), 1u);
  EXPECT_EQ(hosts.count(ROOMKIND::ROOMKIND_KTV), 1u);
  ASSERT_EQ(hosts.count(ROOMKIND::ROOMKIND_ANCHOR), 1u);
  EXPECT_EQ(hosts.find(ROOMKIND::ROOMKIND_ANCHOR)->second, anchor);
}

TEST_F(Hall, InhabitantsFillANewRoomMakeWayAndGoHome) {
  Create(ada, "", Server::kDrum, Server::kCouples);
  Seconds(8);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4);
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  // "Already" means that Ben got a dancer's slot on entering although four were dancing, so an
  // inhabitant must have made way for him.
  EXPECT_EQ((ben.Ask<CS_PacketEnterUserSlotRes, CS_PacketEnterUserSlotReq>()->res),
            ERROR_ENTER_USERSLOT_ALREADY);
  Leave(ada);
  EXPECT_EQ(Info().mastersn, ben.usersn) << "they don't take over a person's room";
  Seconds(8);
  EXPECT_EQ(Start(ben), ERROR_NONE);
  Leave(ben);
  Seconds(12);
  // `Info` returns empty data once the room is gone, and another name if the number is used again,
  // so either outcome passes.
  EXPECT_NE(Info().roomname, "Ours");
}

TEST_F(Hall, InhabitantsStayAwayAfterANewPlayersFirstShow) {
  NewPlayer::MeetsTheGuide(server, ada.usersn);
  auto dancers = [&] { return Info().curmaleuser + Info().curfemaleuser; };
  Create(ada, Server::kLocked);
  // After her first show Ada must still be alone after 60 seconds; after the second, three
  // inhabitants must have joined within 12. The room is created with `kLocked` as its password.
  for (auto [seconds, company] : {std::pair(60, 1), {12, 4}}) {
    EXPECT_EQ(Start(ada), ERROR_NONE);
    SendRequest<CS_PacketGameSyncReq>(ada);
    Seconds(5);
    SendRequest<CS_PacketGameEndReq>(ada, [](auto& request) { request.score = 100; });
    Seconds(seconds);
    EXPECT_EQ(dancers(), company);
  }
}

TEST_F(Hall, AnInhabitantFollowsAnInvitationIntoALockedRoom) {
  int mika = 0;
  server.Do([&] { mika = Server::Inhabitants::Named(server, "Mikuli").usersn; });
  Create(ada);
  // The invitation is sent twice, but she comes once and sends no excuse. The empty third slot
  // shows that nobody uninvited has followed her into the locked room.
  for (int tap = 0; tap < 2; ++tap) {
    SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = {mika}; });
    Seconds(1);
  }
  Seconds(3);
  EXPECT_TRUE(ada.Heard<CS_PacketChatPrivateRes>().empty()) << "who comes need not excuse herself";
  auto slots = Slots(ada);
  ASSERT_TRUE(slots[1]->baseinfo);
  EXPECT_EQ(slots[1]->baseinfo->usersn, mika);
  EXPECT_TRUE(slots[1]->ready);
  EXPECT_FALSE(slots[2]->baseinfo);
}

TEST_F(Hall, ABusyInhabitantDeclinesAnInvitationOnce) {
  Seconds(6);
  // The master of a listed room is busy with that room, so the invitation must be declined. Three
  // requests may bring only one message.
  const int host = List(ada).front()->mastersn;
  Create(ada);
  for (int i = 0; i < 3; ++i)
    SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = {host}; });
  Seconds(5);
  const auto words = ada.Heard<CS_PacketChatPrivateRes>();
  ASSERT_EQ(words.size(), 1u);
  EXPECT_EQ(words[0]->sourcesn, host);
}

TEST_F(Hall, EachChannelWithPlayersHasRoomsOfEveryKind) {
  std::deque<Guest> people;
  for (int channel = 1; channel <= 10; ++channel) {
    auto& guest = people.emplace_back(server, Format("Guest{0}", channel));
    // The channel is set on the session, as the list requests below name only a kind of room.
    server.Do([&] { server.FindPlayer(guest.usersn)->channel = channel; });
    Seconds(6);
  }
  Seconds(20);
  for (auto& guest : people)
    for (ROOMKIND kind : {ROOMKIND::ROOMKIND_NORMAL, ROOMKIND::ROOMKIND_SNS, ROOMKIND::ROOMKIND_KTV})
      EXPECT_FALSE((guest
                        .Ask<CS_PacketRoomlistRes, CS_PacketRoomlistReq>(
                            [&](auto& request) { request.roomkind = kind; })
                        ->roominfo.empty()))
          << NameOf(kind);
}

TEST_F(Hall, ThreeIdlePlayersMakeWayForAReadyOne) {
  Guest dora{server, "Dora"};
  Seconds(6);
  number = List(ada).front()->roomno;
  for (Guest* idle : {&ada, &cleo, &dora}) EXPECT_EQ(Enter(*idle, ""), ERROR_NONE);
  // The three idle guests and one inhabitant fill the room. Without a ready player among them,
  // idleness has no effect even after 40 seconds.
  Seconds(40);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4) << "while nobody waits for them, they stay";
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  GetReady(ben);
  // Ben waits more than 25 but at most 40 seconds: the idle dancers get some time to answer before
  // the round begins without them.
  Seconds(25);
  EXPECT_TRUE(ben.Heard<CS_PacketGameStartRes>().empty());
  Seconds(15);
  EXPECT_EQ(ben.Heard<CS_PacketGameStartRes>().size(), 1u);
  const auto words = ada.Heard<CS_PacketChatRoomRes>();
  EXPECT_TRUE(std::ranges::any_of(
      words, [](auto& line) { return line->content.starts_with("We're starting, Ada!"); }));
  SendRequest<CS_PacketGameEndReq>(ben);
  // The limit of 400 seconds lets the test fail instead of running forever if the round does not
  // end.
  for (int i = 0; i < 400 && Info().state != FIELD_STATE::FIELD_STATE_WAIT; ++i) Seconds(1);
  SendRequest<CS_PacketEnterUserSlotReq>(ada);
  GetReady(ben);
  Seconds(15);
  bool dances = false;
  server.Do([&] { dances = Server::Rooms::Find(server, number)->IsDancer(ada.usersn); });
  EXPECT_TRUE(dances) << "after a round she has all her time again";
}

TEST_F(Hall, AnIdleMasterHandsOverTheRoom) {
  Create(ada, "");
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  GetReady(ben);
  // Touches 60 seconds apart stay below the ninety seconds that an open room waits for its master.
  // The 100 seconds of silence afterwards exceed them.
  for (int minute = 0; minute < 4; ++minute) {
    TouchScreen(ada);
    Seconds(60);
  }
  EXPECT_EQ(Info().mastersn, ada.usersn) << "she is there";
  Seconds(100);
  EXPECT_EQ(Info().mastersn, ben.usersn);
  EXPECT_EQ(Start(ben), ERROR_NONE);
}

TEST_F(Hall, AMasterKeepsDancingAfterHandingOverTheRoom) {
  Seconds(6);
  Create(ada, "");
  EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
  GetReady(ben);
  Seconds(45);
  const auto slots = Slots(ada);
  // Only Ada, Ben and inhabitants are in this room, and the number above Cleo's serves to tell an
  // inhabitant from the two guests. The distance from the first slot is the slot number that the
  // request needs.
  const auto town = std::ranges::find_if(
      slots, [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn > cleo.usersn; });
  SendRequest<CS_PacketChangeMasterReq>(
      ada, [&](auto& request) { request.slot = static_cast<int>(town - slots.begin()); });
  Seconds(3);
  server.Do([&] { EXPECT_TRUE(Server::Rooms::Find(server, number)->IsDancer(ada.usersn)); });
}

TEST_F(ThreeBoys, OneBecomesAWatcherInARoomForCouples) {
  Create(ada, "", Server::kClassic, Server::kCouples);
  Seconds(8);
  for (Guest* guest : {&ben, &cleo}) EXPECT_EQ(Enter(*guest, ""), ERROR_NONE);
  // Cleo could enter, but Ada and Ben hold both places for men, so she stays a watcher.
  EXPECT_EQ((cleo.Ask<CS_PacketEnterUserSlotRes, CS_PacketEnterUserSlotReq>()->res), Server::kCouplesAreFull);
  GetReady(ben);
  Seconds(8);
  // Ben asks for each side in turn. At least one request moves him to the side Ada holds, and as
  // she must then be on the other, the two have to swap.
  for (TEAMIDX side : {TEAMIDX::TEAM_RED, TEAMIDX::TEAM_BLUE}) {
    SendRequest<CS_PacketChangeTeamReq>(ben, [&](auto& request) { request.team = side; });
    EXPECT_NE(Slots(ada)[0]->teamidx, side) << "they have changed places";
  }
  EXPECT_EQ(Start(ada), ERROR_NONE);
}

TEST_F(ThreeBoys, OneBecomesAWatcherWhenTheModeChangesToCouples) {
  Create(ada, "", Server::kClassic);
  for (Guest* guest : {&ben, &cleo}) {
    EXPECT_EQ(Enter(*guest, ""), ERROR_NONE);
    GetReady(*guest);
  }
  SendRequest<CS_PacketChangeGamemodeReq>(ada, [](auto& request) {
    // The mode sent combines the kind of teams with the base mode, so this keeps `kClassic` and
    // only adds couples.
    request.gamemode = static_cast<GAMEMODE>(Server::kModesInFamily * Server::kCouples + Server::kClassic);
  });
  // Within 15 seconds one of the three men has to give up dancing. It must not be Ben, who joined
  // before Cleo, and Ada must be able to start.
  Seconds(15);
  EXPECT_EQ(Slots(ada)[1]->baseinfo->usersn, ben.usersn);
  EXPECT_EQ(Start(ada), ERROR_NONE);
}

TEST_F(Hall, EightFriendsAtOneAddressAllFindCompany) {
  Seconds(60);
  std::deque<Guest> friends;
  std::vector<int> rooms;
  // Each friend opens a room of his own, so the eight rooms together need 24 inhabitants for
  // guests at one address.
  for (int i = 0; i < 8; ++i)
    rooms.push_back(Create(friends.emplace_back(server, Format("Guest{0}", i), "10.0.0.1"), ""));
  Seconds(30);
  for (int room : rooms) {
    number = room;
    EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4);
  }
}

TEST_F(Hall, ACrowdAtOneAddressLeavesCompanyForOthers) {
  std::deque<Guest> crowd;
  // Forty rooms would take 120 inhabitants if the server filled them all. Ada, who comes later,
  // must still get three within ten seconds.
  for (int i = 0; i < 40; ++i) {
    Create(crowd.emplace_back(server, Format("Guest{0}", i), "10.0.0.1"), "");
    Seconds(1);
  }
  Seconds(30);
  Create(ada, "");
  Seconds(10);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4);
}

TEST_F(Hall, PlayersInInhabitantsRoomsLeaveCompanyForOthers) {
  std::deque<Guest> crowd;
  for (int i = 0; i < 20; ++i) {
    Seconds(6);
    const auto rooms = List(crowd.emplace_back(server, Format("Guest{0}", i)));
    const auto free = std::ranges::find_if(
        rooms, [](auto& room) { return room->curmaleuser + room->curfemaleuser < room->maxuser; });
    // A guest who finds no free place stays in the lobby, and the test goes on with the next one.
    if (free == rooms.end()) continue;
    number = (*free)->roomno;
    EXPECT_EQ(Enter(crowd.back(), ""), ERROR_NONE);
  }
  Create(ada, "");
  Seconds(10);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4);
}

TEST_F(Hall, RoomsOfACrowdAtOneAddressAreListedAfterOthers) {
  std::deque<Guest> crowd;
  std::set<int> rooms;
  for (int i = 0; i < 95; ++i)
    rooms.insert(Create(crowd.emplace_back(server, Format("Guest{0}", i), "10.0.0.1")));
  EXPECT_EQ(rooms.size(), 95u);
  Create(ada);
  // The room numbers show the order of the list: 20 of the crowd's rooms come before Ada's and the
  // other 75 after it, although all were created earlier.
  EXPECT_EQ(std::ranges::count_if(rooms, [&](int room) { return room < number; }), 20);
}

TEST_F(Hall, AFullRoomOfInhabitantsIsFollowedByAnother) {
  auto rooms = [&](ROOMKIND kind) {
    return ada
        .Ask<CS_PacketRoomlistRes, CS_PacketRoomlistReq>([&](auto& request) { request.roomkind = kind; })
        ->roominfo;
  };
  for (ROOMKIND kind : {ROOMKIND::ROOMKIND_SNS, ROOMKIND::ROOMKIND_KTV}) {
    SCOPED_TRACE(NameOf(kind));
    Seconds(6);
    number = rooms(kind).at(0)->roomno;
    std::deque<Guest> idlers;
    // Guests enter until one is refused, so the last of them is not in the room. This fills it
    // without knowing how many it holds.
    do idlers.emplace_back(server, Format("G{0}{1}", static_cast<int>(kind), idlers.size()));
    while (Enter(idlers.back(), "") == ERROR_NONE);
    Seconds(10);
    ASSERT_EQ(rooms(kind).size(), 2u);
    // The second room is the new one. Ben enters it so that both are in use before everyone
    // leaves; then only one may remain.
    number = rooms(kind).back()->roomno;
    EXPECT_EQ(Enter(ben, ""), ERROR_NONE);
    for (auto& idler : idlers) Leave(idler);
    Leave(ben);
    Seconds(15);
    EXPECT_EQ(rooms(kind).size(), 1u) << "one is enough again";
  }
}

TEST_F(Hall, AnotherRoomOfTheModeOpensAfterLeavingASong) {
  Seconds(6);
  number = FirstOpenRoom(List(ada), Server::kClassic);
  EXPECT_EQ(Enter(ada, ""), ERROR_NONE);
  GetReady(ada);
  Seconds(15);
  EXPECT_EQ(ada.Heard<CS_PacketGameStartRes>().size(), 1u);
  Leave(ada);
  Seconds(20);  // the song that Ada left still plays
  // The room that Ada left is still playing and is skipped by `FirstOpenRoom`, so the number
  // returned belongs to another room.
  EXPECT_TRUE(FirstOpenRoom(List(ada), Server::kClassic));
}

TEST_F(Hall, PlayersInSeveralChannelsDanceInFullRooms) {
  for (auto [guest, channel] : {std::pair(&ada, 1), {&ben, 2}, {&cleo, 3}}) {
    server.Do([&] { server.FindPlayer(guest->usersn)->channel = channel; });
    Create(*guest, "");
    Seconds(5);
  }
  Guest dora{server, "Dora"};
  // Dora sees only what her own channel lists. Rooms filled elsewhere may not use up the
  // inhabitants needed to complete hers.
  number = FirstOpenRoom(List(dora), Server::kClassic);
  EXPECT_EQ(Enter(dora, ""), ERROR_NONE);
  Seconds(5);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4);
}

TEST_F(Hall, TwentyPlayersJoiningQuicklyAllFindARoom) {
  constexpr int kSearches = 10;  // seconds for which a guest searches for a room
  std::deque<Guest> crowd;
  for (int i = 0; i < 20; ++i) {
    // Goes through the modes from 0, which accepts any of the basic ones, up to `kBubble`.
    const int mode = i % (Server::kBubble + 1);
    Guest& guest = crowd.emplace_back(server, Format("Guest{0}", i));
    number = 0;
    // Looks once a second for up to ten seconds, as a room may open while the guest is searching.
    // Each guest then stays, so places get scarcer for the next.
    for (int second = 0; !number && second < kSearches; ++second) {
      Seconds(1);
      number = FirstOpenRoom(List(guest), mode);
    }
    ASSERT_TRUE(number) << i << " finds none for mode " << mode;
    EXPECT_EQ(Enter(guest, ""), ERROR_NONE);
    GetReady(guest);
  }
}

TEST_F(Hall, LeavingManySongsDoesNotFillTheRoomList) {
  constexpr std::size_t kFitOnAFewPages = 30;
  Seconds(6);
  const auto before = List(ben).size();
  for (int i = 0; i < 100; ++i) {
    number = FirstOpenRoom(List(ada), Server::kClassic);
    // `number` is 0 if no room is open; Ada then only lets four seconds pass. Otherwise she leaves
    // after them, perhaps during the song.
    if (number && Enter(ada, "") == ERROR_NONE) GetReady(ada);
    Seconds(4);
    if (number) Leave(ada);
  }
  EXPECT_LT(List(ben).size(), kFitOnAFewPages);
  Create(ben, "");
  Seconds(10);
  EXPECT_EQ(Info().curmaleuser + Info().curfemaleuser, 4) << "some of the town are left for him";
  Leave(ben);
  Seconds(300);
  // Rooms opened to replace the abandoned ones must close again: after 300 seconds the list is as
  // long as at the start.
  EXPECT_EQ(List(ben).size(), before);
}

TEST_F(Hall, AStrollNeverEndsInsideAnotherAvatar) {
  constexpr Vector2 kOnTheSquare{3.4f, -4.3f};
  constexpr float kBody = 0.5f;
  Seconds(6);
  number = ada.Ask<CS_PacketRoomlistRes, CS_PacketRoomlistReq>(
                  [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_SNS; })
               ->roominfo.at(0)
               ->roomno;
  ASSERT_EQ(Enter(ada, ""), ERROR_NONE);
  Slots(ada);  // requesting the slots completes Ada's entry
  ada.Send<CS_PacketRoomWalkReq>(
      [&](auto& goal) { goal.posx = kOnTheSquare.x, goal.posz = kOnTheSquare.y, goal.finalstep = true; });
  Seconds(1800);
  int walks = 0;
  for (auto& walk : ada.Heard<CS_PacketRoomWalkRes>()) {
    // Skips Ada's own walk, whose end is the very place that the others must avoid.
    if (walk->usersn == ada.usersn) continue;
    ++walks;
    EXPECT_GT(glm::distance(Vector2(walk->posx, walk->posz), kOnTheSquare), kBody);
  }
  // Without enough walks the distances checked above would prove little.
  EXPECT_GT(walks, 50);
}

TEST_F(Hall, ChangingSlotsOrTeamsDoesNotDelayOthersRounds) {
  // Acts at seconds 4, 9, 14 and so on, giving up the dancer's slot and taking it back at once.
  // `returns` keeps the same rhythm but leaves the room and enters it again.
  auto hops = [&](Guest& guest, int second) {
    if (second % 5 == 4) {
      guest.Send<CS_PacketEnterAudienceSlotReq>();
      guest.Send<CS_PacketEnterUserSlotReq>();
    }
  };
  auto returns = [&](Guest& guest, int second) {
    if (second % 5 == 4) Leave(guest), Enter(guest, "");
  };
  auto changesSides = [&](Guest& guest, int second) {
    GetReady(guest);
    guest.Send<CS_PacketChangeTeamReq>(
        [&](auto& request) { request.team = second % 2 ? TEAMIDX::TEAM_RED : TEAMIDX::TEAM_BLUE; });
  };
  Seconds(6);
  const std::pair<bool, std::function<void(Guest&, int)>> cases[] = {
      {false, hops}, {false, returns}, {true, changesSides}};
  for (auto& [inTeams, plays] : cases) {
    SCOPED_TRACE(&plays - &cases[0].second);
    const auto rooms = List(ada);
    number = (*std::ranges::find_if(rooms, [&](auto& room) {
               return room->roomkind == ROOMKIND::ROOMKIND_NORMAL && (room->teammode != 0) == inTeams &&
                      room->state == FIELD_STATE::FIELD_STATE_WAIT;
             }))->roomno;
    for (Guest* guest : {&ada, &ben, &cleo}) EXPECT_EQ(Enter(*guest, ""), ERROR_NONE);
    // Throws away starts heard in the previous case, so the check after the loop covers only this
    // one.
    ben.Heard<CS_PacketGameStartRes>();
    for (int second = 0; second < 60; ++second) {
      GetReady(ben);
      plays(ada, second);
      // Shifts Cleo's rhythm against Ada's: at second 2 she is given 4 and acts, while Ada acts at
      // second 4. The room is thus disturbed at different times.
      plays(cleo, second + second % 3);
      Seconds(1);
    }
    EXPECT_FALSE(ben.Heard<CS_PacketGameStartRes>().empty());
    for (Guest* guest : {&ada, &ben, &cleo}) Leave(*guest);
    Seconds(12);
  }
}

TEST_F(Hall, InhabitantsGainNoExperienceAmongThemselves) {
  // Lists level and experience in the order of `Inhabitants::All`, so comparing two lists compares
  // the same people as long as that order stays.
  auto experience = [&] {
    std::vector<std::pair<int, int>> all;
    server.Do([&] {
      for (auto* one : Server::Inhabitants::All(server)) {
        auto& base = Server::Players::Base(server, one->usersn);
        all.emplace_back(base.level, base.exp);
      }
    });
    return all;
  };
  Seconds(1);
  const auto before = experience();
  int rounds = 0;  // rounds under way, counted in the room list
  for (int minute = 0; minute < 6; ++minute) {
    Seconds(60);
    rounds += static_cast<int>(
        std::ranges::count(List(ada), FIELD_STATE::FIELD_STATE_PLAYING, &PacketRoomInfo::state));
  }
  // Proves that rounds were played at all; otherwise unchanged experience would mean nothing.
  EXPECT_GT(rounds, 0);
  EXPECT_EQ(experience(), before);
}
