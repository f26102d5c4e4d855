/*
 * Runs the real application inside a test, from an empty home folder to a signed-in player. The
 * constructor starts it, waits for the scripts and then for the launch window, and only then sets
 * the player's own data; the destructor stops it before deleting the folder. Tests call EnterScene
 * to change place and use the player to let time pass.
 */
#pragma once
#include "client/app/application.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "tests/client/world/town.hpp"
#include "tools/journey/player.hpp"

// The whole client without a server, with Mika signed in.
struct SignedIn {
  SignedIn() {
    std::filesystem::remove_all(home);
    Application::Start(
        {.package = "build/content/package.zip", .home = home, .draws = !PicturesFolder().empty()});
    player.Until("the scripts", [] { return LuaManager::Exists() && LuaManager::Instance().IsRunning(); });
    // This must come after the scripts have started, as it replaces one of their functions with an
    // empty one.
    Script::Run("function Common.SelfUpdateManager.Start() end", "no update server");
    player.WaitFor("LaunchWindow");
    RoleManager::Instance().SetSelf(1, "mika");
    RoleManager::Instance().SetSelfData(mika);
  }
  ~SignedIn() {
    Application::Stop();
    std::filesystem::remove_all(home);
  }
  void EnterScene(const std::string& scene) {
    // The callback holds a reference to this local, so the function waits for it before returning.
    bool there = false;
    SceneManager::Instance().ChangeScene(scene, MethodCallback1([&] { there = true; }), 1);
    player.Until(scene, [&] { return there; });
    player.Seconds(0.5);
  }

  // The process number keeps test programs that run at the same time out of each other's folders.
  const std::string home = Format("build/home/game_{0}", getpid());
  Player player{PicturesFolder()};
  std::shared_ptr<RoleData> mika = Town::MakePlayer(1, "Mika", Gender::Girl);
};
