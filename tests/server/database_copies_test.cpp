#include "server/core/database_copies.hpp"

#include <filesystem>

#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "server/core/days.hpp"
#include "tests/server/guest.hpp"

namespace fs = std::filesystem;
using namespace Server;

namespace {

struct DatabaseCopiesTest : testing::Test {
  ~DatabaseCopiesTest() override { Time::UseSystemClock(); }
  std::string WhyItDoesNotStart() const {
    try {
      const GameServer server({.database = file});
      return "";
    } catch (const std::exception& error) {
      return error.what();
    }
  }
  void Damage() const {  // except the first page, which lists the tables
    constexpr std::size_t kPage = 4096;
    std::string bytes = *Files::Read(file);
    std::fill(bytes.begin() + kPage, bytes.end(), 'x');
    Files::Write(file, bytes);
  }
  const std::string file = Device::persistentPath + "/copied.db";
};

}  // namespace

TEST_F(DatabaseCopiesTest, ADamagedTownIsRestoredFromItsNewestCopy) {
  Time::Turn(0);
  {
    GameServer server({.database = file});
    const Guest ada(server, "Ada");
  }
  EXPECT_TRUE(DatabaseCopies::NewestCopy(file).empty()) << "there was nothing to copy yet";
  std::set<std::string> copies;
  {
    GameServer server({.database = file});
    copies.insert(DatabaseCopies::NewestCopy(file));
    fs::last_write_time(*copies.begin(), fs::file_time_type::clock::now() + std::chrono::hours(240));
    const Guest ben(server, "Ben");
    Time::Turn(kDay);
    server.Do([] {});
    copies.insert(DatabaseCopies::NewestCopy(file));
    const Guest cleo(server, "Cleo");
  }
  ASSERT_EQ(copies.size(), 2u) << "one for each weekday, and the last is the newest whatever the clock was";
  for (auto& copy : copies)
    EXPECT_EQ(fs::status(copy).permissions(), fs::perms::owner_read | fs::perms::owner_write) << copy;

  Damage();
  const std::string why = WhyItDoesNotStart(), newest = DatabaseCopies::NewestCopy(file);
  for (auto& part : {std::string("malformed"), newest, file + "-wal"})
    EXPECT_NE(why.find(part), why.npos) << why;
  EXPECT_EQ(newest, *std::ranges::find(copies, newest)) << "a damaged town is not copied";
  fs::remove(file + "-wal");
  fs::rename(newest, file);
  GameServer server({.database = file});
  server.Do([&] {
    for (auto* nick : {"Ada", "Ben"}) EXPECT_TRUE(Players::Find(server, nick)) << nick;
    EXPECT_FALSE(Players::Find(server, "Cleo")) << "she came after the copy";
  });
}

// New data would replace the copy at the next start.
TEST_F(DatabaseCopiesTest, ALostTownIsRestoredAndNotBegunAnew) {
  {
    GameServer server({.database = file});
    const Guest ada(server, "Ada");
  }
  ASSERT_EQ(WhyItDoesNotStart(), "");
  const std::string copy = DatabaseCopies::NewestCopy(file), kept = *Files::Read(copy);
  for (const bool isEmpty : {true, false}) {
    fs::remove(file);
    if (isEmpty) Files::Write(file, "");
    for (int start = 0; start < 2; ++start)
      EXPECT_NE(WhyItDoesNotStart().find(copy), std::string::npos) << "empty: " << isEmpty;
  }
  EXPECT_EQ(Files::Read(copy), kept);
  for (auto& each : {file, copy}) fs::remove(each);
  EXPECT_EQ(WhyItDoesNotStart(), "") << "a new town";
}
