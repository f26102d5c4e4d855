#pragma once
#include <map>

#include "engine/base/value.hpp"
#include "engine/net/sockets.hpp"

namespace Server {

class GameServer;
class Session;

// Relays the voices of a room to the players in it, all through one port. Each player has a ticket, sent only
// over the game connection: others at the same address may know the player's number. The client sends number
// (4 bytes, little-endian) and ticket until one byte comes back; then its datagrams reach the others while it
// may speak, and probes of 12 bytes are echoed.
class VoiceRelay {
 public:
  VoiceRelay(GameServer& server, SocketLoop& loop, const std::string& address, int port);
  int Port() const { return socket.Port(); }
  Bytes MakeTicket(int usersn);  // replaces the player's previous ticket
  void Close(int usersn);
  void SendToRoom(const Session& speaker, std::string_view bytes);

 private:
  struct Connection {
    std::string knock;  // the player's number and ticket
    UdpListener::Peer peer;
    double heard = 0;
  };
  void Received(const UdpListener::Peer& from, std::string_view bytes);
  void AcceptTicket(int usersn, Connection& line, const UdpListener::Peer& from);
  void RenewTickets(const std::string& address);

  GameServer& server;
  std::map<int, Connection> lines;            // by player
  std::map<UdpListener::Peer, int> speakers;  // player by address
  UdpListener socket;
};

}  // namespace Server
