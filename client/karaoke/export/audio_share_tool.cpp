// Main-thread steps of an export, from the recording to the upload.
#include "client/karaoke/export/audio_share_tool.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/dir_container.hpp"
#include "client/core/helper.hpp"
#include "client/model/media/media_texts.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/resources/downloader.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/files.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_clip.hpp"

CLASS(AudioShareTool, LuaBehaviour);
FIELDS(AudioShareTool, Ins);

namespace {

// Percent at the end of each stage.
constexpr int kHasFile = 1, kHasFetched = 3, kDecodes = 5, kHasMusic = 25, kHasMp3 = 95, kAll = 100;

// If this is false, the export ends once the MP3 file is ready, and the callback gets its path.
bool MayUpload() {
  return !Helper::IsSdkForeignSdk() && sdkhelper::Instance().sdk() != "kelsdkMycard" &&
         !ClientConfigs::Instance().shareUrl.empty();
}

// Leaves out records without audio or with a negative time. A frame without a buffer is passed on
// with empty bytes.
std::vector<ExportWorkers::VoiceFrame> VoiceOf(const Qm::KTVGameRecord& recording) {
  std::vector<ExportWorkers::VoiceFrame> frames;
  for (auto& record : recording.audioRecords)
    if (auto& frame = record->audio; frame && record->time >= 0)
      frames.push_back({frame->buffer.value_or(Bytes()), frame->length, frame->begin, frame->end});
  return frames;
}

void Report(int percent, bool done) {
  ClientMsgDispatcher::Instance().Dispatch(MH_WeiBo, MA_Num, {percent, done});
}

}  // namespace

// Creates the object on first use. WorkFinish and WorkFail clear `Ins`, so the next call after an
// export makes a new object with its own state.
AudioShareTool* AudioShareTool::getInstance() {
  SCRIPTED_STATIC(AudioShareTool, getInstance);
  if (!Ins) {
    Ins = (new Node("AudioShareTool"))->Add<AudioShareTool>();
    World::KeepAcrossScenes(Ins->node);  // survives changes of scene
  }
  return Ins.get();
}

void AudioShareTool::Update() {
  // Runs before the queue is looked at, as the workers' `ended` callback adds a step, which can
  // then run in this same frame.
  if (workers) workers->MainRunning();
  if (hasEnded || steps.empty()) return;
  // Taken off the queue before it runs, so that a step that throws does not stay at the front.
  // Steps that it queues itself wait for a later frame.
  const auto step = std::move(steps.front());
  steps.pop_front();
  try {
    step();
  } catch (const std::exception& fault) {
    LogWarning(fault.what());
    WorkFail(Helper::GetLanguage("export_failed"));
  }
}

void AudioShareTool::OnDestroy() {
  LuaBehaviour::OnDestroy();
  // Keeps WorkFinish and WorkFail from acting on an object that is being destroyed, and ends
  // RefreshProgress after its current wait.
  hasEnded = true;
  // At the end of an export `Ins` has been cleared already and may hold the object of the next
  // one, which must stay.
  if (Ins.get() == this) Ins = nullptr;
  // The workers write to `progressmax` through a reference, so they have to go while `_workdata`
  // still exists.
  workers = nullptr;
}

void AudioShareTool::PrintTime(std::string_view stage) {
  LogInfo(Format("{0}\nprintstep:{1}={2}", stage, ++printstep, Time::Real()));
}

// Starting an export

void AudioShareTool::StartConver(std::shared_ptr<MyMedia_Info> info, Done callback) {
  SCRIPTED(AudioShareTool, StartConver, info, callback);
  // Comes before `_callback` and `_myinfo` are set, so that a second call cannot replace those of
  // the running export.
  if (_workdata) return;
  // The failure is queued, so it reaches the user from Update and not inside the caller's call.
  // There is no `_workdata` yet, and WorkFail then reports 0 percent.
  if (info->type() != Qm::MEDIA_TYPE::MEDIA_KTV)
    return QueueStep([this] { WorkFail(Helper::GetLanguage("export_unsupported")); });
  _callback = callback;
  _myinfo = info;
  // A media_info leads to the download. Otherwise the local recording is used, and its path is
  // empty if there is no record.
  if (info->media_info) return StartConver(info->media_info);
  StartConver(info->localRecord ? info->localRecord->filepath : "", info->type(), info->upname());
}

