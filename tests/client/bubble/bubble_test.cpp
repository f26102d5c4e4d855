/*
 * Plays the bubble dance with charts written for each test and checks the judgements, effects and
 * messages that follow. A chart replaces the song's notes through Lua, the music is stepped to an
 * exact line, and touches, mouse moves or keys are posted at pixels computed from chart positions.
 * The fixture collects judgements in judged and outgoing messages in sent, which the tests compare
 * with what they expect. Later tests use real songs to check the layout, automatic play and the
 * lesson.
 */
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;
using enum TouchPhase;

namespace {

// The song has 104 beats a minute. Times and slider lengths in these charts are in lines, 8 to a beat.
constexpr Vector2 kMiddle{256, 192};
const std::string kTap = "256,192,32,1,0;", kHold = "256,192,32,2,0,L|256:192,2,5;";  // a hold lasts 10 lines
const std::string kSlide = "64,192,32,2,0,B|192:192|320:192|320:192|448:192|448:192,1,24;";

struct Bubbles : Rehearsing {
  struct Move {
    float line;
    TouchPhase phase;
    float x;  // in chart units; y is always the middle
  };

  void RehearseChart(const std::string& notes, const std::string& breaks = "",
                     const std::string& stage = "") {
    Lua("function DanceSongData:GetNotesText() return (('SliderMultiplier:0.08;[Events];//Break Periods;" +
        breaks + "//Storyboard Layer 0 (Background);[TimingPoints];0,8;[HitObjects];" + notes +
        "'):gsub(';', '\\n')) end");
    Rehearse({.mode = 4, .stage = stage});
  }
  void DanceExactlyTo(float line) {
    DanceToLine(line - 0.3f);
    Step((line + 1) / bubbles().m_LinePerSecond - game->m_MusicTime);
  }
  // Note positions are measured from the centre of a 960 by 640 interface. Adding half its size
  // moves the origin to the corner, and dividing by the pixel size gives screen pixels.
  Vector2 PixelOf(Vector2 place) {
    return (Vector2(bubbles().GetNotesPos(place.x, place.y)) + Vector2(480, 320)) /
           InterfaceRoot::PixelSize();
  }
  // The moves must be in order of time, as the music only runs forward. They all belong to finger
  // 1.
  void PlayMoves(const std::vector<Move>& moves) {
    for (auto& move : moves) {
      DanceExactlyTo(move.line);
      Input::PostTouch(1, move.phase, PixelOf({move.x, kMiddle.y}));
    }
  }
  void MoveMouse(Vector2 place) {
    Input::Post({.kind = InputEvent::Kind::Mouse, .code = -1, .position = PixelOf(place)});
  }
  void Key(char key, bool down) { Input::Post({.kind = InputEvent::Kind::Key, .code = key, .down = down}); }
  // The cast is unchecked, so call this only while a bubble dance is running.
  BubbleDanceController& bubbles() { return static_cast<BubbleDanceController&>(*game->m_Controller); }
};

}  // namespace

