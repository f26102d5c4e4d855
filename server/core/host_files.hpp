#pragma once
#include <filesystem>

#include "server/core/game_server.hpp"

namespace Server {

// What the town's host writes and reads herself lies beside its database. A town that keeps nothing has no
// such files: then this is empty.
inline std::string HostFile(const GameServer& server, const char* name) {
  const std::filesystem::path database = server.options.database;
  return database.empty() ? "" : (database.parent_path() / name).string();
}

}  // namespace Server
