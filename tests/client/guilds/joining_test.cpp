// Tests joining a guild, from the applicant's and from the guild's side.
#include "client/model/guilds/guild_manager.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "engine/widgets/input_field.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/dead_line.hpp"

namespace {

using namespace Qm;

// Paths ending in a slash, such as kAll and kMine, take a child's name appended directly; the
// others name a whole widget. kFirst, kTyped and kApply are built from kAll, so kAll has to stay
// first in this declaration.
const std::string kAll = "GuildWindow/Mask/Bottom/AllGuildActive/",
                  kFirst = kAll + "Right/guild_list/Grid/guild_1/",
                  kTyped = kAll + "Center/Mask/input_guild_id", kApply = kAll + "Center/Mask/btn_apply",
                  kMine = "GuildWindow/Mask/Bottom/MyGuildActive/Right/", kHouse = "sign_guild_house/Board",
                  kMailDot = "CommunityWindow/BottomRight/Email/Dot";

// Brings the two sides of joining together: a Guest sends protocol messages directly, while the
// player, usersn, mostly works through the windows. State on the server is read and changed inside
// server.Do, and the tests use what its lambda wrote right after the call, so they count on it
// having run by then.
struct JoiningAGuild : Playing {
  // Asks and waits for the answer, since the new guild's number comes from the response. Ask names
  // the response type first and the request second.
  int Found(Guest& head, const std::string& name) {
    return head
        .Ask<CS_PacketGuildCreateRes, CS_PacketGuildCreateReq>([&](auto& request) { request.name = name; })
        ->guildinfo->guildid;
  }
  // Sends without waiting for an answer, so a caller has to wait for the effect, such as the dot
  // on the mail or a tip.
  void AnswerApplication(Guest& head, int applicant, bool accepts) {
    head.Send<CS_PacketGuildAcpReq>(
        [&](auto& request) { request.targetsn = applicant, request.acp = accepts; });
  }
  // Looks at the server's record rather than at the window, and for this player alone; a guest's
  // application does not count. The guild must exist, because the result of Find is dereferenced
  // unchecked.
  bool HasApplied(int guild) {
    bool has = false;
    server.Do([&] { has = std::ranges::count(Server::Guilds::Find(server, guild)->applicants, usersn); });
    return has;
  }
};

}  // namespace

TEST_F(JoiningAGuild, AGuildIsFoundByNameAndRefusesByLetter) {
  Guest ada(server, "Ada");
  const int cats = Found(ada, "Łódź’s Cats");
  Tap(kHouse);
  EXPECT_EQ(Text(kAll + "Bottom/btn_search_guild"), "Search");
  Tap(kAll + "Bottom/btn_search_guild");
  EXPECT_EQ(Text(kAll + "Center/Mask/Ribbon"), "Apply by name or number");
  Type(kTyped, "dogs");
  Tap(kApply);
  Seconds(1);
  Shot("no_such_one");
  // Empties the field so that nothing of "dogs" can remain in the next search.
  WaitFor(kTyped)->Get<InputField>()->SetValue("");
  // The straight apostrophe and small c have to match the curly one and the capital in "Łódź’s
  // Cats". Being a part of the name, this text finds the guild without applying, even with the
  // apply button.
  Type(kTyped, "'s cat");
  Tap(kApply);
  Until("the guild", [&] { return Sees(kFirst) && Text(kFirst + "Content/lab_name") == "Łódź’s Cats"; });
  Seconds(0.7);
  Shot("found");
  EXPECT_FALSE(HasApplied(cats)) << "a part of the name finds it, no more";
  // The whole name in small letters, including ł, and then the guild's number. Either would
  // identify the guild exactly, so what is tested here is that Return merely searches.
  for (auto& typed : {std::string("łódź's cats"), std::to_string(cats)}) {
    Tap(kAll + "Bottom/btn_search_guild");
    Type(kTyped, typed);
    Input::PostKey(Key::Return);
    Until("the guild by " + typed, [&] { return !Sees(kTyped); });
    EXPECT_FALSE(HasApplied(cats)) << "Return finds it, no more";
  }
  // The same whole name as in the loop, now with the button instead of Return: this combination
  // applies.
  Tap(kAll + "Bottom/btn_search_guild");
  Type(kTyped, "łódź's cats");
  Tap(kApply);
  WaitFor(kFirst + "Functions/btn_unapply");
  EXPECT_TRUE(HasApplied(cats));
  Tap("GuildWindow/Mask/TopLeft/btn_close");

  AnswerApplication(ada, usersn, false);
  Until("the dot", [&] { return Sees(kMailDot); });
  int letter = 0;
  // The newest letter's number also names its row in the mailbox, so it is read after the dot has
  // shown that the refusal arrived.
  server.Do([&] { letter = server.store.Get<Kept::Mailbox>(usersn).last; });
  Tap("CommunityWindow/BottomRight/Email");
  const std::string row = Format("Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid/{0}", letter);
  WaitFor(row);
  Seconds(0.7);
  Shot("refusal_in_the_box");
  Tap(row);
  const std::string text = "EmailTextWindow/Container/Mask/EmailAera/Box/InBox/";
  WaitFor(text + "btnOk");
  Seconds(0.5);
  Shot("refusal");
  EXPECT_TRUE(Text(text + "EmailContent/Content").starts_with("Łódź’s Cats"));
}

