/*
 * Starts and stops servers on one database file and checks the copies kept beside it. The tests
 * fill a town in an inner scope, so that the server has closed the file before they damage, empty
 * or remove it. They then start again and compare the error text, the path of the newest copy and
 * its bytes with what they noted earlier.
 */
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
  // An ASSERT that fails leaves the test body early, so the clock is put back here and not at the
  // end of a test.
  ~DatabaseCopiesTest() override { Time::UseSystemClock(); }
  // Returns an empty string if the server starts. A successful call is also a complete start and
  // stop, and the tests below use it to have a copy made.
  std::string StartError() const {
    try {
      const GameServer server({.database = file});
      return "";
    } catch (const std::exception& error) {
      return error.what();
    }
  }
  void Damage() const {  // damages all pages but the first, which lists the tables
    std::string bytes = *Files::Read(file);
    std::fill(bytes.begin() + kPage, bytes.end(), 'x');
    Files::Write(file, bytes);
  }
  static constexpr std::size_t kPage = 4096;
  const std::string file = Device::persistentPath + "/copied.db";
};

}  // namespace

TEST_F(DatabaseCopiesTest, ADamagedDatabaseNamesItsNewestCopyForRestoring) {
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
    // 240 hours put the first copy ten days ahead, so the copy of the next day has the older file
    // time. NewestCopy must still return that later one.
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
  const std::string why = StartError(), newest = DatabaseCopies::NewestCopy(file);
  for (auto& part : {std::string("malformed"), newest, file + "-wal"})
    EXPECT_NE(why.find(part), why.npos) << why;
  EXPECT_EQ(newest, *std::ranges::find(copies, newest)) << "a damaged town is not copied";
  // The log belongs to the damaged database. SQLite could apply its pages to the restored copy if
  // it stayed.
  fs::remove(file + "-wal");
  fs::rename(newest, file);
  GameServer server({.database = file});
  server.Do([&] {
    for (auto* nick : {"Ada", "Ben"}) EXPECT_TRUE(Players::Find(server, nick)) << nick;
    EXPECT_FALSE(Players::Find(server, "Cleo")) << "she came after the copy";
  });
}

// SQLite itself copies a database with such damage without an error.
TEST_F(DatabaseCopiesTest, ADamagedDatabaseDoesNotReplaceAnIntactCopy) {
  {
    GameServer server({.database = file});
    for (int i = 10; i < 40; ++i) const Guest guest(server, Format("Guest{0}", i));
  }
  ASSERT_EQ(StartError(), "");
  const std::string copy = DatabaseCopies::NewestCopy(file), kept = *Files::Read(copy),
                    sound = *Files::Read(file);
  // Each key is the text expected in the logged error. The first damage looks for the name with
  // the byte 7 before it, the length of "Guest17"; at() throws if the search fails, as npos is out
  // of range.
  const std::map<std::string, std::function<void(std::string&)>> damages{
      {"Kept.Character", [](auto& bytes) { bytes.at(bytes.find("\7Guest17")) = 0; }},
      {"Rowid", [](auto& bytes) {  // overwrites a page with another page
         // SQLite starts each b-tree page with its type, and 13 marks a table leaf. The first page
         // is skipped because it begins with the file header.
         constexpr char kLeaf = 13;
         std::vector<std::size_t> leaves;
         for (std::size_t page = kPage; page < bytes.size(); page += kPage)
           if (bytes[page] == kLeaf) leaves.push_back(page);
         bytes.replace(leaves.at(1), kPage, bytes.substr(leaves.at(2), kPage));
       }}};
  for (auto& [found, damage] : damages) {
    std::string bytes = sound;
    damage(bytes);
    Files::Write(file, bytes);
    ExpectErrors(found);
    // Unlike the overwritten pages in the first test, these damages let the store open.
    EXPECT_NO_THROW(const Store store(file)) << found;
    EXPECT_EQ(Files::Read(copy), kept) << found;
    EXPECT_EQ(DatabaseCopies::NewestCopy(file), copy) << found;
    // remove() returns true only if the file was there, so this also clears it for the next
    // damage.
    EXPECT_TRUE(fs::remove(file + ".damaged")) << found;
  }
  Files::Write(file, sound);
  const Store store(file);
  EXPECT_FALSE(fs::exists(file + ".damaged"));
}

// At the next start, a new, empty database would replace the intact copy.
TEST_F(DatabaseCopiesTest, ALostDatabaseIsNotSilentlyReplacedByANewOne) {
  {
    GameServer server({.database = file});
    const Guest ada(server, "Ada");
  }
  ASSERT_EQ(StartError(), "");
  const std::string copy = DatabaseCopies::NewestCopy(file), kept = *Files::Read(copy);
  for (const bool isEmpty : {true, false}) {
    fs::remove(file);
    if (isEmpty) Files::Write(file, "");
    // The second start shows that the first refusal left no new database behind that would then be
    // accepted.
    for (int start = 0; start < 2; ++start)
      EXPECT_NE(StartError().find(copy), std::string::npos) << "empty: " << isEmpty;
  }
  EXPECT_EQ(Files::Read(copy), kept);
  for (auto& each : {file, copy}) fs::remove(each);
  EXPECT_EQ(StartError(), "") << "a new town";
}
