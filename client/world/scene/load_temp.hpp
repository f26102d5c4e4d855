#pragma once
#include "client/core/lua_behaviour.hpp"

// In the small scene between two others: loads the next scene asynchronously and reports its progress to the
// loading screen. If another scene is requested meanwhile, loads that instead. On failure it raises
// (MH_Loading, MA_RESET), for listeners to clean up, and returns to the community if none leads elsewhere.
class LoadTemp : public LuaBehaviour {
 public:
  static bool IsUnderWay() { return underWay && !underWay->finished; }
  static void CancelDownload();  // the player cancels a download
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  Routine Leave();
  void Load();  // downloads missing files first
  void OnFetched(bool isHere);
  void Fail();
  void ReturnToCommunity();
  static inline Ref<LoadTemp> underWay;
  std::string scene;
  bool finished = false, isFetching = false, hasFailed = false;
  double began = 0;  // when the download began
};
