#pragma once

// When the game server has said anything last, by Time::Real: see SilentLine.
inline double lastHeard = 0;

// LateTaps pings so long after a tap without an answer. Answers come in the order of the requests, so as long
// as nothing has come since, the one to the tap may still come.
inline constexpr double kPingAfterTap = 1.5;
