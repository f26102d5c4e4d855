/*
 * Walks through the pages around a guild battle: the arena, the sign-up with its line-up, the
 * podium, the ranking, the scores and a window for developers. The day decides which of them the
 * arena leads to, so a test first sets the clock, then joins a guild if the page needs one, and
 * only then opens a window. Monday serves for the sign-up and Saturday for the battle. Changes
 * made by others, lost connections and pages that close when their time is over are produced on
 * the server or by the clock, and the result is read from the windows or from the server's own
 * data.
 */
#include "client/core/dir_container.hpp"
#include "client/core/game.hpp"
#include "client/guilds/battle/sofa_window.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/widgets.hpp"
#include "server/guilds/battle/battles.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/playing.hpp"
#include "tests/client/rooms/what_was_won.hpp"
#include "tests/start_date.hpp"
#include "tests/time_zone_override.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// Each path ends in a slash, so the name of a child can be appended directly. kRows is built from
// kRanking and therefore has to follow it.
const std::string kArena = "DanceGameArenaStageWindow/Battle/", kEntry = "GuildBattleEnteredWindow/mask/",
                  kPodium = "GuildBattleSofaWindow/mask/", kRanking = "GuildBattleRankWindow/mask/",
                  kRows = kRanking + "Board/Scroll View/Container/", kScores = "GuildBattleSingleScore/mask/";

