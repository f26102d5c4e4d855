/*
 * Plays the falling-notes mode with keys and a mouse and checks judgements, note movement and
 * screen layout. Short charts replace the song's notes, and small scripts of moves are posted at
 * exact lines, after which `judged` is compared with the expected list. Other tests set the judge
 * line by hand to measure the fall, or project keys, words and names into one coordinate system to
 * see whether they overlap. The lesson and the note tester are played through to their end.
 */
#include "client/game/falling/vos_dance_controller.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/game/tester/notes_test.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;

namespace {

// Measure 1 of a chart, from line 32 on. The keys D, F, J and K have the channels 6, 1, 4 and 5.
constexpr const char* kHold = "#00156:01010000";  // key D, from line 32 to 40
constexpr const char* kSlide =
    "#00156:0101000000000000000000000000000000000000000000000000000000000000\\n"
    "#00151:0001010000000000000000000000000000000000000000000000000000000000";
constexpr const char* kHoldAndSlide =
    "#00156:01010000\\n#00151:0000000000000000010100000000000000000000000000000000000000000000";

struct Falling : Rehearsing {
  void RehearseChart(const std::string& rows, Round round = {.mode = 2}) {
    Lua("function DanceSongData:GetNotesText() return '#BPM 104\\n" + rows + "' end");
    Rehearse(round);
  }
  // Capitals press keys, small letters release them. The digits 0 to 3 press the mouse on a lane, or slide it
  // there; '.' releases it, 'x' cancels it, and '^' slides it off the keys.
  void PlayMovesAt(float line, std::string_view moves) {
    DanceToLine(line - 0.3f);
    Step((line + 1) / panel().m_LinePerSecond - game->m_MusicTime);
    for (char move : moves) {
      if (std::isdigit(move) || move == '^') {
        // The digit is the index of the lane's key, so '2' presses J. The point is worked out anew
        // each time, as it depends on the screen.
        mouse = move == '^' ? Vector2(480, 600) : OverPanel::ScreenPointOf(panel().m_Keys[move - '0']->node);
        // `exchange` returns the former state: in "01" the first digit begins a touch on lane 0
        // and the second moves it to lane 1.
        Input::PostTouch(0, std::exchange(isDown, true) ? TouchPhase::Moved : TouchPhase::Began, mouse);
      } else if (move == '.' || move == 'x') {
        Input::PostTouch(0, move == '.' ? TouchPhase::Ended : TouchPhase::Cancelled, mouse);
        isDown = false;
      } else {
        // Must come last: digits, '.' and '^' are also below 'a' and would pass for key presses
        // here.
        Input::Post({.kind = InputEvent::Kind::Key, .code = std::toupper(move), .down = move < 'a'});
      }
    }
  }
  // Unchecked cast: the match must be running in the falling mode.
  VosDanceController& panel() { return static_cast<VosDanceController&>(*game->m_Controller); }

  // Where the touch was last, because '.' and 'x' end it there without naming a place.
  Vector2 mouse{0};
  bool isDown = false;
};

}  // namespace

TEST_F(Falling, JudgesTapsHoldsAndSlides) {
  struct Case {
    const char *what, *chart;
    std::vector<std::pair<float, const char*>> moves;
    std::vector<DanceScore> judged;
  };
  const auto P = DS_Perfect;
  const Case cases[] = {
      {"the windows",
       "#00116:01000000\\n#00111:00010000\\n#00114:00000100\\n#00115:00000001",
       {{33.5f, "Dd"}, {37, "Ff"}, {52.6f, "Jj"}, {62.3f, "Kk"}},
       {P, DS_Great, DS_Cool, DS_Bad}},
      {"too early, another lane", "#00116:01", {{25.5f, "Dd"}, {32, "Ff"}}, {DS_Miss}},
      {"bombs, touched and let by", "#00114:FF00FF00", {{32, "2."}}, {DS_Miss, P}},
      {"a lane without a key", "#00112:01", {}, {DS_Miss}},
      {"a hold", kHold, {{32, "D"}, {41.5f, "d"}}, {P, P, P, P, P}},
      {"let go 6 lines before its end", kHold, {{32, "D"}, {35, "d"}}, {P, P}},
      {"let go 7.5 lines before", kHold, {{32, "D"}, {33.5f, "d"}}, {P, DS_Miss}},
      {"slid off", kHold, {{32, "0"}, {33, "^"}, {45, "."}}, {P, DS_Miss}},
      {"cancelled", kHold, {{32, "0"}, {33, "x"}}, {P, DS_Miss}},
      {"a slide counts at its arrow", kSlide, {{32, "0"}, {35.5f, "1"}, {37, "."}}, {DS_Great}},
      {"a flick within one frame", kSlide, {{32, "0"}, {33, "1."}}, {P}},
      {"a slide that stays", kSlide, {{32, "0"}, {45, "."}}, {DS_Miss}},
      {"keys, one after the other",
       kHoldAndSlide,
       {{32, "D"}, {39, "d"}, {40, "F"}, {43, "f"}},
       {P, P, P, P, P}},
      {"keys that overlap", kHoldAndSlide, {{32, "D"}, {39, "F"}, {41, "d"}, {43, "f"}}, {P, P, P, P, P}},
  };
  for (auto& each : cases) {
    SCOPED_TRACE(each.what);
    RehearseChart(each.chart);
    for (auto [line, moves] : each.moves) PlayMovesAt(line, moves);
    DanceToLine(90);
    EXPECT_EQ(judged, each.judged);
    // Whatever way a touch ended, even by sliding off or being cancelled, it must not leave a key
    // pressed.
    for (auto& key : panel().m_Keys) EXPECT_FALSE(key->IsPressed());
  }
}

