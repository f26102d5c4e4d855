/*
 * Carries C++ and script values through one class, Value, and describes their types by constants
 * of Type. On the way in, Value's constructor calls TypeOf<T>::Load, which stores a number in the
 * value itself, an object as a handle and other content in a shared box. On the way out, To<T>
 * calls TypeOf<T>::Get, which also converts tables of scripts. The function pointers in Type do
 * this work on a bare address, for callers that know the type only at run time: `make` builds in
 * raw memory, `assign` changes a live value, `destroy` ends it.
 */
#pragma once
// A value of any type, for events, windows, timers, scripts and templates. TypeOf defines how a C++ type is
// converted.
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <unordered_map>
#include <vector>

#include "engine/base/math.hpp"
#include "engine/base/names.hpp"
#include "engine/base/object.hpp"
#include "engine/base/script_changes.hpp"
#include "engine/base/text.hpp"

class Value;

struct Bytes : std::string {  // raw bytes: a type of its own for scripts and overloads
  using std::string::string;
  // Inherited constructors do not include one from a whole std::string, so it is added here; it is
  // explicit, so that a std::string does not become Bytes unasked.
  explicit Bytes(std::string data) : std::string(std::move(data)) {}
};

namespace reflect {

// The coarse family on which conversions branch, while Type::id names the exact type. Other covers
// plain structs, and also optional lists and maps, whose Type has no list or map operations.
enum class Kind : std::uint8_t {
  None,
  Bool,
  Int,
  Float,
  Text,
  Bytes,
  Object,
  Record,
  List,
  Map,
  Function,
  Table,
  Other
};

struct Type;
struct ListOps {
  std::size_t (*size)(const void*);
  Value (*at)(const void*, std::size_t);  // throws if out of range
  // May be null: SetEntry then refuses to overwrite, though it still appends.
  void (*set)(void*, std::size_t, const Value&);
  void (*add)(void*, const Value&);
  void (*remove)(void*, std::size_t);
  // Null where entries may have any type, as in Args.
  const Type* item = nullptr;
  void (*removeItem)(void*, const Value&) = nullptr;  // for lists without indices
};

struct MapOps {
  std::size_t (*size)(const void*);
  Value (*at)(const void*, const Value& key);  // none for an unknown key
  void (*set)(void*, const Value& key, const Value&);
  void (*remove)(void*, const Value& key);
  // Returns copies, so the map may change while a caller goes through its keys.
  std::vector<Value> (*keys)(const void*);
};

// A null member means that the type lacks that operation, so callers have to test it first, as
// SetEntry does with `list`.
struct Type {
  Kind kind = Kind::None;
  bool out = false;  // a non-const reference argument
  std::uint32_t size = 0;
  // For optionals and atomics this is the id of the inner type, so they compare equal to a plain
  // value of it.
  const std::type_info* id = nullptr;
  Value (*load)(const void* place) = nullptr;
  void (*make)(void* place, const Value&) = nullptr;  // placement new
  void (*destroy)(void* place) = nullptr;
  void (*assign)(void* place, const Value&) = nullptr;
  bool (*read)(void* place, std::string_view text) = nullptr;  // sets the value from a template's text
  const std::type_info* target = nullptr;                      // pointee of a reference or shared record
  Object* (*cast)(Object*) = nullptr;                          // the object if it has this type, else null
  const ListOps* list = nullptr;
  const MapOps* map = nullptr;
  Value (*call)(const void* callback, const Value* arguments, std::size_t count) = nullptr;
  bool isEnum = false;
  bool isOptional = false;              // may be nil; the other members describe a value that is not
  constexpr bool IsReference() const {  // true for an object, shared value, script function or table
    return !isOptional && (target || kind == Kind::Table || (kind == Kind::Function && !call));
  }
};
template <class T>
struct TypeOf;

}  // namespace reflect

