// Tests the recordings on a player's page.
#include "client/core/dir_container.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/device/files.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/no_place_comes.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;

namespace {

// Fixture for a signed-in player who has recordings on the device. The page names its entries
// Video1, Video2 and so on below the grid node, so an entry's number is its present place in the
// list and not the identity of a recording.
struct Videos : InRoom {
  const std::string tab = "PersonalWindow/Mask/Page/Videos/", grid = tab + "HasVideo/Board/Scroll View/Grid/";
  // Writes a replay file as if a dance had just ended. The file name joins a fixed date and hour,
  // the minute and the player's number, so minute "01" and player 1234 give
  // 2026122600011234.replay. Two recordings of one player need different minutes, or they would
  // share one path.
  std::string SaveRecording(int player, const char* minute, int song, int goals = 4200) {
    DanceRecorder recorder;
    recorder.roomInfo->self = player;
    recorder.roomInfo->hotdegree = goals;
    // The room info has to exist before the song and the mode are written through it.
    recorder.roomInfo->roominfo = std::make_shared<PacketRoomInfo>();
    recorder.roomInfo->roominfo->musicid = song;
    recorder.roomInfo->roominfo->gamemode = GAMEMODE::SINGLE_GAMEMODE_CLASSIC;
    const std::string path =
        Format("{0}/2026122600{1}{2}.replay", DirContainer::Instance().museum(), minute, player);
    EXPECT_TRUE(recorder.Save(path));
    return path;
  }
  // Opens another player's page straight away, without searching for him in the square. Only his
  // number and name are filled in; the number is looked up on the server by name, so no test
  // depends on its value.
  void OpenPageOfKofi() {
    auto role = std::make_shared<RoleData>();
    server.Do([&] {
      role->ID = static_cast<decltype(role->ID)>(Server::Inhabitants::Named(server, "Kofimbo").usersn);
    });
    role->Name = "Kofimbo";
    Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
    Open("PersonalWindow", {role});
    Tap("PersonalWindow/Mask/Tabs/Tab8");
    WaitFor(grid + "Video1");
  }
};

}  // namespace

TEST_F(Videos, CanBeSharedWithdrawnAndDeletedOnTheProfile) {
  const std::string mine = SaveRecording(usersn, "01", 20021), other = SaveRecording(usersn, "02", 20022);
  // This recording belongs to a different number, made of "1" and the last digits of the player's
  // own: 5123 gives 1123. It lies in the same folder but must not be listed.
  SaveRecording(std::stoi("1" + std::to_string(usersn % 1000)), "03", 20023);
  Guest ada(server, "Ada");
  // Asks the server anew on each call, through another player. It therefore shows what others can
  // see, independently of what the page displays.
  auto shared = [&] {
    return ada
        .Ask<CS_PacketMediaListRes, CS_PacketMediaListReq>([&](auto& request) { request.usersn = usersn; })
        ->info;
  };
  Until("the media service", [] { return !WebFileOperate::Instance().delurl.empty(); });
  Tap("CommunityWindow/TopLeft/Face");
  Tap("PersonalWindow/Mask/Tabs/Tab8");
  WaitFor(grid + "Video2");
  Seconds(1);
  Shot("own_videos");
  // Three files were saved, but only two carry the player's number.
  EXPECT_FALSE(Sees(grid + "Video3"));
  EXPECT_FALSE(Sees(grid + "Video1/video1/UpType"));
  Tap(tab + "HasVideo/BtnMgr");
  Seconds(0.5);
  Shot("sorting_out");

  Tap(grid + "Video1/video1/ButtonUp");
  // The mark alone is not enough: the steps that follow need the progress window gone as well.
  Until("its mark", [&] { return Sees(grid + "Video1/video1/UpType") && !Sees("UpFileProgress"); });
  ASSERT_EQ(shared().size(), 1u);
  // Both own recordings have the default of 4200, so it does not matter which of them is listed as
  // Video1.
  EXPECT_EQ(shared()[0]->goals, 4200);
  Seconds(1);
  Shot("shared_video");
  Tap(tab + "HasVideo/BtnMgr");
  // The media number is fetched in the capture, before Send runs, so the list request is finished
  // before the comment request is built.
  ada.Send<CS_PacketEvaluateMediaReq>([&, id = shared()[0]->mediaid](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.mediaid = id;
    request.content = "10001#Once more!";
  });
  // The server must have counted the comment first; only then is the page expected to follow.
  Until("her comment", [&] { return shared()[0]->comments == 1; });
  Until("its count", [&] { return Text(grid + "Video1/video1/ButtonPraise/LabComment") == "1"; });
  Tap(tab + "HasVideo/BtnMgr");
  Seconds(0.5);
  Tap(grid + "Video1/video1/ButtonDown");
  Until("its return", [&] { return shared().empty() && !Sees(grid + "Video1/video1/UpType"); });
  // Withdrawing ends the sharing but keeps the file on the device.
  EXPECT_TRUE(Files::Exists(mine));

  // Shares the recording again, so that deleting it has to remove both the shared copy and the
  // file.
  Tap(grid + "Video1/video1/ButtonUp");
  Until("its mark", [&] { return Sees(grid + "Video1/video1/UpType") && !Sees("UpFileProgress"); });
  Tap(grid + "Video1/video1/ButtonDel");
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  Tap(grid + "Video1/video1/ButtonDel");
  Shot("really");
  EXPECT_EQ(shared().size(), 1u) << "not before she has agreed";
  Tap("MessageBoxWindow/Mask/Background/OK");
  // The list closes up after a deletion, so a missing Video2 means that one entry is left.
  Until("its end", [&] { return shared().empty() && !Sees(grid + "Video2"); });
  // Exactly one of the two files must be left. Comparing the two results avoids assuming which
  // recording was Video1.
  EXPECT_NE(Files::Exists(mine), Files::Exists(other));
  // The remaining recording has moved up to Video1, so the same path now deletes the other file.
  Tap(grid + "Video1/video1/ButtonDel");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(tab + "OtherNoVieo");
  EXPECT_FALSE(Files::Exists(mine) || Files::Exists(other));
  Shot("no_videos");
}

