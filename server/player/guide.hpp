#pragma once

namespace Server {

// In the server's notes. Only the program game_server switches it on: in tests, benchmarks and the gallery
// everybody is past the guide.
struct NoviceGuiding {
  bool isOn = false;
};

}  // namespace Server
