#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "client/resources/download_file.hpp"
#include "client/resources/transfer.hpp"

namespace Common {

// Downloads neighbouring parts of one large server file with one request, and splits them into files. Each
// file is checked when complete, so a retry starts with the first missing one.
class BigDownloader {
 public:
  using Finished = std::function<void(const std::shared_ptr<Qm::DownloadFile>&)>;

  // Groups files that are near each other in a large file, with at most `gaps` unneeded bytes per group, and
  // `limit` bytes unless one file is larger. Omits files that are in no large file.
  static std::vector<std::unique_ptr<BigDownloader>> Group(
      const std::vector<std::shared_ptr<Qm::DownloadFile>>& files, std::int64_t limit, std::int64_t gaps);

  // Blocks. True if all files arrived; else the reason is logged.
  bool Run(int retries, const Finished& finished);
  void Abort();  // callable from any thread
  std::int64_t Received() const { return received; }
  const std::vector<std::shared_ptr<Qm::DownloadFile>>& Rest() const { return files; }  // not downloaded yet

 private:
  void TryDownload(const std::string& url, const Finished& finished);
  int index = 0;
  std::vector<std::shared_ptr<Qm::DownloadFile>> files;
  std::atomic<std::int64_t> received = 0;
  std::mutex mutex;
  HttpStream* open = nullptr;
  bool aborted = false;
};

}  // namespace Common