TEST_F(Falling, NotesFollowTheFallCurveAndReturnToTheirPools) {
  RehearseChart("#00416:01", {.mode = 2, .speed = 0});  // a damaged recording may have speed 0
  auto& notes = panel();
  notes.speed = 8;
  auto& lane = notes.m_AllShortNotes.at(3);
  // Counted while the note is still too far away to have an object, for comparison at the end.
  const auto idle = notes.m_NoteObjectsLeft.size();
  auto heightAt = [&](float ahead) -> std::optional<float> {
    notes.m_JudgeLine = 128 - ahead;
    notes.UpdateShortNotes(lane);
    return lane[0]->noteObj ? std::optional(std::round(lane[0]->noteObj->LocalPosition().y + 240))
                            : std::nullopt;
  };
  EXPECT_EQ(heightAt(101), std::nullopt);
  // At speed 8 the note is 12 units high per line before it is due and sinks 4 per line after
  // that. Beyond 100 lines past, it is 8 per line: 101 lines give -808.
  for (auto [ahead, height] : {std::pair(100, 1200), {0, 0}, {-100, -400}, {-101, -808}})
    EXPECT_EQ(heightAt(ahead), height);
  // A missed note keeps its object for 16 lines and then gives it back, so the pool must be as
  // large as before.
  lane[0]->OnMiss();
  EXPECT_TRUE(heightAt(-16));
  EXPECT_FALSE(heightAt(-16.1f));
  EXPECT_EQ(notes.m_NoteObjectsLeft.size(), idle);
}

TEST_F(Falling, AutoPlayHitsEveryNoteAndReportsEachHundredCombo) {
  Rehearse({.mode = 2, .diff = 3, .stage = "roof_terrace"});
  panel().m_Auto = true;
  auto background = [&] { return panel().m_BG->Get<Sprite>()->SpriteName(); };
  Seconds(3);
  Shot("count_down");
  Until("a combo of 100", [&] { return panel().m_ComboNum >= 100; }, 60);
  Seconds(0.6);
  Shot("hundred");
  EXPECT_EQ(background(), "mv_bg_01");
  // One second past the end of the song, so that the last notes and reports are in.
  DanceTo(game->m_MusicTime + game->m_LeftTime + 1);
  Shot("all_combo");
  EXPECT_EQ(Count(DS_Miss), 0);
  // Whole hundreds count: with no miss, a final combo of 250 would mean two reports.
  EXPECT_EQ(std::ranges::count_if(sent, [](auto& line) { return line.starts_with("combo"); }),
            panel().m_ComboNum / 100);
  // A single miss must bring the plain background back at once.
  panel().UpdateCombo(DS_Miss);
  EXPECT_EQ(background(), "mw_bg2");

  Camera& stage = *CameraControl::Instance->MainCamera();
  EXPECT_GT(stage.viewport.height, 1) << "the dancers stand beyond the lanes";
  // Another window takes the place of the lanes, so the camera must return to its normal view.
  Open("EmptyWindow");
  Frames(2);
  EXPECT_EQ(stage.viewport.height, 1);
  EXPECT_LT(stage.fieldOfView, 60);
}

TEST_F(Falling, JudgementsAndTheComboDoNotCoverTheNotes) {
  constexpr float kFarthest = 390, kStep = 10;  // lanes fade beyond `kFarthest`
  Rehearse({.mode = 2});
  panel().m_Auto = true;
  for (auto [width, height] : {std::pair(960, 640), {1024, 768}, {1440, 640}}) {
    Screen::SetSize(width, height);
    DanceTo(game->m_MusicTime + 10);
    // Sets a text of three digits, so the measured width does not depend on the combo reached so
    // far.
    game->m_Combo->SetText("388");
    Shot("words");
    const Node& window = *World::Find("DanceControllerWindow");
    // Both rectangles are in the window's coordinates, as are the probe's places below.
    const Rect words[] = {*Widget::BoundsOf(game->m_Scores.back().get(), &window, true),
                          *Widget::BoundsOf(game->m_Combo->node, &window)};
    // A probe without a picture. It goes up the lanes from the keys in steps of 10 and stands for
    // a note at any of these heights.
    Node* note = new Node("note", panel().node);
    for (auto& key : panel().m_Keys)
      for (float y = key->node->LocalPosition().y; y <= kFarthest; y += kStep) {
        note->SetLocalPosition({key->node->LocalPosition().x, y, 0});
        const Vector2 place(window.ToLocal(OverPanel::Place(note)));
        for (auto& word : words)
          EXPECT_FALSE(word.Contains(place)) << width << ": " << key->node->name << " at " << y;
      }
  }
}

