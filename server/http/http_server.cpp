/*
 * Serves files from folders and the answers of registered services, and can spoil file transfers
 * on purpose through `faults`. The constructor installs the handlers, binds the port and starts
 * the library. A request first passes CheckHeaders, before its body is read; Answer then looks for
 * a service, and a GET without one falls through to Send, which streams a mapped file through
 * SendBlock. Folders, services and transfers share one mutex, which is released before a service
 * runs or a block is written.
 */
#include "server/http/http_server.hpp"

#include <deque>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "engine/data/mapped_file.hpp"
#include "engine/net/sockets.hpp"
#include "server/http/http_library.hpp"

namespace {

constexpr std::size_t kBlock = 1 << 20, kLargeForm = 1 << 20;
constexpr std::size_t kRemembered = 1000;  // transfers
// The library refuses URL-encoded forms over 8 KB, so they get this type and are parsed here.
constexpr const char* kLongForm = "application/x-long-form";

}  // namespace

struct HttpServer::Inner {
  HttpLibrary library;
  std::string host;
  int port = 0;

  mutable std::mutex mutex;
  std::map<std::string, std::string> folders;
  struct Service {
    std::function<Answer(const Request&)> answer;
    std::function<bool(const Request&)> admits;
  };
  std::map<std::string, Service> services;
  std::deque<std::shared_ptr<Transfer>> transfers;
  std::atomic<int> requests = 0;

  // The longest prefix wins: of "/a/" and "/a/b/", the path "/a/b/c" gets the second. The result
  // points into the map, so the mutex must be held while it is used.
  template <class T>
  static const std::pair<const std::string, T>* Match(const std::map<std::string, T>& places,
                                                      const std::string& path) {
    const std::pair<const std::string, T>* best = nullptr;
    for (auto& place : places)
      if (path.starts_with(place.first) && (!best || place.first.size() > best->first.size())) best = &place;
    return best;
  }

  std::string FileOf(const std::string& path) const {
    std::lock_guard lock(mutex);
    auto* place = Match(folders, path);
    if (!place) return {};
    // Normalizing resolves the inner steps: "a/../b" becomes "b", while "a/../../b" becomes
    // "../b", which the next check refuses.
    std::filesystem::path name = std::filesystem::path(path.substr(place->first.size())).lexically_normal();
    if (name.empty() || name.is_absolute() || name.begin()->string() == "..") return {};
    return place->second + "/" + name.string();
  }

  // Limits a range to the file, which the library does not. False if it lies past the end.
  static bool ClampRange(httplib::Range& range, std::int64_t size) {
    auto& [first, last] = range;
    // A negative `first` asks for the last bytes: of 1000 bytes, {-1, 300} becomes 700 to 999. An
    // open end, {700, -1}, gives the same. {1000, -1} becomes 1000 to 999 and is refused, as is
    // every range of an empty file.
    if (first < 0) first = std::max<std::int64_t>(0, size - last), last = size - 1;
    if (last < 0 || last >= size) last = size - 1;
    return first <= last;
  }

  // Sends a block of `left`. False ends the transfer.
  bool SendBlock(const Faults& faults, Transfer& transfer, std::string_view left, bool isDamaged,
                 httplib::DataSink& sink) {
    const std::int64_t speed = faults.bytesPerSecond, cut = faults.cutAfter;
    std::int64_t sent = 0;
    {
      std::lock_guard lock(mutex);
      sent = transfer.sent;
    }
    if (cut >= 0 && sent >= cut) return false;
    std::size_t size = std::min(left.size(), kBlock);
    // Slows down by sending small blocks: at 1,000,000 bytes a second, a block has 20,000 bytes
    // and is followed by a pause of 20 ms. The minimum of one byte keeps a very low speed from
    // giving empty blocks.
    if (speed) size = std::min(size, static_cast<std::size_t>(std::max<std::int64_t>(1, speed / 50)));
    // With a cut after 5000 bytes and 4000 sent, 1000 more go out, and the next call ends the
    // transfer.
    if (cut >= 0) size = std::min(size, static_cast<std::size_t>(cut - sent));
    std::string damaged;
    // Flips one bit in the middle of the first block. This needs a copy, as `left` is part of the
    // mapped file.
    if (isDamaged && !sent) {
      damaged = left.substr(0, size);
      damaged[size / 2] ^= 0x20;
    }
    const bool isWritten = sink.write(damaged.empty() ? left.data() : damaged.data(), size);
    if (speed)
      std::this_thread::sleep_for(
          std::chrono::microseconds(static_cast<std::int64_t>(size) * 1000000 / speed));
    std::lock_guard lock(mutex);
    transfer.sent += static_cast<std::int64_t>(size);
    return isWritten;
  }

