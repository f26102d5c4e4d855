#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <string>
#include <vector>

#include "engine/data/checksum.hpp"
#include "engine/http/http.hpp"

// A file that grows. Written data survives a crash of the process. Throws if the disk is full.
class GrowingFile {
 public:
  GrowingFile(const std::string& path, bool afresh);
  GrowingFile(const GrowingFile&) = delete;
  ~GrowingFile();
  std::int64_t Length() const { return length; }
  void Add(std::string_view bytes) { Put(length, bytes); }
  void Put(std::int64_t at, std::string_view bytes);  // for parallel ranges; any thread
  void Clear();
  void SetLength(std::int64_t bytes);

 private:
  int file;
  std::atomic<std::int64_t> length = 0;
};

// A pool of connections for several transfers, which limits how many are open.
class HttpConnections {
 public:
  explicit HttpConnections(int count);
  std::shared_ptr<HttpConnection> Take();  // waits for a free connection; returned when released

 private:
  struct Pool {
    std::mutex mutex;
    std::condition_variable returned;
    std::vector<std::shared_ptr<HttpConnection>> free;
  };
  std::shared_ptr<Pool> pool = std::make_shared<Pool>();
};

// Downloads one file. It is written next to its target, with the suffix ".temp", and replaces the target once
// complete and checked. Until then the old file stays.
class Transfer {
 public:
  struct Order {
    std::string url, target;
    std::int64_t from = 0, to = kEnd;  // range in the server's file; `to` is exclusive
    std::uint32_t crc = 0;             // checksum of the target; 0: not checked
    std::string md5;                   // MD5 of the target; empty: not checked
    bool unpack = false;               // decompress after download
    bool resume = false;               // continue an earlier attempt; keep a partial file on failure
    bool flush = true;                 // sync to disk before replacing the target
    std::int64_t mostBytes = INT64_MAX;
    double mostSeconds = 0;  // 0: no limit
  };
  static constexpr std::int64_t kEnd = INT64_MAX;

  explicit Transfer(HttpConnections connections = HttpConnections(1)) : connections(std::move(connections)) {}

  void Run(const Order& order);  // blocks; throws on any error
  void Abort();                  // any thread; makes Run() fail from now on
  float Progress() const;        // any thread
  std::int64_t Received() const { return received; }

 private:
  bool ReceiveSmall(const Order& order);  // false for a large file: continue with `begun`
  std::uint32_t Receive(const Order& order, GrowingFile& file, std::uint32_t crc);  // returns the new CRC
  std::unique_ptr<HttpStream> Open(HttpRequest request, const Order& order);
  void Close(std::unique_ptr<HttpStream> stream);

  std::mutex mutex;
  HttpStream* open = nullptr;
  HttpConnections connections;
  std::unique_ptr<HttpStream> begun;
  std::string buffer;
  bool aborted = false;
  std::atomic<std::int64_t> received = 0, total = 0;
};
