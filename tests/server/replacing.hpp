#pragma once
#include "server/core/game_server.hpp"

// GameServer::Replace for its own lifetime. Inhabitants and a client's last request may still ask after the
// test's body has ended, so use it for answers that refer to local variables.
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
