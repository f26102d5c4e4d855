#pragma once
#include "engine/base/reflect.hpp"

// Stands behind the CLASS line of a component of which there is one, or none yet: scripts say Game.Instance,
// and Elsewhere finds it.
#define INSTANCE(C)                                                                      \
  static constinit const ::reflect::ClassEntry instance_of_##C{                          \
      .id = &typeid(C), .instance = [] { return static_cast<Object*>(C::Instance()); }}; \
  REFLECT_KEEP("scripted_classes")                                                       \
  const ::reflect::ClassEntry* const instance_of_##C##_entry = &instance_of_##C
