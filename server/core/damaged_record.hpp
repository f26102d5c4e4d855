#pragma once
#include <stdexcept>

#include "client/protocol/ids.hpp"

namespace Server {

// Its sentence stands in content/scripts/texts/session_en.lua.
constexpr auto kCannotBeRead = static_cast<Qm::ret_error_code>(15);

// Thrown by whoever opens a record that cannot be read. It stays in the file as it is, for somebody to mend.
struct DamagedRecord : std::runtime_error {
  using runtime_error::runtime_error;
};

}  // namespace Server
