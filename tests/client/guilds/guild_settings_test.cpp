/*
 * Plays through a guild's settings as its head uses them, from taps in the client to what the
 * server keeps. The fixture founds the guild on the server, waits until the client knows of it and
 * leaves the settings open, so a test starts with its first tap there. Tests change server data
 * inside server.Do, then use Until to wait for the effect in GuildManager or on a label, since the
 * news has to travel between the two. To check what was stored, they go back into server.Do and
 * read the kept guild.
 */
#include "client/guilds/guild_set_window.hpp"
#include "client/guilds/guild_window.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "server/core/days.hpp"
#include "server/guilds/guilds.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/signing_in.hpp"

namespace {

// The order matters: kInfo, kTabs and kClose are built from kSet, and globals in one file are
// initialised in the order of their declarations.
const std::string kMine = "GuildWindow/Mask/Bottom/MyGuildActive/Right/", kSet = "GuildSetWindow/Mask/Board/",
                  kInfo = kSet + "Modify/Information/", kTabs = kSet + "Left/Buttons/",
                  kTop = "GuildWindow/Mask/TopLeft/", kClose = kSet + "Left/Background/btn_close",
                  kForm = "ModifyGuildWindow/Mask/Board/", kYes = "MessageBoxWindow/Mask/Background/OK";

// Juno heads a guild; Kofimbo and Zolimba have applied, Runalo and Omarko are members.
struct GuildSettings : Playing {
  // Leaves three members and two applicants, and the counts in the tests build on that: one
  // accepted applicant makes four members. Level 2 allows one step of extra room.
  GuildSettings() {
    server.Do([&] {
      for (auto* nick : {"Runalo", "Omarko", "Kofimbo", "Zolimba"}) {
        if (Server::Guilds::Of(server, NumberOf(nick))) Server::Guilds::Remove(server, NumberOf(nick));
        // Marks today's sign-in as done: it would bring their guild points during the test.
        server.store.Get<Kept::Membership>(NumberOf(nick)).signedDay = Server::DayOf(Server::Now());
      }
      number = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
      for (auto* nick : {"Runalo", "Omarko"}) Server::Guilds::AddMember(server, number, NumberOf(nick));
      auto& guild = KeptGuild();
      guild.points = 1000;
      guild.level = 2;
      for (auto* nick : {"Kofimbo", "Zolimba"}) {
        // An application is kept on both sides, in the guild's list and in the applicant's own
        // membership, so both are filled in to agree.
        guild.applicants.push_back(NumberOf(nick));
        server.store.Get<Kept::Membership>(NumberOf(nick)).applied = {number};
      }
      Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
    });
    Until("the guild", [&] { return manager.SelfGuildId != 0; });
    Open("GuildWindow");
    Tap(kMine + "buttons/btn_setting");
    Seconds(0.7);
  }
  ~GuildSettings() override {
    GuildWindow::settingopen = GuildSetWindow::showmember = GuildSetWindow::showapplication =
        GuildSetWindow::showinvite = false;  // resets statics, which outlive the windows
  }
  int NumberOf(const char* nick) { return Server::Inhabitants::Named(server, nick).usersn; }
  Kept::Guild& KeptGuild() { return *Server::Guilds::Find(server, number); }
  std::string FindRow(const char* nick) {  // path of the member's row
    // Rows are numbered by position, so a member's row can change when somebody leaves or the
    // order changes; look it up again before a tap. The loop ends at a match, so the nick must be
    // in the list.
    for (int i = 0;; ++i) {
      const std::string row = Format("{0}Member/member_list/Grid/member_{1}/", kSet, i);
      if (Text(row + "Content/lab_name") == nick) return row;
    }
  }
  GuildManager& manager = GuildManager::Instance();
  int number = 0;
};

}  // namespace

