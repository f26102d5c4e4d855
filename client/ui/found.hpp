#pragma once
#include <stdexcept>
#include <string>

#include "engine/base/value.hpp"

std::string& LatestMiss();  // the text of the latest look-up that found nothing
void Miss(const std::string& kind, const std::string& path, const std::string& owner);

// What a look-up in a template gave. Going on from none names the path that is missing.
template <class T>
class Found : public Maybe<T> {
 public:
  using Maybe<T>::Maybe;
  T* operator->() const {
    if (!*this) throw std::runtime_error(LatestMiss());
    return this->get();
  }
  T& operator*() const { return *operator->(); }
};

template <class T>
struct reflect::TypeOf<Found<T>> : reflect::ObjectType<Found<T>, T> {};
