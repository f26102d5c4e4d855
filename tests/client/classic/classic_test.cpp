/*
 * Plays rounds of the classic mode in small controlled steps and checks judging, show times,
 * couples, the lesson and replays. RunRoundTo moves the judge line to a distance from the current
 * note, EnterRow presses whatever GetNextKey asks for, and TapBeatAt hits the beat; DanceStep
 * joins the three. Distances are in lines, negative before the beat and positive after it. Grades
 * gather in judged and outgoing messages in sent for the whole test, so some tests clear or filter
 * them before comparing. A round must have been started before the controller is used.
 */
#include "client/game/classic/classic_dance_game.hpp"
#include "client/game/classic/classics_dance_beat_bar.hpp"
#include "client/game/classic/classics_dance_controller.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;
using Lines = std::vector<std::string>;

namespace {

struct Classic : Rehearsing {
  // The cast to a reference throws if the game runs another controller, so a wrong mode fails at
  // once.
  ClassicsDanceController& notes() { return dynamic_cast<ClassicsDanceController&>(*game->m_Controller); }

  void BeginRound(Round round = {.mode = 1}) {
    Rehearse(round);
    Until("the music", [&] { return game->m_IsStart; });
  }
  // Runs the round until `lines` after the current note.
  void RunRoundTo(float lines) {
    // The target is fixed before the loop, because the current note can change while the round
    // runs.
    const float line = static_cast<float>(notes().m_CurrentNoteLine) + lines;
    // The tolerance absorbs rounding. A pause must end the loop as well, since the judge line then
    // stands still and would never arrive. If the line is already past the target, nothing runs.
    while (line - notes().m_JudgeLine > 0.001f && !notes().m_isPause)
      Step(std::min((line - notes().m_JudgeLine) / notes().m_LinePerSecond, 0.1f));
  }
  void PressButton(int button) { notes().OnNoteKey(notes().m_ControlButtons[button]->node, true); }
  void EnterRow() {
    while (notes().GetNextKey() >= 0) PressButton(notes().GetNextKey());
  }
  void TapBeatAt(float lines) {
    RunRoundTo(lines);
    // RunRoundTo may stop up to 0.001 lines short; the exact value keeps taps on the intended side
    // of a limit.
    notes().m_JudgeLine = static_cast<float>(notes().m_CurrentNoteLine) + lines;
    notes().OnBeat(notes().m_ButtonBeat->node, true);
  }
  // Starts 28 lines before the beat, which is ahead of the earliest tap made through this method,
  // 24 lines early.
  void DanceStep(float late = 0) {
    RunRoundTo(-28);
    EnterRow();
    TapBeatAt(late);
  }
  void StrikeKey(Key key) {
    // Press and release each get a step of their own, too short to move the round noticeably.
    for (bool down : {true, false}) {
      Input::Post({.kind = InputEvent::Kind::Key, .code = static_cast<int>(key), .down = down});
      Step(0.001);
    }
  }
  // The names tell the state too: a final 1 is a key still to be entered, a final 2 one that has
  // been.
  Lines VisibleIcons() {
    Lines names;
    for (auto& icon : notes().m_NotesList)
      if (icon->IsActive()) names.push_back(icon->SpriteName());
    return names;
  }
  // Compares two opposite corners of each widget. Edges that merely touch do not count: 0 to 10
  // and 10 to 20 are apart.
  static bool DoOverlap(Node* one, Node* other) {
    const auto a = one->Need<Widget>()->WorldCorners(), b = other->Need<Widget>()->WorldCorners();
    return a[0].x < b[2].x && b[0].x < a[2].x && a[0].y < b[2].y && b[0].y < a[2].y;
  }
};

}  // namespace

TEST_F(Classic, TheBeatTapIsJudgedByTimingOnceTheRowIsEntered) {
  BeginRound({.mode = 1, .song = 20026});
  // The values lie close to the limits: 1 line is Perfect and 1.1 Great, 2 is Great and 2.1 Cool,
  // 4.5 is Cool and 4.6 a Miss. Early and late taps are treated alike.
  const std::pair<float, DanceScore> taps[] = {{1, DS_Perfect}, {-1.1f, DS_Great}, {2, DS_Great},
                                               {2.1f, DS_Cool}, {-4.5f, DS_Cool},  {4.6f, DS_Miss},
                                               {-24, DS_Miss}};
  for (auto [late, grade] : taps) {
    judged.clear();
    DanceStep(late);
    EXPECT_EQ(judged, std::vector{grade}) << late;
  }
  judged.clear();
  TapBeatAt(-24.5f);
  EXPECT_TRUE(judged.empty()) << "too early to count";
  TapBeatAt(0);
  EXPECT_EQ(judged, std::vector{DS_Miss}) << "the row was not entered";
  RunRoundTo(7.9f);
  EXPECT_EQ(judged.size(), 1u);
  // A step without a tap is missed 8 lines after its beat: nothing at 7.9, the second Miss by 8.1.
  RunRoundTo(8.1f);
  EXPECT_EQ(Count(DS_Miss), 2);
  // The first two taps were Perfect and Great, which go out as 4 and 3.
  EXPECT_EQ(Lines(sent.begin(), sent.begin() + 2), (Lines{"score 4", "score 3"}));
}

