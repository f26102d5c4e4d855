// Plays an evening: from the Dance Hall through two rounds with an invited friend, and back.
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/rooms/result/dance_result_window.hpp"
#include "server/player/players.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tests/client/rooms/what_was_won.hpp"
#include "tools/journey/perfect_player.hpp"

using namespace Qm;

namespace {

// Plays both sides of an evening: the player through taps on the interface, and Ada through
// messages sent by hand. The test creates a room with a password, has Ada follow the invitation,
// and calls DanceWithAda for a round with one heart and a round with none. Each round adds its
// gold to `earned`, which is compared with the purse at the end.
const std::string kRoom = "DanceWaitingWindow/Container/", kForm = "CreateDanceRoomWindow/";
constexpr double kLongestRound = 200;

struct Evening : InRoom {
  void DanceWithAda(int hearts) {
    server.Do([&] {
      auto& base = Server::Players::Base(server, usersn);
      // Sets the hearts on the server, which decides whether the round brings a gift.
      base.tili = hearts, base.nexttili = 0;
    });
    ada.Send<CS_PacketRoomReadyReq>([](auto& request) { request.ready = true; });
    Until("Ada is ready", [&] { return room().PlayerReady(ada.usersn); });
    Shot("evening_room");
    Tap(kRoom + "BottomRight/Begin");
    // Ada has to keep the order of a real client: ready, start, sync, signal, then her steps and
    // her end. Each wait makes sure that the server has answered before she goes on.
    Until("the start", [&] { return !ada.Heard<CS_PacketGameStartRes>().empty(); });
    ada.Send<CS_PacketGameSyncReq>();
    Until("the signal", [&] { return !ada.Heard<CS_PacketGameSyncRes>().empty(); });
    ada.Send<CS_PacketGameInGameReq>([](auto& request) {
      request.echo = std::make_shared<PacketInGameEcho>();
      request.echo->panding = {PANJUNG::GOOD};
    });
    ada.Send<CS_PacketGameEndReq>([](auto& request) { request.score = 100; });

    WaitFor("DanceResultWindow/Buttons/OK", kLongestRound);
    const auto results = UIManager::GetWindow<DanceResultWindow>()->_results;
    // A failed ASSERT leaves just this method, so the caller wraps it in ASSERT_NO_FATAL_FAILURE
    // to stop the test too.
    ASSERT_EQ(results.size(), 2u);
    // The winner comes first: the perfect player beats Ada's score of 100.
    EXPECT_EQ(std::pair(results[0]->usersn, results[1]->usersn), std::pair(usersn, ada.usersn));
    EXPECT_EQ(results[0]->miss, 0);
    EXPECT_EQ(ada.Heard<CS_PacketGameEndRes>().size(), 1u);
    earned += results[0]->base_gcash;
    EXPECT_GT(results[0]->base_gcash, 0);
    Seconds(2);
    Shot(Format("evening_result_{0}", hearts));
    const std::string own = "DanceResultWindow/SelfResult/";
    EXPECT_EQ(Sees(own + "Rewards/Hearts"), hearts > 0);
    EXPECT_EQ(Text(own + "Info"), hearts ? "" : "No hearts left, so no gift");
    if (!hearts) EXPECT_TRUE(results[0]->giftid.empty());
    Tap("DanceResultWindow/Buttons/OK");
    WaitForRoom();
    // Being ready ends with the round, which is why Ada reports it anew in each call.
    EXPECT_FALSE(room().PlayerReady(ada.usersn));
    CloseRewardWindows(*this, kRoom + "TopLeft/Return");
  }

  Guest ada{server, "Ada"};
  int earned = 0;
};

}  // namespace

TEST_F(Evening, TwoRoundsAreDancedWithAnInvitedFriend) {
  SocialSystemMgr::Ins().AddFriend(ada.usersn);
  Open("DanceHallWindow");
  Tap("HallWindow/BottomRight/Create");
  Type(kForm + "Password", "sesame");
  Tap(kForm + "Ensure");
  WaitForRoom();

  Tap(kRoom + "BottomRight/Grid/Invite");
  Tap("RoomInviteWindow/Board/Scroll View/Grid/player_000/Row");
  Tap("RoomInviteWindow/Ensure");
  std::vector<std::shared_ptr<CS_PacketInviteRes>> invitations;
  // Keeps the invitations it finds, as their channel and password are what Ada needs to get in.
  Until("the invitation", [&] { return !(invitations = ada.Heard<CS_PacketInviteRes>()).empty(); });
  ada.Send<CS_PacketChannelenterReq>([&](auto& request) { request.channelno = invitations[0]->channelno; });
  Join(ada, invitations[0]->roominfo->passwdstr);

  const auto gold = RoleManager::Instance().SelfData()->Gold;
  // Has to outlive the loop, since it dances both rounds.
  PerfectPlayer hands;
  for (int hearts : {1, 0}) ASSERT_NO_FATAL_FAILURE(DanceWithAda(hearts));
  // At least, not exactly: `earned` sums the base gold alone, and other rewards may add more.
  EXPECT_GE(RoleManager::Instance().SelfData()->Gold, gold + earned);

  // Read before leaving, while the client still has the room. The list pads it to two digits, so
  // room 7 is "room_9_07".
  const int number = room().RoomInfo->roomno;
  Tap(kRoom + "TopLeft/Return");
  WaitFor(Format("HallWindow/Page/Scroll View/Grid/room_9_{0:00}", number));  // the room, now led by Ada
  Seconds(1);
  Shot("evening_hall");
  Tap("HallWindow/TopLeft/Back");
  WaitFor("CommunityWindow");
  Seconds(1);
  Shot("evening_square");
}
