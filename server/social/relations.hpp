#pragma once
#include "server/player/relations.hpp"  // where rooms still look for it
