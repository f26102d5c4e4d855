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
#include "tools/journey/player.hpp"

// A Player in the main scene with its real interface, window table, scripts and templates, without a server.
// Nothing has to load, so tests need not wait: named nodes must exist already, and tapped ones be uncovered.
//
//   struct ShopWindowTest : Stage {};
//   TEST_F(ShopWindowTest, ...) {
//     UIManager::OpenWindow("ShopWindow", {3});
//     Tap("ShopWindow/Page/Buy");
//     EXPECT_EQ(Text("ShopWindow/Page/Price"), "320");
struct Stage : testing::Test, Player {
  Stage() : Player(PicturesFolder()) {
    Time::Turn(0);
    Input::Reset();
    Screen::Open(PicturesFolder().empty() ? Screen::Kind::None : Screen::Kind::Offscreen, 960, 640);
    Device::dataPath = "build/content/package.zip";
    Common::ResourceManager::Instance().Init();
    Assets::AddSource("stage", Assets::Folder("build/content/assets"));  // packaged files need no downloads
    scripts.emplace();
    (new Node("MobileMessageAcceptor"))->Add<MobileMessageAcceptor>();
    Scenes::Load("Game");
    eachFrame = [](double seconds) {
      Time::Turn(seconds);
      Qm::UIManager::Update(static_cast<float>(seconds));
      TimerManager::Instance().Update();
    };
    Frames(3);
  }
  ~Stage() override {
    Singletons::Clear();
    World::Clear();
    scripts.reset();
    Assets::RemoveSource("stage");
    Device::dataPath = ".";
    Screen::Close();
  }

  // Returns a node, even if hidden, by its path below the windows' root, or from the top if it begins with
  // "/".
  static Node* Find(const std::string& path) {
    Node* node = path.starts_with('/') ? World::Find(path) : World::Find("NormalUI/Camera")->Find(path);
    if (!node) throw std::runtime_error("there is no " + path);
    return node;
  }
  bool Sees(const std::string& path) override { return Find(path)->IsActive(); }
  std::string Text(const std::string& path) override { return Find(path)->GetInChildren<Label>()->Text(); }

  using Player::Tap;
  void Tap(const std::string& path) override {
    Node* node = Find(path);
    Ref<Node> front = InterfaceCamera::TopMost(PointOf(node));
    EXPECT_EQ(front.get(), node) << path << " lies behind " << (front ? front->Path() : "nothing");
    Tap(PointOf(node));
  }

 private:
  std::optional<GameScripts> scripts;
};
