#pragma once
#include <string>

#include "server/http/http_server.hpp"

// Serves what clients request at launch: the gateway file with the servers' addresses, and resources,
// versions and patches from the content builder's folder. The `play` script keeps a client folder for each
// `town` id.
void ServeUpdates(HttpServer& server, const std::string& folder, int gamePort, const std::string& town = {});
