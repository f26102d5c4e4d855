/*
 * Advances the client by hand and reports to the test through AssertionResult, so that a failure
 * says what was missing. Sees runs frames until a condition holds; SeesWindow and Taps wait
 * through it, and Writes taps a field before it sends the text.
 */
#pragma once
#include <gtest/gtest.h>

#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/widgets.hpp"

// Plays as a person does: looks for things by their path, taps and types. One step is one frame.
class Player {
 public:
  static void Frame() {
    constexpr float kFrame = 1.0f / 30;
    World::Frame(kFrame);
    Client::Instance().Update(kFrame);
    Qm::UIManager::Update(kFrame);
    TimerManager::Instance().Update();
    // A frame counts as 1/30 second of play but really takes little more than this pause, so 3000
    // frames are 100 seconds of play.
    std::this_thread::sleep_for(std::chrono::milliseconds(1));  // for the server, which has its own thread
  }

  template <class F>
  static testing::AssertionResult Sees(std::string_view what, F test, int frames = 3000) {
    // The test runs before each frame, so something already true costs no frame.
    for (int i = 0; i < frames; ++i) {
      if (test()) return testing::AssertionSuccess();
      Frame();
    }
    return testing::AssertionFailure() << "never seen: " << what;
  }

  static testing::AssertionResult SeesWindow(const std::string& name) {
    return Sees(name, [&] {
      auto* window = Qm::UIManager::GetWindow(name);
      return window && window->IsOpen();
    });
  }

  static testing::AssertionResult Taps(const std::string& window, const std::string& path) {
    if (auto seen = SeesWindow(window); !seen) return seen;
    Vector2 point{0};
    std::string covers;
    // Takes at least two looks in most cases, since the point must equal the one from the look
    // before. A window still sliding in keeps changing it.
    auto isFree = [&] {  // what moved in has arrived, and nothing lies before it
      Node* target = Qm::UIManager::GetWindow(window)->GetChild(path);
      auto* eye = target && target->IsActive() ? InterfaceCamera::For(target) : nullptr;
      if (!eye) return covers = "hidden", false;
      Vector2 before = point;
      point = Vector2(eye->GetCamera()->WorldToScreen(target->Get<Widget>()->WorldCenter()));
      Node* top = InterfaceCamera::TopMost(point).get();
      covers = top ? "behind " + top->Path() : "not to be touched";
      return top == target && point == before;
    };
    if (!Sees(path, isFree, 100))
      return testing::AssertionFailure() << window << "/" << path << " is " << covers;
    // Press and release get a frame each, so that widgets can react to both.
    Input::PostTouch(0, TouchPhase::Began, point);
    Frame();
    Input::PostTouch(0, TouchPhase::Ended, point);
    Frame();
    return testing::AssertionSuccess();
  }

  static testing::AssertionResult Writes(const std::string& window, const std::string& path,
                                         const std::string& text) {
    if (auto tapped = Taps(window, path); !tapped) return tapped;
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
    return testing::AssertionSuccess();
  }
};
