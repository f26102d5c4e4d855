/*
 * Passes each line to the watcher, if one is set, then to the game's sink or else to stderr. One
 * mutex guards both functions, so threads may write while another replaces them.
 */
#include "engine/base/log.hpp"

#include <cstdio>
#include <exception>
#include <mutex>

#include "engine/base/log_watch.hpp"
#include "engine/base/signs.hpp"

namespace {

std::mutex mutex;
LogSink& Sink() {
  static LogSink sink;
  return sink;
}

LogSink watch;

}  // namespace

void WatchLog(LogSink watcher) {
  std::scoped_lock lock(mutex);
  watch = std::move(watcher);
}

void WriteLog(LogLevel level, std::string_view text) {
  LogSink sink;
  {
    std::scoped_lock lock(mutex);
    // Copied so that the sink runs after the lock is released and may itself log or call
    // SetLogSink.
    sink = Sink();
    if (watch) watch(level, text);
  }
  if (sink) return sink(level, text);
  // Indexed by LogLevel, so the order must match the enumeration.
  constexpr const char* kNames[] = {"", "warning: ", "error: ", "exception: ", "assertion: "};
  std::fprintf(stderr, "%s%s\n", kNames[static_cast<int>(level)], WithoutControlCharacters(text).c_str());
}

LogSink SetLogSink(LogSink sink) {
  std::scoped_lock lock(mutex);
  return std::exchange(Sink(), std::move(sink));
}

void RunGuarded(std::string_view place, const std::function<void()>& handler) {
  try {
    handler();
  } catch (const std::exception& error) {
    WriteLog(LogLevel::Exception, std::string(place) + ": " + error.what());
  }
}
