#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "engine/data/checksum.hpp"
#include "engine/http/http.hpp"

// A file that grows. What was written is there, also when the process ends at once. A full disk is an error.
class GrowingFile {
 public:
  GrowingFile(const std::string& path, bool afresh);
  GrowingFile(const GrowingFile&) = delete;
  ~GrowingFile();
  std::int64_t Length() const { return length; }
  void Add(std::string_view bytes) { Put(length, bytes); }
  void Put(std::int64_t at, std::string_view bytes);  // for ranges that arrive side by side; any thread
  void Clear();
  void SetLength(std::int64_t bytes);

 private:
  int file;
  std::atomic<std::int64_t> length = 0;
};

// The connections that several transfers share, so that no more are open at once.
class HttpLines {
 public:
  explicit HttpLines(int count);
  std::shared_ptr<HttpLine> Take();  // waits for a free one; letting go of it gives it back

 private:
  struct Pool {
    std::mutex mutex;
    std::condition_variable returned;
    std::vector<std::shared_ptr<HttpLine>> free;
  };
  std::shared_ptr<Pool> pool = std::make_shared<Pool>();
};

// One file on its way from a server. It grows beside its target, under the target's name and ".temp";
// complete and checked it takes the target's place. Until then the old file stays as it was.
class Transfer {
 public:
  struct Order {
    std::string url, target;
    std::int64_t from = 0, to = kEnd;  // the part of the server's file; `to` is the byte behind the last
    std::uint32_t crc = 0;             // of the target; 0: not checked
    std::string md5;                   // likewise; empty: not checked
    bool unpack = false;               // it comes in the LZMA framing
    bool resume = false;  // what an earlier attempt has left is used, and a failure leaves its own
    bool flush = true;    // it is on the disk before it takes its place
    std::int64_t mostBytes = INT64_MAX;
    double mostSeconds = 0;  // 0: no limit
  };
  static constexpr std::int64_t kEnd = INT64_MAX;

  explicit Transfer(HttpLines lines = HttpLines(1)) : lines(std::move(lines)) {}

  void Run(const Order& order);  // on the caller's thread; throws whatever went wrong
  void Abort();                  // any thread: Run() fails, now and ever after
  float Progress() const;        // any thread
  std::int64_t Received() const { return received; }

 private:
  bool ReceiveSmall(const Order& order);  // false when it is not: then its transfer has begun
  std::uint32_t Receive(const Order& order, GrowingFile& file, std::uint32_t crc);  // sums up
  std::unique_ptr<HttpStream> Open(HttpRequest request, const Order& order);
  void Close(std::unique_ptr<HttpStream> stream);

  std::mutex mutex;
  HttpStream* open = nullptr;
  HttpLines lines;
  std::unique_ptr<HttpStream> begun;
  std::string buffer;
  bool aborted = false;
  std::atomic<std::int64_t> received = 0, total = 0;
};