void AudioShareTool::StartConver(std::string filepath, Qm::MEDIA_TYPE type, std::string name) {
  SCRIPTED(AudioShareTool, StartConver, filepath, type, name);
  if (!Begin(type, name)) return;
  _workdata->recordpath = filepath;
  DownVideoFile(false);
}

void AudioShareTool::StartConver(std::shared_ptr<Qm::MEDIA_INFO> info) {
  SCRIPTED(AudioShareTool, StartConver, info);
  if (!Begin(info->type, info->name)) return;
  _workdata->media_info = info;
  // As a step, the lookup runs under the handler in Update, so an exception fails the export
  // instead of reaching the caller.
  QueueStep([this, info] {
    auto file = MuseumMgr::Instance().getMuseumDownFile(info);
    _workdata->downloadfile = file;
    _workdata->recordpath = file->savePath;
    DownVideoFile(true);
  });
}

// `_workdata` also marks the object as taken. It is not reset when the export ends, so one object
// serves one export.
bool AudioShareTool::Begin(Qm::MEDIA_TYPE type, const std::string& song) {
  if (_workdata) return false;
  _workdata = std::make_shared<WorkData>();
  _workdata->songname = song;
  _workdata->songid = MusicManager::Instance().GetMusicIdByTypeAndSongName(type, song);
  // Needs `_workdata`, which the routine reads at once. From here on the percentage counts up
  // beside the real work.
  Run(RefreshProgress());
  return true;
}

void AudioShareTool::DownVideoFile(bool needdown) {
  SCRIPTED(AudioShareTool, DownVideoFile, needdown);
  if (!_workdata->songid) return QueueStep([this] { WorkFail(Helper::GetLanguage(Texts::kUnknownSong)); });
  Qm::UIManager::OpenWindow("WeiboProgressUI");
  // A download may end after this object is gone, so the callback holds a Ref and checks it. The
  // queued step can use the plain pointer, because the queue belongs to the object.
  auto goOn = [self = Ref<AudioShareTool>(this)](int stage) {
    if (!self) return;
    self->_workdata->progressmax = stage;
    self->QueueStep([tool = self.get()] { tool->DownVideoFileFinish(); });
  };
  if (!needdown) return goOn(kHasFile);
  // The result of the download is not looked at here. If the file did not arrive,
  // DownVideoFileFinish cannot read it and throws.
  Qm::Downloader::DownloadFiles({_workdata->downloadfile}, [goOn](Value) { goOn(kHasFetched); });
}

// Starts the conversion, unless an earlier one has made the file.
void AudioShareTool::DownVideoFileFinish() {
  SCRIPTED(AudioShareTool, DownVideoFileFinish);
  constexpr int kAfterTheSong = 30;  // seconds that the voice may run on
  WorkData& work = *_workdata;
  PrintTime("recording");
  auto file = Files::Read(work.recordpath);
  auto song = MusicManager::Instance().GetSingSongData(work.songid);
  if (!file || !song) throw std::runtime_error(work.recordpath + " is no recording of a song to sing");
  // Named after the MD5 of the recording's content, so the same recording leads to the same file
  // again and an earlier result can be found.
  work.finishpath =
      Format("{0}/{1}.mp3", DirContainer::Instance().museum(), Helper::GetFileMd5(work.recordpath));
  if (Files::Exists(work.finishpath)) {
    Run(CheckMp3Complete());
    return;
  }
  work.gameRecorder = std::make_shared<SingGameRecorder>();
  work.gameRecorder->Load(Bytes(std::move(*file)));
  work.progressmax = kDecodes;
  // The callback just queues a step, because it is called from within the workers' MainRunning,
  // and WorkFail destroys the node that owns them.
  workers = std::make_unique<ExportWorkers>(work.finishpath, work.progressmax, [this](bool isWhole) {
    QueueStep(
        [=, this] { isWhole ? CreateVoiceFileFinish() : WorkFail(Helper::GetLanguage("export_failed")); });
  });
  // For a song of 200.7 seconds the cast gives 200, and voice frames may end up to second 230.
  workers->AddVoice(VoiceOf(*work.gameRecorder->ktvGameRecord),
                    static_cast<int>(song->Time()) + kAfterTheSong);
  // Started after `workers` is set, as the routine hands the loaded clip to them.
  Run(TokenBgMusic());
}

