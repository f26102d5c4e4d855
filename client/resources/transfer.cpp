/*
 * Downloads a URL into a temporary file beside the target, checks it and renames it over the
 * target. Small whole files are collected in memory first; ranges, resumed, packed and larger
 * files are streamed to disk block by block. A CRC is carried along with the bytes, so that
 * checking it needs no second pass over new data. The running stream is registered under a mutex,
 * which is how Abort reaches it from another thread.
 */
#include "client/resources/transfer.hpp"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "engine/data/file_limit.hpp"
#include "engine/data/lzma.hpp"
#include "engine/data/mapped_file.hpp"
#include "engine/device/files.hpp"

namespace {

constexpr std::size_t kBlock = 1 << 18;
constexpr std::int64_t kSmall = 1 << 18;
constexpr std::uint64_t kMostUnpacked = 256 << 20;  // resource lists have some megabytes

[[noreturn]] void Fail(const char* what) {
  throw std::runtime_error(std::string(what) + ": " + std::strerror(errno));
}

// `crc` must cover the whole file at `path`, including bytes kept from an earlier attempt. On a
// mismatch the file is deleted even for a resumable order, because appending to wrong bytes could
// not repair them.
void PutInPlace(const Transfer::Order& order, const std::string& path, std::uint32_t crc) {
  if ((order.crc && crc != order.crc) || (!order.md5.empty() && Md5OfFile(path) != order.md5)) {
    Files::Delete(path);
    throw std::runtime_error("the downloaded file's crc not match!");
  }
  if (order.flush) return Files::Rename(path, order.target);
  if (std::rename(FileLimit::PathToReplace(path).c_str(), FileLimit::PathToReplace(order.target).c_str()) !=
      0)
    Fail(order.target.c_str());
}

}  // namespace

GrowingFile::GrowingFile(const std::string& path, bool afresh)
    : file(::open(FileLimit::PathToWrite(path).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | (afresh ? O_TRUNC : 0),
                  0644)) {
  if (file < 0) Fail(path.c_str());
  // Starting at the end makes Add append to whatever an earlier attempt left.
  length = ::lseek(file, 0, SEEK_END);
}

GrowingFile::~GrowingFile() { ::close(file); }

void GrowingFile::Put(std::int64_t at, std::string_view bytes) {
  // pwrite may write only a part or be interrupted by a signal, so this repeats until nothing is
  // left. It takes an explicit position and does not touch the file offset.
  while (!bytes.empty()) {
    auto written = ::pwrite(file, bytes.data(), bytes.size(), at);
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) Fail("cannot write what was downloaded");
    at += written;
    bytes.remove_prefix(static_cast<std::size_t>(written));
  }
  if (at > length) length = at;
}

void GrowingFile::Clear() { SetLength(0); }

void GrowingFile::SetLength(std::int64_t bytes) {
  if (::ftruncate(file, bytes) != 0) Fail("cannot write what was downloaded");
  length = bytes;
}

HttpConnections::HttpConnections(int count) {
  // At least one connection, or Take would wait forever.
  for (int i = 0; i < std::max(1, count); ++i) pool->free.push_back(std::make_shared<HttpConnection>());
}

std::shared_ptr<HttpConnection> HttpConnections::Take() {
  std::unique_lock lock(pool->mutex);
  pool->returned.wait(lock, [&] { return !pool->free.empty(); });
  auto connection = std::move(pool->free.back());
  pool->free.pop_back();
  // The deleter puts the connection back instead of destroying it. It holds the pool itself, so a
  // connection may be released after the HttpConnections it came from is gone. Copies of
  // HttpConnections share one pool and thus one limit.
  return {connection.get(), [pool = pool, connection](HttpConnection*) {
            std::lock_guard lock(pool->mutex);
            pool->free.push_back(connection);
            pool->returned.notify_one();
          }};
}

