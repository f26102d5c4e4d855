#pragma once
// Precompiled header of the server and its tests.
#include "engine/common.hpp"
#include "server/player/players.hpp"
