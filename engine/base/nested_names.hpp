#pragma once
// Script names of an enumeration inside a class, where ENUM cannot be used. In the .cpp file:
//   NAMES_OF(RecordPermission::AuthType, OK, NO, UNKnown);
//   ALSO_KNOWN_AS(UITag, "LoversTreeMgr.UITag");  // if LoversTreeMgr says `using UITag`
#include "engine/base/reflect.hpp"

#define NAMES_OF(E, ...)                                                                  \
  [[maybe_unused]] static const ::reflect::EnumNames& REFLECT_JOIN(names_, __COUNTER__) = \
      ::reflect::DefineEnum(typeid(E), #__VA_ARGS__)

namespace reflect {
const EnumNames& AddEnumAlias(const EnumNames& names, std::string other);
}
#define ALSO_KNOWN_AS(E, name)                                                            \
  [[maybe_unused]] static const ::reflect::EnumNames& REFLECT_JOIN(names_, __COUNTER__) = \
      ::reflect::AddEnumAlias(EnumNamesOf(E{}), name)
