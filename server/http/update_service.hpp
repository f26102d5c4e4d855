#pragma once
#include <string>

#include "server/http/http_server.hpp"

// What a client asks for at its launch: the gateway file, which names the servers; resources, versions and
// patches from the folder that the content builder has made. The town's id is for whoever starts a game
// there: what it keeps for a player in one town is nothing to another.
void ServeUpdates(HttpServer& server, const std::string& folder, int gamePort, const std::string& town = {});
