#pragma once
#include <string>

#include "client/config/client_configs.hpp"
#include "client/model/session/server_list.hpp"
#include "engine/base/math.hpp"

// Display of a server's state: its colour, mostly lighter on dark backgrounds, and its word.
Color ServerStateColor(const ServerItem& server, bool onDark);
std::string ServerStateText(const ServerItem& server);
bool CanEnterServer(const ServerItem& server);
