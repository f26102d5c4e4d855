/*
 * Collects the processor time of each frame, then sorts them to pick a high percentile.
 */
#include "benchmarks/client/slow_frame.hpp"

#include "benchmarks/drawing.hpp"
#include "engine/objects/world.hpp"

double SlowFrame(Player& game, const std::function<bool()>& runs) {
  constexpr double kFrame = 1.0 / 60;
  std::vector<double> frames;
  while (runs()) {
    game.eachFrame(kFrame);
    frames.push_back(ThreadMilliseconds([] { World::Frame(kFrame); }));
  }
  std::ranges::sort(frames);
  // Of 200 frames, takes index 198; throws if none ran.
  return frames.at(frames.size() * 99 / 100);
}
