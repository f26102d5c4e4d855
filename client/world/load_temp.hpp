#pragma once
#include "client/core/lua_behaviour.hpp"

// Stands in the small scene between two others: loads the next one step by step and tells the loading screen
// how far it has come.
class LoadTemp : public LuaBehaviour {
 public:
  void Start() override;
  void Update() override;
  void OnDestroy() override;

 private:
  Routine Leave();
  bool finished = false;
};
