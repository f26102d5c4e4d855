#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Players banned by the operator: one per line of kept_out.txt, which is read again when it changes.
//
//   Peggy    2027-01-31  Too loud at night.
//   [#Anna]  2027-01-31  A name that would be a comment stands in brackets.
struct Bans {
  struct Ban {
    std::int64_t until = 0;
    std::string reason;  // shown to the player
  };
  std::map<int, Ban> players;
  std::string lines;  // the file as last read
};

}  // namespace Server
