#pragma once
// Widgets react to changes, so their fields are private and code calls setters. Templates, copies and scripts
// still know the fields by name: the class says REFLECTED(Label); and its source PRIVATE_FIELDS(Label, text,
// fontSize);
#include "engine/base/reflect.hpp"

#define REFLECTED(C) \
  template <class>   \
  friend struct C##FieldList

#define PRIVATE_FIELDS(C, ...)                                                                    \
  template <class C_>                                                                             \
  struct C##FieldList {                                                                           \
    static constexpr ::reflect::Field fields[] = {REFLECT_EACH(REFLECT_FIELD, __VA_ARGS__)};      \
  };                                                                                              \
  static constinit const ::reflect::ClassEntry C##FieldEntry{&typeid(C),                          \
                                                             nullptr,                             \
                                                             nullptr,                             \
                                                             nullptr,                             \
                                                             false,                               \
                                                             C##FieldList<C>::fields,             \
                                                             std::size(C##FieldList<C>::fields)}; \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const C##FieldEntryPlace = &C##FieldEntry
