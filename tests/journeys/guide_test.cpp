// Tests the guide with a newcomer who taps only the buttons that the guide points at.
#include "client/config/rows/guides.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/matches.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "server/core/results.hpp"
#include "server/rooms/rooms.hpp"
#include "server/rooms/stars_kept.hpp"
#include "tests/client/karaoke/at_karaoke.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tools/journey/double_tap.hpp"
#include "tools/journey/guest.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// Signs in a newcomer and walks through the guide as a player would. `CurrentStep` and
// `HasFinished` read the client's guide, `FollowOneStep` performs whatever it shows, and the
// longer walks repeat that. Tests that start later in the story write finished units into the
// server's store and restart, so that the client loads them.
struct GuideJourney : AtKaraoke {
  static constexpr int kLesson = 7, kResult = 10, kClothes = 3;  // numbers of guide units
  static constexpr int kPaid = 201;                              // guide step that pays gold
  // The tests tap this button instead of the step's target. `ExpectHoleOnTarget` checks that both
  // lie at the same place.
  inline static const std::string kHole = "Guide2Window/Mask/Board/Mask/btn_hole";

  // The server's record is reset first and the client's list is cleared before it asks again, so
  // that the answer describes a newcomer and no unit finished earlier remains.
  GuideJourney() {
    NewPlayer::MeetsTheGuide(server, usersn);
    Guide().finishGuides.clear();
    Guide().GetGuideInfoReq();
  }
  // 0 means that no step is running, which several tests expect while the guide has to stay
  // silent.
  int CurrentStep() const { return Guide().curentGuide ? Guide().curentGuide->id : 0; }
  bool HasFinished(int unit) const { return std::ranges::count(Guide().finishGuides, unit); }

