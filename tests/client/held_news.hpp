#pragma once
#include "tests/client/playing.hpp"

// While this lives, the server hears Juno, but she hears nothing: she acts on what she was shown before. Then
// all of it comes, in its order.
class HeldNews {
 public:
  explicit HeldNews(LiveGame& game) : game(game) {
    game.server.Do([&] {
      game.server.between = [this](Server::Session&, const std::string& body) { waiting.push_back(body); };
    });
  }
  ~HeldNews() {
    game.Seconds(0.5);  // what she has asked for is on its way
    game.server.Do([&] {
      game.server.between = nullptr;
      for (auto& body : waiting) game.server.FindPlayer(game.usersn)->SendBody(body);
    });
  }
  HeldNews(const HeldNews&) = delete;

 private:
  LiveGame& game;
  std::vector<std::string> waiting;
};
