#include "server/core/voice_relay.hpp"

#include "client/protocol/messages/voice.hpp"
#include "server/core/game_server.hpp"
#include "server/core/voices.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kProbe = 12;
// A singer sends eight blocks of about 1,300 bytes in a second, and five probes.
constexpr std::size_t kLargestVoice = 24 * 1024;
constexpr int kMostInASecond = 24;

std::string BytesOf(int usersn) {
  std::string bytes;
  for (int shift : {0, 8, 16, 24}) bytes += static_cast<char>(usersn >> shift);
  return bytes;
}

void NamePort(Session& player) {
  constexpr double kSeconds = 1;  // between two, however often somebody asks or knocks
  player.Pace("voice port", kSeconds, [](Session& player) {
    player.Send<CS_PacketRoomGetUdpAddrRes>([&](auto& answer) {
      answer.ip = player.ServerAddress();
      answer.port = player.server.Voices().Open(player.usersn);
    });
  });
}

const Handlers kVoice{
    On<CS_PacketRoomGetUdpAddrReq>([](Session& player, const auto&) { NamePort(player); }),
    Leaves([](Session& player) { player.server.Voices().Close(player.usersn); }),
};
}  // namespace

VoiceRelay::VoiceRelay(GameServer& server, SocketLoop& loop, std::string address)
    : server(server), loop(loop), address(std::move(address)) {}

int VoiceRelay::Open(int usersn) {
  auto& line = lines[usersn] = {};
  try {
    line.port = std::make_unique<UdpListener>(
        loop, address, 0,
        [this, usersn](const auto& from, std::string_view bytes) { Received(usersn, from, bytes); });
    return line.port->Port();
  } catch (const std::system_error& error) {  // clients ask again
    server.LogOnce(LogLevel::Warning, Format("a voice gets no port: {0}", error.what()));
    Close(usersn);
    return 0;
  }
}

void VoiceRelay::Close(int usersn) { lines.erase(usersn); }

void VoiceRelay::Pass(const Session& speaker, std::string_view bytes) {
  for (auto& [usersn, line] : lines)
    if (usersn != speaker.usersn && line.peer.port && server.FindPlayer(usersn)->room == speaker.room)
      line.port->Send(line.peer, bytes);
}

void VoiceRelay::Received(int usersn, const UdpListener::Peer& from, std::string_view bytes) {
  Session& player = *server.FindPlayer(usersn);
  if (player.Address() != from.address) return;
  auto& line = lines.at(usersn);
  const bool knocks = bytes == BytesOf(usersn);
  if (knocks && !line.peer.port) line.peer = from;
  if (!line.peer.port) return;
  // She has a new socket, her router has given the old one another port, or somebody has tried all ports
  // here: only she learns the next one.
  if (line.peer != from) return void(server.Job([&] { NamePort(player); }));
  if (!knocks && bytes.size() != kProbe) return PassVoice(player, bytes);
  if (player.Allows("relay", kMostInASecond, 1)) line.port->Send(from, knocks ? "\1" : bytes);
}

void PassVoice(Session& speaker, std::string_view datagram) {
  // Shorter ones would be taken for the relay's own.
  if (!speaker.room || datagram.size() <= kProbe || datagram.size() > kLargestVoice) return;
  bool hasTheWord = false;
  Raise(speaker, WantsToSpeak{hasTheWord});
  if (hasTheWord && speaker.Allows("voice", kMostInASecond, 1))
    speaker.server.Voices().Pass(speaker, datagram);
}

}  // namespace Server
