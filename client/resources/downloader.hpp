#pragma once
#include <atomic>
#include <deque>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "client/resources/download_file.hpp"
#include "client/resources/transfer.hpp"

namespace Qm {

// One download of a list of files, several at a time.
//
// Each file is tried at its address twice, then at its mirror, and saved only if a known checksum
// fits. `onFinish` is called once, on the main thread, when all files are done, even if some failed: callers
// that care check the files. `onProgress` gets [0 to 1, total KiB, the caller's arguments] once per frame,
// and reaches 1 only if all arrived. `onSingleFinish` gets each file that arrived, on any thread but one at a
// time.
//
// `downloaderTaskLimit` downloads run at once; others are queued, except songs, voices and the self-update.
class Downloader : public Object, public std::enable_shared_from_this<Downloader> {
 public:
  using DownloadList = std::vector<std::shared_ptr<DownloadFile>>;

  static inline bool SUPPORT_CLEAR_DOWNLOADING = true;
  static inline int downloadType = 0;  // flags: 1 grouped ranges (self-update), 2 ranges for single files
  static inline int retriesNum = 0;    // retries of a group
  static inline int maxDownloadCnt = 5;
  static inline int maxBreakSize = 512000;                // maximum unneeded bytes of a group
  static inline int singleThreadDownloadSize = 10485760;  // maximum bytes of a group
  static inline int downloaderTaskLimit = 10;
  static inline int downloadingCnt = 0;  // running downloads

  // None when there is nothing to fetch: then `onFinish` has been called.
  static std::shared_ptr<Downloader> DownloadFiles(DownloadList files, Common::ParamCallBack onFinish,
                                                   Common::ParamCallBack onProgress = nullptr,
                                                   Common::ParamCallBack onSingleFinish = nullptr,
                                                   Args tempParams = nullptr);
  static std::shared_ptr<Downloader> DownloadPatchFiles(DownloadList files, Common::ParamCallBack onFinish,
                                                        Common::ParamCallBack onProgress = nullptr,
                                                        Common::ParamCallBack onSingleFinish = nullptr,
                                                        Args tempParams = nullptr);
  static void ClearDownloadingTask();  // drops queued downloads without callbacks
  static void StartWaitingDownloads();
  static void DropAll();  // at exit; without callbacks

  ~Downloader() override;
  void StopDownload();  // calls `onFinish` now, and nothing afterwards
  void PauseDownload(bool pause);
  void Dispose();
  int TotoalSize() { return static_cast<int>(std::min<std::int64_t>(totalSize, INT32_MAX)); }
  float Progress() { return lastProgress; }
  bool IsDone() { return downloadfinish; }

 private:
  enum class State { Waiting, Running, Disposed };
  struct Running {  // a running transfer
    std::function<void()> abort;
    std::function<float()> kib;
  };
  struct Rules {  // copied at creation: the next update may change them while threads run
    int type = downloadType, retries = retriesNum, connections = std::max(1, maxDownloadCnt),
        breakSize = maxBreakSize, groupSize = singleThreadDownloadSize;
  };
  class Known;

  static std::shared_ptr<Downloader> Make(DownloadList files, Common::ParamCallBack onFinish,
                                          Common::ParamCallBack onProgress,
                                          Common::ParamCallBack onSingleFinish, Args tempParams,
                                          bool ispatch);
  static bool IsSound(const DownloadFile& file);
  static Routine UpdateProgress(std::shared_ptr<Downloader> self);
  void StartDownload();
  float Share(float kib) const;
  void Report(float progress);
  void NotifyFinished();
  std::string WithLogPrefix(std::string_view text) const;

  // On worker threads.
  void Work();
  void FetchInGroups();
  void FetchFiles();
  bool Fetch(Transfer& transfer, const DownloadFile& file);
  std::shared_ptr<DownloadFile> Take();                      // none if no file is left, or after a stop
  void Finished(const std::shared_ptr<DownloadFile>& file);  // called for each file saved or already there
  bool WaitIfPaused();                                       // blocks while paused; false once stopped

  const Rules rules;
  int id = 0;
  bool ispatch = false, ended = false;
  State state = State::Waiting;
  Common::ParamCallBack onFinish, onProgress, onSingleFinish;
  Args tempArgs;
  std::int64_t totalSize = 0;  // KiB
  float lastProgress = 0;

  std::deque<std::shared_ptr<DownloadFile>> files;  // not yet taken by a worker
  std::list<Running> transfers;
  bool paused = false, stopped = false;
  std::mutex reporting;
  std::atomic<std::int64_t> downloadSize = 0;  // KiB of finished files
  std::atomic<bool> downloadfinish = false;
  std::thread thread;
};

}  // namespace Qm