Routine AudioShareTool::TokenBgMusic() {
  constexpr int kTries = 5, kBetweenTries = 2;
  const std::string url = Format("{1}{0}-inst.mp3", _workdata->songid, ClientConfigs::Instance().singSongUrl);
  LogInfo(url);
  // Each try requests a new clip. There is no wait before the first, so the pauses add up to 8
  // seconds before the export fails.
  for (int tries = 0; tries < kTries; ++tries) {
    if (tries) co_await Seconds(kBetweenTries);
    auto clip = AudioClip::FromAddress(url);
    while (clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
    if (clip->IsLoaded()) {
      _workdata->progressmax = kHasMusic;
      PrintTime("accompaniment");
      workers->AddAccompaniment(clip);
      co_return;
    }
    LogError("down url fail:" + url);
  }
  WorkFail(Helper::GetLanguage(Texts::kDownloadFailed));
}

// Decides whether the file of an earlier export can be used again. It must have at least 10240
// bytes and load as a clip with at least one frame; otherwise it is deleted and the conversion
// starts over.
Routine AudioShareTool::CheckMp3Complete() {
  SCRIPTED_ROUTINE(AudioShareTool, CheckMp3Complete);
  constexpr int kShortest = 10240;
  const std::string path = _workdata->finishpath;
  if (Files::Length(path) < kShortest) {
    LogError(path + "_old mp3 too small");
  } else {
    auto clip = AudioClip::FromAddress("file:///" + path);
    while (clip->GetState() == AudioClip::State::Loading) co_await NextFrame();
    if (clip->IsLoaded() && clip->Frames() > 0) {
      _workdata->progressmax = kHasMp3;
      QueueStep([this] { CreateVoiceFileFinish(); });
      co_return;
    }
  }
  QueueStep([this, path] {
    // Without this exception, DownVideoFileFinish would find the file again and come back to this
    // check without end.
    if (!Files::Delete(path)) throw std::runtime_error(path + " cannot be replaced");
    DownVideoFileFinish();
  });
}

// Mixes and encodes within the call, from samples in `_workdata` that must already have the rate
// Mixdown::kRate. The finished sum goes to the mixdown as if it were the accompaniment.
void AudioShareTool::CreateVoiceFile() {
  SCRIPTED(AudioShareTool, CreateVoiceFile);
  constexpr int kKilobits = 128, kQuality = 2;
  if (!_workdata) throw std::logic_error("no export has been started");
  WorkData& work = *_workdata;
  Mixdown::Stereo sum{Mixdown::mixAudio(work.bgdataleft, work.userdataleft),
                      Mixdown::mixAudio(work.bgdataright, work.userdataright)};
  // The mixdown takes the length from the left side and reads the right one at the same places, so
  // both must be equally long. A shorter right side is filled with silence, a longer one is cut.
  sum.right.resize(sum.left.size());
  Mixdown file(work.finishpath, kKilobits, kQuality);
  file.SendNewBgData(sum, 0, static_cast<int>(sum.left.size()));
  file.SendBgDataFinish();
  // The voice side stays empty but has to be finished too, as the mixdown waits for both.
  file.SendRecDataFinish();
  work.progressmax = kHasMp3;
  QueueStep([this] { CreateVoiceFileFinish(); });
}

// Ending an export

void AudioShareTool::CreateVoiceFileFinish() {
  SCRIPTED(AudioShareTool, CreateVoiceFileFinish);
  WorkData& work = *_workdata;
  PrintTime("finish:" + work.finishpath);
  work.bgdataleft = work.bgdataright = work.userdataleft = work.userdataright = {};
  QueueStep([this] { MayUpload() ? pushfile2www() : WorkFinish(); });
}

void AudioShareTool::pushfile2www() {
  SCRIPTED(AudioShareTool, pushfile2www);
  auto job = std::make_shared<UpMp3FileInfo>(_workdata->finishpath, _workdata->songname);
  job->upMediaFileToWWW =
      UpMediaFileToWWW::UpMediaFile(job->url, job->form(), {this, &AudioShareTool::MineFileUpFinish}, job);
}

void AudioShareTool::MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra) {
  SCRIPTED(AudioShareTool, MineFileUpFinish, job, ok, info, extra);
  constexpr const char* kNoAddress = "1002";
  // A successful upload without a URL counts as a failure, with kNoAddress as its reason. A failed
  // one passes on `info`.
  if (!ok || extra["url"].empty()) return WorkFail(ok ? kNoAddress : info);
  _workdata->upurl = extra["url"];
  _workdata->upmediaurl = extra["media_url"];
  QueueStep([this] { ShareDone(); });
}

