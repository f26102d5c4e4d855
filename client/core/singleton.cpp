/*
 * Keeps the functions that delete the managers, in order of creation, and runs them from the back.
 */
#include "client/core/singleton.hpp"

#include <vector>

#include "engine/base/reflect.hpp"

CLASS(LuaObjectBase, Object);
FIELDS(LuaObjectBase, luaObj);

namespace {
std::vector<void (*)()>& Ends() {
  static std::vector<void (*)()> ends;
  return ends;
}
}  // namespace

void Singletons::Made(void (*end)()) { Ends().push_back(end); }

void Singletons::Clear() {
  while (!Ends().empty()) {
    auto* end = Ends().back();
    // Removed before the call, because a destructor may create another manager, which the loop
    // then ends too.
    Ends().pop_back();
    end();
  }
}