TEST_F(Falling, TheSongTitleDoesNotCoverDancersNames) {
  Rehearse({.mode = 2, .stage = "harbour_stage"});
  for (auto& [id, role] : game->m_Roles) {  // a guild's name moves the dancer's name up
    auto guild = role->Data()->GuildInfo = std::make_shared<Qm::PacketGuildInfo>();
    guild->guildid = guild->icon = 999;  // guild 999 has no emblem to download
    guild->guildname = "Night Bells";
    role->NameBoard()->UpdateGuild();
  }
  const Node& names = *NameBoardController::Instance->node;
  for (float time = 1; time < 25; ++time) {
    DanceTo(time, 0.1);
    // Measured again each second, in the same coordinates as the names, which move with the
    // dancers.
    const Rect song = World::Find("DanceControllerWindow/Line/Song")->Need<Widget>()->BoundsIn(&names);
    for (auto& [id, role] : game->m_Roles) {
      const Label& name = *role->NameBoard()->nameLabel;
      EXPECT_FALSE(FreePlaces::DoOverlap(name.BoundsIn(&names), song))
          << name.Text() << " after " << time << " s";
    }
  }
  Shot("names");
}

TEST_F(Falling, TheLessonWaitsAtEveryNote) {
  Lua("local open = body(Room, 'SelectDanceGameMode')\n"
      "function Room:SelectDanceGameMode() Qm.UIManager.OpenWindow('DanceGuideWindow', {}) open(self) end");
  Rehearse({.mode = 2, .song = 30000, .stage = "roof_terrace"});
  // The lanes where the finger goes down and where it ends up at each of the eight stops. Equal
  // numbers are notes played in place; {0, 1} slides from D to F.
  const std::pair<int, int> lanes[] = {{0, 0}, {2, 2}, {3, 3}, {0, 1}, {3, 2}, {1, 2}, {1, 1}, {2, 2}};
  auto point = [&](int lane) { return OverPanel::ScreenPointOf(panel().m_Keys[lane]->node); };
  for (auto [from, to] : lanes) {
    Until("a stop", [&] { return panel().m_isPause; });
    // Lifts the finger of the previous stop only now, so that held notes are carried through to
    // their end.
    Input::PostTouch(0, TouchPhase::Ended, mouse);
    const float line = panel().m_JudgeLine;
    Seconds(1.5);
    Shot("lesson");
    EXPECT_EQ(panel().m_JudgeLine, line);
    EXPECT_TRUE(panel().m_Finger->IsActive());
    Input::PostTouch(0, TouchPhase::Began, point(from));
    // Sent for notes without a slide too, where it moves nowhere. `mouse` keeps the place for the
    // release at the next stop.
    Input::PostTouch(0, TouchPhase::Moved, mouse = point(to));
    Frames(3);
    ASSERT_FALSE(panel().m_isPause);
  }
  Until("the lesson's end", [&] { return std::ranges::count(sent, "end 100") == 1; });
  EXPECT_EQ(Count(DS_Miss), 0);
  Input::PostTouch(0, TouchPhase::Ended, mouse);
}

TEST_F(Falling, KeepsAllKeysOnScreenWhenTheWindowIsResized) {
  // Added to the distance between a key's centre and the middle of the screen. At a width of 960 a
  // centre must stay within 400 of the middle.
  constexpr int kHalfAKey = 80;
  Rehearse({.mode = 2, .stage = "roof_terrace"});
  DanceTo(3);
  for (auto [width, height] : {std::pair(800, 800), {1400, 640}, {960, 640}}) {
    Screen::SetSize(width, height);
    Step(0.1);
    Shot("keys");
    for (auto& key : panel().m_Keys)
      EXPECT_LT(std::abs(OverPanel::ScreenPointOf(key->node).x - width / 2.f) + kHalfAKey, width / 2.f)
          << width;
  }
}

TEST_F(Falling, RunsInTheNoteTester) {
  Lua("NoteTester.Open()");
  Until("the picker", [&] { return Reaches("NotesTestSettingWindow/Bottom/OK"); });
  Tap("NotesTestSettingWindow/Speeds/ToggleSpeed_2");
  Tap("NotesTestSettingWindow/Bottom/OK");
  Until("the match", [] { return World::FindComponent<DanceGame>() != nullptr; });
  // This match was not started by `Rehearse`, so it has to be handed over here before the
  // judgements can be counted.
  RecordJudgements(World::FindComponent<DanceGame>());
  // Has to live until the end of the test, as the test posts no input of its own during the match.
  PerfectPlayer hands;
  Until("some notes", [&] { return Count(DS_Perfect) > 10; }, 60);
  Shot("tester");
  EXPECT_EQ(panel().m_SpeedRate, NotesTest::Instance->speed);
  EXPECT_EQ(Count(DS_Miss), 0);
  game->OnBack();
  Until("the picker again", [&] { return Reaches("NotesTestSettingWindow/Bottom/OK"); });
  // Going back must also remove the match's controller, not just cover it with the picker.
  EXPECT_FALSE(World::FindComponent<DanceController>());
}