  void Send(const Faults& faults, const httplib::Request& request, httplib::Response& response) {
    // Failed requests and missing files count too: with `failEvery` 3, requests 3, 6 and 9 get
    // 503.
    const int number = ++requests;
    if (const int every = faults.failEvery; every && number % every == 0) {
      response.status = 503;
      return;
    }
    auto file = MappedFile::Open(FileOf(request.path));
    if (!file) {
      response.status = 404;
      return;
    }
    const auto bytes = file->Bytes();
    // The library applies the ranges after this handler returns, so they are changed in the
    // request itself. With several ranges, or with `ignoreRanges`, the whole file is sent.
    auto& ranges = const_cast<httplib::Request&>(request).ranges;
    if (faults.ignoreRanges || ranges.size() > 1) ranges.clear();
    if (!ranges.empty() && !ClampRange(ranges[0], std::ssize(bytes))) {
      ranges.clear();
      response.status = 416;
      response.set_header("Content-Range", "bytes */" + std::to_string(bytes.size()));
      return;
    }
    response.set_header("Accept-Ranges", "bytes");
    // Shared with the provider below, so that a running transfer can still count its bytes after
    // the list has dropped it.
    auto transfer = std::make_shared<Transfer>(Transfer{request.path, ranges.empty() ? 0 : ranges[0].first});
    {
      std::lock_guard lock(mutex);
      transfers.push_back(transfer);
      if (transfers.size() > kRemembered) transfers.pop_front();
    }
    if (bytes.empty()) return response.set_content("", "application/octet-stream");
    const int every = faults.damageEvery;
    // Capturing `file` keeps the mapping while the library sends, which happens after Send has
    // returned. `faults` is captured by reference, so speed and cut are read anew for each block,
    // while damage is decided now.
    response.set_content_provider(bytes.size(), "application/octet-stream",
                                  [this, &faults, file, transfer, isDamaged = every && number % every == 0](
                                      std::size_t from, std::size_t length, httplib::DataSink& sink) {
                                    return SendBlock(faults, *transfer, file->Bytes().substr(from, length),
                                                     isDamaged, sink);
                                  });
  }

  // Returns a copy, so that the functions run without the mutex and stay valid if the service is
  // replaced meanwhile.
  Service ServiceAt(const std::string& path) const {
    std::lock_guard lock(mutex);
    auto* place = Match(services, path);
    return place ? place->second : Service{};
  }

  static Request HeadOf(const httplib::Request& request) {
    Request head{.method = request.method, .path = request.path, .address = request.remote_addr};
    const std::string host = request.get_header_value("Host");
    head.host = host.substr(0, host.find(':'));
    if (!IsHostName(head.host)) head.host = request.local_addr;
    const std::string right = request.get_header_value("Authorization");
    if (const auto words = Split(right, ' '); words.size() == 2 && words[0] == "Bearer")
      head.ticket = words[1];
    return head;
  }

  // Returns an error status, or 0. Requires a length, on which the library's limit relies.
  int CheckHeaders(const httplib::Request& request) const {
    if (request.method == "GET" || request.method == "HEAD") return 0;
    if (!request.has_header("Content-Length") || request.has_header("Transfer-Encoding") ||
        request.has_header("Content-Encoding"))
      return 411;
    const auto length = ToNumber<std::uint64_t>(request.get_header_value("Content-Length"));
    if (!length) return 400;
    if (*length <= kLargeForm) return 0;
    // A longer body needs a service that admits it by its headers. A service without `admits`
    // refuses it, just as a path without a service does.
    const auto admits = ServiceAt(request.path).admits;
    return admits && admits(HeadOf(request)) ? 0 : 403;
  }

