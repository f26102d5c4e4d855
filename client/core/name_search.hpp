#pragma once
#include "engine/common.hpp"

// Whether a name has what somebody looks for, in small or capital letters of any alphabet.
class NameSearch : public Object {
 public:
  static bool Finds(std::string name, std::string wanted);
};