// `type` decides which member counts: `integer` for bools, whole numbers and enums, `real` for
// floating point, `owner` for objects, `box` for the rest. Copies share the box, so a change made
// through As shows in the copies too.
class Value {
 public:
  Value() = default;
  // The constraint leaves copies to the ordinary constructors; without it, a non-const Value would
  // match this template better than the copy constructor.
  template <class T>
    requires(!std::is_same_v<std::remove_cvref_t<T>, Value>)
  Value(T&& value);

  bool IsNone() const { return !type; }
  // Exactly this type, or a script's value that stands for it; for objects, this class or a derived one.
  template <class T>
  bool Is() const;
  template <class T>
  T To() const;  // converts if needed, such as a table to a list; throws for a wrong type
  template <class T>
  T& As() const;             // the shared value itself, to be changed in place
  std::string Text() const;  // for logs and scripts' `tostring`

  const reflect::Type* type = nullptr;
  union {
    std::int64_t integer = 0;
    double real;
  };
  std::shared_ptr<void> box;  // texts, records, lists, copies
  Handle owner;               // the object, or the owner of the member in `box`
  void* Place() const;        // address in `box`; throws if `owner` is gone
};

// Parameters, shared by all copies, so that listeners can write answers into them.
class Args {
 public:
  Args() : values(std::make_shared<std::vector<Value>>()) {}
  Args(std::initializer_list<Value> list) : values(std::make_shared<std::vector<Value>>(list)) {}
  explicit Args(std::vector<Value> list) : values(std::make_shared<std::vector<Value>>(std::move(list))) {}
  // Differs from an empty list: it converts to false, and there is nothing to add to.
  Args(std::nullptr_t) {}  // no parameters at all

  explicit operator bool() const { return values != nullptr; }
  std::size_t size() const { return values ? values->size() : 0; }
  Value& operator[](std::size_t i) const;  // throws if out of range
  template <class T>
  T Get(std::size_t i) const {  // throws for a nil object or record, unlike with `otherwise`
    // Throws by itself if `i` is out of range, so only nil is left to check. That check is needed
    // because To turns nil into a null reference without an error.
    const Value& value = (*this)[i];
    if (value.IsNone() && reflect::TypeOf<T>::type.IsReference())
      throw std::runtime_error("parameter " + std::to_string(i + 1) + " is nil");
    return value.template To<T>();
  }
  template <class T>
  T Get(std::size_t i, T otherwise) const {
    // An Args without a list has size 0, so it ends at `otherwise` before `values` is touched. A
    // value of a wrong type still throws.
    return i < size() && !(*values)[i].IsNone() ? (*values)[i].template To<T>() : otherwise;
  }
  // Const, since it changes the shared list and not the pointer to it. Needs a list, so it is not
  // for an Args made from nullptr.
  void Add(Value value) const { values->push_back(std::move(value)); }
  auto begin() const { return All().begin(); }
  auto end() const { return All().end(); }
  bool operator==(const Args&) const = default;  // compares identity, not contents

 private:
  std::vector<Value>& All() const;
  std::shared_ptr<std::vector<Value>> values;
  friend struct reflect::TypeOf<Args>;
};

// Functions and tables of scripts, as the client holds them.
class ScriptFunction {
 public:
  virtual ~ScriptFunction() = default;
  virtual Value Call(const Value* arguments, std::size_t count) = 0;
  template <class... A>
  Value operator()(A&&... a) {
    // One entry more than the arguments, as an array of length 0 is not allowed; the count passed
    // on leaves it out.
    const Value list[sizeof...(A) + 1] = {Value(std::forward<A>(a))...};
    return Call(list, sizeof...(A));
  }
};

class ScriptTable {
 public:
  virtual ~ScriptTable() = default;
  virtual Value Get(const Value& key) const = 0;
  virtual void Set(const Value& key, const Value& value) = 0;
  virtual std::size_t Size() const = 0;  // length of the list part
  virtual std::vector<Value> Keys() const = 0;
};

