#include "client/app/game_updater.hpp"

#include "client/core/helper.hpp"
#include "client/core/native.hpp"
#include "client/core/timer_manager.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"

CLASS(GameUpdater, LuaBehaviour);

void GameUpdater::Wake() {
  instance = this;
  lastFrame = Time::Real();
  World::Keep(node);
  LuaBehaviour::Wake();
}

void GameUpdater::Update() {
  double now = Time::Real();
  float delta = static_cast<float>(now - std::exchange(lastFrame, now));
  Guarded("Client.Update", [&] { Client::Instance().Update(delta); });
  Guarded("Qm.UIManager.Update", [&] { Qm::UIManager::Update(delta); });
  Guarded("TimerManager.Update", [] { TimerManager::Instance().Update(); });
  // Where the touch effects stand, they hand the key to the quit request of the platform.
  if (Input::KeyDown(Key::Escape) && !World::Find("/TopUI/TouchEffect")) AskToQuit();
}

void GameUpdater::AskToQuit() {
  SCRIPTED(GameUpdater, AskToQuit);
  constexpr int kLeaveTheGame = 361;
  OnBoolChange answer = [](bool yes) {
    if (yes) NativeFunctions::QuiteGame();
  };
  Qm::UIManager::OpenWindow("MessageBoxWindow", {Helper::GetLanguage(kLeaveTheGame), answer});
}
