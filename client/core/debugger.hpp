#pragma once
#include <string>

#include "engine/base/log.hpp"

// The sink of LogInfo, LogWarning and LogError. Adds time and level; background threads write log.txt (if the
// build settings ask for it) and error.txt in `folder`. Removes the values of passwords, keys and tokens.
class Debugger {
 public:
  static void Start(std::string folder, bool writeNormalLog);  // deletes the previous logs
  static void Stop();                                          // returns once all lines are written

 private:
  static void Write(LogLevel level, std::string_view text);
};
