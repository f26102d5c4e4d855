// Tests rules for every mode. To add a mode, teach it to PerfectPlayer.
#include "client/core/dir_container.hpp"
#include "client/model/media/my_media_info.hpp"
#include "client/model/records/dance_recorder.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/media/library_taps.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

using enum DanceScore;

namespace {

constexpr int kBubbles = 4;

// Keeps two lists during a playback: judged holds what the game reports, and seen holds the grades
// that the controller works out again from the strokes. Tests compare the two, or either with the
// original round.
struct Replaying : Rehearsing {
  std::vector<DanceScore> seen;  // grades judged from the strokes, not those in the recording

  void WatchPlayback() {
    Until(
        "the playback", [] { return Room::Replay && Room::Replay->Game && Room::Replay->Game->m_IsReady; },
        60);
    // The playback creates a game of its own, so the recording of judgements has to be attached to
    // that one, once it is ready.
    RecordJudgements(Room::Replay->Game.get());
    Script::SetGlobal("noteSeen",
                      Callback<void(DanceScore)>([this](DanceScore score) { seen.push_back(score); }));
    // The replacement notes the grade and then calls the native method, so the playback goes on as
    // usual. It relies on the global noteSeen, which is set just before.
    Lua(R"(DanceController.UpdateScore = nil  -- the last playback's
    function DanceController:UpdateScore(score)
      noteSeen(score)
      body(DanceController, 'UpdateScore')(self, score)
    end)");
  }
};

struct EveryMode : Replaying, testing::WithParamInterface<int> {
  const int mode = GetParam();

  void CreateAndStart(const std::string& password = "") {
    Create({.mode = mode, .song = 20026, .diff = 2, .password = password});
    // A room with a password stays without company, so there is nobody to wait for.
    if (password.empty()) WaitForCompany();
    Start();
  }
  // Separate from the creation of the room, so that a test can start several rounds in the same
  // one.
  void Start() {
    Room::StartGameReq(0);
    Until("the count-down", [] { return room().Game && room().Game->m_IsReady; }, 60);
    RecordJudgements(room().Game.get());
  }
  void DanceWithServer(float musicTime) {  // dances while the client receives the server's messages
    Until("the song's progress", [&] { return game->m_MusicTime >= musicTime; }, 120);
  }
  // Counts what a round may leave in the world: root nodes of its effects, plus one if a
  // DanceController still exists. After leaving, the sum must be 0.
  static int CountMatchObjects() {
    int count = 0;
    for (auto& scene : World::Scenes())
      for (Node* root : scene->Roots())
        if (root->name.starts_with("MatchEffect")) ++count;
    return count + (World::FindComponent<DanceController>() != nullptr);
  }
};

std::vector<int> ModeNumbers() {
  std::vector<int> numbers;
  for (auto& mode : PerfectPlayer::Modes()) numbers.push_back(mode.number);
  return numbers;
}

// The parameter is the mode's number, which is no index into the list, so the name is looked up by
// the position of the test.
INSTANTIATE_TEST_SUITE_P(, EveryMode, testing::ValuesIn(ModeNumbers()),
                         [](auto& each) { return PerfectPlayer::Modes()[each.index].name; });

}  // namespace

// Dances each chart once, at a varying frame rate: 60 frames a second, a frame of 200 ms, then 30 a second.
TEST_P(EveryMode, HittingEveryNoteOnTimeCausesNoMiss) {
  // Frames 0 to 11 take 1/60 s each, frame 12 takes 0.2 s, and frames 13 to 52 take 1/30 s each,
  // about 1.73 s in all. The frame counter is not reset between charts, so the long frame falls on
  // different notes.
  constexpr int kQuickFrames = 12, kCycle = 53;
  PerfectPlayer hands;
  int frame = 0;
  for (int song = 20021; song <= 20028; ++song)
    for (int diff : {1, 2, 3}) {
      SCOPED_TRACE(Format("song {0}, difficulty {1}", song, diff));
      Rehearse({.mode = mode, .song = song, .diff = diff});
      // The count-down has no notes to hit, so it is passed in coarse steps.
      DanceTo(-0.5f, 0.25);
      while (game->m_LeftTime > 0) {
        const int beat = frame++ % kCycle;
        Step(beat < kQuickFrames ? 1.0 / 60 : beat == kQuickFrames ? 0.2 : 1.0 / 30);
      }
      EXPECT_EQ(Count(DS_Miss), 0);
      EXPECT_GT(Count(DS_Perfect), 10 * (Count(DS_Bad) + Count(DS_Cool) + Count(DS_Great)));
      EXPECT_TRUE(game->m_Controller->allcombo);
    }
}