  // Waits for a running step that also shows one of its four forms, since a step can be current
  // before its window is there. While no step runs, it closes windows with news that may hold the
  // guide back. The limit of 200 seconds lets a whole song pass between two steps.
  void WaitForTheGuide() {
    constexpr double kLongestSong = 200;
    Until(
        "the guide",
        [&] {
          if (CurrentStep() == 0) CloseNews();
          return CurrentStep() != 0 &&
                 (Sees("GuideWindow") || Sees("GuideStartWindow") || Reaches(kHole) || Sees("GuideArrow"));
        },
        kLongestSong);
  }
  // Performs the current step in the way its form asks for, then waits until another step, or
  // none, is current. The step is kept in `step`, because `curentGuide` changes while the method
  // waits.
  void FollowOneStep() {
    WaitForTheGuide();
    const auto step = Guide().curentGuide;
    // Types up to `GT_Dialog` get 2.5 seconds before the picture and the tap, the others 1.
    Seconds(step->type <= static_cast<int>(GuideType::GT_Dialog) ? 2.5 : 1);
    if (CurrentStep() != step->id) return;  // a late answer has ended the step
    Shot(Format("guide_{0}", step->id));
    if (Sees("GuideWindow")) {
      Tap("GuideWindow/Mask");
    } else if (Sees("GuideStartWindow")) {
      // `choice` decides here between the dancing and the singing branch, so a test has to set it
      // before this window comes up.
      Tap("GuideStartWindow/Mask/Board/" + choice);
    } else if (Sees("GuideArrow")) {
      // News can cover the target at any moment, so each attempt closes it before checking whether
      // the target can be reached. An arrow has no hole, hence the tap on the target itself.
      Until("a free way", [&] { return CloseNews(), Reaches(step->target); });
      Tap(step->target);
    } else {
      ExpectHoleOnTarget();
      // Applies to steps in the bag alone: for any other target the first half is already true and
      // the avatar is not looked for.
      EXPECT_TRUE(!step->target.starts_with("BagWindow") || IsAvatarShown());
      Tap(kHole);
    }
    Until(Format("the end of step {0}", step->id), [&] { return CurrentStep() != step->id; });
    // Step 201 ends with a reward window that would cover what follows, so it is awaited and
    // confirmed here. Other steps are done at this point.
    if (step->id != kPaid) return;
    WaitFor("CommonRewardWindow/Board/Things/View/Grid");
    Seconds(0.5);
    Shot("paid");
    Tap("CommonRewardWindow/Board/Ok");
  }
  // Stops with `step` shown but not performed. `FollowTo(113)` leaves 113 on the screen, and the
  // next `FollowOneStep` carries it out. If `step` is current already, nothing is tapped.
  void FollowTo(int step) {
    while (WaitForTheGuide(), CurrentStep() != step) FollowOneStep();
  }
  void FollowToTheLesson() {
    FollowTo(113);
    FollowOneStep();
    WaitFor("DanceMovieWindow", 60);
  }
  // Replaces the finished units with the lesson alone, which spares the test from playing it. The
  // restart is needed because the client has loaded the old list.
  void ComeBackAfterTheLesson() {
    server.Do([&] { server.store.Get<Kept::Character>(usersn).guides = {kLesson}; });
    Restart();
  }
  void SignOutAndIn() {
    GameNetHandler::Instance().ReturnLoginUI();
    WaitFor("LoginWindow", 120);
    EXPECT_FALSE(Sees("GuideMaskWindow") || Sees("Guide2Window"));
    SignInAsGuest(*this);
  }
  // Goes on from any step to the end of the clothes unit. It first follows the guide until the
  // result unit is finished and the square is shown, then until the clothes are done. What she
  // wears is noted beforehand, so the change can be recognised. Gold must have grown by at least
  // 500, which leaves room for other gains on the way.
  void FollowToTheNewClothes() {
    constexpr int kPresent = 500;
    const auto me = RoleManager::Instance().SelfData();
    const auto worn = me->Avatar;
    while (!HasFinished(kResult) || !Sees("CommunityWindow")) FollowOneStep();
    while (!HasFinished(kClothes)) FollowOneStep();
    Until("the new clothes", [&] { return me->Avatar != worn; });
    EXPECT_GE(me->Gold, startGold + kPresent);
    FollowOneStep();
    Until("the square", [&] { return Reaches("CommunityWindow/BottomRight/BagWindow"); });
  }
  // Closes the windows through the manager instead of tapping, so it also works when something
  // lies over their buttons.
  void CloseNews() {
    for (const char* news : {"RoleLevelUpWindow", "HeartGiftWindow", "CommonRewardWindow"})
      if (Sees(news)) Qm::UIManager::CloseWindow(news);
  }
  // Compares the two points until they are less than 2 apart, as the hole may still be moving. An
  // offset of 1 in both directions is a distance of 1.41 and passes; an offset of 2 in one
  // direction does not.
  void ExpectHoleOnTarget() {
    Until("the hole on " + Guide().curentGuide->target, [&] {
      return Sees(kHole) &&
             glm::distance(PointOf(WaitFor(kHole)), PointOf(WaitFor(Guide().curentGuide->target))) < 2;
    });
  }

  // Asks for the player's current room and gives no password, so the result tells whether the door
  // is open: `kFirstShow` during the first round, and the default value once anyone may enter.
  Qm::ret_error_code EnterRoom(Guest& visitor) {
    const int room = Room::CurrentRoom()->RoomInfo->roomno;
    return visitor
        .Ask<Qm::CS_PacketRoomEnterRes, Qm::CS_PacketRoomEtnerReq>(
            [&](auto& request) { request.roomno = room; })
        ->res;
  }

  static bool IsAvatarShown() {
    return std::ranges::any_of(World::Find("AvatarCameras")->AllInChildren<Camera>(), &Camera::IsActive);
  }
  static GuideManager& Guide() { return GuideManager::Instance(); }
  // Is read before the constructor's body runs, so it holds the gold from before the guide starts
  // and can be compared with the gold at the end.
  const int startGold = RoleManager::Instance().SelfData()->Gold;
  std::string choice = "btn_dance";
};

}  // namespace

