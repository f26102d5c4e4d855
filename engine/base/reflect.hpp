#pragma once
// A table of names per class. Scripts call methods, read fields and replace methods while the game runs;
// templates and component copies fill fields; delayed calls, routines and animation events call methods by
// name; windows and components are made by class name.
//
//   CLASS(RoomWindow, UIWindow);                       // can be created by name
//   FIELDS(RoomWindow, slots, startButton, countdown); // scripts, templates, component copies
//
//   void RoomWindow::Invite(int usersn, bool quiet) {
//     SCRIPTED(RoomWindow, Invite, usersn, quiet);     // callable by name; a script's replacement runs
//     ...
//
// SCRIPTED comes first and names all arguments. A replacement applies to the class and to all overloads
// declared together. Static methods use SCRIPTED_STATIC, routines SCRIPTED_ROUTINE.
//
// METHODS(Sprite, SetSprite, SetFlip) lists methods without overloads. Scripts can call, but not replace
// them, except for the steps of a component's life. Writing a field `text` calls the method `SetText`, if
// there is one. Rules for calls from scripts: content/scripts/README.md.
#include <cstddef>
#include <new>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>

#include "engine/base/routine.hpp"
#include "engine/base/value.hpp"

namespace reflect {

// A call that a replacement handles, and which of its values are nil.
struct ReplacedCall {
  static constexpr auto kResult = static_cast<std::size_t>(-1);  // the result's index: before argument 0
  const struct Method* method;
  std::uint32_t nones = 0;  // a bit for each argument or result that is nil
  void MarkNil(std::size_t place) { nones |= 1u << place % 32; }
  bool IsNil(std::size_t place) const { return nones >> place % 32 & 1; }
};

struct Method {
  const std::type_info* owner;
  const char* name;
  const Type* const* types;                                    // result type, then the arguments' types
  void (*body)(Object* self, void** arguments, void* result);  // calls SCRIPTED methods non-virtually
  std::uint8_t count;
  bool isStatic;
  bool replaced = false;
  bool fixed = false;           // scripts can call, but not replace it, unless it is a LifeStep
  const char* parameters = "";  // "usersn, quiet"; empty for METHODS
  std::uint32_t mayBeNone = 0;  // a bit for each parameter, from MAY_BE_NONE

  bool IsRequired(std::size_t parameter) const;  // true for a reference (see Type) that must not be nil
  // Changes lists and maps passed by reference in place; appends other arguments by reference to `results`. A
  // replacement that calls the body passes its own call as `from`: what was nil there may be nil here.
  Value Call(Object* self, const Value* arguments, std::size_t given, std::vector<Value>* results = nullptr,
             const ReplacedCall* from = nullptr) const;
  void RunBody(Object* self, void** arguments, void* result) const;  // runs the C++ code, not the replacement
  bool ShouldRunReplacement() const;                                 // false if called by RunBody
  void RunReplacement(const void* self, const void* const* arguments, void* result);
};

struct Field {
  const char* name;
  const Type* type;
  std::uint32_t offset;
  void* shared = nullptr;  // address of a static member
  bool constant = false;
  void* In(void* object) const { return shared ? shared : static_cast<char*>(object) + offset; }
  bool IsRequired() const;  // true for a reference (see Type) that must not become nil
};

// Registered by CLASS, FIELDS, METHODS and similar macros. Records with extra data per member put it into a
// struct that begins with Field, and set its size as `stride`.
struct ClassEntry {
  const std::type_info* id;
  const std::type_info* base = nullptr;
  Value (*create)() = nullptr;
  Object* (*instance)() = nullptr;  // returns the singleton; null for other classes
  bool isObject = false;
  const Field* fields = nullptr;
  std::size_t count = 0, stride = sizeof(Field);
  Method* methods = nullptr;
  std::size_t methodCount = 0;
};

// Registered by MAY_BE_NONE, DISTINCT and KNOWN_AS.
struct Annotation {
  enum { MayBeNone, Distinct, KnownAs } kind;
  const std::type_info* id;
  const char *name, *parameters;
};
bool IsDistinctEnum(const std::type_info& enumeration);

// Runtime information about a class.
struct ClassInfo {
  const std::type_info* id = nullptr;
  std::string name;  // "Qm.UIManager"
  ClassInfo* base = nullptr;
  bool isObject = false;
  Value (*create)() = nullptr;
  Object* (*instance)() = nullptr;
  std::vector<const Field*> fields;                                    // own, not inherited
  std::unordered_map<std::string_view, std::vector<Method*>> methods;  // own, with overloads

