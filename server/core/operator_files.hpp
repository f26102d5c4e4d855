#pragma once
#include <filesystem>

#include "server/core/game_server.hpp"

namespace Server {

// Returns the path of a file that the operator reads or writes: beside the database, or "" without one.
inline std::string OperatorFile(const GameServer& server, const char* name) {
  const std::filesystem::path database = server.options.database;
  return database.empty() ? "" : (database.parent_path() / name).string();
}

}  // namespace Server
