#include "client/resources/downloader.hpp"

#include <condition_variable>
#include <unordered_set>

#include "client/resources/big_downloader.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/device/files.hpp"

namespace Qm {

CLASS(Downloader, Object);
FIELDS(Downloader, SUPPORT_CLEAR_DOWNLOADING, downloadType, retriesNum, maxDownloadCnt, maxBreakSize,
       singleThreadDownloadSize, downloaderTaskLimit, downloadingCnt);
METHODS(Downloader, TotoalSize, Progress, IsDone);

namespace {

constexpr int kTries = 3;

int lastId = 0;
std::vector<std::shared_ptr<Downloader>> waiting, running;

// Shared by all downloads and their threads.
std::mutex mutex;
std::condition_variable changed;
std::unordered_set<std::string> fetching;  // URLs, so that no two downloads fetch the same
int runningGroups = 0;

}  // namespace

// Scoped registration of a transfer, to abort it or read its progress.
class Downloader::Known {
 public:
  Known(Downloader& download, std::function<void()> abort, std::function<float()> kib) : download(download) {
    std::lock_guard lock(mutex);
    if (download.stopped) abort();
    place = download.transfers.insert(download.transfers.end(), Running{std::move(abort), std::move(kib)});
  }
  ~Known() {
    std::lock_guard lock(mutex);
    download.transfers.erase(place);
  }

