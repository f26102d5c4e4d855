#include "server/core/database_copies.hpp"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <ctime>
#include <filesystem>

#include "server/core/days.hpp"
#include "server/core/every.hpp"

namespace fs = std::filesystem;

namespace Server {

namespace {

constexpr std::array kWeekdays{"sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"};

std::string TodaysCopy(const std::string& database) {
  const std::time_t now = Now();
  std::tm date{};
  localtime_r(&now, &date);
  return database + "." + kWeekdays.at(date.tm_wday);
}

std::string DamagedCopy(const std::string& database) { return database + ".damaged"; }

// Waits until the file is on the disk. Otherwise a power cut could leave the renamed copy empty.
void WaitForDisk(const std::string& file) {
  const int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  const bool isWritten = handle >= 0 && fsync(handle) == 0;
  if (handle >= 0) close(handle);
  if (!isWritten) throw std::runtime_error(file + " cannot be written");
}

// Makes `file` the newest copy by its modification time, even if the clock was ahead at an earlier copy.
void SetLatestFileTime(const std::string& file, const std::string& database) {
  const std::string before = DatabaseCopies::NewestCopy(database);
  if (!before.empty())
    fs::last_write_time(
        file, std::max(fs::last_write_time(file), fs::last_write_time(before) + std::chrono::seconds(1)));
}

struct LastCopy {
  int day = DayOf(Now());  // day of the latest copy; the store makes one at startup
};

void CopyAtMidnight(GameServer& server) {
  if (SetToToday(server.notes.Of<LastCopy>().day)) server.store.Copy();
}

constexpr double kLooksEvery = 5;  // seconds
const Handlers kCopies{OnServerStart([](GameServer& server) { Every(server, kLooksEvery, CopyAtMidnight); })};

}  // namespace

void DatabaseCopies::ReplaceCopy(const std::string& database, bool isSound,
                                 const std::function<void(const std::string& file)>& write) {
  const std::string fresh = database + ".copying";
  fs::remove(fresh);  // left by a killed server
  try {
    write(fresh);
    SetLatestFileTime(fresh, database);
    WaitForDisk(fresh);
    fs::rename(fresh, isSound ? TodaysCopy(database) : DamagedCopy(database));
  } catch (...) {
    std::error_code ignored;
    fs::remove(fresh, ignored);
    throw;
  }
}

std::string DatabaseCopies::NewestCopy(const std::string& database) {
  std::string newest;
  for (auto* day : kWeekdays)
    if (const std::string copy = database + "." + day;
        fs::exists(copy) && (newest.empty() || fs::last_write_time(copy) > fs::last_write_time(newest)))
      newest = copy;
  return newest;
}

std::string DatabaseCopies::HowToRestore(const std::string& database) {
  const std::string newest = NewestCopy(database);
  if (newest.empty()) return "";
  const std::string damaged = DamagedCopy(database);
  return Format(". Its newest copy is {1}: delete {0}-wal if it exists, and put the copy in the place of {0}",
                database, newest) +
         (fs::exists(damaged) ? Format(". {0} may be newer, but is damaged, too", damaged) : "");
}

}  // namespace Server
