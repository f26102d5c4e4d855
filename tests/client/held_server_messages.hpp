#pragma once
#include "tests/client/playing.hpp"

// During its lifetime, the server gets Juno's messages, but holds back its own, so she acts on old data. The
// destructor delivers them in order.
class HeldServerMessages {
 public:
  explicit HeldServerMessages(LiveGame& game) : game(game) {
    game.server.Do([&] {
      game.server.between = [this](Server::Session&, const std::string& body) { waiting.push_back(body); };
    });
  }
  ~HeldServerMessages() {
    game.Seconds(0.5);  // waits until the server has answered Juno's requests
    game.server.Do([&] {
      game.server.between = nullptr;
      for (auto& body : waiting) game.server.FindPlayer(game.usersn)->SendBody(body);
    });
  }
  HeldServerMessages(const HeldServerMessages&) = delete;

 private:
  LiveGame& game;
  std::vector<std::string> waiting;
};
