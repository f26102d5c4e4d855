#include "engine/sound/sound.hpp"

#include <SDL.h>
#include <gtest/gtest.h>

#include <complex>
#include <fstream>
#include <numbers>
#include <random>

#include "engine/base/random.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/sound/codecs.hpp"
#include "engine/sound/heard_clock.hpp"
#include "engine/sound/microphone.hpp"
#include "engine/sound/native_codecs.hpp"
#include "engine/sound/sound_pool.hpp"
#include "engine/sound/stand_in_card.hpp"
#include "tests/engine/data/mutated.hpp"
#include "tests/errors.hpp"

namespace {

constexpr int kRate = Sound::kRate;

// The phase is reduced to a fraction of one turn before the sine is taken, because a float sine of
// a large angle loses precision towards the end of a long clip. The peak is 0.5, the value that
// later amplitude checks compare with.
std::shared_ptr<AudioClip> MakeTone(float hertz, double seconds, int rate = kRate) {
  auto clip = AudioClip::Create("tone", static_cast<int>(seconds * rate), 1, rate);
  std::vector<float> samples(static_cast<std::size_t>(clip->Frames()));
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] = 0.5f * std::sin(2 * std::numbers::pi_v<float> *
                                 std::fmod(hertz * static_cast<float>(i) / static_cast<float>(rate), 1.0f));
  clip->Write(0, samples);
  return clip;
}

// A file that can't be opened gives an empty string, not an error. Binary mode keeps the bytes of
// compressed sound unchanged on every platform.
std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return std::string(std::istreambuf_iterator<char>(file), {});
}

// Returns the amplitude of a frequency between `from` and `to` seconds.
double AmplitudeOf(const std::vector<float>& heard, double hertz, double from, double to) {
  // Correlates the left ear with a rotating unit vector of the wanted frequency. Other frequencies
  // cancel out over the window, while a sine of amplitude A adds up to A / 2 per frame, hence the
  // factor 2 at the end. The window must not be empty and should span many periods.
  std::complex<double> sum = 0;
  auto begin = static_cast<std::size_t>(from * kRate),
       end = std::min(static_cast<std::size_t>(to * kRate), heard.size() / 2);
  for (std::size_t i = begin; i < end; ++i)
    sum += std::polar<double>(1, -2 * std::numbers::pi * hertz * static_cast<double>(i) / kRate) *
           double{heard[2 * i]};
  return 2 * std::abs(sum) / static_cast<double>(end - begin);
}

// A clip whose samples are frame numbers.
std::shared_ptr<AudioClip> MakeCountingClip(int frames) {
  auto clip = AudioClip::Create("counted", frames, 1, kRate);
  std::vector<float> samples(static_cast<std::size_t>(frames));
  // Frame i is stored as (i + 1) / 2^24. The one added tells frame 0 from silence, and a float
  // holds whole multiples of 2^-24 up to 1 exactly, so the number survives as long as the volume
  // is full and nothing is resampled.
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<float>(i + 1) / (1 << 24);
  clip->Write(0, samples);
  return clip;
}
// Reads the left sample of the last stereo frame and reverses the counting clip's formula. Silence
// is 0 and therefore gives -1.
int LastFrameHeard(const std::vector<float>& heard) {
  return static_cast<int>(std::lround(heard[heard.size() - 2] * (1 << 24))) - 1;
}

class SoundTest : public testing::Test {
 protected:
  ~SoundTest() override {
    World::Clear();
    Microphone::StandIn(nullptr);
  }
  AudioSource* source = (new Node("Source"))->Add<AudioSource>();
};

}  // namespace

