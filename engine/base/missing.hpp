#pragma once
#include <string>

#include "engine/base/object.hpp"

// What is asked for by name and is not there: a text, a sprite, a picture, a child. Each is one error in the
// log, however often it is asked for; the game goes on without it.
class Missing : public Object {
 public:
  static void Report(std::string kind, std::string name);  // "there is no sprite row in UI/shared.atlas"
  static void Forget();                                    // all may be told again
};
