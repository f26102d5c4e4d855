#pragma once
#include <cstdint>
#include <functional>
#include <stdexcept>
#include <type_traits>
#include <typeinfo>

class Object;

// The place of an object in the table of living objects. Ids are never used again.
struct Handle {
  std::uint32_t slot = 0, id = 0;
  bool operator==(const Handle&) const = default;
  explicit operator bool() const { return id != 0; }
  static Object* Find(Handle handle);  // none once the object has ended; callable from any thread
};

// Whatever a script, a callback or a Ref can point at.
class Object {
 public:
  Object();
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object();

  virtual void OnDestroy() {}
  virtual void End() { OnDestroy(); }  // what ends with the object; nodes and components do more
  int Id() const { return static_cast<int>(handle.id); }

  const Handle handle;
};

struct DeadReference : std::runtime_error {
  explicit DeadReference(const char* text = "the object is gone") : runtime_error(text) {}
};
[[noreturn]] void ThereIsNo(const std::type_info& type);  // throws a DeadReference that names it

// What a look-up gives that may find nothing: a plain pointer to whoever asks, and going on from none throws.
template <class T>
class Maybe {
 public:
  Maybe(T* object = nullptr) : object(object) {}
  T* get() const { return object; }
  operator T*() const { return object; }
  T* operator->() const {
    if (!object) [[unlikely]]
      ThereIsNo(typeid(T));
    return object;
  }
  T& operator*() const { return *operator->(); }

 private:
  T* object;
};

// Eight bytes, copied like a number: false once the object has ended, and using it then throws.
template <class T>
class Ref {
 public:
  using Target = T;
  Ref() = default;
  Ref(std::nullptr_t) {}
  Ref(T* object) : place(object ? static_cast<const Object*>(object)->handle : Handle{}) {}
  template <class Derived>
    requires std::is_convertible_v<Derived*, T*>
  Ref(const Maybe<Derived>& found) : Ref(found.get()) {}
  template <class Derived>
    requires std::is_convertible_v<Derived*, T*>
  Ref(const Ref<Derived>& other) : place(other.handle()) {}

  T* get() const { return static_cast<T*>(Handle::Find(place)); }
  explicit operator bool() const { return Handle::Find(place) != nullptr; }
  T* operator->() const {
    if (T* object = get()) return object;
    ThereIsNo(typeid(T));
  }
  T& operator*() const { return *operator->(); }
  Handle handle() const { return place; }
  bool operator==(const Ref&) const = default;

 private:
  Handle place;
};

// Ends an object before the next picture, so that the step in which it asks for its own end runs through.
void Destroy(Object* object);
template <class T>
void Destroy(const Ref<T>& object) {
  Destroy(static_cast<Object*>(object.get()));
}
// Ends an object at once. Its memory stays until FinishDestroyed.
void DestroyNow(Object* object);
// Ends what asked for it and frees what has ended.
void FinishDestroyed();
// Called for each object that is destroyed: routines and delayed calls stop with their owner.
void WhenDestroyed(std::function<void(Object*)> stop);
// A record is not destroyed: it ends with its last holder, on any thread. FinishDestroyed tells of each
// watched object that has ended.
void WatchEnd(const Object* object);
void WhenWatchedEnds(std::function<void(int id)> forget);

template <class T>
struct std::hash<Ref<T>> {
  std::size_t operator()(const Ref<T>& r) const noexcept { return r.handle().id; }
};
