// Tests the parts that record, encode, decode and play voices.
#include "client/app/application.hpp"
#include "client/karaoke/voice/delay_probe.hpp"
#include "client/karaoke/voice/play_audio_data.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/model/voice/record_permission.hpp"
#include "engine/sound/microphone.hpp"
#include "tests/client/playing.hpp"

namespace {

constexpr int kRate = AudioTool::kRate;

std::shared_ptr<AudioClip> ConstantClip(float level) {
  auto clip = AudioClip::Create("steady", kRate, 1, kRate);
  clip->Write(0, std::vector(kRate, level));
  return clip;
}

// Samples are 16 bits wide, hence 2 * samples bytes. The buffer is cut to the length that
// EncodeAudio returns, so input it refuses yields an empty result.
Bytes EncodeSilence(int samples) {
  Bytes block(AudioTool::msMaxBufferLength, '\0');
  int size = 2 * samples;
  block.resize(AudioTool::EncodeAudio(Bytes(size, '\0'), size, block));
  return block;
}

struct Voices : Playing {
  ~Voices() override { Microphone::StandIn(nullptr); }
};

}  // namespace

// One entry in heard can join several blocks. Blocks 0 and 2 give {0, 3000, 2000}: the span covers
// the missing block, but only 2000 samples are played. After Join nothing more may play, so 7 and
// 8 have no entry.
TEST(VoiceWorker, BlocksPlayOnceInOrderAndAJumpStartsANewStream) {
  AudioTool::Init();
  const Bytes block = EncodeSilence(1000);
  const int size = static_cast<int>(block.size());
  std::vector<std::array<int, 3>> heard;  // begin, end and samples of each part played
  AudioTranscodeThread worker(false);
  worker.mMaxWaiteDataTimes = 2;
  worker.Start(
      [&](const Bytes&, int bytes, int, int begin, int end) { heard.push_back({begin, end, bytes / 4}); },
      nullptr);
  auto put = [&](std::initializer_list<int> numbers) {
    // The byte position grows with n, while the times repeat every 1000 blocks. Block 5'000'000
    // thus lies far ahead but begins at sample 0, which gives {0, 2000, 2000}.
    for (int n : numbers) worker.AppendData(block, size, n * size, n % 1000 * 1000, n % 1000 * 1000 + 1000);
    AudioTranscodeThread::WaitForAll();
  };
  put({0, 2});                  // block 1 is missing
  put({1, 4, 3});               // block 1 comes too late, 4 and 3 are swapped
  put({5, 5});                  // block 5 comes twice
  put({5'000'000, 5'000'001});  // a jump, whose gap is not padded
  put({6});                     // the stream before the jump continues
  worker.Join();
  put({7, 8});
  EXPECT_EQ(
      heard,
      (decltype(heard){
          {0, 3000, 2000}, {3000, 5000, 2000}, {5000, 6000, 1000}, {0, 2000, 2000}, {6000, 7000, 1000}}));
}

TEST(VoiceWorker, RejectsPacketsThatDecodeToTooMuchVoice) {
  AudioTool::Init();
  // This many samples fill msMaxBufferLength bytes, the most that one call encodes. Each block is
  // valid alone, but forty in a row decode to forty times that.
  const Bytes silence = EncodeSilence(AudioTool::msMaxBufferLength / 2);
  Bytes many;
  for (int i = 0; i < 40; ++i) many += silence;
  int size = static_cast<int>(many.size()), result = 0;
  ExpectErrors("too much voice");
  EXPECT_FALSE(AudioTool::DecodeAudio(many, size, result));
  EXPECT_EQ(EncodeSilence(AudioTool::msMaxBufferLength / 2 + 1), "");
}

TEST(DelayProbe, RatesTheConnectionByLossAndDelay) {
  struct Case {
    int sent;
    std::vector<double> delays;
    int level;
  };
  // Without echoes, five probes are too few for a bad rating, and six give level 2. Seven echoes
  // for eight probes are a loss of 12.5%, level 1. A delay of 3 seconds counts when it comes last,
  // but not when five quick echoes follow it.
  for (auto& one :
       {Case{5, {}, 0}, Case{6, {}, 2}, Case{8, std::vector(7, 0.0), 1}, Case{5, {.05, .05, .05, .05, .4}, 1},
        Case{6, {.05, .05, .05, .05, .4, 3}, 2}, Case{6, {3, 0, 0, 0, 0, 0}, 0}}) {
    DelayProbe probe, stranger;
    Bytes sent;
    for (int i = 0; i < one.sent; ++i) sent = probe.Next(7, 100);
    for (double delay : one.delays) probe.RecordEcho(sent, 100 + delay);
    probe.RecordEcho(stranger.Next(8, 0), 100);
    EXPECT_EQ(probe.Level(), one.level) << one.sent;
  }
}

