#pragma once
#include "engine/base/value.hpp"

// Operations and fields of rooms above this one, reached by name as scripts reach them:
//
//   Elsewhere::Call("PetManager.petInfoReq");
//   Elsewhere::Get<int>("sdkhelper._age", 0);
//
// A class that nobody has is no error: the game runs without it, and the answer is the neutral one. A class
// that is there and cannot answer is one.
class Elsewhere {
 public:
  // Calls the operation, or reads the field of that name.
  static Value Call(std::string_view name, const std::vector<Value>& arguments = {});
  template <class T>
  static T Get(std::string_view name, T otherwise, const std::vector<Value>& arguments = {}) {
    Value value = Call(name, arguments);
    return value.IsNone() ? otherwise : value.To<T>();
  }
  static void Set(std::string_view field, const Value& value);
};
