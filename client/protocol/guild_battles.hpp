#pragma once
// The weekly battle of the guilds, as client and server both reckon it.
#include <functional>

#include "client/protocol/records/guilds.hpp"
#include "client/protocol/wall_clocks.hpp"

namespace GuildBattles {

enum class Step { Prepare, Signup, Sleep, Battle, BattleReview };

// Where a moment lies in the battles' week, which begins on Monday at 00:00 by the server's clocks. All times
// are seconds since 1970.
struct Plan {
  Step step = Step::Prepare;
  std::int64_t stepEnds = 0;
  std::int64_t signs = 0;  // when the sign-up opens: tells one battle from the next
  std::int64_t begins = 0, ends = 0;
};
// `value` reads the global values, which count in minutes of the week.
Plan PlanAt(std::int64_t now, const WallClocks& clocks, const std::function<int(const std::string&)>& value);

using Runs = std::vector<std::shared_ptr<Qm::GuildBattleUserSongInfo>>;
// Each player's best run on that song, the best first. An incomplete one scores nothing: its score is erased.
Runs BestRuns(const Runs& runs, int song);

}  // namespace GuildBattles