TEST_F(GuideJourney, AScriptMayEndAStep) {
  WaitForTheGuide();
  const int step = CurrentStep();
  // No wait follows, so the step has to change while the script's message is being raised.
  Lua("Raise(MsgHandle.MH_Guide, MsgAction.MA_GuideNext, 5)");
  EXPECT_NE(CurrentStep(), step);
}

TEST_F(GuideJourney, CanBeFinishedByDancing) {
  FollowToTheLesson();
  EXPECT_FALSE(Sees("GuideMaskWindow")) << "the lesson can be left";
  FollowToTheNewClothes();

  const auto seen = [] { return Camera::Main()->node->Position().x; };
  const float start = seen();
  for (float side : {3.0f, -3.0f})
    Until("a look at the rest of the town", [&] { return (seen() - start) * side > side * side; });
  Until("the way back", [&] { return std::abs(seen() - start) < 0.1f; });
  Until("the way to the shop", [&] { return Sees("GuideArrow/Words"); });
  Shot("to_the_shop");
  // The words have to go while the arrow stays, which the next line checks.
  Until("a free sight of oneself", [&] { return !Sees("GuideArrow/Words"); });
  EXPECT_TRUE(Sees("GuideArrow"));
}

TEST_F(GuideJourney, CanBeFinishedBySingingWhenTheDefaultTopIsAlsoInTheBag) {
  constexpr int kTee = 20420;
  // The server's record changes without the client noticing, so the client asks for its own data
  // again, and the test goes on once the coat has arrived.
  server.Do([&] { Server::Players::Base(server, usersn).defaultavatar.at(1) = kTee; });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Until("the tee", [] { return RoleManager::Instance().SelfData()->GetAvatar(RolePart::Coat) == kTee; });
  choice = "btn_sing";
  FollowToTheNewClothes();
}

TEST_F(GuideJourney, ADoubleTapSkipsNoStep) {
  ComeBackAfterTheLesson();
  // These steps follow one another. If the second tap of a pair counted as well, the next turn
  // would meet the wrong number: two taps at 801 would lead to 803 where 802 is expected.
  for (int step : {902, 801, 802, 803, 804, 805, 806}) {
    Until("the light", [&] { return Reaches(kHole); });
    Seconds(1);
    ASSERT_EQ(CurrentStep(), step);
    TapTwice(*this, PointOf(WaitFor(kHole)));
  }
}

TEST_F(GuideJourney, TheFirstRoundCountsAndReplaysWithItsOwnSong) {
  ComeBackAfterTheLesson();
  FollowTo(804);
  const auto offered = WaitFor("DanceSettingWindow/Bord/Scroll View/Grid")->AllInChildren<Label>();
  // Labels in hidden rows are left out, so the title must be visible exactly once. A second one
  // would mean that the lesson is listed beside the song.
  EXPECT_EQ(std::ranges::count_if(
                offered, [](Label* one) { return one->node->IsActive() && one->Text() == "Last Tram Home"; }),
            1)
      << "the lesson stands for the song";
  FollowTo(806);
  Until("her song",
        [&] { return Text("DanceWaitingWindow/Container/Top/Clip/LabelSongName") == "Last Tram Home"; });
  Guest ben(server, "Ben");
  EXPECT_EQ(EnterRoom(ben), Server::kFirstShow) << "he is not asked for a password";
  {
    // Nothing calls `hands`: it plays for as long as it exists. The block ends its life once the
    // result is shown, before the test taps the buttons itself.
    PerfectPlayer hands;
    FollowOneStep();
    WaitFor("ClassicsDanceWindow/Steps/Finger", 60);
    Shot("finger");
    WaitFor("DanceResultWindow", 200);
  }
  const auto& round = *GameRecordManager::Instance().Dance()->baseInfo;
  // `selfRate` has an entry for each step of the round, so equal numbers mean that not one step
  // was judged less than perfect or left out.
  EXPECT_EQ(round.results.at(0)->perfect, std::ssize(round.selfRate)) << "each step counts";
  EXPECT_EQ(round.results.at(0)->star_num, 3);
  Tap("DanceResultWindow/Buttons/Save");
  Seconds(1);
  Shot("saved");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // The same request without a password was refused before the round.
  EXPECT_EQ(EnterRoom(ben), Qm::ret_error_code{}) << "the door is open now";
  FollowToTheNewClothes();

  const LibraryTaps library{*this};
  library.Enter();
  // The round saved above is the first entry, and its title shows that it was kept with its own
  // song.
  EXPECT_EQ(library.Text(0), "Last Tram Home");
  library.Tap(0);
  Until("the playback", [] { return GameRecordManager::Instance().IsReplay(); });
  Until(
      "a combo",
      [] {
        // The game and its controller are missing until the scene is built, so both are checked
        // before the combo is read. A combo of 4 shows that the recorded steps are really played.
        const auto game = World::FindComponent<DanceGame>();
        return game && game->m_Controller && game->m_Controller->m_ComboNum > 3;
      },
      60);
}

