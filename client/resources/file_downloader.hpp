#pragma once
#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "client/resources/web_downloader.hpp"

namespace Qm {

// Downloads one file in up to five parallel parts, into target + ".temp"; target + ".downloadcfg" stores
// their progress, so that another run fetches only the rest. It has 8 bytes per part, little-endian: the
// position reached, and the end.
class FileDownloader : public Common::WebDownloaderBase {
 public:
  static inline int MAX_THREAD = 5;
  static inline int PACKAGE_SIZE = 1048576;  // a file gets one more part per this many bytes

  ~FileDownloader() override;
  void DownloadFile(std::string url, std::string savePath, int startpos, int endpos) override;
  void DownloadData(std::string url, std::string savePath, MethodCallback3 callback, int startpos,
                    int endpos) override;
  void Close(bool byself) override;
  bool finish() override { return finished; }
  std::string error() override;
  float process() override;

 private:
  struct Part {
    std::int64_t at, end;
  };
  void Start(std::string url, std::string savePath, MethodCallback3 callback);
  void Work(const std::string& url, const std::string& savePath, const MethodCallback3& callback);
  std::vector<Part> PlanParts(const std::string& url, const std::string& savePath);
  std::vector<Part> ReadSavedParts(const std::string& savePath, std::int64_t length);
  void FetchPart(const std::string& url, int index, Part part, GrowingFile& file, GrowingFile& plan);
  std::unique_ptr<HttpStream> Open(HttpRequest request);
  void Closed(HttpStream* stream);

  std::thread thread;
  std::mutex mutex;
  std::vector<HttpStream*> streams;
  std::string failure;
  bool closed = false;
  std::atomic<std::int64_t> downloadSize = 0, totalSize = 1;
  std::atomic<bool> finished = false;
};

}  // namespace Qm
