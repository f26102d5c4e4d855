/*
 * Receives log messages from the engine and from scripts, adds a prefix and hands the finished
 * lines to one writer per log file. Each writer collects lines in memory and appends them to its
 * file on its own thread, so that logging does not wait for the disk. The mutex at namespace level
 * guards the two writers and the set of printed errors; each writer has another for its lines.
 */
#include "client/core/debugger.hpp"

#include <condition_variable>
#include <cstdio>
#include <deque>
#include <mutex>
#include <set>
#include <thread>

#include "engine/base/calendar.hpp"
#include "engine/base/reflect.hpp"
#include "engine/base/signs.hpp"
#include "engine/base/text.hpp"
#include "engine/base/time.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"

namespace {

// The log for scripts: any value, or a format with up to four. Not replaceable, since any thread may log.
struct ScriptLog {
  static void Log(Value text, Value a, Value b, Value c, Value d) {
    WriteLog(LogLevel::Log, FormatMessage(text, a, b, c, d));
  }
  static void LogWarning(Value text, Value a, Value b, Value c, Value d) {
    WriteLog(LogLevel::Warning, FormatMessage(text, a, b, c, d));
  }
  static void LogError(Value text, Value a, Value b, Value c, Value d) {
    WriteLog(LogLevel::Error, FormatMessage(text, a, b, c, d));
  }
  static void LogException(Value text) { WriteLog(LogLevel::Exception, text.Text()); }

  static std::string FormatMessage(const Value& text, const Value& a, const Value& b, const Value& c,
                                   const Value& d) {
    // Without a first argument the text is not treated as a format, so braces in it do no harm.
    return a.IsNone() ? text.Text() : Format(text.Text(), a.Text(), b.Text(), c.Text(), d.Text());
  }
};
KNOWN_AS(ScriptLog, "Debugger");
METHODS(ScriptLog, Log, LogWarning, LogError, LogException);

class LogWriter {  // one file and the thread that fills it
 public:
  explicit LogWriter(std::string file) : path(std::move(file)), thread([this] { Run(); }) {}
  ~LogWriter() {
    {
      std::scoped_lock lock(mutex);
      // Set under the lock, or the thread could miss it between testing the condition and falling
      // asleep.
      ending = true;
    }
    wake.notify_one();
    thread.join();
  }
  void Add(std::string line) {
    {
      std::scoped_lock lock(mutex);
      lines += line;
      lines += '\n';
    }
    wake.notify_one();
  }

 private:
  void Run() {
    std::unique_lock lock(mutex);
    // Goes on after `ending` until the lines are used up, so that what was added before the
    // destructor is still written.
    while (!ending || !lines.empty()) {
      wake.wait(lock, [&] { return ending || !lines.empty(); });
      std::string batch = std::exchange(lines, {});
      // Add can go on collecting lines during the slow write.
      lock.unlock();
      try {
        if (!batch.empty()) Files::Append(path, batch);
      } catch (const std::exception&) {  // a full disk must not stop the game, and cannot be logged
      }
      lock.lock();
    }
  }
  const std::string path;
  std::mutex mutex;
  std::condition_variable wake;
  std::string lines;
  bool ending = false;
  // Declared last: Run starts at once and uses the members above, which must exist by then.
  std::thread thread;
};

std::mutex mutex;
std::unique_ptr<LogWriter> normal, errors;

std::set<std::size_t> said;  // kinds of errors already printed

// Errors that differ only in numbers and URLs are printed once: an unreachable server fails for every file.
bool IsNewError(std::string_view text) {
  // The caller must hold the mutex that guards `said`. "Code 404" and "Code 500" both yield the
  // kind of "Code".
  std::string kind;
  for (const std::string_view word : Words(text)) {
    if (word.find("://") == word.npos)
      std::ranges::copy_if(word, std::back_inserter(kind), [](char c) { return c < '0' || c > '9'; });
  }
  return said.insert(std::hash<std::string>()(kind)).second;
}

std::string LogPrefix(LogLevel level) {
  // Indexed by the level's number, so the order must follow LogLevel.
  constexpr const char* kNames[] = {"log", "warning", "error", "exception", "assertion"};
  std::int64_t now = Time::Utc();
  return Format("{0}.{1:000} {2}: ", Date::Local(now).Text("yyyy-MM-dd HH:mm:ss"), now % 1000,
                kNames[static_cast<int>(level)]);
}

}  // namespace

void Debugger::Start(std::string folder, bool writeNormalLog) {
  // The previous writers must finish before their files are deleted, or they could create them
  // again.
  Stop();
  Files::MakeFolder(folder);
  for (const char* name : {"log.txt", "error.txt"}) Files::Delete(Files::Join(folder, name));
  {
    std::scoped_lock lock(mutex);
    said.clear();
    if (writeNormalLog) normal = std::make_unique<LogWriter>(Files::Join(folder, "log.txt"));
    errors = std::make_unique<LogWriter>(Files::Join(folder, "error.txt"));
  }
  SetLogSink(Write);
}

void Debugger::Stop() {
  SetLogSink(nullptr);
  // Declared before the lock and so destroyed after it is released: the writers' destructors wait
  // for the disk, and a Write on another thread should not wait with them.
  std::unique_ptr<LogWriter> endingNormal, endingErrors;
  std::scoped_lock lock(mutex);
  endingNormal = std::move(normal);
  endingErrors = std::move(errors);
}

void Debugger::Write(LogLevel level, std::string_view text) {
  std::string line = LogPrefix(level) + WithoutControlCharacters(WithoutSecrets(text));
  bool isError = level >= LogLevel::Error;
  std::scoped_lock lock(mutex);
  // With the normal log on, every message is printed; otherwise only errors of a new kind are. The
  // file of errors gets the repeated ones too.
  if (normal || (isError && IsNewError(text))) std::fprintf(stderr, "%s\n", line.c_str());
  if (normal) normal->Add(line);
  if (errors && isError) errors->Add(line);
}
