#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "client/core/singleton.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/resource_table.hpp"
#include "engine/base/held.hpp"

namespace Common {

ENUM(UpdateState, CheckNetWork, DownloadGateway, SetResourceUrl, ComparServerVersion, DownloadNewVersionTip,
     CheckLoacalResource, DownloadResourceList, ComparServerResource, DownloadServerResource,
     OpenNewClientUrl, DownloadPatchConfig, DownloadNewClientPatch, GenerateNewClient, DownloadNewClient,
     InstallNewClient, RestartClient, ReloadConfigs, UpdateFinish);

// Reported before each state. With `showTip` the state waits for a call of `CallBack`; after a failure
// `CallBack` retries.
class UpdateStep : public Object {
 public:
  UpdateState State = UpdateState::CheckNetWork;
  VoidCallBack CallBack;
  bool showTip = false;
  Value arg;  // for a pending download: [KiB, none]
};

class UpdateProgress : public Object {
 public:
  float Progreess = 0;         // share of the current download, 0 to 1
  std::int64_t TotalSize = 0;  // KiB; 50000 if unknown
};

// Updates the client before the player signs in: changed resources, or a new version of the client itself.
// Scripts start it and display its reports. A failure keeps the state and the downloaded files.
class SelfUpdateManager : public Singleton<SelfUpdateManager> {
 public:
  using StepCallback = Callback<void(std::shared_ptr<UpdateStep>)>;
  using ProgressCallback = Callback<void(std::shared_ptr<UpdateProgress>)>;

  // The failure code of a step that threw an error. A retry then starts from CheckNetWork.
  static constexpr int kError = 200;

  SelfUpdateManager();
  ~SelfUpdateManager() override;

  void Start(StepCallback onShowUpdateStep, ProgressCallback onShowUpdateProgress,
             OnIntChange onShowUpdateStepFail);
  void ChangeCurrentUpdateState(UpdateState state, bool autoexcute, Value arg = {});
  void ExcuteCurrentUpdateState();
  void ClearFixGameClientRecord();
  float GetVersionValue(std::string version);  // -1 if it is no number

  // One operation for each state.
  void CheckNetWork();
  void DownloadGateway();
  void SetResourceUrl();
  void ComparServerVersion();
  void DownloadNewVersionTip();
  void CheckLoacalResource();
  void DownloadResourceList();
  void ComparServerResource();
  void DownloadServerResource();
  void OpenNewClientUrl();
  void DownloadPatchConfig();
  void DownloadNewClientPatch();
  void GenerateNewClient();
  void DownloadNewClient();
  void InstallNewClient();
  void RestartClient();
  void ReloadConfigs();
  void UpdateFinish();

  void NeedDownloadResource();        // compares `_newResources` with local files
  Routine CheckDownloadingNetWork();  // pauses the download when the network is lost
  void SaveResourceList();

  static inline std::string versionStr;  // version that the server offers, for display

 private:
  // States 0 to 4, 9 and 15 to 17: self_update_manager.cpp
  void Go(UpdateState state) { ChangeCurrentUpdateState(state, true); }
  void Fail(int code);
  void RunUpdateStep(const std::function<void()>& step);   // an error shows the failure prompt
  Common::ParamCallBack Then(std::function<void()> step);  // attempts `step` at the end of a download
  // Downloads a short file to the game's folder.
  void DownloadSmallFile(const std::string& url, const std::string& mirror, const std::string& name,
                         std::function<void()> then);
  static bool IsRepair();
  void Finish();
  void ReadVersionFile();
  // Runs `action` on several threads, then `finish` on the main one. The destructor waits for the threads.
  void RunInParallel(std::size_t elements, std::function<void(std::size_t)> action,
                     std::function<void()> finish);

  // States 5 to 8: self_update_resources.cpp
  void Compare(const ResourceTable::Entry& entry, bool repair, unsigned levels);
  void FinishCompare();
  void StartDownload(Qm::Downloader::DownloadList files);
  void OnFileDownloaded(const std::shared_ptr<Qm::DownloadFile>& file);
  void FinishDownload();
  void InstallServerList();
  void OnFileReplaced(const std::string& path);
  void DropUnlistedCopies();
  void StopSavingList();

  // States 10 to 14: self_update_package.cpp
  bool FindNewPackage();
  void ReadPatchConfig();
  void OfferPackage(UpdateState state, int size);
  std::string PackagePath() const;
  std::string PatchPath() const;
  Callback<void(Value)> MakeProgressCallback();

  StepCallback _onShowUpdateStep;
  ProgressCallback _onShowUpdateProgress;
  OnIntChange _onShowUpdateStepFail;
  std::shared_ptr<UpdateStep> _currentStep = std::make_shared<UpdateStep>();
  std::shared_ptr<UpdateProgress> _currentProgress = std::make_shared<UpdateProgress>();

  bool restartsOnRetry = false;  // a retry starts from CheckNetWork

  std::string _sdk, _platform, _source, _channelName, _versionUrl;
  bool _updateInGame = false;
  std::string _patchUrl, _patchUrl2, _patchFileUrl, _patchFileUrl2;
  int _targetVersion = 0;  // -1: resources only
  std::string _targetMd5;
  int packageKiB = 0, patchKiB = 0;  // 0: unknown
  std::uint32_t _resourceCrc = 0;

  Held<ResourceTable> _newResources;
  Held<Qm::Downloader> _currentDownloader;
  std::atomic<bool> _needRestart = false, _needReload = false;

  std::mutex _threadLock;  // guards the comparison's results and the local list
  std::vector<std::string> _needUpdateResources;
  std::int64_t total = 0;
  Qm::Downloader::DownloadList preparing;

  std::mutex _saveThreadLock;  // guards the lists of downloaded files
  std::vector<ResourceTable::Entry> _finishDatas;
  std::unordered_set<std::string> missing;
  Held<NewResourceDatas> _currentResourclist;
  std::unordered_map<std::string, std::size_t> places;  // key -> index in `_currentResourclist`
  bool _isSaving = false, staged = false;
  std::atomic<bool> downloading = false;
  double _lastSaveTime = 0;
  std::thread saving;
  std::shared_ptr<void> traversing = std::make_shared<int>();  // worker threads hold it
};

}  // namespace Common
