/*
 * Gets missing files onto the device behind a progress bar, then runs the caller's callback.
 * OnOpen sorts the arguments and CheckNeedWork lists what is missing; GetTotalSize asks the
 * servers for the sizes and StartWork begins the download. OnDownloadFinish looks for missing
 * files again and turns to ReTry if there are any. Closing is left to OnUpdate, which reads the
 * flags set by the other steps and calls DownOK or reopens the window. The retry count survives
 * the reopening in static members.
 */
#include "client/core/frame_steps.hpp"
#include "client/core/helper.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/resources/downloader.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/device/files.hpp"
#include "engine/http/http.hpp"
#include "engine/input/input.hpp"
#include "engine/widgets/label.hpp"

// Downloads what a recording needs before playback. Opened with song ids, further files and a callback for
// the end, in any order. To retry, it reopens itself.
class SongDownTip : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void CheckNeedWork();
  Routine GetTotalSize();
  void StartWork();
  void OnDownloadProgress(Args parameters);
  void OnDownloadFinish();
  void DownOK();
  void ReTry();
  void onCloseButtonClick();

  static inline Args _hashval = nullptr;  // previous arguments; the same again mean a retry
  static inline int _retrynum = 0;
  Ref<Node> _progress;
  Ref<Label> _progressLabel;
  float _curf = 0, _realf = 0;  // progress: shown; actual
  std::vector<int> _songid;
  Qm::Downloader::DownloadList _urls, _needDownloadFiles;
  VoidCallBack _callback;
  bool _needdestroy = false, _downfinish = false;
  std::int64_t _totalsize = 0;

 private:
  Qm::Downloader::DownloadList MissingFiles() const;
  void ShowProgress();
  Vector3 _beginpos{0};
  std::vector<std::int64_t> lengths;  // bytes of each of _needDownloadFiles
  double failedAt = 0;
  FrameSteps steps;
  bool triesAgain = false, isGone = false;  // isGone: the owner has deleted the recording
};

CLASS(SongDownTip, UIWindow);
FIELDS(SongDownTip, _retrynum, _progress, _progressLabel, _curf, _realf, _songid, _urls, _needDownloadFiles,
       _needdestroy, _downfinish, _totalsize, _callback);

namespace {
constexpr int kMostRetries = 11;
constexpr float kStep = 0.05f, kNearly = 0.001f;
constexpr double kPause = 1;  // seconds between retries, to read the reason
}  // namespace

void SongDownTip::OnOpen(Args pars) {
  SCRIPTED(SongDownTip, OnOpen, pars);
  param = pars;
  // The first opening finds other arguments and gives 0; each reopening with equal ones adds 1.
  _retrynum = std::exchange(_hashval, pars) == pars ? _retrynum + 1 : 0;
  for (const Value& one : pars) {
    if (one.Is<int>()) {
      if (one.To<int>()) _songid.push_back(one.To<int>());
    } else if (one.Is<std::shared_ptr<Qm::DownloadFile>>()) {
      _urls.push_back(one.To<std::shared_ptr<Qm::DownloadFile>>());
    } else if (!one.IsNone()) {
      _callback = one.To<VoidCallBack>();
    }
  }
  _progress = GetChild("mask/Board/progress");
  _progressLabel = GetChildComponent<Label>("mask/Board/progresslab");
  // The bar's place at 0%; ShowProgress moves it from there to the origin at 100%.
  _beginpos = _progress->LocalPosition();
  OnTap("mask/Cancel", {this, &SongDownTip::onCloseButtonClick});
  StartUpdate();
  CheckNeedWork();
  ShowProgress();
  if (!_downfinish) _progressLabel->Run(GetTotalSize());
}

// Serves both to plan the download and to judge it afterwards. Files from _urls count as present
// once their save path exists.
Qm::Downloader::DownloadList SongDownTip::MissingFiles() const {
  Qm::Downloader::DownloadList files;
  for (int song : _songid)
    for (auto& file : Common::ResourceManager::NeedDownloadFiles(SingSongData::Files(song)))
      files.push_back(file);
  for (auto& file : _urls) {
    if (Files::Exists(file->savePath)) continue;
    // A new entry, since GetTotalSize overwrites the size and the caller's file should keep its
    // own. The constructor call does not pass md5 and the limits, so they are copied after it.
    auto& wanted = files.emplace_back(
        std::make_shared<Qm::DownloadFile>(file->url, "", file->savePath, file->size, file->crc, false));
    wanted->md5 = file->md5;
    wanted->mostBytes = file->mostBytes;
    wanted->mostSeconds = file->mostSeconds;
  }
  return files;
}

void SongDownTip::CheckNeedWork() {
  SCRIPTED(SongDownTip, CheckNeedWork);
  _needDownloadFiles = MissingFiles();
  if (!_needDownloadFiles.empty()) return;
  // Shown and actual progress both start full, so the next OnUpdate runs the callback and closes
  // without animation.
  _curf = _realf = 1;
  GetChild("mask")->SetActive(false);
  _downfinish = true;
}

