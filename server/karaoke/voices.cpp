// Lets singers speak in a room, and inhabitants sing: the song's lead track is streamed through the relay
// like a microphone, and every line is perfect. tools/build/voices.cpp makes the tracks.
#include "server/core/voices.hpp"

#include <fstream>

#include "client/protocol/messages/matches.hpp"
#include "client/protocol/records/voice.hpp"
#include "engine/sound/codecs.hpp"
#include "server/karaoke/anchors.hpp"

namespace Server {

using namespace Qm;

namespace {

// 44100 / 15 gives readings of 2940 samples, and a block holds two of them: 5880 samples, or about
// 0.13 seconds of sound.
constexpr int kRate = 44100, kReading = kRate / 15, kBlock = 2 * kReading;  // samples
constexpr double kListenersLoad = 3, kTail = 3;                             // seconds
constexpr float kMusicOffset = 512.0f / kRate;  // desktops play music this much ahead of their clock
// A sample's size over 32768 lies between 0 and 1; the other factor, 44100 * 0.03, stretches that
// to a range of 0 to 1323.
constexpr float kLoudness = kRate * 0.03f / 32768;
constexpr int kSungToTheEnd = 100;

// One song by one inhabitant. The timer callbacks share it through a shared_ptr, so it lives until
// the last of them is gone.
struct Performance {
  int serial = 0;
  double seconds = 0, began = 0;
  std::vector<std::int16_t> samples;
  std::deque<double> lineEnds;
  VoiceCodec codec{kRate, 1};
  int sung = 0, sent = 0;  // samples, bytes
};

float SecondsOf(int samples) { return static_cast<float>(samples) / kRate; }

// Encodes the next block and moves the act past it. At least kBlock samples must remain after
// act.sung; the loop in ContinueSinging sees to that.
std::string NextVoicePacket(Performance& act) {
  const std::int16_t* samples = &act.samples[act.sung];
  AudioUDPPackage packet;
  packet.buffer = Bytes(act.codec.Encode(samples, kBlock));
  packet.length = static_cast<int>(packet.buffer->size());
  // std::exchange hands back the old total, so pos is the packet's byte offset in the encoded
  // stream.
  packet.pos = std::exchange(act.sent, act.sent + packet.length);
  packet.begin = act.sung;
  packet.end = act.sung += kBlock;
  packet.time = SecondsOf(packet.begin) - kMusicOffset;
  for (int from = 0; from < kBlock; from += kReading) {
    auto& reading = *packet.voices.emplace_back(std::make_shared<FloatRecord>());
    // A reading bears the time at which its window ends: 1/15 second for the first of the song,
    // 2/15 for the second.
    reading.time = SecondsOf(packet.begin + from + kReading);
    for (int i = from; i < from + kReading; ++i) reading.value += static_cast<float>(std::abs(samples[i]));
    reading.value *= kLoudness / kReading;
  }
  return packet.Encode();
}

// Sends what has become due, then books its own next run. The chain ends when the player has left
// the room, another game has begun or the song is over.
void ContinueSinging(Session& me, const std::shared_ptr<Performance>& act) {
  Room* room = Rooms::Of(me);
  if (!room || Karaoke::Serial(*room) != act->serial) return;
  const double now = Time::Real() - act->began;
  if (now > act->seconds) return me.Ask<CS_PacketGameEndReq>(0, [](auto& ask) { ask.score = kSungToTheEnd; });
  // While the listeners load, now is negative and so is due, which keeps the loop below from
  // sending anything.
  const int due = std::min(static_cast<int>(now * kRate), static_cast<int>(act->samples.size()));
  act->sung = std::max(act->sung, due - kRate);  // after a stall, skip to the song's position
  while (act->sung + kBlock <= due) RelayVoice(me, NextVoicePacket(*act));
  // Stops at the first line that has not ended yet, so the ends must be in ascending order.
  for (; !act->lineEnds.empty() && act->lineEnds.front() < now; act->lineEnds.pop_front())
    me.Ask<CS_PacketGameInGameReq>(0, [](auto& ask) {
      ask.echo = std::make_shared<PacketInGameEcho>();
      ask.echo->panding = {PANJUNG::PERFECT};
    });
  me.After(SecondsOf(kReading), [act](Session& me) { ContinueSinging(me, act); });
}

void Sing(Session& me, const CS_PacketGameStartRes&) {
  Room* room = Rooms::Of(me);
  if (!room || Karaoke::Singer(*room) != me.usersn) return;
  auto* song = Karaoke::Song(me.server, room->info.musicid);
  if (!song) return;  // it has just been disabled
  auto act = std::make_shared<Performance>();
  act->serial = Karaoke::Serial(*room);
  act->seconds = song->duration + kTail;
  // The path is worked out here, so the background job touches nothing but act and its own copy of
  // the path.
  auto learn = [act, path = Format("{0}/voices/{1}", me.server.options.content, room->info.musicid)] {
    std::ifstream track(path + ".mp3", std::ios::binary), lines(path + ".txt");
    act->samples = SoundReader({std::istreambuf_iterator<char>(track), {}}).ReadAll();
    for (double end = 0; lines >> end;) act->lineEnds.push_back(end);
  };
  // The clock starts only once the track is decoded. The game may have changed by then, which
  // ContinueSinging notices by the serial.
  me.RunInBackground(learn, [act](Session& me) {
    act->began = Time::Real() + kListenersLoad;
    ContinueSinging(me, act);
  });
}

// Anchors may speak between songs too.
void AllowSingers(Session& speaker, const SpeakPermissionQuery& wish) {
  Room* room = Rooms::Of(speaker);
  if (room && (Karaoke::Singer(*room) == speaker.usersn || Anchors::Of(*room) == speaker.usersn))
    wish.hasTheWord = true;
}

const Handlers kVoices{OnInhabitantMessage(Sing), When(AllowSingers)};

}  // namespace

}  // namespace Server