TEST_F(GuildSettings, AreSavedOnClosingDespiteADisconnect) {
  Shot("general");
  Tap(kInfo + "btn_expand_guild");
  Seconds(0.5);
  Shot("ask_for_room");
  Tap(kYes);
  Until("room", [&] { return Text(kInfo + "lab_my_guild_member_count") == "3/35"; });
  // At level 2 a second step is refused, and that message has a single button instead of the
  // question's OK.
  Tap(kInfo + "btn_expand_guild");
  Tap("MessageBoxWindow/Mask/Background/OKOne");

  Tap(kInfo + "btn_modify_name");
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Shot("new_name");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::MCASH, 1000); });
  Tap(kYes);
  Until("the name", [&] { return Text(kInfo + "lab_guild_name") == "Roof Cats I"; });

  // The text is added to the old notice, and the emoji and the space before it are dropped: Meow
  // becomes "Meow at night".
  Type(kInfo + "input_guild_info", " at night 🌙");
  Tap(kInfo + "tog_examine_join");
  LoseRequest<Qm::CS_PacketGuildSettingReq>(*this, [&] { Tap(kClose); });  // saves the settings
  // The first request was lost, so this notice shows that the settings get through once the line
  // is back. That takes longer than an ordinary answer, hence the limit of 60.
  Until(
      "the notice", [&] { return Text(kMine + "Info/guild_info/guild_info_label") == "Meow at night"; }, 60);
  Until("the end of the settings", [&] { return !Sees(kClose); });
  EXPECT_FALSE(manager.MyGuild().needacp);
  EXPECT_FALSE(GuildWindow::settingopen);

  const std::string more = "GuildExpansionWindow/Mask/";
  constexpr int kCharter = GuildManager::CHANGE_NAME_CARD_ID;
  server.Do([&] { Server::Bag::Reward(server, usersn, kCharter, 1); });
  Until("a charter", [] { return BagDataManager::Instance().GetItemNum(kCharter) == 1; });
  Lua("GuildName.Use()");  // uses the charter, as a tap in the bag does
  Tap("ModifyNameWindow/Mask/Board/Buttons/Cancel");
  Tap(kMine + "Info/guild_info/btn_notice");
  Type(kForm + "Information/input_guild_info", "!");
  Type(kForm + "Information/input_guild_name", "I");
  Tap(kForm + "Information/tog_examine_join");
  Shot("words");
  Tap(kForm + "Bottom/btn_ensure");
  Seconds(0.5);
  Shot("charter");
  int renamings = 0;
  const EventSubscription told{MH_Guild, MA_SetName, [&](Args) { ++renamings; }};
  Tap(kYes);
  Until("all three", [&] {
    auto& guild = manager.MyGuild();
    return guild.notice == "Meow at night!" && guild.name == "Roof Cats II" && guild.needacp;
  });
  Until("the end of the form", [&] { return !Sees(kForm); });
  EXPECT_EQ(renamings, 1) << "the window that renamed it before has no part in this";
  Until("the charter's end", [] { return BagDataManager::Instance().GetItemNum(kCharter) == 0; });

  // Written straight into the kept guild; the window is then closed and opened again so that the
  // client learns of the new level.
  server.Do([&] { KeptGuild().level = 4; });
  Tap(kTop + "btn_close");
  Open("GuildWindow");
  Until("the level", [&] { return manager.MyGuild().level == 4; });
  // Read after the new level has come, so that the sums below start from a fresh balance: the ten
  // places cost 150 and 200, together 350 points.
  const int points = manager.MyGuild().point_canuse;
  Tap(kMine + "Info/btn_more_room");
  Tap(more + "Board/Number/btn_increase");
  Tap(more + "Board/Number/btn_increase");  // refused: the guild's level allows no more
  Seconds(0.5);
  Shot("more_room");
  EXPECT_EQ(Text(more + "Board/Number/lab_number"), "10");
  Tap(more + "Bottom/btn_ensure");
  Until("room for ten", [&] { return manager.MyGuild().maxuser == 45; });
  Until("the end of the question", [&] { return !Sees(more + "Board"); });
  EXPECT_EQ(manager.MyGuild().point_canuse, points - 150 - 200);
  server.Do([&] { EXPECT_EQ(KeptGuild().points, points - 150 - 200); });

  Tap(kMine + "icon/btn_gifts");
  Seconds(0.7);
  Shot("gifts");
  Tap("GuildGiftReviewWindow/Mask/Board/gift_list/Grid/gift_2");
  Seconds(0.5);
  Shot("gift");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  Tap("GuildGiftReviewWindow/Mask/Board/Background/btn_close");

  Tap(kMine + "buttons/btn_guild_contribution");
  Seconds(0.7);
  Shot("give");
  Tap("GuildContributionWindowNew/Mask/Board/Gift2/Give");
  Tap("MessageBoxWindow/Mask/Background/OKOne");  // says that Juno has too little gold
  Tap("GuildContributionWindowNew/Mask/Board/Gift1/Give");
  Until("the thanks", [&] { return manager.selfPoint == 10; });
  Tap("GuildContributionWindowNew/Mask/Board/Log");
  Seconds(0.7);
  Shot("given");
}