namespace reflect {

[[noreturn]] void ThrowWrongType(const Value& value, const std::type_info& wanted);
std::int64_t ToInt(const Value&, std::size_t bytes = sizeof(std::int64_t));  // throws if too large
double ToReal(const Value&);
const std::string& ToText(const Value&);
Object* ToObject(const Value&);  // null for nil; throws if destroyed
// The reference lies within the Value passed in, which has to outlive it.
const std::shared_ptr<void>& ToBox(const Value&, const std::type_info&);
// Returns the record, list or map itself, not a copy. Accepts records of derived classes.
std::shared_ptr<void> ToShared(const Value&, const std::type_info& target);
std::shared_ptr<ScriptFunction> ToFunction(const Value&);
ScriptTable* ToTable(const Value&);
// True if a script's number, list or function stands for `wanted`: scripts have only one type of each.
bool StandsFor(const Value& ofScript, const Type& wanted);
// Writes into a script's table or a list of the client. Either grows by an entry after its last, and loses
// its last entry if that becomes nil.
void SetEntry(const Value& list, std::size_t index, const Value& entry);
Value FromInt(const Type*, std::int64_t);
Value FromReal(const Type*, double);
Value FromObject(Object*);
Value FromBox(const Type*, std::shared_ptr<void>);
Value FromScript(std::shared_ptr<ScriptFunction>);
Value FromScript(std::shared_ptr<ScriptTable>);

template <class T, template <class...> class Family>
constexpr bool is = false;
template <class... A, template <class...> class Family>
constexpr bool is<Family<A...>, Family> = true;
template <class T>
constexpr bool isList = is<T, std::vector>;
template <class T>
constexpr bool isMap = is<T, std::map> || is<T, std::unordered_map>;
template <class T>
constexpr bool isNumber = std::is_arithmetic_v<T> || std::is_enum_v<T>;

template <class T>
constexpr Kind KindOf() {
  // bool and floating point are arithmetic too, so they have to be tested before isNumber, or they
  // would count as Int.
  if constexpr (std::is_same_v<T, bool>)
    return Kind::Bool;
  else if constexpr (std::is_floating_point_v<T>)
    return Kind::Float;
  else if constexpr (isNumber<T>)
    return Kind::Int;
  else if constexpr (std::is_same_v<T, std::string>)
    return Kind::Text;
  else if constexpr (std::is_same_v<T, Bytes>)
    return Kind::Bytes;
  else if constexpr (isList<T>)
    return Kind::List;
  else if constexpr (isMap<T>)
    return Kind::Map;
  else
    return Kind::Other;
}

template <class Item>
Item ToEntry(const Value& v) {  // lists of records never hold nil
  if (is<Item, std::shared_ptr> && v.IsNone()) throw std::runtime_error("a list of records takes no nil");
  return v.To<Item>();
}

template <class T>
struct ListOf {
  using Item = typename T::value_type;
  static T& Of(void* p) { return *static_cast<T*>(p); }
  static const T& Of(const void* p) { return *static_cast<const T*>(p); }
  // Reading checks the index, and its cast makes a real bool of the proxy that vector<bool>
  // returns. Setting and adding convert first and change the list afterwards, so a failed
  // conversion does not leave a half-made entry.
  static constexpr ListOps ops{
      [](const void* p) { return Of(p).size(); },
      [](const void* p, std::size_t i) { return Value(static_cast<Item>(Of(p).at(i))); },
      [](void* p, std::size_t i, const Value& v) {
        auto item = ToEntry<Item>(v);  // first, since a table's metamethod may change the list
        // A vector<bool> has no bool& to hand to ReplaceValue, so numbers are assigned directly.
        if constexpr (isNumber<Item>)
          Of(p).at(i) = item;
        else
          ReplaceValue<Item>(Of(p).at(i), std::move(item));
      },
      [](void* p, const Value& v) {
        auto item = ToEntry<Item>(v);
        // push_back moves the entries to new memory if the capacity is used up, so KeepOld gets
        // the list before that happens.
        if (changedByScript && Of(p).size() == Of(p).capacity()) KeepOld(Of(p));
        Of(p).push_back(std::move(item));
      },
      [](void* p, std::size_t i) {
        static_cast<void>(Of(p).at(i));
        if (changedByScript) KeepOld(Of(p));
        Of(p).erase(Of(p).begin() + static_cast<std::ptrdiff_t>(i));
      },
      &TypeOf<Item>::type};
};

template <class T>
struct MapOf {
  using Key = typename T::key_type;
  using Item = typename T::mapped_type;
  static T& Of(void* p) { return *static_cast<T*>(p); }
  static const T& Of(const void* p) { return *static_cast<const T*>(p); }
  // Keys and items are converted by To, so a key of a wrong type throws, while an unknown one
  // gives none.
  static constexpr MapOps ops{
      [](const void* p) { return Of(p).size(); },
      [](const void* p, const Value& key) {
        auto found = Of(p).find(key.To<Key>());
        return found == Of(p).end() ? Value() : Value(found->second);
      },
      [](void* p, const Value& key, const Value& v) { SetMapEntry(Of(p), key.To<Key>(), v.To<Item>()); },
      [](void* p, const Value& key) { RemoveMapEntry(Of(p), key.To<Key>()); },
      [](const void* p) {
        std::vector<Value> keys;
        for (const auto& entry : Of(p)) keys.emplace_back(entry.first);
        return keys;
      }};
};

// Null for other types, so Type::list also tells whether there are entries to reach by index.
// MapOpsOf does the same for maps.
template <class T>
constexpr const ListOps* ListOpsOf() {
  if constexpr (isList<T>)
    return &ListOf<T>::ops;
  else
    return nullptr;
}
template <class T>
constexpr const MapOps* MapOpsOf() {
  if constexpr (isMap<T>)
    return &MapOf<T>::ops;
  else
    return nullptr;
}

// Returns false if the text does not fit, and the value then stays as it was, since parsing ends
// before the assignment. ReadText, where a type has one, follows its own rule.
template <class T>
bool ReadInto(void* place, std::string_view text) {
  T& value = *static_cast<T*>(place);
  if constexpr (std::is_same_v<T, bool>) {
    // Exact words only: blanks or capitals make it fail, while numbers are trimmed by ToNumber.
    if (text != "true" && text != "false") return false;
    value = text == "true";
  } else if constexpr (std::is_enum_v<T>) {
    auto member = ValueOf<T>(text);
    if (!member) return false;
    value = *member;
  } else if constexpr (std::is_arithmetic_v<T>) {
    auto number = ToNumber<T>(text);
    if (!number) return false;
    value = *number;
  } else if constexpr (std::is_same_v<T, std::string>) {
    value = text;
  } else if constexpr (isList<T>) {
    T list;
    if constexpr (std::is_default_constructible_v<typename T::value_type> &&
                  !std::is_same_v<typename T::value_type, bool>) {
      // Split gives one empty part for an empty text, which would fail as a number or add an empty
      // text, so it is caught here. "1, 2" gives 1 and 2; "1,,2" fails for numbers.
      if (!Trim(text).empty())
        for (auto part : Split(text, ',')) {
          typename T::value_type item{};
          if (!ReadInto<typename T::value_type>(&item, Trim(part))) return false;
          list.push_back(std::move(item));
        }
    }
    value = std::move(list);
  } else if constexpr (requires {
                         { ReadText(text, value) } -> std::same_as<bool>;
                       }) {
    return ReadText(text, value);
  } else {
    return false;
  }
  return true;
}

// Numbers, texts, lists, maps and plain structs, passed by copy.
template <class T>
struct TypeOf {
  // Numbers are kept in the Value itself. Others are copied into a box, so replacing the source
  // later does not show in the Value, nor the other way round.
  static Value Load(const void* p) {
    const T& v = *static_cast<const T*>(p);
    if constexpr (std::is_floating_point_v<T>)
      return FromReal(&type, v);
    else if constexpr (isNumber<T>)
      return FromInt(&type, static_cast<std::int64_t>(v));
    else
      return FromBox(&type, std::make_shared<T>(v));
  }
  static T Get(const Value& v) {
    // nil counts as false, while the other numbers throw for it.
    if constexpr (std::is_same_v<T, bool>)
      return v.type && ToInt(v) != 0;
    else if constexpr (std::is_floating_point_v<T>)
      return static_cast<T>(ToReal(v));
    else if constexpr (isNumber<T>)
      return static_cast<T>(ToInt(v, sizeof(T)));
    else if constexpr (std::is_same_v<T, std::string>)
      return ToText(v);
    else if constexpr (isList<T>) {
      ScriptTable* table = ToTable(v);
      // The result is a copy, even if the Value holds a shared list.
      if (!table) return *static_cast<T*>(ToBox(v, typeid(T)).get());
      T list;
      // Entries start at 1, and `Size` is asked anew in each round. ToEntry throws for a nil
      // record, and then no list is returned at all.
      for (std::size_t i = 1; i <= table->Size(); ++i)
        list.push_back(ToEntry<typename T::value_type>(table->Get(static_cast<std::int64_t>(i))));
      return list;
    } else if constexpr (isMap<T>) {
      ScriptTable* table = ToTable(v);
      if (!table) return *static_cast<T*>(ToBox(v, typeid(T)).get());
      T map;
      // Two keys of the table can become the same key here, such as 1 and 1.2 as int; the later
      // one wins.
      for (const Value& key : table->Keys())
        map.insert_or_assign(key.To<typename T::key_type>(),
                             table->Get(key).template To<typename T::mapped_type>());
      return map;
    } else if constexpr (std::is_same_v<T, Bytes>) {
      return v.type && v.type->kind == Kind::Text ? Bytes(ToText(v))
                                                  : *static_cast<Bytes*>(ToBox(v, typeid(T)).get());
    } else {
      return *static_cast<T*>(ToBox(v, typeid(T)).get());
    }
  }
  // Needs raw memory of `size` bytes, aligned for T. Get runs before the constructor, so if it
  // throws, nothing was built at `p` and Destroy must not follow.
  static void Make(void* p, const Value& v) { new (p) T(Get(v)); }
  static void Destroy(void* p) { static_cast<T*>(p)->~T(); }
  static void Assign(void* p, const Value& v) { ReplaceValue<T>(*static_cast<T*>(p), Get(v)); }
  // Given by position, so these have to follow the order of Type's members.
  static constexpr Type type{KindOf<T>(),
                             false,
                             sizeof(T),
                             &typeid(T),
                             &Load,
                             &Make,
                             std::is_trivially_destructible_v<T> ? nullptr : &Destroy,
                             &Assign,
                             &ReadInto<T>,
                             nullptr,
                             nullptr,
                             ListOpsOf<T>(),
                             MapOpsOf<T>(),
                             nullptr,
                             std::is_enum_v<T>};
};

// References to objects: T* as an argument, Ref<T> when stored.
template <class T, class Target>
struct ObjectType {
  static Object* Cast(Object* object) { return dynamic_cast<Target*>(object); }
  static Value Load(const void* p) {
    if constexpr (std::is_pointer_v<T>)
      return FromObject(const_cast<std::remove_const_t<Target>*>(*static_cast<const T*>(p)));
    else
      return FromObject(static_cast<const T*>(p)->get());
  }
  static T Get(const Value& v) {
    // ToObject gives null for nil and throws for a destroyed object, so a null result without an
    // error means nil.
    Object* object = ToObject(v);
    auto* target = dynamic_cast<Target*>(object);
    if (object && !target) ThrowWrongType(v, typeid(Target));
    return target;
  }
  static void Make(void* p, const Value& v) { new (p) T(Get(v)); }
  static void Assign(void* p, const Value& v) { *static_cast<T*>(p) = Get(v); }
  static constexpr Type type{Kind::Object, false,   sizeof(T), &typeid(T),      &Load, &Make,
                             nullptr,      &Assign, nullptr,   &typeid(Target), &Cast};
};
template <class T>
  requires std::is_class_v<T>
struct TypeOf<T*> : ObjectType<T*, T> {};
template <class T>
struct TypeOf<Ref<T>> : ObjectType<Ref<T>, T> {};
template <class T>
struct TypeOf<Maybe<T>> : ObjectType<Maybe<T>, T> {};

// Shared records, assets and lists.
template <class T>
struct TypeOf<std::shared_ptr<T>> {
  using P = std::shared_ptr<T>;
  using Plain = std::remove_const_t<T>;
  // Shares the record itself, so changes through the Value reach its other holders. The const of a
  // shared_ptr<const T> is dropped here, since `box` has no place for it.
  static Value Load(const void* p) {
    const P& v = *static_cast<const P*>(p);
    return v ? FromBox(&type, std::const_pointer_cast<Plain>(v)) : Value();
  }
  static P Get(const Value& v) {
    // A script's table is copied into a new list or map; later entries in either do not reach the
    // other.
    if constexpr (isList<Plain> || isMap<Plain>)
      if (ToTable(v)) return std::make_shared<Plain>(TypeOf<Plain>::Get(v));
    return std::static_pointer_cast<Plain>(ToShared(v, typeid(Plain)));
  }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { ReplaceValue<P>(*static_cast<P*>(p), Get(v)); }
  // The id ignores const, so pointers to const and non-const records pass for each other. The
  // target lets ToBox accept a shared list where a plain one is wanted.
  static constexpr Type type{isList<Plain>  ? Kind::List
                             : isMap<Plain> ? Kind::Map
                                            : Kind::Record,
                             false,
                             sizeof(P),
                             &typeid(std::shared_ptr<Plain>),
                             &Load,
                             &Make,
                             &Destroy,
                             &Assign,
                             nullptr,
                             &typeid(Plain),
                             nullptr,
                             ListOpsOf<Plain>(),
                             MapOpsOf<Plain>()};
};
std::shared_ptr<void> UpcastRecord(const Value& v, const std::type_info& base);

// Optional values: nil in scripts.
template <class T>
struct TypeOf<std::optional<T>> {
  using P = std::optional<T>;
  static Value Load(const void* p) {
    const P& v = *static_cast<const P*>(p);
    return v ? TypeOf<T>::Load(&*v) : Value();
  }
  // Tests nil first, so a missing bool stays empty and does not become false.
  static P Get(const Value& v) { return v.IsNone() ? P() : P(TypeOf<T>::Get(v)); }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { ReplaceValue<P>(*static_cast<P*>(p), Get(v)); }
  // Lists and maps count as Other, because `list` and `map` stay null here and code that goes by
  // the kind would look for them.
  static constexpr Type type{.kind = isList<T> || isMap<T> ? Kind::Other : TypeOf<T>::type.kind,
                             .size = sizeof(P),
                             .id = &typeid(T),
                             .load = &Load,
                             .make = &Make,
                             .destroy = &Destroy,
                             .assign = &Assign,
                             .isOptional = true};
};

// A field that other threads write.
template <class T>
struct TypeOf<std::atomic<T>> {
  static Value Load(const void* p) { return static_cast<const std::atomic<T>*>(p)->load(); }
  // The conversion comes first and the store is atomic, so other threads see the old value or the
  // new one.
  static void Assign(void* p, const Value& v) { *static_cast<std::atomic<T>*>(p) = v.To<T>(); }
  static constexpr Type type{.kind = KindOf<T>(), .id = &typeid(T), .load = &Load, .assign = &Assign};
};

template <>
struct TypeOf<std::shared_ptr<ScriptTable>> {
  using P = std::shared_ptr<ScriptTable>;
  // Goes through FromScript, so the Value has the type constant that ToTable looks for and not the
  // one below.
  static Value Load(const void* p) { return FromScript(*static_cast<const P*>(p)); }
  static P Get(const Value& v) {
    // The comma gives the branch that throws a type, which the conditional needs.
    return ToTable(v)   ? std::static_pointer_cast<ScriptTable>(v.box)
           : v.IsNone() ? nullptr
                        : (ThrowWrongType(v, typeid(P)), nullptr);
  }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { ReplaceValue<P>(*static_cast<P*>(p), Get(v)); }
  static constexpr Type type{Kind::Table, false, sizeof(P), &typeid(P), &Load, &Make, &Destroy, &Assign};
};
template <>
struct TypeOf<std::shared_ptr<ScriptFunction>> {
  using P = std::shared_ptr<ScriptFunction>;
  static Value Load(const void* p) { return FromScript(*static_cast<const P*>(p)); }
  // Anything but a script function becomes null without an error, unlike with tables.
  static P Get(const Value& v) { return ToFunction(v); }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { ReplaceValue<P>(*static_cast<P*>(p), Get(v)); }
  static constexpr Type type{Kind::Function, false, sizeof(P), &typeid(P), &Load, &Make, &Destroy, &Assign};
};

// Any value, and parameter lists.
template <>
struct TypeOf<Value> {
  static Value Load(const void* p) { return *static_cast<const Value*>(p); }
  static Value Get(const Value& v) { return v; }
  static void Make(void* p, const Value& v) { new (p) Value(v); }
  static void Destroy(void* p) { static_cast<Value*>(p)->~Value(); }
  static void Assign(void* p, const Value& v) { ReplaceValue(*static_cast<Value*>(p), Value(v)); }
  static constexpr Type type{Kind::Other, false, sizeof(Value), &typeid(Value),
                             &Load,       &Make, &Destroy,      &Assign};
};
template <>
struct TypeOf<Args> {
  static Value Load(const void* p);
  static Args Get(const Value& v);
  static void Make(void* p, const Value& v) { new (p) Args(Get(v)); }
  static void Destroy(void* p) { static_cast<Args*>(p)->~Args(); }
  static void Assign(void* p, const Value& v) { *static_cast<Args*>(p) = Get(v); }
  // Defined in value.cpp; `type` needs only its address, which is a constant.
  static const ListOps ops;
  static constexpr Type type{Kind::List, false,   sizeof(Args), &typeid(Args), &Load,   &Make,
                             &Destroy,   &Assign, nullptr,      nullptr,       nullptr, &ops};
};

template <class T>
struct TypeOf<T&> {
  static void Make(void* p, const Value& v) {  // nil becomes a default value, for output parameters
    // Runs before the conversion, which would throw for nil with an int, for example.
    if constexpr (std::is_default_constructible_v<T>)
      if (v.IsNone()) return static_cast<void>(new (p) T());
    TypeOf<T>::Make(p, v);
  }
  // The place holds a whole T and not a reference, so apart from `make` and `out` the type is that
  // of T.
  static constexpr Type type = [] {
    Type t = TypeOf<T>::type;
    t.out = true;
    t.make = &Make;
    return t;
  }();
};
// This and the two below inherit T's constant itself, so comparisons by address hold for them too.
template <class T>
struct TypeOf<T&&> : TypeOf<T> {};
template <class T>
struct TypeOf<const T> : TypeOf<T> {};
template <class T>
struct TypeOf<const T&> : TypeOf<T> {};
template <>
struct TypeOf<std::string_view> {  // valid only during the call
  // Copies the characters, as the view may end before the Value. Get goes the other way and points
  // into the text of `v`.
  static Value Load(const void* p) { return Value(std::string(*static_cast<const std::string_view*>(p))); }
  static std::string_view Get(const Value& v) { return ToText(v); }
  static void Make(void* p, const Value& v) { new (p) std::string_view(Get(v)); }
  static void Assign(void* p, const Value& v) { *static_cast<std::string_view*>(p) = Get(v); }
  static constexpr Type type{
      Kind::Text, false, sizeof(std::string_view), &typeid(std::string_view), &Load, &Make, nullptr, &Assign};
};
template <>
struct TypeOf<const char*> {
  static Value Load(const void* p) { return Value(std::string(*static_cast<const char* const*>(p))); }
  // Points into the text of `v`, which has to live as long as the pointer is used.
  static void Make(void* p, const Value& v) { *static_cast<const char**>(p) = ToText(v).c_str(); }
  static constexpr Type type{Kind::Text, false, sizeof(char*), &typeid(const char*), &Load, &Make};
};
template <>
struct TypeOf<std::nullptr_t> {
  static Value Load(const void*) { return {}; }
};
template <>
struct TypeOf<void> {
  static constexpr Type type{};
};

extern template struct TypeOf<bool>;
extern template struct TypeOf<int>;
extern template struct TypeOf<unsigned>;
extern template struct TypeOf<std::int64_t>;
extern template struct TypeOf<float>;
extern template struct TypeOf<std::string>;
extern template struct TypeOf<std::vector<int>>;
extern template struct TypeOf<std::vector<std::string>>;
extern template struct TypeOf<Bytes>;
extern template bool ReadInto<bool>(void*, std::string_view);
extern template bool ReadInto<int>(void*, std::string_view);
extern template bool ReadInto<unsigned>(void*, std::string_view);
extern template bool ReadInto<std::int64_t>(void*, std::string_view);
extern template bool ReadInto<float>(void*, std::string_view);
extern template bool ReadInto<std::string>(void*, std::string_view);
extern template bool ReadInto<std::vector<int>>(void*, std::string_view);
extern template bool ReadInto<std::vector<std::string>>(void*, std::string_view);

}  // namespace reflect