TEST_P(EveryMode, WithoutTapsEveryNoteIsMissed) {
  // No PerfectPlayer is created here, so nothing taps.
  Rehearse({.mode = mode, .diff = 3});
  int notes = 0, bombs = 0;
  // Bombs are counted apart, because leaving a bomb alone is judged, but not as a miss.
  for (auto& [key, taps] : game->m_Controller->m_AllShortNotes)
    for (auto& note : taps) ++(note->noteNum == kBombNote ? bombs : notes);
  // Roll notes are left out, as ignoring them need not cause a miss.
  for (auto& [key, holds] : game->m_Controller->m_AllLongNotes)
    notes += std::ranges::count_if(holds, [](auto& note) { return note->noteNum != kRollNote; });
  DanceTo(game->m_LeftTime + 0.5f, 0.1);
  // A long note may be missed more than once, so the count is only a lower bound. The maximum with
  // 1 makes a chart without notes fail.
  EXPECT_GE(Count(DS_Miss), std::max(notes, 1));
  EXPECT_EQ(std::ssize(judged), Count(DS_Miss) + bombs);
  EXPECT_EQ(std::ranges::count(sent, "end 100"), 1);
}

// Chart line L sounds (L + 1) lines into the song's file, and is heard MusicOffset later.
TEST_P(EveryMode, SoundAndNotesStayTogetherThroughPauses) {
  constexpr float kOffset = 0.25f;
  ::Settings::SetFloat("MusicOffset", kOffset);
  Rehearse({.mode = mode});
  PerfectPlayer hands;
  ASSERT_TRUE(game->m_AudioClip->IsLoaded()) << "the song would begin late";
  // Lets ten seconds pass while the world is paused. Neither the song nor the notes may move on by
  // them, and the step of 0 runs a frame without adding time.
  auto pause = [&] {
    World::Pause(true);
    Time::Turn(10);
    World::Pause(false);
    Step(0);
  };
  const float lead = game->m_MusicTime;
  pause();
  EXPECT_FALSE(game->m_IsStart) << "the count-down has been skipped";
  EXPECT_FLOAT_EQ(game->m_MusicTime, lead);
  for (float time : {5.0f, 15.0f}) {
    DanceTo(time, 1.0 / 60);
    pause();
    Frames(3);
    const auto& song = *game->m_SongData;
    const float waits = mode == 1 ? song.WaitTime() : 0;
    // With a StickTime of 0.1 s and the judge line at 15, the chart is at (15 + 1) * 0.1 = 1.6 s,
    // and with the offset of 0.25 s the sound has to be at 1.85 s. Mode 1 also adds the song's
    // WaitTime.
    const float seen = (game->m_Controller->m_JudgeLine + 1) * song.StickTime() + waits;
    EXPECT_NEAR(seen + kOffset, SoundController::Instance->MusicAudioOrigin()->Time(), 0.02) << "at " << time;
  }
  EXPECT_EQ(Count(DS_Miss), 0);
}

