#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <tuple>
#include <vector>

#include "engine/base/log.hpp"
#include "engine/base/value.hpp"

template <class>
class Callback;

// Callbacks are equal if object and method are, or if they hold the same script function; a lambda equals
// only its copies. Does nothing once its object is gone.
template <class R, class... A>
class Callback<R(A...)> {
  using Method = R (Object::*)(A...);
  using Function = std::function<R(A...)>;

 public:
  Callback() = default;
  Callback(std::nullptr_t) {}
  template <class Target, class Owner>
    requires std::is_base_of_v<Owner, Target>
  Callback(Target* object, R (Owner::*method)(A...))
      : target(object), method(static_cast<Method>(static_cast<R (Target::*)(A...)>(method))) {}
  template <class F>
    requires(std::is_invocable_r_v<R, F&, A...> && !std::is_same_v<std::remove_cvref_t<F>, Callback>)
  Callback(F function) : free(std::make_shared<Function>(std::move(function))) {}
  // For a lambda that captures `this`.
  template <class F>
    requires std::is_invocable_r_v<R, F&, A...>
  Callback(Object* owner, F function)
      : target(owner), free(std::make_shared<Function>(std::move(function))) {}
  Callback(std::shared_ptr<ScriptFunction> function)
      : free(function ? std::make_shared<Function>([function](A... a) -> R {
          const Value list[sizeof...(A) + 1] = {Value(std::remove_cvref_t<A>(a))...};
          Value result = function->Call(list, sizeof...(A));
          if constexpr (!std::is_void_v<R>) return result.IsNone() ? R() : result.To<R>();
        })
                      : nullptr),
        script(function.get()) {}

  explicit operator bool() const { return target || (free && !target.handle()); }
  bool operator==(const Callback& other) const {
    if (script || other.script) return script == other.script;
    return target == other.target && method == other.method && free == other.free;
  }
  bool Targets(const Object* object) const { return object && target.handle() == object->handle; }

  R operator()(A... a) const {
    Object* const object = target.get();
    if (!object && target.handle()) return R();
    if (free) {
      auto running = free;  // the call may reset `free`
      return (*running)(std::forward<A>(a)...);
    }
    if (object) return (object->*method)(std::forward<A>(a)...);
    return R();
  }

 private:
  Ref<Object> target;
  Method method = nullptr;
  std::shared_ptr<Function> free;
  const ScriptFunction* script = nullptr;
};

// Callbacks that are run together. The list may change while it runs.
template <class... A>
class CallbackList {
 public:
  using Item = Callback<void(A...)>;
  void Add(Item item) {
    if (std::find(items.begin(), items.end(), item) == items.end()) items.push_back(std::move(item));
  }
  void Remove(const Item& item) { std::erase(items, item); }
  void Set(Item item) { items.assign(1, std::move(item)); }
  void Clear() { items.clear(); }
  std::size_t size() const { return items.size(); }
  bool Valid() const {
    return std::any_of(items.begin(), items.end(), [](const Item& item) { return static_cast<bool>(item); });
  }
  // An exception ends only the callback that threw it.
  void Run(std::string_view place, A... a) const {
    auto running = items;
    for (auto& item : running)
      if (std::find(items.begin(), items.end(), item) != items.end()) RunGuarded(place, [&] { item(a...); });
  }

 private:
  std::vector<Item> items;
};

template <class R, class... A>
struct reflect::TypeOf<Callback<R(A...)>> {
  using T = Callback<R(A...)>;
  static Value Load(const void* p) {
    const T& callback = *static_cast<const T*>(p);
    return callback ? FromBox(&type, std::make_shared<T>(callback)) : Value();
  }
  static T Get(const Value& v) {
    if (v.IsNone()) return {};
    if (auto function = ToFunction(v)) return function;
    return *static_cast<T*>(ToBox(v, typeid(T)).get());
  }
  static void Make(void* p, const Value& v) { new (p) T(Get(v)); }
  static void Destroy(void* p) { static_cast<T*>(p)->~T(); }
  static void Assign(void* p, const Value& v) { *static_cast<T*>(p) = Get(v); }
  static Value Call(const void* p, const Value* arguments, std::size_t count) {
    if (count < sizeof...(A)) throw std::runtime_error("too few arguments for a callback");
    return [&]<std::size_t... I>(std::index_sequence<I...>) -> Value {
      std::tuple<std::remove_cvref_t<A>...> values(arguments[I].template To<std::remove_cvref_t<A>>()...);
      const T& callback = *static_cast<const T*>(p);
      if constexpr (std::is_void_v<R>)
        return callback(static_cast<A>(std::get<I>(values))...), Value();
      else
        return Value(callback(static_cast<A>(std::get<I>(values))...));
    }(std::index_sequence_for<A...>());
  }
  static constexpr Type type{Kind::Function, false,   sizeof(T), &typeid(T), &Load,   &Make,   &Destroy,
                             &Assign,        nullptr, nullptr,   nullptr,    nullptr, nullptr, &Call};
};

// In scripts: `onMove:Add(f)` and `onMove:Remove(f)`.
template <class... A>
struct reflect::TypeOf<CallbackList<A...>> {
  using T = CallbackList<A...>;
  using Item = typename T::Item;
  static Value Load(const void* p) { return FromBox(&type, std::make_shared<T>(*static_cast<const T*>(p))); }
  static void Assign(void* p, const Value& v) { *static_cast<T*>(p) = v.As<T>(); }
  static constexpr ListOps ops{
      .size = [](const void* p) { return static_cast<const T*>(p)->size(); },
      .add = [](void* p, const Value& v) { static_cast<T*>(p)->Add(v.To<Item>()); },
      .removeItem = [](void* p, const Value& v) { static_cast<T*>(p)->Remove(v.To<Item>()); }};
  static constexpr Type type{
      .kind = Kind::List, .id = &typeid(T), .load = &Load, .assign = &Assign, .list = &ops};
};