TEST_F(Classic, TheKeyboardEntersTheRowAndAWrongKeyResetsIt) {
  BeginRound({.mode = 1, .stage = "roof_terrace"});
  // A fixed row makes the icons predictable: 0 is left, 1 up and 2 right.
  notes().SetTargetKeys({0, 2, 2, 1});
  for (int beat : {3, 6, 8}) {
    DanceTo(game->m_SongData->WaitTime() + (beat - 0.3f) * game->m_SongData->BeatTime());
    Shot("count");
  }
  StrikeKey(Key::Left);
  EXPECT_TRUE(notes().m_ClickKeys.empty()) << "the row is not there yet";
  RunRoundTo(-20);
  for (Key key : {Key::Left, Key::Right}) StrikeKey(key);
  EXPECT_EQ(VisibleIcons(), (Lines{"key_left2", "key_right2", "key_right1", "key_up1"}));
  RunRoundTo(-14);
  Shot("row");
  // Right was due, so Up undoes the two keys already entered.
  StrikeKey(Key::Up);
  EXPECT_EQ(VisibleIcons(), (Lines{"key_left1", "key_right1", "key_right1", "key_up1"}));
  // The first four letters complete the row. The fifth is surplus and must not reset it, or the
  // tap below would be a Miss.
  for (char key : {'A', 'D', 'D', 'W', 'A'}) StrikeKey(static_cast<Key>(key));
  RunRoundTo(0);
  StrikeKey(Key::Space);
  EXPECT_EQ(judged, std::vector{DS_Perfect});
  const auto& bar = *notes().m_BeatBar;
  EXPECT_NEAR(bar.m_HitBall->LocalPosition().x, bar.m_PerfectPos.x, 3) << "the mark is where the beat is";
  Seconds(0.15);
  Shot("hit");
}

TEST_F(Classic, RoundsEndInShowTimesAndOnlyPerfectsMakeACombo) {
  BeginRound({.mode = 1, .song = 20026, .diff = 3, .stage = "roof_terrace"});
  const auto steps = notes().m_StepData.at(1).size();
  ASSERT_GE(steps, 7u);
  // Six Perfects come first, then Greats at 1.5 lines late. The last step is left for the tap
  // after the screenshot.
  for (std::size_t step = 1; step < steps; ++step) DanceStep(step > 6 ? 1.5f : 0);
  RunRoundTo(-10);
  EXPECT_TRUE(notes().m_RoundFinishSprite->IsActive());
  Shot("last_step");
  DanceStep(1.5f);
  Seconds(0.3);
  Shot("finish");
  EXPECT_TRUE(notes().m_RoundFinishScore120->IsActive());
  EXPECT_FALSE(
      DoOverlap(notes().m_RoundFinishScore120->node, WaitFor("ClassicsDanceWindow/Front/Show/Banner")))
      << "both are read";
  EXPECT_FALSE(notes().IsActive());
  EXPECT_FALSE(notes().allcombo);
  // Runs through the show time to the first step of the next round. The combo is 1 because the
  // Greats ended the earlier one.
  DanceStep();
  EXPECT_FALSE(game->inShowTime);
  EXPECT_EQ(notes().m_ComboNum, 1u);
  // Nothing is played from here on, so the second show fails. With the scores removed, only the
  // combos of 5 and 6 and the two shows remain.
  DanceTo(game->m_SongData->Time() - 1, 0.2);
  std::erase_if(sent, [](auto& line) { return line.starts_with("score"); });
  EXPECT_EQ(sent, (Lines{"combo 5", "combo 6", "show 1 ok", "show 2 failed final"}));
}

TEST_F(Classic, TapsDuringTheShowTimeDoNotBlockTheNextRound) {
  constexpr double kSlowFrame = 0.1;
  BeginRound({.mode = 1, .song = 20026, .diff = 3});
  std::vector<Vector2> keys{PointOf(notes().m_ButtonBeat->node)};
  for (auto& button : notes().m_ControlButtons) keys.push_back(PointOf(button->node));
  PerfectPlayer hands;
  while (judged.size() < notes().m_StepCouplePart.size()) {
    // Only while the controller is inactive, each frame taps the beat button and all the keys,
    // each with its own finger. A touch left over from this would spoil a Perfect in the next
    // round.
    if (!notes().IsActive())
      for (int finger = 0; finger < std::ssize(keys); ++finger)
        for (auto phase : {TouchPhase::Began, TouchPhase::Ended})
          Input::PostTouch(finger, phase, keys[finger]);
    Step(kSlowFrame);
  }
  EXPECT_EQ(Count(DS_Perfect), std::ssize(judged));
}

