#include "client/resources/big_downloader.hpp"

#include "engine/device/files.hpp"

namespace Common {

std::vector<std::unique_ptr<BigDownloader>> BigDownloader::Group(
    const std::vector<std::shared_ptr<Qm::DownloadFile>>& files, std::int64_t limit, std::int64_t gaps) {
  std::vector<std::unique_ptr<BigDownloader>> groups;
  std::int64_t size = 0, gap = 0, end = 0;
  for (auto& file : files) {
    if (!file->bigfile || file->startpos < 0 || file->endpos <= file->startpos) continue;
    std::int64_t own = file->endpos - file->startpos;
    bool joins = !groups.empty() && groups.back()->files.back()->bigFileUrl == file->bigFileUrl &&
                 file->startpos >= end && size + own <= limit && gap + file->startpos - end <= gaps;
    if (joins) {
      gap += file->startpos - end;
      size += own;
    } else {
      groups.push_back(std::make_unique<BigDownloader>());
      groups.back()->index = static_cast<int>(groups.size()) - 1;
      gap = 0;
      size = own;
    }
    groups.back()->files.push_back(file);
    end = file->endpos;
  }
  return groups;
}

bool BigDownloader::Run(int retries, const Finished& finished) {
  for (int attempt = 0; attempt <= retries; ++attempt) {
    LogInfo("BigDownloader Start: " + std::to_string(index));
    auto& first = *files.front();
    std::string url = retries > 0 && attempt == retries && !first.bigFileUrl2.empty() ? first.bigFileUrl2
                                                                                      : first.bigFileUrl;
    std::int64_t from = first.startpos, to = files.back()->endpos;
    try {
      TryDownload(url, finished);
      LogInfo("BigDownload Finish: " + std::to_string(index));
      return true;
    } catch (const std::exception& error) {
      LogError(
          Format("BigDownloader {0} fail! retry download file: {1}, download pos: {2}-{3}, mCurmRetriesNum: "
                 "{4}, Error: {5}",
                 index, url, from, to, attempt, error.what()));
    }
    std::lock_guard lock(mutex);
    if (aborted) break;
  }
  return false;
}

void BigDownloader::Abort() {
  std::lock_guard lock(mutex);
  aborted = true;
  if (open) open->Abort();
}

void BigDownloader::TryDownload(const std::string& url, const Finished& finished) {
  std::int64_t place = files.front()->startpos;
  HttpRequest request = HttpRequest::Get(url);
  request.range = {place, files.back()->endpos};
  HttpStream stream(std::move(request));
  struct Known {  // registers the stream for Abort
    BigDownloader& self;
    Known(BigDownloader& self, HttpStream* stream) : self(self) { Set(stream); }
    ~Known() { Set(nullptr); }
    void Set(HttpStream* stream) {
      std::lock_guard lock(self.mutex);
      if (stream && self.aborted) throw HttpError("the transfer was aborted");
      self.open = stream;
    }
  } known(*this, &stream);
  if (stream.BodyOffset() != place) throw HttpError("the server gave another part of the file");

  std::string buffer(1 << 20, '\0');
  auto read = [&](std::int64_t most) {
    std::size_t got =
        stream.Read(buffer.data(), std::min<std::size_t>(buffer.size(), static_cast<std::size_t>(most)));
    if (!got) throw HttpError("Download progress error!");
    place += static_cast<std::int64_t>(got);
    return std::string_view(buffer.data(), got);
  };
  while (!files.empty()) {
    auto file = files.front();
    while (place < file->startpos) read(file->startpos - place);  // skip unneeded bytes
    std::string temp = file->savePath + ".temp";
    std::uint32_t crc = 0;
    {
      GrowingFile target(temp, true);
      while (place < file->endpos) {
        auto bytes = read(file->endpos - place);
        target.Add(bytes);
        crc = Crc32(bytes, crc);
        received += static_cast<std::int64_t>(bytes.size());
      }
    }
    if (!file->crc || crc != file->crc) {
      Files::Delete(temp);
      throw std::runtime_error("CRC NOT MATCH: " + file->savePath);
    }
    Files::Rename(temp, file->savePath);
    files.erase(files.begin());
    finished(file);
  }
}

}  // namespace Common
