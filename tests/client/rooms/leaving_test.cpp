// Tests leaving in the middle of an activity, and that winnings are shown at a suitable moment.
#include "client/config/rows/draws.hpp"
#include "client/config/rows/rankings.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "server/claw/claw_kept.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"
#include "tools/journey/claw_player.hpp"

using namespace Qm;

namespace {

// The second player opens a room in the fixture's constructor, so there is somewhere to go before
// a test body begins. Going there is what interrupts the activity under test.
struct Leaving : AtKaraoke {
  Guest mika{server, "Mika"};

  Leaving() {
    mika.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
        [](auto& request) { request.roomname = "Practice with Mika"; });
  }
  void FollowMika() {
    GameNetHandler::Instance().GoToPlayerRoom({mika.usersn});
    WaitFor("DanceWaitingWindow");
  }
  // The reward has to go first, as it lies over the Return button. The last tap leaves the hall
  // for the square, where the next game is opened.
  void CloseRewardAndLeave(const std::string& game) {
    Until("what is won", [&] { return Reaches("CommonRewardWindow/Board/Ok"); });
    Seconds(1);
    Shot("won_by_" + game);
    Tap("CommonRewardWindow/Board/Ok");
    Tap("DanceWaitingWindow/Container/TopLeft/Return");
    Tap(kHall + "TopLeft/Back");
  }
  void WatchADance() {
    GameRecordManager::Instance().ReplayGame("tests/client/rhythm/files/drum.replay");
    // The condition is polled while the replay is still being set up, so each pointer is tested
    // before it is followed.
    Until(
        "the playback", [] { return Room::Replay && Room::Replay->Game && Room::Replay->Game->m_IsReady; },
        60);
  }
};

}  // namespace

TEST_F(Leaving, PrizesOfUnfinishedGamesShowAfterJoiningAFriend) {
  const std::string reels = "LuckyDrawWindow/Mask/Background/",
                    draw = "LotteryWindow/Mask/LuckyItemContainer/Button/BtnFive";
  // Takes chance out of the three games. The comparison gives weight 1 to prizes with an item and
  // 0 to those without, and a downchance of 0 keeps the claw from losing its toy.
  server.Do([&] {
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500);
    for (auto& prize : server.Rows<DrawPrize>("drawprize"))
      const_cast<DrawPrize&>(prize).weight = prize.itemcode != 0;  // every draw wins
    for (auto& kind : server.Rows<ClawInfo>("claw")) const_cast<ClawInfo&>(kind).downchance = 0;
  });
  Tap("CommunityWindow/TopRight/Lucky");
  // Waiting for the text 40 makes sure that the price has been filled in before the button is
  // tapped.
  Until("the price", [&] { return Sees(reels + "BtnChou") && Text(reels + "BtnChou/cost") == "40"; });
  Tap(reels + "BtnChou");
  FollowMika();
  CloseRewardAndLeave("reels");

  Tap("CommunityWindow/TopRight/Lucky");
  Tap(reels + "Lottery");
  // The button exists before it can be used. Until its sprite is no longer button_off, a tap would
  // come too early.
  Until("the prizes",
        [&] { return Sees(draw) && WaitFor(draw)->Get<Sprite>()->SpriteName() != "button_off"; });
  Tap(draw);
  FollowMika();
  CloseRewardAndLeave("lights");

  Open("WaWaJiWindow");
  ClawPlayer::AimAt(*this, 1);
  Tap("WaWaJiWindow/BottomRight/Grab");
  Seconds(6);  // until the claw carries the toy
  FollowMika();
  CloseRewardAndLeave("claw");
}