TEST_F(Classic, AutoPlayHitsEveryStep) {
  // Unlike BeginRound, this does not wait for the music, so auto play is on before the first step.
  Rehearse({.mode = 1, .diff = 3});
  notes().m_Auto = true;
  DanceTo(game->m_LeftTime - 1);
  EXPECT_EQ(Count(DS_Perfect), std::ssize(notes().m_StepCouplePart));
}

TEST_F(Classic, TheRankingUpdatesOneBeatAfterTheLastScore) {
  BeginRound();
  const float beat = game->m_SongData->BeatTime();
  // Each score restarts the wait. They come at 0, 0.7 and 1.4 beats, so at 2.1 beats the first is
  // still not shown; half a beat later, 1.2 beats after the last one, the ranking updates. Dancer
  // 13 has left by then and stays at 0.
  for (int id : {12, 13, 14}) {
    game->GetScore(id, id * 100, 1);
    Seconds(beat * 0.7);
  }
  EXPECT_EQ(game->m_RoleScores[12], 0);
  game->OnRoleLeaveRoom({13});
  Seconds(beat * 0.5);
  EXPECT_EQ(game->m_RoleScores, (std::map<int, int>{{usersn, 0}, {12, 1200}, {13, 0}, {14, 1400}}));
}

// Juno and dancer 13 are the red couple, dancers 12 and 14 the blue couple.
TEST_F(Classic, CouplesTakeTurnsAndReactToMissesTogether) {
  BeginRound({.mode = 201, .stage = "roof_terrace"});
  Script::Run(R"(
    moves = {}
    for _, name in ipairs { 'PlayIsMissed', 'playCheerUp' } do
      DanceAnimator[name] = function(self, missed)
        table.insert(moves, name .. (missed and ' missed' or ''))
        body(DanceAnimator, name)(self, missed)
      end
    end)",
              "test");
  // Reading empties the log, so each comparison covers only the calls since the last one.
  auto moves = [&] {
    return Lua("local all = table.concat(moves, ', '); moves = {}; return all").To<std::string>();
  };
  auto danceInto = [&](int part) {
    while (game->m_CurrentCouplePart != part) {
      // The other three get a result that is no miss whenever they have fewer than the local
      // player, so all keep pace. The log is emptied before each step and finally holds just the
      // moves of the change of parts.
      for (int id : {12, 13, 14})
        if (game->playerJudgedOk[id].size() < judged.size()) game->OnPlayerMissed(id, false);
      moves();
      DanceStep();
    }
    Seconds(1.3);
    Shot("couples");
  };
  // Height is ignored; only the place on the floor counts.
  auto standsAt = [&](int id, const Ref<Node>& mark) {
    const Vector3 off = game->m_Roles[id]->node->Position() - mark->Position();
    return std::hypot(off.x, off.z) < 0.01f;
  };
  SceneController& stage = *Room::CurrentRoom()->Scene;

  danceInto(ClassicDanceGame::kBoysTime);
  EXPECT_TRUE(standsAt(13, stage.positionsCoupleSingle.at(0)) &&
              standsAt(12, stage.positionsCoupleSingle.at(3)));
  EXPECT_EQ(moves(), "playCheerUp, playCheerUp, PlayIsMissed, PlayIsMissed");
  game->OnPlayerMissed(14, true);
  EXPECT_EQ(moves(), "playCheerUp missed, PlayIsMissed missed");
  // Dancer 12 is the partner of 14, whose miss already moved both, so this one adds no moves.
  game->OnPlayerMissed(12, true);
  EXPECT_EQ(moves(), "");

  float nearest = 1;
  // Wraps the previous handler, kept by value in step, so frames run as before while the smallest
  // distance between the partners is recorded.
  eachFrame = [&, step = eachFrame](double seconds) {
    nearest = std::min(
        nearest, glm::distance(game->m_Roles[usersn]->node->Position(), game->m_Roles[13]->node->Position()));
    step(seconds);
  };
  danceInto(ClassicDanceGame::kGirlsTime);
  EXPECT_GT(nearest, 0.3f) << "partners walk through each other";
  EXPECT_TRUE(standsAt(usersn, stage.positionsCoupleSingle.at(0)));
  danceInto(ClassicDanceGame::kCoupleDance);
  EXPECT_TRUE(standsAt(usersn, stage.positionsCouple.at(1)));
  RunRoundTo(-20);
  Shot("shared_row");
  // The units give the key and the tens its owner: 10 and 12 are the boy's, 21 is the girl's and 0
  // remains for her to press. Up and Left therefore complete her row.
  notes().SetTargetKeys({10, 21, 12, 0});
  PressButton(1);
  PressButton(0);
  EXPECT_EQ(VisibleIcons()[0] + VisibleIcons()[1], "key_left1key_up2") << "the boy's keys are passed over";
  EXPECT_EQ(notes().GetNextKey(), -1);
  danceInto(ClassicDanceGame::kCouplePose);
}

