#pragma once
#include <cstddef>

// Recordings may come from other players. Client and server accept ten times the size of a long round.
namespace RecordingLimits {
constexpr std::size_t kEntries = 200'000;  // limit for all lists of a block together
constexpr std::size_t kInRoom = 20'000;    // limit for players, their clothes and the comments
constexpr std::size_t kPlayers = 64;       // the largest room has a third of it
constexpr std::size_t kChartBytes = 256 << 10;
}  // namespace RecordingLimits