std::unique_ptr<HttpStream> Transfer::Open(HttpRequest request, const Order& order) {
  request.wholeSeconds = order.mostSeconds;
  if (!request.range) request.readSeconds = 10;  // parts of large files may pause for longer
  auto stream = std::make_unique<HttpStream>(std::move(request));
  // Checking `aborted` and setting `open` under one lock leaves no gap: an Abort either comes
  // first and is noticed here, or finds the stream and aborts it.
  std::lock_guard lock(mutex);
  if (aborted) throw HttpError("the transfer was aborted");
  open = stream.get();
  return stream;
}

// Clears `open` before the stream is destroyed, so that Abort cannot call a dead stream. Streams
// that Open returned must therefore end here.
void Transfer::Close(std::unique_ptr<HttpStream> /*stream*/) {
  std::lock_guard lock(mutex);
  open = nullptr;
}

void Transfer::Abort() {
  std::lock_guard lock(mutex);
  aborted = true;
  if (open) open->Abort();
}

float Transfer::Progress() const {
  // Read once, so that the test and the division use the same value. It is -1 while the size is
  // unknown, which gives 0.
  std::int64_t all = total;
  return all > 0 ? std::min(1.f, static_cast<float>(received) / static_cast<float>(all)) : 0;
}

void Transfer::Run(const Order& order) {
  std::string temp = order.target + ".temp";
  bool isNew = order.from == 0 && order.to == kEnd && !order.unpack && !(order.resume && Files::Exists(temp));
  // When this returns false, `begun` holds the answered request, and Receive goes on with it
  // instead of asking again.
  if (isNew && ReceiveSmall(order)) return;
  std::uint32_t crc = 0;
  try {
    GrowingFile file(temp, !order.resume);
    // The checksum of kept bytes is the starting value for Receive, which extends it to the whole
    // file.
    crc = file.Length() ? Crc32OfFile(temp).value_or(0) : 0;
    crc = Receive(order, file, crc);
  } catch (...) {
    // Still set if opening the file failed before Receive took the stream over.
    if (begun) Close(std::move(begun));
    if (!order.resume || Files::Length(temp) == 0) Files::Delete(temp);
    throw;
  }
  if (order.unpack) {
    std::string unpacked = order.target + ".unpacked";
    // The order's checksums describe the unpacked content, so the CRC of the packed bytes is
    // dropped.
    crc = 0;
    try {
      GrowingFile file(unpacked, true);
      auto packed = MappedFile::Open(temp);
      if (!packed) throw std::runtime_error("cannot read " + temp);
      auto add = [&](std::string_view data) {
        file.Add(data);
        crc = Crc32(data, crc);
      };
      Lzma::Unpack(packed->Bytes(), add, kMostUnpacked);
    } catch (...) {
      Files::Delete(unpacked);
      // The packed file goes too, even with `resume`: it was received to its end, so continuing it
      // would not help.
      Files::Delete(temp);
      throw;
    }
    // Takes the packed file's name, so that the final step is the same for both kinds of order.
    Files::Rename(unpacked, temp);
  }
  PutInPlace(order, temp, crc);
}

// Receives a small file completely before writing it, so that the connection is free during the write.
bool Transfer::ReceiveSmall(const Order& order) {
  received = total = 0;
  HttpRequest request = HttpRequest::Get(order.url);
  request.connection = connections.Take();
  auto stream = Open(std::move(request), order);
  std::size_t size = 0;
  try {
    std::int64_t length = stream->Length();
    // 262144 bytes still count as small, one more does not. No body has been read yet, so Receive
    // gets it from the first byte. A file above `mostBytes` also goes there and is refused by its
    // size check.
    if (length < 0 || length > std::min(kSmall, order.mostBytes)) {
      begun = std::move(stream);
      return false;
    }
    total = length;
    buffer.resize(static_cast<std::size_t>(length) + 1);  // one more, to detect extra bytes
    while (std::size_t got = stream->Read(buffer.data() + size, buffer.size() - size)) {
      size += got;
      received = static_cast<std::int64_t>(size);
    }
    // For a length of 100 the buffer has room for 101 bytes, so reading 99 or 101 both end up
    // here.
    if (received != total) throw HttpError("the transfer of " + order.url + " ended early");
  } catch (...) {
    Close(std::move(stream));
    throw;
  }
  Close(std::move(stream));
  std::string_view bytes(buffer.data(), size);
  std::string temp = order.target + ".temp";
  try {
    // The temporary object closes the file at the end of this statement, before it is checked and
    // renamed.
    GrowingFile(temp, true).Add(bytes);
  } catch (...) {
    Files::Delete(temp);
    throw;
  }
  PutInPlace(order, temp, Crc32(bytes));
  return true;
}

