#pragma once
#include <memory>

#include "engine/base/value.hpp"

// Holds a shared record, as Ref holds objects. False when empty, and then using it throws, since scripts may
// call anything at any time.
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
      ThrowNoObject(typeid(T));
    return *this->get();
  }
};

template <class T>
Held(std::shared_ptr<T>) -> Held<T>;

template <class T>
struct reflect::TypeOf<Held<T>> : reflect::TypeOf<std::shared_ptr<T>> {  // scripts may assign nil
  static constexpr Type type = [] {
    Type type = TypeOf<std::shared_ptr<T>>::type;
    type.isOptional = true;
    return type;
  }();
};
