#pragma once
#include "client/core/lua_behaviour.hpp"

// The pump: once per frame the session with the server, the windows, and the timers, in this order.
class GameUpdater : public LuaBehaviour {
 public:
  static Maybe<GameUpdater> Instance() { return instance.get(); }
  void Wake() override;
  void Update() override;

  // Routines that others start here by name.
  Routine ScreenSnapshot(std::string saveName);        // the whole screen, then the window that shows it
  Routine ResultScreenSnapshot(std::string fileName);  // the same for the result screen
  Routine DonloadChargeAd();                           // the recharge adverts that are not cached
  Routine WaitRoomMasterStart(int cd);                 // a full and ready room's count-down to its start

  double latestDeed = 0;  // when somebody last touched or typed something

 private:
  void AskToQuit();
  static inline Ref<GameUpdater> instance;
  double lastFrame = 0;
};
