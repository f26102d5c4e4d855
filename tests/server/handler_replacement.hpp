#pragma once
#include "server/core/game_server.hpp"

// Replaces a request's handler during its own lifetime. Use it for handlers that refer to local variables:
// inhabitants and clients may still send requests after the test's body has ended.
template <class Request>
class HandlerReplacement {
 public:
  HandlerReplacement(GameServer& server, std::function<void(Session&, const Request&)> answer)
      : server(server) {
    server.Replace<Request>(std::move(answer));
  }
  ~HandlerReplacement() { server.Restore<Request>(); }
  HandlerReplacement(const HandlerReplacement&) = delete;

 private:
  GameServer& server;
};
