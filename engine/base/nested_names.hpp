#pragma once
// Names for the members of an enumeration that lies within a class, where ENUM cannot stand. In the source:
//   NAMES_OF(RecordPermission::AuthType, OK, NO, UNKnown);
#include <array>

#include "engine/base/reflect.hpp"

#define NAMES_OF(E, ...)                                                                  \
  [[maybe_unused]] static const ::reflect::EnumNames& REFLECT_JOIN(names_, __COUNTER__) = \
      ::reflect::DefineEnum(typeid(E), #__VA_ARGS__)

namespace reflect {
const EnumNames& AlsoKnownAs(const EnumNames& names, std::string other);
}
// A second name for scripts: ALSO_KNOWN_AS(UITag, "LoversTreeMgr.UITag") where that class says `using UITag`.
#define ALSO_KNOWN_AS(E, name)                                                            \
  [[maybe_unused]] static const ::reflect::EnumNames& REFLECT_JOIN(names_, __COUNTER__) = \
      ::reflect::AlsoKnownAs(EnumNamesOf(E{}), name)

// Fields that scripts also know by the names of their properties: PROPERTIES(DataManager, _sceneDatas) stands
// for FIELDS, and gives `sceneDatas` besides; `mMount` gives `Mount`.
namespace reflect {
template <std::size_t count>
constexpr std::array<Field, count> AsProperties(std::array<Field, count> fields) {
  for (Field& field : fields) {
    const bool isMember = *field.name == 'm' && field.name[1] >= 'A' && field.name[1] <= 'Z';
    field.name += isMember || *field.name == '_';
  }
  return fields;
}
}  // namespace reflect
#define PROPERTIES(C, ...) \
  FIELDS(C, __VA_ARGS__);  \
  REFLECT_PROPERTIES(C, REFLECT_JOIN(properties_, __COUNTER__), __VA_ARGS__)
#define REFLECT_PROPERTIES(C, id, ...)                                                            \
  namespace { /* another source may count to the same name */                                     \
  template <class C_>                                                                             \
  struct REFLECT_JOIN(id, _list) {                                                                \
    static constexpr auto fields = ::reflect::AsProperties(                                       \
        std::to_array<::reflect::Field>({REFLECT_EACH(REFLECT_FIELD, __VA_ARGS__)}));             \
  };                                                                                              \
  }                                                                                               \
  static constinit const ::reflect::ClassEntry id{&typeid(C),                                     \
                                                  nullptr,                                        \
                                                  nullptr,                                        \
                                                  nullptr,                                        \
                                                  false,                                          \
                                                  REFLECT_JOIN(id, _list) < C > ::fields.data(),  \
                                                  REFLECT_JOIN(id, _list) < C > ::fields.size()}; \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(id, _entry) = &id
