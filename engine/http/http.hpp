#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/base/routine.hpp"

// A connection that stays open for the next transfer to the same server. One transfer at a time.
class HttpLine {
 public:
  HttpLine();
  ~HttpLine();
  HttpLine(const HttpLine&) = delete;

 private:
  friend class HttpStream;
  void* multi;
};

// What is asked for. Certificates are always checked, redirections followed, and no proxy is used.
struct HttpRequest {
  enum class Method { Get, Head, Post };
  struct File {
    std::string field, name, type, bytes;
  };

  std::string url;
  Method method = Method::Get;
  std::optional<std::pair<std::int64_t, std::int64_t>> range;  // the first byte, and the one behind the last
  std::vector<std::pair<std::string, std::string>> headers;

  // Of a POST: either a body of its own, or fields in their order. They travel URL-encoded, with a file or on
  // request as multipart/form-data; then values may hold any byte.
  std::string body, type;
  std::vector<std::pair<std::string, std::string>> fields;
  std::optional<File> file;
  bool multipart = false;

  std::shared_ptr<HttpLine> line;  // none: a connection of its own, closed afterwards
  double responseSeconds = 10;     // without any progress until the answer begins
  double readSeconds = 30;         // without any data after that
  double wholeSeconds = 0;         // for all of it; 0: as long as more than a trickle comes
  bool localFiles = false;         // also "file:///..."; never for addresses that come from outside

  static HttpRequest Get(std::string url) { return {.url = std::move(url)}; }
  static HttpRequest Head(std::string url) {
    return {.url = std::move(url), .method = Method::Head, .responseSeconds = 25};
  }
  static HttpRequest Post(std::string url, std::vector<std::pair<std::string, std::string>> fields) {
    return {.url = std::move(url), .method = Method::Post, .fields = std::move(fields)};
  }
};

struct HttpError : std::runtime_error {
  using runtime_error::runtime_error;
};

// A transfer on the caller's own thread, which waits in each call. Every failure is an HttpError, an answer
// with a status from 400 too.
class HttpStream {
 public:
  explicit HttpStream(HttpRequest request);  // does not wait yet
  ~HttpStream();

  int Status();           // waits for the answer
  std::int64_t Length();  // of the bytes that follow, -1 when the server does not say
  std::int64_t From();    // where they begin in the file: a server may ignore the range that was asked for
  std::string Header(std::string_view name);  // "" when it is not there

  std::size_t Read(char* buffer, std::size_t size);  // waits for at least one byte; 0 at the end
  std::string ReadAll(std::size_t limit = std::size_t{1} << 30);

  void Abort();                  // from any thread: whoever waits gets an error
  float UploadProgress() const;  // from any thread

 private:
  struct State;
  std::unique_ptr<State> state;
};

// A transfer that runs by itself. Look at it once per frame, or `co_await call->Wait()` in a routine;
// releasing it aborts it.
class HttpCall {
 public:
  using Finished = std::function<void(HttpCall&)>;

  // The answer goes to memory or, with a path, into that file; a failed transfer leaves no file behind.
  // `finished` runs on the transfer's own thread, not after the call was released, and may release it.
  static std::shared_ptr<HttpCall> Start(HttpRequest request, std::string saveTo = {},
                                         Finished finished = {});
  ~HttpCall();

  bool IsDone() const;
  Routine Wait() const;
  void Cancel();  // it is then done, with an error, as soon as it has noticed

  std::int64_t Received() const;
  std::int64_t Total() const;  // -1 when unknown
  float Progress() const;
  float UploadProgress() const;

  // Once it is done:
  const std::string& Error() const;  // empty after a success
  int Status() const;
  const std::string& Bytes() const;
  std::string Text() const;  // a damaged byte reads as U+FFFD

 private:
  struct Job;
  HttpCall() = default;
  std::shared_ptr<Job> job;
};

std::string UrlEncode(std::string_view text);
