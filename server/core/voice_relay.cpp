#include "server/core/voice_relay.hpp"

#include "client/protocol/messages/voice.hpp"
#include "server/core/game_server.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kNumber = 4, kProbe = 12;

const Handlers kVoice{
    On<CS_PacketRoomGetUdpAddrReq>([](Session& player, const auto&) {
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
      }) {}

void VoiceRelay::Received(const UdpListener::Peer& from, std::string_view bytes) {
  if (bytes.size() == kNumber) {
    int number = 0;
    for (std::size_t i = 0; i < kNumber; ++i) number |= static_cast<std::uint8_t>(bytes[i]) << 8 * i;
    // A number proves nothing: it must be that of somebody who plays from this address.
    Session* player = server.FindPlayer(number);
    if (!player || player->Address() != from.address) return;
    std::erase_if(speakers, [&](auto& speaker) { return speaker.second == number; });
    speakers[from] = number;
    return listener.Send(from, std::string_view("\1", 1));
  }
  auto speaker = speakers.find(from);
  if (speaker == speakers.end()) return;
  if (bytes.size() == kProbe) return listener.Send(from, bytes);
  Session* player = server.FindPlayer(speaker->second);
  if (!player || !player->room) return;
  for (auto& [peer, number] : speakers) {
    Session* other = server.FindPlayer(number);
    if (other && other != player && other->room == player->room) listener.Send(peer, bytes);
  }
}

}  // namespace Server
