#pragma once
#include <atomic>

#include "client/core/threads.hpp"
#include "client/karaoke/export/mixdown.hpp"
#include "engine/base/value.hpp"

class AudioClip;

// The threads of one export: for the voice, the accompaniment and the mixdown. Workers pass results only to
// the third, or to the main thread through their queues. Call from the main thread. Destroying it cancels the
// export, and leaves no incomplete file.
class ExportWorkers {
 public:
  struct VoiceFrame {
    Bytes aac;
    int length = 0;
    int begin = 0, end = 0;  // samples since the song began
  };

  // `progress`: percent at the end of the current stage, set by the workers.
  ExportWorkers(std::string path, std::atomic<int>& progress, std::function<void(bool isWhole)> ended);
  ~ExportWorkers();

  void AddVoice(std::vector<VoiceFrame> frames, int longestSeconds);  // each frame once, in any order
  void AddAccompaniment(std::shared_ptr<AudioClip> clip);
  void MainRunning();  // once per frame; calls `ended`

 private:
  void TokenRecMusic(const std::vector<VoiceFrame>& frames, int longestSeconds);
  void LoadMaAudioCallBack(const AudioClip& clip);
  void Mix(std::function<void(Mixdown&)> step);
  void Work(OneThread& worker, std::function<void()> job);  // an exception in it fails the export

  std::atomic<int>& progress;
  const std::function<void(bool)> ended;
  std::atomic<bool> hasStopped = false;
  Mixdown mixdown;
  OneThread _thread3, _thread2, _thread;  // last members, so that they end first; `_thread3` after the others
};
