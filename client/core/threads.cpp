/*
 * Runs jobs away from the main thread. OneThread keeps one thread that takes jobs in order, while
 * answers wait in a second queue for MainRunning. TraverseInThread starts threads for a single
 * traversal and hands its end to TimerManager, whose Update calls it.
 */
#include "client/core/threads.hpp"

#include <algorithm>

#include "client/core/timer_manager.hpp"
#include "engine/base/log.hpp"

// `thread` is the last member declared, so the mutexes, queues and flag exist before Work uses
// them.
OneThread::OneThread() : thread([this] { Work(); }) {}

OneThread::~OneThread() {
  exit();
  thread.join();
}

void OneThread::RunOnThread(std::function<void()> f) {
  {
    std::scoped_lock lock(mutex);
    jobs.push_back(std::move(f));
  }
  wake.notify_one();
}

void OneThread::RunOnMain(std::function<void()> f) {
  std::scoped_lock lock(mainMutex);
  mainJobs.push_back(std::move(f));
}

void OneThread::MainRunning() {
  std::function<void()> job;
  {
    // If a worker holds the lock, the frame goes on without waiting and the job stays queued.
    std::unique_lock lock(mainMutex, std::try_to_lock);
    if (!lock || mainJobs.empty()) return;
    job = std::move(mainJobs.front());
    mainJobs.pop_front();
  }
  RunGuarded("a worker's answer", job);
}

void OneThread::exit() {
  {
    std::scoped_lock lock(mutex);
    ending = true;
  }
  wake.notify_one();
}

void OneThread::Work() {
  std::unique_lock lock(mutex);
  for (;;) {
    wake.wait(lock, [&] { return ending || !jobs.empty(); });
    // Tested before the queue, so jobs not yet begun are dropped.
    if (ending) return;
    auto job = std::move(jobs.front());
    jobs.pop_front();
    lock.unlock();
    RunGuarded("a worker's job", job);
    lock.lock();
  }
}

void TraverseInThread(std::size_t elements, int count, std::function<void(std::size_t)> action,
                      std::function<void()> finish) {
  auto& timers = TimerManager::Instance();  // creates the manager on the main thread
  std::thread([=, &timers] {
    std::size_t workers = std::clamp<std::size_t>(static_cast<std::size_t>(std::max(count, 1)), 1, 50);
    std::vector<std::thread> threads;
    for (std::size_t worker = 0; worker < std::min(workers, elements); ++worker)
      threads.emplace_back([=] {
        // With 10 elements and 4 workers, worker 1 takes elements 1, 5 and 9.
        for (std::size_t i = worker; i < elements; i += workers)
          RunGuarded("a traversal", [&] { action(i); });
      });
    for (auto& thread : threads) thread.join();
    timers.AddFarmeTimer(1, [finish](Args) { finish(); });
  }).detach();
}
