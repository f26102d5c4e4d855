#pragma once
#include "client/core/lua_behaviour.hpp"

// Base of pets and babies.
class Companion : public LuaBehaviour {
 public:
  int m_ID = 0;  // item code of a pet
  virtual void SetVisible(bool visible) { node->SetActive(visible); }
  virtual void AddActivity(int /*activity*/) {}
};
