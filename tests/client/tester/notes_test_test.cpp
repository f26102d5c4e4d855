/*
 * Plays the note tester from the sign-in screen, after signing out. The test first expects the
 * button only with the debug setting, then picks a speed, mode, difficulty and song, and compares
 * the choice with the values in NotesTest. One match is left early and three run to their end, and
 * each has to lead back to the picker. Closing the picker must restart the game.
 */
#include "client/game/tester/notes_test.hpp"

#include "client/core/game.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/game/songs/dance_setting_window.hpp"
#include "tests/client/playing.hpp"

namespace {
struct NoteTester : Playing {};
const std::string kPicker = "NotesTestSettingWindow/";
}  // namespace

TEST_F(NoteTester, OffersEveryChartWithoutAServer) {
  for (bool debug : {false, true}) {
    Game::BuildSettings.Debug = debug;
    Open("EmptyWindow");
    GameNetHandler::Instance().SignOut();
    Seconds(0.5);
    EXPECT_EQ(Sees("LoginWindow/NoteTester"), debug);
  }
  // The window opened in the debug pass keeps its button, so the setting can go back before the
  // tap.
  Game::BuildSettings.Debug = false;
  Shot("sign_in_with_tester");
  Tap("LoginWindow/NoteTester");
  Until("the picker", [&] { return Reaches(kPicker + "Bottom/OK"); });
  Shot("note_tester");
  auto& picker = *static_cast<DanceSettingWindow*>(Qm::UIManager::GetWindow("NotesTestSettingWindow").get());
  EXPECT_EQ(picker.m_SelectSong->Data()->ID(), 20027u);
  EXPECT_EQ(std::ranges::count_if(picker.m_SongList, [](auto& row) { return row->m_Root->Active(); }), 9)
      << "the lesson too";
  Tap(kPicker + "Speeds/ToggleSpeed_2");
  for (int mode : {1, 4, 3}) {
    Tap(kPicker + "Left/SelectModel/Left");
    EXPECT_EQ(static_cast<int>(picker._gameMode), mode);
  }
  Tap(kPicker + "Top/Diffs/ToggleDiff_1");
  Tap(kPicker + "Bord/Scroll View/Grid/01_49200");
  Seconds(10);  // the song also plays offline
  Tap(kPicker + "Bottom/OK");
  auto& tester = *NotesTest::Instance;
  // The toggles' numbers are not the values: ToggleDiff_1 gives 2 and ToggleSpeed_2 gives 1.
  EXPECT_EQ(std::tuple(tester.musicid, tester.diff, tester.speed), std::tuple(20021, 2, 1));

  Ref<DanceGame> game = WaitFor("TaiguDanceWindow")->GetInChildren<DanceGame>();
  Until("the music", [&] { return game->m_IsStart; });
  Seconds(5);
  Shot("note_tester_match");
  game->OnBack();
  Until("the picker again", [&] { return Reaches(kPicker + "Bottom/OK"); });

  // The taps count from the default mode, as the picker starts there again after each match.
  for (int steps : {2, 3, 0}) {  // selects bubbles, classic, the default mode
    for (int i = 0; i < steps; ++i) Tap(kPicker + "Left/SelectModel/Right");
    Tap(kPicker + "Bottom/OK");
    Until("the music",
          [&] { return Lua("return Match.current ~= nil and Match.current.m_IsStart").To<bool>(); });
    Seconds(8);
    Shot("note_tester_match");
    // Cuts the song short, so that the match ends by itself and not through OnBack.
    Lua("Match.current.m_LeftTime = 1");
    Until("the picker after the song", [&] { return Reaches(kPicker + "Bottom/OK"); });
  }
  // The replacement only notes the call, as a real restart would break off the test.
  Lua("function Game.RestartGame() restarts = true end");
  Tap(kPicker + "ButtonClose");
  EXPECT_TRUE(Lua("return restarts").To<bool>());
}
