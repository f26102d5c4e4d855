#pragma once
#include <gtest/gtest.h>

#include "client/core/game.hpp"
#include "client/core/native.hpp"
#include "client/core/timer_manager.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/device.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/templates/scenes.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/game_scripts.hpp"
#include "tests/errors.hpp"

// The main scene with its real interface, window table, scripts and templates, driven by a finger and a
// clock.
//
//   struct ShopWindowTest : Stage {};
//   TEST_F(ShopWindowTest, ...) {
//     UIManager::OpenWindow("ShopWindow", {3});
//     Tap("ShopWindow/Page/Buy");
//     EXPECT_EQ(TextOf("ShopWindow/Page/Price"), "320");
//
// With PICTURES=folder, Picture("shop") keeps what the player sees there.
struct Stage : testing::Test {
  Stage() {
    Time::Turn(0);
    Input::Reset();
    Screen::Open(Screen::Kind::None, 960, 640);
    Device::dataPath = "build/content/package.zip";
    Common::ResourceManager::Instance().Init();
    Assets::AddSource("stage", Assets::Folder("build/content/assets"));  // nothing has to be fetched
    scripts.emplace();
    (new Node("MobileMessageAcceptor"))->Add<MobileMessageAcceptor>();
    Scenes::Load("Game");
    Frame(3);
  }
  ~Stage() override {
    Singletons::Clear();
    World::Clear();
    scripts.reset();
    Assets::RemoveSource("stage");
    Device::dataPath = ".";
    Screen::Close();
  }

  static void Frame(int count = 1, double seconds = 1.0 / 30) {
    for (int i = 0; i < count; ++i) {
      Time::Turn(seconds);
      World::Frame(seconds);
      Qm::UIManager::Update(static_cast<float>(seconds));
      TimerManager::Instance().Update();
    }
  }
  static void Wait(double seconds) { Frame(static_cast<int>(std::lround(seconds * 30))); }

  // "MessageBoxWindow/Mask/Background/OK": below the windows' root, or from the top with "/".
  static Node* Find(const std::string& path) {
    Node* node = path.starts_with('/') ? World::Find(path) : World::Find("NormalUI/Camera")->Find(path);
    if (!node) throw std::runtime_error("there is no " + path);
    return node;
  }
  static std::string TextOf(const std::string& path) { return Find(path)->GetInChildren<Label>()->Text(); }
  static bool IsShown(const std::string& path) { return Find(path)->IsActive(); }

  static Vector2 PlaceOf(const Node* node) {
    auto* camera = InterfaceCamera::For(node)->GetCamera();
    auto* widget = node->Get<Widget>();
    return Vector2(camera->WorldToScreen(widget ? widget->WorldCenter() : node->Position()));
  }
  static void Touch(TouchPhase phase, Vector2 pixels, int finger = 0) {
    Input::PostTouch(finger, phase, pixels);
    Frame();
  }
  static void TapAt(Vector2 pixels) {
    Touch(TouchPhase::Began, pixels);
    Touch(TouchPhase::Ended, pixels);
  }
  // A player can only tap what lies in front.
  static void Tap(const std::string& path) {
    Node* node = Find(path);
    Ref<Node> front = InterfaceCamera::TopMost(PlaceOf(node));
    EXPECT_EQ(front.get(), node) << path << " lies behind " << (front ? front->Path() : "nothing");
    TapAt(PlaceOf(node));
  }
  static void Drag(Vector2 from, Vector2 to, int steps = 6) {
    Touch(TouchPhase::Began, from);
    for (int i = 1; i <= steps; ++i)
      Touch(TouchPhase::Moved, from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps)));
    Touch(TouchPhase::Ended, to);
  }

  static void Picture(const std::string& name) {
    const char* folder = std::getenv("PICTURES");
    if (!folder) return;
    std::filesystem::create_directories(folder);
    Screen::Open(Screen::Kind::Offscreen, 960, 640);
    World::Frame(0);
    Screen::Shot().Save(std::filesystem::path(folder) / (name + ".png"));
    Screen::Open(Screen::Kind::None, 960, 640);
  }

 private:
  std::optional<GameScripts> scripts;
};
