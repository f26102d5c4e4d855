#pragma once
#include "client/core/lua_behaviour.hpp"

// Updates, once per frame: the server connection, the windows, and the timers, in this order.
class GameUpdater : public LuaBehaviour {
 public:
  static Maybe<GameUpdater> Instance() { return instance.get(); }
  void Wake() override;
  void Update() override;

  // Routines that other classes start.
  Routine ScreenSnapshot(std::string saveName);        // takes a screenshot and shows it in a window
  Routine ResultScreenSnapshot(std::string fileName);  // takes a screenshot, which only one edition shows
  Routine DonloadChargeAd();                           // downloads adverts that are not cached
  Routine WaitRoomMasterStart(int cd);                 // counts down to the start of a full, ready room

  double latestDeed = 0;  // time of the last user input

 private:
  void AskToQuit();
  static inline Ref<GameUpdater> instance;
  double lastFrame = 0;
};