template <class T>
  requires(!std::is_same_v<std::remove_cvref_t<T>, Value>)
Value::Value(T&& value) {
  using Plain = std::decay_t<T>;
  // TypeOf has no specialization for char*, so a writable buffer would be stored as a bare
  // pointer; it is copied as text instead.
  if constexpr (std::is_same_v<Plain, char*>)
    *this = Value(std::string(value));
  else {
    const Plain& place = value;  // char arrays become pointers here
    *this = reflect::TypeOf<Plain>::Load(&place);
  }
}

// Asks more strictly than To converts: a Value with a shared std::vector<int> is no plain
// std::vector<int> here, though To would copy it.
template <class T>
bool Value::Is() const {
  if (!type) return false;
  if constexpr (requires { reflect::TypeOf<T>::type.cast; }) {
    constexpr const reflect::Type& wanted = reflect::TypeOf<T>::type;
    // A destroyed object is found as null, so the answer is false, while To throws for it.
    if constexpr (wanted.kind == reflect::Kind::Object)
      return type->kind == reflect::Kind::Object && wanted.cast(Handle::Find(owner));
    else if constexpr (wanted.kind == reflect::Kind::Function && wanted.call == nullptr)
      return reflect::ToFunction(*this) != nullptr;
    else if constexpr (wanted.kind == reflect::Kind::Table)
      return reflect::ToTable(*this) != nullptr;
    else
      return *type->id == *wanted.id || reflect::StandsFor(*this, wanted);
  }
  return false;
}

template <class T>
T Value::To() const {
  return reflect::TypeOf<T>::Get(*this);
}

template <class T>
T& Value::As() const {
  // Takes the type itself or the target of a shared pointer, without conversion. Only types kept
  // in `box` have a place to refer to, so it is not for numbers. The reference is valid while the
  // box and its owner live.
  if (type && (*type->id == typeid(T) ||
               (type->target && *type->target == typeid(T) && type->kind != reflect::Kind::Object)))
    return *static_cast<T*>(Place());
  reflect::ThrowWrongType(*this, typeid(T));
}