  // Returns false if no service covers the path, and leaves the rest to the handler: GET then
  // tries the folders, POST gives 404.
  bool Answer(const httplib::Request& request, httplib::Response& response) {
    const auto answer = ServiceAt(request.path).answer;
    if (!answer) return false;
    Request asked = HeadOf(request);
    asked.body = request.body;
    auto params = request.params;
    if (request.get_header_value("Content-Type") == kLongForm)
      httplib::detail::parse_query_text(request.body, params);
    // A repeated name keeps its last value, and a multipart field below replaces a parameter of
    // the same name.
    for (auto& [name, value] : params) asked.fields[name] = value;
    for (auto& [name, file] : request.files) {
      if (file.filename.empty() && file.content_type.empty())
        asked.fields[name] = file.content;
      else
        asked.files.push_back({name, file.filename, file.content_type, file.content});
    }
    auto given = answer(asked);
    response.status = given.status;
    const_cast<httplib::Request&>(request).ranges.clear();  // many ranges inflate a short answer
    response.set_content(std::move(given.body), given.type);
    return true;
  }
};

HttpServer::HttpServer(int port, const std::string& host) : inner(std::make_unique<Inner>()) {
  auto& library = inner->library;
  library.set_tcp_nodelay(true);
  library.set_socket_options([](socket_t socket) {  // the library's default would share the port
    int yes = 1;
    ::setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  });
  library.set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& response) {
    // Compares only the beginning, because a charset may follow. Answer later looks for exactly
    // kLongForm.
    if (request.get_header_value("Content-Type").starts_with("application/x-www-form-urlencoded"))
      const_cast<httplib::Request&>(request).headers.find("Content-Type")->second = kLongForm;
    const int refusal = inner->CheckHeaders(request);
    if (!refusal) return httplib::Server::HandlerResponse::Unhandled;
    response.status = refusal;
    return httplib::Server::HandlerResponse::Handled;
  });
  library.Get(".*", [this](const httplib::Request& request, httplib::Response& response) {
    if (!inner->Answer(request, response)) inner->Send(faults, request, response);
  });
  library.Post(".*", [this](const httplib::Request& request, httplib::Response& response) {
    if (!inner->Answer(request, response)) response.status = 404;
  });
  inner->host = host;
  inner->port = port ? port : library.bind_to_any_port(host);
  // Throwing from the constructor skips the destructor, so End is not called without Begin.
  if (inner->port <= 0 || (port && !library.bind_to_port(host, port)))
    throw std::runtime_error("cannot serve HTTP at " + host + ":" + std::to_string(port));
  library.Begin();
}

// Joins all threads while `inner` and `faults`, which the handlers use, still exist.
HttpServer::~HttpServer() { inner->library.End(); }

int HttpServer::Port() const { return inner->port; }
std::string HttpServer::Url() const {
  return "http://" + inner->host + ":" + std::to_string(inner->port) + "/";
}

// May be called while requests are being served. The same address again replaces its folder.
void HttpServer::ServeFolder(std::string address, std::string folder) {
  std::lock_guard lock(inner->mutex);
  inner->folders[std::move(address)] = std::move(folder);
}

void HttpServer::Answers(std::string address, std::function<Answer(const Request&)> answer,
                         std::function<bool(const Request&)> admits) {
  std::lock_guard lock(inner->mutex);
  inner->services[std::move(address)] = {std::move(answer), std::move(admits)};
}

std::vector<HttpServer::Transfer> HttpServer::Transfers() const {
  std::lock_guard lock(inner->mutex);
  std::vector<Transfer> all;
  // Copied under the mutex, since SendBlock may be raising `sent` at the same time.
  for (auto& transfer : inner->transfers) all.push_back(*transfer);
  return all;
}

void HttpServer::ForgetTransfers() {
  std::lock_guard lock(inner->mutex);
  inner->transfers.clear();
}
