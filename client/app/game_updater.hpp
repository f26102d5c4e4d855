#pragma once
#include "client/core/lua_behaviour.hpp"

// The pump: once per frame the session with the server, the windows, and the timers, in this order.
class GameUpdater : public LuaBehaviour {
 public:
  static GameUpdater* Instance() { return instance.get(); }
  void Wake() override;
  void Update() override;

 private:
  void AskToQuit();
  static inline Ref<GameUpdater> instance;
  double lastFrame = 0;
};
