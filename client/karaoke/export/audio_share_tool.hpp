#pragma once
#include <atomic>
#include <deque>

#include "client/core/lua_behaviour.hpp"
#include "client/karaoke/export/export_workers.hpp"
#include "client/model/media/museum_mgr.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/resources/download_file.hpp"
#include "engine/base/held.hpp"

// Exports a karaoke recording as an MP3 file, and uploads it for sharing. One object per export, on the main
// thread.
class AudioShareTool : public LuaBehaviour {
 public:
  // Gets the URL of the shared file, or its path if nothing is uploaded. Not called after a failure.
  using Done = Callback<void(std::shared_ptr<MyMedia_Info> info, std::string url, std::string mediaUrl)>;

  struct WorkData {
    Held<Qm::MEDIA_INFO> media_info;
    Held<Qm::DownloadFile> downloadfile;
    std::string recordpath, songname, finishpath, upurl, upmediaurl;
    int songid = 0;
    Held<SingGameRecorder> gameRecorder;
    Mixdown::Samples bgdataleft, bgdataright, userdataleft, userdataright;  // only for CreateVoiceFile
    int progress = 0, progressuptime = 1;
    std::atomic<int> progressmax = 10;  // percent at the end of the stage
  };

  static inline Ref<AudioShareTool> Ins;
  static AudioShareTool* getInstance();

  // Ignored while an export runs.
  void StartConver(std::shared_ptr<MyMedia_Info> info, Done callback);
  void StartConver(std::string filepath, Qm::MEDIA_TYPE type, std::string name);
  void StartConver(std::shared_ptr<Qm::MEDIA_INFO> info);  // downloads a shared recording first

  void DownVideoFile(bool needdown);
  void DownVideoFileFinish();
  Routine CheckMp3Complete();
  void CreateVoiceFile();  // for scripts: mixes all at once
  void CreateVoiceFileFinish();
  void pushfile2www();
  void MineFileUpFinish(Value job, bool ok, std::string info, MediaPost::Keys extra);
  void ShareDone();
  void WorkFinish();
  void WorkFail(std::string reason);
  Routine RefreshProgress();

  void Update() override;
  void OnDestroy() override;

  Held<WorkData> _workdata;

 private:
  bool Begin(Qm::MEDIA_TYPE type, const std::string& song);
  void QueueStep(std::function<void()> step) { steps.push_back(std::move(step)); }
  void PrintTime(std::string_view stage);
  Routine TokenBgMusic();

  Done _callback;
  Held<MyMedia_Info> _myinfo;
  int printstep = 0;
  bool hasEnded = false;
  std::deque<std::function<void()>> steps;  // one in each frame; an exception in it fails the export
  std::unique_ptr<ExportWorkers> workers;
};
