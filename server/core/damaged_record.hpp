#pragma once
#include <functional>
#include <stdexcept>

#include "client/protocol/ids.hpp"

namespace Server {

class GameServer;

// Its sentence stands in content/scripts/texts/session_en.lua.
constexpr auto kCannotBeRead = static_cast<Qm::ret_error_code>(15);

// Thrown by whoever opens a record that cannot be read. It stays in the file as it is, for somebody to mend.
struct DamagedRecord : std::runtime_error {
  using runtime_error::runtime_error;
};

// For what somebody's damaged record must not spoil for others, as a line of a list: it is left out when it
// cannot be read, and the log names the record once.
void IfReadable(GameServer& server, const std::function<void()>& part);

}  // namespace Server
