/*
 * Feeds a ServerTables object with hand-made packets and checks what it requests, stores and
 * reports. Check announces numbers, checksums and names; Take then delivers the contents of one
 * table. Three callbacks record the requests, failures and completions. Time moves only through
 * PassTime, which also runs the timers, so pauses and timeouts fall at chosen moments.
 */
#include "client/model/session/server_tables.hpp"

#include <gtest/gtest.h>

#include "client/core/timer_manager.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/lzma.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "tests/errors.hpp"

namespace {

using namespace Qm;

// The checksum covers the compressed bytes, not the rows, so it must be taken after buf is filled.
// PackRaw fills properties as well, hence prop also comes later.
CS_PacketBinFileRes PackTable(int number, const std::string& name, const std::string& rows) {
  CS_PacketBinFileRes table;
  table.configtype = number;
  table.fn = name;
  table.orglen = static_cast<int>(rows.size());
  std::string properties;
  table.buf = Bytes(Lzma::PackRaw(rows, properties));
  table.prop = Bytes(properties);
  table.crc32 = static_cast<int>(Crc32(*table.buf));
  return table;
}

class ServerTablesTest : public testing::Test {
 protected:
  void SetUp() override {
    Time::Turn(0);
    folder = (std::filesystem::temp_directory_path() / Format("server_tables_{0}", getpid())).string();
    // Lies one level below folder, so that "../../evil", seen from game/serverfiles, ends in
    // folder itself, where a test can look for it and TearDown removes it.
    Device::persistentPath = folder + "/game";
    tables.ask = [this](int number) { asked.push_back(number); };
    tables.finished = [this] { ++finished; };
    tables.failed = [this](int number) { return failed.push_back(number), keepsOld; };
  }
  void TearDown() override {
    std::filesystem::remove_all(folder);
    Singletons::Clear();
    Time::UseSystemClock();
  }

  void Check(std::vector<CS_PacketBinFileRes> list) {
    CS_PacketBinFileVerRes versions;
    for (auto& table : list) {
      versions.configtype.push_back(table.configtype);
      versions.crc32.push_back(table.crc32);
      versions.fn.push_back(table.fn);
    }
    // Starts a new record of requests, while failed and finished go on adding up over several
    // calls.
    asked.clear();
    tables.Check(versions);
  }
  static void PassTime(double seconds) {
    Time::Turn(seconds);
    TimerManager::Instance().Update();
  }
  std::optional<std::string> ReadStoredTable(const std::string& name) {
    return Files::Read(Device::persistentPath + "/serverfiles/" + name);
  }

  std::string folder;
  ServerTables tables;
  std::vector<int> asked, failed;
  int finished = 0;
  bool keepsOld = true;
  CS_PacketBinFileRes songs = PackTable(12, "DanceSong.bytes", "rows of songs"),
                      scenes = PackTable(13, "scene.bytes", "rows of scenes");
};

TEST_F(ServerTablesTest, FetchesOnlyOutdatedTables) {
  Check({songs, scenes});
  EXPECT_EQ(asked, (std::vector{12, 13}));
  tables.Take(songs);
  tables.Take(songs);  // receives the same table twice
  EXPECT_EQ(finished, 0);
  tables.Take(scenes);
  EXPECT_EQ(finished, 1);
  // The stored file has a lower-case name and four bytes before the rows, while names keeps the
  // packet's spelling without the extension.
  EXPECT_EQ(ReadStoredTable("dancesong.bytes")->substr(4), "rows of songs");
  EXPECT_EQ(tables.names.at(12), "DanceSong");

  Check({songs, scenes});
  EXPECT_TRUE(asked.empty());
  // A list with nothing outdated still ends in finished.
  EXPECT_EQ(finished, 2);
  auto newer = PackTable(13, "scene.bytes", "more scenes");
  Check({songs, newer});
  EXPECT_EQ(asked, std::vector{13});
  Check({songs, newer});  // `newer` is listed again before its request is answered
  tables.Take(newer);
  EXPECT_EQ(finished, 3);
  Check({});
  EXPECT_EQ(finished, 4);
}

TEST_F(ServerTablesTest, KeepsTheOldTablesUntilAllNewOnesAreThere) {
  ExpectErrors("CONFIG_DANCESONG");
  Check({songs});
  tables.Take(songs);
  auto newer = PackTable(12, "dancesong.bytes", "more songs"), damaged = newer, endless = newer,
       elsewhere = newer;
  // Changes one bit after the checksum was taken, so crc32 no longer fits buf.
  damaged.buf->back() ^= 1;
  endless.orglen = -1;
  elsewhere.fn = "../../evil";
  Check({newer, scenes});
  tables.Take(scenes);
  tables.Take(damaged);
  PassTime(ServerTables::kPause + 0.1);
  tables.Take(endless);
  PassTime(ServerTables::kPause + 0.1);
  // Requests 12 and 13, then 12 again after each of the two bad answers.
  EXPECT_EQ(asked.size(), 4u);
  EXPECT_TRUE(failed.empty());
  tables.Take(elsewhere);
  EXPECT_EQ(failed, std::vector{12});
  EXPECT_EQ(finished, 1);
  EXPECT_EQ(ReadStoredTable("dancesong.bytes")->substr(4), "rows of songs");
  EXPECT_FALSE(std::filesystem::exists(folder + "/evil"));
  // The third bad answer reported a failure, but keepsOld is true, so 12 is requested once more
  // after kPatience.
  PassTime(ServerTables::kPatience + 0.1);
  EXPECT_EQ(asked.size(), 5u);
  tables.Take(newer);
  EXPECT_EQ(finished, 2);
}

TEST_F(ServerTablesTest, GivesUpOnASilentServerAndOnInvalidFileNames) {
  ExpectErrors("is no file name");
  keepsOld = false;
  Check({songs});
  for (int i = 0; i < 3; ++i) PassTime(ServerTables::kPatience + ServerTables::kPause + 0.1);
  // The first request and two repeats.
  EXPECT_EQ(asked.size(), 3u);
  EXPECT_EQ(failed, std::vector{12});
  Check({PackTable(1, "../level.bytes", "x")});
  EXPECT_EQ(failed, (std::vector{12, 1}));
  // A bad name fails before any request.
  EXPECT_TRUE(asked.empty());
  EXPECT_EQ(finished, 0);
}

}  // namespace