  const Field* FindField(std::string_view name) const;                  // own or inherited
  const std::vector<Method*>* FindMethod(std::string_view name) const;  // own or inherited
  template <class F>
  void EachField(F visit) const {
    for (auto* info = this; info; info = info->base)
      for (auto* field : info->fields) visit(*field);
  }
  bool Is(const ClassInfo* other) const;

  static ClassInfo* Find(const std::type_info& id);
  static ClassInfo* Find(std::string_view name);  // with or without its namespace
  static ClassInfo& Of(Object* object);           // the object's class, or its nearest base with a CLASS line
  static const std::vector<ClassInfo*>& All();
};

// Returns the best match; for a call from a replacement, the overload it replaces, if that takes the
// arguments. Throws if only an enumeration tells two equal matches apart.
Method* FindOverload(const std::vector<Method*>& overloads, const Value* arguments, std::size_t count,
                     const ReplacedCall* from = nullptr);
void SetText(std::exception& error, const std::string& text);  // keeps the exception's type
// Calls a method by name, or its replacement by a script. Throws for an unknown name.
Value Call(Object* object, std::string_view method, const std::vector<Value>& arguments = {});
bool Has(Object* object, std::string_view method);

Value Create(std::string_view className);  // none for an unknown name
template <class T>
T* CreateObject(std::string_view className) {
  auto* info = ClassInfo::Find(className);
  return info && info->create && info->isObject ? dynamic_cast<T*>(Handle::Find(info->create().owner))
                                                : nullptr;
}
void CopyFields(Object* from, Object* to);

// A list or map that a method returns by reference: not copied, but changed in place, like one in a field.
template <class T>
struct LiveList {
  static Value Load(const void* p) {
    return FromBox(&TypeOf<T>::type,
                   std::shared_ptr<void>(std::shared_ptr<void>(), *static_cast<T* const*>(p)));
  }
  static constexpr Type type{.kind = KindOf<T>(),
                             .out = true,
                             .size = sizeof(T*),
                             .id = &typeid(T),
                             .load = &Load,
                             .list = ListOpsOf<T>(),
                             .map = MapOpsOf<T>()};
};

// Thunks for METHODS, made from the member's own type.
template <auto member>
struct Bound;
template <class R, class C, class... A>
struct BoundCall {
  using Target = std::remove_reference_t<R>;
  static constexpr bool isLive = std::is_lvalue_reference_v<R> && (isList<Target> || isMap<Target>);
  using Result = std::conditional_t<isLive, LiveList<Target>, TypeOf<R>>;
  static constexpr const Type* types[] = {&Result::type, &TypeOf<A>::type...};
  template <class F>
  static void Run(F call, void** a, void* result) {
    [&]<std::size_t... I>(std::index_sequence<I...>) {
      if constexpr (std::is_void_v<R>)
        call(static_cast<A&&>(*static_cast<std::remove_reference_t<A>*>(a[I]))...);
      else if constexpr (isLive)
        *static_cast<Target**>(result) =
            &call(static_cast<A&&>(*static_cast<std::remove_reference_t<A>*>(a[I]))...);
      else
        new (result) std::remove_cvref_t<R>(
            call(static_cast<A&&>(*static_cast<std::remove_reference_t<A>*>(a[I]))...));
    }(std::index_sequence_for<A...>());
  }
};
template <class R, class C, class... A, R (C::*member)(A...)>
struct Bound<member> : BoundCall<R, C, A...> {
  static constexpr bool isStatic = false;
  static void Call(Object* o, void** a, void* result) {
    Bound::Run([o](A... x) -> R { return (static_cast<C*>(o)->*member)(static_cast<A&&>(x)...); }, a, result);
  }
};
template <class R, class C, class... A, R (C::*member)(A...) const>
struct Bound<member> : BoundCall<R, C, A...> {
  static constexpr bool isStatic = false;
  static void Call(Object* o, void** a, void* result) {
    Bound::Run([o](A... x) -> R { return (static_cast<const C*>(o)->*member)(static_cast<A&&>(x)...); }, a,
               result);
  }
};
template <class R, class... A, R (*function)(A...)>
struct Bound<function> : BoundCall<R, void, A...> {
  static constexpr bool isStatic = true;
  static void Call(Object*, void** a, void* result) { Bound::Run(function, a, result); }
};

struct ResultWriter {  // `call(), ResultWriter{place}` constructs the call's result, if any, at `place`
  void* place;
};
template <class T>
void operator,(T&& value, ResultWriter into) {
  if (into.place) new (into.place) std::remove_cvref_t<T>(std::forward<T>(value));
}

// How arguments are passed to a replacement. Scalars go by value: if their address escaped, every call of the
// method would store them first.
template <class A>
using PassedArgument = std::conditional_t<std::is_scalar_v<A>, A, std::remove_reference_t<A>&>;

template <class R, class... A>
[[gnu::cold, gnu::noinline]] R Replacement(Method& method, const void* self, A... arguments) {
  const void* const places[] = {static_cast<const void*>(std::addressof(arguments))..., nullptr};
  if constexpr (std::is_void_v<R>) {
    method.RunReplacement(self, places, nullptr);
  } else {
    std::remove_cvref_t<R> result{};
    method.RunReplacement(self, places, &result);
    return result;
  }
}

template <class T, class Base>
constexpr Value (*Creator())() {
  if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
    return [] {
      if constexpr (std::is_base_of_v<Object, T> && !std::is_void_v<Base>)
        return FromObject(new T);
      else
        return Value(std::make_shared<T>());
    };
  else
    return nullptr;
}
template <class C, class... A>
std::shared_ptr<C> Construct(A... arguments) {
  return std::make_shared<C>(std::move(arguments)...);
}
constexpr const char* kConstructor = "new";  // name of constructors in the method table

// Finds the getter of a singleton: `Instance()` or `Ins()`, by pointer if it may not exist yet.
template <class T>
constexpr Object* (*SingletonGetter())() {
  if constexpr (!std::is_base_of_v<Object, T>)
    return nullptr;
  else if constexpr (requires(T* one) { one = &T::Instance(); })
    return []() -> Object* { return &T::Instance(); };
  else if constexpr (requires(T* one) { one = T::Instance(); })
    return []() -> Object* { return T::Instance(); };
  else if constexpr (requires(T* one) { one = &T::Ins(); })
    return []() -> Object* { return &T::Ins(); };
  else if constexpr (requires(T* one) { one = T::Ins(); })
    return []() -> Object* { return T::Ins(); };
  else
    return nullptr;
}

Routine ScriptRoutine(std::shared_ptr<ScriptFunction> steps);  // `steps` may call `wait(seconds)`

// RunGuarded for destructors: calls no replacements, since scripts could reach members that are gone.
void RunWithoutScripts(std::string_view place, const std::function<void()>& call);

}  // namespace reflect

