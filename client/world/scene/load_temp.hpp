#pragma once
#include "client/core/lua_behaviour.hpp"

// Stands in the small scene between two others: loads the next one step by step and tells the loading screen
// how far it has come. When another one is wanted by then, that is loaded in its place. One that cannot be
// had is reported (MH_Loading, MA_RESET), so that who has led there lets go of it, and leads back.
class LoadTemp : public LuaBehaviour {
 public:
  static bool IsUnderWay() { return underWay && !underWay->finished; }
  static void GiveUp();  // the player does not want to wait for what is being fetched
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  Routine Leave();
  void Load();  // fetches first what the package lacks of it
  void Fetched(bool isHere);
  void Fail();
  void TurnBack();
  static inline Ref<LoadTemp> underWay;
  std::string scene;
  bool finished = false, isFetching = false, hasFailed = false;
  double began = 0;  // to fetch
};
