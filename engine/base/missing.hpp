#pragma once
#include <string>

#include "engine/base/object.hpp"

// Logs names that were not found: texts, sprites, pictures, child nodes. Each is logged once, however often
// it is requested; the game goes on without it.
class Missing : public Object {
 public:
  static void Report(std::string kind, std::string name);  // logs "there is no sprite row in UI/a.atlas"
  static void Forget();                                    // lets each name be logged again
};
