#pragma once
#include <map>

#include "engine/net/sockets.hpp"

namespace Server {

class GameServer;
class Session;

// Passes the voices of a room on to those who are in it. Each player has a port of her own there, which only
// her game line names: others at her address may know her number. Her client tells it there (4 bytes, low
// byte first) until one byte comes back; from then on what it sends reaches the others, and probes of 12
// bytes go back to where they came from.
class VoiceRelay {
 public:
  VoiceRelay(GameServer& server, SocketLoop& loop, std::string address);
  int Open(int usersn);  // a new port in place of the one before; 0 when none can be had now
  void Close(int usersn);
  void Pass(const Session& speaker, std::string_view bytes);  // to the others in the speaker's room

 private:
  void Received(int usersn, const UdpListener::Peer& from, std::string_view bytes);
  GameServer& server;
  SocketLoop& loop;
  const std::string address;
  struct Line {
    std::unique_ptr<UdpListener> port;
    UdpListener::Peer peer;  // who has told her number first
  };
  std::map<int, Line> lines;  // by player
};

}  // namespace Server
