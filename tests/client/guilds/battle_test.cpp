/*
 * Plays guild battles through the client's windows against a server that the tests can also reach
 * into. The fixture sets the date, puts the player in a guild and taps its way to the song list. A
 * test then dances a song, or makes the server refuse, damage or withhold an answer, and compares
 * what the player sees with what the server has kept. Work on the server's state goes through
 * server.Do, while Seconds, Until and WaitFor let the client go on. A song that shows bat still
 * has its try; rebat means that the try is used.
 */
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/data/lzma.hpp"
#include "server/guilds/battle/battles.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/playing.hpp"
#include "tests/client/rooms/what_was_won.hpp"
#include "tests/server/handler_replacement.hpp"
#include "tests/start_date.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// Declarators are initialised from left to right, so kWindow is ready when kSongs is built from
// it.
const std::string kWindow = "GuildBattleBatDetailWindow/mask/cc/", kSongs = kWindow + "Scroll View/Grid/";

// Saturday, during a guild battle. The player is in a guild of inhabitants.
struct GuildBattleDay : StartDate, Playing {
  // Bases are constructed in the order of their declaration, so the date is set before Playing is
  // built. The other way round, Playing would begin on the Wednesday that FreshStart sets by
  // default.
  GuildBattleDay() : StartDate({.year = 2026, .month = 6, .day = 6, .hour = 12}) {
    Seconds(1);  // players who join after the line-up was chosen may dance
    server.Do([&] {
      Server::Guilds::AddMember(server, server.store.FindByName<Kept::Guild>("drum street"), usersn);
      Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    // The guild reaches the client by a message. Without this wait a test could enter the arena
    // while the client still knows of no guild.
    Until("the guild", [] { return GuildManager::Instance().SelfGuildInfoDetail != nullptr; });
  }
  // Dates in the tests are local times, whereas SetClocks takes UTC.
  void SetClock(Date date) { SetClocks(*this, date.LocalToUtc()); }
  void GoToArena() {
    Open("GuildWindow");
    Tap("GuildWindow/Mask/Bottom/MyGuildActive/Right/buttons/btn_battle");
    WaitFor("DanceGameArenaStageWindow/Battle/Go");
    Seconds(0.7);
    Shot("arena");
  }
  // Waits for the grid first and then for the first song's button, because the grid can be there
  // before its songs are.
  void GoToBattle() {
    GoToArena();
    Tap("DanceGameArenaStageWindow/Battle/Go");
    WaitFor(kSongs);
    Until("the songs", [&] { return Sees(kSongs + "song_0/bat"); });
  }
};

}  // namespace

TEST_F(GuildBattleDay, ASongIsDancedAgainstThreeRecordedRuns) {
  GoToBattle();
  Seconds(1);
  Shot("battle");
  Tap(kSongs + "song_0/detail");
  Seconds(0.7);
  Shot("song");
  Tap("GuildBattleSongDetailWindow/Mask/Board/Background/btn_close");
  Tap(kSongs + "song_0/bat");
  Seconds(0.1);
  Shot("mask");
  // Stays in scope until the end of the test, and so covers the whole song.
  PerfectPlayer hands;
  Until("the match", [] { return Room::IsGaming(); });
  auto& battle = GuildBattleMgr::Instance();
  EXPECT_EQ(battle._gameRecorders.size(), 3u);
  Seconds(40);
  Shot("dance");
  // This is enough for a new level. It is given in mid-song so that the level-up is due long
  // before the results are closed, which is checked further down.
  server.Do([&] { Server::Experience::Give(server, usersn, 1000); });
  // Going back only asks a question. Cancel keeps the match running, so the result window can
  // still be awaited below.
  Room::CurrentRoom()->Game->OnBack();
  EXPECT_TRUE(Text("MessageBoxWindow/Mask/Background/Board/Label").starts_with("This song counts"));
  Shot("leave");
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  // Checks methods that are called only by scripts.
  EXPECT_EQ(Lua("return GuildBattleMgr.Instance:SortScoreRankBySlotFun(1, 7, 0, 7)").To<int>(), -1);
  // Gives all four dancers the score 7 and has the ranking rebuilt. Lua counts from 1, so
  // ranking[4] is the last place, which has to be the player's.
  EXPECT_EQ(Lua("local game = Match.current "
                "for _, entry in ipairs(game.ranking) do game.m_RoleScores[entry.data.ID] = 7 end "
                "game:UpdateUI() return game.ranking[4].data.ID")
                .To<int>(),
            usersn)
      << "of equal scores the recorded ones came first";
  Lua("GuildBattleMgr.Instance:GetHisUserScore(Match.current)");
  // The id is read between the removal and the return of the recorded dancers, so 0 means that
  // slot 1 is empty meanwhile. They are put back before the match goes on.
  EXPECT_EQ(Lua("local players = Room.CurrentRoom().Players "
                "GuildBattleMgr.Instance:DelHisRoleData(players) "
                "local id = Room.CurrentRoom():SlotID(1) "
                "GuildBattleMgr.Instance:AddHisRoleData(players) return id")
                .To<int>(),
            0);
  WaitFor("DanceResultWindow", 90);
  Seconds(4);
  Shot("result");
  const auto& results = GameRecordManager::Instance().Dance()->baseInfo->results;
  // Three recorded dancers and the player make four. The test has to stop here on any other count,
  // because results[3] is read next.
  ASSERT_EQ(results.size(), 4u);
  EXPECT_GT(results[3]->score, 0);
  const auto hers = std::ranges::find_if(results, [&](auto& each) { return each->usersn == usersn; });
  ASSERT_NE(hers, results.end());  // Juno's rank may vary: the message box may have broken her combo
  // The server must have kept the same run as the client: complete, with the same score and with a
  // recording. Runs are numbered from 1, so the size of the list is the number of the last run.
  server.Do([&] {
    auto& now = Server::Battles::Current(server);
    auto& run = *now.runs.back();
    EXPECT_TRUE(run.iscomplete);
    EXPECT_EQ(run.score, (*hers)->score);
    EXPECT_TRUE(Server::Battles::RecordingOf(server, static_cast<int>(now.runs.size())).file);
  });
  {
    // The hold on the server's messages lasts until the end of this block. The level-up window may
    // appear only after that, which is why it is tapped outside the block.
    const HeldServerMessages lateLine(*this);
    Tap("DanceResultWindow/Buttons/OK");
    Seconds(1);
    EXPECT_FALSE(Sees("RoleLevelUpWindow")) << "she still sees the results";
  }
  Tap("RoleLevelUpWindow/Board/Ok");
  // The run has used up the try, so the song is now recognised by rebat instead of bat.
  CloseRewardWindows(*this, kSongs + "song_0/rebat");
  Seconds(0.7);
  Shot("after");
  Tap("GuildBattleBatDetailWindow/mask/TopLeft/ButtonBack");
  Tap("DanceGameArenaStageWindow/TopLeft/Back");
  WaitFor("CommunityWindow/BottomRight");
}

// The server refuses one recording, and sends two damaged ones.
TEST_F(GuildBattleDay, InvalidOpponentRecordingsDoNotStopTheBattle) {
  ExpectErrors("cannot be danced against");
  ExpectErrors("_file");
  ExpectErrors("is damaged");
  // The handler writes this count and the test reads it, possibly on different threads.
  std::atomic<int> asked = 0;
  const HandlerReplacement<Qm::CS_PacketBattleReplayReq> damaged(
      server, [&](Session& player, const Qm::CS_PacketBattleReplayReq& request) {
        player.Send<Qm::CS_PacketBattleReplayRes>([&](auto& answer) {
          answer.id = request.id;
          answer.playersn = request.playersn;
          // The count rises here, so the next line already sees the new value. Request 1 is
          // refused, request 2 gets bytes that cannot be unpacked, and request 3 gets a valid
          // archive whose content is no recording, which shows only after unpacking.
          answer.res = ++asked == 1 ? Qm::ret_error_code::ERROR_OPERATE_FAILED : Qm::ret_error_code{};
          answer.replay = Bytes(asked == 2 ? "no archive" : Lzma::Pack("no recording"));
        });
      });
  GoToBattle();
  Tap(kSongs + "song_0/bat");
  Until("the match", [] { return Room::IsGaming(); });
  // There is one request for each opponent and none is repeated after a failure. The match starts
  // all the same, with no recorded dancer in it.
  EXPECT_EQ(asked, 3);
  EXPECT_TRUE(GuildBattleMgr::Instance()._gameRecorders.empty());

  // From here on the upload of the player's own run is refused, too. She is told so in a message
  // box and returns to a song that shows rebat: the try is used even so.
  ExpectErrors("refuses the run");
  server.Replace<Qm::CS_PacketBattleUploadFileReq>([](Session& player, const auto&) {
    player.Send<Qm::CS_PacketBattleUploadFileRes>(
        [](auto& answer) { answer.res = Qm::ret_error_code::ERROR_OPERATE_FAILED; });
  });
  PerfectPlayer hands;
  WaitFor("MessageBoxWindow/Mask/Background/OK", 150);
  Seconds(0.5);
  Shot("refused");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the way back", [&] { return Sees(kSongs + "song_0/rebat"); }, 40);
}

// The battle's room has no window: without a round, players would be stuck in it.
TEST_F(GuildBattleDay, AFailedStartReturnsThePlayerToTheSongList) {
  GoToBattle();
  // In the first round the server answers with an error; in the second it stays silent and the
  // connection is cut. Both must end without a room and with bat still on the song, so neither
  // costs the try.
  for (const bool isLost : {false, true}) {
    std::atomic<bool> isAsked = false;
    // Refers to isAsked and is declared after it, so it is destroyed first and never writes to a
    // flag that is gone. It ends with each round, so the last tap of the test meets the usual
    // handler.
    const HandlerReplacement<Qm::CS_PacketGameStartReq> refusing(server, [&](Session& player, const auto&) {
      if (player.usersn == usersn) isAsked = true;  // inhabitants send this request, too
      if (isLost) return;
      player.Send<Qm::CS_PacketGameStartRes>(
          [](auto& answer) { answer.res = Qm::ret_error_code::ERROR_OPERATE_FAILED; });
    });
    Tap(kSongs + "song_0/bat");
    Until("the request", [&] { return isAsked.load(); }, 40);
    if (isLost) server.CutLines();
    Until("the way back", [&] { return !Room::CurrentRoom() && Sees(kSongs + "song_0/bat"); }, 40);
  }
  Tap(kSongs + "song_0/bat");  // the battle can be started again
  Until("the match", [] { return Room::IsGaming(); }, 40);
}

TEST_F(GuildBattleDay, ASongThatDoesNotLoadCostsNoTry) {
  GoToBattle();
  // Calls back at once with nil, as for a song that cannot be found. The room is opened and then
  // left again, and bat must still be there.
  Lua("function Common.ResourceLoader.LoadOptionalAsync(_, _, loaded) loaded(nil) end");
  Tap(kSongs + "song_0/bat");
  Until("the room", [] { return Room::CurrentRoom() != nullptr; });
  Until("the way back", [&] { return !Room::CurrentRoom() && Sees(kSongs + "song_0/bat"); }, 60);
  Shot("not_loaded");
  // Assigning nil takes away the function set above, so the next tap loads the song in the usual
  // way.
  Lua("Common.ResourceLoader.LoadOptionalAsync = nil");
  Tap(kSongs + "song_0/bat");
  Until("the match", [] { return Room::IsGaming(); }, 40);
}

// The answer to a run's request is lost. Later answers must not start the run.
TEST_F(GuildBattleDay, ARunWhoseAnswerWasLostDoesNotStartLater) {
  GoToBattle();
  // Takes the request and sends nothing back.
  server.Replace<Qm::CS_PacketBattleSongInfoReq>([](Session&, const auto&) {});
  Tap(kSongs + "song_0/bat");
  Seconds(16);
  server.Restore<Qm::CS_PacketBattleSongInfoReq>();
  // Leaving the page and entering it again makes the client talk to the server after the usual
  // handler is back. Only the song list may come of it, with no room behind it.
  Tap("GuildBattleBatDetailWindow/mask/TopLeft/ButtonBack");
  Tap("DanceGameArenaStageWindow/Battle/Go");
  Until("the songs", [&] { return Sees(kSongs + "song_0/bat"); });
  EXPECT_FALSE(Room::CurrentRoom());
}

// Dances the longest song at its hardest level, with constant touches.
TEST_F(GuildBattleDay, TheLongestRecordingFitsAMessageAndFailedUploadsAreReported) {
  // Without an answer the client has to report the failed upload by itself. The request is still
  // noted by the server and is examined below.
  server.Replace<Qm::CS_PacketBattleUploadFileReq>([](Session&, const Qm::CS_PacketBattleUploadFileReq&) {});
  server.Do([&] {
    // The last song of the battle is the one tapped as song_3. It is changed before the page
    // opens, so the client gets to see only the new song and level.
    auto& song = *Server::Battles::Current(server).songs.back();
    auto& all = server.Rows<Qm::DanceSongInfo>("dancesong");
    // Compares the rows by duration but returns the whole row, from which the id is taken.
    song.musicid = std::ranges::max(all, {}, &Qm::DanceSongInfo::duration).id;
    song.diff = 3;
  });
  GoToBattle();
  Tap(kSongs + "song_3/bat");
  PerfectPlayer hands;
  Until("the match", [] { return GameRecordManager::Instance().Dance() != nullptr; });
  Seconds(80);
  // Adds 50000 touches between second 80 and second 85, one every 0.1 ms. The sine spreads their
  // positions between -1000 and 1000; a constant position would pack down to very little and prove
  // nothing about the size.
  for (int i = 0; i < 50000; ++i) {
    auto touch = std::make_shared<Qm::DanceTouchRecord>();
    touch->touchPosX = std::sin(static_cast<float>(i)) * 1000;
    GameRecordManager::Instance().Dance()->AddSelfHitTouch(80 + static_cast<float>(i) / 1e4f, touch);
  }
  WaitFor("MessageBoxWindow/Mask/Background/OK", 60);
  Seconds(0.5);
  Shot("no_answer");
  const auto sent = server.Received<Qm::CS_PacketBattleUploadFileReq>();
  ASSERT_EQ(sent.size(), 1u);
  // Even this recording must leave at least half of Frames::kMost unused.
  EXPECT_LT(sent[0]->replay->size(), Frames::kMost / 2);
  // The player declines in the box, and the results are shown nevertheless.
  Tap("MessageBoxWindow/Mask/Background/Cancel");
  WaitFor("DanceResultWindow");
}

// Giving up costs the try; a retry is bought and danced, and its recording plays back with all dancers.
TEST_F(GuildBattleDay, ARetryIsBoughtAndItsRunPlaysBack) {
  GoToBattle();
  Tap(kSongs + "song_1/bat");
  // Reads RoomInfo without checking it, so it may be polled only once the room and its info exist.
  // The wait before its first use ensures that.
  auto isPlaying = [] {
    return Room::CurrentRoom()->RoomInfo->state == Qm::FIELD_STATE::FIELD_STATE_PLAYING;
  };
  Until("the room", [] { return Room::CurrentRoom() && Room::CurrentRoom()->RoomInfo; });
  Until("the music", isPlaying, 40);
  Seconds(5);
  Lua("Match.current:OnBack()");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the way back", [&] { return Sees(kSongs + "song_1/rebat"); }, 40);
  Shot("given_up");
  Tap(kSongs + "song_1/rebat");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // The tap on OK has bought the retry, and 80 diamonds is the balance expected once the price is
  // taken.
  Until("the price", [this] {  // read before the round's gift adds diamonds
    int diamonds = 0;
    server.Do([&] { diamonds = Server::Players::Base(server, usersn).mcash; });
    return diamonds == 80;
  });
  PerfectPlayer hands;
  WaitFor("DanceResultWindow", 150);
  WaitFor("DanceResultWindow/Buttons/Save");
  Seconds(1);
  Tap("DanceResultWindow/Buttons/Save");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // The path is put together while the results are still open, since CurRecorder need not belong
  // to this run afterwards.
  const auto saved = GameRecordManager::Instance().savePath +
                     GameRecordManager::Instance().CurRecorder()->StandardFileName();
  Tap("DanceResultWindow/Buttons/OK");
  CloseRewardWindows(*this, kSongs + "song_1/rebat");

  // A playback goes through the same result window as a dance, and its OK leads back to the song
  // list.
  GameRecordManager::Instance().ReplayGame(saved);
  Seconds(45);
  Shot("playback");
  WaitFor("DanceResultWindow", 90);
  Seconds(4);
  Shot("playback_result");
  Tap("DanceResultWindow/Buttons/OK");
  WaitFor(kSongs + "song_1/rebat", 40);
}

TEST_F(GuildBattleDay, AfterTheBattleItsPageShowsTheWinner) {
  // The fixture lets her join after the line-up was chosen, which allows her to dance. Here the
  // order is reversed and the line-up holds only dancer 1, so the page shows a notice and no bat
  // button.
  server.Do([&] {
    auto& battle = Server::Battles::Current(server);
    auto& ours = *Server::Battles::Find(battle, Server::Guilds::Of(server, usersn));
    ours.dancers = {1};
    ours.chosen = Server::Now();  // the line-up is chosen after the player has joined
  });
  GoToArena();
  Tap("DanceGameArenaStageWindow/Battle/Go");
  WaitFor(kWindow + "battimetip2");
  Seconds(0.7);
  Shot("not_chosen");
  EXPECT_FALSE(Sees(kSongs + "song_0/bat"));
  Tap("GuildBattleBatDetailWindow/mask/TopLeft/ButtonBack");
  WaitFor("DanceGameArenaStageWindow/Battle/Go");
  SetClock({.year = 2026, .month = 6, .day = 7, .hour = 23});
  Tap("DanceGameArenaStageWindow/Battle/Go");
  // The score images end in 1 for a victory, 2 for a defeat and 3 for a draw, so only 1 with 2, 2
  // with 1, or 3 with 3 fit together. Who wins depends on the inhabitants' runs, hence all three
  // are accepted.
  auto sees = [&](const char* ours, const char* theirs) {
    return Sees(kWindow + "title/leftscore" + ours) && Sees(kWindow + "title/rightscore" + theirs);
  };
  Until("a victory, a defeat or a draw", [&] { return sees("1", "2") || sees("2", "1") || sees("3", "3"); });
  Seconds(0.7);
  Shot("review");
}

TEST_F(GuildBattleDay, AnExpelledMemberReturnsToTheArena) {
  auto join = [&] {
    Server::Guilds::AddMember(server, server.store.FindByName<Kept::Guild>("drum street"), usersn);
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  };
  GoToBattle();
  // The player loses her guild in two situations: while she reads a song's details, and when she
  // asks to start the round. Each round ends with her back in the guild and in the song list,
  // ready for the next.
  for (const char* tapped : {"detail", "bat"}) {
    const HandlerReplacement<Qm::CS_PacketGameStartReq> refusing(server, [&](Session& player, const auto&) {
      if (player.usersn != usersn) return;  // inhabitants send this request, too
      Server::Guilds::Expel(server, usersn);
      player.Send<Qm::CS_PacketGameStartRes>(
          [](auto& answer) { answer.res = Qm::ret_error_code::ERROR_OPERATE_FAILED; });
    });
    Tap(kSongs + "song_0/" + tapped);
    // Only the round with detail opens this window and is expelled here. In the other round the
    // handler above does it.
    if (Sees("GuildBattleSongDetailWindow")) server.Do([&] { Server::Guilds::Expel(server, usersn); });
    Until("the news", [] { return GuildManager::Instance().SelfGuildId == 0; }, 40);
    Until("the arena",
          [&] { return !Room::CurrentRoom() && Reaches("DanceGameArenaStageWindow/Battle/Go"); });
    server.Do(join);
    Until("the guild again", [] { return GuildManager::Instance().SelfGuildId != 0; });
    Tap("DanceGameArenaStageWindow/Battle/Go");
    Until("the songs", [&] { return Sees(kSongs + "song_0/bat"); });
  }
}

TEST_F(GuildBattleDay, AnExpelledMemberSeesNoErrorsAboutOpponents) {
  const std::string tip = "/TopUI/Tips/Tip(Clone)";
  GoToBattle();
  std::atomic<int> refused = 0;
  const HandlerReplacement<Qm::CS_PacketBattleReplayReq> refusing(
      server, [&](Session& player, const Qm::CS_PacketBattleReplayReq& request) {
        // Three requests arrive, but she can be expelled only once; by the second she has no
        // guild.
        if (Server::Guilds::Of(server, usersn)) Server::Guilds::Expel(server, usersn);
        player.Send<Qm::CS_PacketBattleReplayRes>([&](auto& answer) {
          answer.id = request.id;
          answer.playersn = request.playersn;
          answer.res = Qm::ret_error_code::ERROR_OPERATE_FAILED;
        });
        // Counted after the answer is sent, so a count of 3 means that all three have gone out.
        ++refused;
      });
  Tap(kSongs + "song_0/bat");
  std::set<std::string> told;
  // A tip may be gone by the time the arena is back, so its text is collected at each poll. The
  // set keeps repeated texts only once.
  Until("all answers", [&] {
    if (Sees(tip)) told.insert(Text(tip));
    return refused == 3 && Reaches("DanceGameArenaStageWindow/Battle/Go");
  });
  // Sixty more frames catch tips that come late. Any text besides the one about the guild makes
  // the comparison below fail.
  for (int i = 0; i < 60; ++i, Frames(1))
    if (Sees(tip)) told.insert(Text(tip));
  EXPECT_EQ(told, std::set<std::string>{"You are no longer in your guild."});
}

TEST_F(GuildBattleDay, AMemberReadsWhyTheGuildHasNoOpponent) {
  const std::string tip = "/TopUI/Tips/Tip(Clone)";
  // Compares the text as well, because the tip of the previous call may still be on the screen.
  auto isTold = [&](const std::string& reason) {
    Tap("DanceGameArenaStageWindow/Battle/Go");
    Until(reason, [&] { return Sees(tip) && Text(tip) == reason; });
    EXPECT_TRUE(Sees("DanceGameArenaStageWindow"));
  };
  // Returns a reference, so the insertion and the removals below change the server's own list. It
  // must be called within server.Do.
  auto guilds = [&]() -> auto& { return Server::Battles::Current(server).guilds; };
  auto isOurs = [&](auto& each) { return each->guild == GuildManager::Instance().SelfGuildId; };
  GoToArena();
  server.Do([&] {
    (*std::ranges::find_if(guilds(), isOurs))->rival = 0;
    // This is a copy and no reference, because the insertion can move the elements of the list.
    const auto other = *std::ranges::find_if_not(guilds(), isOurs);
    guilds().insert(guilds().begin(), 800, other);  // adds more guilds than the list can hold
    Server::Battles::Current(server).runs.clear();  // without runs, our guild ranks last
  });
  isTold("Your guild has nobody to meet this time.");
  server.Do([&] { std::erase_if(guilds(), isOurs); });
  isTold("Your guild has not signed up.");
}

TEST_F(GuildBattleDay, DisconnectsDoNotEndABattleRun) {
  // Handlers that do not answer hold the client at a known step, so each cut hits the step it is
  // meant for. This one is never restored: the match has to start without the others' runs.
  server.Replace<Qm::CS_PacketBattleReplayReq>([](Session&, const auto&) {});
  server.Replace<Qm::CS_PacketRoomSlotlistReq>([](Session&, const auto&) {});
  GoToBattle();
  Tap(kSongs + "song_2/bat");
  Until("the request for the others' runs",
        [&] { return !server.Received<Qm::CS_PacketBattleReplayReq>().empty(); });
  server.CutLines();
  Until("the room", [&] { return !server.Received<Qm::CS_PacketRoomSlotlistReq>().empty(); }, 40);
  // Restored before the line is cut, so that a request made after the reconnection gets its
  // answer.
  server.Restore<Qm::CS_PacketRoomSlotlistReq>();
  server.CutLines();
  PerfectPlayer hands;
  Until("the match", [] { return Room::IsGaming(); }, 40);
  Seconds(30);
  server.CutLines();
  WaitFor("DanceResultWindow", 100);
  server.Do([&] { EXPECT_GT(Server::Battles::Current(server).runs.back()->score, 0); });
  server.CutLines();  // the result window must still close by itself
  Until("the way back", [&] { return Sees(kSongs + "song_2/rebat"); }, 90);
}
