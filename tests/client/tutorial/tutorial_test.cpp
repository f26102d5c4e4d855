/*
 * Plays tutorials and lessons from the choice window to the way back. A tutorial shows cues in
 * DanceMovieWindow, and the parameterised test follows their queue against the music's time up to
 * the result. A lesson runs in a room of its own, where the teacher stops the match. Further tests
 * leave early, or start from a task, a guide message or while a requested room is on its way.
 * Learning supplies the shared way to the choice window; the last test only parses cue rows.
 */
#include "client/config/rows/guides.hpp"
#include "client/game/falling/vos_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/game/tutorial/dance_movie_window.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/rooms/result/dance_result_window.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tools/journey/journeys.hpp"

namespace {

const std::string kChoice = "DanceMovieSelWindow/bg/";

// One run of Tutorials. A name may return with another screen size, as music does.
struct Tutorial {
  std::string name;
  int width, height;
  std::vector<std::string> controls;  // the tutorial's ring marks one of these
};

struct Learning : Playing {
  // Enters the hall only if it is not in sight, so a test can call this again after a lesson has
  // led back.
  void ChooseTutorial(const std::string& name) {
    if (!Sees("HallWindow")) EnterTheHall(*this);
    Tap("HallWindow/TopRight/Lessons");
    Tap(kChoice + "sc/Grid/" + name + "check");
    Shot("choice");
  }
};

struct Tutorials : Learning, testing::WithParamInterface<Tutorial> {
  // Each visible ring has to lie less than 12 from some control, no matter which. The points are
  // the listed controls and, if there is a VosDanceController, its keys, which need no list.
  // Without any points nothing is compared.
  void ExpectRingsOnControls(DanceMovieWindow& window) {
    std::vector<Vector2> controls;
    for (auto& path : GetParam().controls) controls.push_back(PointOf(WaitFor(path)));
    if (const auto lanes = World::FindComponent<VosDanceController>())
      for (auto& key : lanes->m_Keys) controls.push_back(OverPanel::ScreenPointOf(key->node));
    for (Node* cue : window.GetChild("bg")->Children()) {
      if (!cue->name.starts_with("ring") || !cue->IsActive() || controls.empty()) continue;
      const Vector2 ring = PointOf(cue);
      // Larger than any distance on the screen, so the first control replaces it.
      float nearest = 1e6;
      for (auto control : controls) nearest = std::min(nearest, glm::distance(ring, control));
      EXPECT_LT(nearest, 12) << "the ring of second " << window._totaltime << " at " << ring.x << ", "
                             << ring.y;
    }
  }
};

const std::string kSteps = "ClassicsDanceWindow/Steps/", kDrum = "TaiguDanceWindow/Drum/";
// The width in the test's name keeps the two music runs apart: music1024 and music1260.
INSTANTIATE_TEST_SUITE_P(
    , Tutorials,
    testing::Values(Tutorial{"dance", 1024, 768, {kSteps + "Beat", kSteps + "Bar/Parts/Ring"}},
                    Tutorial{"music", 1024, 768}, Tutorial{"music", 1260, 540},
                    Tutorial{"taigu", 1260, 540, {kDrum + "Left", kDrum + "Right", kDrum + "Lane/Target"}},
                    Tutorial{"paopao", 1024, 768}),
    [](auto& each) { return each.param.name + std::to_string(each.param.width); });

}  // namespace

TEST_P(Tutorials, ShowAllCuesOnTimeAndEndWithTheResult) {
  Screen::SetSize(GetParam().width, GetParam().height);
  ChooseTutorial(GetParam().name);
  Tap(kChoice + "ButtonOK");
  WaitFor("DanceMovieWindow");
  auto& info = *GameRecordManager::Instance().CurRecorder()->roomInfo;
  // The first place in the recorder's room must belong to the account that is signed in.
  EXPECT_EQ(info.players[0]->baseinfo->usersn, usersn);
  EXPECT_EQ(info.players[2]->baseinfo->nick, "Rimbo");

  auto& window = *Qm::UIManager::GetWindow<DanceMovieWindow>();
  Until("the cues", [&] { return !window._cfgcells.empty(); });
  // The front of _cfgcells is the next cue, and a pass waits until a later time stands there. With
  // times 5, 5 and 9 the first pass ends when 9 is in front, so cues of one moment count as one
  // step.
  while (!window._cfgcells.empty()) {
    const float due = window._cfgcells.front().time;
    Until("a cue", [&] { return window._cfgcells.empty() || window._cfgcells.front().time > due; }, 60);
    // Read right after the cue, as the tolerance is only 0.2. Outside the dance tutorial a cue
    // comes 4 seconds ahead of its time: one with time 10 has to appear when the music is at 6.
    const float music = World::FindComponent<DanceGame>()->m_MusicTime;
    EXPECT_NEAR(music + (GetParam().name == "dance" ? 0 : 4), due, 0.2);
    if (window._handlecfgcells.back().uiname == DanceMovieConfigCell::UIName::ring)
      ExpectRingsOnControls(window);
    Shot(GetParam().name);
  }
  WaitFor("DanceResultWindow", 120);
  Seconds(4);
  Shot(GetParam().name + "_result");
  const auto& rows = Qm::UIManager::GetWindow<DanceResultWindow>()->_items;
  // The room has more players, such as the third one above, but the result lists just the learner.
  // ASSERT ends the test here, since the next lines need rows[0].
  ASSERT_EQ(rows.size(), 1u);
  EXPECT_EQ(rows[0]->_name->Text(), "Juno");
  EXPECT_TRUE(rows[0]->_selfTag->IsActive());
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor("HallWindow");
  EXPECT_FALSE(DanceMovieMgr::Instance().IsPlaying);
  EXPECT_FALSE(Sees("DanceMovieWindow"));
}

