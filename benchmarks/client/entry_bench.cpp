// Measures stutter while a player enters a dance room.
#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "benchmarks/drawing.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/objects/world.hpp"

namespace {

struct Doorway : MeasuredGame {
  static constexpr double kEntering = 3, kStanding = 2;
  Doorway() : MeasuredGame(false) {}

  std::vector<double> Frames(double seconds) {  // returns the frame times in real seconds, sorted
    std::vector<double> frames;
    for (double at = 0; at < seconds; at += kFrame) {
      eachFrame(kFrame);
      frames.push_back(SecondsOf([] { World::Frame(kFrame); }, 1));
    }
    std::ranges::sort(frames);
    return frames;
  }

  double Enter() {
    Client::Send<Qm::CS_PacketRoomCreateReq>([](auto& request) { request.roomname = "Bench"; });
    const double slowest = Frames(kEntering).back();
    WaitFor("DanceWaitingWindow");
    const auto usual = Frames(kStanding);
    return slowest / usual[usual.size() / 2];
  }

  void Leave() {
    Room::LeaveRoomReq();
    Until("the way out", [] { return !Room::CurrentRoom(); });
    Seconds(kStanding);
  }
};

}  // namespace

// Compares the slowest frame while entering a dance room to the median frame
// in the room, rendered in software. Returns the lowest ratio of 4 visits.
BENCH(entry_frame, "frames") {
  constexpr int kVisits = 4;
  Doorway door;
  const SoftwareWindow window;
  double best = door.Enter();
  for (int visit = 1; visit < kVisits; ++visit) {
    door.Leave();
    best = std::min(best, door.Enter());
  }
  return best;
}
