#pragma once
#include <cstddef>

// Recordings come from other players, too. Game and server take ten times what a long round holds, and no
// more.
namespace RecordingLimits {
constexpr std::size_t kEntries = 200'000;  // of all lists of a block together
constexpr std::size_t kInRoom = 20'000;    // the same for who was there, what they wore, and what was said
constexpr std::size_t kPlayers = 64;       // the largest room has a third of it
constexpr std::size_t kChartBytes = 256 << 10;
}  // namespace RecordingLimits