// Leaves one place after the other and expects a matching step in each: 2501 in the waiting room,
// 1801 in the hall and 1701 on the square. The present's unit must stay unfinished and the gold
// unchanged, since the first round was not completed.
TEST_F(GuideJourney, LeavingTheFirstRoundLeadsBackToItWithoutThePresent) {
  constexpr int kPresent = 2, kStartAgain = 2501, kItWaits = 1701, kOwnRoom = 1801;
  ComeBackAfterTheLesson();
  FollowTo(806);
  FollowOneStep();
  WaitFor("ClassicsDanceWindow/Steps/Finger", 60);
  Input::PostKey(Key::Escape);
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the way back to the music", [&] { return CurrentStep() == kStartAgain && Sees("GuideArrow"); }, 60);
  Seconds(1);
  Shot("start_again");
  Guest ben(server, "Ben");
  EXPECT_EQ(EnterRoom(ben), Qm::ret_error_code{}) << "the door is open now";
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  Until("the way to a room", [&] { return CurrentStep() == kOwnRoom && Sees("GuideArrow"); }, 60);
  Seconds(1);
  Shot("own_room");
  Tap("HallWindow/TopLeft/Back");
  Until("word of the present", [&] { return CurrentStep() == kItWaits && Sees("GuideWindow"); }, 60);
  Seconds(3);
  Shot("it_waits");
  Tap("GuideWindow/Mask");
  // Leaves time for a present paid by mistake to arrive before its absence is checked.
  Seconds(2);
  EXPECT_FALSE(HasFinished(kPresent));
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, startGold);
}

TEST_F(GuideJourney, ARestartBeforeTheFirstSongStillLeadsToOne) {
  constexpr int kGetIt = 401, kPickOne = 2701;
  choice = "btn_sing";
  FollowTo(kGetIt);
  Restart();
  FollowOneStep();  // the guide first shows Juno's waiting present
  OpenOwnRoom();
  FollowTo(kPickOne);
  // The button is tapped directly instead of through the guide, because the test is about what
  // comes next: step 401 has to return although the restart interrupted it.
  Tap(kRoom + "BottomRight/SelectSong");
  Until("her first song", [&] { return CurrentStep() == kGetIt && Reaches(kHole); });
}

