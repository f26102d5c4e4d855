#pragma once
#include <stdexcept>
#include <string>

#include "engine/base/value.hpp"

std::string& LatestLookupError();  // error text of the latest failed look-up
void Miss(const std::string& kind, const std::string& path, const std::string& owner);

// A look-up's result. Dereferencing none throws an error with the missing path.
template <class T>
class Found : public Maybe<T> {
 public:
  using Maybe<T>::Maybe;
  T* operator->() const {
    if (!*this) throw std::runtime_error(LatestLookupError());
    return this->get();
  }
  T& operator*() const { return *operator->(); }
};

template <class T>
struct reflect::TypeOf<Found<T>> : reflect::ObjectType<Found<T>, T> {};
