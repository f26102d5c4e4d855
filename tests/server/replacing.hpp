#pragma once
#include "server/core/game_server.hpp"

// GameServer::Replace for as long as this lives. The town's people and a client's last request ask also when
// the test's body has ended: an answer that refers to something above it belongs in here.
template <class Request>
class Replacing {
 public:
  Replacing(GameServer& server, std::function<void(Session&, const Request&)> answer) : server(server) {
    server.Replace<Request>(std::move(answer));
  }
  ~Replacing() { server.Restore<Request>(); }
  Replacing(const Replacing&) = delete;

 private:
  GameServer& server;
};
