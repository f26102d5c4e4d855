#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "engine/base/object.hpp"

// A worker thread with a job queue, and a queue of jobs that its owner runs on the main thread.
class OneThread : public Object {
 public:
  OneThread();
  ~OneThread() override;
  void RunOnThread(std::function<void()> f);
  void RunOnMain(std::function<void()> f);
  void MainRunning();  // call once per frame: runs at most one job
  void exit();         // the worker ends after its current job

 private:
  void Work();
  std::mutex mutex, mainMutex;
  std::condition_variable wake;
  std::deque<std::function<void()>> jobs, mainJobs;
  bool ending = false;
  std::thread thread;
};

// Runs `action` for each element, on `count` threads (1 to 50); then `finish` on the main thread, a frame
// later. Actions must lock what they share. A failed one is logged and counts as done.
void TraverseInThread(std::size_t elements, int count, std::function<void(std::size_t)> action,
                      std::function<void()> finish);
template <class T>
void TraverseInThread(std::vector<T> collection, int count, std::function<void(T&)> action,
                      std::function<void()> finish) {
  auto shared = std::make_shared<std::vector<T>>(std::move(collection));
  TraverseInThread(
      shared->size(), count, [shared, action](std::size_t i) { action((*shared)[i]); }, std::move(finish));
}
