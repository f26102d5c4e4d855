#pragma once
// Serves files and answers over HTTP: updates, songs, uploads. Tests inject network faults.
#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class HttpServer {
 public:
  // Faults to inject into file transfers. May change at runtime.
  struct Faults {
    std::atomic<std::int64_t> bytesPerSecond = 0;  // per transfer; 0: unlimited
    std::atomic<std::int64_t> cutAfter = -1;       // bytes after which a transfer breaks off
    std::atomic<int> damageEvery = 0;              // each n-th transfer has a wrong byte
    std::atomic<int> failEvery = 0;                // each n-th request is answered with 503
    std::atomic<bool> ignoreRanges = false;        // always sends the whole file
  };

  struct Request {
    std::string method, path, body;
    std::string address;                        // the sender's IP address
    std::string host;                           // server name or address that the sender used
    std::string ticket;                         // from "Authorization: Bearer ..."
    std::map<std::string, std::string> fields;  // from the URL or a form
    struct File {
      std::string field, name, type, content;
    };
    std::vector<File> files;
  };
  struct Answer {
    std::string body;
    std::string type = "text/plain";
    int status = 200;
  };

  explicit HttpServer(int port = 0, const std::string& host = "127.0.0.1");  // port 0: any free one
  ~HttpServer();

  int Port() const;
  std::string Url() const;  // "http://127.0.0.1:8080/"

  // Serves the files in a folder, and 404 for paths that leave it. The longest matching address wins, so
  // folders may be nested.
  void ServeFolder(std::string address, std::string folder);
  // Handles GET and POST, on any thread. Reads large forms only if `admits` accepts the ticket.
  void Answers(std::string address, std::function<Answer(const Request&)> answer,
               std::function<bool(const Request&)> admits = {});

  Faults faults;

  struct Transfer {
    std::string path;
    std::int64_t from = 0, sent = 0;
  };
  std::vector<Transfer> Transfers() const;  // the latest thousand since the last ForgetTransfers()
  void ForgetTransfers();

 private:
  struct Inner;
  std::unique_ptr<Inner> inner;
};
