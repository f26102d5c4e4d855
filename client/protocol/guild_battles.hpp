#pragma once
// The schedule and the best runs of the guild battles, calculated alike by client and server.
#include <functional>

#include "client/protocol/records/guilds.hpp"
#include "client/protocol/wall_clocks.hpp"

namespace GuildBattles {

enum class Step { Prepare, Signup, Sleep, Battle, BattleReview };

// The step of the battle week at a given time. The week begins on Monday at 00:00 server time; times are
// seconds since 1970.
struct Plan {
  Step step = Step::Prepare;
  std::int64_t stepEnds = 0;
  std::int64_t signs = 0;  // when the sign-up opens; identifies the battle
  std::int64_t begins = 0, ends = 0;
};
// `value` reads a global value: minutes since the start of the week, or a duration in minutes.
Plan PlanAt(std::int64_t now, const WallClocks& clocks, const std::function<int(const std::string&)>& value);

using Runs = std::vector<std::shared_ptr<Qm::GuildBattleUserSongInfo>>;
// Each player's best run on the song, the best first. Sets the score of incomplete runs to 0.
Runs BestRuns(const Runs& runs, int song);

}  // namespace GuildBattles
