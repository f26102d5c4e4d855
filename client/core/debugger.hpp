#pragma once
#include <memory>
#include <string>

#include "engine/base/log.hpp"
#include "engine/base/value.hpp"

// The game's log. Lines carry the time and the level; a background thread writes them to log.txt (when the
// build settings ask for it) and error.txt below the game's own folder. Any thread may call, no call fails,
// and the values of passwords, keys and tokens never get in.
class Debugger : public Object {
 public:
  static void Start(std::string folder, bool writeNormalLog);  // old files go
  static void Stop();                                          // all lines are written when it returns

  static void Log(std::string text);
  static void LogWarning(std::string text);
  static void LogError(std::string text);
  static void LogException(const std::exception& exception);
  template <class... A>
  static void Log(std::string_view format, A&&... arguments) {
    Log(Format(format, std::forward<A>(arguments)...));
  }
  template <class... A>
  static void LogWarning(std::string_view format, A&&... arguments) {
    LogWarning(Format(format, std::forward<A>(arguments)...));
  }

 private:
  static void Write(LogLevel level, std::string_view text);
};