TEST_F(Classic, TheLessonWaitsForTheRowAndForTheTap) {
  Lua("local open = body(Room, 'SelectDanceGameMode')\n"
      "function Room:SelectDanceGameMode() Qm.UIManager.OpenWindow('DanceGuideWindow', {}) open(self) end");
  BeginRound({.mode = 1, .song = DanceSongData::kLesson, .diff = 1, .stage = "roof_terrace"});
  const auto teacher = Qm::UIManager::GetWindow<DanceGuideWindow>();
  auto says = [&](int page) {
    return teacher->isShowing && teacher->_content->Text() == teacher->_cfg.at(page)->ext;
  };
  for (int page : {26, 11, 28, 13}) {
    // Each step stops twice: 20 lines before the beat until the row is entered, and on the beat
    // until the tap.
    for (int stop : {20, 0}) {
      // The target lies far past the beat, so only the lesson's pause can end this run. The extra
      // time shows that the line really stands still.
      RunRoundTo(9);
      Seconds(1.5);
      EXPECT_EQ(notes().m_JudgeLine, notes().m_CurrentNoteLine - stop);
      EXPECT_TRUE(notes().m_Finger->IsActive());
      const int key = notes().GetNextKey();
      const auto& button = key < 0 ? notes().m_ButtonBeat : notes().m_ControlButtons[key];
      EXPECT_FALSE(DoOverlap(notes().m_Finger->node, button->node->Need("Key/Cap")))
          << "it hides the key of " << key;
      EXPECT_TRUE(says(page == 26 && stop == 0 ? 27 : page)) << page;
      if (page == 26) Shot("lesson");
      // At the second stop the row is complete and this does nothing; the Space below lets the
      // round go on.
      EnterRow();
    }
    StrikeKey(Key::Space);
  }
  EXPECT_EQ(judged, std::vector(4, DS_Perfect));
  Seconds(11);
  EXPECT_TRUE(says(14));
  Seconds(1.5);
  EXPECT_EQ(sent.back(), "end 100");
}

TEST_F(Classic, ANewPlayersFirstSongPointsAtKeysWithoutPausing) {
  BeginRound({.mode = 1, .song = DanceSongData::kLesson, .diff = 1});
  EXPECT_NE(game->m_SongData->ID(), DanceSongData::kLesson);
  RunRoundTo(-22);
  EXPECT_TRUE(notes().m_Finger->IsActive());
  EnterRow();
  EXPECT_FALSE(notes().m_Finger->IsActive());
  RunRoundTo(-2);
  EXPECT_TRUE(notes().m_Finger->IsActive());
  // The round does not wait here: 9 lines after the beat the step has been missed and the finger
  // is gone.
  RunRoundTo(9);
  EXPECT_FALSE(notes().m_Finger->IsActive());
  EXPECT_EQ(judged, std::vector{DS_Miss});
}

TEST_F(Classic, InvalidStepsAndRecordedKeysAreSkipped) {
  BeginRound();
  // Keys count from 1 in the data and from 0 in the row, so 1, 2 and 3 become 0, 1 and 2. Empty,
  // non-numeric, out-of-range and overflowing entries are dropped, a leading space is accepted,
  // and the row ends at 12 keys.
  notes().m_StepData[1][0] = "1||x|0|9|-3|99999999999| 2|3|3|3|3|3|3|3|3|3|3|3|3";
  notes().SetTargetNotes();
  EXPECT_EQ(notes().m_TargetKeys, (std::vector{0, 1, 2, 2, 2, 2, 2, 2, 2, 2, 2, 2}));

  auto play = [&](std::vector<int> keys) {
    auto record = std::make_shared<Qm::DanceIntRecords>();
    record->values = keys;
    notes().UpdateHitKeys(record);
  };
  notes().SetReplay();
  RunRoundTo(0);
  // -1 and 7 are skipped, 0 enters a key and 8 is the tap on the beat.
  play({-1, 7, 0, 8});
  EXPECT_EQ(notes().m_CurNoteNum, 2) << "a key and the tap in one frame";
  RunRoundTo(8.1f);
  // The second step ran out by itself, which moved the number from 2 to 3. The late tap must not
  // move it to 4.
  play({8});
  EXPECT_EQ(notes().m_CurNoteNum, 3) << "the tap of a step that is over";
}