TEST_F(SoundTest, ReportsItsPositionToTheSample) {
  source->clip = MakeCountingClip(3 * kRate);
  source->Play();
  // Rendering kRate frames plays frames 0 to kRate - 1, while Frame() gives the next one to be
  // played.
  EXPECT_EQ(LastFrameHeard(Sound::Render(kRate)), kRate - 1);
  EXPECT_EQ(source->Frame(), kRate);
  source->Pause();
  EXPECT_EQ(LastFrameHeard(Sound::Render(1000)), -1) << "silence";
  EXPECT_FALSE(source->IsPlaying());
  EXPECT_EQ(source->Time(), 1);
  source->Play();
  // Playback resumes where it was paused: 777 frames from frame kRate on end with kRate + 776. The
  // 1000 silent frames in between did not count.
  EXPECT_EQ(LastFrameHeard(Sound::Render(777)), kRate + 776);
  source->SetTime(2.5);
  constexpr int kAfterFading = 200;  // newer sound libraries fade out the old position first
  EXPECT_EQ(LastFrameHeard(Sound::Render(kAfterFading)), kRate * 5 / 2 + kAfterFading - 1);

  // Less than half a second of the three is left, so this second runs past the end. The position
  // then stays at the clip's length instead of going back to 0.
  Sound::Render(kRate);
  EXPECT_FALSE(source->IsPlaying()) << "it came to its end";
  EXPECT_EQ(source->Frame(), 3 * kRate);
  source->loop = true;
  source->Play();
  // Playing again after the end starts from the beginning. Four seconds of a looping three-second
  // clip end one second into the second round.
  EXPECT_EQ(LastFrameHeard(Sound::Render(4 * kRate)), kRate - 1);
  EXPECT_EQ(source->Frame(), kRate);
}

// The position must be kept although the clip's length is still unknown, and a file that doesn't
// exist ensures that it can't become known.
TEST_F(SoundTest, ThePositionCanBeSetBeforeTheClipHasLoaded) {
  ExpectErrors("nothing.mp3");
  source->clip = AudioClip::FromAddress("file:///nothing.mp3");
  source->Play();
  source->SetFrame(500);
  EXPECT_EQ(source->Frame(), 500);
  source->clip->LoadNow();  // loads now, so that the error is logged within this test
}

TEST_F(SoundTest, AdvancesWithTheWorldsFrames) {
  source->clip = MakeCountingClip(kRate);
  source->Play();
  World::Frame(0);
  // Without an open card the frame times drive playback: 15 frames of 1/30 s make 0.5 s.
  for (int i = 0; i < 15; ++i) World::Frame(1.0 / 30);
  EXPECT_NEAR(source->Time(), 0.5, 0.0001);
  source->volume = 0;
  // The source is now at about 0.6 s of a one-second clip, so the silence comes from the volume
  // and not from the clip's end.
  World::Frame(0.1);
  EXPECT_EQ(LastFrameHeard(Sound::Render(500)), -1);
  source->node->SetActive(false);
  EXPECT_FALSE(source->IsPlaying());
}

TEST_F(SoundTest, AdvancesOnlyWithTheSoundCardWhenOneIsOpen) {
  // SDL's dummy driver takes sound at roughly the real pace without any hardware, so this also
  // runs on machines that have no card.
  SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
  ASSERT_TRUE(Sound::Open());
  source->clip = MakeCountingClip(30 * kRate);
  source->Play();
  double before = 0;
  // Polls without sleeping, so that even a tiny step backwards between two readings would be
  // noticed.
  while (before < 0.1) {
    double now = source->Time();
    ASSERT_GE(now, before);
    before = now;
  }
  // A frame of 4 s would push the position past 3 s if frame times still counted. The clip lasts
  // 30 s, so its end can't hide that.
  World::Frame(4);
  EXPECT_LT(source->Time(), 3) << "the card alone moves the sound";
  Sound::Pause(true);
  double still = -1;  // after a pause, the sound card first finishes its buffer
  // Waits until two readings 60 ms apart agree, for at most 50 * 60 ms = 3 s. Starting from -1
  // forces at least one round.
  for (int tries = 0; tries < 50 && source->Time() != still; ++tries) {
    still = source->Time();
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
  }
  EXPECT_EQ(source->Time(), still);
  Sound::Pause(false);
  Sound::Close();
}