TEST_F(GuideJourney, StoppingTheFirstSongLeadsToChoosingAnother) {
  constexpr int kGetIt = 401, kStart = 601, kPickOne = 2701;
  choice = "btn_sing";
  FollowTo(kGetIt);
  // Slows the download of the songs, so that the guide is observed while they are still loading.
  // Setting the value back to 0 below lets them load at full speed.
  updates.faults.bytesPerSecond = 50000;
  FollowOneStep();
  Seconds(2);
  EXPECT_EQ(CurrentStep(), 0) << "nothing points behind the songs";
  updates.faults.bytesPerSecond = 0;
  FollowTo(kStart);
  FollowOneStep();
  Tap("SingGameWindow/Container/BottomRight/Normal/StopSong");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("DanceResultWindow/Buttons/OK");
  Until("the way to a song", [&] { return CurrentStep() == kPickOne && Sees("GuideArrow"); });
  Seconds(1);
  Shot("pick_a_song");
  Guest ben(server, "Ben");
  Join(ben);
  ben.Send<Qm::CS_PacketRoomSelectSongReq>([](auto& request) { request.song = kSong; });
  // Ben's song must be in the queue before hers is added, otherwise hers would come first and the
  // silence checked at the end would prove nothing.
  Until("Ben's song", [] { return !room().Singers.empty(); });
  QueueFirstSong();
  Seconds(2);
  Shot("behind_ben");
  EXPECT_TRUE(Sees(kRoom + "BottomRight/SelectSong"));
  EXPECT_EQ(CurrentStep(), 0) << "hers waits behind his";
}

TEST_F(GuideJourney, SingingEnoughLeadsToThePersonalRoomInTheHall) {
  constexpr int kHerRoom = 28, kLines = 16;
  server.Do([&] {
    auto& guides = server.store.Get<Kept::Character>(usersn).guides;
    // Marks the units from 1 to 99 as finished except 28, so no other hint can take the place of
    // the one under test.
    for (int unit = 1; unit < 100; ++unit)
      if (unit != kHerRoom) guides.push_back(unit);
    Server::Players::Base(server, usersn).level = 30;
    auto& won = *server.store.Get<Kept::Stars>(usersn).won.emplace_back(std::make_shared<Qm::StarInfo>());
    won.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG, won.musicid = kSong + 1, won.diff = 1, won.star = 3;
  });
  Restart();
  OpenOwnRoom();
  QueueFirstSong();
  EXPECT_EQ(CurrentStep(), 0);
  Tap(kRoom + "BottomRight/Begin");
  WaitFor("SingGameWindow/Container/BottomRight/Normal/StopSong", 60);
  server.Do([&] {  // as if Juno had sung the song well
    Session& singer = *server.FindPlayer(usersn);
    // The in-game request carries 16 lines judged perfect and goes out before the request that
    // ends the game, so the verdicts are there when the song is settled. The `echo` object is
    // created in the same expression, before its list is filled.
    singer.Ask<Qm::CS_PacketGameInGameReq>(0, [](auto& request) {
      (request.echo = std::make_shared<Qm::PacketInGameEcho>())->panding.assign(kLines, Qm::PANJUNG::PERFECT);
    });
    singer.Ask<Qm::CS_PacketGameEndReq>(0, [](auto& request) { request.score = 1; });
  });
  // News and the result window may come in any order, so each attempt clears whatever is there
  // until the way out of the room is free.
  Until("the room", [&] {
    CloseNews();
    if (Reaches("DanceResultWindow/Buttons/OK")) Tap("DanceResultWindow/Buttons/OK");
    return Reaches(kRoom + "TopLeft/Return");
  });
  Tap(kRoom + "TopLeft/Return");
  Until("the way to her room", [&] { return CurrentStep() == 2801 && Sees("GuideArrow"); });
  Seconds(1);
  Shot("her_room");
  Tap(kHall + "Left/Singing/MyRoom");
  WaitFor(kStudio + "BottomRight/Setting");
  EXPECT_TRUE(HasFinished(kHerRoom));
}

TEST_F(GuideJourney, AWaitingLoveLetterComesBeforeTheWelcome) {
  // Holds the guide back until the letter has arrived. Otherwise the welcome could start first,
  // and the test would not see which of the two has precedence.
  Guide().openGuide = false;
  Guest ada(server, "Ada");
  ada.Send<Qm::CS_PacketCoupleConfessionReq>(
      [&](auto& request) { request.targetsn = usersn, request.content = "Dance with me?"; });
  Until("the rose", [] { return LoversTreeMgr::Ins().currentConfess != nullptr; });
  Guide().openGuide = true;
  const std::string no = "RecvConfessionWindow/Mask/ButtonRefuse";
  WaitFor(no);
  Seconds(2);
  // After two seconds with the letter open there must still be no step; step 101 comes only when
  // the letter is answered.
  EXPECT_EQ(CurrentStep(), 0);
  Tap(no);
  Until("her welcome", [&] { return CurrentStep() == 101 && Sees("GuideWindow"); });
}

