/*
 * Takes a player from founding a guild, through admitting and promoting a member and signing up
 * for battle, to the match and the podium. The path depends on the calendar: the fixture starts on
 * the Monday when guilds sign up, and the test moves the clocks to the next day before it enters
 * the battle. Taps drive the windows, while `GuildManager`, `GuildBattleMgr` and `Room` tell when
 * the server's answers have arrived. Later parts build on earlier ones, so the member admitted at
 * the start is also one of the two on the podium at the end.
 */
#include "client/guilds/battle/sofa_window.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/camera.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/clocks.hpp"
#include "tests/client/playing.hpp"
#include "tests/client/rooms/what_was_won.hpp"
#include "tests/start_date.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

const std::string kGuild = "GuildWindow/Mask/Bottom/", kMine = kGuild + "MyGuildActive/",
                  kForm = "CreateGuildWindow/Mask/Board/", kArena = "DanceGameArenaStageWindow/Battle/",
                  kEntry = "GuildBattleEnteredWindow/mask/cc/", kYes = "MessageBoxWindow/Mask/Background/OK",
                  kBattle = "GuildBattleBatDetailWindow/mask/", kPodium = "GuildBattleSofaWindow/mask/";

// `StartDate` stands before `Playing` because bases are constructed in that order: the date is set
// before the game starts up.
struct GuildJourney : StartDate, Playing {
  GuildJourney() : StartDate({.year = 2026, .month = 6, .day = 1, .hour = 12}) {}  // Monday: guilds sign up
  void SetClocksToDay(int day) {  // sets the clocks to noon on `day` of June
    SetClocks(*this, Date{.year = 2026, .month = 6, .day = day, .hour = 12}.LocalToUtc());
    Seconds(0.5);  // the count-down has jumped, and taps right after a change are ignored
  }
};

}  // namespace

TEST_F(GuildJourney, AGuildIsFoundedAndReachesTheBattlePodium) {
  auto& manager = GuildManager::Instance();
  const Vector3 house = Camera::Main()->WorldToScreen(WaitFor("board_guild_house")->Position());
  Tap(Vector2(house));
  Tap(kGuild + "AllGuildActive/Bottom/btn_create_guild");
  Type(kForm + "Information/input_guild_name", "Roof Cats");
  Tap(kForm + "Bottom/btn_ensure");
  // The new guild gets three candidates without any action by the test. Agreeing to one leaves
  // two, which is how the answer is recognised below.
  Until("those who wait", [&] { return manager.candidates.size() == 3; }, 30);
  Tap(kMine + "Right/buttons/btn_examine_application");
  const std::string waiting = "GuildApplicationWindow/Mask/Board/";
  Tap(waiting + "application_list/Grid/app_0/Buttons/btn_agree");
  Until("the answer", [&] { return manager.candidates.size() == 2; });
  Tap(waiting + "Background/btn_close");
  // Counting starts at 0, so this is the second row, the member just admitted.
  const std::string second = kMine + "My_Guild_Member_List/Grid/member_1";
  WaitFor(second);
  Seconds(0.7);
  Tap(second);
  Seconds(0.5);
  Shot("menu");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_01");
  Tap(kYes);
  // The promotion is read from the row itself, which shows another word than "Member" once the
  // server has confirmed it.
  Until("the duty", [&] { return Text(second + "/Content/lab_job") != "Member"; });
  Shot("promoted");

  Tap(kMine + "Right/buttons/btn_battle");
  Tap(kArena + "Go");
  Tap(kEntry + "Buttonbm");
  Tap(kEntry + "Buttonbz");
  WaitFor("GuildBattleSelectSoldiersWindow/mask/Scroll View/Container/member_1");
  Tap("GuildBattleSelectSoldiersWindow/mask/ButtonClose");
  Seconds(0.7);
  Shot("signed_up");

  // The sign-up has to be complete before this jump, since the battle is entered on the following
  // day.
  SetClocksToDay(2);
  Tap("GuildBattleEnteredWindow/mask/lt/ButtonBack");
  Tap(kArena + "Go");
  Tap(kBattle + "cc/Scroll View/Grid/song_0/bat");
  // Is created before the match starts and lives to the end of the test, so it is ready for the
  // first step.
  PerfectPlayer hands;
  Until("the match", [] { return Room::IsGaming(); });
  EXPECT_EQ(GuildBattleMgr::Instance()._gameRecorders.size(), 3u);
  WaitFor("DanceResultWindow", 150);
  Seconds(4);
  Shot("result");
  Tap("DanceResultWindow/Buttons/OK");
  CloseRewardWindows(*this, kBattle + "cc/Scroll View/Grid/song_0/rebat");

  Tap(kBattle + "rt/btnjapm");
  Tap(kPodium + "BottomRight/Ranking");
  // The podium's window is fetched before the ranking is used, because the tap on a place there
  // changes what this window shows.
  const auto podium = Qm::UIManager::GetWindow<GuildBattleSofaWindow>();
  const std::string ranking = "GuildBattleRankWindow/mask/";
  WaitFor(ranking + "hasguild");
  const std::string own = Text(ranking + "hasguild/rank");
  if (own > "4") Drag(Vector2(300, 250), Vector2(300, 450));
  Seconds(0.7);
  Shot("ranking");
  Tap(ranking + "Board/Scroll View/Container/place_" + own);
  // Both conditions are needed: the guild's number alone could be set before its two figures have
  // been loaded.
  Until("both of them",
        [&] { return podium->_guildid == manager.SelfGuildId && podium->_roles.size() == 2; });
  EXPECT_EQ(std::ranges::count(podium->_player, usersn), 1);
  Seconds(1);
  Shot("podium");
}
