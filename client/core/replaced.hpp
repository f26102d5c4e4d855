#pragma once
#include "engine/base/reflect.hpp"

// Whether a script stands in for one of these methods. Scripts run on the main thread only, so slow work may
// leave that thread only while none does.
template <class Class, class... Names>
bool ScriptsReplace(Names... methods) {
  auto* info = reflect::ClassInfo::Find(typeid(Class));
  return (info->FindMethod(methods)->front()->replaced || ...);
}
