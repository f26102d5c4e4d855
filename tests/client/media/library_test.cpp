/*
 * Plays through the recordings library as Juno against a running server, with Ada as a second
 * client who searches and comments. MeetAda has to come before Search, and before ShareRecording
 * unless another owner is given, because both go through Ada. Real recordings from
 * content/recordings supply the own, copied and forged files. The tests act mostly by taps and
 * then compare what the window shows with what the server reports or what lies on disk.
 */
#include <regex>

#include "client/core/spans.hpp"
#include "client/game/classic/classics_dance_recoder.hpp"
#include "client/game/rhythm/dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/data/checksum.hpp"
#include "engine/device/files.hpp"
#include "server/player/relations.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/server/uploading.hpp"

using namespace Qm;

namespace {

struct Library : Playing {
  const LibraryTaps library{*this};
  GameRecordManager& records = GameRecordManager::Instance();
  std::optional<Guest> ada;

  // The address for uploads is empty until the client has learned it, so a test that shares at
  // once would otherwise fail.
  void MeetAda() {
    Until("the media service", [] { return !WebFileOperate::Instance().addurl.empty(); });
    ada.emplace(server, "Ada");
  }
  // Returns the library's search results in Ada's client.
  std::vector<std::shared_ptr<MEDIA_INFO>> Search(const std::string& words) {
    // Asking through Ada's client shows what the server tells other players, whatever Juno's own
    // window displays.
    return ada
        ->Ask<CS_PacketSearchMediaRes, CS_PacketSearchMediaReq>([&](auto& request) {
          request.content = words;
          request.type = MEDIA_TYPE::MEDIA_DANCE;
          request.mode = MEDIA_INFO_MODE::MEDIA_ALL;
        })
        ->info;
  }
  // The upload goes straight into the server and skips the client's checks, so the bytes need not
  // be a recording at all. A value of 0 for by means Ada. The goals decide the place in the list:
  // the highest comes first.
  void ShareRecording(const std::string& song, const std::string& bytes, int goals = 999999,
                      MEDIA_TYPE type = MEDIA_TYPE::MEDIA_DANCE, int by = 0) {
    server.Do([&] {
      Kept::Upload upload;
      upload.type = static_cast<int>(type);
      upload.gamemode = 1;
      upload.name = song;
      upload.goals = goals;
      upload.md5 = Md5(bytes);
      AddUpload(*server.FindPlayer(by ? by : ada->usersn), upload, bytes);
    });
  }
  // Saves a recording as Juno's own, and returns its path.
  template <class Recorder = DanceRecorder>
  std::string SaveOwnRecording(const std::string& original = "noor-20026-3") {
    Recorder own;
    own.Load(Bytes(*Files::Read(Format("content/recordings/{0}.replay", original))));
    // The recordings in content belong to other players. Juno's number has to be set before Save,
    // so that the file counts as her own.
    own.roomInfo->self = usersn;
    EXPECT_TRUE(own.Save());
    return records.savePath + own.StandardFileName();
  }
  template <class Recorder>
  void ExpectRefusal(const std::string& original, const std::function<void(Recorder&)>& change) {
    Recorder strange;
    strange.Load(Bytes(*Files::Read(Format("content/recordings/{0}.replay", original))));
    change(strange);
    const std::string path = Device::persistentPath + "/strange.replay";
    ByteWriter file;
    strange.OnSave(file);
    Files::Write(path, file.bytes);
    EXPECT_THROW(records.ReplayGame(path), DamagedRecording);
  }
  std::vector<std::string> RecordingFiles() { return Files::List(records.savePath); }
  void CloseBox() { Tap("MessageBoxWindow/Mask/Background/OKOne"); }
};

}  // namespace

