#include "server/core/voice_relay.hpp"

#include "client/protocol/messages/voice.hpp"
#include "server/core/game_server.hpp"
#include "server/core/voices.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kNumber = 4, kProbe = 12;
// A singer sends eight blocks of about 1,300 bytes in a second, and five probes.
constexpr std::size_t kLargestVoice = 24 * 1024;
constexpr int kMostInASecond = 24;
constexpr double kSilence = 2;  // seconds; a client knocks for longer

struct Outlet {
  std::function<void(const Session& speaker, std::string_view bytes)> toRoom;
  std::function<void(int number)> forget;
};

// A number proves nothing: it must be that of somebody who plays from this address.
Session* PlayerAt(GameServer& server, int number, const UdpListener::Peer& peer) {
  Session* player = server.FindPlayer(number);
  return player && player->Address() == peer.address ? player : nullptr;
}

const Handlers kVoice{
    On<CS_PacketRoomGetUdpAddrReq>([](Session& player, const auto&) {
      player.server.notes.Of<Outlet>().forget(player.usersn);
      player.Send<CS_PacketRoomGetUdpAddrRes>([&](auto& answer) {
        answer.ip = player.ServerAddress();
        answer.port = player.server.VoicePort();
      });
    }),
};
}  // namespace

VoiceRelay::VoiceRelay(GameServer& server, SocketLoop& loop, const std::string& address)
    : server(server), listener(loop, address, 0, [this](const auto& from, std::string_view bytes) {
        Received(from, bytes);
      }) {
  auto& outlet = server.notes.Of<Outlet>();
  outlet.forget = [this](int number) {
    std::erase_if(speakers, [&](auto& speaker) { return speaker.second.number == number; });
  };
  outlet.toRoom = [this](const Session& speaker, std::string_view bytes) {
    std::erase_if(speakers,
                  [&](auto& known) { return !PlayerAt(this->server, known.second.number, known.first); });
    for (auto& [peer, other] : speakers)
      if (other.number != speaker.usersn && this->server.FindPlayer(other.number)->room == speaker.room)
        listener.Send(peer, bytes);
  };
}

void VoiceRelay::Received(const UdpListener::Peer& from, std::string_view bytes) {
  if (bytes.size() == kNumber) {
    int number = 0;
    for (std::size_t i = 0; i < kNumber; ++i) number |= static_cast<std::uint8_t>(bytes[i]) << 8 * i;
    auto isHeld = [&](auto& speaker) {
      return speaker.second.number == number && speaker.first != from &&
             Time::Real() < speaker.second.heard + kSilence;
    };
    Session* player = PlayerAt(server, number, from);
    if (!player || std::ranges::any_of(speakers, isHeld) || !player->Allows("relay", kMostInASecond, 1))
      return;
    std::erase_if(speakers, [&](auto& speaker) { return speaker.second.number == number; });
    speakers[from] = {number, Time::Real()};
    return listener.Send(from, std::string_view("\1", 1));
  }
  auto speaker = speakers.find(from);
  Session* player = speaker == speakers.end() ? nullptr : PlayerAt(server, speaker->second.number, from);
  if (!player) return;
  speaker->second.heard = Time::Real();
  if (bytes.size() != kProbe) return PassVoice(*player, bytes);
  if (player->Allows("relay", kMostInASecond, 1)) listener.Send(from, bytes);
}

void PassVoice(Session& speaker, std::string_view datagram) {
  // Shorter ones would be taken for the relay's own.
  if (!speaker.room || datagram.size() <= kProbe || datagram.size() > kLargestVoice) return;
  bool hasTheWord = false;
  Raise(speaker, WantsToSpeak{hasTheWord});
  if (hasTheWord && speaker.Allows("voice", kMostInASecond, 1))
    speaker.server.notes.Of<Outlet>().toRoom(speaker, datagram);
}

}  // namespace Server