TEST_F(GuideJourney, LeavingTheRoomLeadsToARoomAgain) {
  ComeBackAfterTheLesson();
  FollowTo(803);
  // Leaves by a request instead of a button, so the guide has to notice the missing room itself
  // and go back from 803 to 801.
  Room::LeaveRoomReq();
  Until("the way to a room", [&] { return CurrentStep() == 801 && Reaches(kHole); });
}

TEST_F(GuideJourney, PointsAtASignThatWasOutOfView) {
  constexpr int kSign = 121;
  choice = "btn_sing";
  // Turns the view until the sign is out of sight, with three drags at most. The hole can then lie
  // on the sign only if the guide brings it back into view.
  for (int drags = 0; drags < 3 && Sees("sign_karaoke/Board"); ++drags) Drag({100, 200}, {900, 200}, 0.1);
  FollowTo(kSign);
  Shot("the_sign");
  ExpectHoleOnTarget();
}

TEST_F(GuideJourney, ReconnectingInTheFirstRoomContinuesUnlessTheRoomIsGone) {
  ComeBackAfterTheLesson();
  bool hasNewSocket = false;
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [&](Args news) { hasNewSocket |= news.Get<bool>(1, false); }};
  // Stops the client, runs `meanwhile`, and turns the clock on by 90 seconds before the client
  // continues. Whatever `meanwhile` does on the server therefore happens while the client cannot
  // react, and it learns of it after reconnecting.
  auto nap = [&](const std::function<void()>& meanwhile) {
    constexpr double kEndsTheLine = 90;
    World::Pause(true);
    meanwhile();
    Time::Turn(kEndsTheLine);
    World::Pause(false);
    Until("a new line", [&] { return std::exchange(hasNewSocket, false); });
    Seconds(3);
  };
  FollowTo(803);
  nap([] {});
  EXPECT_EQ(CurrentStep(), 803);
  EXPECT_TRUE(Reaches(kHole));
  Shot("guide_after_a_nap");
  // Takes the player out of her seat during the nap, so there is no room to come back to and the
  // guide must start again at 801 instead of staying at 803.
  nap([&] { server.Do([&] { Server::Rooms::Unseat(*Server::Rooms::FindByPlayer(server, usersn), 0); }); });
  Until("the way to a room", [&] { return CurrentStep() == 801 && Reaches(kHole); });
}

// Juno opens a room before the guide points at the button.
TEST_F(GuideJourney, LeavingARoomOpenedAheadOfTheGuideLeadsToOneAgain) {
  const std::string wayOut = "DanceWaitingWindow/Container/TopLeft/Return";
  constexpr double kAWhile = 20;
  ComeBackAfterTheLesson();
  FollowTo(801);
  Create({});
  WaitFor(wayOut);
  Seconds(kAWhile);
  Tap(wayOut);
  // The step is 801 again although a room has been opened once: opening it ahead of the guide must
  // not count as having followed the hint.
  Until("the way to a room", [&] { return CurrentStep() == 801 && Reaches(kHole); });
}

TEST_F(GuideJourney, TheSpotlightHidesWhileADialogIsOpen) {
  FollowTo(112);
  Seconds(0.5);
  Input::PostKey(Key::Escape);
  Until("the question alone", [&] { return Sees("QuitAppWindow") && !Sees(kHole); });
  Seconds(0.5);
  Shot("question");
  Tap("QuitAppWindow/Mask/Background/Cancel");
  Until("the light again", [&] { return Reaches(kHole); });
  FollowOneStep();
  Until("the next light", [&] { return Reaches(kHole); });
  Until("what to do without a line", [&] {
    // The line is cut again at each attempt, because the client may reconnect after a single cut
    // and the window that offers to sign in would not appear.
    server.CutLines();
    return Reaches("ReconnectServerWindow/Board/SignIn") && !Sees(kHole);
  });
  Shot("no_line");
}

