#pragma once
#include <functional>
#include <memory>

#include "engine/base/held.hpp"
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

// The base of windows, child windows and managers: beside the client's object may stand one of the scripts.
class LuaObjectBase : public Object {
 public:
  Held<ScriptTable> luaObj;
};

class Singletons {
 public:
  static void Made(void (*end)());
  static void Clear();  // tests begin with none: the last made goes first
};
