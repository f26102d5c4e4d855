#pragma once
#include <atomic>

#include "client/core/threads.hpp"
#include "client/karaoke/export/mixdown.hpp"
#include "engine/base/value.hpp"

class AudioClip;

// The threads of one export: one for the voice, one for the accompaniment, one for the mixdown. A worker
// gives its results to the third, or to the main thread through its own queue, and to nobody else. All calls
// are the main thread's. Destroying it gives the export up, and leaves no file unless that was whole.
class ExportWorkers {
 public:
  struct VoiceFrame {
    Bytes aac;
    int length = 0;
    int begin = 0, end = 0;  // samples since the song began
  };

  // They raise `progress` to the percent that each stage leads up to.
  ExportWorkers(std::string path, std::atomic<int>& progress, std::function<void(bool isWhole)> ended);
  ~ExportWorkers();

  void AddVoice(std::vector<VoiceFrame> frames, int longestSeconds);  // each once, in any order
  void AddAccompaniment(std::shared_ptr<AudioClip> clip);
  void MainRunning();  // once per frame; `ended` comes from here

 private:
  void TokenRecMusic(const std::vector<VoiceFrame>& frames, int longestSeconds);
  void LoadMaAudioCallBack(const AudioClip& clip);
  void Mix(std::function<void(Mixdown&)> step);
  void Work(OneThread& worker, std::function<void()> job);  // an exception in it fails the export

  std::atomic<int>& progress;
  const std::function<void(bool)> ended;
  std::atomic<bool> hasStopped = false;
  Mixdown mixdown;
  OneThread _thread3, _thread2, _thread;  // last, and the third before those who feed it: they end first
};