std::uint32_t Transfer::Receive(const Order& order, GrowingFile& file, std::uint32_t crc) {
  std::int64_t length = order.to == kEnd ? -1 : order.to - order.from;
  if (length >= 0 && file.Length() > length) file.Clear(), crc = 0;  // left by another file
  received = file.Length();
  total = length;
  // An earlier attempt already fetched the whole range, so no request is made.
  if (file.Length() == length) return crc;

  // For the range 1000 to 5000 with 1500 bytes kept, this asks from 2500 on.
  std::int64_t from = order.from + file.Length();
  std::shared_ptr<HttpConnection> connection = nullptr;
  auto stream = std::move(begun);
  if (!stream) {
    // Also taken for range requests, which do not use it: it then just occupies a place in the
    // pool. Declared before `stream`, it is given back after the stream has closed.
    connection = connections.Take();
    HttpRequest request = HttpRequest::Get(order.url);
    if (from > 0 || length >= 0)
      request.range = {from, order.to};
    else
      request.connection = connection;
    stream = Open(std::move(request), order);
  }
  // Closes the stream on every way out, including the exceptions below.
  struct Closing {
    Transfer& transfer;
    std::unique_ptr<HttpStream>& stream;
    ~Closing() { transfer.Close(std::move(stream)); }
  } closing{*this, stream};

  try {
    stream->Status();
  } catch (const HttpError& error) {
    // The server has no more bytes: the checksum decides whether the file is complete.
    if (length < 0 && file.Length() > 0 && std::string_view(error.what()).starts_with("416")) return crc;
    throw;
  }
  if (stream->BodyOffset() != from) {  // the server ignored the range
    // Starting over works only if the wanted range begins at 0 and the body does too; otherwise
    // its bytes would land at wrong places.
    if (order.from > 0 || stream->BodyOffset() != 0)
      throw HttpError("the server gave another part of " + order.url);
    file.Clear();
    received = crc = 0;
  }
  std::int64_t coming = stream->Length();
  auto checkSize = [&](std::int64_t more) {
    // Subtracting avoids an overflow when `mostBytes` is INT64_MAX. Clearing the file makes Run
    // delete it, so the next attempt does not resume an oversized file.
    if (more <= order.mostBytes - file.Length()) return;
    file.Clear();
    throw HttpError(order.url + " is larger than expected");
  };
  if (length < 0 && coming >= 0) {
    checkSize(coming);
    // 1500 bytes kept and 2500 coming make 4000. If the server names no length, `total` stays -1
    // and the end of the stream counts as the end of the file.
    total = file.Length() + coming;
  }
  buffer.resize(kBlock);
  while (length < 0 || file.Length() < length) {
    // Never asks for more than the range still lacks, so a server that sends the whole file is cut
    // off at the right byte.
    std::size_t want = length < 0
                           ? kBlock
                           : static_cast<std::size_t>(std::min<std::int64_t>(kBlock, length - file.Length()));
    std::size_t got = stream->Read(buffer.data(), want);
    if (!got) break;
    checkSize(static_cast<std::int64_t>(got));
    std::string_view bytes(buffer.data(), got);
    file.Add(bytes);
    crc = Crc32(bytes, crc);
    received += static_cast<std::int64_t>(got);
  }
  if (std::int64_t all = total; all >= 0 && file.Length() != all)
    throw HttpError("the transfer of " + order.url + " ended early");
  return crc;
}
