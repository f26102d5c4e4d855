/*
 * Runs song exports to their end, with damaged input and with early cancellation, while the main
 * thread uses the same codec and clip. The workers report their end through a callback, which
 * MainRunning on the main thread gives the chance to run. Whatever happens, no partial file may
 * remain.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "client/karaoke/export/export_workers.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_clip.hpp"

namespace {

constexpr int kRate = AudioTool::kRate, kSeconds = 2, kFrame = kRate / 4;

// Two seconds in quarter-second pieces make eight frames, whose begin and end count samples.
std::vector<ExportWorkers::VoiceFrame> MakeVoiceFrames() {
  std::vector<ExportWorkers::VoiceFrame> frames;
  for (int begin = 0; begin < kSeconds * kRate; begin += kFrame) {
    int size = 2 * kFrame;
    Bytes aac(std::string(size, 0));
    const int length = AudioTool::EncodeAudio(Bytes(std::string(size, 9)), size, aac);
    frames.push_back({aac, length, begin, begin + kFrame});
  }
  return frames;
}

}  // namespace

// During the export, the main thread keeps using the same codec and clip, as playback does.
TEST(Threads, AnExportFinishesFailsOrIsCancelledCleanly) {
  namespace fs = std::filesystem;
  // The process id keeps test runs at the same time out of each other's folder.
  const fs::path folder = fs::temp_directory_path() / ("export_test_" + std::to_string(getpid()));
  ASSERT_TRUE(AudioTool::Init());
  const auto hum = MakeVoiceFrames();
  const auto music = AudioClip::Create("music", kSeconds * kRate, 2, kRate);
  constexpr int kToItsEnd = INT32_MAX;
  struct Case {
    int frames;
    bool isDamaged;
  };
  for (auto [frames, isDamaged] :
       {Case{kToItsEnd, false}, {kToItsEnd, true}, {0, false}, {2, false}, {8, false}}) {
    fs::create_directories(folder);
    std::vector<bool> ends;
    {
      std::atomic<int> progress = 0;
      ExportWorkers workers(folder / "song.mp3", progress, [&](bool isWhole) { ends.push_back(isWhole); });
      auto voice = hum;
      // Only the last frame is damaged, so the workers have good ones to handle before the
      // failure.
      if (isDamaged) voice.back().begin = -1;
      workers.AddVoice(voice, kSeconds);
      workers.AddAccompaniment(music);
      for (int frame = 0; frame < frames && ends.empty(); ++frame) {
        int length = hum[0].length, size = 0;
        AudioTool::DecodeAudio(hum[0].aac, length, size);
        music->Write(0, {0.1f, 0.1f});
        std::this_thread::sleep_for(std::chrono::milliseconds(1));  // lets the worker threads use the codec
        workers.MainRunning();
        World::Frame(0.01);
      }
    }
    // A cancelled export may have finished just in time, so its result is left open.
    if (frames == kToItsEnd) {
      EXPECT_EQ(ends, std::vector{!isDamaged});
      EXPECT_EQ(fs::exists(folder / "song.mp3"), !isDamaged);
    }
    EXPECT_FALSE(fs::exists(folder / "song.mp3.part"));
    fs::remove_all(folder);
  }
  World::Clear();
}
