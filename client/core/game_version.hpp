#pragma once
#include <cstdint>
#include <string_view>

#include "client/core/game_version.inc"

// A client works with a server of the same digest, since scripts, windows and messages match. If they differ,
// the one with the earlier date needs an update. The build generates both (cmake/game_version).
struct GameVersion {
  static constexpr std::string_view kDigest = GAME_DIGEST;
  static constexpr std::int64_t kDate = GAME_DATE;
};
