#pragma once
#include <cstdint>
#include <string_view>

#include "client/core/game_version.inc"

// A game runs with the scripts, windows and messages of a town whose version has the same digest. Of two that
// differ, the one with the earlier date has to be updated. The build makes both (cmake/game_version).
struct GameVersion {
  static constexpr std::string_view kDigest = GAME_DIGEST;
  static constexpr std::int64_t kDate = GAME_DATE;
};
