/*
 * Plays a guild's life in the guild window and the windows it opens: founding, applications,
 * gifts, badges, the shop, ranks and expulsion. Tests commonly found or join a guild inside
 * server.Do, send the news with Tell, wait until GuildManager knows it and then open the window,
 * since the page of one's own guild depends on that news. Several later tests hold back or lose
 * messages or cut the line, then count the requests that reached the server and read the tip that
 * reports the result. BeginInAGuild gives many of them a common start.
 */
#include "client/config/data_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/camera.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/frame_watcher.hpp"

namespace {
// kAll and kMine lie on two pages of the same window, one for all guilds and one for the player's
// own, so seeing a path below one of them tells which page is shown.
const std::string kBottom = "GuildWindow/Mask/Bottom/", kAll = kBottom + "AllGuildActive/",
                  kMine = kBottom + "MyGuildActive/Right/", kTabs = kBottom + "TopGuildButtons/",
                  kForm = "CreateGuildWindow/Mask/Board/";
}  // namespace

TEST_F(Playing, AGuildIsFoundedAndAcceptsInhabitants) {
  auto& manager = GuildManager::Instance();
  const std::string first = "Right/guild_list/Grid/guild_1/Functions/";
  Open("GuildWindow");
  Tap(kAll + first + "btn_apply");
  WaitFor(kAll + first + "btn_unapply");
  Seconds(0.7);
  Shot("guild_list");
  Tap(kTabs + "My_App");
  Tap(kAll + "Right/my_app_list/Grid/app_guild_1/Functions/btn_unapply");
  WaitFor(kAll + "Right/Empty");
  Shot("none_applied");
  Tap(kTabs + "My_Guild");
  Tap(kAll + "Bottom/btn_search_guild");
  Shot("by_number");
  Tap(kAll + "Center/Mask/btn_search_cancel");

  Tap(kAll + "Bottom/btn_create_guild");
  // The name loses its spaces: 14 typed characters become TwoLeftBoots with 12, which fills the
  // field. Home puts the cursor in front, so the next text is tried at the start of a full name
  // and not at its end.
  Type(kForm + "Information/input_guild_name", "Two Left Boots");
  Input::PostKey(Key::Home);
  Input::Post({.kind = InputEvent::Kind::Text, .text = "My"});  // ignored: the name already has 12 characters
  Tap(kForm + "Information/btn_icon");
  Seconds(0.7);
  Shot("first_badge");
  Tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Seconds(0.7);
  Shot("founding");
  Tap(kForm + "Bottom/btn_ensure");
  Until("the guild", [&] { return !manager.members.empty(); });
  EXPECT_EQ(manager.iconList, std::vector{3001});
  Until("those who wait", [&] { return manager.candidates.size() == 3; }, 30);
  Tap(kMine + "buttons/btn_examine_application");
  Seconds(0.7);
  Shot("applications");
  const std::string agree = "GuildApplicationWindow/Mask/Board/application_list/Grid/app_0/Buttons/btn_agree";
  // Accepted people leave the list and the rest move up, so app_0 is tapped three times. Waiting
  // for the smaller count keeps a tap from hitting the same person twice.
  for (std::size_t left : {2u, 1u, 0u}) {
    Tap(agree);
    Until("the answer", [&] { return manager.candidates.size() == left; });
    Seconds(0.5);
  }
  Tap("GuildApplicationWindow/Mask/Board/Background/btn_close");
  Until("the members", [&] { return manager.members.size() == 4; });
  Tap(kMine + "buttons/btn_checkin");
  Tap("CommonRewardWindow/Board/Ok");
  Until("the day's mark", [&] { return manager.IsSignedToday; });
  Seconds(0.7);
  Shot("my_guild");
  EXPECT_EQ(Text(kMine + "Info/lab_my_guild_name"), "TwoLeftBoots");
  EXPECT_FALSE(World::Find(kMine + "buttons/btn_checkin")->Need<Button>()->IsEnabled()) << "it is collected";
  EXPECT_EQ(Lua("return GuildManager.Instance:getCurrentGiftLevel()").To<int>(), 1);
  EXPECT_GT(Lua("return GuildManager.Instance:getContributionTargetExp()").To<int>(), 0);
  Until("the name over his head", [] { return RoleManager::Instance().SelfData()->GuildInfo->guildid != 0; });

  Tap(kBottom + "MyGuildActive/My_Guild_Member_List/Grid/member_1");
  Seconds(0.5);
  Shot("member_menu");
  Tap(Vector2(20, 300));
  Tap("GuildWindow/Mask/TopLeft/btn_close");
  Seconds(2);
  Shot("name_board");
}

