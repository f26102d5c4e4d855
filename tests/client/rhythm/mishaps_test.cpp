// Tests rounds that go wrong: unplayable charts, lost connections, leaving at a bad moment.
#include "client/core/helper.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/resources/optional_files.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

namespace {

const std::string kBegin = "DanceWaitingWindow/Container/BottomRight/Begin";

struct FailedRounds : Rehearsing {
  void BeginRound() {
    Tap(kBegin);
    Until("the count-down", [] { return room().Game && room().Game->m_IsReady; });
    game = room().Game;
  }
  // Keeps the client offline until the test holds. Each poll cuts the lines again before it looks,
  // and meanwhile the empty handler swallows messages. Setting it to null at the end lets them
  // pass again, so the client can reconnect from then on.
  void CutLinesUntil(const std::string& expected, const std::function<bool()>& test) {
    server.Do([&] { server.between = [](auto&, auto&) {}; });  // else Juno might reconnect between cuts
    Until(expected, [&] { return server.CutLines(), test(); });
    server.Do([&] { server.between = nullptr; });
  }
};

}  // namespace

TEST_F(FailedRounds, AnUnreadableChartLeadsBackToTheRoom) {
  ExpectErrors("the tempo is no number", "There is no step file", "is damaged");
  // Each entry pairs a mode with script text that names a method and replaces it: a chart without
  // a valid tempo, a difficulty 4 for which no step file exists, and a drum chart where the
  // classic mode expects its own format.
  const std::pair<int, const char*> damages[] = {
      {3, "class, name, damaged = DanceSongData, 'GetNotesText', function() return '#BPM none' end"},
      {1, R"(class, name = ClassicsDanceController, 'PrepareDatas'
             damaged = function(self, mode, song, _, ...) body(class, name)(self, mode, song, 4, ...) end)"},
      {1, R"(class, name = Common.ResourceLoader, 'Load'
             damaged = function(path, ...)
               return body(class, name)(path:gsub('Classic/(.*)%.bytes', 'Taigu/%1.txt'), ...)
             end)"},
  };
  Create({});
  for (auto [mode, damage] : damages) {
    SCOPED_TRACE(damage);
    Room::ChangeModeReq(mode, false);
    Until("the mode", [&] { return static_cast<int>(room().RoomInfo->gamemode) == mode; });
    WaitForCompany();
    // The names are local to this chunk, so the global function mend keeps hold of them for the
    // later call. Clearing the entry removes the replacement, and the native method answers again.
    Lua(
        Format("local class, name, damaged\n{0}\nclass[name] = damaged\n"
               "function mend() class[name] = nil end",
               damage));
    Tap(kBegin);
    Until("the stage", [&] { return !Sees("DanceWaitingWindow"); });
    WaitForRoom();
    Shot("back_in_the_room");
    EXPECT_FALSE(room().Game);
    Until("the room's music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });
    Lua("mend()");
  }
  // The room must still be usable after three failed starts, so an ordinary round has to reach its
  // count-down.
  WaitForCompany();
  BeginRound();
}

TEST_F(FailedRounds, ARecordingWithADamagedChartIsNotPlayed) {
  DanceRecorder recorder;
  auto& info = *(recorder.roomInfo->roominfo = std::make_shared<Qm::PacketRoomInfo>());
  info.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_TAIKO;
  info.musicid = 20025;
  recorder.roomInfo->self = usersn;
  recorder.SetRecordNotesText("#BPM none");
  ASSERT_TRUE(recorder.Save());
  const LibraryTaps library{*this};
  library.Enter();
  library.Tap(0);
  Until("why", [&] { return Sees("TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), Helper::GetLanguage("library_damaged"));
  // A damaged recording must not leave the client in replay mode, and the library must still take
  // input.
  EXPECT_TRUE(!GameRecordManager::Instance().IsReplay() && Reaches(library.kBack));
}

TEST_F(FailedRounds, ASlowSongDownloadShowsAMessageAndCanBeLeft) {
  const std::string hud = "TaiguDanceWindow/Hud/", song = "Optional_2/music/20021.mp3",
                    newcomers = "Optional_2/music/20023.mp3";
  // The songs may already be installed from earlier use. They are removed first, as otherwise
  // nothing would be fetched and the message would not appear.
  for (auto& each : {song, newcomers}) {
    std::filesystem::remove(Device::persistentPath + "/" + Upstairs::InstalledPath(each));
    ASSERT_FALSE(OptionalFiles::AreHere(each));
  }
  // Slows the download so much that the message can be seen and the player can leave before the
  // song is complete.
  updates.faults.bytesPerSecond = 20000;
  Create({.password = "alone"});
  Tap(kBegin);
  WaitFor(hud + "Loading", 60);
  EXPECT_EQ(Text(hud + "Loading"), Helper::GetLanguage("sing_fetching"));
  Seconds(0.5);
  Shot("slow_song");
  Tap(hud + "Right/Live/Pads/Back");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitForRoom();
  EXPECT_FALSE(OptionalFiles::AreHere(song));
  updates.faults.bytesPerSecond = 0;
  // The download goes on after the player has left the round. A rate of 0 lifts the limit set
  // above.
  Until("the song, though nobody dances", [&] { return OptionalFiles::AreHere(song); }, 60);
  Client::Send<Qm::CS_PacketChangeMusicReq>([](auto& request) { request.musicid = DanceSongData::kLesson; });
  Until("the song that stands for the lesson", [&] { return OptionalFiles::AreHere(newcomers); });
}

TEST_F(FailedRounds, LeavingAfterTheResultsLeadsBackToTheRoom) {
  Create({.password = "alone"});
  BeginRound();
  // Setting the time left to one second ends the round without dancing the whole song.
  game->m_LeftTime = 1;
  Until("the round's end", [] { return room().serverMsgGameEnd; });
  // Leaves only after the server has reported the end, when the round is over but its game still
  // exists.
  game->LeaveCallBack(true);
  WaitForRoom();
}

TEST_F(FailedRounds, ALongDisconnectEndsTheRoundAndTheMusicPlaysAgain) {
  Create({.password = "alone"});
  BeginRound();
  // The music time keeps growing while the lines are cut, so the round itself runs on offline for
  // a while.
  CutLinesUntil("a long time", [&] { return game->m_MusicTime > 15; });
  Until(
      "the music", [] { return !Room::CurrentRoom() && SoundController::Instance->BgAudio()->IsPlaying(); },
      60);
}

TEST_F(FailedRounds, TheStartAndTheResultsArriveThoughTheConnectionWasDead) {
  Create({.password = "alone"});
  LoseAnswer<Qm::CS_PacketGameStartReq>(*this, [] { Room::StartGameReq(0); });
  Until("the count-down", [] { return room().Game && room().Game->m_IsReady; });
  // With one second left, the game soon sends its own end request, and this is the one whose
  // answer gets lost.
  LoseAnswer<Qm::CS_PacketGameEndReq>(*this, [] { room().Game->m_LeftTime = 1; });
  WaitFor("DanceResultWindow");
}

TEST_F(FailedRounds, LeavingWhileOfflineShowsTheReconnectAndAllowsANewRound) {
  Create({.password = "alone"});
  BeginRound();
  CutLinesUntil("the notice", [&] { return Sees("TaiguDanceWindow/Hud/Top/Offline"); });
  game->LeaveCallBack(true);
  // The lines stay cut after the player has chosen to leave, until the window offers to sign in.
  // Then messages pass again, and the client must find the way back to the room without a tap on
  // that button.
  CutLinesUntil("the way to sign in", [&] { return Reaches("ReconnectServerWindow/Board/SignIn"); });
  WaitForRoom();
  BeginRound();
}

TEST_F(FailedRounds, NotesDestroyedByScriptsDoNotEndTheMatch) {
  ExpectErrors("DanceGame.Update");
  constexpr int kDrum = 3, kBubbles = 4;
  for (const int mode : {kDrum, kBubbles}) {
    SCOPED_TRACE(mode);
    Rehearse({.mode = mode});
    int apart = 0;
    // Looks once per second of music, so that long notes are caught while their objects exist.
    for (float time = 1; time < 40; ++time) {
      DanceTo(time);
      ASSERT_TRUE(game);
      for (auto& [key, notes] : game->m_Controller->m_AllLongNotes)
        for (auto& note : notes) {
          if (!note->noteObj) continue;
          // The exchange stands first because it must empty the list even if the note also has a
          // pointObj1. The counter proves at the end that something was really taken apart.
          apart += !std::exchange(note->lineObjs, {}).empty() || note->pointObj1;
          if (note->pointObj1) Destroy(note->pointObj1);
        }
    }
    EXPECT_GT(apart, 0);
  }
}
