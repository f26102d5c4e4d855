#include "server/rooms/tally.hpp"

#include <bit>
#include <numeric>

#include "server/rooms/rooms.hpp"

namespace Server {

using namespace Qm;
using enum PANJUNG;
using enum RANK_PANDING;

namespace {

// Points and accuracy for each judgement, from a miss to a perfect.
constexpr int kPoints[] = {0, 100, 200, 300, 500};
constexpr float kWorth[] = {0, 0.25f, 0.5f, 0.8f, 1};

constexpr int kFullCombo = 100;  // doubles the points
constexpr int kRollHit = 50, kMostRollHits = 300, kShowTime = 5000;
// A classic step has many keys, more in harder charts, so it counts as several notes of other modes.
constexpr int kStepWeight = 8, kLongerStep = 2, kStepCombo = 5;
constexpr float kGrades[] = {0, 0.2f, 0.4f, 0.55f, 0.7f, 0.82f};  // minimum accuracy for F to A
// Minimum accuracy for an S: almost flawless for dancers, a full bar for singers.
constexpr float kBestDance = 0.97f, kBestSong = 0.93f;

}  // namespace

Tally::Tally(const ChartOutline& chart)
    : notes(static_cast<int>(chart.notes.size())),
      mostJudgements(2 * (notes + static_cast<int>(chart.holds.size()))),
      showTimes(static_cast<int>(chart.shows.size())),
      isClassic(chart.mode == kClassic),
      weight(isClassic ? kStepWeight + kLongerStep * chart.diff : 1),
      comboStep(isClassic ? kStepCombo : 1),
      best(chart.mode ? kBestDance : kBestSong) {}

int Tally::CountJudged() const { return std::accumulate(counts.begin(), counts.end(), 0); }

void Tally::Count(PANJUNG judgement) {
  if (judgement == TAIKO_HIT && rollHits < kMostRollHits) {
    ++rollHits;
    score += kRollHit;
  }
  auto index = static_cast<std::size_t>(judgement);
  if (index >= counts.size() || CountJudged() >= mostJudgements) return;
  ++counts[index];
  score += weight * kPoints[index] * (kFullCombo + std::min(combo * comboStep, kFullCombo)) / kFullCombo;
  const bool goesOn = isClassic ? judgement == PERFECT : judgement != MISS;  // as the client counts
  combo = goesOn ? combo + 1 : 0;
  longestCombo = std::max(longestCombo, combo);
}

bool Tally::CountShowTime(int order, bool passed) {
  if (order < 1 || order > showTimes || !shown.insert(order).second) return false;
  if (passed) score += kShowTime;
  return true;
}

float Tally::Accuracy() const {
  return std::inner_product(counts.begin(), counts.end(), kWorth, 0.f) /
         static_cast<float>(std::max({CountJudged(), notes, 1}));
}

PacketRecord Tally::Result() const {
  PacketRecord record;
  record.score = score;
  record.perfect = CountOf(PERFECT);
  record.great = CountOf(GREAT);
  record.miss = CountOf(MISS);
  record.max_combo = longestCombo;
  record.taiko_hit_num = rollHits;
  const float accuracy = Accuracy();
  record.rank_panding =
      accuracy >= best
          ? RANK_S
          : static_cast<RANK_PANDING>(std::ranges::upper_bound(kGrades, accuracy) - std::begin(kGrades) - 1);
  const bool decent = record.rank_panding >= RANK_C;
  record.star_desc = decent | (record.rank_panding >= RANK_A) << 1 | (decent && !record.miss) << 2;
  record.star_num = std::popcount(static_cast<unsigned>(record.star_desc));
  return record;
}

}  // namespace Server