TEST_F(GuildSettings, RenamingTheGuildUpdatesTheLeadersData) {
  server.Do([&] { Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::MCASH, 1000); });
  Tap(kInfo + "btn_modify_name");
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Tap(kYes);
  Until("the name", [] { return RoleManager::Instance().SelfData()->GuildInfo->guildname == "Roof Cats I"; });
}

TEST_F(GuildSettings, RenamingWithoutEnoughDiamondsIsRefusedWithAReason) {
  server.Do([&] {
    Server::Players::Base(server, usersn).mcash = 99;
    // The balance was written directly on the server, so it has to be sent before the client can
    // know that 99 are left.
    Server::Players::SendPlayerValues(server, usersn);
  });
  Until("her last diamonds", [] { return RoleManager::Instance().SelfData()->Diamond == 99; });
  Tap(kInfo + "btn_modify_name");
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Tap(kYes);
  Until("the reason", [] {
    const auto labels = World::Find("TopUI")->AllInChildren<Label>();
    return std::ranges::count(labels, "You do not have enough diamonds.",
                              [](Label* each) { return each->Text(); });
  });
  // The client refuses from its own knowledge of the balance, so no renaming request reaches the
  // server.
  EXPECT_TRUE(server.Received<Qm::CS_PacketGuildModifyNameReq>().empty());
}

// Saving must not write back values that were merely shown when a window opened, because somebody
// else may have changed them since. In the second round Juno's "!" is added to Purr, while the
// name and the approval rule set in the meantime stay.
TEST_F(GuildSettings, KeepChangesByAnotherOfficer) {
  server.Do([&] {
    KeptGuild().notice = "Purr";
    KeptGuild().needacp = false;
    Server::Guilds::AddMember(server, number, NumberOf("Kofimbo"));  // also notifies members of the changes
  });
  Until("the news", [&] { return manager.MyGuild().notice == "Purr"; });
  Tap(kClose);
  Until("the end of the settings", [&] { return !Sees(kClose); });
  server.Do([&] {
    EXPECT_EQ(KeptGuild().notice, "Purr");
    EXPECT_FALSE(KeptGuild().needacp);
  });

  Tap(kMine + "Info/guild_info/btn_notice");
  Type(kForm + "Information/input_guild_info", "!");
  server.Do([&] {
    KeptGuild().name = "Roof Dogs";
    KeptGuild().needacp = true;
    Server::Guilds::AddMember(server, number, NumberOf("Zolimba"));
  });
  Until("the news", [&] { return manager.MyGuild().name == "Roof Dogs"; });
  Tap(kForm + "Bottom/btn_ensure");
  Until("the end of the form", [&] { return !Sees(kForm); });
  server.Do([&] {
    EXPECT_EQ(KeptGuild().notice, "Purr!");
    EXPECT_TRUE(KeptGuild().needacp);
  });

  Tap(kMine + "Info/guild_info/btn_notice");
  Type(kForm + "Information/input_guild_info", "!");
  // The slower line leaves time to cancel while the saved words are still on their way; they must
  // arrive all the same.
  line.value().delay = 1;
  Tap(kForm + "Bottom/btn_ensure");
  Tap(kForm + "Bottom/btn_cancel");  // cancels before the answer arrives
  Until("the new words", [&] { return Text(kMine + "Info/guild_info/guild_info_label") == "Purr!!"; });
  line.value().delay = ConnectionDelay();
}

