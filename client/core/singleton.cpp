#include "client/core/singleton.hpp"

#include <vector>

#include "engine/base/reflect.hpp"

CLASS(LuaObjectBase, Object);
FIELDS(LuaObjectBase, luaObj);

namespace {
std::vector<std::function<void()>>& Ends() {
  static std::vector<std::function<void()>> ends;
  return ends;
}
}  // namespace

void Singletons::Made(std::function<void()> end) { Ends().push_back(std::move(end)); }

void Singletons::Clear() {
  while (!Ends().empty()) {
    auto end = std::move(Ends().back());
    Ends().pop_back();
    end();
  }
}