TEST_F(Library, AnotherPlayersReplayEndsWithTheRecordedScores) {
  MeetAda();
  library.Enter();
  Tap(library.kCenter + "title/Toggle2");
  library.Choose("ToggleDance");  // also returns to the first page
  Shot("dances");
  const std::string song = library.Text(1);
  const auto before = Search(song).at(0);
  library.Tap(1);
  Until(
      "the playback", [] { return Room::Replay && Room::Replay->Game && Room::Replay->Game->m_IsStart; }, 60);
  EXPECT_EQ(records.CurRecorder()->roomInfo->self, before->usersn);
  EXPECT_EQ(Search(song).at(0)->plays, before->plays + 1);
  // The recording's own results are read before the round is over. The replay computes its scores
  // anew and has to arrive at the same number for each dancer.
  std::map<int, int> danced;
  for (auto& result : records.Dance()->baseInfo->results) danced[result->usersn] = result->score;
  const Ref<DanceGame> game = Room::Replay->Game;
  std::map<int, int> seen;
  Until(
      "the results",
      [&] {
        // The game may be gone by the time the result window shows, so the reference is checked at
        // each poll, and seen keeps the last scores that were read.
        if (game)
          for (auto& [dancer, score] : game->m_RoleScores) seen[dancer] = static_cast<int>(score);
        return Sees("DanceResultWindow/Buttons/OK");
      },
      150);
  EXPECT_EQ(seen, danced);
  Tap("DanceResultWindow/Buttons/OK");
  Until("the list where it was", [&] { return Reaches(library.kBack) && library.Text(1) == song; });
}

TEST_F(Library, ATapOnARecordingsNumbersShowsCommentsOnlyForOwnOnes) {
  MeetAda();
  // Both entries have the same song name, and the goals tell them apart: Juno's 9999999 puts hers
  // in row 0, and Ada's 9999998 comes next in row 1. A tap on the numbers opens the comments for
  // the first and the player's menu for the second.
  ShareRecording("Nine Bells Running", "a round", 9999998);
  ShareRecording("Nine Bells Running", "her own", 9999999, MEDIA_TYPE::MEDIA_DANCE, usersn);
  library.Enter("ToggleDance");
  library.Tap(0, "/Right/Numbers/Opinions");
  Tap("CommentAndHotLogWindow/Mask/BtnOk");
  library.Tap(1, "/Right/Numbers/Opinions");
  WaitFor("PopupMenuWindow");
}

TEST_F(Library, PlayingARecordingAsksToLeaveTheRoomFirst) {
  MeetAda();
  const auto info = Search("kofi").at(0);
  Client::Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = request.passwd = "alone";
    request.roomkind = ROOMKIND::ROOMKIND_NORMAL;
    request.stage = request.wutai = 1;
  });
  WaitFor("DanceWaitingWindow");
  Until("her figure", [] { return Room::CurrentRoom()->GetMyRole(); });
  // The recording is started directly, as the library's window is not open in the room. The
  // playback may only begin after the box is confirmed, and by then the room has to be left.
  MuseumMgr::Instance().PlayRecord(info);
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the playback", [&] { return records.IsReplay(); }, 60);
  EXPECT_FALSE(Room::CurrentRoom());
  EXPECT_EQ(Search("kofi").at(0)->plays, info->plays + 1);
  Until("its start", [] { return Room::Replay->Game && Room::Replay->Game->m_IsReady; }, 60);
  Room::Replay->Game->OnBack();
  WaitFor("HallWindow", 60);  // the hall opened when Juno left her room
}

