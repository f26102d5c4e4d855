#pragma once
#include "engine/base/reflect.hpp"

// True if a script replaces one of these methods. Then slow work must stay on the main thread, where scripts
// run.
template <class Class, class... Names>
bool AreReplacedByScripts(Names... methods) {
  auto* info = reflect::ClassInfo::Find(typeid(Class));
  return (info->FindMethod(methods)->front()->replaced || ...);
}
