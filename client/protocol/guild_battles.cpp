#include "client/protocol/guild_battles.hpp"

#include <algorithm>
#include <array>

namespace GuildBattles {

namespace {

constexpr int kMinute = 60, kDay = 24 * 60, kWeek = 7 * kDay;  // kMinute in seconds, the others in minutes

struct Cycle {
  int signs, signsFor, begins, lasts, closes;
};

}  // namespace

Plan PlanAt(std::int64_t now, const WallClocks& clocks, const std::function<int(const std::string&)>& value) {
  const int weekday = (clocks.Day(now) + 3) % 7;  // 1970 began on a Thursday
  const std::int64_t monday = std::int64_t{clocks.Day(now) - weekday} * WallClocks::kDay;
  const std::int64_t second = clocks.ToLocal(now) - monday;
  auto at = [&](int minute) { return clocks.LocalToUtc(monday + std::int64_t{minute} * kMinute); };
  auto read = [&](const std::string& number) {
    return Cycle{value("FAMILY_REGISTRATION_START" + number), value("FAMILY_REGISTRATION_DURATION" + number),
                 value("FAMILY_MATCH_START" + number), value("FAMILY_MATCH_DURATION" + number),
                 value("FAMILY_MATCH_SCORE_CLOSE" + number)};
  };
  auto isBefore = [&](int minute) { return second < minute * kMinute; };

  std::array cycles{read("1"), read("2")};
  std::ranges::stable_sort(cycles, {}, &Cycle::signs);
  const auto open = std::ranges::find_if(cycles, [&](auto& cycle) { return isBefore(cycle.closes); });
  const int shift = open == cycles.end() ? kWeek : 0;
  const Cycle& cycle = shift ? cycles.front() : *open;
  Plan plan{.signs = at(cycle.signs + shift),
            .begins = at(cycle.begins + shift),
            .ends = at(cycle.begins + cycle.lasts + shift)};
  const std::pair<Step, int> steps[] = {{Step::Prepare, cycle.signs + shift},
                                        {Step::Signup, cycle.signs + cycle.signsFor},
                                        {Step::Sleep, cycle.begins},
                                        {Step::Battle, cycle.begins + cycle.lasts},
                                        {Step::BattleReview, cycle.closes}};
  const auto current = std::ranges::find_if(steps, [&](auto& step) { return isBefore(step.second); });
  plan.step = current->first;
  plan.stepEnds = at(current->second);
  return plan;
}

Runs BestRuns(const Runs& runs, int song) {
  Runs best;
  for (auto& run : runs) {
    if (!run->iscomplete) run->score = 0;
    if (run->id != song) continue;
    auto held = std::ranges::find(best, run->usersn, &Qm::GuildBattleUserSongInfo::usersn);
    if (held != best.end()) {
      const bool isWorse =
          run->score < (*held)->score || (run->score == (*held)->score && (*held)->sec < run->sec);
      if (!run->iscomplete || isWorse) continue;
      best.erase(held);
    }
    best.push_back(run);
  }
  // Orders ties alike for any order of `runs`, since the points depend on the result.
  std::ranges::sort(
      best, {}, [](auto& run) { return std::tuple(!run->iscomplete, -run->score, run->sec, run->usersn); });
  return best;
}

}  // namespace GuildBattles