// A query runs on a thread of its own and ends with this routine, so closing never waits for a server.
Routine SongDownTip::GetTotalSize() {
  SCRIPTED_ROUTINE(SongDownTip, GetTotalSize);
  constexpr int kFound = 200, kKiB = 1024;
  const Ref<SongDownTip> self = this;
  _totalsize = 0;
  for (auto file : Qm::Downloader::DownloadList(_needDownloadFiles)) {
    LogInfo(file->url);
    auto query = HttpCall::Start(HttpRequest::Head(file->url));
    co_await query->Wait();
    // The window may have gone during the wait, so no member may be used before this check.
    if (!self) co_return;
    if (!query->Error().empty()) LogError(file->url + " " + query->Error());
    const bool isRecording = std::ranges::count(_urls, file->url, &Qm::DownloadFile::url) > 0;
    if (isRecording && query->Error().starts_with("404")) isGone = true;
    // Any other status counts as length 0, which StartWork takes as a failure. The upper limit
    // lets the size fit an int.
    const auto length =
        query->Status() == kFound ? std::clamp<std::int64_t>(query->Total(), 0, INT32_MAX) : 0;
    lengths.push_back(length);
    _totalsize += length;
    // Rounded up to whole KiB: 1025 bytes give 2.
    file->size = static_cast<int>((length + kKiB - 1) / kKiB);
  }
  StartWork();
}

void SongDownTip::StartWork() {
  SCRIPTED(SongDownTip, StartWork);
  if (_needDownloadFiles.empty()) return;
  // lengths has one entry per file in the same order, so its position finds the url. A length of 0
  // or 1 stops the whole download before it starts.
  if (auto empty = std::ranges::find_if(lengths, [](auto length) { return length <= 1; });
      empty != lengths.end()) {
    if (_totalsize) LogError(_needDownloadFiles.at(empty - lengths.begin())->url);
    return ReTry();
  }
  const Ref<SongDownTip> self = this;  // the download outlives the window
  Qm::Downloader::DownloadFiles(
      _needDownloadFiles,
      [self](Value) {
        if (self && self->Root) self->OnDownloadFinish();
      },
      [self](Value pars) {
        if (self && self->Root) self->OnDownloadProgress(pars.To<Args>());
      });
}

void SongDownTip::OnDownloadProgress(Args parameters) {
  SCRIPTED(SongDownTip, OnDownloadProgress, parameters);
  _realf = parameters.Get<float>(0);
}

void SongDownTip::OnDownloadFinish() {
  SCRIPTED(SongDownTip, OnDownloadFinish);
  _downfinish = MissingFiles().empty();
  _realf = _downfinish ? 1 : 0;
  if (!_downfinish) ReTry();
}

void SongDownTip::ShowProgress() {
  _progressLabel->SetText(Format("{0}%", static_cast<int>(_curf * 100)));
  _progress->SetLocalPosition(_beginpos * (1 - _curf));
}

bool SongDownTip::OnUpdate(float seconds) {
  SCRIPTED(SongDownTip, OnUpdate, seconds);
  if (std::abs(_curf - _realf) > kNearly) {
    // Twenty steps fill the bar. The minimum stops it at the real value: from 0.98 with 1 reached,
    // it goes to 1, not 1.03.
    _curf = std::min(_curf + kStep * static_cast<float>(steps.Take(seconds)), _realf);
    ShowProgress();
  }
  // Waits for the bar to fill as well; after a cancel the callback does not run.
  const bool isDone = _downfinish && _curf >= 1 - kNearly && !_needdestroy;
  // Not during a touch: a tap on "Cancel" would be lost.
  const bool reopens =
      triesAgain && !_needdestroy && !Input::TouchCount() && Time::Real() > failedAt + kPause;
  if (!isDone && !_needdestroy && !reopens) return false;
  // Copied now, because the timer runs after this window has closed.
  const Args again = param;
  if (isDone) DownOK();
  Qm::UIManager::CloseWindow("SongDownTip", true);
  if (reopens)  // not now: the end of this update would stop the new window's update
    TimerManager::Instance().AddFarmeTimer(
        1, [again](Args) { Qm::UIManager::OpenWindow("SongDownTip", again); });
  return true;
}

void SongDownTip::DownOK() {
  SCRIPTED(SongDownTip, DownOK);
  // Forgets the arguments, so that opening the same recording later counts from 0 again.
  _hashval = nullptr;
  _retrynum = 0;
  // Emptied before the call, so it can run only once.
  if (auto callback = std::exchange(_callback, nullptr)) callback();
}

// After the last try, only the cancel button closes the window.
void SongDownTip::ReTry() {
  SCRIPTED(SongDownTip, ReTry);
  _curf = _realf = 0;
  ShowProgress();
  _progressLabel->SetText(isGone ? Helper::GetLanguage("recording_gone")
                                 : Helper::GetLanguage(Texts::kDownloadFailed));
  // Counts 0 to 10 allow another try, so there are at most twelve openings in a row.
  triesAgain = !isGone && _retrynum < kMostRetries;
  failedAt = Time::Real();
  if (triesAgain) LogInfo(Format("songdown retry:{0}", _retrynum + 1));
}

void SongDownTip::onCloseButtonClick() {
  SCRIPTED(SongDownTip, onCloseButtonClick);
  _hashval = nullptr;
  _retrynum = 0;
  // OnUpdate closes the window on its next run; here only the flag is set.
  _needdestroy = true;
}
