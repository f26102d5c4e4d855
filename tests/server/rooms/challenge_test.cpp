/*
 * Creates challenge rooms by request and checks the inhabitant whom the server puts in as
 * opponent. One test has a hundred guests at one address ask for opponents and then asks for two
 * others; the second test takes a single room through a kick, two dances and an early exit. Both
 * let time pass with `Seconds` between the requests and read server state inside `server.Do`.
 */
#include "server/core/results.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

using namespace Qm;

namespace {

// A refusal for lack of rivals is a valid answer, so it returns false without failing the test.
// The order of the `||` matters: `roominfo` is read only if the answer is not `kNoRivals`.
bool FindsARival(Guest& guest) {
  const auto answer = guest.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Challenge";
    request.roomkind = ROOMKIND::ROOMKIND_CHALLENGE;
    request.gamemode = GAMEMODE::SINGLE_GAMEMODE_TAIKO;
    request.musicid = Hall::kSong;
  });
  EXPECT_TRUE(answer->res == Server::kNoRivals || answer->roominfo->npc);
  return answer->res == ret_error_code::ERROR_NONE;
}

}  // namespace

TEST_F(Hall, ChallengeRivalsAreLeftDespiteACrowdAtOneAddress) {
  Seconds(10);  // until inhabitants have opened rooms
  std::vector<Guest> guests;
  int rivals = 0;
  for (int i = 0; i < 100; ++i) {
    rivals += FindsARival(guests.emplace_back(server, Format("Guest{0}", i), "10.0.0.1"));
    Seconds(1);
    // By now thirty guests have asked, so 30 means that none was refused. Later guests may be.
    if (i == 29) EXPECT_EQ(rivals, 30);
  }
  EXPECT_TRUE(FindsARival(ada));
  EXPECT_TRUE(FindsARival(ben));
}

TEST_F(Hall, AChallengeHasOneOpponentAndBringsStars) {
  auto info = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                   request.roomname = "Challenge";
                   request.roomkind = ROOMKIND::ROOMKIND_CHALLENGE;
                   request.gamemode = GAMEMODE::SINGLE_GAMEMODE_TAIKO;
                   request.musicid = kSong;
                 })
                  ->roominfo;
  number = info->roomno;
  ASSERT_TRUE(info->npc);
  SendRequest<CS_PacketOperateSlotReq>(ada, [](auto& request) {
    request.slot = 1, request.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
  });
  EXPECT_EQ(Slots(ada)[1]->baseinfo->usersn, info->npc->usersn) << "he cannot be sent away";

  // A failed ASSERT leaves only this lambda, not the test. `first` changes one of the 1000
  // reported judgements, so the second dance differs by a single miss.
  auto dance = [&](PANJUNG first) {
    ASSERT_EQ(Start(ada), ret_error_code::ERROR_NONE);
    SendRequest<CS_PacketGameSyncReq>(ada);
    Seconds(100);
    SendRequest<CS_PacketGameInGameReq>(ada, [&](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding.assign(1000, PANJUNG::PERFECT);
      request.echo->panding[0] = first;
    });
    SendRequest<CS_PacketGameEndReq>(ada, [](auto& request) { request.score = 100; });
    Seconds(1);
  };
  dance(PANJUNG::PERFECT);
  EXPECT_EQ(ada.Heard<CS_PacketStarInfoRes>().size(), 1u);
  dance(PANJUNG::MISS);
  auto stars = ada.Ask<CS_PacketStarInfoRes, CS_PacketStarInfoReq>()->starinfo;
  ASSERT_EQ(stars.size(), 1u);
  EXPECT_EQ(stars[0]->star, 3) << "the best counts";

  // Leaving during a round must remove the room and free the opponent for others. `number` and
  // `info` come from the first answer and serve to look both up afterwards.
  ASSERT_EQ(Start(ada), ret_error_code::ERROR_NONE);
  Leave(ada);
  server.Do([&] {
    EXPECT_FALSE(Server::Rooms::Find(server, number));
    EXPECT_TRUE(Server::Inhabitants::IsFree(Server::Inhabitants::Named(server, info->npc->nick)));
  });
}