TEST_F(Library, OwnRecordingsAreSharedTakenDownAndDeleted) {
  MeetAda();
  library.Enter();
  Shot("none");
  Tap(library.kBack);
  const std::string file = SaveOwnRecording();
  library.Enter();
  EXPECT_EQ(library.Text(0), "Nine Bells Running");
  Shot("mine");
  Tap(library.kCenter + "ButtonMana");
  Shot("manage");

  auto& service = WebFileOperate::Instance();
  const std::string address = service.addurl, deleting = service.delurl;
  // Both addresses now lead nowhere, so the upload below fails. Only addurl is restored for the
  // second try; delurl stays wrong until the first attempt to delete has failed too.
  service.addurl = service.delurl = updates.Url() + "media/nowhere";
  library.Tap(0, "/Right/Manage/Up");
  // The entry for this checksum disappears when the upload has failed, which ends the wait.
  Until("the failure", [&] { return !MuseumMgr::Instance().GetUpMediaFileInfo(Md5(*Files::Read(file))); });
  Shot("not_shared");
  EXPECT_TRUE(Search("Juno").empty());
  Seconds(2);
  service.addurl = address;
  library.Tap(0, "/Right/Manage/Up");
  CloseBox();
  ASSERT_EQ(Search("Juno").size(), 1u);
  EXPECT_EQ(Search("Juno")[0]->md5, Md5(*Files::Read(file)));
  // The button to take the recording down becomes active only when the client has the server's new
  // list, which can be later than the message box.
  Until("the server's list", [&] { return library.Find(0, "/Right/Manage/Down")->IsActive(); });
  Shot("shared");

  // A tap on the number of comments opens them, to read or delete.
  const auto media = Search("Juno")[0]->mediaid;
  ada->Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
    request.mediaid = media;
    // The part up to the # is not meant for the reader: the label checked below must show the
    // comment without it.
    request.content = "1#What a round";
  });
  Tap(library.kCenter + "ButtonManaOK");
  Until("its number", [&] { return library.Text(0, "/Right/Numbers/Opinions/Comments") == "1"; });
  library.Tap(0, "/Right/Numbers/Opinions");
  const std::string log = "CommentAndHotLogWindow/Mask/", comments = log + "Board/Scroll View/CommentLogGrid";
  // Looks for the button anew at each call, because the list can change between two polls. Null
  // means that no comment can be deleted, which serves first to wait for the comment and later for
  // its end.
  auto commentDeletion = [&]() -> Node* {
    for (auto* button : WaitFor(comments)->AllInChildren<Button>())
      if (button->node->name == "BtnDel" && button->IsActive()) return button->node;
    return nullptr;
  };
  Until("her comment", [&] { return commentDeletion() != nullptr; });
  Seconds(0.5);
  Shot("what_they_say");
  EXPECT_TRUE(commentDeletion()->Parent()->Need("Label")->Need<Label>()->Text().find("#") ==
              std::string::npos);
  Tap(PointOf(commentDeletion()));
  Until("its end", [&] { return !commentDeletion(); });
  Tap(log + "BtnOk");
  Tap(library.kCenter + "ButtonMana");

  // With delurl still wrong, the recording must stay on disk and in the list. Otherwise Juno would
  // lose her file while the server still offers it.
  library.Tap(0, "/Right/Manage/Delete");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Seconds(1);
  Shot("not_deleted");
  service.delurl = deleting;
  EXPECT_TRUE(Files::Exists(file)) << "a failed delete keeps the file";
  EXPECT_EQ(library.Text(0), "Nine Bells Running");
  Seconds(2);
  // Taking a recording down removes it from the server only. The delete that follows removes the
  // file and the row as well.
  library.Tap(0, "/Right/Manage/Down");
  CloseBox();
  EXPECT_TRUE(Files::Exists(file) && Search("Juno").empty());
  library.Tap(0, "/Right/Manage/Delete");
  Tap("MessageBoxWindow/Mask/Background/OK");
  CloseBox();
  EXPECT_FALSE(Files::Exists(file) || library.Find(0));
}

TEST_F(Library, AFriendsNewRecordingShowsAtOnce) {
  MeetAda();
  // Two players who follow each other are friends, so both directions are needed before Ada's
  // recordings show on this page.
  server.Do([&] {
    Server::Relations::AddFollower(server, usersn, ada->usersn);
    Server::Relations::AddFollower(server, ada->usersn, usersn);
  });
  library.Enter("ToggleDance");
  Tap(library.kCenter + "title/Toggle2");
  WaitFor(library.kCenter + "Empty");
  ShareRecording("Nine Bells Running", "a round");
  // No tap comes between sharing and this wait, so the open list has to update by itself.
  Until("her round", [&] { return library.Text(0) == "Nine Bells Running"; });
  EXPECT_FALSE(Sees(library.kCenter + "Empty"));
  Tap(library.kBack);  // resets the chosen page for the next test
}

