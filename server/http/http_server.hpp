#pragma once
// Files and answers over HTTP for one machine: updates, songs, uploads. Tests make it misbehave as networks
// do.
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
  // What goes wrong with the files it serves. All may change while it runs.
  struct Faults {
    std::atomic<std::int64_t> bytesPerSecond = 0;  // for each transfer; 0: as fast as it goes
    std::atomic<std::int64_t> cutAfter = -1;       // bytes of a transfer after which the line breaks
    std::atomic<int> damageEvery = 0;              // each n-th transfer has a wrong byte
    std::atomic<int> failEvery = 0;                // each n-th request is answered with 503
    std::atomic<bool> ignoreRanges = false;        // the whole file, whatever part was asked for
  };

  struct Request {
    std::string method, path, body;
    std::string address;                        // its sender's
    std::string host;                           // name or address by which the sender reaches this server
    std::string ticket;                         // of its header "Authorization: Bearer ..."
    std::map<std::string, std::string> fields;  // of the address, or of a form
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

  explicit HttpServer(int port = 0, const std::string& host = "127.0.0.1");  // port 0: any that is free
  ~HttpServer();

  int Port() const;
  std::string Url() const;  // "http://127.0.0.1:8080/"

  // The files below a folder; what names nothing there, or leads out of it, is not found. The longest
  // matching address wins, so a folder may hold another's place.
  void Serve(std::string address, std::string folder);
  // GET and POST, on any thread. A large form is read only where `admits` knows its sender by his ticket.
  void Answers(std::string address, std::function<Answer(const Request&)> answer,
               std::function<bool(const Request&)> admits = {});

  Faults faults;

  struct Transfer {
    std::string path;
    std::int64_t from = 0, sent = 0;
  };
  std::vector<Transfer> Transfers() const;  // the latest thousand since the last Forget()
  void Forget();

 private:
  struct Inner;
  std::unique_ptr<Inner> inner;
};