// A Value holds an unstarted routine, and can be read only once.
template <>
struct reflect::TypeOf<Routine> {
  static Value Load(const void* p) {
    return FromBox(&type, std::make_shared<Routine>(std::move(*static_cast<Routine*>(const_cast<void*>(p)))));
  }
  static Routine Get(const Value& v) {
    if (auto steps = ToFunction(v)) return ScriptRoutine(steps);
    return v.IsNone() ? Routine() : std::move(*static_cast<Routine*>(ToBox(v, typeid(Routine)).get()));
  }
  static void Make(void* p, const Value& v) { new (p) Routine(Get(v)); }
  static void Destroy(void* p) { static_cast<Routine*>(p)->~Routine(); }
  static void Assign(void* p, const Value& v) { *static_cast<Routine*>(p) = Get(v); }
  static constexpr Type type{Kind::Other, false, sizeof(Routine), &typeid(Routine),
                             &Load,       &Make, &Destroy,        &Assign};
};

// REFLECT_EACH(m, a, b) expands to `m(a, 0), m(b, 0 + 1)`. Up to 86 entries.
#define REFLECT_NOTHING()
#define REFLECT_AGAIN() REFLECT_STEP
#define REFLECT_STEP(m, i, a, ...) \
  m(a, i) __VA_OPT__(, REFLECT_AGAIN REFLECT_NOTHING()()(m, i + 1, __VA_ARGS__))