TEST_F(Bubbles, NotesAreJudgedByTimeAndPosition) {
  constexpr auto P = DS_Perfect, M = DS_Miss;
  struct Case {
    const char* what;
    std::string notes;
    std::vector<Move> moves;
    std::vector<DanceScore> judged;
  };
  const Case cases[] = {
      {"too early, then just in time",
       kTap,
       {{23.5f, Began, 256}, {23.8f, Ended, 256}, {24.5f, Began, 256}},
       {DS_Bad}},
      {"early", kTap, {{26.1f, Began, 256}}, {DS_Cool}},
      {"late, at the edge of its reach", kTap, {{35.9f, Began, 335}}, {DS_Great}},
      {"beside it", kTap, {{32, Began, 337}}, {M}},
      {"the nearer of two", kTap + "300,192,37,1,0;", {{32, Began, 290}}, {DS_Cool, M}},
      {"a tap before a hold", kTap + kHold, {{32, Began, 256}}, {P, M}},
      {"held", kHold, {{32, Began, 256}}, {P, P, P, P, P}},
      {"let go too early", kHold, {{32, Began, 256}, {33.5f, Ended, 256}}, {P, M}},
      {"let go near the end", kHold, {{32, Began, 256}, {35, Ended, 256}}, {P, P}},
      {"drifted off", kHold, {{32, Began, 256}, {33, Moved, 320}}, {P, M}},
      {"cancelled", kHold, {{32, Began, 256}, {33, Cancelled, 256}}, {P, P, P, P, P}},
      {"no hold is picked up", kHold, {{31, Began, 0}, {32, Moved, 256}}, {M}},
      {"a slide is",
       kSlide,
       {{31, Began, 448}, {32, Moved, 64}, {40, Moved, 192}, {48, Moved, 320}, {56, Moved, 448}},
       {P, P, P, P}},
      {"a point too early", kSlide, {{28.1f, Began, 64}, {31, Moved, 192}}, {DS_Great, M}},
      {"a point left out", kSlide, {{32, Began, 64}, {44, Moved, 320}}, {P, M}},
      {"a slide whose finger went on",
       kSlide + "256,192,40,2,0,L|256:192,2,1;",
       {{32, Began, 64}, {33, Cancelled, 64}, {40, Began, 256}},
       {P, P, M}},
  };
  for (auto& each : cases) {
    SCOPED_TRACE(each.what);
    RehearseChart(each.notes);
    PlayMoves(each.moves);
    DanceToLine(64);
    EXPECT_EQ(judged, each.judged);
    for (auto& note : bubbles().m_AllLongNotes[3]) EXPECT_EQ(note->notestate, NOTESTATE::NOTESTATE_OVER);
    // Many cases leave the finger down, which would carry over into the next one.
    Input::Reset();
  }
}

TEST_F(Bubbles, TheHitRadiusScalesWithTheWindow) {
  for (int height : {320, 1920}) {
    SCOPED_TRACE(height);
    // Both sizes keep the 3:2 shape of the interface, so only the scale changes.
    Screen::SetSize(height * 3 / 2, height);
    RehearseChart("256,192,16,1,0;" + kSlide);
    // The first press is 81 units off and 4 lines early. If it counted, the tap would not be
    // Perfect.
    PlayMoves({{12, Began, 337}, {13, Ended, 337}, {16, Began, 335}, {17, Ended, 335}});  // only 335 is a hit
    PlayMoves({{32, Began, 64}, {40, Moved, 170}, {48, Moved, 340}, {56, Moved, 430}, {57, Ended, 430}});
    EXPECT_EQ(judged, std::vector(5, DS_Perfect));
  }
}

// The key that hit the tap note is still down when the mouse reaches the slide.
TEST_F(Bubbles, KeysPressAtTheMousePosition) {
  RehearseChart("64,60,26,1,0;" + kSlide);
  DanceExactlyTo(26), MoveMouse({64, 60}), Key('Z', true);
  // Z is still held here, 4 lines before the slide is due. If it started the slide now, the first
  // judgement would be worse than Perfect.
  DanceExactlyTo(28), MoveMouse({64, 192});
  DanceExactlyTo(29), Key('Z', false);
  DanceExactlyTo(32), Key('X', true);
  for (float point = 1; point <= 3; ++point)
    DanceExactlyTo(32 + 8 * point), MoveMouse({64 + 128 * point, 192});
  Key('X', false);
  DanceToLine(70);
  EXPECT_EQ(judged, std::vector(5, DS_Perfect));
  EXPECT_TRUE(bubbles().m_ShowingEffect.empty());
}

// Held since a tap note, the mouse reaches the slide early. It lets go, and presses the slide on time.
TEST_F(Bubbles, AHeldMouseStartsNoSlideThatItCrosses) {
  auto post = [this](TouchPhase phase, Vector2 place) { Input::PostTouch(0, phase, PixelOf(place)); };
  for (const bool isSecondPress : {false, true}) {
    RehearseChart("64,60,26,1,0;" + kSlide);
    DanceExactlyTo(25.6f);
    // A click far from the notes comes first, so that the press on the tap note is the second one
    // of the mouse.
    if (isSecondPress) post(Began, {450, 350}), post(Ended, {450, 350});
    post(Began, {64, 60});
    DanceExactlyTo(28), post(Moved, {64, 192});
    DanceExactlyTo(29), post(Ended, {64, 192});
    DanceExactlyTo(32), post(Began, {64, 192});
    for (float point = 1; point <= 3; ++point)
      DanceExactlyTo(32 + 8 * point), post(Moved, {64 + 128 * point, 192});
    DanceToLine(70);
    EXPECT_EQ(judged, std::vector(5, DS_Perfect)) << isSecondPress;
    Input::Reset();
  }
}