TEST_F(GuideJourney, OnlyTheMasterIsToldToChooseASong) {
  constexpr int kChoice = 22;
  Guest ada(server, "Ada");
  server.Do([&] {
    auto& finished = server.store.Get<Kept::Character>(usersn).guides;
    for (int unit = 1; unit < 100; ++unit)
      if (unit != kChoice) finished.push_back(unit);
  });
  Restart();
  const auto room = ada.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomname = "Ada's", request.passwd = "sesame"; });
  GameNetHandler::EnterRoomReq(room->roominfo->roomno, "sesame");
  WaitFor("DanceWaitingWindow/Container/BottomRight/Ready");
  Seconds(5);
  EXPECT_EQ(CurrentStep(), 0);
  // Until now Ada is the master and the guide has stayed silent for five seconds. When she leaves,
  // the player takes over the room, and the hint for choosing a song becomes hers.
  ada.Ask<Qm::CS_PacketRoomLeaveRes, Qm::CS_PacketRoomLeaveReq>();
  Until("the host's arrow", [&] { return Sees("GuideArrow"); });
  EXPECT_EQ(CurrentStep(), 2201);
}

TEST_F(GuideJourney, HintsEndWhenTheirWindowOrButtonIsHidden) {
  constexpr int kFirstHint = 20, kIntoTheShop = 2001, kToTheMail = 2301;
  server.Do([&] {
    auto& guides = server.store.Get<Kept::Character>(usersn).guides;
    guides.clear();
    // Finishes units 1 to 19, so the guide begins with its hints, the first of them at step 2001.
    for (int unit = 1; unit < kFirstHint; ++unit) guides.push_back(unit);
  });
  Restart();
  Until("the hint", [&] { return CurrentStep() == kIntoTheShop; });
  Qm::UIManager::OpenWindow("BagWindow");
  Seconds(1);
  EXPECT_EQ(CurrentStep(), 0);

  Qm::UIManager::OpenWindow("CommunityWindow");
  Until("the next hint", [&] { return CurrentStep() == kToTheMail; });
  WaitFor("CommunityWindow/BottomRight/Email")->SetActive(false);  // hides the button that the hint shows
  Seconds(1);
  EXPECT_EQ(CurrentStep(), 0);
}

TEST_F(GuideJourney, VisitingTheShopSkipsTheHintToIt) {
  constexpr int kFirstHint = 20, kToTheMail = 2301;
  server.Do([&] {
    auto& guides = server.store.Get<Kept::Character>(usersn).guides;
    guides.clear();
    for (int unit = 1; unit < kFirstHint; ++unit)
      if (unit != kClothes) guides.push_back(unit);
  });
  Restart();
  while (!HasFinished(kClothes)) FollowOneStep();
  Qm::UIManager::OpenWindow("ShopWindow");
  Seconds(1);
  Qm::UIManager::OpenWindow("CommunityWindow");
  Until("the next hint", [&] { return CurrentStep() != 0; });
  EXPECT_EQ(CurrentStep(), kToTheMail);
}

