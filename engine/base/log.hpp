#pragma once
// The engine's log line. The game's own log takes the lines over when it starts.
#include <functional>
#include <string>
#include <string_view>

enum class LogLevel { Log, Warning, Error, Exception, Assert };

// Callable from any thread.
void WriteLog(LogLevel level, std::string_view text);
inline void LogInfo(std::string_view text) { WriteLog(LogLevel::Log, text); }
inline void LogWarning(std::string_view text) { WriteLog(LogLevel::Warning, text); }
inline void LogError(std::string_view text) { WriteLog(LogLevel::Error, text); }

using LogSink = std::function<void(LogLevel, std::string_view)>;
LogSink SetLogSink(LogSink sink);  // gives the former one

// Runs a handler whose failure must end nothing but itself. The log line names the place.
void Guarded(std::string_view place, const std::function<void()>& handler);
