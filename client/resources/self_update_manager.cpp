/*
 * Takes the client from a first look for a waiting package to the end of an update, as a chain of
 * states that each choose their successor. A state method ends by running the next state at once,
 * by reporting one that waits for its `CallBack`, or by failing, which keeps the state so that
 * `CallBack` runs it again. Data follows the same path: the gateway text gives the addresses,
 * these give the version file, and `_targetVersion` then decides between resources and a new
 * client. Steps and the continuations of downloads run inside RunUpdateStep, which turns an
 * exception into a failure with a restart. Background work comes back through RunInParallel or
 * Then, so it ends in the same handler.
 */
#include "client/resources/self_update_manager.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/game.hpp"
#include "client/core/game_version.hpp"
#include "client/core/helper.hpp"
#include "client/core/lua_manager.hpp"
#include "client/core/native.hpp"
#include "client/core/texts.hpp"
#include "client/core/threads.hpp"
#include "client/net/network_helper.hpp"
#include "client/resources/resource_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

namespace Common {

CLASS(UpdateStep, Object);
FIELDS(UpdateStep, State, CallBack, showTip, arg);
CLASS(UpdateProgress, Object);
FIELDS(UpdateProgress, Progreess, TotalSize);
CLASS(SelfUpdateManager, LuaObjectBase);
FIELDS(SelfUpdateManager, versionStr);

namespace {

// Codes for a server that is older, newer or modified. The launch screen has a text for each.
constexpr int kTownIsOlder = 301, kTownIsNewer = 302, kTownDiffers = 303;
// Keys of texts for Helper::GetLanguage. The three codes above go to Fail instead.
constexpr int kOk = 1, kStartsAgain = 504, kRepairDidNotHelp = 508;

// The host of an http address; empty if it has a user name, which could pass for a host.
std::string HostOf(const std::string& url) {
  constexpr std::string_view kPlain = "http://";
  if (!url.starts_with(kPlain)) return {};
  const std::string place =
      url.substr(kPlain.size(), url.find_first_of("/?#", kPlain.size()) - kPlain.size());
  // The search for the port's colon starts after a "]", because an IPv6 host has colons of its
  // own: "[::1]:8080" gives "[::1]". Without a bracket, npos + 1 wraps to 0 and the search covers
  // the whole text.
  return place.find('@') == std::string::npos ? place.substr(0, place.find(':', place.find(']') + 1)) : "";
}

// These addresses deliver code, so the sender must be authentic. Plain HTTP is allowed only for servers on
// this machine, for hosts in the build settings, and for the one that the player chose.
bool IsTrustedUrl(const std::string& url) {
  if (url.empty() || url.starts_with("https://")) return true;
  // Empty for other schemes too. The test for an empty host must stay: an empty `chosenGateway`
  // also gives an empty host, and the two would be equal.
  const std::string host = HostOf(url);
  auto& named = Game::BuildSettings.PlainHosts;
  return !host.empty() && (host == "127.0.0.1" || host == "localhost" || host == "[::1]" ||
                           host == HostOf(ClientConfigs::chosenGateway) || std::ranges::count(named, host));
}

// True only if all addresses pass. The first one refused is logged and ends the check.
bool AreTrustedUrls(std::initializer_list<std::string> urls) {
  for (auto& url : urls)
    if (!IsTrustedUrl(url)) {
      LogError("the update server is asked over https only: " + url);
      return false;
    }
  return true;
}

// Returns why the client cannot run a server's scripts, or 0. Reduces `gateway` to the part for this version.
int FindIncompatibility(std::string& gateway) {
  constexpr std::string_view kOurs = "[version ", kEarlier = "[earlier games]";
  const auto from = gateway.find(kOurs);
  // Without a part for this version, a part for earlier games means an older server. With neither
  // heading the text makes no statement, and it is used whole.
  if (from == gateway.npos) return gateway.find(kEarlier) == gateway.npos ? 0 : kTownIsOlder;
  // Without a later heading, npos minus `from` exceeds what is left, so everything from our
  // heading on is kept.
  gateway = gateway.substr(from, gateway.find(kEarlier, from) - from);
  // From "[version abc 500]" this leaves "[version abc 500", which splits into the digest "abc"
  // and the date "500".
  const auto line = std::string_view(gateway).substr(0, gateway.find(']'));
  const auto version = Split(line.substr(kOurs.size()), ' ');
  // An equal digest settles it, whatever the date says.
  if (version[0] == GameVersion::kDigest) return 0;
  // A missing or unreadable date stays empty. It equals no date in the next test and counts as 0
  // in the last one.
  const auto date = version.size() > 1 ? ToNumber<std::int64_t>(version[1]) : std::nullopt;
  // Same date but another digest: neither side is newer, so the server's scripts were changed.
  if (date == GameVersion::kDate) return kTownDiffers;
  return date.value_or(0) > GameVersion::kDate ? kTownIsNewer : kTownIsOlder;
}

std::string PathInData(const std::string& name) { return Device::persistentPath + "/" + name; }

}  // namespace

SelfUpdateManager::SelfUpdateManager() = default;
// The order matters: first the download ends, then the thread that saves the list is joined, then
// the workers are awaited. They all use members of this object. The own pointer counts as one user
// of `traversing`, so a count above 1 means that a worker still holds a copy.
SelfUpdateManager::~SelfUpdateManager() {
  reflect::RunWithoutScripts("the end of an update", [this] {
    if (_currentDownloader) _currentDownloader->Dispose();
  });
  StopSavingList();
  while (traversing.use_count() > 1) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void SelfUpdateManager::RunInParallel(std::size_t elements, std::function<void(std::size_t)> action,
                                      std::function<void()> finish) {
  constexpr int kThreads = 8;  // more take longer to start than to look at some thousand files
  // The copy of `traversing` in the action is what the destructor counts. An action may therefore
  // use `this`, but it has to lock what it shares with other elements.
  TraverseInThread(
      elements, kThreads, [held = traversing, action](std::size_t i) { action(i); },
      [self = Ref<SelfUpdateManager>(this), finish] {
        // The reference is tested first, so `finish` is dropped when the manager is gone. An
        // exception in it reaches the failure prompt like that of any other step.
        if (self) self->RunUpdateStep(finish);
      });
}

void SelfUpdateManager::Start(StepCallback onShowUpdateStep, ProgressCallback onShowUpdateProgress,
                              OnIntChange onShowUpdateStepFail) {
  SCRIPTED(SelfUpdateManager, Start, onShowUpdateStep, onShowUpdateProgress, onShowUpdateStepFail);
  LuaManager::Instance().StartUpdate();
  // Stored before the first step, because FindNewPackage already reports a state when it finds
  // something.
  _onShowUpdateStep = onShowUpdateStep;
  _onShowUpdateProgress = onShowUpdateProgress;
  _onShowUpdateStepFail = onShowUpdateStepFail;
  // If FindNewPackage returns true, it has already moved on to InstallNewClient, and the network
  // is not checked at all.
  RunUpdateStep([this] {
    if (!FindNewPackage()) Go(UpdateState::CheckNetWork);
  });
}

void SelfUpdateManager::ChangeCurrentUpdateState(UpdateState state, bool autoexcute, Value arg) {
  SCRIPTED(SelfUpdateManager, ChangeCurrentUpdateState, state, autoexcute, arg);
  // One UpdateStep object is reused for all reports, so a receiver that keeps it sees the later
  // states as well.
  _currentStep->State = state;
  _currentStep->CallBack = VoidCallBack(this, &SelfUpdateManager::ExcuteCurrentUpdateState);
  _currentStep->showTip = !autoexcute;
  _currentStep->arg = arg;
  // Must come before the state runs: states that cannot simply be repeated set it to true
  // themselves.
  restartsOnRetry = false;
  // With `autoexcute` the next state runs inside this call, so a chain of states nests. An
  // exception is caught by the innermost RunUpdateStep and does not reach the states before it.
  RunUpdateStep([&] {
    if (_onShowUpdateStep) _onShowUpdateStep(_currentStep);
    if (autoexcute) ExcuteCurrentUpdateState();
  });
}

void SelfUpdateManager::ExcuteCurrentUpdateState() {
  SCRIPTED(SelfUpdateManager, ExcuteCurrentUpdateState);
  // The failed state is not repeated here. Go also clears the flag, so the new round starts
  // without it.
  if (restartsOnRetry) return Go(UpdateState::CheckNetWork);
  using State = void (SelfUpdateManager::*)();
  // Indexed by the value of UpdateState, so the order must be that of the enumeration:
  // OpenNewClientUrl is 9 in both. A new state has to be inserted at the same place in each.
  static constexpr State kStates[] = {
      &SelfUpdateManager::CheckNetWork,           &SelfUpdateManager::DownloadGateway,
      &SelfUpdateManager::SetResourceUrl,         &SelfUpdateManager::ComparServerVersion,
      &SelfUpdateManager::DownloadNewVersionTip,  &SelfUpdateManager::CheckLoacalResource,
      &SelfUpdateManager::DownloadResourceList,   &SelfUpdateManager::ComparServerResource,
      &SelfUpdateManager::DownloadServerResource, &SelfUpdateManager::OpenNewClientUrl,
      &SelfUpdateManager::DownloadPatchConfig,    &SelfUpdateManager::DownloadNewClientPatch,
      &SelfUpdateManager::GenerateNewClient,      &SelfUpdateManager::DownloadNewClient,
      &SelfUpdateManager::InstallNewClient,       &SelfUpdateManager::RestartClient,
      &SelfUpdateManager::ReloadConfigs,          &SelfUpdateManager::UpdateFinish};
  // A negative state becomes a huge index, so the range test below ignores it as it does one that
  // is too large.
  auto state = static_cast<std::size_t>(_currentStep->State);
  if (state < std::size(kStates)) RunUpdateStep([&] { (this->*kStates[state])(); });
}

// Leaves the state as it is, which is what makes `CallBack` a retry. The prompt is guarded because
// RunUpdateStep calls this from its exception handler, where a second exception would escape to
// the caller.
void SelfUpdateManager::Fail(int code) {
  if (_onShowUpdateStepFail) RunGuarded("the update's failure prompt", [&] { _onShowUpdateStepFail(code); });
}

void SelfUpdateManager::RunUpdateStep(const std::function<void()>& step) {
  try {
    step();
  } catch (const std::exception& error) {
    LogError("The update failed in " + NameOf(_currentStep->State) + ": " + error.what());
    // The member is emptied before Dispose. If it stayed set, DownloadServerResource would take a
    // retry for the resumption of a paused download.
    if (auto download = std::exchange(_currentDownloader, nullptr)) download->Dispose();
    StopSavingList();
    restartsOnRetry = true;
    Fail(kError);
  }
}

ParamCallBack SelfUpdateManager::Then(std::function<void()> step) {
  // The download's result is ignored, so `step` has to find out by itself whether the file
  // arrived, by reading it or testing that it exists.
  return [self = Ref<SelfUpdateManager>(this), step](Value) {
    if (self) self->RunUpdateStep(step);
  };
}

// `then` also has to cope with a missing file, which is how a failed download shows itself.
void SelfUpdateManager::DownloadSmallFile(const std::string& url, const std::string& mirror,
                                          const std::string& name, std::function<void()> then) {
  constexpr int kMostKiB = 1024, kMostSeconds = 10;
  Files::Delete(PathInData(name));  // an old file must not pass for a new one
  auto file = std::make_shared<Qm::DownloadFile>(url, mirror, PathInData(name), 100, 0, false);
  file->LimitSize(kMostKiB);
  file->mostSeconds = kMostSeconds;
  Qm::Downloader::DownloadFiles({file}, Then(then));
}

// Read from the settings at each call, so it turns false as soon as ClearFixGameClientRecord has
// run. Code that needs the answer must ask before that.
bool SelfUpdateManager::IsRepair() { return Settings::GetInt("FIX_GAME_CLIENT") == 1; }

// ReloadConfigs clears `_needReload` and goes on to UpdateFinish, so both ways end in the same
// state.
void SelfUpdateManager::Finish() { Go(_needReload ? UpdateState::ReloadConfigs : UpdateState::UpdateFinish); }

// Leaves FIX_GAME_CLIENT_TIMES alone, since RestartClient counts repairs over several runs. The
// Save here also stores what callers have set just before.
void SelfUpdateManager::ClearFixGameClientRecord() {
  SCRIPTED(SelfUpdateManager, ClearFixGameClientRecord);
  Settings::SetInt("GAME_CLIENT_RESTART_TIMES", 0);
  Settings::SetInt("FIX_GAME_CLIENT", 0);
  Settings::Save();
}

float SelfUpdateManager::GetVersionValue(std::string version) {
  SCRIPTED(SelfUpdateManager, GetVersionValue, version);
  return ToNumber<float>(version).value_or(-1);
}

void SelfUpdateManager::CheckNetWork() {
  SCRIPTED(SelfUpdateManager, CheckNetWork);
  if (NetworkHelper::GetNetWorkType() != NetworkHelper::NT_NONE)
    Go(UpdateState::DownloadGateway);
  else
    Fail(0);
}

void SelfUpdateManager::DownloadGateway() {
  SCRIPTED(SelfUpdateManager, DownloadGateway);
  auto& configs = ClientConfigs::Instance();
  // A retry comes through here again and must not keep the servers of the round before.
  configs.server_ips.clear();
  configs.server_ports.clear();
  LogInfo(configs.gateways);
  LogInfo(configs.gateways2);
  if (!AreTrustedUrls({configs.gateways, configs.gateways2})) return Fail(0);
  DownloadSmallFile(configs.gateways, configs.gateways2, "gateway.txt", [this] {
    auto text = Files::Read(PathInData("gateway.txt"));
    // The file was deleted before the download, so an unreadable one means that nothing arrived.
    if (!text) return Fail(0);
    if (const int misfit = FindIncompatibility(*text)) return Fail(misfit);
    // Writes back the text that FindIncompatibility has reduced. The file stays until
    // SetResourceUrl deletes it.
    Files::Write(PathInData("gateway.txt"), *text);
    Go(UpdateState::SetResourceUrl);
  });
}

void SelfUpdateManager::SetResourceUrl() {
  SCRIPTED(SelfUpdateManager, SetResourceUrl);
  restartsOnRetry = true;  // the same gateway file would fail again
  // The version is passed with one decimal, such as "3.0". The settings are copied only after this
  // call, and "1" as its result means failure.
  if (HostCallLuaFunctions::SetClientConfigs(Format("{0:0.0}", ResourceManager::CodeVersion)) == "1")
    return Fail(1);
  auto& configs = ClientConfigs::Instance();
  _versionUrl = configs.versionUrl;
  _patchUrl = configs.patchUrl;
  _patchUrl2 = configs.patchUrl2;
  _sdk = configs.sdk;
  _platform = configs.platform;
  _source = configs.source;
  _channelName = configs.channelName;
  _updateInGame = configs.updateInGame;
  Settings::SetText("BUG_UPLOAD_URL", configs.bugUploadUrl);
  Settings::Save();
  ResourceManager::ResourceUrl = configs.resourceUrl + "Android/";
  // Without a second address both are the same, so later code can always pass a mirror.
  // `_patchUrl2` has no such fallback and may stay empty.
  ResourceManager::ResourceUrl2 =
      configs.resourceUrl2.empty() ? ResourceManager::ResourceUrl : configs.resourceUrl2 + "Android/";
  LogInfo(ResourceManager::ResourceUrl);
  LogInfo(ResourceManager::ResourceUrl2);
  // Checked in their final form. An empty resource address has become "Android/", which has no
  // scheme and is refused, whereas empty patch addresses pass.
  if (!AreTrustedUrls({ResourceManager::ResourceUrl, ResourceManager::ResourceUrl2, _patchUrl, _patchUrl2}))
    return Fail(1);

  using Qm::Downloader;
  // The keys must keep their exact spelling, the lower-case "l" in the first included, or the
  // saved values are not found.
  Downloader::downloadType = Settings::GetInt("DOWNlOAD_TYPE");
  Downloader::retriesNum = Settings::GetInt("RETRIES_NUM");
  Downloader::maxDownloadCnt = Settings::GetInt("MAX_DOWNLOAD_CNT", 5);
  // The setting is multiplied by 1024, the next one by 1048576: the defaults 500 and 100 become
  // 512000 and 104857600.
  Downloader::maxBreakSize = Settings::GetInt("MAX_BREAK_SIZE", 500) * 1024;
  Downloader::singleThreadDownloadSize = Settings::GetInt("SINGLE_THREAD_DOWNLOAD_SIZE", 100) * 1048576;
  Downloader::downloaderTaskLimit = Settings::GetInt("DOWNLOADER_TASK_LIMIT", 10);

  Files::Delete(PathInData("gateway.txt"));
  // Only a full build with `isShenHe` goes past this line. It asks for no server version and ends
  // the update at once, unless a repair was requested.
  if (!configs.isShenHe || Game::BuildSettings.MiniBuild) return Go(UpdateState::ComparServerVersion);
  if (!IsRepair()) return Go(UpdateState::UpdateFinish);
  // If it stayed, InstallServerList would move it over the local list after the repair.
  Files::Delete(PathInData("NewResourceList.ab"));  // the server's list, unused in this edition
  Go(UpdateState::CheckLoacalResource);
}

void SelfUpdateManager::ComparServerVersion() {
  SCRIPTED(SelfUpdateManager, ComparServerVersion);
  restartsOnRetry = true;  // the gateway file may have named a wrong address
  const std::string name = "newversion.txt";
  DownloadSmallFile(ResourceManager::ResourceUrl + name, ResourceManager::ResourceUrl2 + name, name,
                    [this] { ReadVersionFile(); });
}

void SelfUpdateManager::ReadVersionFile() {
  auto text = Files::Read(PathInData("newversion.txt"));
  if (!text) return Fail(0);
  auto parts = Split(*text, ' ');
  // Three parts, such as "3.2 12345 1.0.7": the version, the checksum of the resource list and a
  // text for display. The failure codes 1 to 3 tell which check failed.
  if (parts.size() != 3) return Fail(1);
  auto version = ToNumber<double>(parts[0]);
  // Written as a negation so that NaN is refused too. The range keeps the casts to int below
  // defined.
  if (!version || !(std::abs(*version) < INT32_MAX)) return Fail(2);
  auto crc = ToNumber<std::uint32_t>(parts[1]);
  if (!crc) return Fail(3);
  versionStr = parts[2];
  if (const auto game = Game::Instance()) game->versionStr = versionStr;
  Files::Delete(PathInData("newversion.txt"));

  // Only whole numbers count: 3.9 on the server is no new client for 3.1, but 4.0 is.
  if (static_cast<int>(*version) > static_cast<int>(ResourceManager::CodeVersion)) {
    _targetVersion = static_cast<int>(*version);
    return Go(UpdateState::DownloadNewVersionTip);
  }
  // A repair compares the files even when the lists agree.
  if (!IsRepair() && Crc32OfFile(ResourceManager::DataPath + "NewResourceList.ab") == *crc) return Finish();
  // DownloadResourceList checks the server's list against this. The version -1 tells the next
  // state that only resources are to be fetched.
  _resourceCrc = *crc;
  _targetVersion = -1;
  Go(UpdateState::DownloadNewVersionTip);
}

// Three ways on: resources only, a package downloaded by the client itself, or the web page, which
// waits for `CallBack`.
void SelfUpdateManager::DownloadNewVersionTip() {
  SCRIPTED(SelfUpdateManager, DownloadNewVersionTip);
  if (_targetVersion == -1)
    Go(UpdateState::DownloadResourceList);
  else if (_updateInGame)
    Go(UpdateState::DownloadPatchConfig);
  else
    ChangeCurrentUpdateState(UpdateState::OpenNewClientUrl, false);
}

void SelfUpdateManager::OpenNewClientUrl() {
  SCRIPTED(SelfUpdateManager, OpenNewClientUrl);
  ClearFixGameClientRecord();
  Device::OpenAddress(_versionUrl + "?sdk=" + _sdk + "&platform=" + _platform + "&channel=" + _channelName);
  // Returns to the same waiting state, so each further `CallBack` opens the page again and the old
  // client does not get past this point.
  ChangeCurrentUpdateState(UpdateState::OpenNewClientUrl, false);
}

void SelfUpdateManager::RestartClient() {
  SCRIPTED(SelfUpdateManager, RestartClient);
  // Must be asked before ClearFixGameClientRecord, which ends the repair.
  if (IsRepair()) {
    // Counts repairs without a finished update between them: the first stores 1, the second 2, and
    // the third reaches 3, resets the count and offers to quit instead of restarting.
    int times = Settings::GetInt("FIX_GAME_CLIENT_TIMES") + 1;
    if (times >= 3) {  // repairing does not help
      Settings::SetInt("FIX_GAME_CLIENT_TIMES", 0);
      ClearFixGameClientRecord();
      NativeFunctions::ShowNativeDialog(Helper::GetLanguage(Texts::kGoodToKnow),
                                        Helper::GetLanguage(kRepairDidNotHelp), Helper::GetLanguage(kOk),
                                        [](bool ok) {
                                          if (ok) NativeFunctions::QuiteGame();
                                        });
      return;
    }
    // Reaches storage through the Save in ClearFixGameClientRecord.
    Settings::SetInt("FIX_GAME_CLIENT_TIMES", times);
  }
  ClearFixGameClientRecord();
  NativeFunctions::ShowNativeDialog(Helper::GetLanguage(Texts::kGoodToKnow),
                                    Helper::GetLanguage(kStartsAgain), Helper::GetLanguage(kOk), [](bool ok) {
                                      if (ok) Game::RestartGame();
                                    });
}

void SelfUpdateManager::ReloadConfigs() {
  SCRIPTED(SelfUpdateManager, ReloadConfigs);
  _needReload = false;
  Go(UpdateState::UpdateFinish);
}

void SelfUpdateManager::UpdateFinish() {
  SCRIPTED(SelfUpdateManager, UpdateFinish);
  // Set before the next call, which saves it. A finished update thus starts the count of repairs
  // anew.
  Settings::SetInt("FIX_GAME_CLIENT_TIMES", 0);
  ClearFixGameClientRecord();
  LogInfo("self update finish!");
}

}  // namespace Common
