#pragma once
#include "client/core/lua_behaviour.hpp"

// Updates, once per frame: the server connection, the windows, and the timers, in this order.
class GameUpdater : public LuaBehaviour {
 public:
  static Maybe<GameUpdater> Instance() { return instance.get(); }
  void Wake() override;
  void Update() override;

  // Routines that others start here by name.
  Routine ScreenSnapshot(std::string saveName);        // the whole screen, then the window that shows it
  Routine ResultScreenSnapshot(std::string fileName);  // the same for the result screen
  Routine DonloadChargeAd();                           // downloads adverts that are not cached
  Routine WaitRoomMasterStart(int cd);                 // a full and ready room's count-down to its start

  double latestDeed = 0;  // time of the last user input

 private:
  void AskToQuit();
  static inline Ref<GameUpdater> instance;
  double lastFrame = 0;
};
