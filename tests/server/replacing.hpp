#pragma once
#include "server/core/game_server.hpp"

// Replaces a request's handler during its own lifetime. Use it for handlers that refer to local variables:
// inhabitants and clients may still send requests after the test's body has ended.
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
