#pragma once
// The HTTP library with our own connections and threads, so that no client blocks others.

// The installed library was built with these options.
#define CPPHTTPLIB_OPENSSL_SUPPORT
#define CPPHTTPLIB_ZLIB_SUPPORT
#define CPPHTTPLIB_BROTLI_SUPPORT
#include <httplib.h>

#include "server/http/client_threads.hpp"

class HttpLibrary : public httplib::Server {
 public:
  static constexpr std::size_t kLargestPost = 17 << 20;

  HttpLibrary();
  void Begin();  // call after binding to a port
  void End();    // call only after Begin

 private:
  void Accept();
  void Serve(int socket, ClientThreads::Address& from);

  ClientThreads callers{[this](int socket, ClientThreads::Address& from) { Serve(socket, from); }};
  std::thread accepting;
};