// Shares two recordings and taps twice quickly on the button that withdraws one. If the second tap
// counted for the entry that takes the first one's place, no mark would be left instead of one.
TEST_F(Videos, ADoubleTapWithdrawsOnlyOneRecording) {
  SaveRecording(usersn, "01", 20021);
  SaveRecording(usersn, "02", 20021, 4300);
  // Counts the marks on the page; each visible one adds 1.
  auto shared = [&] {
    std::size_t count = 0;
    for (auto* video : {"Video1", "Video2"}) count += Sees(grid + video + "/video1/UpType");
    return count;
  };
  Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
  Tap("CommunityWindow/TopLeft/Face");
  Tap("PersonalWindow/Mask/Tabs/Tab8");
  Tap(tab + "HasVideo/BtnMgr");
  for (std::size_t count : {1, 2}) {
    // Takes whichever entry can still be shared, so the loop works no matter where the shared one
    // stands after the first pass.
    Tap(grid + (Sees(grid + "Video1/video1/ButtonUp") ? "Video1" : "Video2") + "/video1/ButtonUp");
    Until("its mark", [&] { return shared() == count && !Sees("UpFileProgress"); });
  }
  Seconds(1);
  // The point is worked out once, so both taps land on the same spot even if the list changes
  // between them.
  TapTwice(*this, PointOf(WaitFor(grid + "Video1/video1/ButtonDown")));
  Seconds(1);
  EXPECT_EQ(shared(), 1u);
}

TEST_F(Videos, OfOtherPlayersCanBeWatched) {
  OpenPageOfKofi();
  // The button for sorting out recordings belongs to one's own page.
  EXPECT_FALSE(Sees(tab + "HasVideo/BtnMgr"));
  Seconds(1);
  Shot("anothers_videos");
  const auto kind = WaitFor(grid + "Video1/video1/UpFlag/Label")->Get<Label>();
  const std::string shown = kind->Text();
  // Tries the longer texts in the same label. ProcessedText differs from Text when the label had
  // to shorten it, so equality means that the whole text fits.
  for (int ofTeams : {8101, 8102, 8103, 8104}) {
    kind->SetText(Helper::GetLanguage(ofTeams));
    EXPECT_EQ(kind->ProcessedText(), kind->Text()) << "cut";
  }
  kind->SetText(shown);
  Tap(grid + "Video1/video1/ButtonPraise");
  Seconds(1);
  Shot("opinions");
  Tap("CommentAndPraiseLogWindow/Mask/Board/Title/ToggleHot");
  Seconds(0.5);
  Shot("gifts");
  Tap("CommentAndPraiseLogWindow/Mask/BtnOk");
  Tap(grid + "Video1/video1/ButtonVideo");
  Until("the playback", [] { return GameRecordManager::Instance().IsReplay(); });
  Seconds(10);
  Shot("playing");
  Tap("ClassicsDanceWindow/Hud/Right/ReplayBack");
  Until("his page", [&] { return Reaches("PersonalWindow/Mask/Tabs/Tab8"); }, 60);
  WaitFor(grid + "Video1");
  Shot("afterwards");
}

// Cancelling must leave the room untouched, and a later attempt must still work. Only a playback
// that really begins takes the player out of the room.
TEST_F(Videos, ACancelledDownloadKeepsThePlayerInTheRoom) {
  Create({.password = "alone"});
  OpenPageOfKofi();
  // Slows the download so that it is still running when Cancel is tapped.
  updates.faults.bytesPerSecond = 100;
  Tap(grid + "Video1/video1/ButtonVideo");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("SongDownTip/mask/Cancel");
  Seconds(1);
  EXPECT_TRUE(Room::CurrentRoom());
  Tap("PersonalWindow/Mask/TopLeft/Return");
  WaitForRoom();
  updates.faults.bytesPerSecond = 0;
  OpenPageOfKofi();
  Tap(grid + "Video1/video1/ButtonVideo");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the playback", [] { return GameRecordManager::Instance().IsReplay(); }, 60);
  EXPECT_FALSE(Room::CurrentRoom());
}

// Covers two failures. A recording with an unknown song is refused with a tip while the player
// keeps the room; a playback that has begun but cannot go on has to end by itself and lead back to
// the square.
TEST_F(Videos, AnUnplayableRecordingReturnsToTheRoomOrSquare) {
  constexpr int kUnknownSong = 5;
  SaveRecording(usersn, "01", kUnknownSong);
  Create({.password = "alone"});
  Open("PersonalWindow", {RoleManager::Instance().SelfData()});
  Tap("PersonalWindow/Mask/Tabs/Tab8");
  Tap(grid + "Video1/video1/ButtonVideo");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the reason", [this] { return ShowsTip(Helper::GetLanguage("library_damaged")); });
  Tap("PersonalWindow/Mask/TopLeft/Return");
  WaitForRoom();

  Lua(kNoPlaceComes);
  OpenPageOfKofi();
  Tap(grid + "Video1/video1/ButtonVideo");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the playback", [] { return GameRecordManager::Instance().IsReplay(); }, 60);
  // The end of the replay is not sufficient: the player's own character must exist again too.
  Until("the square",
        [] { return !GameRecordManager::Instance().IsReplay() && RoleManager::Instance().Self(); });
  Seconds(1);
  Shot("back_from_playback");
}
