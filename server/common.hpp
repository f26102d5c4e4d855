#pragma once
// Compiled once for the server and the tests: what every handler reads.
#include "engine/common.hpp"
#include "server/player/players.hpp"
