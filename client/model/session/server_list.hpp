#pragma once
#include <string>
#include <vector>

// The state of a game server in the list.
#include "engine/base/names.hpp"

ENUM(ServerStatus, ServerStatus_Maintenance, ServerStatus_Normal, ServerStatus_Busy, ServerStatus_Hot,
     ServerStatus_Unopen, ServerStatus_Closed = 99);

// Fills ClientConfigs.serverList from the server's JSON text and the ids of the servers that are up. A
// damaged entry throws; those before it stay.
void ReadServerList(std::string text, const std::vector<int>& up);
