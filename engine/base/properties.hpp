#pragma once
// Fields that scripts can also use without their prefix: PROPERTIES(DataManager, _sceneDatas) replaces FIELDS
// and adds `sceneDatas`; `mMount` adds `Mount`. Include in .cpp files only.
#include <array>

#include "engine/base/reflect.hpp"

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
#define REFLECT_PROPERTIES(C, entry, ...)                                             \
  namespace { /* another source may count to the same name */                         \
  template <class C_>                                                                 \
  struct REFLECT_JOIN(entry, _list) {                                                 \
    static constexpr auto fields = ::reflect::AsProperties(                           \
        std::to_array<::reflect::Field>({REFLECT_EACH(REFLECT_FIELD, __VA_ARGS__)})); \
  };                                                                                  \
  }                                                                                   \
  static constinit const ::reflect::ClassEntry entry{                                 \
      .id = &typeid(C),                                                               \
      .fields = REFLECT_JOIN(entry, _list) < C > ::fields.data(),                     \
      .count = REFLECT_JOIN(entry, _list) < C > ::fields.size()};                     \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(entry, _entry) = &entry
