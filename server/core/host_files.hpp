#pragma once
#include <filesystem>

#include "server/core/game_server.hpp"

namespace Server {

// Files that the operator writes and reads lie beside the database. Without a database there are none: then
// this is empty.
inline std::string OperatorFile(const GameServer& server, const char* name) {
  const std::filesystem::path database = server.options.database;
  return database.empty() ? "" : (database.parent_path() / name).string();
}

}  // namespace Server
