/*
 * Walks through the window of recordings by taps, first with an empty list, then with one sound
 * file and one damaged file.
 */
#include "client/model/records/game_record_manager.hpp"
#include "engine/device/files.hpp"
#include "tests/client/playing.hpp"

namespace {
struct Replays : Playing {};
// The number of the row is appended, counted from 1.
const std::string kRow = "RecordingsWindow/Page/List/View/Grid/Row";
}  // namespace

TEST_F(Replays, AreListedAndADamagedOneIsRefusedAndThrownAway) {
  auto& records = GameRecordManager::Instance();
  Tap("CommunityWindow/BottomRight/More");
  Tap("CommunityWindow/Drawer/Plate/Replays");
  WaitFor("RecordingsWindow/Page/Empty");
  Shot("replays_empty");
  Tap("RecordingsWindow/TopLeft/Back");

  DanceRecorder recorder;
  recorder.roomInfo->date = 1798000000;
  recorder.roomInfo->roominfo = std::make_shared<Qm::PacketRoomInfo>();
  recorder.roomInfo->roominfo->musicid = 20025;
  ASSERT_TRUE(recorder.Save());
  // Is listed by its name although it cannot be loaded, and takes row 2 below the real recording.
  Files::Write(records.savePath + "1.replay", "no recording");
  Tap("CommunityWindow/BottomRight/More");
  Tap("CommunityWindow/Drawer/Plate/Replays");
  EXPECT_EQ(Text(kRow + "1/Song"), "Kites on the Roof");
  Tap(kRow + "2/Watch");
  Seconds(0.4);
  Shot("replays");
  // The refused file must leave the client outside playback, with the window still usable for
  // deleting.
  EXPECT_FALSE(records.IsReplay());
  Tap(kRow + "2/Delete");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("one row less", [&] { return !Sees(kRow + "2"); });
  // Checks the folder too, as a row could vanish while its file remains.
  EXPECT_EQ(records.ListRecordings().size(), 1u);
}
