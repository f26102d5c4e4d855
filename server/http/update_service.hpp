#pragma once
#include <string>

#include "server/http/http_server.hpp"

// What a client asks for at its launch: the gateway file, which names the servers; resources, versions and
// patches from the folder that the content builder has made.
void ServeUpdates(HttpServer& server, const std::string& folder, int gamePort);
