#include "benchmarks/bench.hpp"
#include "client/core/dir_container.hpp"
#include "client/karaoke/export/audio_share_tool.hpp"
#include "engine/device/files.hpp"
#include "tests/client/karaoke/sung_recording.hpp"
#include "tools/live/live_game.hpp"

// Exports a recorded song of 83 seconds to MP3, which includes fetching and decoding the accompaniment.
// Returns the seconds of song per second of the fastest of 3 exports.
BENCH(song_export, "x") {
  constexpr int kSeconds = 83;
  std::filesystem::remove_all("build/home/export_bench");
  double seconds = 0;
  {
    LiveGame game({.home = "build/home/export_bench"});
    const std::string museum = DirContainer::Instance().museum();
    SungRecording(0, kSeconds, kSeconds).Save(museum + "/sung.replay");
    seconds = SecondsOf(
        [&] {
          AudioShareTool::getInstance()->StartConver(museum + "/sung.replay", Qm::MEDIA_TYPE::MEDIA_KTV,
                                                     "Paper Boats");
          game.Until("the export", [] { return !AudioShareTool::Ins; }, 3000);
          Files::Delete(museum + "/" + Files::List(museum, ".mp3").at(0));
        },
        3);
  }
  Time::UseSystemClock();
  return kSeconds / seconds;
}
