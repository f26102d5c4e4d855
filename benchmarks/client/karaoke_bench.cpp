// Measures karaoke. A simulated microphone plays the song's lead vocals.
#include <ctime>

#include "benchmarks/bench.hpp"
#include "benchmarks/client/slow_frame.hpp"
#include "client/core/helper.hpp"
#include "client/karaoke/round/sing_controller.hpp"
#include "client/karaoke/voice/receive_audio_buffer.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/voice/mic_record.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/microphone.hpp"
#include "tools/live/live_game.hpp"

namespace {

constexpr int kSong = 20027;  // the song with the most notes

// Loads the song's lead vocals. The destructor restores the real clock and microphone.
struct Studio {
  Studio() {
    std::filesystem::remove_all(kHome);
    lead = AudioClip::FromBytes("lead", *Files::Read(Format("content/songs/music/{0}-lead.mp3", kSong)));
    lead->LoadNow();
  }
  ~Studio() {
    Microphone::StandIn(nullptr);
    Time::UseSystemClock();
  }
  static constexpr const char* kHome = "build/home/karaoke_bench";
  std::shared_ptr<AudioClip> lead;
};

double ProcessorSeconds() {  // processor time of all threads
  timespec time{};
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

}  // namespace

// Records, encodes, packs, unpacks, decodes and plays a voice. Returns the seconds of voice per second
// of processor time of all threads, without the time that the same frames take without a voice.
BENCH(voice_path, "x") {
  constexpr double kSung = 60;
  Studio studio;
  LiveGame game({.home = Studio::kHome});
  game.Open("EmptyWindow");
  game.Seconds(5);
  auto cost = [&] {
    const double start = ProcessorSeconds();
    for (double time = 0; time < kSung; time += MicRecord::msOnceTime) {
      game.eachFrame(MicRecord::msOnceTime + 1e-4);
      World::Frame(MicRecord::msOnceTime);
    }
    return ProcessorSeconds() - start;
  };
  const double silent = cost();
  Microphone::StandIn(studio.lead);
  ReceiveAudioBuffer listener;
  listener.StartReceive(nullptr);
  MicRecord* microphone = MicRecord::Init();
  microphone->StartRecord(nullptr, nullptr, [&](const Bytes& aac, int length, int pos, int begin, int end) {
    Qm::AudioUDPPackage sent;
    sent.buffer = Bytes(aac.substr(0, static_cast<std::size_t>(length)));
    listener.ReceiveData(*Message::Read<Qm::AudioUDPPackage>(sent.Encode())->buffer, length, pos, begin, end);
  });
  const double voiced = cost();
  microphone->StopAndSettle();
  if (listener.Player()->PlayedSamples() < 50 * 44100) throw std::runtime_error("the voice was not heard");
  return kSung / (voiced - silent);
}

// Returns the 99th percentile of the singer's frame times during a whole song.
BENCH(sing_frame, "ms") {
  Studio studio;
  LiveGame game({.home = Studio::kHome});
  Microphone::StandIn(studio.lead);
  Client::Send<Qm::CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Bench";
    request.roomkind = Qm::ROOMKIND::ROOMKIND_KTV;
    request.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG;
    request.stage = request.wutai = Helper::GetGlobalConfig("KARAOKE_STAGE");
  });
  game.WaitFor("SingWattingWindow");
  Room::SelectSongReq(kSong);
  game.Seconds(15);  // inhabitants enter the room
  Room::StartGameReq(0);
  const Ref<SingController> song =
      game.WaitFor("SingGameWindow/Container/LyricController")->Get<SingController>();
  game.Until("the song", [&] { return song->_isBegin; });
  return SlowFrame(game, [&] { return song && !song->_isfinish; });
}