TEST_F(Playing, TheListOfGuildsDoesNotMoveAfterItsFirstFrame) {
  std::optional<Vector2> first;
  // Keeps the tab's place from the first frame in which it is visible; later frames leave the
  // value alone. If the tab is never seen, first stays empty, and the comparison below fails
  // because an empty optional equals no place.
  const FrameWatcher look([&] {
    if (!first && Sees(kTabs + "All_Guild")) first = PointOf(World::Find(kTabs + "All_Guild"));
  });
  Tap("sign_guild_house/Board");
  WaitFor(kAll + "Right/guild_list/Grid/guild_1");
  EXPECT_EQ(first, PointOf(World::Find(kTabs + "All_Guild")));
}

TEST_F(Playing, TheGuildPageWorksBeforeItsUpdateArrives) {
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return !GuildManager::Instance().members.empty(); });
  // From here to the end of the test the server's messages are held back, so the page must open
  // the battle from what the client learnt before. Created any earlier, the hold would also stop
  // the news awaited above.
  const HeldServerMessages lateLine(*this);
  Open("GuildWindow");
  Tap(kMine + "buttons/btn_battle");
  WaitFor("DanceGameArenaStageWindow/Battle/Go");
}

TEST_F(Playing, LeavingAGuildLeadsToTheGuildList) {
  server.Do([&] {
    const int street = server.store.FindByName<Kept::Guild>("drum street");
    Server::Guilds::AddMember(server, street, usersn);
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the news", [] { return GuildManager::Instance().SelfGuildId != 0; });
  Open("GuildWindow");
  WaitFor(kMine + "buttons/btn_quit");
  Seconds(0.7);
  Shot("town_guild");
  // The button looks disabled but still takes the tap below, which must leave her on this page,
  // where the next tap quits the guild.
  EXPECT_TRUE(WaitFor(kMine + "buttons/btn_setting")->Need<Button>()->DisabledLook());
  Tap(kMine + "buttons/btn_setting");  // refused: needs a higher rank
  Tap(kMine + "buttons/btn_quit");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor(kAll + "Right/guild_list/Grid/guild_1/Functions/btn_apply");
  EXPECT_EQ(GuildManager::Instance().SelfGuildId, 0);
}

TEST_F(Playing, ExpulsionClosesTheGuildsWindows) {
  auto& manager = GuildManager::Instance();
  auto tell = [&](Qm::GUILD_UPDATE_TYPE news) { Server::Guilds::Tell(server, usersn, news); };
  // The field way is the button that opens the window, and over is a window laid on top of it, or
  // empty for none. In the last case the news arrives while the shop is covered, so the shop must
  // be gone on the way back.
  const struct {
    const char *way, *window, *over;
  } cases[] = {{"buttons/btn_guild_contribution", "GuildContributionWindowNew", ""},
               {"Info/btn_log", "GuildLogWindow", ""},
               {"buttons/btn_guild_shop", "GuildShopWindow", ""},
               {"buttons/btn_guild_shop", "GuildShopWindow", "PersonalWindow"}};
  for (auto& [way, window, over] : cases) {
    server.Do([&] {
      Server::Guilds::AddMember(server, server.store.FindByName<Kept::Guild>("drum street"), usersn);
      tell(Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    Until("the guild", [&] { return manager.SelfGuildId != 0; });
    Open("GuildWindow");
    Tap(kMine + way);
    WaitFor(window);
    if (*over) Open(over);
    server.Do([&] {
      Server::Guilds::Remove(server, usersn);
      tell(Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK);
    });
    Until("the news", [&] { return manager.SelfGuildId == 0; });
    if (*over) Tap(std::string(over) + "/Mask/TopLeft/Return");
    WaitFor(kAll + "Right/guild_list/Grid/guild_1");
    Until("its end", [&] { return !Sees(window); });
    Open("CommunityWindow");
  }
}

TEST_F(Playing, AnOperatorsScriptCanSortGuildMembers) {
  // The script's result orders two members: a negative number puts the first one ahead, so lower
  // duties come first. It is defined before the window opens and sorts its list.
  Lua("function GuildWindow:memberSort(one, other) return one.duty - other.duty end");  // the chief is last
  server.Do([&] {
    const int number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    // The return ends the search at the first person without a guild, and its comma expression
    // adds that person and tells Juno; two members are enough to show the order.
    for (auto* somebody : Server::Inhabitants::All(server))
      if (!Server::Guilds::Of(server, somebody->usersn))
        return Server::Guilds::AddMember(server, number, somebody->usersn),
               Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().members.size() > 1; });
  Open("GuildWindow");
  Tap(kBottom + "MyGuildActive/My_Guild_Member_List/Grid/member_0");
  Until("her menu", [] { return Qm::UIManager::GetWindow("PopupMenuWindow") != nullptr; });
  EXPECT_NE(Lua("return Qm.UIManager.GetWindow('GuildWindow').currentMember.usersn").To<int>(), usersn);
}

TEST_F(Playing, ANewGuildMemberKeepsTheListsScrollPosition) {
  auto& manager = GuildManager::Instance();
  int last = 0;
  server.Do([&] {
    const int number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    // Adds each person one turn late, so the last one without a guild is held back: of A, B and C,
    // A and B join now and last is C. Joining later, that person makes the open list grow.
    for (auto* somebody : Server::Inhabitants::All(server)) {
      if (Server::Guilds::Of(server, somebody->usersn)) continue;
      if (last) Server::Guilds::AddMember(server, number, last);
      last = somebody->usersn;
    }
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [&] { return !manager.members.empty(); });
  const auto before = manager.members.size();
  Open("GuildWindow");
  const std::string first = kBottom + "MyGuildActive/My_Guild_Member_List/Grid/member_0";
  const Vector2 row = PointOf(WaitFor(first));
  Tap(first);  // the window saves this scroll position
  Drag(row - Vector2(0, 250), row);
  Seconds(1);
  ASSERT_FALSE(Reaches(first));
  server.Do([&] { Server::Guilds::AddMember(server, manager.SelfGuildId, last); });
  Until("the new member", [&] { return manager.members.size() > before; });
  Seconds(1);
  Shot("stays_below");
  EXPECT_FALSE(Reaches(first));

  const std::string below = kBottom + "MyGuildActive/My_Guild_Member_List/Grid/member_8";
  Tap(below);
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  WaitFor(below);
  Seconds(1);
  Shot("comes_back");
  EXPECT_FALSE(Reaches(first));

  Tap(below);
  Tap(Vector2(5, 5));  // closes the member's menu
  Tap(kBottom + "MyGuildActive/Title/nicktablebtn");
  Seconds(1);
  EXPECT_TRUE(Reaches(first)) << "another order begins at the top";
}

TEST_F(Playing, GuildApplicationsAndInvitesKeepTheScrollPosition) {
  auto& manager = GuildManager::Instance();
  server.Do([&] {
    const int number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    auto& guild = *Server::Guilds::Find(server, number);
    // Everybody is freed from other guilds, even after the twelfth applicant, because Remove comes
    // before the continue. Twelve people fill the list of applications, and the others remain as
    // candidates for an invitation.
    for (auto* somebody : Server::Inhabitants::All(server)) {
      if (Server::Guilds::Of(server, somebody->usersn)) Server::Guilds::Remove(server, somebody->usersn);
      if (guild.applicants.size() == 12) continue;
      guild.applicants.push_back(somebody->usersn);
      somebody->My<Kept::Membership>().applied = {number};
    }
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("those who wait", [&] { return manager.candidates.size() == 12; });
  // Taps a button far down in a list, which must not scroll back to the top.
  auto tapFarDown = [&](const std::string& list, const std::string& button, const std::string& confirm = "") {
    SCOPED_TRACE(list);
    const auto row = [&](int i) { return Format("{0}{1}/", list, i); };
    const Vector2 first = PointOf(WaitFor(row(0) + button));
    Seconds(0.7);
    // Two drags of 180 push the first row out of reach; then the rows are tried from the second
    // downwards until a button can be tapped.
    for (int i = 0; i < 2; ++i) Drag(first - Vector2(0, 180), first);
    Seconds(1);
    ASSERT_FALSE(Reaches(row(0) + button));
    int below = 1;
    while (!Reaches(row(below) + button)) ++below;
    const std::string name = row(below) + "Content/lab_name", before = Text(name);
    Tap(row(below) + button);
    if (!confirm.empty()) Tap(confirm);
    // Those below move up when somebody goes, so a different name in the same row shows that the
    // list has been filled again.
    Until("somebody else there", [&] { return Text(name) != before; });
    Seconds(1);
    Shot("far_down");
    EXPECT_FALSE(Reaches(row(0) + button));
  };
  Open("GuildWindow");
  Tap(kMine + "buttons/btn_examine_application");
  tapFarDown("GuildApplicationWindow/Mask/Board/application_list/Grid/app_", "Buttons/btn_refuse");
  Tap("GuildApplicationWindow/Mask/Board/Background/btn_close");
  Tap(kMine + "buttons/btn_invite");
  tapFarDown("GuildInviteWindow/Mask/Board/candidate_list/Grid/player_", "tog_select",
             "GuildInviteWindow/Mask/Board/Bottom/btn_ensure");
}

TEST_F(Playing, APromotionNeverLowersADutyGivenByAnotherOfficer) {
  using enum Qm::GUILDDUTY;
  const std::string row = kBottom + "MyGuildActive/My_Guild_Member_List/Grid/member_",
                    menu = "PopupMenuWindow/Container/BL/BG/Grid/btn_0";
  Guest ada(server, "Ada"), ben(server, "Ben");
  int number = 0;
  server.Do([&] {
    number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    for (auto* guest : {&ada, &ben}) Server::Guilds::AddMember(server, number, guest->usersn);
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().members.size() == 3; });
  auto appoint = [&](Qm::GUILDDUTY duty) {  // simulates an officer who changes Ada's rank
    server.Do([&] {
      auto& guild = *Server::Guilds::Find(server, number);
      // The duty is written straight into the server's guild, so the pages are refreshed by hand,
      // and the client's copy is awaited before the test goes on.
      Server::Guilds::Member(guild, ada.usersn)->duty = duty;
      Server::Guilds::RefreshGuildPages(server, guild, 0);
    });
    Until("the news", [&] {
      auto& all = GuildManager::Instance().members;
      // Ada is sure to be in the list, since the wait above saw three members; without her the
      // result of find could not be dereferenced.
      return (*std::ranges::find(all, ada.usersn, &Qm::GuildMemberInfo::usersn))->duty == duty;
    });
  };
  Open("GuildWindow");
  // The other officer makes Ada a deputy at two moments: with the menu open but before the choice,
  // and with the question already shown. The promotion began from a plain member, and one step
  // above that is still below a deputy, so carrying it out would lower her.
  for (bool isAsked : {false, true}) {
    appoint(GUILD_DUTY_NORMAL);
    Tap(row + "1");
    if (!isAsked) appoint(GUILD_DUTY_CP);
    Tap(menu + "1");
    WaitFor("MessageBoxWindow");
    if (isAsked) appoint(GUILD_DUTY_CP);
    Tap("MessageBoxWindow/Mask/Background/OK");
    Seconds(0.5);
    server.Do([&] {
      EXPECT_EQ(Server::Guilds::Member(*Server::Guilds::Find(server, number), ada.usersn)->duty,
                GUILD_DUTY_CP)
          << "a promotion takes no higher duty back";
    });
    Shot("promoted_already");
  }

  Seconds(3);
  appoint(GUILD_DUTY_NORMAL);
  {
    // The answer to the follow request is held until the block ends, and by then the open menu is
    // Ben's; the tip must still name the person who was followed.
    HeldServerMessages late(*this);
    Tap(row + "1");
    Tap(menu + "4");  // follows Ada through her menu
    Tap(row + "2");   // Juno opens Ben's menu before the answer
  }
  Until("the tip", [&] { return Sees("/TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "You follow Ada now.");
}

TEST_F(Playing, TheGuildPageUpdatesWhenOtherMembersChangeTheGuild) {
  auto& manager = GuildManager::Instance();
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Wallet::Give(server, ada.usersn, Qm::MONEYTYPE::MCASH, 1000);
    const int number = Server::Guilds::Found(server, ada.usersn, "Roof Cats", "Meow");
    Server::Guilds::AddMember(server, number, usersn);
    Server::Guilds::Find(server, number)->level = 2;
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [&] { return manager.SelfGuildId != 0; });
  Open("GuildWindow");
  const std::string info = kMine + "Info/", places = Text(info + "lab_my_guild_member_count"),
                    exp = Text(info + "my_guild_exp/lab_my_guild_exp");
  ada.Send<Qm::CS_PacketGuildSettingReq>([](auto& request) { request.notice = "Purr"; });
  Until("her notice", [&] { return Text(info + "guild_info/guild_info_label") == "Purr"; });
  Tap(info + "btn_log");
  ada.Send<Qm::CS_PacketGuildContributeReq>([](auto& request) { request.contributeid = 4; });
  WaitFor("GuildLogWindow/Mask/Board/log_list/Grid/log_2");  // Ada's gift is above the guild's founding
  Shot("her_gift");
  Tap("GuildLogWindow/Mask/Board/btn_ok");
  EXPECT_NE(Text(info + "my_guild_exp/lab_my_guild_exp"), exp);
  ada.Send<Qm::CS_PacketGuildEnlargeReq>();
  Until("more places", [&] { return Text(info + "lab_my_guild_member_count") != places; });
}

TEST_F(Playing, AGuildReceivesDonationsAndABadge) {
  auto& manager = GuildManager::Instance();
  server.Do([&] {
    Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::MCASH, 1000);
    const int number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    // Sixty songs are enough for the first badge; its second level is tried after songs are raised
    // to 200 and points to 600.
    Server::Guilds::Find(server, number)->songs = 60;
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [&] { return manager.SelfGuildId != 0; });
  Open("GuildWindow");
  Tap(kMine + "buttons/btn_guild_contribution");
  Seconds(0.7);
  Shot("give");
  Tap("GuildContributionWindowNew/Mask/Board/Gift4/Give");
  // Gift4 brings Juno 450 points of her own, and the purchase in the shop below takes 30 of them:
  // 450 - 30 = 420.
  Until("the thanks", [&] { return manager.selfPoint == 450; });
  Tap("GuildContributionWindowNew/Mask/Board/Background/btn_close");

  Tap(kMine + "icon/btn_icon");
  Seconds(0.7);
  Shot("badges");
  Tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Seconds(0.7);
  Shot("badge");
  Input::PostKey(Key::Escape);  // closes the badge, like a tap beside it
  Until("all badges again", [&] { return !Sees("GuildIconDetailWindow"); });
  Tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Tap("GuildIconDetailWindow/Mask/Board/Buttons/btn_promote");
  Seconds(0.7);
  Shot("new_badge");
  Tap("GuildIconOpenWindow/Mask/Board/Ok");
  Tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Tap("GuildIconDetailWindow/Mask/Board/Buttons/btn_equip");
  Until("the badge", [&] { return manager.SelfGuildInfoDetail->icon == 3001; });
  server.Do([&] {
    auto& guild = *Server::Guilds::Find(server, manager.SelfGuildId);
    guild.songs = 200;
    guild.points = 600;
  });
  Tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Tap("GuildIconDetailWindow/Mask/Board/Buttons/btn_promote");
  Tap("GuildIconOpenWindow/Mask/Board/Ok");
  // The badge is already worn, so promoting it changes the guild's icon from 3001 to 3002 without
  // another tap on btn_equip.
  Until("its second level", [&] { return manager.SelfGuildInfoDetail->icon == 3002; });
  Tap("GuildIconWindow/Mask/Board/Background/btn_close");
  Tap(kMine + "Info/btn_log");
  Seconds(0.7);
  Shot("log");
  // The name comes from the client's badge table, so the test depends on no fixed wording; the
  // log's line just has to contain it.
  EXPECT_NE(Text("GuildLogWindow/Mask/Board/log_list/Grid/log_1/lab_log")
                .find(DataManager::Instance()._guildBadgeDatas->GetUnit(3002)->name),
            std::string::npos);
  Tap("GuildLogWindow/Mask/Board/btn_ok");

  Tap(kMine + "buttons/btn_guild_shop");
  Seconds(0.7);
  Shot("shop");
  Tap("GuildShopWindow/Page/Grid/202/Buy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the roses", [&] { return manager.selfPoint == 420; });
  Tap("GuildShopWindow/TopLeft/Back");
  Tap(kMine + "buttons/btn_invite");
  Seconds(0.7);
  Shot("invite");
  Tap("GuildInviteWindow/Mask/Board/Background/btn_close");
  Tap("GuildWindow/Mask/TopLeft/btn_close");
  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab5");
  Seconds(0.7);
  Shot("own_page");
  EXPECT_EQ(Text("PersonalWindow/Mask/Page/Guild/HasFamily/familyinfo/headman/LabelFamilyHeadman"), "Juno");
}

// Adds Juno's contribution before the news goes out, so that she has points to spend in the shop.
// It must be called outside server.Do, because it waits for the client and opens a window itself.
static int BeginInAGuild(Playing& game) {  // returns its number
  int number = 0;
  game.server.Do([&] {
    number = Server::Guilds::Found(game.server, game.usersn, "Roof Cats", "Meow");
    Server::Guilds::AddContribution(game.server, game.usersn, 600, 600);
    Server::Guilds::Tell(game.server, game.usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  game.Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  game.Open("GuildWindow");
  return number;
}

TEST_F(Playing, RepeatedTapsDonateOnceOverASilentConnection) {
  const std::string window = "GuildContributionWindowNew/Mask/Board/", give = window + "Gift1/Give";
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 50'000); });
  BeginInAGuild(*this);
  Tap(kMine + "buttons/btn_guild_contribution");
  WaitFor(give);
  Seconds(0.7);
  auto given = [&] { return server.Received<Qm::CS_PacketGuildContributeReq>().size(); };
  const std::string left = Text(window + "Left");
  // With an empty function in between, the request is received but gets no answer, so the donation
  // stays open. Further taps in that time must not send another: three taps, one request.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  for (int i = 0; i < 3; ++i) {
    Tap(give);
    Seconds(2);
  }
  EXPECT_EQ(given(), 1);
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitForTip(*this, "Your guild says thank you!");
  EXPECT_NE(Text(window + "Left"), left);
  Seconds(0.5);
  Tap(give);
  Until("the second", [&] { return given() == 2; });
  WaitForTip(*this, "Your guild says thank you!");
  Seconds(0.5);
  LoseRequest<Qm::CS_PacketGuildContributeReq>(*this, [&] { Tap(give); });
  WaitForTip(*this, "That did not work. Please try again.");
  EXPECT_EQ(given(), 3);

  Node* button = WaitFor(give);
  // The same tip has just been shown for the lost request. It must be gone first, or WaitForTip
  // below could be satisfied by the old one.
  Until("silence", [&] { return !Sees("TopUI/Tips/Tip(Clone)"); });
  server.CutLines();
  // The click has to fall while the client knows that it has no line; then it reports failure, and
  // the count stays at 3.
  Until("the cut", [] { return !Client::Instance().tcpClient->IsConnected(); });
  InterfaceCamera::Click(button);  // not Tap: the reconnect window might cover the button first
  WaitForTip(*this, "That did not work. Please try again.");
  EXPECT_EQ(given(), 3);
}

TEST_F(Playing, TheGuildsGiftIsCollectedOnceDespiteLatencyAndADisconnect) {
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  Open("GuildWindow");
  const std::string collect = kMine + "buttons/btn_checkin";
  // The request arrives but its answer is lost. The second tap comes while the first is still open
  // and sends nothing, so the server has one request, and the tip reports success after the
  // reconnect.
  LoseAnswer<Qm::CS_PacketGuildSignReq>(*this, [&] {
    Tap(collect);
    Seconds(1);
    Tap(collect);
  });
  WaitForTip(*this, "That went through after all.");
  EXPECT_EQ(server.Received<Qm::CS_PacketGuildSignReq>().size(), 1u);
}

TEST_F(Playing, ADonationSurvivesClosingItsWindowAndADisconnect) {
  const std::string give = "GuildContributionWindowNew/Mask/Board/Gift1/Give";
  auto given = [&] { return server.Received<Qm::CS_PacketGuildContributeReq>().size(); };
  BeginInAGuild(*this);
  auto open = [&] {
    Tap(kMine + "buttons/btn_guild_contribution");
    return WaitFor(give);
  };
  open();
  Seconds(0.7);
  // Silences the server so that the donation is still open when its window closes; what is pending
  // must therefore outlive the window.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap(give);
  Until("the gift", [&] { return given() == 1; });
  Tap("GuildContributionWindowNew/Mask/Board/Background/btn_close");
  Tap(kMine + "buttons/btn_guild_shop");
  Tap("GuildShopWindow/Page/Grid/202/Buy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // An open donation does not hold up other requests: the purchase is sent although the gift has
  // not been answered.
  Until("a purchase beside it", [&] { return !server.Received<Qm::CS_PacketGuildExchangeReq>().empty(); });
  Tap("GuildShopWindow/TopLeft/Back");
  // The button is taken from the reopened window before the cut. Clicking it offline must not
  // start a second donation, because the first is still open: its thanks arrive, and the count
  // stays at 1.
  Node* button = open();
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  Until("the cut", [] { return !Client::Instance().tcpClient->IsConnected(); });
  InterfaceCamera::Click(button);  // not Tap: the reconnect window might cover the button first
  WaitForTip(*this, "Your guild says thank you!");
  EXPECT_EQ(given(), 1);
}

TEST_F(Playing, AfterReconnectingTheGuildShopReportsThePurchase) {
  BeginInAGuild(*this);
  Tap(kMine + "buttons/btn_guild_shop");
  WaitFor("GuildShopWindow/Page/Grid/202/Buy");
  Seconds(0.7);
  auto buy = [&] {
    Tap("GuildShopWindow/Page/Grid/202/Buy");
    Tap("MessageBoxWindow/Mask/Background/OK");
  };
  LoseRequest<Qm::CS_PacketGuildExchangeReq>(*this, buy);
  WaitForTip(*this, "That did not work. Please try again.");
  // This time the purchase is made and its answer lost, and the shop is left in the meantime, so
  // the result has to be told outside the shop as well.
  LoseAnswer<Qm::CS_PacketGuildExchangeReq>(*this, [&] {
    buy();
    Tap("GuildShopWindow/TopLeft/Back");
  });
  WaitForTip(*this, "Bought! You will find it in your bag.");
}

TEST_F(Playing, GuildMembersCanBeSortedByTheirLastVisit) {
  const int number = BeginInAGuild(*this);
  // The members join in the order 5, 1, 9, which matches neither of the expected lists, so an
  // unsorted list cannot pass.
  for (const int hours : {5, 1, 9}) {
    int absent = 0;
    server.Do([&] { absent = server.accounts.Add(Format("away.{0}", hours)); });
    NewPlayer::Make(server, absent, Format("Away {0}", hours));
    server.Do([&] {
      Server::Guilds::AddMember(server, number, absent);
      // The time is counted in seconds: nine hours back is 9 * 3600 = 32,400.
      Server::Guilds::Member(*Server::Guilds::Find(server, number), absent)->seen -= hours * 3600;
    });
  }
  Until("all of them", [] { return GuildManager::Instance().members.size() == 4; });
  // The first tap on the column puts the latest visitor on top, and the second reverses the order.
  // Juno is playing now and so counts as the latest.
  for (const char* names : {"Juno, Away 1, Away 5, Away 9", "Away 9, Away 5, Away 1, Juno"}) {
    Tap(kBottom + "MyGuildActive/Title/statetablebtn");
    Seconds(1);
    std::string shown;
    for (int row = 0; row < 4; ++row)
      shown += (row ? ", " : "") +
               Text(Format("{0}MyGuildActive/My_Guild_Member_List/Grid/member_{1}/Content/lab_name", kBottom,
                           row));
    EXPECT_EQ(shown, names);
  }
}

TEST_F(Playing, ATapDoesNotScrollBadgesOrRewards) {
  BeginInAGuild(*this);
  // Compares the height of a thing before and after a tap. The first pause lets the opened window
  // come to rest, so that its own movement is not measured; a difference of up to 1 is allowed.
  auto tap = [this](const std::string& path) {
    Node* thing = WaitFor(path);
    Seconds(0.7);
    const Vector2 before = PointOf(thing);
    Tap(path);
    Seconds(1);
    EXPECT_NEAR(PointOf(thing).y, before.y, 1) << path;
  };
  Tap(kMine + "icon/btn_icon");
  server.Do([&] {  // a badge without a row in the client's table is left out
    server.FindPlayer(usersn)->Send<Qm::CS_PacketGuildIconRes>([](auto& news) { news.guildicon = 2099; });
  });
  tap("GuildIconWindow/Mask/Board/icon_view/icon_2");
  Input::PostKey(Key::Escape);
  Tap("GuildIconWindow/Mask/Board/Background/btn_close");
  Tap(kMine + "buttons/btn_checkin");
  tap("CommonRewardWindow/Board/Things/View/Grid/Thing1");
}

TEST_F(Playing, AGuildInvitationCanBeAcceptedInTheGuildWindow) {
  const Vector3 house = WaitFor("board_guild_house")->Position();
  // Stands Juno three units from the house, then turns the house's position into a point on the
  // screen, so the tap goes to the building in the world and not to a named button.
  RoleManager::Instance().Self()->SetPosition({house.x, 0, house.z - 3});
  Seconds(1);
  Tap(Vector2(Camera::Main()->WorldToScreen(house)));
  WaitFor(kAll + "Right/guild_list/Grid/guild_1");
  const std::string menu = "PopupMenuWindow/Container/BL/BG/Grid/",
                    yes = "MessageBoxWindow/Mask/Background/OK",
                    rows = kBottom + "MyGuildActive/My_Guild_Member_List/Grid/";
  server.Do([&] {
    Server::Inhabitants::Named(server, "Kofimbo").Ask<Qm::CS_PacketGuildInviteReq>(0, [&](auto& request) {
      request.targetsn = usersn;
    });
  });
  WaitFor(yes);
  Seconds(0.5);
  Shot("invitation");
  Tap(yes);
  WaitFor(rows + "member_3");
  EXPECT_EQ(Text(kMine + "Info/lab_my_guild_name"), "Night Bells");

  // The line is cut first, so no message can tell Juno of her new rank at once. The client has to
  // learn it after reconnecting, which is why the wait is long.
  server.CutLines();
  server.Do([&] {  // promotes Juno while she is offline
    auto& guild = *Server::Guilds::Find(server, Server::Guilds::Of(server, usersn));
    Server::Guilds::Member(guild, usersn)->duty = Server::Guilds::kDeputy;
  });
  auto& manager = GuildManager::Instance();
  Until("the news", [&] { return manager.Duty == Qm::GUILDDUTY::GUILD_DUTY_CP; }, 60);
  const std::string job = rows + "member_3/Content/lab_job";  // member_3 is the first below the deputies
  for (auto [entry, duty] : {std::pair("btn_01", "Drummer"), std::pair("btn_02", "Member")}) {
    Seconds(0.7);
    Tap(rows + "member_3");
    Seconds(0.5);
    Shot(duty);
    Tap(menu + entry);
    Tap(yes);
    Until(duty, [&] { return Text(job) == duty; });
  }
  Seconds(0.7);
  Tap(rows + "member_3");
  Tap(menu + "btn_02");  // btn_02 kicks here: a plain member cannot be demoted
  Tap(yes);
  Until("the end of one", [&] { return manager.members.size() == 8; });
}

// The invitation must neither replace another question nor disturb the guide.
TEST_F(Playing, AGuildInvitationWaitsForOtherQuestionsAndTheGuide) {
  auto& manager = GuildManager::Instance();
  const std::string yes = "MessageBoxWindow/Mask/Background/OK";
  auto invite = [&](const char* head) {
    server.Do([&] {
      Server::Inhabitants::Named(server, head).Ask<Qm::CS_PacketGuildInviteReq>(0, [&](auto& request) {
        request.targetsn = usersn;
      });
    });
    Seconds(2);
  };
  bool pays = false;
  // Opened directly, this stands for a question that is already on the screen; the invitation
  // arriving now must not take its place or its answer.
  Qm::UIManager::OpenWindow("MessageBoxWindow", {"Pay?", OnBoolChange([&](bool does) { pays = does; })});
  invite("Kofimbo");
  // Put in place before Pay? is answered, since the closing box would otherwise let the waiting
  // invitation in at once. Setting it to nil below removes it again.
  Lua("function GuideManager:IsForceGuiding() return true end");
  Tap(yes);
  EXPECT_TRUE(pays);
  Seconds(2);
  EXPECT_FALSE(Sees(yes));
  Lua("GuideManager.IsForceGuiding = nil");
  WaitFor(yes);
  // The second invitation comes while the first is being asked. One answer joins Night Bells, so
  // the first was still the one shown, and the second must then not follow.
  invite("Ravolo");
  Tap(yes);
  Until("the guild", [&] { return manager.SelfGuildInfoDetail && manager.SelfGuildId; });
  EXPECT_EQ(manager.MyGuild().name, "Night Bells");
  Shot("welcome");
  Seconds(2);
  EXPECT_FALSE(Sees(yes)) << "he has a guild now";
}
