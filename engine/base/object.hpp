#pragma once
#include <cstdint>
#include <functional>
#include <stdexcept>
#include <type_traits>
#include <typeinfo>

class Object;

// An object's slot in the table of living objects. Ids are never reused.
struct Handle {
  std::uint32_t slot = 0, id = 0;
  bool operator==(const Handle&) const = default;
  explicit operator bool() const { return id != 0; }
  static Object* Find(Handle handle);  // null once the object is destroyed; thread-safe
};

// Base class for targets of scripts, callbacks and Refs.
class Object {
 public:
  Object();
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object();

  virtual void OnDestroy() {}
  virtual void End() { OnDestroy(); }  // runs on destruction; some classes override it
  int Id() const { return static_cast<int>(handle.id); }

  const Handle handle;
};

struct DeadReference : std::runtime_error {
  explicit DeadReference(const char* text = "the object is gone") : runtime_error(text) {}
};
[[noreturn]] void ThrowNoObject(const std::type_info& type);  // throws a DeadReference that names `type`

// The result of a look-up that may fail: converts to a plain pointer, and throws if used when null.
template <class T>
class Maybe {
 public:
  Maybe(T* object = nullptr) : object(object) {}
  T* get() const { return object; }
  operator T*() const { return object; }
  T* operator->() const {
    if (!object) [[unlikely]]
      ThrowNoObject(typeid(T));
    return object;
  }
  T& operator*() const { return *operator->(); }

 private:
  T* object;
};

// A weak reference of eight bytes: false once the object is destroyed; then using it throws.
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
    ThrowNoObject(typeid(T));
  }
  T& operator*() const { return *operator->(); }
  Handle handle() const { return place; }
  bool operator==(const Ref&) const = default;

 private:
  Handle place;
};

// Destroys an object before the next frame is drawn, so that objects can destroy themselves.
void Destroy(Object* object);
template <class T>
void Destroy(const Ref<T>& object) {
  Destroy(static_cast<Object*>(object.get()));
}
// Destroys an object at once. FinishDestroyed frees its memory.
void DestroyNow(Object* object);
// Runs pending Destroy calls and frees the memory.
void FinishDestroyed();
// Adds a listener for destroyed objects. Routines use it to stop with their owner.
void WhenDestroyed(std::function<void(Object*)> stop);
// Records are not destroyed but end with their last shared_ptr, on any thread. FinishDestroyed reports the
// end of watched objects, also of records.
void WatchEnd(const Object* object);
void WhenWatchedEnds(std::function<void(int id)> forget);

template <class T>
struct std::hash<Ref<T>> {
  std::size_t operator()(const Ref<T>& r) const noexcept { return r.handle().id; }
};
