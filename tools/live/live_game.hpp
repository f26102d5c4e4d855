#pragma once
#include "client/core/callbacks.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"
#include "tools/journey/player.hpp"
#include "tools/live/slow_line.hpp"

// The whole game with a server of its own, on free ports: Juno has signed in and stands in the square. Hers
// is not the town's first account. From then on the clock of both moves with the player's frames.
class LiveGame : public Player {
 public:
  struct Options {
    std::string home;      // where the game keeps its files
    std::string pictures;  // the folder for what Shot sees
    bool draws = false, window = false;
    std::string content = Server::ServerOptions().content;  // what the server hands out
    double lineDelay = 0;                                   // seconds each way, once she has signed in
  };
  explicit LiveGame(const Options& options);

  void Restart();                                        // as after a kill, up to the square
  void Open(const std::string& window, Args pars = {});  // and waits until it has arrived; throws
  static Value Lua(const std::string& source);           // what it returns

  GameServer server;
  std::optional<SlowLine> line;
  HttpServer updates;
  int usersn = 0;  // Juno's

 private:
  void Launch();
  void SignIn();

  const Options options;
  struct Running {  // ends the game before its servers, also when the sign-in fails
    ~Running();
  } running;
};
