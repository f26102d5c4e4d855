#pragma once
#include <string>

#include "engine/base/log.hpp"

// Where the game's log goes: what LogInfo, LogWarning and LogError say. Lines carry the time and the level; a
// background thread writes them to log.txt (when the build settings ask for it) and error.txt below the
// game's own folder. The values of passwords, keys and tokens never get in.
class Debugger {
 public:
  static void Start(std::string folder, bool writeNormalLog);  // old files go
  static void Stop();                                          // all lines are written when it returns

 private:
  static void Write(LogLevel level, std::string_view text);
};