TEST_F(Bubbles, EightHitsOfTenEarnTheShowTime) {
  std::string notes = "256,192,16,1,0;256,192,48,1,0;";
  for (int i = 0; i < 10; ++i) notes += Format("256,192,{0},1,0;", 100 + 10 * i);
  for (int hits : {7, 8}) {
    RehearseChart(notes + "256,192,210,12,0,340;",
                  "2,24,40;2,41,44;2,64,90;");  // break 2 is ignored: no note lies between breaks 1 and 2
    DanceToLine(36);
    EXPECT_EQ(Text("Bubbles/Section/Number"), "2");
    Shot("section");
    DanceToLine(86);
    EXPECT_TRUE(Sees("Bubbles/Earn") && Sees("Bubbles/Show"));
    Shot("earn");
    // The counter is a float because braces allow no narrowing from int to the float in Move.
    for (float i = 0; i < hits; ++i) PlayMoves({{100 + 10 * i, Began, 256}, {101 + 10 * i, Ended, 256}});
    DanceToLine(212);
    EXPECT_EQ(std::ranges::count(sent, hits == 8 ? "show 1 ok" : "show 1 failed"), 1);
    EXPECT_FALSE(Sees("Bubbles/Show"));
  }
}

TEST_F(Bubbles, ShrinkAndMoveWithTheMusic) {
  RehearseChart(
      "50,270,34,2,0,L|50:270,2,8;160,320,48,1,0;460,150,54,1,0;150,210,43,1,0;"
      "250,330,40,2,0,B|346:262|410:318|410:318|465:255|465:255,1,12;",
      "", "harbour_stage");
  PerfectPlayer hands;
  DanceExactlyTo(44);
  auto& taps = bubbles().m_AllShortNotes[3];
  EXPECT_NEAR(taps[1]->judgeObj->Get<Widget>()->Width(), 196, 1);
  auto& slide = *bubbles().m_AllLongNotes[3][1];
  EXPECT_LT(glm::distance(slide.noteObj->LocalPosition(), slide.pointObjs[0]->LocalPosition()), 1);
  DanceExactlyTo(46);
  Shot("bubbles");
  // The hands stop here, so the taps at 48 and 54 go unplayed.
  hands.rests = true;
  DanceExactlyTo(57);
  Shot("missed");
}

TEST_F(Bubbles, StayClearOfTheRanking) {
  constexpr float kRadius = 48;
  for (int song = 20021; song <= 20028; ++song)
    for (int diff : {1, 2, 3}) {
      Rehearse({.mode = 4, .song = song, .diff = diff});
      const auto ranking = WaitFor("BubbleDanceWindow/Line/Left/Area")->Get<Widget>();
      // The area's origin is at its top, so going down by its height gives the lower edge that the
      // bubbles must stay under.
      const float edge = ranking->node->ToWorld({0, -ranking->Height(), 0}).y;
      auto expectBelow = [&](Vector2 place) {
        const Vector3 top = bubbles().GetNotesPos(place.x, place.y) + Vector3(0, kRadius, 0);
        EXPECT_LT(bubbles().node->ToWorld(top).y, edge) << song << " " << diff;
      };
      for (auto& [key, taps] : bubbles().m_AllShortNotes)
        for (auto& note : taps) expectBelow(note->notePos);
      for (auto& [key, holds] : bubbles().m_AllLongNotes)
        for (auto& note : holds) expectBelow(note->notePos);
    }
  // These rounds check nothing by themselves; they take pictures of the ranking in two modes and
  // at two widths.
  for (int mode : {104, 204})
    for (auto [width, height] : {std::pair(960, 640), {1386, 640}}) {
      Screen::SetSize(width, height);
      Rehearse({.mode = mode, .stage = "harbour_stage", .slot = mode == 204 ? 4 : 0});
      DanceTo(14);
      Shot("ranking");
      Tap("BubbleDanceWindow/Line/Song");
      Step(0.1);
      Shot("song");
    }
}

