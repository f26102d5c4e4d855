#pragma once
#include <string>

#include "client/config/client_configs.hpp"
#include "client/model/session/server_list.hpp"
#include "engine/base/math.hpp"

// How a server's state is shown: a coloured point, lighter on dark plates, and a word.
Color ColorOf(const ServerItem& server, bool onDark);
std::string WordOf(const ServerItem& server);
bool CanEnter(const ServerItem& server);
