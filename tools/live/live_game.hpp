#pragma once
#include "client/core/callbacks.hpp"
#include "server/core/game_server.hpp"
#include "server/http/http_server.hpp"
#include "tools/journey/player.hpp"
#include "tools/live/slow_connection.hpp"

// The whole game with its own server, on free ports: Juno has signed in and is on the square. Her account is
// not the first. From then on, Player::Frames moves the clock of both, unless the game has a window.
class LiveGame : public Player {
 public:
  struct Options {
    std::string home;      // where the game keeps its files
    std::string pictures;  // folder for Shot
    bool draws = false, window = false;
    std::string content = Server::ServerOptions().content;  // the built files that the server offers
    double lineDelay = 0;                                   // seconds each way, after signing in
  };
  explicit LiveGame(const Options& options);

  void Restart();                                        // restarts the game, and signs in again
  void Open(const std::string& window, Args pars = {});  // waits until it is open, or throws
  static Value Lua(const std::string& source);           // runs a script, and returns its result

  GameServer server;
  std::optional<SlowConnection> line;
  HttpServer updates;
  int usersn = 0;  // Juno's

 private:
  void Launch();
  void SignIn();

  const Options options;
  struct Running {  // stops the game before its servers, even if sign-in fails
    ~Running();
  } running;
};
