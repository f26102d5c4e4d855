#pragma once
// The one rule by which all modes are scored.
#include <array>
#include <set>

#include "client/config/rows/outlines.hpp"
#include "client/protocol/records/rooms.hpp"

namespace Server {

// What one dancer has reported in a round.
class Tally {
 public:
  explicit Tally(const Qm::ChartOutline& chart);

  void Count(Qm::PANJUNG judgement);           // more than the chart can give count for nothing
  bool CountShowTime(int order, bool passed);  // false: there is no such one, or it has been counted
  int Score() const { return score; }
  int Combo() const { return combo; }
  float Accuracy() const;  // from 0 to 1; notes that were never reported are missed
  Qm::PacketRecord Result() const;

 private:
  int Of(Qm::PANJUNG judgement) const { return counts[static_cast<std::size_t>(judgement)]; }
  int Judged() const;

  int notes, mostJudgements, showTimes;
  bool isClassic;
  int weight, comboStep;
  float best;  // the least accuracy for an S
  int score = 0, combo = 0, longestCombo = 0, rollHits = 0;
  std::array<int, 5> counts{};  // by judgement
  std::set<int> shown;
};

}  // namespace Server
