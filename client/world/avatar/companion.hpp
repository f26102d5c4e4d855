#pragma once
#include "client/core/lua_behaviour.hpp"

// A pet or baby that follows a player. The rooms that raise them have subclasses.
class Companion : public LuaBehaviour {
 public:
  int m_ID = 0;  // item code of a pet
  virtual void SetVisible(bool visible) { node->SetActive(visible); }
  virtual void AddActivity(int /*activity*/) {}
};
