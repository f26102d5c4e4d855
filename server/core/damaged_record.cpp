/*
 * Runs a part and catches only DamagedRecord, so other exceptions still reach the caller;
 * server.notes remembers which texts were logged.
 */
#include "server/core/damaged_record.hpp"

#include "server/core/game_server.hpp"

namespace Server {

namespace {
struct LoggedDamages {
  std::set<std::string> damages;
};
}  // namespace

void SkipIfDamaged(GameServer& server, const std::function<void()>& part) {
  try {
    part();
  } catch (const DamagedRecord& damage) {
    if (server.notes.Of<LoggedDamages>().damages.insert(damage.what()).second) LogError(damage.what());
  }
}

}  // namespace Server
