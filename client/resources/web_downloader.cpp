/*
 * Runs one Transfer at a time on a background thread and leaves its outcome to be polled. Each
 * start first aborts and joins the previous thread, then creates a new Transfer, since an aborted
 * one stays aborted. The subclasses differ only in the order they build from the same arguments.
 */
#include "client/resources/web_downloader.hpp"

#include "engine/device/files.hpp"

namespace Common {

CLASS(WebDownloaderBase, Object);
METHODS(WebDownloaderBase, DownloadFile, DownloadData, Close, finish, error, process);
CLASS(SmallDownloader, WebDownloaderBase);
CLASS(WebDownloader, WebDownloaderBase);

ThreadedDownloader::~ThreadedDownloader() { Close(true); }

void ThreadedDownloader::Start(std::function<void(Transfer&)> work) {
  // The old thread must have ended before the results are reset and `thread` is assigned;
  // assigning to a joinable std::thread ends the process.
  Close(true);
  finished = false;
  failure.clear();
  transfer = std::make_shared<Transfer>();
  thread = std::thread([this, work = std::move(work), transfer = transfer] {
    try {
      work(*transfer);
    } catch (const std::exception& error) {
      failure = error.what();
    }
    // Set last, because `error` reads `failure` only once this is true.
    finished = true;
  });
}

void ThreadedDownloader::DownloadFile(std::string url, std::string savePath, int startpos, int endpos) {
  Start([order = MakeOrder(std::move(url), std::move(savePath), startpos, endpos)](Transfer& transfer) {
    transfer.Run(order);
  });
}

void ThreadedDownloader::DownloadData(std::string url, std::string savePath, MethodCallback3 callback,
                                      int startpos, int endpos) {
  auto order = MakeOrder(std::move(url), savePath, startpos, endpos);
  // A separate name keeps a file already at savePath untouched.
  order.target += ".data";
  Start([order, savePath, callback](Transfer& transfer) {
    transfer.Run(order);
    auto bytes = Files::Read(order.target);
    Files::Delete(order.target);
    if (!bytes) throw std::runtime_error("download data fail! the userdata is error!");
    // Runs before `finished` is set, and a std::exception thrown by it is reported as the
    // download's error.
    callback(Args{Bytes(std::move(*bytes)), savePath});
  });
}

// Blocks until the thread has ended, callback included. It must not be called from that callback,
// as a thread cannot join itself.
void ThreadedDownloader::Close(bool /*byself*/) {
  if (transfer) transfer->Abort();
  if (thread.joinable()) thread.join();
}

float ThreadedDownloader::process() { return transfer ? transfer->Progress() : 0; }

Transfer::Order SmallDownloader::MakeOrder(std::string url, std::string savePath, int startpos, int endpos) {
  return {
      .url = std::move(url), .target = std::move(savePath), .from = startpos, .to = endpos, .resume = true};
}

Transfer::Order WebDownloader::MakeOrder(std::string url, std::string savePath, int /*startpos*/,
                                         int /*endpos*/) {
  return {.url = std::move(url), .target = std::move(savePath)};
}

}  // namespace Common