TEST_F(Learning, AnIntroductionLeadsToATutorialThatCanBeLeft) {
  ChooseTutorial("taigu");
  Tap(kChoice + "About");
  WaitFor("DanceMoviePrefixWindow");
  Shot("introduction");
  Tap("DanceMoviePrefixWindow/bg/ButtonOK");
  WaitFor("DanceMovieWindow");
  // Needs an open DanceMovieWindow, hence the wait before it.
  auto talks = [] {
    return std::ranges::any_of(Qm::UIManager::GetWindow("DanceMovieWindow")->GetChild("bg")->Children(),
                               [](Node* cue) { return cue->name.starts_with("talk") && cue->IsActive(); });
  };
  Until("the teacher's first words", talks);
  // Has to be shorter than the words take to appear. Once they were complete, the first tap would
  // close them and the check for true would fail.
  Seconds(1.2);
  for (bool stays : {true, false}) {  // the first tap completes the text, the second closes it
    Tap(Vector2(400, 300));
    EXPECT_EQ(talks(), stays);
  }
  Tap("TaiguDanceWindow/Hud/Right/ReplayBack");
  Until("the way back", [&] { return Sees("HallWindow") || Sees("CommunityWindow"); });
  EXPECT_FALSE(DanceMovieMgr::Instance().IsPlaying);
  EXPECT_FALSE(Sees("DanceMovieWindow"));
}

// The lessons follow each other in one session, so each has to give up its room before the next
// begins.
TEST_F(Learning, EachLessonRunsInItsOwnRoomAndLeavesItAtTheEnd) {
  for (const std::string name : {"dance", "music", "taigu", "paopao"}) {
    SCOPED_TRACE(name);
    ChooseTutorial(name);
    Tap(kChoice + "Practise");
    WaitFor("DanceGuideWindow/bg/talk", 60);
    const Ref<DanceGame> game = World::FindComponent<DanceGame>();
    Until(
        "the teacher's first stop",
        [&] { return game->m_Controller->m_isPause || game->m_Controller->m_isSmallPaulse; }, 60);
    Shot("lesson");
    // The teacher's stop has to hold all this time: the ASSERT below fails if the room was told
    // meanwhile that the game is over.
    if (name == "taigu") Seconds(90);  // waits far longer than the lesson's song
    if (name == "taigu") {
      Tap(kDrum + "Left");
      Seconds(0.5);
    }
    ASSERT_TRUE(game && !Room::CurrentRoom()->serverMsgGameEnd);
    Lua("Match.current:DanceFinish()");  // ends the lesson: the modes' own tests dance it
    if (name == "taigu") {               // only a lesson with a score shows results
      WaitFor("DanceResultWindow", 60);
      Seconds(4);
      EXPECT_FALSE(Sees("DanceResultWindow/Buttons/Save"));
      Tap("DanceResultWindow/Buttons/OK");
    }
    // Waits for the room to go as well as for the window, so that the next lesson cannot meet the
    // old room.
    Until("the way back",
          [&] { return !Room::CurrentRoom() && (Sees("HallWindow") || Sees("CommunityWindow")); });
    Seconds(1);
    Shot("done");
  }

  Lua("Qm.UIManager.OpenWindow('TaskWindow', {})");
  Tap("TaskWindow/Tabs/Growth");
  Shot("growth");
  // Task1 is whatever stands first in the list, so a pass may claim another task's reward. The
  // taps go on until the wanted id is in finishiTasks.
  for (int task : {10000, 10002, 10004})
    while (!std::ranges::count(TaskManager::Instance().finishiTasks, task)) {
      Tap("TaskWindow/Page/List/View/Grid/Task1/ButtonRecv");
      Tap("CommonRewardWindow/Board/Ok");
      Seconds(0.5);
    }
}

