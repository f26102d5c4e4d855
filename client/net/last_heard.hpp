#pragma once

// When the game server has said anything last, by Time::Real: see SilentLine.
inline double lastHeard = 0;
