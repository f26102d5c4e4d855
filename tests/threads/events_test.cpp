// Tests events across threads. Built with the thread sanitizer, which finds errors that no assertion can.
#include <gtest/gtest.h>

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/threads.hpp"
#include "client/core/timer_manager.hpp"

namespace {

struct VoiceListener : Object {  // gets events on the voice thread, and is destroyed on the main thread
  VoiceListener() {
    ClientMsgDispatcher::Instance().Register(MH_Room, MA_RcvUdpBuffer, {this, &VoiceListener::Hear});
  }
  void OnDestroy() override {
    ClientMsgDispatcher::Instance().Unregister(MH_Room, MA_RcvUdpBuffer, {this, &VoiceListener::Hear});
  }
  void Hear(Args pars) { heard.push_back(pars.Get<int>(1)); }
  std::vector<int> heard;
};

}  // namespace

TEST(Threads, ListenersComeAndGoWhileEventsAreRaised) {
  auto& events = ClientMsgDispatcher::Instance();
  std::atomic<bool> stop = false;
  std::thread receiver([&] {
    while (!stop) events.Dispatch(MH_Room, MA_RcvUdpBuffer, {"bytes", 5});
  });
  for (int i = 0; i < 3000; ++i) {
    Destroy(new VoiceListener);
    if (i % 3 == 0) std::this_thread::yield();
    if (i % 2) FinishDestroyed();
  }
  FinishDestroyed();
  stop = true;
  receiver.join();
}

TEST(Threads, TimersAndWorkersRunCallbacksOnTheMainThread) {
  TimerManager::Instance();  // creates the manager on the main thread
  auto& timers = TimerManager::Instance();
  OneThread worker;
  std::atomic<int> done = 0;
  int here = 0;
  for (int i = 0; i < 200; ++i)
    worker.RunOnThread([&] {
      ++done;
      worker.RunOnMain([&] { ++here; });
      timers.AddFarmeTimer(1, [&](Args) { ++here; });
    });
  while (here < 400) {
    worker.MainRunning();
    timers.Update();
    std::this_thread::yield();
  }
  EXPECT_EQ(done, 200);
}