// Tests in the first week of June 2026, with a battle; SetDayAndHour sets the day and hour.
struct GuildBattlePages : StartDate, Playing {
  // The first of June 2026 is a Monday, so day 6 is the Saturday.
  GuildBattlePages() : StartDate({.year = 2026, .month = 6, .day = 1}) {}
  // The seconds may be negative or exceed a minute: (1, 11, 1830) is Monday 11:30:30, and (2, 0,
  // -4) is Monday 23:59:56. They are multiplied by 1000 because the clocks count milliseconds.
  void SetDayAndHour(int day, int hour, int seconds = 0) {
    SetClocks(*this, Date{.year = 2026, .month = 6, .day = day, .hour = hour}.LocalToUtc() + seconds * 1000);
  }
  // The duty is set before the client is told, so the first details it receives already contain
  // it.
  void JoinGuild(Qm::GUILDDUTY duty, const char* guild = "drum street") {
    server.Do([&] {
      const int number = server.store.FindByName<Kept::Guild>(guild);
      Server::Guilds::AddMember(server, number, usersn);
      Server::Guilds::Member(*Server::Guilds::Find(server, number), usersn)->duty = duty;
      Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    Until("the guild", [] { return GuildManager::Instance().SelfGuildInfoDetail != nullptr; });
  }
  void TakePicture(const char* picture) {
    Seconds(0.8);
    Shot(picture);
  }
  // Gives 0 while the podium is closed or its dancers are still loading, so it can be polled at
  // any time.
  static std::size_t CountDancers() {
    const auto podium = Qm::UIManager::GetWindow<GuildBattleSofaWindow>();
    return podium ? podium->_roles.size() : 0;
  }
};

}  // namespace

TEST_F(GuildBattlePages, ShowTheSameTimesInAnyTimeZone) {
  SetDayAndHour(1, 11, 1830);
  Open("DanceGameArenaStageWindow");
  const std::string step = Text(kArena + "Step"), left = Text(kArena + "Time");
  Tap("DanceGameArenaStageWindow/TopLeft/Back");
  std::unique_ptr<TimeZoneOverride> abroad;
  server.Do([&] {
    // POSIX counts the offset westwards, so -14 is a zone 14 hours ahead of UTC; the part in angle
    // brackets is just its name.
    abroad = std::make_unique<TimeZoneOverride>("<+14>-14");
  });  // changes the time zone while no other thread reads it
  Open("DanceGameArenaStageWindow");
  EXPECT_EQ(Text(kArena + "Step"), step);
  // Time goes on between the two readings, so only the beginning of the text is compared.
  EXPECT_EQ(Text(kArena + "Time").substr(0, 5), left.substr(0, 5));
  // The end of the override changes the time zone once more, and so it happens within Do as well.
  server.Do([&] { abroad.reset(); });
}

// Juno uses the windows while Ada, a second leader of the same guild, sends bare requests. Neither
// may undo what the other has changed in the line-up.
TEST_F(GuildBattlePages, LeadersSignUpTheirGuildAndChooseItsDancersTogether) {
  SetDayAndHour(1, 12);  // Monday: the sign-up is open
  JoinGuild(Qm::GUILDDUTY::GUILD_DUTY_CP);
  int guild = GuildManager::Instance().SelfGuildId;
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Guilds::AddMember(server, guild, ada.usersn);
    Server::Guilds::Member(*Server::Guilds::Find(server, guild), ada.usersn)->duty =
        Qm::GUILDDUTY::GUILD_DUTY_CP;
    // Takes the guild off the list of participants, so that it can be signed up by a tap below.
    std::erase_if(Server::Battles::Current(server).guilds, [&](auto& each) { return each->guild == guild; });
  });
  Open("DanceGameArenaStageWindow");
  TakePicture("arena");
  Tap(kArena + "Go");
  WaitFor(kEntry + "cc/Buttonbm");
  TakePicture("entry");
  Tap(kEntry + "cc/reward1");
  TakePicture("reward1");
  Tap(Vector2(40, 40));
  Tap(kEntry + "cc/reward2");
  TakePicture("reward2");
  Tap(Vector2(40, 40));
  Tap(kEntry + "rt/btnbisgz");
  TakePicture("rules");
  Tap("GuildBattleRuleWindow/mask/ButtonClose");
  Tap(kEntry + "cc/Buttonbm");
  WaitFor(kEntry + "cc/Buttonbz");
  Tap(kEntry + "cc/Buttoncansai");
  TakePicture("guilds");
  Tap("GuildBattleGamersListWindow/mask/ButtonClose");

  Tap(kEntry + "cc/Buttonbz");
  const std::string list = "GuildBattleSelectSoldiersWindow/mask/";
  const std::string rows = list + "Scroll View/Container/member_";
  WaitFor(rows + "0");
  Tap(list + "ButtonClose");
  // Gives a request sent by mistake the time to reach the server before the check.
  Seconds(1);
  EXPECT_TRUE(server.Received<Qm::CS_PacketBattleModifyMemberReq>().empty()) << "she has only looked";
  Tap(kEntry + "cc/Buttonbz");
  WaitFor(rows + "0");
  TakePicture("line_up");
  // Reads the number in front of the slash: a text such as 12/20 gives 12.
  auto chosen = [&] { return ToNumber<int>(Text(list + "num").substr(0, Text(list + "num").find('/'))); };
  const int before = chosen().value();
  Tap(rows + "1");
  EXPECT_EQ(chosen(), before - 1);
  TakePicture("line_up_changed");
  auto& view = *WaitFor(list + "Scroll View")->Get<ScrollView>();
  // Scrolls a little away from the start, because a list rebuilt from the top would otherwise go
  // unnoticed.
  view.MoveBy({0, 50});
  const Vector3 place = view.node->LocalPosition();
  // Meanwhile, Ada drops another dancer from the line-up.
  std::vector<int> dancers;
  const auto info = ada.Ask<Qm::CS_PacketBattleSignInfoRes, Qm::CS_PacketBattleSignInfoReq>();
  for (auto& member : info->userinfo)
    if (member->issigned) dancers.push_back(member->usersn);
  // Say the server has 1, 2, 3, 4. Juno has removed 2, but so far only on her screen, so Ada still
  // gets all four and sends 1, 2, 4. Juno's window must then count two fewer than before, and
  // closing it has to leave 1, 4 on the server.
  const int second = dancers.at(1), third = dancers.at(2);
  std::erase(dancers, third);
  ada.Ask<Qm::CS_PacketBattleModifyMemberRes, Qm::CS_PacketBattleModifyMemberReq>(
      [&](auto& request) { request.usersn = dancers; });
  Until("the choice of both", [&] { return chosen() == before - 2; });
  EXPECT_EQ(view.node->LocalPosition(), place) << "the rows jumped under the finger";
  Tap(list + "ButtonClose");
  std::erase(dancers, second);
  auto lineUp = [&] {
    // The list is copied within Do, so it can be compared outside without touching the server's
    // data.
    std::vector<int> kept;
    server.Do([&] { kept = Server::Battles::Find(Server::Battles::Current(server), guild)->dancers; });
    return kept;
  };
  Until("the new line-up", [&] { return lineUp() == dancers; });

  // Ada and Juno choose dancers at the same time, unaware of each other.
  Tap(kEntry + "cc/Buttonbz");
  WaitFor(rows + "0");
  Tap(rows + "1");
  // If the server now has 1, 4, 5, Ada drops 5 while Juno's tap brings 2 back. The outcome has to
  // be 1, 2, 4, with 2 in its old place, hence the insertion at the second position.
  auto both = dancers;
  both.pop_back();
  ada.Ask<Qm::CS_PacketBattleModifyMemberRes, Qm::CS_PacketBattleModifyMemberReq>(
      [&](auto& request) { request.usersn = both; });
  Qm::UIManager::CloseWindow("GuildBattleSelectSoldiersWindow", true);
  both.insert(both.begin() + 1, second);
  Until("what both have chosen", [&] { return lineUp() == both; });
  Tap(kEntry + "lt/ButtonBack");
  WaitFor(kArena + "Go");

  // The page for choosing dancers closes by itself when the sign-up ends.
  std::int64_t ends = 0;
  server.Do([&] { ends = Server::Battles::Plan(server).stepEnds; });
  // Plan gives the end in seconds and SetClocks takes milliseconds. Eight seconds remain to open
  // the page and tap a row.
  SetClocks(*this, (ends - 8) * 1000);
  Tap(kArena + "Go");
  Tap(kEntry + "cc/Buttonbz");
  Tap(rows + "0");
  WaitFor(kArena + "Go");
  Until("the end of the line-up", [&] { return !Sees("GuildBattleSelectSoldiersWindow"); });
  // One dancer was dropped and one brought back, so the line-up is as long as dancers again. The
  // tap on row 0 changes its length by one, so a different length proves that the choice was sent
  // as the page closed.
  Until("what she had chosen", [&] { return lineUp().size() != dancers.size(); });
}

