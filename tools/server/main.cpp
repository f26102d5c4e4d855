// The game server as a program of its own: game_server [--port 7700] [--address 127.0.0.1] [--accounts FILE]
// [--tables FOLDER] [--files FOLDER] [--http 7090]. It runs until it is stopped. Clients find their updates
// in the folder of files.
#include <csignal>
#include <cstdio>
#include <cstring>

#include "server/core/game_server.hpp"
#include "server/http/update_service.hpp"

int main(int count, char** words) {
  ServerOptions options{.port = 7700, .accounts = "build/server/core/accounts.json"};
  std::string files = "build/content/server";
  int http = 7090;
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
    else if (name == "--files")
      files = value;
    else if (name == "--http")
      http = ToNumber<int>(value).value_or(http);
    else
      return std::fprintf(stderr, "What is %s?\n", words[i]), 2;
  }
  if (options.tables.empty()) options.tables = files + "/tables";
  sigset_t ends;
  sigemptyset(&ends);
  for (int signal : {SIGINT, SIGTERM}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  try {
    GameServer server(options);
    HttpServer web(http, options.address);
    ServeUpdates(web, files, server.Port());
    std::printf("The game server listens on %s:%d.\n", options.address.c_str(), server.Port());
    std::fflush(stdout);
    int which = 0;
    sigwait(&ends, &which);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "The game server cannot run: %s\n", error.what());
    return 1;
  }
}
