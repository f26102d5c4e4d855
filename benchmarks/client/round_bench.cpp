// Measures dance rounds with three inhabitants: the hardest song, played without a miss. Each benchmark plays
// all modes, and returns the highest figure.
#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

constexpr int kHardestSong = 20026, kHard = 3;
constexpr double kSixtieth = 1.0 / 60;  // seconds per frame; tests use longer frames

struct Round : MeasuredGame {
  Round(int mode, bool draws) : MeasuredGame(draws) {
    Client::Send<Qm::CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Bench";
      request.gamemode = static_cast<Qm::GAMEMODE>(mode);
      request.musicid = kHardestSong;
      request.musicdiff = kHard;
      request.randmusic = false;
    });
    WaitFor("DanceWaitingWindow");
    Until("three who are ready", [] { return Room::CurrentRoom()->AllPlayerExistAndReady(); });
  }

  double FrameMilliseconds() {
    eachFrame(kSixtieth);
    return SecondsOf([] { World::Frame(kSixtieth); }, 1) * 1000;
  }

  double Start() {  // returns the longest frame until the round is ready, in milliseconds
    constexpr int kMostFrames = 5000;
    Room::StartGameReq(0);
    double longest = 0;
    for (int frame = 0; !Game() || !Game()->m_IsReady; ++frame) {
      if (frame == kMostFrames) throw std::runtime_error("the round does not begin");
      longest = std::max(longest, FrameMilliseconds());
      std::this_thread::sleep_for(std::chrono::milliseconds(2));  // lets the server and loading threads run
    }
    return longest;
  }

  static DanceGame* Game() { return Room::CurrentRoom()->Game.get(); }
  static bool Runs() { return Game() && Game()->m_LeftTime > 0; }
  PerfectPlayer hands;
};

double OfWorstMode(bool draws, double (*measure)(Round&)) {
  double worst = 0;
  for (auto& mode : PerfectPlayer::Modes()) {
    Round round(mode.number, draws);
    const double figure = measure(round);
    LogInfo(Format("{0}: {1}", mode.name, figure));
    worst = std::max(worst, figure);
  }
  return worst;
}

}  // namespace

// Returns the 99th percentile of frame times during the song. Draws nothing.
BENCH(round_frame, "ms") {
  return OfWorstMode(false, [](Round& round) {
    round.Start();
    std::vector<double> frames;
    while (round.Runs()) frames.push_back(round.FrameMilliseconds());
    std::ranges::sort(frames);
    return frames.at(frames.size() * 99 / 100);
  });
}

// Returns the highest number of draw calls in a frame. Draws about one frame per second of the song.
BENCH(round_calls, "calls") {
  return OfWorstMode(true, [](Round& round) {
    constexpr int kFramesApart = 67;  // not a multiple of the beat, to sample different parts of it
    round.Start();
    int most = 0;
    for (int frame = 0; round.Runs(); ++frame) {
      round.FrameMilliseconds();
      if (frame % kFramesApart) continue;
      Screen::Shot();
      most = std::max(most, Screen::DrawCalls());
    }
    return static_cast<double>(most);
  });
}

// Returns the longest frame from the request to start until the round is ready. Draws nothing.
BENCH(round_start_longest_step, "ms") {
  return OfWorstMode(false, [](Round& round) { return round.Start(); });
}