TEST_F(JoiningAGuild, AnAcceptedInvitationCountsDespiteADisconnect) {
  constexpr const char* kYes = "MessageBoxWindow/Mask/Background/OK";
  Guest ada(server, "Ada");
  const int cats = Found(ada, "Roof Cats");
  ada.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
  WaitFor(kYes);
  Seconds(0.5);
  // The position is taken once, before the connection breaks, so that press and release fall on
  // the same spot whatever happens to the box in between.
  const Vector2 place = PointOf(WaitFor(kYes));
  Touch(TouchPhase::Began, place);
  // Closes the connection between press and release, so the acceptance is given while the client
  // is cut off. The two frames let the client run on before the finger lifts.
  server.Do([&] { server.FindPlayer(usersn)->Close(); });  // breaks Juno's connection
  Frames(2);
  Touch(TouchPhase::Ended, place);
  Until("the guild", [&] { return GuildManager::Instance().SelfGuildId == cats; });
}

TEST_F(JoiningAGuild, AGuildsLostWelcomeShowsAfterReconnecting) {
  Guest ada(server, "Ada");
  const int cats = Found(ada, "Roof Cats");
  Client::Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = cats; });
  // Client::Send does not wait, and Ada can accept only an application that has reached the
  // server.
  Until("the application", [&] { return HasApplied(cats); });
  // The function that does nothing is in place just while the application is accepted. It is taken
  // out again before the lines are cut, so that the welcome can come through after the new
  // connection.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  AnswerApplication(ada, usersn, true);
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitForTip(*this, "Welcome to Roof Cats!");
}