 private:
  Downloader& download;
  std::list<Running>::iterator place;
};

std::string Downloader::WithLogPrefix(std::string_view text) const {
  return Format("Downloader:{0}    ", id) + std::string(text);
}

std::shared_ptr<Downloader> Downloader::DownloadFiles(DownloadList files, Common::ParamCallBack onFinish,
                                                      Common::ParamCallBack onProgress,
                                                      Common::ParamCallBack onSingleFinish, Args tempParams) {
  SCRIPTED_STATIC(Downloader, DownloadFiles, files, onFinish, onProgress, onSingleFinish, tempParams);
  return Make(files, onFinish, onProgress, onSingleFinish, tempParams, false);
}

std::shared_ptr<Downloader> Downloader::DownloadPatchFiles(DownloadList files, Common::ParamCallBack onFinish,
                                                           Common::ParamCallBack onProgress,
                                                           Common::ParamCallBack onSingleFinish,
                                                           Args tempParams) {
  SCRIPTED_STATIC(Downloader, DownloadPatchFiles, files, onFinish, onProgress, onSingleFinish, tempParams);
  return Make(files, onFinish, onProgress, onSingleFinish, tempParams, true);
}

std::shared_ptr<Downloader> Downloader::Make(DownloadList files, Common::ParamCallBack onFinish,
                                             Common::ParamCallBack onProgress,
                                             Common::ParamCallBack onSingleFinish, Args tempParams,
                                             bool ispatch) {
  if (files.empty()) {
    onFinish(tempParams);
    return nullptr;
  }
  auto download = std::make_shared<Downloader>();
  download->id = ++lastId;
  download->ispatch = ispatch;
  download->onFinish = onFinish;
  download->onProgress = onProgress;
  download->onSingleFinish = onSingleFinish;
  download->tempArgs = tempParams;
  download->files.assign(files.begin(), files.end());
  if (ispatch || downloadingCnt < downloaderTaskLimit ||
      std::any_of(files.begin(), files.end(), [](auto& file) { return IsSound(*file); })) {
    download->StartDownload();
  } else {
    LogInfo(download->WithLogPrefix("Waite : " + std::to_string(files.size())));
    waiting.push_back(download);
  }
  return download;
}

// Sounds are not queued behind pictures.
bool Downloader::IsSound(const DownloadFile& file) {
  std::string url = Lower(file.url);
  if (url.ends_with(".mp3") || url.ends_with(".aac") || url.ends_with(".pcm")) return true;
  if (!Common::ResourceManager::Exists()) return false;
  std::string name = url.substr(url.find_last_of('/') + 1);
  auto entry = Common::ResourceManager::Instance().GetResourceData(name.substr(0, name.find_last_of('.')));
  return entry && Lower(entry->path).ends_with(".mp3");
}

void Downloader::StartDownload() {
  LogInfo(WithLogPrefix("Start : " + std::to_string(files.size())));
  state = State::Running;
  ++downloadingCnt;
  running.push_back(shared_from_this());
  for (auto& file : files) totalSize += std::max(0, file->size);
  std::erase_if(files, [&](auto& file) {
    if (state != State::Running || !file->crc || Crc32OfFile(file->savePath) != file->crc) return false;
    Finished(file);
    return true;
  });
  if (state != State::Running) return;  // `onSingleFinish` has stopped it
  lastProgress = Share(static_cast<float>(downloadSize));
  thread = std::thread([this] { Work(); });
  Report(lastProgress);
  Routines::Start(this, UpdateProgress(shared_from_this()), "UpdateProgress");
}

float Downloader::Share(float kib) const { return totalSize > 0 ? kib / static_cast<float>(totalSize) : 0; }

void Downloader::Report(float progress) {
  lastProgress = std::max(lastProgress, std::min(progress, 1.f));
  if (onProgress)
    RunGuarded("download progress", [&] { onProgress(Args{lastProgress, TotoalSize(), tempArgs}); });
}

Routine Downloader::UpdateProgress(std::shared_ptr<Downloader> self) {
  for (; self->state == State::Running; co_await NextFrame()) {
    if (self->downloadfinish) {
      self->Report(self->totalSize > 0 ? self->Share(static_cast<float>(self->downloadSize)) : 1);
      co_await NextFrame();
      self->NotifyFinished();
      break;
    }
    float kib = static_cast<float>(self->downloadSize);
    bool paused;
    {
      std::lock_guard lock(mutex);
      paused = self->paused;
      for (auto& transfer : self->transfers) kib += transfer.kib();
    }
    if (!paused) self->Report(self->Share(kib));
  }
}

void Downloader::StopDownload() {
  SCRIPTED(Downloader, StopDownload);
  LogInfo(WithLogPrefix("StopDownload : "));
  NotifyFinished();
}

// Calls `onFinish` only once, even if it stops the download.
void Downloader::NotifyFinished() {
  if (state == State::Disposed || std::exchange(ended, true)) return;
  auto self = shared_from_this();
  RunGuarded("download finish", [&] { onFinish(tempArgs); });
  Dispose();
}

void Downloader::PauseDownload(bool pause) {
  SCRIPTED(Downloader, PauseDownload, pause);
  LogInfo(WithLogPrefix(std::string("PauseDownload : ") + (pause ? "True" : "False")));
  std::lock_guard lock(mutex);
  paused = pause;
  changed.notify_all();
}

void Downloader::Dispose() {
  SCRIPTED(Downloader, Dispose);
  auto before = std::exchange(state, State::Disposed);
  auto self = shared_from_this();
  if (before == State::Waiting) std::erase(waiting, self);
  if (before != State::Running) return;
  std::erase(running, self);
  {
    std::lock_guard lock(mutex);
    stopped = true;
    for (auto& transfer : transfers) transfer.abort();
    changed.notify_all();
  }
  if (thread.joinable()) thread.join();
  --downloadingCnt;
  StartWaitingDownloads();
}

Downloader::~Downloader() {
  if (!thread.joinable()) return;
  {
    std::lock_guard lock(mutex);
    stopped = true;
    for (auto& transfer : transfers) transfer.abort();
    changed.notify_all();
  }
  thread.join();
}

void Downloader::ClearDownloadingTask() {
  SCRIPTED_STATIC(Downloader, ClearDownloadingTask);
  for (auto& download : std::exchange(waiting, {})) download->state = State::Disposed;
}

void Downloader::DropAll() {
  ClearDownloadingTask();
  for (auto& download : std::vector(running)) download->Dispose();
  // Drops downloads whose Dispose a script replaced: they would block the exit and later downloads.
  waiting.clear();
  running.clear();
  downloadingCnt = 0;
}

void Downloader::StartWaitingDownloads() {
  SCRIPTED_STATIC(Downloader, StartWaitingDownloads);
  while (!waiting.empty() && downloadingCnt < downloaderTaskLimit) {
    auto next = waiting.front();
    waiting.erase(waiting.begin());
    next->StartDownload();
  }
}

// The functions below run on worker threads.

void Downloader::Work() {
  if (ispatch && (rules.type & 1)) FetchInGroups();
  FetchFiles();
  LogInfo(WithLogPrefix(" complete!"));
  downloadfinish = true;
}

bool Downloader::WaitIfPaused() {
  std::unique_lock lock(mutex);
  changed.wait(lock, [&] { return !paused || stopped; });
  return !stopped;
}

void Downloader::Finished(const std::shared_ptr<DownloadFile>& file) {
  if (onSingleFinish) {
    std::lock_guard lock(reporting);
    RunGuarded("download of a file", [&] { onSingleFinish(file); });
  }
  downloadSize += std::max(0, file->size);
}

void Downloader::FetchInGroups() {
  DownloadList mine;
  {
    std::lock_guard lock(mutex);
    for (auto& file : files)
      if (file->bigfile && !fetching.contains(file->url)) mine.push_back(file);
  }
  std::int64_t limit = std::min<std::int64_t>(rules.groupSize, totalSize * 1024 / rules.connections);
  auto groups = Common::BigDownloader::Group(mine, limit, rules.breakSize);
  {
    std::lock_guard lock(mutex);
    for (auto& group : groups)
      for (auto& file : group->Rest()) {
        fetching.insert(file->url);
        std::erase(files, file);
      }
  }
  std::atomic<std::size_t> next = 0;
  auto work = [&] {
    for (std::size_t i; (i = next++) < groups.size();) {
      auto& group = *groups[i];
      {
        std::unique_lock lock(mutex);
        changed.wait(lock, [&] { return stopped || (!paused && runningGroups < rules.connections); });
        if (stopped) return;
        ++runningGroups;
      }
      std::atomic<std::int64_t> counted = 0;
      {
        Known known(
            *this, [&] { group.Abort(); },
            [&] { return std::max(0.f, static_cast<float>(group.Received() / 1024 - counted)); });
        group.Run(rules.retries, [&](const std::shared_ptr<DownloadFile>& file) {
          if (!WaitIfPaused()) return;
          counted += std::max(0, file->size);
          Finished(file);
        });
      }
      std::lock_guard lock(mutex);
      --runningGroups;
      changed.notify_all();
    }
  };
  std::vector<std::thread> threads;
  for (std::size_t i = 0; i < std::min(groups.size(), static_cast<std::size_t>(rules.connections)); ++i)
    threads.emplace_back(work);
  for (auto& thread : threads) thread.join();

  // Returns missing files to the list, to be fetched individually.
  std::lock_guard lock(mutex);
  std::size_t done = mine.size();
  for (auto& file : mine) fetching.erase(file->url);
  for (auto& group : groups) {
    done -= group->Rest().size();
    files.insert(files.end(), group->Rest().begin(), group->Rest().end());
  }
  changed.notify_all();
  LogInfo(Format("big download complete! Number of downloaded files: {0}, Number of remaining files: {1}",
                 done, files.size()));
}

void Downloader::FetchFiles() {
  // More threads than connections: some write while others receive.
  HttpConnections lines(rules.connections);
  auto work = [this, &lines] {
    Transfer transfer(lines);
    std::atomic<int> size = 0;
    Known known(
        *this, [&] { transfer.Abort(); }, [&] { return transfer.Progress() * static_cast<float>(size); });
    while (auto file = Take()) {
      size = std::max(0, file->size);
      bool arrived = (file->crc && Crc32OfFile(file->savePath) == file->crc) || Fetch(transfer, *file);
      size = 0;
      {
        std::lock_guard lock(mutex);
        fetching.erase(file->url);
        changed.notify_all();
      }
      if (!WaitIfPaused()) return;
      if (arrived) Finished(file);
    }
  };
  const std::size_t workers = std::min(files.size(), static_cast<std::size_t>(rules.connections) * 2);
  std::vector<std::thread> threads;
  for (std::size_t i = 1; i < workers; ++i) threads.emplace_back(work);  // each takes files from the list
  work();
  for (auto& thread : threads) thread.join();
}

std::shared_ptr<DownloadFile> Downloader::Take() {
  std::unique_lock lock(mutex);
  for (;;) {
    changed.wait(lock, [&] { return !paused || stopped; });
    if (stopped || files.empty()) return nullptr;
    // Skips files that another download fetches; they are retried later.
    auto free =
        std::find_if(files.begin(), files.end(), [](auto& file) { return !fetching.contains(file->url); });
    if (free != files.end()) {
      auto file = *free;
      files.erase(free);
      fetching.insert(file->url);
      return file;
    }
    changed.wait(lock);
  }
}

bool Downloader::Fetch(Transfer& transfer, const DownloadFile& file) {
  bool ranged = (rules.type & 2) && file.bigfile && file.startpos >= 0 && file.endpos > file.startpos;
  Transfer::Order order{.target = file.savePath, .crc = file.crc, .md5 = file.md5, .unpack = file.uncompress};
  if (ranged) order.from = file.startpos, order.to = file.endpos;
  order.resume = ranged || file.crc || !file.md5.empty();  // the checksum detects a wrong start
  order.flush = ispatch || !file.crc;                      // other files are checked again before each use
  order.mostBytes = file.mostBytes;
  order.mostSeconds = file.mostSeconds;
  for (int attempt = 0; attempt < kTries;) {
    if (!WaitIfPaused()) return false;
    const std::string& first = ranged ? file.bigFileUrl : file.url;
    const std::string& second = ranged ? file.bigFileUrl2 : file.url2;
    order.url = attempt == kTries - 1 && !second.empty() ? second : first;
    if (attempt) LogError(WithLogPrefix("retry download file : " + order.url));
    try {
      transfer.Run(order);
      return true;
    } catch (const std::exception& error) {
      std::lock_guard lock(mutex);
      if (stopped) return false;  // stopped on purpose: no error
      LogError(std::string("Error:") + error.what());
      if (!paused) ++attempt;  // attempts while paused do not count
    }
  }
  LogError(WithLogPrefix("download file : " + file.url + " fail!"));
  if (!order.resume) Files::Delete(file.savePath + ".temp");
  Files::Delete(file.savePath + ".downloadcfg");
  return false;
}

}  // namespace Qm
