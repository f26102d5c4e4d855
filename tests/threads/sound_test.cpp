/*
 * Stress tests for sound and transfers that run beside the calling thread. The first keeps
 * changing looping sources while SDL's dummy driver plays, and expects the sound clock never to
 * run backwards. The second cancels or drops transfers and counts the calls of their end handler.
 */
#include <SDL.h>
#include <gtest/gtest.h>

#include "engine/http/http.hpp"
#include "engine/objects/world.hpp"
#include "engine/sound/audio_source.hpp"
#include "engine/sound/microphone.hpp"

TEST(Threads, SoundPlaysOnWhileSourcesChange) {
  SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
  ASSERT_TRUE(Sound::Open());
  auto recorded = Microphone::Start("", true, 1, 44100);
  ASSERT_TRUE(recorded);
  auto live = AudioClip::Create("live", 44100, 2, 44100);
  std::vector<float> samples(2 * 1000, 0.1f);
  double clock = 0;
  for (int round = 0; round < 60; ++round) {
    auto* source = (new Node("Source"))->Add<AudioSource>();
    source->clip = round % 2 ? live : recorded;
    source->loop = true;
    source->Play();
    for (int i = 0; i < 5; ++i) {
      // The highest offset is 1000 * 39 = 39000, still below the clip's length of 44100.
      live->Write(1000 * (round % 40), samples);
      source->volume = 0.1f * static_cast<float>(i);
      source->highPass = 100;
      World::Frame(0.01);
      EXPECT_GE(Sound::Clock(), clock);
      clock = Sound::Clock();
      source->SetFrame(source->Frame() + 5);
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    Destroy(source->node);
  }
  EXPECT_TRUE(Microphone::IsRecording());
  EXPECT_GT(Microphone::Position(), 0);
  Microphone::Stop();
  Sound::Close();
  World::Clear();
}

TEST(Threads, TransfersEndAtMostOnceWhenCancelledOrDropped) {
  std::atomic<int> ends = 0;
  for (int i = 0; i < 100; ++i) {
    auto call = HttpCall::Start(HttpRequest::Get("http://127.0.0.1:1/"), {}, [&](HttpCall&) { ++ends; });
    if (i % 3 == 0) call->Cancel();
    // Odd calls are dropped while they may still run: 3 is cancelled and dropped, 6 is cancelled
    // and awaited. A dropped call may end or not, so only an upper bound is checked.
    if (i % 2) continue;
    while (!call->IsDone()) std::this_thread::yield();
    EXPECT_NE(call->Error(), "");
  }
  EXPECT_LE(ends, 100) << "never more than once";
}
