// The game server as a program of its own: game_server [--port 7700] [--address 127.0.0.1] [--accounts FILE]
// [--tables FOLDER]. It runs until it is stopped.
#include <csignal>
#include <cstdio>
#include <cstring>

#include "server/game_server.hpp"

int main(int count, char** words) {
  ServerOptions options{.port = 7700, .accounts = "build/server/accounts.json"};
  for (int i = 1; i + 1 < count; i += 2) {
    std::string name = words[i], value = words[i + 1];
    if (name == "--port")
      options.port = ToNumber<int>(value).value_or(options.port);
    else if (name == "--address")
      options.address = value;
    else if (name == "--accounts")
      options.accounts = value;
    else if (name == "--tables")
      options.tables = value;
    else
      return std::fprintf(stderr, "What is %s?\n", words[i]), 2;
  }
  sigset_t ends;
  sigemptyset(&ends);
  for (int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  try {
    GameServer server(options);
    std::printf("The game server listens on %s:%d.\n", options.address.c_str(), server.Port());
    std::fflush(stdout);
    int which = 0;
    sigwait(&ends, &which);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "The game server cannot run: %s\n", error.what());
    return 1;
  }
}
