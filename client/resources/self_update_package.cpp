// The self-update's states 10 to 14: a new version of the client itself.
#include "client/core/game.hpp"
#include "client/core/replaced.hpp"
#include "client/resources/install_package.hpp"
#include "client/resources/patch_configs.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/self_update_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"

CLASS(AndroidInstallApk, Object);

// Returns the phone's result unchanged. GenerateNewClient takes 0 for success.
int AndroidInstallApk::patch(std::string oldPath, std::string newPath, std::string patchPath) {
  SCRIPTED_STATIC(AndroidInstallApk, patch, oldPath, newPath, patchPath);
  return Phone::Instance().Patch(oldPath, newPath, patchPath);
}

// The old file is the installed package itself. It calls `patch` instead of the phone, so a
// replacement of `patch` by scripts takes effect here too.
int AndroidInstallApk::GreateNewApk(std::string newPath, std::string patchPath) {
  SCRIPTED_STATIC(AndroidInstallApk, GreateNewApk, newPath, patchPath);
  return patch(Device::dataPath, newPath, patchPath);
}

void AndroidInstallApk::InstallApk(std::string apkFile) {
  SCRIPTED_STATIC(AndroidInstallApk, InstallApk, apkFile);
  Phone::Instance().InstallPackage(apkFile);
}

