#pragma once
#include "client/core/lua_behaviour.hpp"

// Who goes with a player: a pet, a baby. The rooms that raise them derive their own.
class Companion : public LuaBehaviour {
 public:
  int m_ID = 0;  // item code of a pet
  virtual void SetVisible(bool visible) { node->SetActive(visible); }
  virtual void AddActivity(int /*activity*/) {}
};