TEST_F(Bubbles, AutoPlayHitsEveryNote) {
  Rehearse({.mode = 4, .diff = 3});
  bubbles().m_Auto = true;
  DanceTo(45);
  EXPECT_GT(Count(DS_Perfect), 100);
  EXPECT_EQ(Count(DS_Miss), 0);
  EXPECT_EQ(std::ranges::count(sent, "combo 100"), 1);
}

TEST_F(Bubbles, TheLessonWaitsAtEveryNote) {
  // Opens the guide before the original function runs, and empties its OnClose.
  Lua("local open = body(Room, 'SelectDanceGameMode')\n"
      "function Room:SelectDanceGameMode() Qm.UIManager.OpenWindow('DanceGuideWindow', {}) open(self) end\n"
      "function DanceGuideWindow:OnClose() end");
  Rehearse({.mode = 4, .song = 30000, .stage = "roof_terrace"});
  auto& teacher = *Qm::UIManager::GetWindow<DanceGuideWindow>();
  std::vector<int> pages;
  // Runs up to 200 frames of 0.1 s and notes a page whenever the guide's text changes to it. Pages
  // are recorded only while frames pass in here. The condition is tested once more at the end, so
  // it must bear repeated calls.
  auto waitFor = [&](const std::function<bool()>& condition) {
    for (int frame = 0; frame < 200 && !condition(); ++frame) {
      Step(0.1);
      for (auto& [page, row] : teacher._cfg)
        if (row->ext == teacher._content->Text() && (pages.empty() || pages.back() != page))
          pages.push_back(page);
    }
    EXPECT_TRUE(condition());
  };
  auto touch = [&](Vector2 place, const std::function<void()>& meanwhile) {
    waitFor([&] { return bubbles().m_isPause; });
    const float line = bubbles().m_JudgeLine;
    // A tap 150 units away is outside a note's reach. The lesson must stay on its line until the
    // note itself is pressed.
    Tap(PixelOf({place.x, place.y + 150}));
    for (int i = 0; i < 8; ++i) Step(0.1);
    EXPECT_EQ(bubbles().m_JudgeLine, line);
    Shot("lesson");
    Input::PostTouch(1, Began, PixelOf(place));
    Step(0.1);
    meanwhile();
    Input::PostTouch(1, Ended, PixelOf(place));
    Step(0.1);
  };
  for (auto& note : bubbles().m_AllShortNotes[3]) touch(note->notePos, [] {});
  for (auto& note : bubbles().m_AllLongNotes[3])
    touch(note->notePos, [&] {
      if (note == bubbles().m_AllLongNotes[3][1]) return;  // releases the second hold note early
      // The condition also moves the finger, so it follows the bubble anew on each frame until the
      // note is judged.
      waitFor([&] {
        Input::PostTouch(1, Moved, PointOf(note->noteObj.get()));
        return note->notestate != NOTESTATE::NOTESTATE_INJUDGE;
      });
    });
  EXPECT_EQ(Count(DS_Miss), 1);
  waitFor([&] { return !sent.empty(); });
  EXPECT_EQ(sent, std::vector<std::string>{"end 100"});
  EXPECT_EQ(pages, (std::vector{1, 6, 3, 7, 4, 8, 2}));
}

TEST_F(Bubbles, WithoutTheGuideTheLessonDoesNotPauseButShowsFingers) {
  Rehearse({.mode = 4, .song = 30000, .diff = 1});
  auto& first = *bubbles().m_AllShortNotes[3].front();
  DanceExactlyTo(first.noteLine + 1);
  EXPECT_FALSE(bubbles().m_isPause);
  ASSERT_TRUE(first.fingerObj);
  EXPECT_TRUE(first.fingerObj->IsActive());
}