TEST_F(Learning, ATaskOpensItsLessonWhichCanBeLeft) {
  constexpr int kLearnDrum = 38, kTask = 10000;
  Lua("Qm.UIManager.OpenWindow('TaskWindow', {})");
  // Reaches the choice window through the task's link and not the hall's button, so ChooseTutorial
  // is not used here.
  Lua(Format("Helper.OpenTraceWindowById({0}, nil)", kLearnDrum));
  Tap(kChoice + "sc/Grid/taigucheck");
  Tap(kChoice + "Practise");
  WaitFor("DanceGuideWindow/bg/talk", 60);
  Tap("TaiguDanceWindow/Hud/Right/Live/Pads/Back");
  // Leaving a running lesson has to be confirmed first.
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor("HallWindow");
  EXPECT_FALSE(Room::CurrentRoom());
  // Asks for the tasks anew, as a lesson left early must not make its reward claimable.
  TaskManager::Instance().RequestGrowthTaskInfo();
  Until("the task, which is still to do",
        [&] { return !std::ranges::count(TaskManager::Instance().canGetTasks, kTask); });
}

TEST_F(Learning, TheGuidesTutorialLeavesTheRoomAndCannotBeSkipped) {
  OpenARoom(*this);
  // Hands the guide's message straight to the client while the player is in a room, which the
  // tutorial has to leave.
  ClientMsgDispatcher::Instance().Dispatch(MH_Guide, MA_GuideSpecialOperation, {3});
  WaitFor("DanceMovieWindow");
  Seconds(8);
  Shot("forced");
  EXPECT_FALSE(Room::CurrentRoom());
  // This button leaves the tutorial after an introduction, but a forced one must not offer it.
  EXPECT_FALSE(Sees("ClassicsDanceWindow/Hud/Right/ReplayBack"));
  WaitFor("DanceResultWindow", 120);
  Seconds(4);
  Shot("forced_result");
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor("HallWindow");
}

TEST_F(Learning, ATutorialEndsWhenARequestedRoomOpens) {
  EnterTheHall(*this);
  {
    // Lives until the end of the inner block and holds messages back, so the room requested with
    // Ensure opens only when the tutorial already runs.
    const HeldServerMessages lateLine(*this);
    Tap("HallWindow/BottomRight/Create");
    Tap("CreateDanceRoomWindow/Ensure");
    // Closes the dialog after the request was made, which gives access to the hall's buttons
    // again.
    Tap("CreateDanceRoomWindow/Cancel");
    ChooseTutorial("dance");
    Tap(kChoice + "ButtonOK");
    WaitFor("DanceMovieWindow");
  }
  WaitFor("DanceWaitingWindow");
  Until("company", [] { return Room::CurrentRoom()->AllPlayerExistAndReady(); });
  Tap("DanceWaitingWindow/Container/BottomRight/Begin");
  Until("the round", [] { return World::FindComponent<DanceGame>() != nullptr; });
  EXPECT_TRUE(World::FindComponent<DanceGame>()->IsLive()) << "she dances it herself";
  EXPECT_FALSE(DanceMovieMgr::Instance().IsPlaying);
}

TEST(Cues, PositionsFollowTheScreenWidthAndTimesAreParsed) {
  CoordinateConver wide(nullptr, 1136, 640);
  // Reads a row that has only a kind and a trace. Points are separated by | and their fields by _:
  // x, y, a whole number that affects the position, and a time.
  auto read = [&](const char* trace, const char* kind = "ring") {
    Qm::DanceMovie row;
    row.uiname = kind;
    row.movetrace = trace;
    return DanceMovieConfigCell::Read(row, {}, wide);
  };
  // A third field of 2 moves x by 176 on this screen of width 1136.
  EXPECT_EQ(read("900_600_2").movetrace[0].x - read("900_600").movetrace[0].x, 176);
  EXPECT_EQ(read("1_2").speed, 1);
  // The time of the second point comes first in the list: times are taken in the order they are
  // found, and points without one add zeros at the end.
  EXPECT_EQ(read("100_200|300_400_4_1.5").movetracetime, (std::vector<float>{1.5, 0}));
  EXPECT_EQ(read("10_20_0_1|30_40_0_2|50_60_0_0.5").movetracetime, (std::vector<float>{1, 2, 0.5}));
  // An unknown kind throws, and so does a third field that is not a whole number.
  EXPECT_ANY_THROW(read("1_2", "Talk"));
  EXPECT_ANY_THROW(read("1_2_1.5"));
}
