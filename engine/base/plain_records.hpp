/*
 * Lets scripts call and compare records that do not derive from Object. The body of a table method
 * gets its target as an Object, which such a record is not, so each member is wrapped in a free
 * function that takes the record's shared_ptr as first argument, and is entered as a static
 * method. BoundToRecord picks the wrapper `Ask` for a member, and MakeRecordMethod makes the table
 * row. COMPARED and OFFERED register one row each, RECORD_METHODS a whole array through a
 * ClassEntry.
 */
#pragma once
// Methods and comparison for records that are no Objects. Include in .cpp files only.
//
//   RECORD_METHODS(OsuNote, Line, EndLine);  // scripts can call note:Line()
//   COMPARED(GiftEffectData);                // scripts compare by operator==, even if shared
#include "engine/base/reflect.hpp"

namespace reflect {

constexpr const char* kEqual = "==";  // name of the comparison in the method table

template <class C>
bool AreEqual(std::shared_ptr<C> one, std::shared_ptr<C> other) {
  return *one == *other;
}

// BoundToRecord names all template arguments and none are deduced, so `A` keeps the references in
// the member's own parameters. The cast moves values and passes references on.
template <auto member, class R, class C, class... A>
R Ask(std::shared_ptr<C> record, A... arguments) {
  return ((*record).*member)(static_cast<A&&>(arguments)...);
}
template <auto member>
struct BoundToRecord;
template <class R, class C, class... A, R (C::*member)(A...)>
struct BoundToRecord<member> : Bound<&Ask<member, R, C, A...>> {};
template <class R, class C, class... A, R (C::*member)(A...) const>
struct BoundToRecord<member> : Bound<&Ask<member, R, C, A...>> {};

template <class Call>
constexpr Method MakeRecordMethod(const std::type_info& record, const char* name) {
  // `types` holds the result, then the record, then the member's arguments. A member without
  // arguments has 2 types and a count of 1. So in MAY_BE_NONE, number 1 is the record and 2 the
  // member's first argument.
  const std::uint8_t count = std::size(Call::types) - 1;
  return {&record, name, Call::types, &Call::Call, count, true, false, true};
}

}  // namespace reflect

#define COMPARED(C) OFFERED(C, ::reflect::kEqual, &::reflect::AreEqual<C>)
// Adds a function to the record's methods, under `name`.
#define OFFERED(C, name, function) REFLECT_OFFERED(C, name, function, REFLECT_JOIN(offered_, __COUNTER__))
#define REFLECT_OFFERED(C, name, function, id)                                  \
  static constinit ::reflect::Method id =                                       \
      ::reflect::MakeRecordMethod<::reflect::Bound<function>>(typeid(C), name); \
  REFLECT_KEEP("scripted_methods")::reflect::Method* const REFLECT_JOIN(id, _entry) = &id

// An overloaded member cannot be listed, since `&C_::a` must name one function.
#define REFLECT_OF_RECORD(a, i) ::reflect::MakeRecordMethod<::reflect::BoundToRecord<&C_::a>>(typeid(C_), #a)
#define RECORD_METHODS(C, ...) REFLECT_RECORD_METHODS(C, REFLECT_JOIN(methods_, __COUNTER__), __VA_ARGS__)
#define REFLECT_RECORD_METHODS(C, entry, ...)                                                             \
  namespace { /* another source may count to the same name */                                             \
  template <class C_>                                                                                     \
  struct REFLECT_JOIN(entry, _list) {                                                                     \
    static constinit inline ::reflect::Method methods[] = {REFLECT_EACH(REFLECT_OF_RECORD, __VA_ARGS__)}; \
  };                                                                                                      \
  }                                                                                                       \
  static constinit const ::reflect::ClassEntry entry{                                                     \
      .id = &typeid(C),                                                                                   \
      .methods = REFLECT_JOIN(entry, _list) < C > ::methods,                                              \
      .methodCount = std::size(REFLECT_JOIN(entry, _list) < C > ::methods)};                              \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(entry, _entry) = &entry