#define REFLECT_SCAN1(...) __VA_ARGS__
#define REFLECT_SCAN2(...) REFLECT_SCAN1(REFLECT_SCAN1(REFLECT_SCAN1(REFLECT_SCAN1(__VA_ARGS__))))
#define REFLECT_SCAN3(...) REFLECT_SCAN2(REFLECT_SCAN2(REFLECT_SCAN2(REFLECT_SCAN2(__VA_ARGS__))))
#define REFLECT_SCAN4(...) REFLECT_SCAN3(REFLECT_SCAN3(REFLECT_SCAN3(REFLECT_SCAN3(__VA_ARGS__))))
#define REFLECT_FEW(m, ...) __VA_OPT__(REFLECT_SCAN3(REFLECT_STEP(m, 0, __VA_ARGS__)))
#define REFLECT_EACH(m, ...) __VA_OPT__(REFLECT_SCAN4(REFLECT_STEP(m, 0, __VA_ARGS__)))
#define REFLECT_JOIN_(a, b) a##b
#define REFLECT_JOIN(a, b) REFLECT_JOIN_(a, b)
#define REFLECT_KEEP(section_) [[gnu::section(section_), gnu::used, gnu::retain]] static constinit

#define REFLECT_PASS(a, i) \
  static_cast<decltype(a)&&>(*static_cast<std::remove_reference_t<decltype(a)>*>(a_[i]))
#define REFLECT_HANDED(a, i) ::reflect::PassedArgument<decltype(a)>
#define REFLECT_TYPE(a, i) &::reflect::TypeOf<decltype(a)>::type

