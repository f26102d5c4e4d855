#include <gtest/gtest.h>

#include "client/karaoke/voice/decoded_blocks.hpp"
#include "client/karaoke/voice/delay_probe.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "client/model/voice/mic_record.hpp"
#include "engine/base/time.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/microphone.hpp"

// Records, encodes and decodes voice while both worker threads stop and restart.
TEST(Threads, VoiceKeepsFlowingWhileItsWorkersRestart) {
  auto hum = AudioClip::Create("hum", AudioTool::kRate, 1, AudioTool::kRate);
  hum->Write(0, std::vector(AudioTool::kRate, 0.2f));
  Microphone::StandIn(hum);
  ASSERT_TRUE(AudioTool::Init());
  DecodedBlocks blocks;
  DelayProbe probe;
  const Bytes echo = probe.Next(7, 0);
  AudioTranscodeThread decoder(false);
  int heard = 0;
  for (int song = 0; song < 6; ++song) {
    decoder.Start([&](const Bytes& pcm, int, int, int begin, int end) { blocks.Push({pcm, begin, end}); },
                  nullptr);
    MicRecord* microphone = MicRecord::Init();
    microphone->StartRecord(nullptr, nullptr, [&](const Bytes& aac, int length, int pos, int begin, int end) {
      probe.RecordEcho(echo, 0);
      decoder.AppendData(aac, length, pos, begin, end);
    });
    for (int frame = 0; frame < 20; ++frame) {
      Time::Turn(0.04);
      World::Frame(0.04);
      probe.Level();
      if (frame == 10) AudioTranscodeThread::WaitForAll();
      // Songs 1, 3 and 5 close the decoder while the recorder still runs, the others leave it
      // open, so Start is called in both states.
      if (frame == 15 && song % 2) decoder.Close();
      while (blocks.Pop()) ++heard;
    }
    Destroy(microphone->node);
    World::Frame(0.01);
    EXPECT_FALSE(Microphone::IsRecording());
  }
  decoder.Join();
  EXPECT_GE(heard, 6);
  Microphone::StandIn(nullptr);
  Time::UseSystemClock();
  World::Clear();
}
