#pragma once
#include <atomic>
#include <string>
#include <thread>

#include "client/core/callbacks.hpp"
#include "client/resources/transfer.hpp"
#include "engine/base/held.hpp"

namespace Common {

// Downloads one file after another in the background. Poll `finish` until true; then `error` is empty on
// success. DownloadData's callback gets [bytes, save path] on the transfer's thread, and no file is saved.
class WebDownloaderBase : public Object {
 public:
  virtual void DownloadFile(std::string url, std::string savePath, int startpos, int endpos) = 0;
  virtual void DownloadData(std::string url, std::string savePath, MethodCallback3 callback, int startpos,
                            int endpos) = 0;
  virtual void Close(bool byself) = 0;
  virtual bool finish() = 0;
  virtual std::string error() = 0;
  virtual float process() = 0;
};

// Base of SmallDownloader and WebDownloader: one transfer on a thread.
class ThreadedDownloader : public WebDownloaderBase {
 public:
  ~ThreadedDownloader() override;
  void DownloadFile(std::string url, std::string savePath, int startpos, int endpos) override;
  void DownloadData(std::string url, std::string savePath, MethodCallback3 callback, int startpos,
                    int endpos) override;
  void Close(bool byself) override;
  bool finish() override { return finished; }
  std::string error() override { return finished ? failure : ""; }
  float process() override;

 protected:
  virtual Transfer::Order MakeOrder(std::string url, std::string savePath, int startpos, int endpos) = 0;

 private:
  void Start(std::function<void(Transfer&)> work);
  Held<Transfer> transfer;
  std::thread thread;
  std::string failure;
  std::atomic<bool> finished = false;
};

// Downloads part of a large file. A failed attempt keeps its bytes next to the target, and the next one
// resumes.
class SmallDownloader : public ThreadedDownloader {
  Transfer::Order MakeOrder(std::string url, std::string savePath, int startpos, int endpos) override;
};

// Downloads a whole file, without resuming.
class WebDownloader : public ThreadedDownloader {
  Transfer::Order MakeOrder(std::string url, std::string savePath, int startpos, int endpos) override;
};

}  // namespace Common
