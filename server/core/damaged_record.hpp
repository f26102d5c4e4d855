#pragma once
#include <functional>
#include <stdexcept>

#include "client/protocol/ids.hpp"

namespace Server {

class GameServer;

// Text: content/scripts/texts/session_en.lua.
constexpr auto kCannotBeRead = static_cast<Qm::ret_error_code>(15);

// Thrown on opening an unreadable record. It stays in the file unchanged, to be repaired by hand.
struct DamagedRecord : std::runtime_error {
  using runtime_error::runtime_error;
};

// Runs a part that a damaged record of another player must not spoil, such as a line of a list: skips it if
// unreadable, and logs the record once.
void SkipIfDamaged(GameServer& server, const std::function<void()>& part);

}  // namespace Server