void AudioShareTool::ShareDone() {
  SCRIPTED(AudioShareTool, ShareDone);
  PrintTime("ShareDone " + _workdata->upurl);
  // Does not end the export itself: RefreshProgress now counts quickly up to 100 and then calls
  // WorkFinish.
  _workdata->progressmax = kAll;
}

void AudioShareTool::WorkFinish() {
  SCRIPTED(AudioShareTool, WorkFinish);
  // Whichever ending comes first wins, so the listeners get one final report.
  if (std::exchange(hasEnded, true)) return;
  WorkData& work = *_workdata;
  Ins = nullptr;  // the callback may begin the next export
  ::Destroy(node);
  Report(kAll, true);
  LogInfo(Format("url:{0} meurl:{1}", work.upurl, work.upmediaurl));
  if (_callback) _callback(_myinfo, work.upurl.empty() ? work.finishpath : work.upurl, work.upmediaurl);
}

void AudioShareTool::WorkFail(std::string reason) {
  SCRIPTED(AudioShareTool, WorkFail, reason);
  if (std::exchange(hasEnded, true)) return;
  Ins = nullptr;
  ::Destroy(node);
  TopUI::Instance().ShowTip(reason);
  LogInfo(reason);
  // Ends at the percentage reached so far, with `done` set.
  Report(_workdata ? _workdata->progress : 0, true);
}

// Counts up to the stage's percentage, and ever more slowly beyond it while the stage lasts.
Routine AudioShareTool::RefreshProgress() {
  SCRIPTED_ROUTINE(AudioShareTool, RefreshProgress);
  constexpr int kFarBehind = 55, kPause = 3, kLongestPause = 1 << 20;
  constexpr double kQuick = 0.01, kSlow = 0.2;
  WorkData& work = *_workdata;
  while (work.progress < kAll) {
    // Quick when the stage is more than 55 ahead or the work is done. With progress 20 and a stage
    // of 85, it counts quickly up to 30 and then goes on at the slow pace.
    const double delay =
        work.progressmax == kAll || work.progressmax - work.progress > kFarBehind ? kQuick : kSlow;
    ++work.progress;
    // Below the stage, 3 means a single wait. From the stage on, the number doubles: in a stage of
    // 10, percent 10 gets 6 (two waits, 0.4 seconds), 11 gets 12 (0.8 seconds) and 12 gets 24 (1.6
    // seconds). The upper limit keeps the doubling from overflowing.
    work.progressuptime =
        work.progress < work.progressmax ? kPause : std::min(work.progressuptime * 2, kLongestPause);
    for (int waited = 0; waited < work.progressuptime; waited += kPause) {
      co_await Seconds(delay);
      // Cuts a long pause short as soon as a later stage begins, which would otherwise go
      // unnoticed until the pause is over.
      if (work.progressmax > work.progress || work.progressmax == kAll) break;
    }
    // Checked after the waits, since the export may have failed during them.
    if (hasEnded) co_return;
    // Holds the count at 99 while work remains. Reaching 100 ends the loop and finishes the
    // export.
    if (work.progressmax < kAll) work.progress = std::min(work.progress, kAll - 1);
    Report(work.progress, false);
  }
  WorkFinish();
}