TEST_F(Library, DamagedAndForgedRecordingsAreRefused) {
  MeetAda();
  const std::string own = SaveOwnRecording(), whole = *Files::Read(own);
  // This list of files is compared after the refused and failed downloads, none of which may leave
  // anything behind.
  const auto before = RecordingFiles();
  ShareRecording("Paper Boats", "no recording");
  // Half of a real recording tests a file that breaks off, and the name tests that a title with
  // ../ does not lead out of the folder. The next upload is a complete dance recording offered as
  // a song.
  ShareRecording("../../x", whole.substr(0, whole.size() / 2), 999998);
  ShareRecording("Nobody's song", whole, 999999, MEDIA_TYPE::MEDIA_KTV);
  library.Enter("ToggleDance");
  for (int row : {0, 1}) {
    library.Tap(row);
    Until("the word", [&] { return Sees("SongDownTip"); });
    Until("its end", [&] { return !Sees("SongDownTip"); }, 60);
    Shot("damaged");
    EXPECT_FALSE(records.IsReplay());
    EXPECT_EQ(RecordingFiles(), before);
    Seconds(2);
  }

  for (auto* part : {"download file", "crc not match", "503", "404", "background music"}) ExpectErrors(part);
  // Taps a row and waits for the exact words, since a deleted file and a failed download are
  // reported differently. The tip has to be cancelled before the next row can be tapped.
  const auto fails = [&](int row, const std::string& reason) {
    library.Tap(row);
    Until(reason, [&] { return Text("SongDownTip/mask/Board/progresslab") == reason; });
    Tap("SongDownTip/mask/Cancel");
    Seconds(3);
  };
  // The server still lists the recordings but no longer has their files, so row 0 is reported as
  // deleted.
  for (auto& file : std::filesystem::recursive_directory_iterator(Device::persistentPath + "/uploads"))
    if (file.is_regular_file()) std::filesystem::remove(file);
  fails(0, "It has been deleted.");
  // Damaging every download makes the checksum fail, and failing every request below brings no
  // file at all. Both must end with the same words.
  updates.faults.damageEvery = 1;
  fails(2, "The download failed.");
  updates.faults.damageEvery = 0;
  updates.faults.failEvery = 1;
  fails(2, "The download failed.");
  updates.faults.failEvery = 0;
  EXPECT_EQ(RecordingFiles(), before) << "a file with a wrong checksum is none";

  library.Choose("ToggleKtv");
  library.Tap(0);
  Seconds(0.3);
  Shot("unknown_song");
  EXPECT_FALSE(records.IsReplay() || Sees("SongDownTip"));
  EXPECT_EQ(*Files::Read(own), whole);

  // Forged recordings that no round could produce
  ExpectRefusal<DanceRecorder>(
      "noor-20026-3", [](auto& round) { round.roomInfo->roominfo->roomkind = ROOMKIND::ROOMKIND_KTV; });
  ExpectRefusal<DanceRecorder>("noor-20026-3", [](auto& round) {
    // Each line holds 1000 pairs of 01, so the 1000 lines add a million notes to the round.
    for (int line = 0; line < 1000; ++line)
      round.recordNotesText += Format("\n#00011:{0}", Replace(std::string(1000, '1'), "1", "01"));
  });
  // Steps of 0 put all 5000 events at one moment, and steps of 0.0001 squeeze them into half a
  // second. With -1 they lie up to 4999 seconds before the start.
  for (float apart : {0.0f, 0.0001f, -1.0f})  // events with negative times are due at the start
    ExpectRefusal<DanceRecorder>("noor-20026-3", [&](auto& round) {
      for (int i = 0; i < 5000; ++i) round.AddSelfDanceRate(static_cast<float>(i) * apart, 1);
    });
  ExpectRefusal<DanceRecorder>("noor-20026-3", [](auto& round) {
    // These events are not crowded, at 100 a second, but they go on for 2500 seconds from second
    // 1000, so a check of the density alone would let them pass.
    for (int i = 0; i < 250'000; ++i) round.AddSelfDanceRate(1000 + static_cast<float>(i) * 0.01f, 1);
  });
  ExpectRefusal<DanceRecorder>("noor-20026-3", [](auto& round) {
    for (int i = 1; i < 5000; ++i) Timed::At(round.baseInfo->playerScores, -i);  // adds empty scores
  });
  ExpectRefusal<ClassicsDanceRecoder>("kofi-20025-1", [](auto& round) {
    // At returns the same entry for the same time, so all 5000 keys fall due together at 5.
    for (int i = 0; i < 5000; ++i)
      Timed::At(round.classicDanceRecord->uiop, 5).keys.push_back(std::make_shared<ClassicsDanceUICtrl>());
  });
  ExpectRefusal<SingGameRecorder>("zola-20021-50", [](auto& song) { song.ktvGameRecord->songId = 5; });
  ExpectRefusal<SingGameRecorder>(
      "zola-20021-50", [](auto& song) { song.roomInfo->roominfo->gamemode = static_cast<GAMEMODE>(150); });
}

TEST_F(Library, ASavedMixOfAnotherPlayersSongIsKept) {
  const std::string desk = "SetVideoSoundQualityWindow/bg/", song = "SingGameWindow/Container/";
  SoundController::Instance->SetMusicVolume(0);
  library.Enter("ToggleKtv");
  // The first pass finds the mix untouched, changes it and confirms with ButtonOK. The second
  // opens the same song again and must find the effect switched on and the voice at 0.3.
  for (bool isSaved : {false, true}) {
    library.Tap(0);
    WaitFor(song + "BottomRight/Replay/Mixer", 60);
    EXPECT_EQ(SoundController::Instance->MusicAudioOrigin()->volume, 0) << "she has set songs to silence";
    Tap(song + "BottomRight/Replay/Mixer");
    EXPECT_EQ(WaitFor(desk + "effectktv")->Need<Toggle>()->Value(), isSaved);
    const auto voice = WaitFor(desk + "UserSlider")->Need<Slider>();
    EXPECT_EQ(voice->Value() == 0.3f, isSaved);
    voice->SetValue(0.3f);
    const auto playing = std::dynamic_pointer_cast<SingGameRecorder>(records.CurRecorder());
    // The recorder has the new value before ButtonOK is tapped. The music must stay at 0 all the
    // while, because moving the voice slider may not undo Juno's own setting.
    EXPECT_EQ(playing->ktvGameRecord->voice, 0.3f) << "it is heard at once";
    EXPECT_EQ(SoundController::Instance->MusicAudioOrigin()->volume, 0);
    for (auto* control : {"effectktv", "ButtonOK", "ButtonClose"}) Tap(desk + control);
    Tap(song + "TopRight1/ButtonClose");
    WaitFor(library.kBack, 60);
  }
  library.Choose("ToggleMine");
  EXPECT_EQ(library.Text(0), "") << "it is not hers";
}

TEST_F(Library, ARecordedLessonRoundCanBePlayedBack) {
  Lua("GlobalConfig.values.GUIDE_TAIGU = 20026");  // the lesson's song, which has a recording
  DanceRecorder round;
  round.Load(Bytes(*Files::Read("content/recordings/noor-20026-3.replay")));
  // The recording now names the lesson instead of a song, so playback has to look up the real song
  // in the setting above. The combo shows that the recorded steps still fit its notes.
  round.roomInfo->roominfo->musicid = DanceSongData::kLesson;
  const std::string path = Device::persistentPath + "/first.replay";
  ASSERT_TRUE(round.Save(path));
  records.ReplayGame(path);
  Until(
      "a combo",
      [] {
        auto& game = Room::Replay->Game;
        return game && game->m_Controller && game->m_Controller->m_ComboNum > 3;
      },
      60);
}

TEST_F(Library, RecordingDatesFollowTheServersClock) {
  MeetAda();
  ShareRecording("Paper Boats", "no recording");
  library.Enter("ToggleDance");
  Until("her dance", [&] { return library.Text(0) == "Paper Boats"; });
  EXPECT_EQ(library.Text(0, "/Date"), "Today");
  // The 64-bit factor matters for the larger jump below: 400 days are about 34.6 billion
  // milliseconds, too many for an int.
  SetClocks(*this, Time::Utc() + std::int64_t{Spans::kDay} * 1000);
  // Leaving the tab and coming back fills the rows again, so that the date is worked out with the
  // new clock.
  library.Choose("ToggleKtv");
  library.Choose("ToggleDance");
  EXPECT_EQ(library.Text(0, "/Date"), "Yesterday");
  SetClocks(*this, Time::Utc() + std::int64_t{Spans::kDay} * 1000 * 400);
  library.Choose("ToggleKtv");
  library.Choose("ToggleDance");
  EXPECT_TRUE(std::regex_match(library.Text(0, "/Date"), std::regex("\\d+ \\w+ 20\\d\\d")));
  Shot("last_year");
}

TEST_F(Library, OnlyCopiesAreDeletedToMakeRoom) {
  const std::string own = SaveOwnRecording(), copy = records.savePath + "202606122000005.replay";
  DanceRecorder other;
  other.Load(Bytes(*Files::Read(own)));
  other.roomInfo->self = usersn + 1;  // recorded by another player on this device
  ASSERT_TRUE(other.Save());
  // The copies and the fetched file hold the same bytes as Juno's own and differ only in name.
  // After the same 14 digits, the copies end in 5 and 7, and the fetched one ends in her number.
  Files::Copy(own, copy);
  Files::Copy(own, records.savePath + "202606122000007.replay");
  const std::string fetched = Format("{0}20260612200000{1}.replay", records.savePath, usersn);
  Files::Copy(own, fetched);  // simulates a downloaded recording, which may no longer be online
  // Five files exist by now. This call removes one and the next another, from 5 to 4 to 3. Juno's
  // own file and the one with her number in its name must survive both, whatever the limit.
  LocalRecord::DeleteExcessCopies(copy, 1);
  EXPECT_EQ(RecordingFiles().size(), 4u);
  LocalRecord::DeleteExcessCopies("", 1);
  EXPECT_EQ(RecordingFiles().size(), 3u);
  EXPECT_TRUE(Files::Exists(own) && Files::Exists(fetched) && !Files::Exists(copy));
}

TEST_F(Library, SomeEditionsCanShareRecordingsAsPictures) {
  SaveOwnRecording<SingGameRecorder>("zola-20021-50");
  sdkhelper::Instance()._sdk = "taiguo";
  // Replaces the check for the edition with a function that runs the action at once, so the test
  // does not depend on the server's switches.
  Lua("function GlobalSwitchManager:ExecuteAction(editions, index, action) action() end");
  library.Enter();
  library.Tap(0, "/Right/Share");
  Tap("LumoSelectSharePlatform/close");
  Tap("TakePhotoWindow/Mask/TopRight/ButtonClose");
  library.Choose("ToggleDance");
  library.Tap(0, "/Song");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_02");
  WaitFor("GameResultTakePhotoWindow");
  // The edition is kept in a singleton and would otherwise carry over into the next test.
  sdkhelper::Instance()._sdk.clear();
}

TEST_F(Library, SearchFindsSongsAndPlayers) {
  MeetAda();
  library.Enter("ToggleDance");
  auto search = [&](const std::string& words) {
    Type("MuseumSearch/Input", words);
    Tap("MuseumSearch/ButtonOK");
    Seconds(1);
  };
  Tap(library.kCenter + "ButtonSearch");
  Type("MuseumSearch/Input", "kofi");
  // The first search is sent with the Return key, while the helper above uses the button, so both
  // ways are covered.
  Input::PostKey(Key::Return);
  Seconds(1);
  EXPECT_EQ(library.Text(0, "/Name"), "Kofimbo");
  EXPECT_EQ(library.Find(1), nullptr);
  server.CutLines();
  // Kofimbo's search left a single row, so a fourth one can only appear when the new connection
  // has loaded the whole list again.
  Until("all dances on a new line", [&] { return library.Find(3) != nullptr; }, 60);
  Shot("all_again");  // reused rows must look like new ones
  // The search is sent right before the line is cut, so its answer may be lost. The client has to
  // ask again after it reconnects and must not fall back to the full list.
  ClientMsgDispatcher::Instance().Dispatch(MH_Museum, MA_Search, {"noor"});
  server.CutLines();
  Until("what was asked on the old line", [&] { return library.Text(0, "/Name") == "Noorli"; }, 60);
  library.Choose("ToggleSearch");
  search("zolimba");  // the client may be offline: the previous answer can arrive before the cut
  Until("her song", [&] { return library.Text(0) == "Paper Boats"; }, 60);
  Shot("found");
  library.Tap(0);
  Until("the playback", [&] { return records.IsReplay(); }, 60);
  Tap("SingGameWindow/Container/TopRight1/ButtonClose");
  // Coming back from playback must show the earlier search result, not an empty or full list.
  Until("what was found", [&] { return Reaches(library.kBack) && library.Text(0) == "Paper Boats"; }, 60);
  ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {1.0f});  // as if the client resumed
  library.Choose("ToggleDance");
  Until("all dances again", [&] { return library.Find(3) != nullptr; });
  library.Tap(0, "/Song");
  Until("the player's menu", [&] { return Sees("PopupMenuWindow"); });
  Shot("menu");
}
