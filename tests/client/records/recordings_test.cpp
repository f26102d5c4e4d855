/*
 * Saves dance recordings to real files and loads them again. The fixture fills a recorder whose
 * date and player determine the file's name; the tests save it, then read the file through a
 * second recorder or through GameRecordManager. Playback takes events out in order of time, so the
 * order of the Get calls matters. Other tests cut or overwrite the bytes, or let a save fail, and
 * check that neither old files nor the manager's state suffer.
 */
#include <gtest/gtest.h>

#include "client/model/records/game_record_manager.hpp"
#include "engine/device/files.hpp"
#include "tests/errors.hpp"

namespace {

// The two rates at time 5 form one event with the values 4 and 0; the one at 6 is a second event.
struct Recordings : testing::Test {
  Recordings() {
    recorder.roomInfo->date = 86400 + 3660;
    recorder.roomInfo->self = -7;
    recorder.SetRecordNotesText("#00011:01");
    recorder.AddSelfDanceRate(5, 4);
    recorder.AddSelfDanceRate(5, 0);
    recorder.AddSelfDanceRate(6, 3);
    recorder.AddSelfHitKey(5, 1);
  }
  // Drops the manager, so that no loaded recording reaches the next test.
  ~Recordings() override { Singletons::Clear(); }

  DanceRecorder recorder;
  // The date 86400 + 3660 seconds is 2 January 1970, 01:01 UTC, which gives 197001020101, and the
  // player -7 adds "-7".
  const std::string path = GameRecordManager::Instance().savePath + "197001020101-7.replay";
};

// Fails in two ways: it throws while saving or, with `throws` off, writes a lone 0 that cannot be
// loaded.
struct FailingRecorder : DanceRecorder {
  void OnSave(ByteWriter& stream) override {
    if (throws) throw std::runtime_error("the disk is full");
    stream.Add(0);
  }
  bool throws = true;
};

}  // namespace

TEST_F(Recordings, LoadAsTheyWereSavedAndReturnEachEventOnce) {
  ASSERT_TRUE(recorder.Save());
  EXPECT_EQ(GameRecordManager::Instance().ListRecordings(), std::vector{path});
  EXPECT_EQ(GameRecordManager::Instance().GetRoomInfo(path)->self, -7);
  const Bytes file(*Files::Read(path));
  EXPECT_EQ(file.find("#00011"), file.npos) << "the chart is enciphered";

  DanceRecorder loaded;
  loaded.Load(file);
  EXPECT_EQ(loaded.GetRecordNotesText(), "#00011:01");
  EXPECT_FALSE(loaded.GetSelfDanceRate(4.99f));
  EXPECT_EQ(loaded.GetSelfDanceRate(5)->values, (std::vector{4, 0}));
  // The event from time 6 is still returned at 9, and only once: the same question then finds
  // nothing.
  EXPECT_EQ(loaded.GetSelfDanceRate(9)->values, std::vector{3});
  EXPECT_FALSE(loaded.GetSelfDanceRate(9));
  EXPECT_FALSE(loaded.GetSelfHitKeys(5)) << "keys are due after their time";
  EXPECT_TRUE(loaded.GetSelfHitKeys(5.001f));
}

TEST_F(Recordings, KeepTheirFileLayoutAndReadTheFirstVersion) {
  DanceRecorder empty;
  ASSERT_TRUE(empty.Save(path));
  ByteWriter expected;
  // Pins the layout of an empty recording: the version 3, the game's version as text, then 16 zero
  // bytes.
  expected.Add(3);
  expected.AddText(empty.gameVer);
  EXPECT_EQ(*Files::Read(path), expected.bytes + std::string(16, '\0'));

  // Builds a file of version 1 by hand, with the two blocks directly after an empty text.
  ByteWriter first;
  first.Add(1);
  first.AddText("");
  GameRecorder::WriteBlock(first, *recorder.roomInfo);
  GameRecorder::WriteBlock(first, *recorder.baseInfo);
  empty.Load(Bytes(first.bytes));
  EXPECT_EQ(empty.baseInfo->selfRate.size(), 2u);
  EXPECT_EQ(empty.baseInfo->gamelen, 240);
}

TEST_F(Recordings, DamagedOnesAreRefused) {
  ASSERT_TRUE(recorder.Save());
  const std::string file = *Files::Read(path);
  // Cuts the file at every length from 0 to one byte short.
  for (std::size_t length = 0; length < file.size(); ++length)
    EXPECT_THROW(DanceRecorder().Load(Bytes(file.substr(0, length))), DamagedRecording) << length;
  // Overwrites the four bytes after the version number, where the text begins.
  EXPECT_THROW(DanceRecorder().Load(Bytes(std::string(file).replace(4, 4, 4, '\xff'))), DamagedRecording);
  EXPECT_THROW(DanceRecorder().Load(Bytes(file.substr(0, 4) + std::string(20, '\0'))), DamagedRecording)
      << "no key";
}

TEST_F(Recordings, AFailedSaveKeepsTheOldFile) {
  ASSERT_TRUE(recorder.Save());
  const auto old = Files::Read(path);
  ExpectErrors("record file path:");
  ExpectErrors("the disk is full");
  ExpectErrors("analy soon create replay file err:");
  FailingRecorder failing;
  EXPECT_FALSE(failing.Save(path));
  failing.throws = false;
  EXPECT_FALSE(failing.Save(path)) << "it does not read back";
  EXPECT_EQ(Files::Read(path), old);
  // One file means that the failed saves left no partial file behind.
  EXPECT_EQ(Files::List(GameRecordManager::Instance().savePath).size(), 1u);
}

TEST_F(Recordings, ARefusedPlaybackLeavesNoRecordingLoaded) {
  auto& records = GameRecordManager::Instance();
  EXPECT_THROW(records.ReplayGame(path), DamagedRecording) << "no file";
  ASSERT_TRUE(recorder.Save());
  EXPECT_THROW(records.ReplayGame(path), DamagedRecording) << "no room";
  recorder.roomInfo->roominfo = std::make_shared<Qm::PacketRoomInfo>();
  recorder.roomInfo->roominfo->gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_TV;
  // Date and player are unchanged, so this replaces the file at the same path.
  ASSERT_TRUE(recorder.Save());
  ExpectErrors("has an unknown mode");
  records.ReplayGame(path);
  // The file itself loads, but its mode is refused afterwards; everything set up by then has to be
  // undone.
  EXPECT_FALSE(records.IsReplay() || records.CurRecorder() || records.GetRoom());
  EXPECT_EQ(records.CurFile(), "");
}
