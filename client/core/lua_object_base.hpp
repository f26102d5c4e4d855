#pragma once
#include <functional>
#include <memory>

#include "engine/base/held.hpp"
#include "engine/base/object.hpp"
#include "engine/base/value.hpp"

// The base of windows, child windows and managers, which may have a script object.
class LuaObjectBase : public Object {
 public:
  Held<ScriptTable> luaObj;
};

class Singletons {
 public:
  static void Made(void (*end)());
  static void Clear();  // destroys all managers, the newest first
};
