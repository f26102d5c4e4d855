#pragma once
// The engine's log. Writes to stderr until the game sets its own sink.
#include <functional>
#include <string>
#include <string_view>

enum class LogLevel { Log, Warning, Error, Exception, Assert };

// Thread-safe.
void WriteLog(LogLevel level, std::string_view text);
inline void LogInfo(std::string_view text) { WriteLog(LogLevel::Log, text); }
inline void LogWarning(std::string_view text) { WriteLog(LogLevel::Warning, text); }
inline void LogError(std::string_view text) { WriteLog(LogLevel::Error, text); }

using LogSink = std::function<void(LogLevel, std::string_view)>;
LogSink SetLogSink(LogSink sink);  // returns the old sink

// Runs a handler and logs its exception, if any, with `place`.
void RunGuarded(std::string_view place, const std::function<void()>& handler);
