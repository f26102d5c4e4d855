#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "client/resources/download_file.hpp"
#include "client/resources/transfer.hpp"

namespace Common {

// Neighbouring files of one large server file, fetched with one request and cut apart as they come. Each is
// checked as soon as it is whole, so another attempt begins with the first that is not.
class BigDownloader {
 public:
  using Finished = std::function<void(const std::shared_ptr<Qm::DownloadFile>&)>;

  // Puts files into groups: of one large file, in its order, at most `limit` bytes and `gaps` unwanted bytes
  // a group. What lies in no large file is left out.
  static std::vector<std::unique_ptr<BigDownloader>> Group(
      const std::vector<std::shared_ptr<Qm::DownloadFile>>& files, std::int64_t limit, std::int64_t gaps);

  // On the caller's thread. True when all files have come; else the log says why.
  bool Run(int retries, const Finished& finished);
  void Abort();  // any thread
  std::int64_t Received() const { return received; }
  const std::vector<std::shared_ptr<Qm::DownloadFile>>& Rest() const { return files; }  // still to come

 private:
  void Attempt(const std::string& url, const Finished& finished);
  int index = 0;
  std::vector<std::shared_ptr<Qm::DownloadFile>> files;
  std::atomic<std::int64_t> received = 0;
  std::mutex mutex;
  HttpStream* open = nullptr;
  bool aborted = false;
};

}  // namespace Common
