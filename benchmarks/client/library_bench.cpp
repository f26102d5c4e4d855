#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "client/media/library/museum_window.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "tools/live/live_game.hpp"

// Measures the time to open the library, until the end of the frame that shows the player's 200 own
// recordings. Draws nothing. Reads all files in a first opening, then returns the fastest of 5 openings.
BENCH(own_recordings_open, "ms") {
  const auto home = std::filesystem::temp_directory_path() / Format("library_bench_{0}", getpid());
  double best = 1e9;
  {
    LiveGame game({.home = home});
    for (int i = 0; i < 200; ++i) {
      constexpr int kMinute = 60, kFirst = 1798000000;
      DanceRecorder danced;
      danced.Load(Bytes(*Files::Read("content/recordings/noor-20026-3.replay")));
      danced.roomInfo->self = game.usersn;
      danced.roomInfo->date = kFirst + i * kMinute;
      if (!danced.Save()) throw std::runtime_error("a recording cannot be saved");
    }
    game.Seconds(1);
    for (int round = 0; round < 6; ++round) {
      MuseumWindow::curTabState = MuseumWindow::Mine;
      auto open = [] {
        constexpr double kFrame = 1.0 / 60;
        Qm::UIManager::OpenWindow("MuseumWindow");
        World::Frame(kFrame);  // raises the event of the selected tab, which fills the list
      };
      const double seconds = SecondsOf(open, 1);
      const auto list = Qm::UIManager::GetWindow<MuseumWindow>()->tableScrollView;
      if (list->totalcellnum != 200) throw std::runtime_error("the list is not there");
      if (round) best = std::min(best, seconds);
      game.Seconds(0.5);
      Qm::UIManager::ReturnOpenWindow();
      game.Frames(10);
    }
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return 1000 * best;
}
