#pragma once
#include <map>

#include "engine/base/value.hpp"
#include "engine/net/sockets.hpp"

namespace Server {

class GameServer;
class Session;

// Passes the voices of a room on to those who are in it, all through one port. Each player has a ticket,
// which only her game line tells: others at her address may know her number. Her client sends number (4
// bytes, low byte first) and ticket until one byte comes back; from then on what it sends reaches the others,
// and probes of 12 bytes go back to where they came from.
class VoiceRelay {
 public:
  VoiceRelay(GameServer& server, SocketLoop& loop, const std::string& address, int port);
  int Port() const { return socket.Port(); }
  Bytes Open(int usersn);  // a new ticket in place of the one before
  void Close(int usersn);
  void Pass(const Session& speaker, std::string_view bytes);  // to the others in the speaker's room

 private:
  struct Line {
    std::string knock;  // number and ticket
    UdpListener::Peer peer;
    double heard = 0;
  };
  void Received(const UdpListener::Peer& from, std::string_view bytes);
  void Knocked(int usersn, Line& line, const UdpListener::Peer& from);
  void AskWhoIsThere(const std::string& address);

  GameServer& server;
  std::map<int, Line> lines;                  // by player
  std::map<UdpListener::Peer, int> speakers;  // who has knocked from there
  UdpListener socket;
};

}  // namespace Server