TEST_F(GuildSettings, FollowChangesOfThePlayersDuty) {
  using enum Qm::GUILDDUTY;
  const std::string approval = kInfo + "tog_examine_join";
  Guest ada(server, "Ada");
  server.Do([&] {
    Server::Guilds::AddMember(server, number, ada.usersn);
    Server::Guilds::Member(KeptGuild(), ada.usersn)->duty = GUILD_DUTY_CP;
  });
  Until("the deputy", [&] { return manager.members.size() == 4; });
  Tap(kTabs + "tog_member");
  // For a deputy the next promotion hands over the headship, so it asks first and leaves Juno a
  // deputy.
  Tap(FindRow("Ada") + "Buttons/btn_1");
  Tap(kYes);
  Until("another head", [&] { return manager.Duty == GUILD_DUTY_CP; });
  Tap(kTabs + "tog_modify");
  // Sees and Reaches differ here: the switch stays on the page but can no longer be tapped.
  Until("the end of the head's rights", [&] { return Sees(approval) && !Reaches(approval); });
  ada.Send<Qm::CS_PacketGuildAppointMentReq>([&](auto& request) {
    request.targetsn = usersn;
    request.duty = GUILD_DUTY_SHAIKH;
  });
  Until("her rights", [&] { return Reaches(approval); });
  Tap(approval);
  Tap(kClose);
  Until("an open guild", [&] { return !manager.MyGuild().needacp; });
}

TEST_F(GuildSettings, PromoteDemoteAndKickMembers) {
  using enum Qm::GUILDDUTY;
  auto dutyOf = [&](const char* nick) {
    Qm::GUILDDUTY duty{};
    server.Do([&] { duty = Server::Guilds::Member(KeptGuild(), NumberOf(nick))->duty; });
    return duty;
  };
  Tap(kTabs + "tog_member");
  Seconds(0.3);
  Shot("members");
  // One tap raises Runalo by one step, from plain member through NORMAL2 and NORMAL3 to deputy.
  // The server's value is awaited each time, because the next step has to start from the new rank.
  for (auto duty : {GUILD_DUTY_NORMAL2, GUILD_DUTY_NORMAL3, GUILD_DUTY_CP}) {
    Tap(FindRow("Runalo") + "Buttons/btn_1");
    Until("the promotion", [&] { return dutyOf("Runalo") == duty; });
    Seconds(0.3);
  }
  Tap(FindRow("Runalo") + "Buttons/btn_2");
  Until("the demotion", [&] { return dutyOf("Runalo") == GUILD_DUTY_NORMAL3; });
  // Omarko has no rank to lose, so the same button expels him after a question, and two of three
  // members are left.
  Tap(FindRow("Omarko") + "Buttons/btn_2");
  Tap(kYes);
  Until("the end", [&] { return manager.members.size() == 2; });
  Tap(FindRow("Runalo"));
  Seconds(0.5);
  Shot("menu");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  WaitFor("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab5");
  Seconds(0.7);
  Shot("her_guild");
  EXPECT_EQ(Text("PersonalWindow/Mask/Page/Guild/HasFamily/familyinfo/name/LabelFamilyName"), "Roof Cats");
  EXPECT_FALSE(Sees("PersonalWindow/Mask/Page/Guild/HasFamily/familyinfo/icon/ButtonAdd"));
  Tap("PersonalWindow/Mask/TopLeft/Return");
  WaitFor(kSet + "Member/member_list");  // the settings reopen at the same tab

  server.Do([&] {  // kicked members lose the settings page
    Server::Guilds::Member(KeptGuild(), usersn)->duty = GUILD_DUTY_NORMAL;
    Server::Guilds::Remove(server, usersn);
    Server::Guilds::Tell(server, usersn, Qm::GUILD_UPDATE_TYPE::GUILD_UPDATE_KICK);
  });
  Until("the end", [&] { return !Sees(kSet); });
  WaitFor("GuildWindow/Mask/Bottom/AllGuildActive/Right/guild_list/Grid/guild_1");
}

