#pragma once
#include "server/core/game_server.hpp"

namespace Server {

// Whom the town's host keeps out: a line for each in the file kept_out.txt, which is read as soon as it
// changes.
//
//   Peggy    2027-01-31  Too loud at night.
//   [#Anna]  2027-01-31  A name that would be a comment stands in brackets.
struct KeptOut {
  struct Ban {
    std::int64_t until = 0;
    std::string reason;  // as its player reads it
  };
  std::map<int, Ban> players;
  std::string lines;  // as they were last read
};

}  // namespace Server
