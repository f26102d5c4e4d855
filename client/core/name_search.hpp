#pragma once
#include "engine/common.hpp"

// Searches names, ignoring case in any alphabet.
class NameSearch : public Object {
 public:
  static bool Finds(std::string name, std::string wanted);
};
