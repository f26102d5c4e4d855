#pragma once
#include <functional>
#include <stdexcept>

#include "client/protocol/ids.hpp"

namespace Server {

class GameServer;

// The code for a damaged record. Its text is in content/scripts/texts/session_en.lua.
constexpr auto kCannotBeRead = static_cast<Qm::ret_error_code>(15);

// Thrown when a record cannot be read. The record stays in the database unchanged, to be repaired by hand.
struct DamagedRecord : std::runtime_error {
  using runtime_error::runtime_error;
};

// Runs `part` of a larger task, such as one line of a list. If a damaged record stops it, logs that record
// once, and the task goes on.
void SkipIfDamaged(GameServer& server, const std::function<void()>& part);

}  // namespace Server
