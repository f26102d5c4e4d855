#pragma once
#include <map>

#include "engine/net/sockets.hpp"

namespace Server {

class GameServer;

// Passes the voices of a room on to those who are in it. A client tells his number (4 bytes, low byte first)
// until one byte comes back; from then on what he sends reaches the others. Probes of 12 bytes go back to
// where they came from. The line that has told a number first has it until it falls silent, or until its
// player asks for the relay anew: who only knows the number cannot take it over.
class VoiceRelay {
 public:
  VoiceRelay(GameServer& server, SocketLoop& loop, const std::string& address);
  int Port() const { return listener.Port(); }

 private:
  void Received(const UdpListener::Peer& from, std::string_view bytes);
  GameServer& server;
  struct Speaker {
    int number = 0;
    double heard = 0;  // when
  };
  std::map<UdpListener::Peer, Speaker> speakers;  // by where they are
  UdpListener listener;
};

}  // namespace Server