#define REFLECT_METHOD(C, Name, Self, isStatic, ...)                                                   \
  using Result_ = decltype(C::Name(__VA_ARGS__));                                                      \
  static constexpr const ::reflect::Type* types_[] = {&::reflect::TypeOf<Result_>::type __VA_OPT__(, ) \
                                                          REFLECT_FEW(REFLECT_TYPE, __VA_ARGS__)};     \
  static constinit ::reflect::Method method_{                                                          \
      &typeid(C),                                                                                      \
      #Name,                                                                                           \
      types_,                                                                                          \
      []([[maybe_unused]] Object* o_, [[maybe_unused]] void** a_, [[maybe_unused]] void* r_)           \
          __attribute__((cold, no_sanitize("address", "undefined"))) {                                 \
            static_cast<void>(                                                                         \
                (Self C::Name(REFLECT_FEW(REFLECT_PASS, __VA_ARGS__)), ::reflect::ResultWriter{r_}));  \
          },                                                                                           \
      static_cast<std::uint8_t>(std::size(types_) - 1),                                                \
      isStatic,                                                                                        \
      false,                                                                                           \
      false,                                                                                           \
      #__VA_ARGS__};                                                                                   \
  REFLECT_KEEP("scripted_methods")::reflect::Method* const entry_ = &method_

#define REFLECT_REPLACEMENT(self, ...)                                                     \
  ::reflect::Replacement<Result_ __VA_OPT__(, ) REFLECT_FEW(REFLECT_HANDED, __VA_ARGS__)>( \
      method_, self __VA_OPT__(, ) __VA_ARGS__)

#define SCRIPTED(C, Name, ...)                                         \
  REFLECT_METHOD(C, Name, static_cast<C*>(o_)->, false, __VA_ARGS__);  \
  if (method_.replaced && method_.ShouldRunReplacement()) [[unlikely]] \
  return REFLECT_REPLACEMENT(static_cast<const Object*>(this), __VA_ARGS__)

#define SCRIPTED_STATIC(C, Name, ...)                                  \
  REFLECT_METHOD(C, Name, , true, __VA_ARGS__);                        \
  if (method_.replaced && method_.ShouldRunReplacement()) [[unlikely]] \
  return REFLECT_REPLACEMENT(nullptr, __VA_ARGS__)

#define SCRIPTED_ROUTINE(C, Name, ...)                                                   \
  REFLECT_METHOD(C, Name, static_cast<C*>(o_)->, false, __VA_ARGS__);                    \
  if (method_.replaced && !Routines::IsRunningBodyOf(&method_)) [[unlikely]] {           \
    Routine steps_ = REFLECT_REPLACEMENT(static_cast<const Object*>(this), __VA_ARGS__); \
    co_await steps_;                                                                     \
    co_return;                                                                           \
  }                                                                                      \
  static_assert(true)

#define CLASS(C, Base) REFLECT_CLASS(C, Base, REFLECT_JOIN(class_, __COUNTER__))
#define REFLECT_CLASS(C, Base, id)                                                                          \
  static constinit const ::reflect::ClassEntry id{&typeid(C), &typeid(Base), ::reflect::Creator<C, Base>(), \
                                                  ::reflect::SingletonGetter<C>(),                          \
                                                  std::is_base_of_v<Object, C>};                            \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(id, _entry) = &id
// A record without a base: FIELDS is enough unless scripts create it. With SCRIPTED methods it derives from
// Object, but is still held by shared_ptr.
#define RECORD(C) CLASS(C, void)

// CONSTRUCTOR(RingItem, Node*) lets scripts call RingItem(node). Returns a shared record.
#define CONSTRUCTOR(C, ...) REFLECT_CONSTRUCTOR(C, REFLECT_JOIN(constructor_, __COUNTER__), __VA_ARGS__)
#define REFLECT_CONSTRUCTOR(C, id, ...)                                                                   \
  using REFLECT_JOIN(id, _bound) = ::reflect::Bound<&::reflect::Construct<C __VA_OPT__(, ) __VA_ARGS__>>; \
  static constinit ::reflect::Method id{&typeid(C),                                                       \
                                        ::reflect::kConstructor,                                          \
                                        REFLECT_JOIN(id, _bound)::types,                                  \
                                        &REFLECT_JOIN(id, _bound)::Call,                                  \
                                        std::size(REFLECT_JOIN(id, _bound)::types) - 1,                   \
                                        true,                                                             \
                                        false,                                                            \
                                        true};                                                            \
  REFLECT_KEEP("scripted_methods")::reflect::Method* const REFLECT_JOIN(id, _entry) = &id

// Calls by name and from scripts throw if an object or record is nil, unless the parameter is listed:
// MAY_BE_NONE(PrefabManager, Load, parent). Parameters of METHODS are numbered from 1, the result is 0. For
// fields that scripts may set to nil: MAY_BE_NONE(Role, mMount).
#define MAY_BE_NONE(C, Name, ...) REFLECT_REMARK(MayBeNone, C, #Name, #__VA_ARGS__)
// Makes an enumeration a type of its own in scripts, not a number, so that overloads can tell it apart.
#define DISTINCT(E) REFLECT_REMARK(Distinct, E, "", "")
// The name of a class in scripts, if it is not the C++ name.
#define KNOWN_AS(C, name) REFLECT_REMARK(KnownAs, C, name, "")
#define REFLECT_REMARK(...) REFLECT_REMARK_(REFLECT_JOIN(remark_, __COUNTER__), __VA_ARGS__)
#define REFLECT_REMARK_(id, kind, C, name, parameters)                                           \
  static constinit const ::reflect::Annotation id{::reflect::Annotation::kind, &typeid(C), name, \
                                                  parameters};                                   \
  REFLECT_KEEP("scripted_remarks") const ::reflect::Annotation* const REFLECT_JOIN(id, _entry) = &id

#define REFLECT_FIELD(a, i)                                                                             \
  [] {                                                                                                  \
    if constexpr (std::is_member_pointer_v<decltype(&C_::a)>)                                           \
      return ::reflect::Field{#a, &::reflect::TypeOf<decltype(C_::a)>::type, __builtin_offsetof(C_, a), \
                              nullptr, std::is_const_v<decltype(C_::a)>};                               \
    else                                                                                                \
      return ::reflect::Field{#a, &::reflect::TypeOf<decltype(C_::a)>::type, 0,                         \
                              const_cast<std::remove_const_t<decltype(C_::a)>*>(&C_::a),                \
                              std::is_const_v<decltype(C_::a)>};                                        \
  }()
#define FIELDS(C, ...) REFLECT_FIELDS(C, REFLECT_JOIN(fields_, __COUNTER__), __VA_ARGS__)
#define REFLECT_FIELDS(C, id, ...)                                                                    \
  namespace { /* another source may count to the same name */                                         \
  template <class C_>                                                                                 \
  struct REFLECT_JOIN(id, _list) {                                                                    \
    static constexpr ::reflect::Field fields[] = {REFLECT_EACH(REFLECT_FIELD, __VA_ARGS__)};          \
  };                                                                                                  \
  }                                                                                                   \
  static constinit const ::reflect::ClassEntry id{&typeid(C),                                         \
                                                  nullptr,                                            \
                                                  nullptr,                                            \
                                                  nullptr,                                            \
                                                  false,                                              \
                                                  REFLECT_JOIN(id, _list) < C > ::fields,             \
                                                  std::size(REFLECT_JOIN(id, _list) < C > ::fields)}; \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(id, _entry) = &id

#define REFLECT_BOUND(a, i)                                                            \
  ::reflect::Method {                                                                  \
    &typeid(C_), #a, ::reflect::Bound<&C_::a>::types, &::reflect::Bound<&C_::a>::Call, \
        static_cast<std::uint8_t>(std::size(::reflect::Bound<&C_::a>::types) - 1),     \
        ::reflect::Bound<&C_::a>::isStatic, false, true                                \
  }
#define METHODS(C, ...) REFLECT_METHODS(C, REFLECT_JOIN(methods_, __COUNTER__), __VA_ARGS__)
#define REFLECT_METHODS(C, id, ...)                                                                    \
  namespace { /* another source may count to the same name */                                          \
  template <class C_>                                                                                  \
  struct REFLECT_JOIN(id, _list) {                                                                     \
    static constinit inline ::reflect::Method methods[] = {REFLECT_EACH(REFLECT_BOUND, __VA_ARGS__)};  \
  };                                                                                                   \
  }                                                                                                    \
  static constinit const ::reflect::ClassEntry id{&typeid(C),                                          \
                                                  nullptr,                                             \
                                                  nullptr,                                             \
                                                  nullptr,                                             \
                                                  false,                                               \
                                                  nullptr,                                             \
                                                  0,                                                   \
                                                  0,                                                   \
                                                  REFLECT_JOIN(id, _list) < C > ::methods,             \
                                                  std::size(REFLECT_JOIN(id, _list) < C > ::methods)}; \
  REFLECT_KEEP("scripted_classes") const ::reflect::ClassEntry* const REFLECT_JOIN(id, _entry) = &id
