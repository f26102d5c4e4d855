/*
 * Passes voice datagrams between players of one room through a single UDP port. A session asks for
 * the port and gets a fresh ticket; the datagram that brings it back binds the sender's address to
 * the player. From then on `speakers` leads from address to player, and `lines` from player to
 * address, so both must change together. Datagrams from bound addresses are echoed as probes or go
 * through RelayVoice to SendToRoom.
 */
#include "server/core/voice_relay.hpp"

#include "client/protocol/messages/voice.hpp"
#include "server/core/game_server.hpp"
#include "server/core/random_bytes.hpp"
#include "server/core/voices.hpp"

namespace Server {

using namespace Qm;

namespace {
constexpr std::size_t kProbe = 12, kTicket = 16;
// A singer sends eight blocks of about 1,300 bytes and five probes a second.
constexpr std::size_t kLargestVoice = 24 * 1024;
// Holds for "relay" (echoes and ticket answers) and "voice" separately, so probes use up none of
// the speech allowance.
constexpr int kMostInASecond = 24;

std::string BytesOf(int usersn) {
  std::string bytes;
  // Lowest byte first: 258 becomes the bytes 2, 1, 0, 0.
  for (int shift : {0, 8, 16, 24}) bytes += static_cast<char>(usersn >> shift);
  return bytes;
}

void SendPort(Session& player) {
  constexpr double kSeconds = 1;  // between two answers
  player.RunRateLimited("voice port", kSeconds, [](Session& player) {
    player.Send<CS_PacketRoomGetUdpAddrRes>([&](auto& answer) {
      answer.ip = player.ServerAddress();
      answer.port = player.server.Voices().Port();
      answer.ticket = player.server.Voices().MakeTicket(player.usersn);
    });
  });
}

const Handlers kVoice{
    On<CS_PacketRoomGetUdpAddrReq>([](Session& player, const auto&) { SendPort(player); }),
    OnPlayerLeaving([](Session& player) { player.server.Voices().Close(player.usersn); }),
};
}  // namespace

VoiceRelay::VoiceRelay(GameServer& server, SocketLoop& loop, const std::string& address, int port)
    : server(server), socket(loop, address, port, [this](const auto& from, std::string_view bytes) {
        Received(from, bytes);
      }) {}

Bytes VoiceRelay::MakeTicket(int usersn) {
  Bytes ticket(RandomBytes(kTicket));
  // Only the knock changes. A peer bound earlier stays bound until the new ticket arrives, so a
  // voice is not cut off meanwhile.
  lines[usersn].knock = BytesOf(usersn) + ticket;
  return ticket;
}

void VoiceRelay::Close(int usersn) {
  if (auto line = lines.extract(usersn)) speakers.erase(line.mapped().peer);
}

void VoiceRelay::SendToRoom(const Session& speaker, std::string_view bytes) {
  // FindPlayer's result is used unchecked, which relies on kVoice closing a line when its player
  // leaves.
  for (auto& [usersn, line] : lines)
    if (usersn != speaker.usersn && line.peer.port && server.FindPlayer(usersn)->room == speaker.room)
      socket.Send(line.peer, bytes);
}

void VoiceRelay::Received(const UdpListener::Peer& from, std::string_view bytes) {
  // Tickets are compared before the sender is looked up, so that a bound player can bind again
  // with a new one.
  for (auto& [usersn, line] : lines)
    if (bytes == line.knock) return AcceptTicket(usersn, line, from);
  const auto speaker = speakers.find(from);
  if (speaker == speakers.end()) return RenewTickets(from.address);
  Session& player = *server.FindPlayer(speaker->second);
  lines.at(player.usersn).heard = Time::Real();
  if (bytes.size() != kProbe) return RelayVoice(player, bytes);
  if (player.IsWithinRateLimit("relay", kMostInASecond, 1)) socket.Send(from, bytes);
}

void VoiceRelay::AcceptTicket(int usersn, Connection& line, const UdpListener::Peer& from) {
  Session& player = *server.FindPlayer(usersn);
  if (player.Address() != from.address) return;
  // Without this, the player's former address would go on speaking for them.
  speakers.erase(line.peer);
  speakers[line.peer = from] = usersn;
  line.heard = Time::Real();
  if (player.IsWithinRateLimit("relay", kMostInASecond, 1)) socket.Send(from, "\1");
}

// Handles a datagram from an unknown port, since a router may have changed a singer's port. Sends new tickets
// to silent players at that address.
void VoiceRelay::RenewTickets(const std::string& address) {
  constexpr double kSilent = 1;
  for (auto& [usersn, line] : lines)
    if (Session& player = *server.FindPlayer(usersn);
        player.Address() == address && Time::Real() - line.heard > kSilent)
      server.RunJob([&] { SendPort(player); });
}

void RelayVoice(Session& speaker, std::string_view datagram) {
  // Datagrams no longer than a probe would look like the relay's own.
  if (!speaker.room || datagram.size() <= kProbe || datagram.size() > kLargestVoice) return;
  bool hasTheWord = false;
  // Asked before the rate limit, so that datagrams of those who may not speak use up none of it.
  Raise(speaker, SpeakPermissionQuery{hasTheWord});
  if (hasTheWord && speaker.IsWithinRateLimit("voice", kMostInASecond, 1))
    speaker.server.Voices().SendToRoom(speaker, datagram);
}

}  // namespace Server
