#include <cmath>
#include <random>

#include "benchmarks/bench.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/sound/stand_in_card.hpp"

// Returns the largest difference between a song's reported position and the sample that
// the sound card plays at that moment. The song plays for four minutes with uneven
// frames, a pause and a frame of 200 ms. The simulated sound card plays at constant
// speed, but requests blocks up to 4 ms early or late. The clip's samples are numbered.
BENCH(music_position_error, "ms") {
  constexpr int kFrames = 5 * 60 * Sound::kRate, kBlock = 512, kPauseAt = 3000, kGoOnAt = 3300,
                kStallAt = 5000;
  constexpr double kUneven = 0.004, kBlockSeconds = double(kBlock) / Sound::kRate;
  constexpr float kWhole = 1 << 24;
  auto clip = AudioClip::Create("counted", kFrames, 1, Sound::kRate);
  std::vector<float> numbers(kFrames);
  for (std::size_t i = 0; i < numbers.size(); ++i) numbers[i] = static_cast<float>(i + 1) / kWhole;
  clip->Write(0, numbers);
  StandInCard card;
  auto* song = (new Node("Song"))->Add<AudioSource>();
  song->clip = clip;
  song->Play();

  std::mt19937 chance(1);
  auto between = [&](double low, double high) { return std::uniform_real_distribution(low, high)(chance); };
  std::vector<float> played;
  std::vector<std::pair<double, double>> claims;  // time and reported position, in seconds
  double frame = 0, asks = 0;
  for (int step = 0, blocks = 0; song->Time() < 4 * 60; ++step) {
    frame += step == kStallAt ? 0.2 : between(0.025, 0.045);
    for (; asks < frame; asks = ++blocks * kBlockSeconds + between(-kUneven, kUneven)) {
      card.now = asks;
      const auto block = card.Ask(kBlock);
      for (std::size_t i = 0; i < block.size(); i += 2) played.push_back(block[i]);
    }
    card.now = frame;
    if (step == kPauseAt) song->Pause();
    if (step == kGoOnAt) song->Play();
    if (song->IsPlaying()) claims.emplace_back(frame, song->Time());
  }
  double worst = 0;
  for (auto [when, position] : claims)
    if (auto at = static_cast<std::size_t>(when * Sound::kRate); at < played.size() && played[at] > 0)
      worst = std::max(worst, std::abs(position - played[at] * kWhole / Sound::kRate) * 1000);
  DestroyNow(song->node);
  FinishDestroyed();
  return worst;
}