TEST_F(Leaving, LeavingASilentStudioStartsTheMusicAgain) {
  EnterFirstRoom("Anchors", kStudio);
  // Silence must be seen first. Otherwise music that had never stopped would satisfy the second
  // wait.
  Until("silence", [] { return !SoundController::Instance->BgAudio()->IsPlaying(); });
  FollowMika();
  Until("music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });
}

TEST_F(Leaving, AnUnreadLevelUpShowsAgainInANewRoom) {
  EnterTheHall();
  Tap(kHall + "BottomRight/Create");
  WaitFor("CreateKTVRoomWindow/Ensure");
  server.Do([&] { Server::Experience::Give(server, usersn, 1000); });
  Until("the new level", [&] { return Reaches("RoleLevelUpWindow/Board/Ok"); });
  // The level-up is still unconfirmed when the room is created, which is why it has to come up
  // again there.
  Create({});
  Until("the new level", [&] { return Reaches("RoleLevelUpWindow/Board/Ok"); });
}

TEST_F(Leaving, FurtherLevelsAreShownAfterTheOpenLevelUp) {
  const std::string level = "RoleLevelUpWindow/Board/Level";
  server.Do([&] { Server::Experience::Give(server, usersn, 1000); });
  WaitFor(level);
  const std::string first = Text(level);
  // Read after the first level's reward has been paid, so the later difference covers the further
  // levels alone. With 700 here and 1000 at the end, the second window must say 300.
  const int before = RoleManager::Instance().SelfData()->Gold;
  server.Do([&] { Server::Experience::Give(server, usersn, 2000); });  // Juno gains several levels at once
  // Leaves time for the second news to arrive. The open window must not change its text under the
  // reader.
  Seconds(2);
  EXPECT_EQ(Text(level), first);
  Tap("RoleLevelUpWindow/Board/Ok");
  Until("the next", [&] { return Sees(level) && Text(level) != first; });
  EXPECT_EQ(Text("RoleLevelUpWindow/Board/Reward1/Count"),
            std::to_string(RoleManager::Instance().SelfData()->Gold - before));
}

TEST_F(Leaving, ALevelWonWhileOfflineShowsAfterReconnecting) {
  server.Do([&] { Server::Experience::Give(server, usersn, 1000); });
  Tap("RoleLevelUpWindow/Board/Ok");
  // Ends up as the gold gained by the levels: the old amount is subtracted and the new one added.
  // From 200 to 650 this gives 0 - 200 + 650 = 450.
  int gold = 0;
  server.Do([&] {
    // A message reaches the client only if this function passes it on, so an empty one silences
    // the server.
    server.between = [](auto&, auto&) {};
    auto& base = Server::Players::Base(server, usersn);
    gold -= base.gcash;
    Server::Experience::Give(server, usersn, 3000);
    gold += base.gcash;
  });
  Seconds(1);
  EXPECT_FALSE(Sees("RoleLevelUpWindow"));
  server.Do([&] {
    // Without these updates the client has to learn of the new level from what else it receives on
    // reconnecting.
    server.between = [](Server::Session& session, const std::string& body) {  // drops updates of Juno's data
      if (Frames::ReadIds(body).Key() != Server::MessageKeyOf<CS_PacketUpdateInfoRes>())
        session.SendBody(body);
    };
  });
  server.CutLines();
  Until("the new level", [&] { return Reaches("RoleLevelUpWindow/Board/Ok"); });
  EXPECT_EQ(Text("RoleLevelUpWindow/Board/Reward1/Count"), std::to_string(gold));
  Tap("RoleLevelUpWindow/Board/Ok");
  Seconds(2);
  EXPECT_FALSE(Sees("RoleLevelUpWindow"));
}

TEST_F(Leaving, LevelUpsDuringADanceAreShownTogetherAfterIt) {
  int gold = 0;
  // Returns once the client knows the level that the server has given. Gains add up in gold over
  // several calls, so the window after the dance must show the sum for 1000, 2000 and 3000 points.
  auto giveLevels = [&](int points) {
    int level = 0;
    server.Do([&] {
      auto& base = Server::Players::Base(server, usersn);
      gold -= base.gcash;
      level = Server::Experience::Give(server, usersn, points);
      gold += base.gcash;
    });
    Until("its news", [&] { return RoleManager::Instance().SelfData()->Level == level; });
  };
  Create({.password = "alone"});
  giveLevels(1000);
  // This window is left unconfirmed, so its reward belongs to the total shown after the dance.
  WaitFor("RoleLevelUpWindow");
  Room::StartGameReq(0);
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  EXPECT_FALSE(Sees("RoleLevelUpWindow")) << "it would be in the way";
  for (int points : {2000, 3000}) giveLevels(points);
  Lua("Match.current:DanceFinish()");
  Tap("DanceResultWindow/Buttons/OK");
  Until("the levels", [&] { return Reaches("RoleLevelUpWindow/Board/Ok"); });
  EXPECT_EQ(Text("RoleLevelUpWindow/Board/Reward1/Count"), std::to_string(gold));
  Seconds(0.5);
  Shot("levels_of_a_dance");
  Tap("RoleLevelUpWindow/Board/Ok");
  Seconds(1);
  EXPECT_FALSE(Sees("RoleLevelUpWindow"));

  Room::StartGameReq(0);
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  giveLevels(9000);
  Input::PostKey(Key::Escape);  // aborts the round, so that no results are shown
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("RoleLevelUpWindow/Board/Ok");
}

TEST_F(Leaving, NoLateWindowCoversADance) {
  Create({.password = "alone"});
  {
    // The object lives until the end of the block, so both taps are made before it is destroyed
    // and the wait for the music begins.
    const HeldServerMessages lateLine(*this);
    Tap("DanceWaitingWindow/Container/BottomRight/Begin");
    Tap("/TopUI/Riches/Riches/Heart");
  }
  Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  EXPECT_FALSE(Sees("MessageBoxWindow")) << "the price of hearts";
  UIManager::OpenWindow("CommonRewardWindow", {std::vector{25001}, std::vector{3}});
  // Looks at once and again a second or so later, as a window might be put off for just a frame.
  for (int frames : {1, 60}) {
    Frames(frames);
    EXPECT_FALSE(Sees("CommonRewardWindow")) << "after " << frames;
  }
  Lua("Match.current:DanceFinish()");
  Tap("DanceResultWindow/Buttons/OK");
  // The dance may bring a level as well, in either order with the prize. The condition therefore
  // taps a level-up away whenever it meets one, and goes on waiting.
  Until("what she has won", [&] {
    if (Reaches("RoleLevelUpWindow/Board/Ok")) Tap("RoleLevelUpWindow/Board/Ok");
    return Reaches("CommonRewardWindow/Board/Ok");
  });
}

TEST_F(Leaving, AnOpenPrizeIsShownAgainAfterASongsResults) {
  OpenOwnRoom();
  QueueFirstSong();
  Room::StartGameReq(0);
  WaitFor("SingGameWindow", 60);
  Seconds(5);
  // The prize is open when the song ends and is not opened again here. The last tap succeeds only
  // if it returns by itself after the results.
  Open("CommonRewardWindow", {std::vector{25001}, std::vector{3}});
  Room::GameEndReq(0);
  Tap("DanceResultWindow/Buttons/OK");
  Tap("CommonRewardWindow/Board/Ok");
}

TEST_F(Leaving, APrizeWaitsForTheEndOfAReplay) {
  WatchADance();
  UIManager::OpenWindow("CommonRewardWindow", {std::vector{25001}, std::vector{3}});
  Frames(60);
  EXPECT_FALSE(Sees("CommonRewardWindow"));
  Room::Replay->Game->OnBack();
  Tap("CommonRewardWindow/Board/Ok");
}

TEST_F(Leaving, PlayersStillRideAfterWatchingAReplay) {
  // The player's figure can be missing while scenes change, so a null result counts as not riding.
  auto rides = [] {
    const auto me = RoleManager::Instance().Self();
    return me && me->IsPlayingAnim("ride");
  };
  Open("MountWindow");
  Tap("MountWindow/Board/Rides/View/Grid/Item1");
  EXPECT_TRUE(rides());
  WatchADance();
  Room::Replay->Game->OnBack();
  Until("the square", [&] { return Sees("CommunityWindow") && rides(); }, 60);
}
