#pragma once
#include "client/core/lua_object_base.hpp"

// Managers are created on first use and live until the scripts restart. Main thread only. `Instance` is
// compiled in every caller, so large managers define constructor and destructor in their source.
template <class T>
class Singleton : public LuaObjectBase {
 public:
  static T& Instance() {
    if (!one) {
      one = new T;
      Singletons::Made([] { delete std::exchange(one, nullptr); });
    }
    return *one;
  }
  static bool Exists() { return one != nullptr; }

 private:
  static inline T* one = nullptr;
};