TEST_F(GuildSettings, AcceptAndInviteMembers) {
  Tap(kTabs + "tog_application");
  Seconds(0.3);
  Shot("applications");
  // app_0 is a place, not a person: once the first applicant is accepted, the second moves up and
  // is refused through the same path.
  Tap(kSet + "Application/application_list/Grid/app_0/Buttons/btn_agree");
  Until("the first", [&] { return manager.members.size() == 4; });
  Tap(kSet + "Application/application_list/Grid/app_0/Buttons/btn_refuse");
  WaitFor(kSet + "Application/Empty");
  EXPECT_FALSE(Sees(kTabs + "tog_application/RedDot"));

  {
    // Answers are held back inside this block, so the page is checked while its list is still
    // unknown. They flow again when the object is destroyed at the closing brace.
    const HeldServerMessages others(*this);
    Tap(kTabs + "tog_invite");
    Seconds(0.5);
    EXPECT_FALSE(Sees(kSet + "Invite/Empty")) << "nobody knows that yet";
  }
  Seconds(0.5);
  Shot("invite");
  const std::string first = kSet + "Invite/candidate_list/Grid/player_0/", name = first + "Content/lab_name";
  Tap(first + "Buttons/btn_invite");
  Until("who follows", [&] { return manager.members.size() == 5; });
  Shot("invited");
  const std::string next = Text(name);
  // The server gives this person a guild without the client knowing, so the row is out of date,
  // and the invitation must replace it rather than leave it standing.
  server.Do([&] { Server::Guilds::Found(server, NumberOf(next.c_str()), "Night Owls", "Hoo"); });
  Tap(first + "Buttons/btn_invite");
  Until("somebody else in the place of whoever has a guild by now", [&] { return Text(name) != next; });
}

TEST_F(GuildSettings, KeepTheScrollPositionAfterAnInvitation) {
  server.Do([&] {
    // People in other guilds are freed from them, which makes the list of candidates long enough
    // to scroll.
    for (auto* somebody : Server::Inhabitants::All(server)) {
      const int guild = Server::Guilds::Of(server, somebody->usersn);
      if (guild && guild != number) Server::Guilds::Remove(server, somebody->usersn);
    }
  });
  Tap(kTabs + "tog_invite");
  const std::string people = kSet + "Invite/candidate_list/Grid/player_",
                    first = people + "0/Buttons/btn_invite";
  const Vector2 top = PointOf(WaitFor(first));
  Seconds(0.7);
  // Two drags of 250 move the first row out of reach. The assertion below makes sure of it, since
  // the last check would prove nothing if the list had never moved.
  for (int i = 0; i < 2; ++i) Drag(top - Vector2(0, 250), top);
  Seconds(1);
  ASSERT_FALSE(Reaches(first));
  int below = 1;
  while (!Reaches(Format("{0}{1}/Buttons/btn_invite", people, below))) ++below;
  const std::string row = Format("{0}{1}/", people, below), name = Text(row + "Content/lab_name");
  Tap(row + "Buttons/btn_invite");
  Until("somebody else there", [&] { return Text(row + "Content/lab_name") != name; });
  Seconds(1);
  EXPECT_FALSE(Reaches(first));
}

TEST_F(GuildSettings, AreNotShownToTheNextAccount) {
  Guest ada(server, "Ada");
  server.Do([&] { Server::Guilds::Found(server, ada.usersn, "Night Owls", "Hoo"); });
  // Leaving for a member's page makes the settings reopen on the way back. The change of account
  // comes in between, and the next player must not inherit that.
  Tap(kTabs + "tog_member");
  Tap(FindRow("Runalo"));
  Seconds(0.5);
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  WaitFor("PersonalWindow");
  SignInAs(*this, ada.usersn);
  WaitFor("CommunityWindow");
  Open("GuildWindow");
  WaitFor(kMine + "buttons/btn_setting");
  Seconds(0.5);
  Shot("of_another_guild");
  EXPECT_FALSE(Sees(kSet));
}