TEST(MicRecord, SamplesAreClampedAndTheirLoudnessIsMeasured) {
  Bytes pcm(8, '\0');
  float loudness = 0;
  // Full scale is 32767, stored low byte first, so 0.5 becomes 16383, or ff 3f. The 1.5 is clamped
  // in the samples but enters the loudness whole: 1 + 1 + 0.5 + 1.5 = 4.
  EXPECT_EQ(MicRecord::GetClipData({1, -1, 0.5f, 1.5f}, 0, 4, pcm, 0, loudness), 8);
  EXPECT_EQ(pcm, Bytes("\xff\x7f\x01\x80\xff\x3f\xff\x7f"));
  EXPECT_FLOAT_EQ(loudness, kRate / 4 * 0.03f * 4);
  EXPECT_EQ(MicRecord::GetClipData({1, 1}, 0, 2, pcm, 3, loudness), -1);
}

TEST_F(Voices, ClosingTheGameEndsARecording) {
  Microphone::StandIn(ConstantClip(0.1f));
  const auto clip = Microphone::Start({}, true, 1, kRate);
  Seconds(0.1);
  ASSERT_TRUE(Microphone::IsRecording());
  Application::Stop();
  EXPECT_FALSE(Microphone::IsRecording());
}

TEST_F(Voices, RecordingNeedsPermissionAndAStopCancelsAStart) {
  int allowed = 0;
  auto ask = [&] {
    RecordPermission::Instance().Auth([&] { ++allowed; });
    Seconds(1);
  };
  Seconds(4);  // until the microphone check ends
  Microphone::StandIn(ConstantClip(0.1f), false);
  RecordPermission::Instance()._authType = RecordPermission::AuthType::UNKnown;
  ask();
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  EXPECT_EQ(allowed, 0);
  Microphone::StandIn(ConstantClip(0.1f));
  ask();
  EXPECT_EQ(allowed, 1);

  MicRecord* microphone = MicRecord::Init();
  // StopRecord comes while this start is still pending, so the callback, which would fail the
  // test, must not run.
  EXPECT_TRUE(microphone->StartRecord([] { FAIL(); }, nullptr, nullptr));
  EXPECT_FALSE(microphone->StartRecord(nullptr, nullptr, nullptr));
  microphone->StopRecord();
  Seconds(0.2);
  EXPECT_FALSE(Microphone::IsRecording());

  int samples = 0, bytes = 0;
  microphone->StartRecord(nullptr, nullptr, [&](const Bytes&, int length, int pos, int begin, int end) {
    EXPECT_EQ(std::exchange(samples, end), begin);
    EXPECT_EQ(std::exchange(bytes, pos + length), pos);
  });
  Seconds(3);  // longer than the device's clip, which wraps around
  microphone->StopAndSettle();
  EXPECT_NEAR(samples, 3 * kRate, kRate / 10);
}

TEST_F(Voices, AReconnectedMicrophoneContinuesInTime) {
  Seconds(4);  // until the microphone check ends
  Microphone::StandIn(ConstantClip(0.1f));
  MicRecord* microphone = MicRecord::Init();
  int samples = 0;
  ASSERT_TRUE(
      microphone->StartRecord(nullptr, nullptr, [&](auto&, int, int, int, int end) { samples = end; }));
  Seconds(2);
  // Time goes on while the microphone is gone: 2 + 5 + 4 = 11 seconds are expected, not the 6 that
  // had sound.
  Microphone::StandIn(nullptr);
  Seconds(5);
  Microphone::StandIn(ConstantClip(0.1f));
  Seconds(4);
  microphone->StopAndSettle();
  EXPECT_NEAR(samples, 11 * kRate, kRate / 5);
}

TEST_F(Voices, VoicePlaybackStartsAtTheTwentiethBlockAndPlaysAll) {
  constexpr int kBlock = kRate / 10, kFirst = 7 * kRate;  // so late that playback passes the clip's end
  PlayAudioData* player = PlayAudioData::Init();
  int starts = 0;
  player->StartPlay([&] { ++starts; });
  auto give = [&](int from, int count) {
    for (int i = 0; i < count; ++i)
      player->PlayClipData(Bytes(4 * kBlock, '\x20'), 4 * kBlock, from + i * kBlock, from + (i + 1) * kBlock);
    Frames(5);
  };
  // Nineteen blocks do not start playback; the next call brings the twentieth. All 40 cover the
  // seconds 7 to 11, and PlayedSamples includes the 7 before the first block.
  give(kFirst, 19);
  EXPECT_EQ(starts, 0);
  give(kFirst + 19 * kBlock, 21);
  EXPECT_EQ(starts, 1);
  player->StopPlay();
  Until("its end", [&] { return player->m_PlayFinish; });
  EXPECT_NEAR(player->PlayedSamples(), kFirst + 40 * kBlock, kRate / 20);

  // A block far ahead must not displace valid ones.
  player->StartPlay([&] { ++starts; });
  // This block ends exactly at INT_MAX, so the sum in give does not overflow.
  give(INT_MAX - kBlock, 1);
  give(0, 20);
  EXPECT_EQ(starts, 2);
  EXPECT_LT(player->PlayedSamples(), kRate);
}