TEST_F(SoundTest, AMissingSoundCardIsLoggedOnce) {
  ExpectErrors("No sound");
  // SDL counts how often a subsystem was initialised, so a single quit may leave it running. The
  // loop goes on until the count is zero.
  auto quitAudio = [] {
    while (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  };
  quitAudio();
  // Naming a driver and a device that doesn't exist makes opening fail even on a machine with a
  // working card.
  SDL_setenv("SDL_AUDIODRIVER", "alsa", 1);
  SDL_setenv("AUDIODEV", "no such card", 1);
  testing::internal::CaptureStderr();
  // Passes on errors alone, so that the captured text holds no lesser messages and its line breaks
  // count the errors. The earlier sink is put back before the checks.
  auto before = SetLogSink([](LogLevel level, std::string_view text) {
    if (level == LogLevel::Error) std::cerr << text << '\n';
  });
  EXPECT_FALSE(Sound::Open());
  SetLogSink(before);
  const std::string said = testing::internal::GetCapturedStderr();
  EXPECT_TRUE(said.starts_with("No sound: ") && std::ranges::count(said, '\n') == 1) << said;
  unsetenv("AUDIODEV");
  // Leaves the audio subsystem shut down, so that a later test initialises it anew with the driver
  // it chooses.
  quitAudio();
}

TEST_F(SoundTest, StoppingALostMicrophoneDoesNotAffectTheSoundCard) {
  SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
  ASSERT_TRUE(Microphone::Start("", true, 1, kRate));
  // The loop that follows takes the audio subsystem away from both the microphone and the card, as
  // if the devices were lost while in use.
  ASSERT_TRUE(Sound::Open());
  while (SDL_WasInit(SDL_INIT_AUDIO)) SDL_QuitSubSystem(SDL_INIT_AUDIO);
  World::Frame(0);
  Microphone::Stop();
  source->clip = MakeCountingClip(kRate);
  source->Play();
  // Waits up to 100 * 0.1 s = 10 s for the position to leave zero, which shows that the card plays
  // again after the microphone was stopped.
  for (int tries = 0; tries < 100 && !source->Time(); ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  EXPECT_GT(source->Time(), 0);
  Sound::Close();
}

// Real time and sound blocks arrive out of step here: the clock moves by a random 0 to 30 ms, then
// two blocks of 512 frames are requested. The fixed seed repeats the same sequence on every run,
// and the rate of 32,000 also covers clips that must be resampled.
TEST_F(SoundTest, ASongNeverJumpsBackWhenTheSoundCardIsLate) {
  std::mt19937 chance(5);
  std::uniform_real_distribution<double> pause(0, 0.03);
  for (int rate : {kRate, 32'000}) {
    StandInCard card;
    source->clip = MakeTone(440, 20, rate);
    source->Play();
    for (double before = 0; before < 10;) {
      card.now += pause(chance);
      // The position is read once after the clock moved and once after a block was delivered with
      // the clock standing still, since either step could make it jump back.
      for (int i = 0; i < 2; ++i) {
        double now = source->Time();
        ASSERT_GE(now, before) << rate;
        before = now;
        card.Ask(512);
      }
    }
    source->Stop();
  }
}

// Feeds the clock 240 s of blocks that are requested up to 4 ms late, and reads it every 1.3 ms as
// a game would. The time heard must never fall, even across the stall, and must stay closer to the
// ideal than the requests themselves do.
TEST(HeardClock, RunsEvenlyThroughUnevenBlocks) {
  HeardClock clock;
  constexpr double kBlock = 512.0 / kRate;
  std::mt19937 chance(5);
  double worst = 0, before = 0, now = 0, late = 0;
  for (int block = 0; block < 240 / kBlock; ++block) {
    if (block == 10'000) late += 0.2;  // simulates a machine that stalls for 0.2 s
    double asked = block * kBlock + late + std::uniform_real_distribution(0.0, 0.004)(chance);
    for (; now < asked; now += 0.0013) {
      double heard = clock.At(now);
      EXPECT_GE(heard, before);
      before = heard;
      // Leaves out the first 300 blocks and those from 10,000 to 10,300, in which the clock may
      // still be adapting to the start or to the stall.
      bool settled = block > 300 && std::abs(block - 10'150) > 150;
      // A block is requested 0 to 4 ms late, 2 ms on average. An even clock therefore runs behind
      // the present by that average plus the stall so far.
      if (settled) worst = std::max(worst, std::abs(heard - (now - late - 0.002)));
    }
    clock.AddBlock(asked, block * kBlock, kBlock);
  }
  EXPECT_LT(worst, 0.002);
}

TEST_F(SoundTest, ARecordedToneSurvivesTheCodecWithoutDelay) {
  Microphone::StandIn(MakeTone(440, 1));
  auto recorded = Microphone::Start("", true, 2, kRate);
  // Start only requests the recording. It begins once time passes, here through rendering.
  EXPECT_FALSE(Microphone::IsRecording());
  Sound::RenderSeconds(1);
  ASSERT_TRUE(Microphone::IsRecording());
  EXPECT_EQ(Microphone::Position(), kRate);
  Microphone::Stop();

  std::vector<float> samples(kRate);
  ASSERT_TRUE(recorded->Read(0, samples));
  ASSERT_TRUE(InitAAC(kRate, 1));
  std::string encoded;
  // Encodes four parts of a quarter second each and replaces the second with zero bytes, which
  // must not spoil the parts after it.
  for (std::size_t from = 0; from < samples.size(); from += kRate / 4) {
    std::string part;
    for (std::size_t i = from; i < from + kRate / 4; ++i) {
      auto value = static_cast<std::int16_t>(samples[i] * 32767);
      part.append(reinterpret_cast<char*>(&value), 2);
    }
    if (from == kRate / 4)
      encoded += std::string(300, '\0');  // simulates a lost part
    else
      encoded += EncodeAAC(part);
  }
  EXPECT_LT(encoded.size(), 12'000u);
  std::string decoded = DecodeAAC(encoded).value();
  // Three of the four parts survive, at 4 bytes a frame: two channels of 16 bits. The lost part
  // adds no samples, so the rest moves up and the sound lasts 0.75 s.
  ASSERT_EQ(decoded.size(), 4u * 3 * (kRate / 4)) << "as many samples as went in, for two ears";

  std::vector<float> again(decoded.size() / 2);
  for (std::size_t i = 0; i < again.size(); ++i)
    again[i] = static_cast<float>(reinterpret_cast<std::int16_t*>(decoded.data())[i]) / 32767;
  source->clip = AudioClip::Create("voice", static_cast<int>(again.size() / 2), 2, kRate);
  source->clip->Write(0, again);
  Sound::RenderSeconds(0.1);
  source->Play();
  auto heard = Sound::RenderSeconds(1);
  // The first window covers the part before the gap, the second the two parts after it, and the
  // last the silence after 0.75 s.
  EXPECT_NEAR(AmplitudeOf(heard, 440, 0, 0.25), 0.5, 0.02);
  EXPECT_NEAR(AmplitudeOf(heard, 440, 0.25, 0.75), 0.5, 0.02);
  EXPECT_LT(AmplitudeOf(heard, 440, 0.76, 1), 0.001);
  // The filter adds no delay: a sine starts at zero and rises.
  double error = 0;
  for (std::size_t i = 500; i < 9000; ++i)
    error = std::max(error, std::abs(heard[2 * i] - 0.5 * std::sin(2 * std::numbers::pi * 440 *
                                                                   static_cast<double>(i) / kRate)));
  // Compares sample by sample, because an amplitude alone would not reveal a shift in time. One
  // frame of delay already changes this wave by up to 0.5 * 2 * pi * 440 / kRate.
  EXPECT_LT(error, 0.05);
}

TEST_F(SoundTest, ARefusedMicrophoneRecordsSilence) {
  Microphone::StandIn(MakeTone(440, 1), false);
  std::optional<bool> answer;
  Microphone::AskPermission([&](bool allowed) { answer = allowed; });
  // The answer must not come within the call itself: the optional is still empty here and is
  // filled during the next world frame. The lambda refers to a local variable, so that frame has
  // to run before the test returns.
  EXPECT_FALSE(answer);
  World::Frame(0.01);
  EXPECT_EQ(answer, false);
  // A refusal still yields a clip of full length, 8000 frames for one second, so callers need no
  // special case. An unknown device name gives null instead.
  auto recorded = Microphone::Start("", false, 1, 8000);
  Sound::RenderSeconds(1.1);
  EXPECT_FALSE(Microphone::IsRecording()) << "it is full";
  std::vector<float> samples(8000);
  ASSERT_TRUE(recorded->Read(0, samples));
  EXPECT_EQ(std::count(samples.begin(), samples.end(), 0.0f), 8000);
  EXPECT_EQ(Microphone::Start("nobody's", false, 1, 8000), nullptr);
}

TEST_F(SoundTest, ASettingReplacesAMissingMicrophoneWithAFile) {
  // Uses a settings file in the temporary folder, which keeps the test away from real settings.
  Settings::Open(testing::TempDir() + "microphone.json");
  Settings::SetText("MicrophoneStandIn", "tests/engine/sound/files/tone.ogg");
  ASSERT_EQ(Microphone::Devices().size(), 1u);
  auto recorded = Microphone::Start("", false, 1, kRate);
  ASSERT_TRUE(recorded);
  Sound::RenderSeconds(1.1);
  std::vector<float> samples(kRate);
  ASSERT_TRUE(recorded->Read(0, samples));
  EXPECT_NEAR(*std::max_element(samples.begin(), samples.end()), 0.5f, 0.05f);
  // The setting would otherwise go on supplying a microphone to later tests in the same process.
  Settings::Delete("MicrophoneStandIn");
}

TEST_F(SoundTest, TheMixerChangesPitchAndReverbDuringPlayback) {
  AudioMixer mixer(ReadFile("content/sounds/AudioMixer.mixer"));
  source->clip = MakeTone(440, 3);
  source->group = mixer.FindGroup("voc_pitch");
  ASSERT_TRUE(source->group);
  source->Play();
  // The measuring windows start a little after the sound does, to leave out the moment when the
  // effect sets in.
  auto plain = Sound::RenderSeconds(0.5);
  EXPECT_NEAR(AmplitudeOf(plain, 440, 0.1, 0.5), 0.5, 0.02);

  EXPECT_TRUE(mixer.SetFloat("pitch_pitch", 1.5f));
  // A pitch of 1.5 moves the tone from 440 to 660 Hz. Both are measured, since the old tone must
  // vanish and not merely be joined by the new one.
  auto high = Sound::RenderSeconds(1);
  EXPECT_GT(AmplitudeOf(high, 660, 0.3, 1), 0.35);
  EXPECT_LT(AmplitudeOf(high, 440, 0.3, 1), 0.02);

  source->Stop();
  // Lets the pitched sound die away, so that it doesn't add to the energy measured next.
  Sound::RenderSeconds(1);
  auto energy = [](const std::vector<float>& heard) {
    return std::inner_product(heard.begin(), heard.end(), heard.begin(), 0.0);
  };
  mixer.SetFloat("pitch_pitch", 1);
  // Measures what is still heard in the 0.3 s after the source stops, as a sum of squared samples.
  // The dry run has to come first, because the reverb settings stay in force once they are set.
  auto tail = [&] {
    source->Play();
    Sound::RenderSeconds(0.5);
    source->Stop();
    return energy(Sound::RenderSeconds(0.3));
  };
  double dry = tail();
  mixer.SetFloat("voice_reverbNum_1", 0), mixer.SetFloat("voice_reverbNum_2", 0);
  EXPECT_GT(tail(), dry + 1);
  EXPECT_FALSE(mixer.SetFloat("reverb_nothing", 1));
  EXPECT_THROW(AudioMixer("group a wide"), std::runtime_error);
  ReadMutated(ReadFile("content/sounds/AudioMixer.mixer"),
              [](const std::string& bad) { AudioMixer damaged(bad); });
  Sound::RenderSeconds(5);  // lets the echo fade before the next test
}

TEST_F(SoundTest, AHighPassFilterRemovesLowFrequencies) {
  source->clip = MakeTone(30, 1);
  source->highPass = 100, source->resonance = 2;
  source->Play();
  // The tone of 30 Hz lies below the limit of 100 Hz and must drop from 0.5 to under 0.07. The one
  // of 1000 Hz must pass the same filter at full strength. Only the second half is measured, after
  // the filter has settled.
  EXPECT_LT(AmplitudeOf(Sound::RenderSeconds(1), 30, 0.5, 1), 0.07);
  source->clip = MakeTone(1000, 1);
  source->Play();
  EXPECT_NEAR(AmplitudeOf(Sound::RenderSeconds(1), 1000, 0.5, 1), 0.5, 0.02);
}

TEST_F(SoundTest, SourcesWithARangeFadeWithDistanceToTheListener) {
  auto* ears = new Node("Ears");
  ears->Add<AudioListener>();
  source->clip = MakeTone(440, 1);
  source->loop = true;
  source->range = 10;
  source->node->SetPosition({5, 0, 0});
  source->Play();
  auto heard = Sound::RenderSeconds(0.3);
  // The source is to the right of the ears, so the loudest sample of both channels belongs to the
  // right one. At 5 of a range of 10 the tone's 0.5 falls to a quarter, 0.125.
  double right = std::abs(*std::max_element(heard.begin(), heard.end()));
  EXPECT_NEAR(right, 0.125, 0.01);
  EXPECT_LT(AmplitudeOf(heard, 440, 0.1, 0.3), right / 2) << "the left ear is turned away";
  source->node->SetPosition({50, 0, 0});
  // The new position lies far outside the range. As the source loops, the silence that follows
  // can't be due to the clip's end.
  World::Frame(0.1);
  heard = Sound::RenderSeconds(0.3);
  EXPECT_LT(AmplitudeOf(heard, 440, 0.1, 0.3), 0.001);
}

TEST(SoundPool, KeepsPlayingWhenTooManySoundsStart) {
  ExpectErrors("no sound file");
  SoundPool pool(2);
  // An id of 0 means failure, both for a missing file and for one that holds no sound. Valid ids
  // are above 0.
  EXPECT_EQ(pool.LoadFile("content/sounds/none.mp3"), 0);
  EXPECT_EQ(pool.LoadFile("content/songs/index.json"), 0);
  int id = pool.LoadFile("content/sounds/2000.mp3");
  ASSERT_GT(id, 0);
  // Five starts exceed the pool's size of 2, and something must still be heard.
  for (int i = 0; i < 5; ++i) pool.Play(id, 1);
  auto heard = Sound::RenderSeconds(0.2);
  EXPECT_GT(*std::max_element(heard.begin(), heard.end()), 0.01f);
}

TEST(SoundPool, PlaysASoundBeforeEarlierOnesAreDecoded) {
  const std::string bytes = ReadFile("content/sounds/2000.mp3");
  StandInCard card;
  SoundPool pool(2);
  const int first = pool.Load("first", bytes);
  int last = 0;
  // Queues many sounds ahead of the last one, which must be audible at once all the same.
  for (int i = 0; i < 50; ++i) last = pool.Load("another", bytes);
  pool.Unload(first);
  // Playing an id that was unloaded must do no harm. What is heard comes from the last sound.
  pool.Play(first, 1);
  pool.Play(last, 1);
  EXPECT_GT(std::ranges::max(Sound::RenderSeconds(0.2)), 0.01f);
}

TEST(AudioClip, ASongsFirstBeatIsNotDelayedByDecoding) {
  ExpectErrors("nothing.mp3");
  auto clip = AudioClip::FromBytes("song", ReadFile("content/songs/music/20021.mp3"));
  EXPECT_NEAR(clip->Length(), 83, 1) << "known before all is decoded";
  ASSERT_TRUE(clip->LoadNow());
  // Holds the first 0.2 s in stereo: 2 * kRate / 5 samples are kRate / 5 frames.
  std::vector<float> start(2 * kRate / 5);
  ASSERT_TRUE(clip->Read(0, start));
  std::size_t first = 0;
  while (std::abs(start[first]) < 0.05f) ++first;
  // Dividing by 2 turns interleaved samples into frames. The tolerance of 3 ms is narrow enough to
  // notice a single MP3 frame of extra delay: 1152 samples last 26 ms at 44,100 Hz.
  EXPECT_NEAR(static_cast<double>(first) / 2 / kRate, 0.0605, 0.003) << "the first beat";

  auto missing = AudioClip::FromAddress("file:///nothing.mp3");
  EXPECT_FALSE(missing->LoadNow());
}

TEST(Codecs, WriteMp3) {
  Mp3Writer writer(11025, 2, 11025, 64, 5);
  std::vector<std::int16_t> left(11025), right(11025);
  for (std::size_t i = 0; i < left.size(); ++i)
    left[i] = static_cast<std::int16_t>(8000 * std::sin(static_cast<double>(i) * 0.25));
  std::string file = writer.Write(left.data(), right.data(), left.size());
  file += writer.Finish();
  // One second at 64 kbit/s is 64,000 / 8 = 8000 bytes. The length read back may differ as well,
  // because MP3 pads the sound to whole frames.
  EXPECT_NEAR(static_cast<double>(file.size()), 8000, 1500);
  SoundReader reader(file);
  EXPECT_EQ(reader.Rate(), 11025);
  EXPECT_EQ(reader.Channels(), 2);
  EXPECT_NEAR(static_cast<double>(reader.ReadAll().size()) / 2, 11025, 2500);
}

TEST(Codecs, ReadOggAacAndM4aFiles) {
  for (std::string kind : {"ogg", "aac", "m4a"}) {
    std::string file = ReadFile("tests/engine/sound/files/tone." + kind);
    SoundReader reader(file);
    EXPECT_EQ(reader.Rate(), kRate) << kind;
    auto samples = reader.ReadAll();
    EXPECT_NEAR(static_cast<double>(samples.size()), kRate / 2, 2100) << kind;
    std::vector<float> heard;
    // The files are mono, but AmplitudeOf expects stereo, so each sample is entered twice.
    for (auto sample : samples) heard.insert(heard.end(), 2, static_cast<float>(sample) / 32768);
    EXPECT_NEAR(AmplitudeOf(heard, 440, 0.1, 0.4), 0.5, 0.03) << kind;
    ReadMutated(file, [](const std::string& bad) { SoundReader(bad).ReadAll(); }, 100);
  }
}

TEST(Codecs, SeekingInCompressedSoundGivesTheSameSamples) {
  for (std::string path : {"content/songs/music/20021.mp3", "tests/engine/sound/files/tone.ogg",
                           "tests/engine/sound/files/tone.aac", "tests/engine/sound/files/tone.m4a"}) {
    const std::string file = ReadFile(path);
    const auto all = SoundReader(file).ReadAll();
    SoundReader packed(file);
    const auto channels = packed.Channels(), frames = static_cast<int>(packed.Measure());
    ASSERT_EQ(frames * channels, std::ssize(all)) << path;
    // Compares a part decoded after a seek with the same stretch of the full decoding. An empty
    // part counts as a difference, so a seek that returns nothing can't pass.
    auto differs = [&](int frame) {
      constexpr int kNoise = 500;  // some decoders add random noise, mostly after a seek
      const auto part = packed.From(frame);
      auto is = all.begin() + frame * channels;
      return part.empty() || std::ranges::any_of(part, [&](int s) { return std::abs(s - *is++) > kNoise; });
    };
    for (int i = 0, frame = 0; i < 400; ++i) {  // seeks at random, then forwards, then backwards
      EXPECT_FALSE(differs(frame)) << path << " at " << frame;
      // Each random jump is followed by one step of 3000 frames forwards and two of 7000
      // backwards, kept within the file. The steps also test seeks that begin near the previous
      // position.
      frame = i % 4 == 0 ? Random(0, frames) : std::clamp(frame + (i % 4 == 1 ? 3000 : -7000), 0, frames - 1);
    }
    EXPECT_FALSE(differs(frames - 1) || differs(0)) << path;
  }
}

TEST(Codecs, AFileMayChangeFromStereoToMono) {  // as in joined or damaged files
  std::vector<std::int16_t> wave;
  for (int i = 0; i < kRate; ++i) wave.push_back(static_cast<std::int16_t>(8000 * std::sin(i * 0.1)));
  std::string file;
  for (int channels : {2, 1}) {
    Mp3Writer writer(kRate, channels, kRate, 64, 5);
    file += writer.Write(wave.data(), wave.data(), wave.size()) + writer.Finish();
  }
  SoundReader reader(file);
  const int ears = reader.Channels();  // libraries return the channels of the first or the last part
  const auto samples = reader.ReadAll();
  // The two seconds that were joined must come out nearly whole, at least 1.75 s for each channel.
  ASSERT_GT(std::ssize(samples), ears * 7 * kRate / 4);
  for (int ear = 0; ear < ears; ++ear) {
    int loudest = 0;
    // Looks 1.5 s into the file, the middle of the mono part. The wave repeats about every 63
    // samples, so 100 of them contain a peak near 8000. Each ear must have it.
    for (int i = 0; i < 100; ++i) loudest = std::max<int>(loudest, samples[ears * (3 * kRate / 2 + i) + ear]);
    EXPECT_GT(loudest, 4000);
  }
}

TEST(Codecs, EachVoiceBlockDecodesByItself) {
  VoiceCodec singer(kRate, 1);
  for (std::size_t count : {100u, 1024u, 5000u}) {
    std::vector<std::int16_t> loud(count, 20'000), tone(count);
    for (std::size_t i = 0; i < count; ++i)
      tone[i] = static_cast<std::int16_t>(
          8000 * std::sin(static_cast<double>(i) * 2 * std::numbers::pi * 440 / kRate));
    // Gives the encoder a loud past and drops that block. A new decoder then sees only the second
    // block, so any dependence on the first would show as a large error.
    singer.Encode(loud.data(), count);
    auto heard = VoiceCodec(kRate, 1).Decode(singer.Encode(tone.data(), count));
    ASSERT_EQ(heard.size(), count);
    double off = 0;
    for (std::size_t i = 0; i < count; ++i) off += std::abs(heard[i] - tone[i]);
    EXPECT_LT(off / static_cast<double>(count), 700) << count;
  }
}

// A voice block must fit into one datagram: fragmented ones get lost more often, and some networks drop them.
TEST(Codecs, AVoiceBlockFitsIntoOneDatagram) {
  // An Ethernet packet carries 1500 bytes, and 1400 leaves room for the protocol headers.
  constexpr std::size_t kFits = 1400, kBeat = 700;
  std::minstd_rand random;
  VoiceCodec singer(kRate, 1);
  for (std::size_t length : {kRate * 2 / 15, kRate / 5})  // at 30 frames a second, blocks of both sizes occur
    for (bool isSudden : {false, true}) {
      std::vector<std::int16_t> loud(length);
      // Noise hardly compresses, which makes it a hard case for the size limit. The sudden variant
      // switches between silence and noise every 700 samples. The subtraction wraps around in
      // unsigned arithmetic, and the cast to 16 bits turns the result into -15,000 to 14,999.
      for (std::size_t i = 0; i < length; ++i)
        if (!isSudden || i / kBeat % 2) loud[i] = static_cast<std::int16_t>(random() % 30'000 - 15'000);
      const std::string block = singer.Encode(loud.data(), length);
      EXPECT_LE(block.size(), kFits) << length << isSudden;
      EXPECT_EQ(singer.Decode(block).size(), length);
    }
}

TEST(Codecs, SurviveDamagedSound) {
  auto read = [](const std::string& bad) {
    SoundReader(bad).ReadAll();
    SoundReader packed(bad);
    // Seeks to the last frame and then to about half, a quarter and so on down to frame 0. A
    // length of 0 skips the loop.
    for (auto frames = packed.Measure(); frames > 0; frames /= 2) packed.From(frames - 1);
  };
  ReadMutated(ReadFile("content/sounds/2000.mp3"), read, 150);
  VoiceCodec codec(kRate, 1);
  std::vector<std::int16_t> samples(5000, 1000);
  std::string block = codec.Encode(samples.data(), samples.size());
  // Stray bytes before and between the blocks are skipped, and both blocks of 5000 samples are
  // found. A block that lacks its last byte yields nothing at all.
  EXPECT_EQ(codec.Decode("noise" + block + "\xA5\x7E" + block).size(), 10'000u);
  EXPECT_EQ(codec.Decode(block.substr(0, block.size() - 1)).size(), 0u);
  // A megabyte of repeated false beginnings must yield no samples. The length of 6 is given
  // explicitly because the text contains zero bytes, at which a plain literal would end.
  std::string hostile;
  while (hostile.size() < 1'000'000) hostile += std::string("\xA5\x7E\x01\x01\x00\x00", 6);
  EXPECT_EQ(codec.Decode(hostile).size(), 0u);
}