TEST_F(GuildBattlePages, ALeaderIsToldThatTheLineUpCameTooLate) {
  SetDayAndHour(1, 12);
  JoinGuild(Qm::GUILDDUTY::GUILD_DUTY_CP);
  server.Replace<Qm::CS_PacketBattleModifyMemberReq>([](Session& player, const auto&) {
    player.Send<Qm::CS_PacketBattleModifyMemberRes>(
        [](auto& answer) { answer.res = Qm::ret_error_code::ERROR_GUILD_BATTLE_MODIFY_MEMBER_NOTIME; });
  });
  Open("GuildBattleEnteredWindow");
  Tap(kEntry + "cc/Buttonbz");
  Tap("GuildBattleSelectSoldiersWindow/mask/Scroll View/Container/member_0");
  Qm::UIManager::OpenWindow("DanceGameArenaStageWindow");  // leaves the page, as when the sign-up ends
  // The refusal must be shown although the page it belongs to is no longer open.
  WaitFor("TopUI/Tips/Tip(Clone)", 3);
}

TEST_F(GuildBattlePages, ThePodiumLeadsToTheRankingAndToTheScores) {
  SetDayAndHour(6, 12);  // Saturday: the battle is on
  server.Do([&] {        // joining any guild requires an application
    for (int guild : server.store.Numbers<Kept::Guild>()) server.store.Get<Kept::Guild>(guild).needacp = true;
  });
  Open("DanceGameArenaStageWindow");
  Tap(kArena + "Podium");
  Until("the dancers", [] { return CountDancers() > 0; });
  TakePicture("podium");
  const auto podium = Qm::UIManager::GetWindow<GuildBattleSofaWindow>();
  const int first = podium->_guildid;
  Tap(kPodium + "BottomRight/Ranking");
  WaitFor(kRows + "place_2/btn");
  TakePicture("ranking_without_guild");
  // A tap turns btn into btn2, and a tap on that turns it back, so the row ends as it began and
  // can be used to pick the guild.
  Tap(kRows + "place_2/btn");
  WaitFor(kRows + "place_2/btn2");
  Tap(kRows + "place_2/btn2");
  WaitFor(kRows + "place_2/btn");
  Tap(kRows + "place_2");
  // The guild's number alone is not enough, since it can change before the new dancers have
  // loaded.
  Until("the other guild", [&] { return podium->_guildid != first && CountDancers() > 0; });
  const int second = podium->_guildid;
  TakePicture("podium_of_second");

  Tap(kPodium + "BottomRight/Scores");
  WaitFor(kScores + "center/Scroll View/Container/place_1");
  TakePicture("scores");
  Tap(kScores + "center/Scroll View/Container/place_2");
  TakePicture("score_menu");
  Tap(Vector2(20, 300));
  Tap(kScores + "TopLeft/ButtonBack");
  Until("the same guild", [&] { return CountDancers() > 0; });
  // The window is fetched again, because the way to the scores and back may have created a new
  // one. It must still show the guild that was chosen in the ranking.
  EXPECT_EQ(Qm::UIManager::GetWindow<GuildBattleSofaWindow>()->_guildid, second);
  Tap(kPodium + "TopLeft/ButtonBack");
  WaitFor(kArena + "Go");
  Until("the world again", [] { return CameraControl::Instance->node->Get<Camera>()->Enabled(); });
}