TEST_F(GuideJourney, NeverLocksThePlayerIn) {
  FollowTo(112);
  WaitFor(kHole);
  // The shapes differ on purpose, 4:3, 21:9 and 3:2, because the hole has to move along with its
  // target when the layout changes.
  for (auto [width, height] : {std::pair(1024, 768), {1680, 720}, {960, 640}}) {
    Screen::SetSize(width, height);
    Seconds(0.5);
    ExpectHoleOnTarget();
  }

  // The error has to be announced before the button is hidden, as the guide may report the missing
  // target right away.
  ExpectErrors("can't find target : HallWindow/TopRight/Lessons");
  WaitFor("HallWindow/TopRight/Lessons")->SetActive(false);
  Until("the unit's end", [&] { return CurrentStep() == 0; });
  Tap("HallWindow/TopLeft/Back");
  Seconds(2);
  EXPECT_EQ(CurrentStep(), 0) << "it rests until the next sign-in";

  // Asking for the guide's data again wakes it, as a new sign-in would, and the unit that was
  // given up is offered once more.
  Guide().GetGuideInfoReq();
  FollowTo(112);
  ExpectHoleOnTarget();
  server.CutLines();
  WaitFor("ReconnectServerWindow");
  // A lost line keeps the step, here 112. Signing out and in does not: the guide then returns to
  // the question at 102, or to 902 once the lesson has been reached.
  Until("the light again", [&] { return CurrentStep() == 112 && Reaches(kHole); });
  SignOutAndIn();
  Until("the question", [&] { return CurrentStep() == 102 && Sees("GuideStartWindow"); }, 120);

  FollowToTheLesson();
  SignOutAndIn();
  Until("the way back to the hall", [&] { return CurrentStep() == 902; }, 120);
  FollowOneStep();
  Until("her own room", [&] { return CurrentStep() == 801; });
}

TEST_F(GuideJourney, TheWelcomeIsNotRepeatedAfterADisconnect) {
  constexpr int kWelcome = 26;
  // The return type `auto&` matters: without it the lambda would return a copy, and `clear` would
  // leave the server's list as it was.
  auto guides = [&]() -> auto& { return server.store.Get<Kept::Character>(usersn).guides; };
  FollowTo(102);
  server.Do([&] { guides().clear(); });  // as if the request that reported the steps had been lost
  server.CutLines();
  // The client has to report the welcome again by itself after reconnecting. The list is read
  // inside `server.Do`, so the answer is carried out in `knows`.
  Until("the server knows it", [&] {
    bool knows = false;
    server.Do([&] { knows = std::ranges::count(guides(), kWelcome); });
    return knows;
  });
  Until("the question", [&] { return Sees("GuideStartWindow"); });
  EXPECT_EQ(CurrentStep(), 102);
}

TEST_F(GuideJourney, ThePresentStillWaitsAtAHigherLevel) {
  constexpr int kFirstShow = 16;
  server.Do([&] {
    server.store.Get<Kept::Character>(usersn).guides = {1, kLesson, kFirstShow};
    Server::Players::Base(server, usersn).level = 9;
  });
  Restart();
  FollowTo(kPaid);
}

TEST_F(GuideJourney, ContinuesAfterStepsDoneWithoutTheGuide) {
  constexpr int kWelcome = 26, kLedBack = 9, kFirstShow = 16, kItWaits = 1701;
  // Pairs the units that the server has on record with the step that must come first after a
  // restart.
  struct Case {
    std::vector<int> done;
    int next;
  };
  for (auto& [done, next] :
       {Case{{kWelcome, kFirstShow}, kPaid}, {{kWelcome, kLesson, kLedBack}, kItWaits}}) {
    server.Do([&] { server.store.Get<Kept::Character>(usersn).guides = done; });
    Restart();
    WaitForTheGuide();
    EXPECT_EQ(CurrentStep(), next);
  }
}

TEST_F(GuideJourney, ContinuesAfterARestart) {
  for (int step : {102, 113}) {
    // `FollowTo` leaves the step unperformed, so each restart falls between showing a step and
    // finishing it, and the following number has to be reachable from there.
    FollowTo(step);
    Restart();
  }
  FollowToTheLesson();
  Restart();
  for (int step : {803, 804, 805, 806}) {
    FollowTo(step);
    Restart();
    if (step == 803) FollowOneStep();  // the hint at the present shows only once
    ::EnterTheHall(*this);             // the guide leads to the hall only once, then continues inside
  }
  for (int step : {kPaid, kPaid, 302}) {  // `kPaid` shows again after a restart
    FollowTo(step);
    Restart();
  }
  while (!HasFinished(kClothes)) FollowOneStep();
}
