#pragma once
#include <stdexcept>
#include <string>

#include "engine/base/value.hpp"

std::string& LatestMiss();  // the text of the latest look-up that found nothing
void Miss(const std::string& kind, const std::string& path, const std::string& owner);

// What a look-up in a template gave: a pointer that throws, and names what is missing, when there was
// nothing.
template <class T>
class Found {
 public:
  Found(T* object = nullptr) : object(object) {}
  T* get() const { return object; }
  operator T*() const { return object; }
  template <class Base>
    requires std::is_convertible_v<T*, Base*>
  operator Ref<Base>() const {
    return Ref<Base>(object);
  }
  T* operator->() const {
    if (!object) throw std::runtime_error(LatestMiss());
    return object;
  }
  T& operator*() const { return *operator->(); }

 private:
  T* object;
};

template <class T>
struct reflect::TypeOf<Found<T>> : reflect::ObjectType<Found<T>, T> {};
