// Whoever enters a room for dancing sees it painted from the first frame on.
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

  std::vector<double> Frames(double seconds) {  // what each takes, sorted; what it waits for counts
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

// The slowest frame of the way in, as a multiple of the room's median one: the best of several visits.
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
