#pragma once
// The HTTP library with lines and threads of our own, so that no slow caller keeps others out.

// The library was built with these.
#define CPPHTTPLIB_OPENSSL_SUPPORT
#define CPPHTTPLIB_ZLIB_SUPPORT
#define CPPHTTPLIB_BROTLI_SUPPORT
#include <httplib.h>

#include <atomic>

class HttpLibrary : public httplib::Server {
 public:
  static constexpr std::size_t kLargestPost = 17 << 20;

  struct Load {
    std::atomic<int> callers = 0;            // with a thread
    std::atomic<std::int64_t> arriving = 0;  // bytes of requests that have not been answered
  };

  HttpLibrary();
  void WidenQueue() { ::listen(svr_sock_, 512); }  // the library lets 5 callers wait

 private:
  bool process_and_close_socket(socket_t socket) override;

  Load load;
};
