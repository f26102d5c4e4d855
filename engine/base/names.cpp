/*
 * Builds the tables that tie enumeration members to their names, and turns C++ type names into
 * script names. DefineEnum and AddEnumAlias add to the one list that AllEnums returns. Its entries
 * are never freed or moved, so references to them stay valid. Look-ups go through the members in
 * order and return the first match.
 */
#include "engine/base/nested_names.hpp"

#include <cxxabi.h>

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace reflect {

namespace {

// Built on first use, since enumerations register from static initialisers, which have no fixed
// order between files.
std::vector<const EnumNames*>& DefinedEnums() {
  static std::vector<const EnumNames*> all;
  return all;
}

template <class Test>
const EnumNames::Member* FindMember(const EnumNames& names, Test test) {
  auto found = std::find_if(names.members.begin(), names.members.end(), test);
  return found == names.members.end() ? nullptr : &*found;
}

}  // namespace

std::string ScriptName(const std::type_info& type) {
  int status = 0;
  std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                              std::free);
  std::string text = name ? name.get() : type.name();
  constexpr std::pair<std::string_view, std::string_view> kLongNames[] = {
      {"std::__cxx11::basic_string<char, std::char_traits<char>, std::allocator<char> >", "text"},
      {"glm::vec<2, float, (glm::qualifier)0>", "Vector2"},
      {"glm::vec<3, float, (glm::qualifier)0>", "Vector3"},
      {"glm::vec<4, float, (glm::qualifier)0>", "Vector4"},
      {"glm::qua<float, (glm::qualifier)0>", "Quaternion"}};
  // Must come before "::" turns into a dot, since the long names contain "::" themselves.
  for (auto [longName, name] : kLongNames) text = Replace(text, longName, name);
  return Replace(text, "::", ".");
}

const EnumNames::Member* EnumNames::Find(std::int64_t value) const {
  return FindMember(*this, [&](const Member& m) { return m.value == value; });
}

const EnumNames::Member* EnumNames::Find(std::string_view wanted) const {
  return FindMember(*this, [&](const Member& m) { return m.name == wanted; });
}

// Names go first; only then is the text tried as a number, which must be the value of a member.
// Otherwise the result is null.
const EnumNames::Member* EnumNames::FindAnyCase(std::string_view wanted) const {
  if (auto* member = FindMember(*this, [&](const Member& m) { return SameText(m.name, wanted); }))
    return member;
  auto number = ToNumber<std::int64_t>(wanted);
  return number ? Find(*number) : nullptr;
}

const EnumNames& DefineEnum(const std::type_info& type, std::string_view members) {
  auto* names = new EnumNames{ScriptName(type), {}, &type};  // lives as long as the program
  // Counts as the compiler does: "A, B = 5, C" gives 0, 5 and 6.
  std::int64_t next = 0;
  for (auto part : Split(members, ',')) {
    auto sides = Split(part, '=');
    std::string_view name = Trim(sides[0]);
    // A comma after the last member leaves an empty part.
    if (name.empty()) continue;
    if (sides.size() > 1) {
      std::string_view value = Trim(sides[1]);
      // The value may be the name of an earlier member, as in "Last = C". Otherwise it is read as
      // a number, also in hexadecimal.
      if (auto* other = names->Find(value))
        next = other->value;
      else
        next = std::strtoll(std::string(value).c_str(), nullptr, 0);
    }
    names->members.push_back({std::string(name), next++});
  }
  DefinedEnums().push_back(names);
  return *names;
}

// Copies the members but keeps the id, so both names lead to the same C++ type.
const EnumNames& AddEnumAlias(const EnumNames& names, std::string other) {
  return *DefinedEnums().emplace_back(new EnumNames{std::move(other), names.members, names.id});
}

const std::vector<const EnumNames*>& AllEnums() { return DefinedEnums(); }

}  // namespace reflect