TEST_P(EveryMode, TheReplayOfARoundShowsTheSameResults) {
  CreateAndStart();
  PerfectPlayer hands;
  hands.unsteady = 0.04;
  for (float time : {12.0f, 20.0f, 26.0f, 34.0f}) {
    DanceWithServer(time);
    // True only after the first stop, so the hands rest from 12 s to 20 s. This ensures that the
    // round contains misses to compare.
    hands.rests = time < 15;
    Shot("round");
  }
  auto recorder = GameRecordManager::Instance().Dance();
  Until("the results", [&] { return !recorder->baseInfo->results.empty(); }, 120);
  // Copies are needed, because the playback records into judged again and the game of this round
  // will be gone by then.
  const auto danced = judged;
  const auto scores = game->m_RoleScores;
  const unsigned combo = game->m_Controller->m_ComboNum;
  ASSERT_GT(Count(DS_Miss), 0);
  ASSERT_EQ(recorder->baseInfo->results.size(), 4u);
  for (auto& result : recorder->baseInfo->results) EXPECT_EQ(scores.at(result->usersn), result->score);
  Tap("DanceResultWindow/Buttons/Save");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  LeaveResultsAtOnce();
  Until(
      "the square", [&] { return !Room::CurrentRoom() && (Sees("CommunityWindow") || Sees("HallWindow")); },
      60);

  const LibraryTaps library{*this};
  Open("MuseumWindow");
  library.Choose("ToggleMine");
  library.Tap(0);
  WatchPlayback();
  const auto& due = *GameRecordManager::Instance().Dance()->baseInfo;
  // The playback takes events off the front of these lists as they fall due. One that is older
  // than the music time has been left waiting.
  auto waits = [&](auto& events) { return !events.empty() && events.front()->time < game->m_MusicTime; };
  DanceTo(26, 1.0 / 15);
  EXPECT_FALSE(waits(due.selfRate) || waits(due.selfHitKeys) || waits(due.selfHitTouchs)) << "it lags behind";
  Shot("playback");
  DanceTo(recorder->baseInfo->gamelen + 1);
  EXPECT_EQ(judged, danced);
  if (mode != kBubbles) {  // playback does not judge bubbles
    // Grades worked out from the strokes are compared only by their number of misses, while the
    // reported grades above must agree one by one.
    EXPECT_EQ(std::ranges::count(seen, DS_Miss), std::ranges::count(danced, DS_Miss));
  }
  EXPECT_EQ(game->m_RoleScores, scores);
  EXPECT_EQ(game->m_Controller->m_ComboNum, combo);
  EXPECT_FALSE(Sees("DanceResultWindow/SelfResult/Rewards/Gold")) << "nobody is paid for watching";
  Guest ada(server, "Ada");
  ada.Ask<Qm::CS_PacketRoomCreateRes, Qm::CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomname = "Come over"; });
  // An invitation arrives while the results of the playback are open. Declining it must still lead
  // back to the library.
  server.Do([&] {
    server.FindPlayer(ada.usersn)->Ask<Qm::CS_PacketInviteReq>(0, [&](auto& request) {
      request.targetsn = {usersn};
    });
  });
  Seconds(0.5);
  Tap("DanceResultWindow/Buttons/OK");
  Tap("RoomAcceptInviteWindow/Cancel");
  Until("the list", [&] { return !game && Reaches(library.kBack); }, 60);
}

TEST_P(EveryMode, ADisconnectChangesNoResult) {
  CreateAndStart("alone");
  PerfectPlayer hands;
  auto recorder = GameRecordManager::Instance().Dance();
  // The first round of the loop loses the client's reports from 10 s to 20 s, as the server
  // ignores them. The second, from 32 s to 40 s, loses only the answers, so the server has already
  // counted what the client may send again. Counting nothing or counting twice would both show in
  // the results.
  for (const bool isHeard : {false, true}) {  // `isHeard`: only the server's answers are lost
    DanceWithServer(isHeard ? 32 : 10);
    if (isHeard)
      server.Do([&] { server.between = [](auto&, auto&) {}; });
    else
      server.Replace<Qm::CS_PacketGameInGameReq>([](auto&, auto&) {});
    hands.rests = isHeard;  // misses after the first change neither score nor combo
    DanceWithServer(isHeard ? 40 : 20);
    hands.rests = false;
    const int before = game->m_RoleScores[usersn];
    // The line is cut before the server listens again, so the client has to make up for the lost
    // messages after it reconnects.
    server.CutLines();
    server.Restore<Qm::CS_PacketGameInGameReq>();
    server.Do([&] { server.between = nullptr; });
    Until("three seconds offline",
          [&] { return server.CutLines(), game->m_MusicTime > (isHeard ? 43 : 23); });
    Shot("offline");
    // A rising score shows that the server's answers arrive again after the cut.
    Until("the score to go on", [&] { return game->m_RoleScores[usersn] > before; });
  }
  Until("the results", [&] { return !recorder->baseInfo->results.empty(); }, 120);
  EXPECT_GT(Count(DS_Miss), 0);
  // The server's totals must equal the client's own judgements, although messages were lost on the
  // way in both directions.
  EXPECT_EQ(recorder->baseInfo->results[0]->miss, Count(DS_Miss));
  EXPECT_EQ(recorder->baseInfo->results[0]->perfect, Count(DS_Perfect));
}

