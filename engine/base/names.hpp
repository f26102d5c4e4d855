#pragma once
// Converts members of enumerations to names and back.
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <vector>

#include "engine/base/text.hpp"

namespace reflect {

struct EnumNames {
  struct Member {
    std::string name;
    std::int64_t value;
  };
  std::string name;  // as scripts write it: "Qm.PacketID"
  std::vector<Member> members;
  const std::type_info* id = nullptr;
  const Member* Find(std::int64_t value) const;
  const Member* Find(std::string_view name) const;         // case-sensitive
  const Member* FindAnyCase(std::string_view name) const;  // ignores case; also takes a number as text
};
// Parses the members from their source: "A, B = 5, C".
const EnumNames& DefineEnum(const std::type_info& type, std::string_view members);
const std::vector<const EnumNames*>& AllEnums();
std::string ScriptName(const std::type_info& type);  // "Qm.UIManager"

template <class E>
constexpr bool hasNames = requires(E e) {
  { EnumNamesOf(e) } -> std::same_as<const EnumNames&>;
};

template <class E>
std::optional<E> ValueOf(std::string_view text) {
  if constexpr (hasNames<E>) {
    if (auto* member = EnumNamesOf(E{}).FindAnyCase(text)) return static_cast<E>(member->value);
    return std::nullopt;
  } else {
    auto number = ToNumber<std::int64_t>(text);
    return number ? std::optional(static_cast<E>(*number)) : std::nullopt;
  }
}

}  // namespace reflect

// ENUM(RolePart, Hair, Face = 5, Wing) makes `enum class RolePart : int` with names.
#define ENUM(E, ...)                                                                           \
  enum class E : std::int32_t { __VA_ARGS__ };                                                 \
  inline const ::reflect::EnumNames& EnumNamesOf(E) {                                          \
    static const ::reflect::EnumNames& names = ::reflect::DefineEnum(typeid(E), #__VA_ARGS__); \
    return names;                                                                              \
  }                                                                                            \
  inline const ::reflect::EnumNames& E##_names_ = EnumNamesOf(E{})

// The member's name, or its number as text.
template <class E>
  requires reflect::hasNames<E>
std::string NameOf(E value) {
  auto* member = EnumNamesOf(value).Find(static_cast<std::int64_t>(value));
  return member ? member->name : std::to_string(static_cast<std::int64_t>(value));
}
