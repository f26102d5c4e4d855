/*
 * Downloads one file over several connections and can resume after an interruption. `Start`
 * launches a thread that learns the file's length, plans ranges or takes over those of an earlier
 * run, and lets one thread per unfinished range write into a shared temporary file. Only a
 * complete file is renamed to its target or handed to the callback, which runs on that background
 * thread. The owner polls `finish`, `error` and `process` meanwhile, and `Close` aborts the
 * streams and waits for the thread.
 */
#include "client/resources/file_downloader.hpp"

#include "engine/device/files.hpp"

namespace Qm {

CLASS(FileDownloader, Common::WebDownloaderBase);
FIELDS(FileDownloader, MAX_THREAD, PACKAGE_SIZE);

namespace {

// Stores the low 32 bits, lowest byte first: 1000 becomes E8 03 00 00. Nothing is lost, as
// `PlanParts` refuses longer files.
std::string Number(std::int64_t value) {
  std::string bytes;
  for (int i = 0; i < 4; ++i) bytes += static_cast<char>(value >> (8 * i));
  return bytes;
}

// Reverses `Number` and needs at least 4 bytes. Without the step through unsigned char, E8 could
// count as negative instead of 232.
std::int64_t ReadInt32(std::string_view bytes) {
  std::uint32_t value = 0;
  for (int i = 0; i < 4; ++i)
    value |= std::uint32_t{static_cast<unsigned char>(bytes[static_cast<std::size_t>(i)])} << (8 * i);
  return static_cast<std::int32_t>(value);
}

}  // namespace

FileDownloader::~FileDownloader() { Close(true); }

// The range arguments are ignored, since the parts are planned from the file's length.
void FileDownloader::DownloadFile(std::string url, std::string savePath, int, int) {
  Start(url, savePath, nullptr);
}

void FileDownloader::DownloadData(std::string url, std::string savePath, MethodCallback3 callback, int, int) {
  Start(url, savePath, callback);
}

void FileDownloader::Start(std::string url, std::string savePath, MethodCallback3 callback) {
  // An earlier run must end first: it uses the fields reset below, and assigning to a joinable
  // thread ends the program.
  Close(true);
  closed = finished = false;
  failure.clear();
  downloadSize = 0;
  totalSize = 1;
  thread = std::thread([this, url, savePath, callback] {
    try {
      Work(url, savePath, callback);
    } catch (const std::exception& error) {
      std::lock_guard lock(mutex);
      failure += (failure.empty() ? "" : "\n") + std::string(error.what());
    }
    // Set last, because `error` reports nothing until then.
    finished = true;
  });
}

void FileDownloader::Close(bool /*byself*/) {
  {
    // `Open` checks `closed` under the same lock, so a stream is either in the list and aborted
    // here, or refused there.
    std::lock_guard lock(mutex);
    closed = true;
    for (auto* stream : streams) stream->Abort();
  }
  // Outside the lock, which the ending threads need to remove their streams.
  if (thread.joinable()) thread.join();
}

std::string FileDownloader::error() {
  std::lock_guard lock(mutex);
  return finished ? failure : "";
}

// Resumed bytes count, so a continued download starts above 0. An empty file stays at 0 instead of
// dividing by zero.
float FileDownloader::process() {
  return static_cast<float>(downloadSize) / static_cast<float>(std::max<std::int64_t>(1, totalSize));
}

// Registers the stream for `Close`. Callers must call `Closed` before destroying it, even after an
// error, or a dangling pointer stays in the list.
std::unique_ptr<HttpStream> FileDownloader::Open(HttpRequest request) {
  auto stream = std::make_unique<HttpStream>(std::move(request));
  std::lock_guard lock(mutex);
  if (closed) throw HttpError("the transfer was aborted");
  streams.push_back(stream.get());
  return stream;
}

void FileDownloader::Closed(HttpStream* stream) {
  std::lock_guard lock(mutex);
  std::erase(streams, stream);
}

// Returns an earlier run's parts, if consistent.
std::vector<FileDownloader::Part> FileDownloader::ReadSavedParts(const std::string& savePath,
                                                                 std::int64_t length) {
  auto plan = Files::Read(savePath + ".downloadcfg");
  if (!plan || plan->empty() || plan->size() % 8 || Files::Length(savePath + ".temp") != length) return {};
  std::vector<Part> parts;
  std::int64_t before = 0, done = 0;
  for (std::size_t i = 0; i < plan->size(); i += 8) {
    Part part{ReadInt32(std::string_view(*plan).substr(i)), ReadInt32(std::string_view(*plan).substr(i + 4))};
    if (part.at < before || part.at > part.end) return {};
    // The stretch from the previous end to this position is already fetched. Parts (400, 500) and
    // (700, 1000) give 400 + 200 = 600 bytes.
    done += part.at - before;
    before = part.end;
    parts.push_back(part);
  }
  if (before != length) return {};
  downloadSize = done;
  return parts;
}

std::vector<FileDownloader::Part> FileDownloader::PlanParts(const std::string& url,
                                                            const std::string& savePath) {
  auto stream = Open(HttpRequest::Head(url));
  std::int64_t length;
  try {
    length = stream->Length();
  } catch (...) {
    Closed(stream.get());
    throw;
  }
  Closed(stream.get());
  // The plan stores positions in 32 bits, which limits the length.
  if (length < 0 || length > INT32_MAX) throw HttpError("the server does not say how long " + url + " is");
  totalSize = length;
  if (auto parts = ReadSavedParts(savePath, length); !parts.empty()) return parts;

  // By default 2500000 bytes give 2 + 1 = 3 parts; the last one also takes the remainder of the
  // division.
  std::int64_t count =
      std::min<std::int64_t>(std::max(1, MAX_THREAD), length / std::max(1, PACKAGE_SIZE) + 1);
  GrowingFile(savePath + ".temp", true).SetLength(length);
  std::vector<Part> parts;
  std::string plan;
  for (std::int64_t i = 0; i < count; ++i) {
    parts.push_back({i * (length / count), i + 1 == count ? length : (i + 1) * (length / count)});
    plan += Number(parts.back().at) + Number(parts.back().end);
  }
  Files::Write(savePath + ".downloadcfg", plan);
  return parts;
}

void FileDownloader::FetchPart(const std::string& url, int index, Part part, GrowingFile& file,
                               GrowingFile& plan) {
  HttpRequest request = HttpRequest::Get(url);
  request.range = {part.at, part.end};
  auto stream = Open(std::move(request));
  try {
    // A server that ignores ranges sends the whole file, which is usable only if this part is the
    // whole file.
    if (stream->Status() != 206 && !(part.at == 0 && part.end == totalSize))
      throw HttpError("the server gives no parts of " + url);
    if (stream->BodyOffset() != part.at) throw HttpError("the server gave another part of " + url);
    std::string buffer(1 << 16, '\0');
    while (part.at < part.end) {
      std::size_t got =
          stream->Read(buffer.data(), std::min(buffer.size(), static_cast<std::size_t>(part.end - part.at)));
      if (!got) throw HttpError("a part of " + url + " ended early");
      // Written before its position is saved: a stop in between repeats a block but leaves no gap.
      file.Put(part.at, {buffer.data(), got});
      part.at += static_cast<std::int64_t>(got);
      plan.Put(8 * index, Number(part.at));  // never more than the file holds
      downloadSize += static_cast<std::int64_t>(got);
    }
  } catch (...) {
    Closed(stream.get());
    throw;
  }
  Closed(stream.get());
}

void FileDownloader::Work(const std::string& url, const std::string& savePath,
                          const MethodCallback3& callback) {
  std::string temp = savePath + ".temp", config = savePath + ".downloadcfg";
  {
    auto parts = PlanParts(url, savePath);
    GrowingFile file(temp, false), plan(config, false);
    std::vector<std::thread> threads;
    for (std::size_t i = 0; i < parts.size(); ++i) {
      // Completed by an earlier run.
      if (parts[i].at == parts[i].end) continue;
      // Only `i` is copied; the rest may be referenced because the threads are joined before this
      // block ends.
      threads.emplace_back([&, i] {
        try {
          FetchPart(url, static_cast<int>(i), parts[i], file, plan);
        } catch (const std::exception& error) {
          std::lock_guard lock(mutex);
          failure += (failure.empty() ? "" : "\n") + std::string(error.what());
        }
      });
    }
    for (auto& thread : threads) thread.join();
  }
  {
    std::lock_guard lock(mutex);
    // Both files stay, so that another run can continue from them.
    if (!failure.empty() || downloadSize != totalSize) return;
  }
  Files::Delete(config);
  if (!callback) return Files::Rename(temp, savePath);
  auto bytes = Files::Read(temp);
  if (!bytes) throw std::runtime_error("cannot read " + temp);
  callback(Args{Bytes(std::move(*bytes)), savePath});
  Files::Delete(temp);
}

}  // namespace Qm
