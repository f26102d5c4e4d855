/*
 * Plays the drum mode on charts written in the tests and compares the judgements and reports with
 * expected ones. A chart is put in by replacing a Lua function before the rehearsal starts. The
 * song is then advanced to exact lines where keys are posted, and the results gather in `judged`
 * and `sent`. Further tests cover auto play, the lesson that stops at its notes, and the room that
 * combos take up above the dancers.
 */
#include "client/game/drum/taigu_dance_controller.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/screen.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;

namespace {

struct Drum : Rehearsing {
  // Rehearses one measure, from line 32 on. `taps` and `holds` (long notes) have two digits per beat.
  void RehearseChart(const std::string& taps, const std::string& holds = "00") {
    Lua("function DanceSongData:GetNotesText() return '#BPM 104\\n#00116:" + taps + "\\n#00156:" + holds +
        "' end");
    Rehearse({});
  }
  // In `keys`, capitals press a key, small letters release it.
  void PlayKeysAt(float line, std::string_view keys) {
    // Stops just short of the line, so that one last step can end at an exact music time. Running
    // whole frames up to the line could overshoot it and change the judgement.
    DanceToLine(line - 0.3f);
    Step((line + 1) / drum().m_LinePerSecond - game->m_MusicTime);
    // Capitals come before 'a' in the character set: 'F' is a press, and 'f' gives the same key
    // code with `down` false.
    for (char key : keys)
      Input::Post({.kind = InputEvent::Kind::Key, .code = std::toupper(key), .down = key < 'a'});
  }
  void BeginTheLesson() {
    // Wraps the room's function: the guide window opens first, then the function's earlier body
    // runs with the same room.
    Lua("local open = body(Room, 'SelectDanceGameMode')\n"
        "function Room:SelectDanceGameMode() Qm.UIManager.OpenWindow('DanceGuideWindow', {}) open(self) end");
    Rehearse({.song = 30000, .stage = "roof_terrace"});
  }
  // The cast is unchecked, so call this only after a rehearsal has started a drum match.
  TaiguDanceController& drum() { return static_cast<TaiguDanceController&>(*game->m_Controller); }
};

}  // namespace

TEST_F(Drum, JudgesNotesByHandAndTiming) {
  struct Case {
    const char *what, *taps, *holds;
    std::vector<std::pair<float, const char*>> keys;
    std::vector<DanceScore> judged;
  };
  const Case cases[] = {
      {"the windows",
       "01020102",
       "00",
       {{32.9f, "Ff"}, {38.6f, "Jj"}, {49.9f, "Ff"}, {53.6f, "Jj"}},
       {DS_Perfect, DS_Great, DS_Cool, DS_Bad}},
      {"too early, the wrong hand", "01020000", "00", {{29, "Ff"}, {40, "Ff"}}, {DS_Miss, DS_Miss}},
      {"both hands, then one too many",
       "03020000",
       "00",
       {{31.5f, "F"}, {32, "Jj"}, {40, "Jjf"}},
       {DS_Perfect, DS_Miss}},
      {"held",
       "00",
       "01010000",
       {{32, "F"}, {42, "f"}},
       {DS_Perfect, DS_Perfect, DS_Perfect, DS_Perfect, DS_Perfect}},
      {"let go", "00", "01010000", {{32, "F"}, {35, "f"}}, {DS_Perfect, DS_Perfect, DS_Miss}},
      {"a number of another editor", "21000000", "00", {{32, "Ff"}}, {DS_Perfect}},
  };
  for (auto& each : cases) {
    RehearseChart(each.taps, each.holds);
    for (auto [line, keys] : each.keys) PlayKeysAt(line, keys);
    DanceToLine(70);
    EXPECT_EQ(judged, each.judged) << each.what;
  }
}

TEST_F(Drum, OnlyACompleteDrumRollEarnsTheShowTime) {
  // At 104 BPM the division gives 5.8, and 5 strokes are enough while 4 are not.
  for (auto [strokes, report] : {std::pair(5, "show 1 ok"), {4, "show 1 failed"}}) {  // needs BPM/18 strokes
    RehearseChart("00", "07000007");
    for (int i = 0; i < strokes; ++i) PlayKeysAt(34 + 3 * i, i % 2 ? "Ff" : "Jj");
    DanceToLine(70);
    EXPECT_EQ(Count(DS_TaiguHit), strokes);
    EXPECT_EQ(drum().m_ComboNum, 0u);
    EXPECT_EQ(std::ranges::count(sent, report), 1);
    // The drum is hidden after the roll, whether it succeeded or not, and must be back 9 seconds
    // later.
    EXPECT_FALSE(drum().IsActive());
    Seconds(9);
    EXPECT_TRUE(drum().IsActive());
  }
}

TEST_F(Drum, ReactsToTapsAgainAfterBeingTappedWhileHidden) {
  Rehearse({});
  DanceTo(1);
  // Found while the drum is still shown. The tap on the hidden drum must leave nothing behind that
  // swallows the next touch.
  const Vector2 left = PointOf(drum().m_LeftBtn.get());
  drum().node->SetActive(false);
  Tap(left);
  drum().node->SetActive(true);
  Touch(TouchPhase::Began, left);
  EXPECT_EQ(drum().m_PressTag, TaiguDanceController::kLeft);
}

TEST_F(Drum, MissesAreReportedAtMostEveryThreeSeconds) {
  Rehearse({.stage = "roof_terrace"});
  DanceTo(3.4f);
  Shot("missed");
  DanceTo(8);
  EXPECT_GT(Count(DS_Miss), 5);
  // More than five notes are missed within 8 seconds, yet two reports go out.
  EXPECT_EQ(std::ranges::count_if(sent, [](auto& line) { return line.ends_with(" miss"); }), 2);
}

