/*
 * Makes a GoogleTest test fail when it logs an error it did not expect. A listener empties the
 * lists and starts watching the log before a test, and afterwards reports the collected lines that
 * contain none of the texts given to ExpectErrors.
 */
#include "tests/errors.hpp"

#include <gtest/gtest.h>

#include "engine/base/log_watch.hpp"
#include "engine/base/missing.hpp"

namespace {

std::mutex mutex;  // guards the lists below, as any thread may log
std::vector<std::string> errors, expected;

class LogErrorListener : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    Missing::Forget();
    errors.clear();
    expected.clear();
    WatchLog([](LogLevel level, std::string_view line) {
      std::scoped_lock lock(mutex);
      if (level >= LogLevel::Error) errors.emplace_back(line);
    });
  }
  void OnTestEnd(const testing::TestInfo&) override {
    WatchLog(nullptr);
    for (auto& line : UnexpectedErrors()) ADD_FAILURE() << "in the log: " << line;
  }
};

// Runs during static initialisation, before any test starts; GoogleTest then owns the listener and
// deletes it.
[[maybe_unused]] const bool added =
    (testing::UnitTest::GetInstance()->listeners().Append(new LogErrorListener), true);

}  // namespace

void ExpectErrors(std::string containing) {
  std::scoped_lock lock(mutex);
  expected.push_back(std::move(containing));
}

std::vector<std::string> UnexpectedErrors() {
  std::scoped_lock lock(mutex);
  std::vector<std::string> found;
  // A line logged repeatedly is reported once.
  for (auto& line : errors)
    if (std::ranges::none_of(expected, [&](auto& part) { return line.find(part) != line.npos; }) &&
        std::ranges::find(found, line) == found.end())
      found.push_back(line);
  return found;
}
