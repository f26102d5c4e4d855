#pragma once
// The member tables of messages, for the codec, the generated sources and code that iterates over members.
#include <atomic>
#include <span>

#include "client/protocol/message.hpp"
#include "engine/base/reflect.hpp"

enum class Wire : std::uint8_t { Int32, UInt32, Int64, UInt64, Bool, Float, Double, Text, Bytes, Record };
enum class Rule : std::uint8_t { Optional, Required, Repeated };

struct MessageMember : reflect::Field {
  struct List {
    std::size_t (*size)(const void* list);
    const void* (*at)(const void* list, std::size_t);
    void* (*add)(void* list);  // returns the new entry
  };
  struct Record {
    const Message* (*get)(const void* place);  // none if unset
    void (*set)(void* place, std::shared_ptr<Message>);
    const MemberTable& (*table)();
  };

  std::uint16_t tag;
  Wire wire;
  Rule rule;
  bool secret;  // masked in logs
  const List* list = nullptr;
  const Record* record = nullptr;
  const reflect::EnumNames& (*names)() = nullptr;
};

struct MemberTable {
  const char* name;  // "Qm.CS_PacketLoginKeyReq"
  std::span<const MessageMember> members;
  Message* (*create)();
  const reflect::Type* type;      // type of a shared pointer to the message
  int family = -1, message = -1;  // ids of the message; -1 for records
  mutable std::atomic<const Message*> fresh = nullptr;

  std::shared_ptr<Message> Make() const { return std::shared_ptr<Message>(create()); }
  const Message& Fresh() const;                              // a default-constructed message, for comparison
  const MessageMember* Find(std::string_view member) const;  // null if unknown
};

// Builds the tables in the generated sources.
namespace members {

template <class T>
struct Traits {  // numbers, texts and enumerations
  static_assert(std::is_arithmetic_v<T> || std::is_enum_v<T> || std::is_same_v<T, std::string>);
  static constexpr Wire wire = std::is_same_v<T, bool>            ? Wire::Bool
                               : std::is_same_v<T, float>         ? Wire::Float
                               : std::is_same_v<T, double>        ? Wire::Double
                               : std::is_same_v<T, std::string>   ? Wire::Text
                               : std::is_same_v<T, std::uint32_t> ? Wire::UInt32
                               : std::is_same_v<T, std::int64_t>  ? Wire::Int64
                               : std::is_same_v<T, std::uint64_t> ? Wire::UInt64
                                                                  : Wire::Int32;
  static constexpr const MessageMember::Record* record = nullptr;
};
template <>
struct Traits<std::optional<Bytes>> {
  static constexpr Wire wire = Wire::Bytes;
  static constexpr const MessageMember::Record* record = nullptr;
};
template <>
struct Traits<Bytes> : Traits<std::optional<Bytes>> {};
template <class T>
struct Traits<std::shared_ptr<T>> {
  using P = std::shared_ptr<T>;
  static constexpr Wire wire = Wire::Record;
  static constexpr MessageMember::Record access{
      [](const void* place) -> const Message* { return static_cast<const P*>(place)->get(); },
      [](void* place, std::shared_ptr<Message> record) {
        *static_cast<P*>(place) = std::static_pointer_cast<T>(std::move(record));
      },
      &T::Table};
  static constexpr const MessageMember::Record* record = &access;
};
template <class T>
struct Traits<Held<T>> : Traits<std::shared_ptr<T>> {};

template <class T>
struct ListAccess {
  using L = std::vector<T>;
  static constexpr MessageMember::List access{
      [](const void* list) { return static_cast<const L*>(list)->size(); },
      [](const void* list, std::size_t i) -> const void* { return &static_cast<const L*>(list)->at(i); },
      [](void* list) -> void* { return &static_cast<L*>(list)->emplace_back(); }};
};
template <>
struct ListAccess<bool> {  // entries are bits without an address: the codec adds them itself
  using L = std::vector<bool>;
  static constexpr bool kValues[] = {false, true};
  static constexpr MessageMember::List access{
      [](const void* list) { return static_cast<const L*>(list)->size(); },
      [](const void* list, std::size_t i) -> const void* {
        return &kValues[static_cast<const L*>(list)->at(i)];
      },
      nullptr};
};

template <class T>
constexpr const reflect::EnumNames& (*NamesOf())() {
  if constexpr (reflect::hasNames<T>)
    return []() -> const reflect::EnumNames& { return EnumNamesOf(T{}); };
  else
    return nullptr;
}

template <class T>
constexpr MessageMember Make(const char* name, std::size_t offset, std::uint16_t tag, Rule rule,
                             bool secret = false) {
  const reflect::Field field{name, &reflect::TypeOf<T>::type, static_cast<std::uint32_t>(offset)};
  if constexpr (reflect::isList<T>) {
    using Item = typename T::value_type;
    return {field,
            tag,
            Traits<Item>::wire,
            rule,
            secret,
            &ListAccess<Item>::access,
            Traits<Item>::record,
            NamesOf<Item>()};
  } else {
    return {field, tag, Traits<T>::wire, rule, secret, nullptr, Traits<T>::record, NamesOf<T>()};
  }
}

template <class T>
constexpr int FamilyIdOf() {
  if constexpr (requires { T::kFamily; })
    return static_cast<int>(T::kFamily);
  else
    return -1;
}
template <class T>
constexpr int MessageIdOf() {
  if constexpr (requires { T::kMessage; })
    return static_cast<int>(T::kMessage);
  else
    return -1;
}

}  // namespace members

// MESSAGE(Qm::PetInfo, Qm_PetInfo, "Qm.PetInfo", members...), at the global level, defines its member table.
#define MESSAGE(C, id, name, ...)                                                             \
  namespace {                                                                                 \
  using id = C;                                                                               \
  constexpr MessageMember id##_members[] = {__VA_ARGS__ __VA_OPT__(, ){}};                    \
  constinit const MemberTable id##_table{name,                                                \
                                         {id##_members, std::size(id##_members) - 1},         \
                                         []() -> Message* { return new id; },                 \
                                         &reflect::TypeOf<std::shared_ptr<id>>::type,         \
                                         members::FamilyIdOf<id>(),                           \
                                         members::MessageIdOf<id>()};                         \
  constinit const reflect::ClassEntry id##_class{&typeid(id),                                 \
                                                 &typeid(Message),                            \
                                                 [] { return ToValue(id##_table.Make()); },   \
                                                 nullptr,                                     \
                                                 false,                                       \
                                                 id##_members,                                \
                                                 std::size(id##_members) - 1,                 \
                                                 sizeof(MessageMember)};                      \
  REFLECT_KEEP("scripted_classes") const reflect::ClassEntry* const id##_entry = &id##_class; \
  }                                                                                           \
  const MemberTable& C::Table() { return id##_table; }                                        \
  const MemberTable& C::Members() const { return id##_table; }

// ENUM_NAMES(Qm, GENDER, "GENDER_NONE=0,GENDER_MALE=1") names the values of a declared enumeration.
#define ENUM_NAMES(space, E, text)                                                        \
  const reflect::EnumNames& space::EnumNamesOf(E) {                                       \
    static const reflect::EnumNames& names = reflect::DefineEnum(typeid(space::E), text); \
    return names;                                                                         \
  }                                                                                       \
  [[maybe_unused]] static const reflect::EnumNames& E##_names = EnumNamesOf(space::E{});
