// The self-update's states 5 to 8: which files have changed, and fetching them.
#include <filesystem>

#include "client/core/game.hpp"
#include "client/net/network_helper.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/self_update_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

namespace Common {

namespace {

// Each save encodes and writes the whole list, so files that arrive in quick succession share one.
constexpr double kSaveEvery = 6;  // seconds

// The server's list waits here until the files it names are in place, then InstallServerList moves
// it over the local one. Whether this file exists also tells DownloadServerResource if progress is
// to be saved.
std::string StagedListPath() { return Device::persistentPath + "/NewResourceList.ab"; }
std::string ResourceListPath() { return ResourceManager::DataPath + "NewResourceList.ab"; }

}  // namespace

void SelfUpdateManager::DownloadResourceList() {
  SCRIPTED(SelfUpdateManager, DownloadResourceList);
  constexpr int kMostKiB = 32 * 1024, kMostSeconds = 60;  // a retry resumes the download
  restartsOnRetry = true;                                 // a newer release changes the list's checksum
  const std::string name = "NewResourceList.ab";
  auto file = std::make_shared<Qm::DownloadFile>(ResourceManager::ResourceUrl + name,
                                                 ResourceManager::ResourceUrl2 + name, StagedListPath(), 100,
                                                 _resourceCrc, true);
  file->LimitSize(kMostKiB);
  file->mostSeconds = kMostSeconds;
  auto arrived = [this] {
    // Then passes on no result, so the file itself is checked. This also catches a download that
    // stopped early.
    if (Crc32OfFile(StagedListPath()) != _resourceCrc) return Fail(0);
    Go(UpdateState::ComparServerResource);
  };
  Qm::Downloader::DownloadFiles({file}, Then(arrived));
}

void SelfUpdateManager::ComparServerResource() {
  SCRIPTED(SelfUpdateManager, ComparServerResource);
  _newResources = ResourceManager::LoadResourceDatas(StagedListPath());
  restartsOnRetry = true;  // the same list would fail again
  // An empty list must not pass: it would require no files and then replace the local list.
  if (!_newResources || !_newResources->Count()) return Fail(0);
  LogInfo("new resource count : " + std::to_string(_newResources->Count()));
  NeedDownloadResource();
}

void SelfUpdateManager::CheckLoacalResource() {
  SCRIPTED(SelfUpdateManager, CheckLoacalResource);
  // The client's own list serves as the target, so the comparison finds files that are missing or
  // damaged, not newer ones.
  _newResources = ResourceManager::LoadResourceDatas(ResourceListPath());
  if (!_newResources) return Fail(0);
  NeedDownloadResource();
}

void SelfUpdateManager::NeedDownloadResource() {
  SCRIPTED(SelfUpdateManager, NeedDownloadResource);
  // The operation is public, so it may be called before a state has read a list.
  if (!_newResources) throw std::runtime_error("no resource list has been read");
  bool repair = IsRepair();
  LogInfo(std::string("isFixGameClitent : ") + (repair ? "True" : "False"));
  // A bit for each optional level, with level 1 in the lowest bit.
  auto levels = static_cast<unsigned>(Settings::GetInt("RESOURCE_OPTIONAL_STATE"));
  _needUpdateResources.clear();
  total = 0;
  // The workers hold the list through this copy, so it outlives a change of `_newResources`.
  auto list = _newResources;
  RunInParallel(
      static_cast<std::size_t>(list->Count()),
      [=, this](std::size_t i) { Compare(list->GetUnits()[i], repair, levels); },
      [this] { FinishCompare(); });
}

// On worker threads: lists the entry for download if it is outdated.
void SelfUpdateManager::Compare(const ResourceTable::Entry& entry, bool repair, unsigned levels) {
  auto& manager = ResourceManager::Instance();
  using Flags = NewResourceDataExtension;
  // The name relative to the data folder, with the folder that is derived from the key.
  std::string name = ResourceManager::GetResourceFileName(entry->key, entry->suffix);
  std::string local = ResourceManager::DataPath + name;
  // Optional files are judged by the file on disk instead of the local list. One that exists but
  // differs is fetched whatever the levels say, a missing one only if its level is chosen.
  if (Flags::IsOptional(entry) && !Flags::IsInstall(entry)) {
    if (auto crc = Crc32OfFile(local)) {
      if (*crc == entry->crc) return;
    } else {
      bool wanted = false;
      for (int level = 1; level <= 10; ++level)
        wanted |= (levels >> (level - 1) & 1) && Flags::IsOptionalLevel(entry, level);
      if (!wanted) return;  // downloaded on demand
    }
  } else {
    auto packaged = manager.StreamingResourceList ? manager.StreamingResourceList->Find(entry->key) : nullptr;
    // The list in the package must agree and the file must really be there. Otherwise the entry is
    // treated like one that was never packaged.
    if (packaged && packaged->crc == entry->crc && ResourceManager::HasStreamingFile(name)) {
      // Deleting a differing local copy changes the content in use, so it counts as a replacement
      // although nothing is downloaded.
      if (auto crc = Crc32OfFile(local); crc && *crc != entry->crc) OnFileReplaced(entry->path);
      Files::Delete(local);  // use the package's copy
      return;
    }
    auto known = manager.ResourceList ? manager.ResourceList->Find(entry->key) : nullptr;
    // Normally the checksum recorded in the local list is enough, which avoids reading every file.
    // A repair reads the file itself, as it may no longer match its record.
    std::uint32_t crc = repair ? Crc32OfFile(local).value_or(0) : known ? known->crc : 0;
    if (crc == entry->crc) return;
  }
  // Locked only for the results, so the slow checksums run in parallel.
  std::lock_guard lock(_threadLock);
  _needUpdateResources.push_back(entry->key);
  // A negative size counts as 0 and cannot reduce the total.
  total += std::max(0, entry->size);
}

// Runs on any thread. New scripts need a restart, new tables a reload.
void SelfUpdateManager::OnFileReplaced(const std::string& path) {
  // The flags are only set here, so the order of files does not matter. Both may be set, and the
  // restart then takes precedence.
  if (path.find("Install/Unpackage/Lua.bin") != std::string::npos)
    _needRestart = true;
  else if (path.find("Install/Unpackage/Data/") != std::string::npos ||
           path.find("Install/Unpackage/Data.bin") != std::string::npos)
    _needReload = true;
}

void SelfUpdateManager::DropUnlistedCopies() {
  constexpr std::size_t kKeyLength = 32;
  // With an error code, a missing data folder gives an empty loop instead of an exception.
  std::error_code error;
  for (auto& folder : std::filesystem::directory_iterator(ResourceManager::DataPath, error))
    for (auto& name : Files::List(folder.path().string())) {
      const std::string key = name.substr(0, kKeyLength),
                        place = folder.path().filename().string() + "/" + name;
      // Names that do not begin with an MD5 key, such as the resource list's, are left alone. A
      // file with a listed key still goes if its folder or suffix is not the expected one.
      auto entry = _newResources->Find(key);
      // Keeps partial downloads: "e3/e307….ab.temp".
      if (Files::IsMd5(key) &&
          !(entry && place.starts_with(ResourceManager::GetResourceFileName(key, entry->suffix))))
        Files::Delete(ResourceManager::DataPath + place);
    }
}

void SelfUpdateManager::FinishCompare() {
  // Skipped while a download is held. It needs `_newResources`, so it has to run before that is
  // released.
  if (IsRepair() && !_currentDownloader) DropUnlistedCopies();
  LogInfo("need download cout : " + std::to_string(_needUpdateResources.size()));
  if (!_needUpdateResources.empty()) {
    _currentProgress->TotalSize = total;
    // The step's argument is an int, so the total is capped there. The progress report keeps the
    // full number.
    return ChangeCurrentUpdateState(
        UpdateState::DownloadServerResource, false,
        Args{static_cast<int>(std::min<std::int64_t>(total, INT32_MAX)), Value()});
  }
  // Nothing is missing, so the server's list now describes the files on disk and can become the
  // local one.
  InstallServerList();
  // A repair ends with a restart even if all files were intact.
  if (_needRestart || IsRepair())
    ChangeCurrentUpdateState(UpdateState::RestartClient, false);
  else
    Finish();
}

// Atomically replaces the local list by the server's.
void SelfUpdateManager::InstallServerList() {
  if (Files::Exists(StagedListPath())) {
    // The same lock as in SaveResourceList, which writes to the same path.
    std::lock_guard lock(_threadLock);
    RunGuarded("the new resource list", [] { Files::Rename(StagedListPath(), ResourceListPath()); });
  }
  // Runs even if the rename failed, so the list in memory agrees with the one on disk.
  ResourceManager::Instance().LoadResourceList();
}

void SelfUpdateManager::DownloadServerResource() {
  SCRIPTED(SelfUpdateManager, DownloadServerResource);
  if (_currentDownloader) {  // the network was lost meanwhile: resume
    _currentDownloader->PauseDownload(false);
    // The routine ended itself when the network was lost, so the resumed download needs a new one.
    Routines::Start(this, CheckDownloadingNetWork(), "CheckDownloadingNetWork");
    return;
  }
  _currentProgress->Progreess = 0;
  if (_onShowUpdateProgress) _onShowUpdateProgress(_currentProgress);
  // Without a list from the server the local list already names the wanted files, so arrivals need
  // not be recorded.
  staged = Files::Exists(StagedListPath());
  _finishDatas.clear();
  // A working copy that starts as the local list and takes over each entry whose file has arrived.
  // A saved copy thus does not claim files that are still missing.
  _currentResourclist = std::make_shared<NewResourceDatas>();
  places.clear();
  if (auto list = ResourceManager::Instance().ResourceList; staged && list) {
    _currentResourclist->resources = list->GetUnits();
    for (std::size_t i = 0; i < list->GetUnits().size(); ++i) places[list->GetUnits()[i]->key] = i;
  }
  if (Game::BuildSettings.Debug) {
    std::string log = "string,int,int,string\nkey,size,type,path\n";
    for (auto& key : _needUpdateResources)
      if (auto entry = _newResources->Find(key))
        log += Format("{0},{1},{2},{3}\n", entry->key, entry->size, entry->type, entry->path);
    Files::Write(Device::persistentPath + "/download_List.txt", log);
    LogInfo("export download list finish");
  }
  // Each arriving file removes its key. What is left at the end did not arrive.
  missing = {_needUpdateResources.begin(), _needUpdateResources.end()};
  total = 0;
  // Shared between the workers and the final step, since this method returns before they run to an
  // end.
  auto files = std::make_shared<Qm::Downloader::DownloadList>();
  RunInParallel(
      _needUpdateResources.size(),
      [this, files, keys = _needUpdateResources, list = _newResources](std::size_t i) {
        auto entry = list->Find(keys[i]);
        if (!entry) return;
        std::string suffix = entry->suffix.empty() ? ".ab" : entry->suffix;
        auto file = ResourceManager::Instance().GetDownladFile(
            ResourceManager::ResourceUrl + entry->key + suffix,
            ResourceManager::ResourceUrl2 + entry->key + suffix,
            ResourceManager::DataPath + ResourceManager::GetResourceFileName(entry->key, suffix), entry);
        // Guards both the list and the total. The workers append in any order, so StartDownload
        // sorts afterwards.
        std::lock_guard lock(_threadLock);
        files->push_back(file);
        total += std::max(0, entry->size);
        // Noted before the file arrives, and kept through failures. A restart is therefore not
        // forgotten if the last files come with a later attempt.
        OnFileReplaced(entry->path);
      },
      [this, files] { StartDownload(std::move(*files)); });
}

void SelfUpdateManager::StartDownload(Qm::Downloader::DownloadList files) {
  _currentProgress->Progreess = 0;
  _currentProgress->TotalSize = total;
  if (_onShowUpdateProgress) _onShowUpdateProgress(_currentProgress);
  // The first save comes `kSaveEvery` seconds after this at the earliest.
  _lastSaveTime = Time::Real();
  // Groups the files of each packed file, in its order.
  std::sort(files.begin(), files.end(), [](auto& a, auto& b) {
    return a->bigFileUrl == b->bigFileUrl ? a->startpos < b->startpos : a->bigFileUrl < b->bigFileUrl;
  });
  // Set before the download starts, since files may be reported from other threads at once and are
  // saved only while this is true.
  downloading = true;
  auto download = Qm::Downloader::DownloadPatchFiles(
      files, Then([this] { FinishDownload(); }), MakeProgressCallback(),
      [this](Value file) { OnFileDownloaded(file.To<std::shared_ptr<Qm::DownloadFile>>()); }, Args{});
  if (!download) return;
  _currentDownloader = download;
  Routines::Start(this, CheckDownloadingNetWork(), "CheckDownloadingNetWork");
}

// Runs on any thread.
void SelfUpdateManager::OnFileDownloaded(const std::shared_ptr<Qm::DownloadFile>& file) {
  // The key is the file's name without its ending: ".../e3/e307.ab" gives "e307.ab", then "e307".
  // Without a dot the name stays whole.
  std::string key = file->savePath.substr(file->savePath.find_last_of('/') + 1);
  key.resize(std::min(key.size(), key.find_last_of('.')));
  // A file that is not on disk keeps its key in `missing`, which makes FinishDownload fail.
  if (!Files::Exists(file->savePath)) return;
  std::lock_guard lock(_saveThreadLock);
  // Before the test of `staged`, because the missing files are tracked in either case.
  missing.erase(key);
  if (!staged) return;
  if (auto entry = _newResources->Find(key)) _finishDatas.push_back(entry);
  if (!downloading || _isSaving || Time::Real() - _lastSaveTime < kSaveEvery) return;
  _isSaving = true;
  _lastSaveTime = Time::Real();
  // Assigning to a joinable thread would end the program. Joining under the lock cannot block for
  // good: `_isSaving` is false, so the previous thread has already passed its last use of this
  // lock.
  if (saving.joinable()) saving.join();
  saving = std::thread([this] { SaveResourceList(); });
}

// Saves what has arrived, so that it is not downloaded again after a failure.
void SelfUpdateManager::SaveResourceList() {
  std::vector<ResourceTable::Entry> arrived;
  {
    std::lock_guard lock(_saveThreadLock);
    // Takes the arrivals out in one short step, so downloads can report more while the list is
    // encoded.
    arrived.swap(_finishDatas);
  }
  // Used without a lock: `_isSaving` allows one saving thread at a time, and FinishDownload calls
  // this only after that thread was joined.
  auto& list = _currentResourclist->resources;
  for (auto& entry : arrived) {
    // A new key gets the index at which push_back will put its entry: with 3 entries that is 3. A
    // known key keeps its place and its entry is replaced.
    auto [place, isNew] = places.emplace(entry->key, list.size());
    if (isNew)
      list.push_back(entry);
    else
      list[place->second] = entry;
  }
  // The encoding and writing are guarded because `_isSaving` must be reset below, or no later
  // arrival would start a save.
  RunGuarded("saving the resource list", [&] {
    std::string bytes = _currentResourclist->Encode();
    std::lock_guard lock(_threadLock);
    // Tested under the lock that StopSavingList takes. Once that has cleared the flag, no old copy
    // can overwrite a list installed later.
    if (downloading) Files::Write(ResourceListPath(), bytes);
  });
  std::lock_guard lock(_saveThreadLock);
  _isSaving = false;
}

void SelfUpdateManager::StopSavingList() {
  {
    // Released before the join, since the saving thread needs this lock to finish. May be called
    // repeatedly, or with no thread running.
    std::lock_guard lock(_threadLock);
    downloading = false;  // stops late saves of the list
  }
  if (saving.joinable()) saving.join();
}

void SelfUpdateManager::FinishDownload() {
  // Ends the network routine, and makes a retry prepare a new download instead of resuming this
  // one.
  _currentDownloader = nullptr;
  // Has to precede the direct call of SaveResourceList below, which uses the same list and index.
  StopSavingList();
  // Only files that did not arrive remain, so a further attempt does not start from the full list.
  std::erase_if(_needUpdateResources, [&](auto& key) { return !missing.contains(key); });
  if (!_needUpdateResources.empty()) {
    if (staged) {  // a retry or the next start resumes here
      // SaveResourceList writes only while this is true. No thread is running now, so it is
      // switched on for just this call.
      downloading = true;
      SaveResourceList();
      downloading = false;
      // The next comparison uses the list in memory, which must include the files just recorded.
      ResourceManager::Instance().LoadResourceList();
    }
    restartsOnRetry = true;  // the server may have a new release
    return Fail(0);
  }
  _currentResourclist = nullptr;
  _finishDatas.clear();
  // Only now, with all files present, does the server's list replace the local one.
  InstallServerList();
  LogInfo(std::string("_needRestart: ") + (_needRestart ? "True" : "False"));
  LogInfo(std::string(" _needReload: ") + (_needReload ? "True" : "False"));
  if (_needRestart || IsRepair()) return ChangeCurrentUpdateState(UpdateState::RestartClient, false);
  _newResources = nullptr;
  Finish();
}

Routine SelfUpdateManager::CheckDownloadingNetWork() {
  SCRIPTED_ROUTINE(SelfUpdateManager, CheckDownloadingNetWork);
  // Looks once per frame and ends by itself when the download is finished or dropped.
  while (_currentDownloader) {
    if (NetworkHelper::GetNetWorkType() == NetworkHelper::NT_NONE) {
      Fail(1);
      // Tested again because the prompt's callback has run in between. The paused download stays
      // in the member, which is how DownloadServerResource knows that it has to resume.
      if (_currentDownloader) _currentDownloader->PauseDownload(true);
      co_return;
    }
    co_await NextFrame();
  }
}

}  // namespace Common
