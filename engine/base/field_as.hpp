/*
 * FIELD_AS and STATIC_FIELD_AS only differ in the values they pass on; REFLECT_FIELD_AS stores
 * these in a constant Field and a one-field ClassEntry under typeid(C).
 */
#pragma once
// Exposes a field to scripts under another name, or on another class.
#include "engine/base/reflect.hpp"

#define FIELD_AS(C, name, member)                              \
  REFLECT_FIELD_AS(C, REFLECT_JOIN(alias_, __COUNTER__), name, \
                   &::reflect::TypeOf<decltype(C::member)>::type, __builtin_offsetof(C, member))
// A static variable has no place inside an object, so the offset is 0 and its address follows.
#define STATIC_FIELD_AS(C, name, variable)                                                                   \
  REFLECT_FIELD_AS(C, REFLECT_JOIN(alias_, __COUNTER__), name, &::reflect::TypeOf<decltype(variable)>::type, \
                   0, &variable)
// Takes `alias` ready-made, so that all three names below share one counter value.
#define REFLECT_FIELD_AS(C, alias, ...)                                             \
  static constinit const ::reflect::Field REFLECT_JOIN(alias, _field){__VA_ARGS__}; \
  static constinit const ::reflect::ClassEntry alias{                               \
      .id = &typeid(C), .fields = &REFLECT_JOIN(alias, _field), .count = 1};        \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(alias, _entry) = &alias
