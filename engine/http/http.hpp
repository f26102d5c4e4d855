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
class HttpConnection {
 public:
  HttpConnection();
  ~HttpConnection();
  HttpConnection(const HttpConnection&) = delete;

 private:
  friend class HttpStream;
  void* multi;
};

// Certificates are always checked, redirections followed, and no proxy is used.
struct HttpRequest {
  enum class Method { Get, Head, Post };
  struct File {
    std::string field, name, type, bytes;
  };

  std::string url;
  Method method = Method::Get;
  std::optional<std::pair<std::int64_t, std::int64_t>> range;  // first byte, and the one after the last
  std::vector<std::pair<std::string, std::string>> headers;

  // For a POST: either `body`, or `fields` in order. Fields are URL-encoded, or sent as multipart/form-data
  // with a file or if `multipart` is set.
  std::string body, type;
  std::vector<std::pair<std::string, std::string>> fields;
  std::optional<File> file;
  bool multipart = false;

  std::shared_ptr<HttpConnection> connection;  // null: a new connection, closed afterwards
  double responseSeconds = 10;                 // longest pause before the answer begins
  double readSeconds = 30;                     // longest pause within the answer
  double wholeSeconds = 0;                     // limit for the whole transfer; 0: none while data flows
  bool localFiles = false;                     // allows "file:///...", but only within FileLimit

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

// A transfer on the caller's thread; its calls block. A failed transfer throws an HttpError; so does a status
// of 400 or more.
class HttpStream {
 public:
  explicit HttpStream(HttpRequest request);  // does not block
  ~HttpStream();

  int Status();                               // waits for the answer
  std::int64_t Length();                      // the body's length, -1 if unknown
  std::int64_t BodyOffset();                  // where the body begins in the file: servers may ignore `range`
  std::string Header(std::string_view name);  // "" if missing

  std::size_t Read(char* buffer, std::size_t size);  // waits for at least one byte; 0 at the end
  std::string ReadAll(std::size_t limit = std::size_t{1} << 30);

  void Abort();                  // thread-safe; blocked calls throw
  float UploadProgress() const;  // thread-safe

 private:
  struct State;
  std::unique_ptr<State> state;
};

// A transfer in the background. Poll it once per frame, or `co_await call->Wait()` in a routine; releasing it
// aborts it.
class HttpCall {
 public:
  using Finished = std::function<void(HttpCall&)>;

  // The answer goes to memory or into the file `saveTo`, which is deleted on failure. `finished` runs on the
  // transfer's thread, never after the call was released, and may release it.
  static std::shared_ptr<HttpCall> Start(HttpRequest request, std::string saveTo = {},
                                         Finished finished = {});
  ~HttpCall();

  bool IsDone() const;
  Routine Wait() const;
  void Cancel();  // IsDone soon turns true, with an error

  std::int64_t Received() const;
  std::int64_t Total() const;  // -1 when unknown
  float Progress() const;
  float UploadProgress() const;

  // Call these only once IsDone() is true:
  const std::string& Error() const;  // empty after a success
  int Status() const;
  const std::string& Bytes() const;
  std::string Text() const;  // damaged bytes become U+FFFD

 private:
  struct Job;
  HttpCall() = default;
  std::shared_ptr<Job> job;
};

std::string UrlEncode(std::string_view text);