TEST_P(EveryMode, LeavingAtAnyMomentLeavesNothingBehind) {
  // Each entry is a moment at which the round is left. The conditions read game anew on every
  // call, because every pass of the loop has another round.
  const std::pair<const char*, std::function<bool()>> moments[] = {
      {"the count-down", [&] { return game->m_Spirt2->IsActive(); }},
      {"a show time, or the middle", [&] { return game->inShowTime || game->m_LeftTime < 30; }},
      {"the last second", [&] { return game->m_LeftTime <= 1; }},
  };
  auto escape = [] {
    Input::PostKey(Key::Escape);
    Input::Post({.kind = InputEvent::Kind::Key, .code = static_cast<int>(Key::Escape), .down = false});
  };
  CreateAndStart("alone");
  // The frame rate from before the match is remembered here and must be restored each time the
  // round is left.
  const int frames = Lua("return Match.current.framesBefore").To<int>();
  escape();
  WaitFor("MessageBoxWindow");
  Seconds(0.5);  // new message boxes ignore input at first
  // The second press answers the question with no, so the round goes on and can be left for good
  // in the loop.
  escape();
  Until("the question taken back", [this] { return !Sees("MessageBoxWindow"); });
  Seconds(0.5);  // the game ignores keys right after a message box
  for (auto& [moment, hasCome] : moments) {
    SCOPED_TRACE(moment);
    EXPECT_EQ(game->m_RoleScores[usersn], 0);
    EXPECT_TRUE(room().Scene->m_Scene->IsActive());
    while (!hasCome()) Step(0.2);
    escape();
    Tap("MessageBoxWindow/Mask/Background/OK");
    WaitForRoom();
    Seconds(1);
    EXPECT_FALSE(game);
    EXPECT_EQ(CountMatchObjects(), 0);
    EXPECT_FALSE(SoundController::Instance->MusicAudioOrigin()->IsPlaying());
    EXPECT_EQ(Device::framesPerSecond, frames);
    EXPECT_TRUE(Sees("DanceWaitingWindow"));
    // Starts the round for the next moment. After the last one, this round is danced to show that
    // notes and judgements still work.
    Start();
  }
  PerfectPlayer hands;
  DanceTo(15);
  EXPECT_GT(Count(DS_Perfect), 0);
  EXPECT_EQ(Count(DS_Miss), 0);
}

// The charts of both songs have changed since the recordings were made.
TEST_F(Replaying, AnOldRecordingReplaysItsOwnChart) {
  for (const std::string round : {"falling", "drum"}) {
    SCOPED_TRACE(round);
    // The list would otherwise still hold the grades of the round before and could not equal
    // judged.
    seen.clear();
    GameRecordManager::Instance().ReplayGame("tests/client/rhythm/files/" + round + ".replay");
    WatchPlayback();
    DanceTo(game->m_LeftTime);
    EXPECT_GT(judged.size(), 100u);
    EXPECT_EQ(seen, judged);
    Tap("DanceResultWindow/Buttons/OK");
    Until("the way back", [this] { return !game; }, 60);
  }
}

TEST_F(Replaying, AWatchedRoundHasNoNotesAndCannotBeShared) {
  DanceRecorder round;
  round.Load(Bytes(*Files::Read("tests/client/rhythm/files/falling.replay")));
  auto& players = round.roomInfo->players;
  // Cuts the list to the dancers and adds a copy of the first player behind them, the place of a
  // watcher. With self set to the same number, the recording counts as watched. The copy keeps the
  // first dancer's own entry unchanged.
  players.resize(Room::kDancers);
  players.push_back(Message::Copy(*players[0]));
  players.back()->baseinfo->usersn = round.roomInfo->self = usersn;  // Juno watched
  const std::string path = Files::Join(DirContainer::Instance().museum(), round.StandardFileName());
  round.Save(path);
  const auto own = LocalRecord::FindOwnRecordings();
  ASSERT_EQ(own.size(), 1u);
  EXPECT_TRUE(own[0]->isWatched);

  GameRecordManager::Instance().ReplayGame(path);
  WatchPlayback();
  DanceTo(8);
  Shot("watched_playback");
  EXPECT_FALSE(game->m_Controller->IsActive());
  // A watcher made no strokes, so there is nothing to judge during the playback.
  EXPECT_TRUE(seen.empty());
}

TEST_F(Replaying, InhabitantsRecordingsMatchTheCurrentCharts) {
  for (const char* name : {"jun-20022-2", "noor-20026-3", "ravi-20024-4"}) {
    DanceRecorder round;
    round.Load(Bytes(*Files::Read(Format("content/recordings/{0}.replay", name))));
    const Qm::PacketRoomInfo& info = *round.roomInfo->roominfo;
    auto song = MusicManager::Instance().GetDanceSongData(static_cast<std::uint32_t>(info.musicid));
    // Compares inside EXPECT_TRUE, since EXPECT_EQ would print both charts in full when they
    // differ.
    EXPECT_TRUE(round.GetRecordNotesText() == song->GetNotesText(info.gamemode, info.diff))
        << name << " is of an older chart; build/play/recordings content/recordings makes them anew";
  }
}
