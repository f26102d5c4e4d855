#pragma once
#include "client/core/lua_behaviour.hpp"

// Starts the game: guards against repeated crashes, loads resources, scripts and the main scene, and starts
// the scripts. It persists, and runs again when the scripts restart.
class GameStart : public LuaBehaviour {
 public:
  static Maybe<GameStart> Instance() { return instance.get(); }
  void Wake() override;
  void OnEnable() override;
  static void RepairAtNextStart();  // the next start repairs the installation
  static void Failed();             // call if the main scene or the scripts cannot start

 private:
  Routine Steps();
  Routine OfferRepairAfterCrashes();
  static inline Ref<GameStart> instance;
};