TEST_F(JoiningAGuild, LeavingAGuildAndClosingItsWindowAllowsNewInvitations) {
  constexpr const char* kYes = "MessageBoxWindow/Mask/Background/OK";
  Guest ada(server, "Ada");
  const int cats = Found(ada, "Roof Cats");
  server.Do([&] {
    // Changes the server's records directly, without any application; Tell then lets the client
    // know, which the wait below relies on.
    Server::Guilds::AddMember(server, cats, usersn);
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  Until("the guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  Tap(kHouse);
  Tap(kMine + "buttons/btn_quit");
  // Set after the quit button and before the confirmation, so the window is closed while the
  // answer to leaving is still on its way.
  line->delay = 0.5;  // seconds of latency
  Tap(kYes);
  Tap("GuildWindow/Mask/TopLeft/btn_close");
  Until("the end", [&] {
    bool isOut = false;
    server.Do([&] { isOut = !Server::Guilds::Of(server, usersn); });
    return isOut;
  });
  ada.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
  // The same path served the question about leaving; here it is the invitation's box that has to
  // appear.
  WaitFor(kYes);
}

TEST_F(JoiningAGuild, ANewGuildAppearsInTheOpenListAndKeepsTheSelection) {
  const std::string row = kAll + "Right/guild_list/Grid/guild_", name = "/Content/lab_name",
                    chosen = kAll + "Left/Information/lab_guild_name";
  Guest ada(server, "Ada");
  Tap(kHouse);
  Tap(row + "2");
  const std::string second = Text(row + "2" + name);
  // The selection has to be shown before the new guild arrives, or there would be nothing to keep.
  Until("the second", [&] { return Text(chosen) == second; });
  Found(ada, "Roof Cats");
  // Row 6 presumes five guilds ahead of the new one. If the number of guilds at the start changes,
  // this row changes with it.
  Until("the new one", [&] { return Sees(row + "6") && Text(row + "6" + name) == "Roof Cats"; });
  // Leaves time for a late update to disturb the selection, since waiting for an unchanged text
  // would succeed at once.
  Seconds(1);
  EXPECT_EQ(Text(chosen), second);
}

TEST_F(JoiningAGuild, APlayerWithoutAGuildCanApplyInTheBattleRanking) {
  const std::string ranking = "GuildBattleRankWindow/mask/", rows = ranking + "Board/Scroll View/Container/";
  Tap(kHouse);
  Seconds(0.7);
  Shot("all_guilds");
  Tap(kAll + "Bottom/btn_battle");
  Tap("DanceGameArenaStageWindow/Battle/Podium");
  Tap("GuildBattleSofaWindow/mask/BottomRight/Ranking");
  WaitFor(ranking + "noguild");
  Seconds(0.7);
  std::string row;
  // Takes the first place with a visible button: if place 1 has none and place 2 has one, row
  // becomes the path of place_2 and the loop ends. With none in the four places row stays empty,
  // and the assertion stops the test before paths are built on it.
  for (int place = 1; place <= 4 && row.empty(); ++place)
    if (Sees(rows + Format("place_{0}/btn", place))) row = rows + Format("place_{0}/", place);
  ASSERT_FALSE(row.empty());
  const std::string name = Text(row + "name");
  Tap(row + "btn");
  WaitFor(row + "btn2");
  Shot("ranking");
  // Copied while the row still exists. Once both windows are closed, the copy must report itself
  // invalid instead of outliving them.
  const auto handlers = World::Find("NormalUI/Camera")
                            ->Find(row + "btn")
                            ->Need<Listener>()
                            ->onClick;  // as a script may keep them
  Tap(ranking + "TopLeft/ButtonBack");
  Tap("GuildBattleSofaWindow/mask/TopLeft/ButtonBack");
  Seconds(0.7);
  Shot("arena");
  EXPECT_FALSE(handlers.Valid());
  Tap("DanceGameArenaStageWindow/TopLeft/Back");
  WaitFor(kFirst);
  // The guild may stand in another row here than in the ranking, so it is looked up by name. Sees
  // comes before Text so that a missing row is skipped, and returning false keeps the wait going.
  Until("the application in the list", [&] {
    for (int i = 1; i <= 5; ++i) {
      const std::string guild = Format("{0}Right/guild_list/Grid/guild_{1}/", kAll, i);
      if (Sees(guild) && Text(guild + "Content/lab_name") == name)
        return Sees(guild + "Functions/btn_unapply");
    }
    return false;
  });
}

TEST_F(JoiningAGuild, ADotOnTheSquareShowsAnOfficerWaitingApplications) {
  server.Do([&] {
    Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  auto& manager = GuildManager::Instance();
  // The applications below read SelfGuildId at the moment of sending, so it must be set by then.
  Until("the guild", [&] { return manager.SelfGuildId != 0; });
  EXPECT_FALSE(Sees(kHouse + "/Dot"));
  Guest ada(server, "Ada"), ben(server, "Ben");
  auto apply = [&](Guest& guest) {
    guest.Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = manager.SelfGuildId; });
  };
  apply(ada);
  WaitFor(kHouse + "/Dot");
  Shot("dot_on_the_square");
  const std::string requests = kMine + "buttons/btn_examine_application",
                    waiting = "GuildApplicationWindow/Mask/Board/";
  Tap(kHouse);
  WaitFor(requests + "/RedDot");
  Seconds(0.7);
  Shot("dot_in_the_guild");
  Tap(requests);
  // Applications are numbered from 0, unlike the guilds in the list, which start at 1.
  Tap(waiting + "application_list/Grid/app_0/Buttons/btn_refuse");
  WaitFor(waiting + "Empty");
  Tap(waiting + "Background/btn_close");
  Until("its end", [&] { return !Sees(requests + "/RedDot"); });
  // The second application comes with the guild window open and is withdrawn by Ben himself, so
  // the dot must return and vanish without the officer doing anything.
  apply(ben);
  WaitFor(requests + "/RedDot");
  ben.Send<CS_PacketGuildCancelMyAppListReq>([&](auto& request) { request.guildid = manager.SelfGuildId; });
  Until("its end", [&] { return !Sees(requests + "/RedDot"); });
  Tap("GuildWindow/Mask/TopLeft/btn_close");
  Seconds(1);
  EXPECT_FALSE(Sees(kHouse + "/Dot"));
}

TEST_F(JoiningAGuild, ARefusedInvitationIsNotRepeatedAtTheNextStart) {
  Guest ada(server, "Ada");
  const int cats = Found(ada, "Roof Cats");
  ada.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
  const std::string box = "MessageBoxWindow/Mask/Background/";
  WaitFor(box + "Cancel");
  Seconds(1);
  Tap(box + "Cancel");
  Seconds(1);
  Restart();
  // An absent box cannot be waited for, so the test gives a repeated invitation five seconds to
  // appear.
  Seconds(5);
  EXPECT_FALSE(Sees(box));
  EXPECT_FALSE(HasApplied(cats));
}

TEST_F(JoiningAGuild, AfterARefusalAnotherOfficersInvitationCanBeAccepted) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  const int cats = Found(ada, "Roof Cats");
  server.Do([&] {
    Server::Guilds::AddMember(server, cats, ben.usersn);
    auto& guild = *Server::Guilds::Find(server, cats);
    Server::Guilds::Member(guild, ben.usersn)->duty = GUILDDUTY::GUILD_DUTY_CP;
    // With needacp set, accepting the invitation still has to be enough: nobody answers an
    // application in this test.
    guild.needacp = true;
  });
  const std::string box = "MessageBoxWindow/Mask/Background/";
  for (Guest* officer : {&ada, &ben}) {
    officer->Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
    WaitFor(box + "Cancel");
    // In the second round Ada's box already satisfies the wait above, so this second is what gives
    // Ben's invitation time to arrive behind it.
    Seconds(1);
  }
  Tap(box + "Cancel");
  // Both questions use the same box, so the text is what tells Ben's from Ada's.
  Until("the second question", [&] { return Sees(box) && Text(box + "Board/Label").starts_with("Ben"); });
  Tap(box + "OK");
  Until("her guild", [&] { return GuildManager::Instance().SelfGuildId == cats; });
}

TEST_F(JoiningAGuild, ANewMemberKeepsTheApplicationsScrollPosition) {
  constexpr int kApplicants = 12;
  int guild = 0;
  server.Do([&] {
    guild = Server::Guilds::Found(server, usersn, "Roof Cats", "Meow");
    Server::Guilds::Tell(server, usersn, GUILD_UPDATE_TYPE::GUILD_UPDATE_ACP);
  });
  for (int i = 0; i < kApplicants; ++i)
    Guest(server, Format("Cat {0}", i)).Send<CS_PacketGuildAppReq>([&](auto& request) {
      request.guildid = guild;
    });
  Guest ada(server, "Ada");
  Until("her guild", [] { return GuildManager::Instance().SelfGuildId != 0; });
  Tap(kHouse);
  Tap(kMine + "buttons/btn_examine_application");
  const std::string list = "GuildApplicationWindow/Mask/Board/application_list";
  const Vector2 row = PointOf(WaitFor(list + "/Grid/app_1"));
  const auto place = [&] { return WaitFor(list)->LocalPosition().y; };
  const float top = place();
  Drag(row, row + Vector2(0, 200));
  // The list must come to rest first, because its position is later compared for exact equality.
  Seconds(2);
  const float read = place();
  // Makes sure that the list really moved; otherwise an unscrolled list would pass the last check.
  EXPECT_GT(read, top + 50);
  // Ada has not applied, so her joining changes the members, from one to two, but not the twelve
  // applications being read.
  server.Do([&] { Server::Guilds::AddMember(server, guild, ada.usersn); });
  Until("the new member", [] { return GuildManager::Instance().members.size() == 2; });
  Seconds(0.5);
  Shot("reads_on");
  EXPECT_EQ(place(), read);
}
