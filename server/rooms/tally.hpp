#pragma once
// Scoring for all modes.
#include <array>
#include <set>

#include "client/config/rows/outlines.hpp"
#include "client/protocol/records/rooms.hpp"

namespace Server {

// One player's results in a round or song.
class Tally {
 public:
  explicit Tally(const Qm::ChartOutline& chart);

  void Count(Qm::PANJUNG judgement);           // ignores judgements beyond the chart's maximum
  bool CountShowTime(int order, bool passed);  // false if unknown or already counted
  int Score() const { return score; }
  int Combo() const { return combo; }
  float Accuracy() const;  // 0 to 1; unreported notes count as missed
  Qm::PacketRecord Result() const;

 private:
  int CountOf(Qm::PANJUNG judgement) const { return counts[static_cast<std::size_t>(judgement)]; }
  int CountJudged() const;

  int notes, mostJudgements, showTimes;
  bool isClassic;
  int weight, comboStep;
  float best;  // minimum accuracy for an S
  int score = 0, combo = 0, longestCombo = 0, rollHits = 0;
  std::array<int, 5> counts{};  // by judgement
  std::set<int> shown;
};

}  // namespace Server