TEST_F(GuildBattlePages, ScoresShowNoLevelForDancersNotYetLoaded) {
  SetDayAndHour(6, 12);
  Open("DanceGameArenaStageWindow");
  server.Replace<Qm::CS_PacketUserinfoDetailReq>([](auto&, auto&) {});
  Tap(kArena + "Podium");
  // Waits for the list of players and not for the dancers, because the details of the players are
  // withheld here.
  Until("the list", [] {
    const auto podium = Qm::UIManager::GetWindow<GuildBattleSofaWindow>();
    return podium && !podium->_player.empty();
  });
  Tap(kPodium + "BottomRight/Scores");
  const std::string first = kScores + "center/Scroll View/Container/place_1",
                    level = "/SpriteGendergong/LabelLevel";
  WaitFor(first);
  EXPECT_EQ(Text(first + level), "");
  TakePicture("scores_of_strangers");
  server.Restore<Qm::CS_PacketUserinfoDetailReq>();
  // The way back to the podium gives the client an occasion to get the details, now that they are
  // answered. The same row must then show a level.
  Tap(kScores + "TopLeft/ButtonBack");
  Until("the dancers", [] { return CountDancers() > 0; });
  Tap(kPodium + "BottomRight/Scores");
  WaitFor(first);
  EXPECT_TRUE(Text(first + level).starts_with("Lv.")) << Text(first + level);
}

// The scene is still loading when the window closes.
TEST_F(GuildBattlePages, LeavingThePodiumWhileItLoadsRestoresTheScene) {
  SetDayAndHour(6, 12);
  Open("DanceGameArenaStageWindow");
  Qm::UIManager::OpenWindow("GuildBattleSofaWindow", {1, "Nobody", 1});
  // Follows the opening directly, with no frame in between, so the scene cannot have finished
  // loading.
  Qm::UIManager::ReturnOpenWindow();
  // Leaves time for the load to finish. A scene that arrives after its window has closed must
  // neither stay nor keep the world's camera off.
  Seconds(1);
  EXPECT_TRUE(CameraControl::Instance->node->Get<Camera>()->Enabled());
  EXPECT_FALSE(World::FindScene("jiazu_01"));
}

TEST_F(GuildBattlePages, ThePodiumSurvivesADisconnect) {
  SetDayAndHour(6, 12);
  Open("DanceGameArenaStageWindow");
  Tap(kArena + "Podium");
  WaitFor(kPodium + "Top/First");
  // The line is cut as soon as the window is up, without waiting for the dancers. They have to
  // appear after the reconnection, hence the longer limit.
  server.CutLines();
  Until("the dancers", [] { return CountDancers() > 0; }, 60);
}

TEST_F(GuildBattlePages, TheSignUpPageClosesWhenItsTimeIsOver) {
  constexpr int kSecondsBefore = 4;
  SetDayAndHour(2, 0, -kSecondsBefore);
  JoinGuild(Qm::GUILDDUTY::GUILD_DUTY_NORMAL);
  Open("DanceGameArenaStageWindow");
  Tap(kArena + "Go");
  // Opens the rules on top of the sign-up page, so that two windows have to close when the time is
  // over.
  Tap(kEntry + "rt/btnbisgz");
  WaitFor("GuildBattleRuleWindow/mask/ButtonClose");
  Until(
      "the arena alone", [&] { return Reaches(kArena + "Go") && !Sees("GuildBattleRuleWindow"); },
      2 * kSecondsBefore);
}

TEST_F(GuildBattlePages, APlayerWithoutAGuildCanJoinOneInTheRanking) {
  SetDayAndHour(6, 12);
  Open("DanceGameArenaStageWindow");
  Tap(kArena + "Podium");
  Tap(kPodium + "BottomRight/Ranking");
  const std::string join = "/btn3";
  // Not every guild offers btn3, so the first row that has it is searched for from place 1 on. If
  // places 1 to 4 lack it, place 5 is used without a look.
  int place = 1;
  WaitFor(kRows + "place_1");
  while (place < 5 && !Sees(kRows + Format("place_{0}", place) + join)) ++place;
  Tap(kRows + Format("place_{0}", place) + join);
  WaitFor(kRanking + "hasguild");
  // The panel of her own guild must show the place of the row she joined from. A member can no
  // longer join elsewhere, so the first row has lost its button.
  EXPECT_EQ(Text(kRanking + "hasguild/rank"), std::to_string(place));
  EXPECT_FALSE(Sees(kRows + "place_1" + join));
}

