#include <cmath>
#include <random>

#include "benchmarks/bench.hpp"
#include "engine/sound/audio_source.hpp"

// Where a song says that it is, against the samples that really came out: the largest difference in four
// minutes of uneven frames, with a pause and a standstill of 200 ms. Each frame of the clip tells its own
// number.
BENCH(music_position_error, "ms") {
  constexpr int kFrames = 5 * 60 * Sound::kRate;
  auto clip = AudioClip::Create("counted", kFrames, 1, Sound::kRate);
  std::vector<float> numbers(kFrames);
  for (std::size_t i = 0; i < numbers.size(); ++i) numbers[i] = static_cast<float>(i + 1) / (1 << 24);
  clip->Write(0, numbers);
  auto* song = (new Node("Song"))->Add<AudioSource>();
  song->clip = clip;
  song->Play();
  std::mt19937 chance(1);
  double worst = 0;
  for (int step = 0; song->Time() < 4 * 60; ++step) {
    if (step == 3000) song->Pause(), Sound::RenderSeconds(10), song->Play();
    double seconds = step == 5000 ? 0.2 : std::uniform_real_distribution(0.025, 0.045)(chance);
    auto heard = Sound::RenderSeconds(seconds);
    double last = heard[heard.size() - 2] * (1 << 24);
    worst = std::max(worst, std::abs(song->Time() - last / Sound::kRate) * 1000);
  }
  DestroyNow(song->node);
  FinishDestroyed();
  return worst;
}
