#pragma once
#include <memory>

#include "engine/base/value.hpp"

// What a window, a cell or a component keeps of records: to them what Ref is to objects. False when there is
// none, and using it then throws. Scripts call any method at any time, also before there is a record.
template <class T>
class Held : public std::shared_ptr<T> {
 public:
  Held() = default;
  Held(std::nullptr_t) {}
  template <class Derived>
    requires std::is_convertible_v<Derived*, T*>
  Held(std::shared_ptr<Derived> record) : std::shared_ptr<T>(std::move(record)) {}

  T* operator->() const { return std::addressof(**this); }
  T& operator*() const {
    if (!*this) [[unlikely]]
      ThereIsNo(typeid(T));
    return *this->get();
  }
};

template <class T>
Held(std::shared_ptr<T>) -> Held<T>;

template <class T>
struct reflect::TypeOf<Held<T>> : reflect::TypeOf<std::shared_ptr<T>> {  // so scripts may empty it
  static constexpr Type type = [] {
    Type type = TypeOf<std::shared_ptr<T>>::type;
    type.isOptional = true;
    return type;
  }();
};