// Rehearses a whole battle against runs fetched before, then packs and unpacks its recording.
TEST_F(GuildBattlePages, TheDeveloperWindowRehearsesABattle) {
  // The setting belongs to the whole program and is therefore set back at the end of the test.
  Game::BuildSettings.Debug = true;
  SetDayAndHour(6, 12);
  JoinGuild(Qm::GUILDDUTY::GUILD_DUTY_NORMAL);
  std::string dancers;
  std::vector<std::string> runs;
  auto& battle = GuildBattleMgr::Instance();
  server.Do([&] {
    auto& now = Server::Battles::Current(server);
    for (auto& run : Server::Battles::RunsOfBothGuilds(
             now, *Server::Battles::Find(now, Server::Guilds::Of(server, usersn))))
      if (run->id == 1 && runs.size() < 3) {
        // The comma after the last number does no harm, since Lua accepts one at the end of a
        // table.
        dancers += std::to_string(run->usersn) + ",";
        runs.push_back(battle.PathOf(run->usersn, 1));
      }
  });
  ASSERT_EQ(runs.size(), 3u);
  Open("GuildBattleStartWindow");
  Shot("developers");
  Lua("Qm.UIManager.GetWindow('GuildBattleStartWindow').testPlayers = {" + dancers + "}");
  Tap("GuildBattleStartWindow/mask/ButtonOK (3)");
  // The files must exist before they are copied, because the result of Read is dereferenced
  // without a check.
  Until("the runs", [&] { return std::ranges::all_of(runs, Files::Exists); });
  const std::string museum = DirContainer::Instance().museum();
  for (auto* number : {"2", "10", "20"}) {
    // Each round copies the last path and then removes it, so the third run becomes 2.replay, the
    // second 10.replay and the first 20.replay.
    Files::Write(museum + "/" + number + ".replay", *Files::Read(runs.back()));
    runs.pop_back();
  }
  Tap("GuildBattleStartWindow/mask/ButtonOK");
  Until("the match", [] { return Room::IsGaming(); }, 40);
  EXPECT_EQ(battle._gameRecorders.size(), 3u);
  PerfectPlayer hands;
  Seconds(20);
  Shot("rehearsal");
  WaitFor("DanceResultWindow/Buttons/OK", 150);
  Shot("rehearsed");
  Tap("DanceResultWindow/Buttons/OK");
  // The song still offers bat and not rebat, so a rehearsal does not use up the try.
  CloseRewardWindows(*this, "GuildBattleBatDetailWindow/mask/cc/Scroll View/Grid/song_0/bat");
  Shot("after_rehearsal");

  Open("GuildBattleStartWindow");
  Tap("GuildBattleStartWindow/mask/ButtonOK (1)");
  Tap("GuildBattleStartWindow/mask/ButtonOK (2)");
  // Both files must have the same bytes, so nothing is lost between packing and unpacking.
  EXPECT_EQ(Files::Read(museum + "/tmp.replay"), Files::Read(museum + "/guildbattletmp.replay"));
  Tap("GuildBattleStartWindow/mask/ButtonOK (4)");
  Game::BuildSettings.Debug = false;
}

TEST_F(GuildBattlePages, ScoresOfBothGuildsAreShownDuringTheBattle) {
  SetDayAndHour(6, 12);
  JoinGuild(Qm::GUILDDUTY::GUILD_DUTY_NORMAL);
  Open("GuildBattleBatDetailWindow");
  WaitFor("GuildBattleBatDetailWindow/mask/cc/Scroll View/Grid/song_0");
  Tap("GuildBattleBatDetailWindow/mask/rt/btncsdf");
  WaitFor(kScores + "center/Scroll View/Container/place_1");
  TakePicture("own_scores");
  Tap(kScores + "br/Buttonother");
  TakePicture("rivals_scores");
  Tap(kScores + "rt/btnjapm");
  Until("the dancers", [] { return CountDancers() > 0; });
  Tap(kPodium + "BottomRight/Ranking");
  WaitFor(kRanking + "hasguild");
  TakePicture("ranking");
  Tap(kRanking + "TopLeft/ButtonBack");
  Tap(kPodium + "TopLeft/ButtonBack");
  // Coming back through the podium must lead to the scores as she left them. They still show the
  // rivals, which is why the button for her own guild is there.
  WaitFor(kScores + "br/Buttonmine");
  Tap(kScores + "br/Buttonmine");
  Tap(kScores + "rt/btnjapm");
  Tap(kPodium + "BottomRight/Scores");
  WaitFor(kScores + "center/Scroll View/Container/place_1");
  Tap(kScores + "TopLeft/ButtonBack");
  Tap(kPodium + "TopLeft/ButtonBack");
  // Two more steps back end on the page of the battle, where the walk began.
  WaitFor("GuildBattleBatDetailWindow/mask/cc");
}