TEST_F(Drum, AutoPlayHitsEveryNote) {
  Rehearse({.diff = 3});
  drum().m_Auto = true;
  while (judged.size() < 9) Frames(1);
  Frames(2);
  Shot("hit");
  DanceTo(45);
  EXPECT_EQ(Count(DS_Miss), 0);
  for (auto* report : {"combo 50", "combo 100", "show 1 ok"})
    EXPECT_EQ(std::ranges::count(sent, report), 1) << report;
}

TEST_F(Drum, TheLessonWaitsAtEveryNote) {
  BeginTheLesson();
  // The show time ends the loop. The limit of 30 stops keeps a lesson that never gets there from
  // running forever.
  for (int note = 0; drum().showTimeNum == 0; ++note) {
    ASSERT_LT(note, 30);
    Until("a stop", [&] { return drum().m_isPause || drum().showTimeNum; });
    const float line = drum().m_JudgeLine;
    Seconds(1.5);
    // The show time may begin during the wait. The line then moves on rightly, so it is not
    // compared.
    if (drum().showTimeNum) break;
    EXPECT_EQ(drum().m_JudgeLine, line);
    if (note == 0 || drum().m_InMadly) Shot("lesson");
    // Keys stay down until the next stop, which carries held notes to their end. They must be
    // released before a new press can count.
    drum().ReleaseLeftKey(), drum().ReleaseRightKey();
    // The fingers shown tell which hands the note needs. Both are read before the first press, as
    // pressing may change them.
    const bool left = Sees("Drum/Left/Finger"), right = Sees("Drum/Right/Finger");
    if (left) drum().PressLeftKey();
    if (right) drum().PressRightKey();
    ASSERT_FALSE(drum().m_isPause);
  }
  EXPECT_EQ(Count(DS_Miss), 0);
  Until("the lesson's end", [&] { return std::ranges::count(sent, "end 100") == 1; });
  Qm::UIManager::OpenWindow("EmptyWindow");
  Until("its report", [&] { return !server.Received<Qm::CS_PacketIntroReplayReq>().empty(); });
}

TEST_F(Drum, TheLessonCanBeFinishedWithOneThumb) {
  BeginTheLesson();
  std::map<int, int> strokes;  // line of a stop -> key presses there
  while (drum().showTimeNum == 0) {
    Until("a stop", [&] { return drum().m_isPause || drum().showTimeNum; });
    if (drum().showTimeNum) break;
    // Cut to a whole number, so that repeated presses at one stop are counted under the same key.
    const int line = static_cast<int>(drum().m_JudgeLine);
    ASSERT_LE(++strokes[line], 3) << "at line " << line;
    if (strokes[line] == 1) Shot("one_thumb");
    // Presses one side even if both fingers show, so a note for two hands takes several strokes at
    // the same line.
    Sees("Drum/Left/Finger") ? drum().PressLeftKey() : drum().PressRightKey();
    Seconds(1.5);
    drum().ReleaseLeftKey(), drum().ReleaseRightKey();
  }
  EXPECT_EQ(std::ranges::count(strokes, 3, &std::pair<const int, int>::second), 2)
      << "a tap and a held note for both hands";
}

TEST_F(Drum, CombosDoNotCoverOtherDancersNames) {
  Rehearse({.mode = 203, .stage = "harbour_stage"});
  const Node& names = *NameBoardController::Instance->node;
  constexpr int kTurns = 8;
  for (int turn = 0; turn < kTurns; ++turn) {
    // Goes round the dancers, so with more turns than dancers some show a combo again at another
    // moment of the dance.
    auto& [dancer, role] = *std::next(game->m_Roles.begin(), turn % Room::kDancers);
    game->ShowCombo(dancer, 50);
    DanceTo(game->m_MusicTime + 1, 0.1);
    // The combo and its own dancer's name count as one block, which no other dancer's name may
    // touch.
    const Rect combo =
        FreePlaces::BoundingRect(role->NameBoard()->m_Perfect->Need<Widget>()->BoundsIn(&names),
                                 role->NameBoard()->nameLabel->BoundsIn(&names));
    for (auto& [other, partner] : game->m_Roles)
      if (const Label& name = *partner->NameBoard()->nameLabel; other != dancer)
        EXPECT_FALSE(FreePlaces::DoOverlap(name.BoundsIn(&names), combo))
            << name.Text() << " in turn " << turn;
    Shot("combo");
    DanceTo(game->m_MusicTime + 3, 0.1);
  }
}

TEST_F(Drum, CombosStayClearOfTheWatcherButtonOnATablet) {
  Screen::SetSize(1024, 768);
  Rehearse({.mode = 203, .stage = "harbour_stage"});
  const Node& names = *NameBoardController::Instance->node;
  DanceTo(1, 0.1);
  // Combos appear over the dancers at the same time, so one moment is enough to compare them all
  // with the button.
  for (auto& [dancer, role] : game->m_Roles) game->ShowCombo(dancer, 50);
  DanceTo(2, 0.1);
  Shot("tablet");
  const Rect onlookers = WaitFor("Right/Live/Watchers")->Need<Widget>()->BoundsIn(&names);
  for (auto& [dancer, role] : game->m_Roles) {
    const UserNameBoard& board = *role->NameBoard();
    EXPECT_FALSE(FreePlaces::DoOverlap(board.m_Perfect->Need<Widget>()->BoundsIn(&names), onlookers))
        << board.nameLabel->Text();
  }
}