namespace Common {

namespace {

// Stands in for a missing size in the progress report. It is not used as a download limit.
constexpr int kUnknownSize = 50000;                  // KiB
constexpr const char* kChecksum = "NEW_CLIENT_MD5";  // MD5 of the pending package; empty: unknown
// Follows the version in a package's file name, as in "12_game.apk". FindNewPackage recognises
// packages by it.
constexpr std::string_view kName = "_game.apk";

bool IsMiniBuild() { return Game::BuildSettings.MiniBuild; }

}  // namespace

// Depends on `_targetVersion`, which must be set before a package is downloaded, made or
// installed.
std::string SelfUpdateManager::PackagePath() const {
  return Device::persistentPath + "/" + std::to_string(_targetVersion) + std::string(kName);
}

// The checksum in the name separates patches for different packages of the same version, so a
// leftover file is not taken for the current one.
std::string SelfUpdateManager::PatchPath() const {
  return Device::persistentPath + "/" + std::to_string(_targetVersion) + "_" + _targetMd5 + ".patch";
}

// Looks for a downloaded package that was not installed yet.
bool SelfUpdateManager::FindNewPackage() {
  for (auto& name : Files::List(Device::persistentPath, ".apk")) {
    std::string path = Device::persistentPath + "/" + name;
    // "12_game.apk" gives 12. A name without "_" is tried whole and gives no number.
    auto version = ToNumber<int>(name.substr(0, name.find('_')));
    // The name is built again from the number and compared, so "012_game.apk" or another ending
    // does not count.
    bool isOurs = version && name == std::to_string(*version) + std::string(kName);
    std::string md5 = Settings::GetText(kChecksum);
    // Once a package is installed, its version is no longer higher than the client's, so the next
    // start deletes it below. The checksum comes last, since it reads the whole file.
    if (isOurs && *version > static_cast<int>(ResourceManager::CodeVersion) &&
        (md5.empty() || Md5OfFile(path) == md5)) {
      LogInfo("version : " + std::to_string(*version));
      // InstallNewClient builds the path from this, so it has to be set before the state changes.
      _targetVersion = *version;
      Go(UpdateState::InstallNewClient);
      return true;
    }
    LogInfo("an old package goes : " + name);
    Files::Delete(path);
  }
  return false;
}

// Forgets checksum and sizes of an earlier offer first. If the patch list cannot be read, the full
// package is then offered with both unknown.
void SelfUpdateManager::DownloadPatchConfig() {
  SCRIPTED(SelfUpdateManager, DownloadPatchConfig);
  ClearFixGameClientRecord();
  _targetMd5.clear();
  packageKiB = patchKiB = 0;
  const std::string name = "patchs.txt";
  // An empty mirror must stay empty: with the name appended it would look like an address.
  DownloadSmallFile(_patchUrl + name, _patchUrl2.empty() ? "" : _patchUrl2 + name, name,
                    [this] { ReadPatchConfig(); });
}

void SelfUpdateManager::OfferPackage(UpdateState state, int size) {
  // Saved before the download, to identify the package later.
  Settings::SetText(kChecksum, _targetMd5);
  Settings::Save();
  // Set before the report, so that it fits the size in the step's argument. The state waits for
  // `CallBack` before it downloads.
  _currentProgress->TotalSize = size;
  ChangeCurrentUpdateState(state, false, Args{size, Value()});
}

void SelfUpdateManager::ReadPatchConfig() {
  std::string path = Device::persistentPath + "/patchs.txt";
  auto text = Files::Read(path);
  Files::Delete(path);
  // A file that did not arrive and one that cannot be parsed both give null, and so lead to the
  // full package.
  auto configs = text ? PatchConfigs::Parse(*text) : nullptr;
  int size = kUnknownSize;
  // A list for another version is ignored. The fraction does not matter: "12.3" fits the target
  // 12.
  if (!configs || static_cast<int>(GetVersionValue(configs->newVersion)) != _targetVersion)
    return OfferPackage(UpdateState::DownloadNewClient, size);

  // An empty sdk, platform or source fits every client, but the channel's name must be equal.
  // Without a usable patch the loop goes on, so the last channel that fits determines size and
  // checksum.
  for (auto& channel : configs->channels) {
    // Parse reads no edition: sdk, platform and source are set only by scripts.
    if (channel->name != _channelName || (!channel->sdk.empty() && channel->sdk != _sdk) ||
        (!channel->platform.empty() && channel->platform != _platform) ||
        (!channel->source.empty() && channel->source != _source))
      continue;
    // `packageKiB` is kept even if a patch is offered, because a failed patch falls back to the
    // full package.
    size = packageKiB = IsMiniBuild() ? channel->size_mini : channel->size_all;
    _targetMd5 = IsMiniBuild() ? channel->md5_mini : channel->md5_all;
    if (!Files::IsMd5(_targetMd5)) _targetMd5.clear();  // a file name will contain it
    for (auto& patch : channel->patchs) {
      // The versions are floats, so they are compared with a tolerance: 3.1 fits 3.1 despite
      // rounding, 3.2 does not.
      if (std::abs(GetVersionValue(patch->oldVersion) - ResourceManager::CodeVersion) >= 0.01f) continue;
      // A patch fits exactly one old file, so the installed package must have the checksum it was
      // made for. Without a checksum for the new package the result could not be verified, so no
      // patch is used.
      if (_targetMd5.empty() ||
          Md5OfFile(Device::dataPath) != (IsMiniBuild() ? patch->oldmd5_mini : patch->oldmd5_all))
        break;
      std::string name = IsMiniBuild() ? patch->patch_mini : patch->patch_all;
      _patchFileUrl = _patchUrl + name;
      _patchFileUrl2 = _patchUrl2.empty() ? "" : _patchUrl2 + name;
      patchKiB = IsMiniBuild() ? patch->size_mini : patch->size_all;
      return OfferPackage(UpdateState::DownloadNewClientPatch, patchKiB);
    }
  }
  OfferPackage(UpdateState::DownloadNewClient, size);
}

Callback<void(Value)> SelfUpdateManager::MakeProgressCallback() {
  return [this](Value progress) {
    // The first element of the reported list is the share that has arrived. The same object is
    // reported each time, with the TotalSize set before the download.
    _currentProgress->Progreess = progress.To<Args>().Get<float>(0);
    if (_onShowUpdateProgress) _onShowUpdateProgress(_currentProgress);
  };
}

void SelfUpdateManager::DownloadNewClientPatch() {
  SCRIPTED(SelfUpdateManager, DownloadNewClientPatch);
  // Only a successful download empties this member, so here it marks a retry. The patch gets one
  // attempt, then the whole package is fetched.
  if (_currentDownloader) {  // an earlier attempt failed
    _currentProgress->TotalSize = kUnknownSize;
    _currentDownloader = nullptr;
    return Go(UpdateState::DownloadNewClient);
  }
  auto file = std::make_shared<Qm::DownloadFile>(_patchFileUrl, _patchFileUrl2, PatchPath(), 100, 0, false);
  // 0 means that the size is unknown, and then no limit is set.
  if (patchKiB > 0) file->LimitSize(patchKiB);
  auto arrived = [this] {
    // Leaves `_currentDownloader` set, which sends the retry to the full package.
    if (!Files::Exists(PatchPath())) return Fail(0);
    _currentDownloader = nullptr;
    Go(UpdateState::GenerateNewClient);
  };
  _currentDownloader = Qm::Downloader::DownloadFiles({file}, Then(arrived), MakeProgressCallback());
}

void SelfUpdateManager::GenerateNewClient() {
  SCRIPTED(SelfUpdateManager, GenerateNewClient);
  // Also the way out after a failed attempt: the patch has been deleted by then, so a retry of
  // this state comes here and fetches the full package.
  if (!Files::Exists(PatchPath())) {
    _currentProgress->TotalSize = kUnknownSize;
    return Go(UpdateState::DownloadNewClient);
  }
  // Runs in the background, since it is slow.
  struct Result {
    int code = 100;
  };
  // Shared, since both functions below outlive this call: the worker writes the code and the main
  // thread reads it afterwards.
  auto result = std::make_shared<Result>();
  // Under this name an unfinished file cannot pass for a package, since FindNewPackage expects the
  // exact final name.
  std::string made = PackagePath() + ".temp";
  std::optional<int> byScripts;  // scripts are main-thread only
  if (AreReplacedByScripts<AndroidInstallApk>("GreateNewApk", "patch"))
    byScripts = AndroidInstallApk::GreateNewApk(made, PatchPath());
  // A single element, run through RunInParallel so that the destructor waits for it. Paths and
  // checksum are copied, so the worker does not read members that may change.
  RunInParallel(
      1,
      [=, patch = PatchPath(), md5 = _targetMd5](std::size_t) {
        int code = byScripts ? *byScripts : Phone::Instance().Patch(Device::dataPath, made, patch);
        // The patch's own error code wins. The checksum is computed only after success, and a
        // wrong one gives 100.
        result->code = code ? code : Md5OfFile(made) == md5 ? 0 : 100;
      },
      [=, this] {
        // Deleted in both cases, since a retry must not use it again.
        Files::Delete(PatchPath());
        if (!result->code) {
          // The package gets its final name only after the checksum was right.
          Files::Rename(made, PackagePath());
          return Go(UpdateState::InstallNewClient);
        }
        Files::Delete(made);
        Fail(result->code);
      });
}

void SelfUpdateManager::DownloadNewClient() {
  SCRIPTED(SelfUpdateManager, DownloadNewClient);
  // The name on the server, which differs from the local one that PackagePath gives.
  std::string name = "_" + Game::BuildSettings.DownloadName + ".apk";
  auto file = std::make_shared<Qm::DownloadFile>(
      _patchUrl + name, _patchUrl2.empty() ? "" : _patchUrl2 + name, PackagePath(), 100, 0, false);
  file->md5 = _targetMd5;
  if (packageKiB > 0) file->LimitSize(packageKiB);
  // Otherwise an old file could satisfy the test for existence below.
  Files::Delete(PackagePath());
  auto arrived = [this] {
    // There is no failure prompt here: if nothing arrived, the web page is opened instead.
    Go(Files::Exists(PackagePath()) ? UpdateState::InstallNewClient : UpdateState::OpenNewClientUrl);
  };
  Qm::Downloader::DownloadFiles({file}, Then(arrived), MakeProgressCallback());
}

void SelfUpdateManager::InstallNewClient() {
  SCRIPTED(SelfUpdateManager, InstallNewClient);
  AndroidInstallApk::InstallApk(PackagePath());
  // Waits in the same state, so `CallBack` starts the installation again if the player has
  // cancelled it.
  ChangeCurrentUpdateState(UpdateState::InstallNewClient, false);
}

}  // namespace Common
