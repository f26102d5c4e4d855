/*
 * Plays guild life through real requests: players taken from `Hall` or created as `Guest` objects
 * ask the server to found, join, lead and leave guilds, and the tests compare the result codes and
 * the messages that reach other players. `GuildHall` turns the common requests into short calls
 * that return the server's code. Where a request cannot produce a state quickly, the tests set it
 * or read it inside `server.Do`. Expiry, rate limits and the reactions of inhabitants depend on
 * the clock, which `Time::Turn` and `Seconds` move on.
 */
#include "server/guilds/guilds.hpp"

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/mail.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;
using enum GUILDDUTY;

// The value-initialised enumerator, that is zero, which successful answers carry.
constexpr ret_error_code kFine{};

// Sends the guild requests of players.
struct GuildHall : Hall {
  // Returns the new guild's number, or 0 if the answer holds no guild. The code stays in `result`
  // until the next call, so a test that wants the reason for a 0 must read it before founding
  // again.
  int Found(Guest& head, const std::string& name) {
    auto answer = head.Ask<CS_PacketGuildCreateRes, CS_PacketGuildCreateReq>([&](auto& request) {
      request.name = name;
      request.icon = 1;
    });
    result = answer->res;
    return answer->guildinfo ? answer->guildinfo->guildid : 0;
  }
  // `invited` is just what the guest claims. The server compares it with the invitations it knows,
  // so a false claim leaves an ordinary application.
  ret_error_code Apply(Guest& guest, int guild, bool invited = false) {
    return guest
        .Ask<CS_PacketGuildAppRes, CS_PacketGuildAppReq>([&](auto& request) {
          request.guildid = guild;
          request.invited = invited;
        })
        ->res;
  }
  // Decides on a waiting application, which is found by the applicant's number; `accepts = false`
  // declines it. Without such an application the answer is ERROR_GUILD_ACP_NO_APP.
  ret_error_code Accept(Guest& officer, Guest& guest, bool accepts = true) {
    return officer
        .Ask<CS_PacketGuildAcpRes, CS_PacketGuildAcpReq>([&](auto& request) {
          request.targetsn = guest.usersn;
          request.acp = accepts;
        })
        ->res;
  }
  ret_error_code Appoint(Guest& officer, Guest& member, GUILDDUTY duty) {
    return officer
        .Ask<CS_PacketGuildAppointMentRes, CS_PacketGuildAppointMentReq>([&](auto& request) {
          request.targetsn = member.usersn;
          request.duty = duty;
        })
        ->res;
  }
  ret_error_code Expel(Guest& officer, Guest& member) {
    return officer
        .Ask<CS_PacketGuildKickRes, CS_PacketGuildKickReq>(
            [&](auto& request) { request.targetsn = member.usersn; })
        ->res;
  }
  ret_error_code Quit(Guest& guest) { return guest.Ask<CS_PacketGuildQuitRes, CS_PacketGuildQuitReq>()->res; }
  auto OwnGuild(Guest& guest) { return guest.Ask<CS_PacketGuildMyInfoRes, CS_PacketGuildMyInfoReq>(); }
  // Founds a guild whose name contains the head's number, because a name in use would be refused
  // when several heads call this in one test. The money is set beforehand, and the twenty seconds
  // afterwards give inhabitants time to apply.
  std::size_t FoundGuildAndCountApplicants(Guest& head) {
    server.Do([&] { Players::Base(server, head.usersn).mcash = 1000; });
    Found(head, Format("Ours{0}", head.usersn));
    Seconds(20);
    return OwnGuild(head)->appuser.size();
  }
  // Both template arguments must be named by the caller. Then a generic lambda converts to the
  // function pointer, provided that it captures nothing.
  template <class Reply, class Request>
  ret_error_code AskForResult(Guest& guest, void (*fill)(Request&)) {
    return guest.Ask<Reply, Request>(fill)->res;
  }
  // `ada` must be an officer of `guild`. ASSERT_EQ needs a function that returns void, and on
  // failure it leaves just this helper; the calling test goes on.
  void AddMember(Guest& guest, int guild) {
    Apply(guest, guild);
    ASSERT_EQ(Accept(ada, guest), kFine);
  }
  ret_error_code result{};
};

// Cleo applies to two guilds at once. Whoever accepts first gets her, and that acceptance must
// also remove her application from the other guild.
TEST_F(GuildHall, APlayerJoinsOnlyOneGuildDespiteCrossingRequests) {
  const int ours = Found(ada, "Ours"), theirs = Found(ben, "Theirs");
  ASSERT_TRUE(ours && theirs);
  EXPECT_EQ(Found(ada, "Another"), 0);
  EXPECT_EQ(result, ERROR_GUILD_CREATE_ALREADY);
  // Guild names are compared without regard to case or to letters that look alike, so both
  // spellings collide with "Ours".
  for (auto* name : {"oURS", "Оurs"}) {  // the second name begins with a Cyrillic letter
    EXPECT_EQ(Found(cleo, name), 0) << name;
    EXPECT_EQ(result, ERROR_GUILD_CREATE_SAMENAME);
  }

  EXPECT_EQ(Apply(cleo, ours), kFine);
  EXPECT_EQ(Apply(cleo, ours), ERROR_GUILD_APP_APPING);
  EXPECT_EQ(Apply(cleo, theirs), kFine);
  // Cleo belongs to no guild yet, so she cannot approve her own application.
  EXPECT_EQ(Accept(cleo, cleo), ERROR_GUILD_ACP_NO_DUTY);
  EXPECT_EQ(Accept(ben, cleo), kFine);
  EXPECT_EQ(Accept(ada, cleo), ERROR_GUILD_ACP_NO_APP);
  EXPECT_EQ(OwnGuild(cleo)->guildinfo->guildid, theirs);
  EXPECT_TRUE(OwnGuild(ada)->appuser.empty());
  // Somebody who has a guild is refused even when claiming an invitation.
  EXPECT_EQ(Apply(cleo, ours, true), ERROR_GUILD_APP_ALREADY);
}

TEST_F(GuildHall, MembersAreNotifiedOfJoinsAndDepartures) {
  const int ours = Found(ada, "Ours");
  AddMember(ben, ours);
  // Tells whether a notice has reached Ben since the last call. Three seconds pass first, and the
  // empty call waits for the server's turn. The second call in a row must find nothing, because
  // nobody has joined or left in between.
  auto hears = [&] {
    Time::Turn(3);
    server.Do([] {});
    return !ben.Heard<CS_PacketGuildNotcieRes>().empty();
  };
  EXPECT_TRUE(hears());
  EXPECT_FALSE(hears());
  AddMember(cleo, ours);
  EXPECT_TRUE(hears());
  EXPECT_EQ(Quit(cleo), kFine);
  EXPECT_TRUE(hears());
}

TEST_F(GuildHall, OnlyInvitedPlayersJoinWithoutApproval) {
  const int ours = Found(ada, "Ours");
  // The answer is fine because the request still counts as an application, but Ben must not become
  // a member through it.
  EXPECT_EQ(Apply(ben, ours, true), kFine);
  EXPECT_FALSE(OwnGuild(ben)->guildinfo) << "he only said that he was";
  auto invite = [&](auto& request) { request.targetsn = cleo.usersn; };
  EXPECT_EQ((ada.Ask<CS_PacketGuildInviteRes, CS_PacketGuildInviteReq>(invite)->res), kFine);
  EXPECT_EQ(cleo.Heard<CS_PacketGuildInviteRes>().at(0)->guildid, ours);
  EXPECT_EQ(Apply(cleo, ours, true), kFine);
  EXPECT_TRUE(OwnGuild(cleo)->guildinfo);
}

TEST_F(GuildHall, ApplicantsJoinWhenTheGuildOpensToAll) {
  const int owls = Found(ada, "Night Owls");
  // Two places are the head and one more, so that one of the two applicants has to wait.
  server.Do([&] { Guilds::Find(server, owls)->room = 2; });
  for (Guest* guest : {&ben, &cleo}) EXPECT_EQ(Apply(*guest, owls), kFine);
  // Turning approval off also admits those who already wait, in the order of their applications:
  // Ben takes the last place, and Cleo follows as soon as he quits, without asking again.
  ada.Send<CS_PacketGuildModifyNeedAcpReq>([](auto& request) { request.needacp = false; });
  EXPECT_TRUE(OwnGuild(ben)->guildinfo);
  EXPECT_FALSE(OwnGuild(cleo)->guildinfo) << "there is room for one";
  EXPECT_EQ(Quit(ben), kFine);
  EXPECT_TRUE(OwnGuild(cleo)->guildinfo);
}

TEST_F(GuildHall, AnUnansweredApplicationExpiresWithALetter) {
  const int owls = Found(ada, "Night Owls");
  const auto letters = [&] { return ben.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist; };
  EXPECT_EQ(Apply(ben, owls), kFine);
  // `heard` is both the step and the number of letters expected. After 29 days there is none,
  // after 2 more there is one, so an application expires between day 29 and day 31.
  for (const std::size_t heard : {0, 1}) {
    Time::Turn((heard ? 2 : 29) * Server::kDay);
    server.Do([] {});
    server.Do([] {});
    EXPECT_EQ(letters().size(), heard);
  }
  EXPECT_EQ(Apply(ben, owls), kFine) << "he may ask again";
}

// Ben holds two invitations and follows Ada's. Cleo, whose invitation has become pointless, gets a
// letter that names her own guild.
TEST_F(GuildHall, JoiningAGuildInformsOtherInvitingGuildsByMail) {
  const int owls = Found(ada, "Night Owls");
  Found(cleo, "Early Birds");
  for (Guest* officer : {&ada, &cleo})
    officer->Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = ben.usersn; });
  EXPECT_EQ(Apply(ben, owls, true), kFine);
  const auto letters = cleo.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
  // The elements are pointers, and the projection reads the member through them. `titile` is the
  // packet's own spelling.
  EXPECT_TRUE(std::ranges::count(letters, "About the guild Early Birds", &PacketNoteInfoLite::titile));
}

TEST_F(GuildHall, InvitationsToOnePlayerAreLimited) {
  Found(ada, "Ours");
  // Thirty invitations go out in a row, of which three may reach Cleo.
  for (int i = 0; i < 30; ++i)
    ada.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = cleo.usersn; });
  EXPECT_EQ(cleo.Heard<CS_PacketGuildInviteRes>().size(), 3u);
}

// 63 players apply for a list of 50, so at least 13 must go. Ben, a friend of the head, Dora, who
// came before the crowd, and Cleo, who came after it, must all remain; the places are taken from
// the sixty who share one address.
TEST_F(GuildHall, CrowdsOfApplicantsDoNotPushOutOthers) {
  const int ours = Found(ada, "Ours");
  ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  EXPECT_EQ(Apply(ben, ours), kFine);
  Guest dora(server, "Dora");
  EXPECT_EQ(Apply(dora, ours), kFine);
  for (int i = 0; i < 60; ++i) {
    // Each stranger exists for one pass of the loop, so the applications have to outlast their
    // senders' connections.
    Guest stranger(server, Format("Stranger{0}", i), "one address");
    ASSERT_EQ(Apply(stranger, ours), kFine);
  }
  EXPECT_EQ(Apply(cleo, ours), kFine);
  EXPECT_EQ(OwnGuild(ada)->appuser.size(), 50u);
  EXPECT_EQ(Accept(ada, ben), kFine);
  EXPECT_EQ(Accept(ada, cleo), kFine);
  EXPECT_EQ(Accept(ada, dora), kFine) << "a crowd pushes out its own";
}

// Members promoted after the application see the dot, too; former members do not.
TEST_F(GuildHall, ADotShowsOfficersThatApplicantsWait) {
  const int ours = Found(ada, "Ours");
  AddMember(ben, ours);
  // Asks for Ada's and Ben's dots, in this order. The answer is computed at each request, so one
  // call after every change is enough.
  auto dots = [&] {
    std::vector<bool> lit;
    for (auto* guest : {&ada, &ben}) {
      auto ask = [](auto& request) { request.point = REDPOINT::REDPOINT_GUILD; };
      lit.push_back(guest->Ask<CS_PacketRedPointRes, CS_PacketRedPointReq>(ask)->bNew);
    }
    return lit;
  };
  EXPECT_EQ(dots(), (std::vector{false, false}));
  Apply(cleo, ours);
  EXPECT_EQ(dots(), (std::vector{true, false}));
  Appoint(ada, ben, GUILD_DUTY_CP);
  EXPECT_EQ(dots(), (std::vector{true, true}));
  EXPECT_EQ(Quit(ben), kFine);
  EXPECT_EQ(dots(), (std::vector{true, false}));
  // Founding a guild of her own withdraws Cleo's application, and with it the last reason for
  // Ada's dot.
  Found(cleo, "Mine");
  EXPECT_EQ(dots(), (std::vector{false, false}));
}

TEST_F(GuildHall, GuildDecisionsReachOfflinePlayers) {
  const int ours = Found(ada, "Ours");
  // Lists the types of the letters in the guest's mailbox. Reading does not empty it, so later
  // checks count earlier letters again.
  auto letters = [](Guest& guest) {
    std::vector<NOTE_TYPE> types;
    const auto box = guest.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>();
    for (auto& letter : box->notelist) types.push_back(letter->type);
    return types;
  };
  // Runs `decide` while the guest is not in the game. The connection itself stays open, so the
  // session that `Leave` was given can be entered again afterwards, and `line` keeps it across the
  // two calls.
  auto whileAway = [&](Guest& guest, auto decide) {
    Session* line = nullptr;
    guest.Send<CS_PacketLoginPingReq>();  // waits until earlier messages have been delivered
    server.Do([&] { server.Leave(*(line = server.FindPlayer(guest.usersn))); });
    decide();
    server.Do([&] { server.Enter(*line, 1); });
  };
  constexpr auto kLetter = NOTE_TYPE::NOTE_TYPE_GUILD;
  Apply(ben, ours);
  EXPECT_EQ(Accept(ada, ben, false), kFine);
  EXPECT_EQ(letters(ben), std::vector{kLetter}) << "he was there, and yet nothing else tells him";
  AddMember(cleo, ours);
  EXPECT_TRUE(letters(cleo).empty()) << "she has seen it at once";
  whileAway(cleo, [&] { Expel(ada, cleo); });
  EXPECT_EQ(letters(cleo), std::vector{kLetter});
  // She applies while present and is accepted while away, which adds a second letter to the one
  // about her expulsion. When she was accepted in her presence, no letter came.
  Apply(cleo, ours);
  whileAway(cleo, [&] { Accept(ada, cleo); });
  EXPECT_EQ(letters(cleo), (std::vector{kLetter, kLetter}));
}

TEST_F(GuildHall, ABlockedMemberNeverSeesTheBlockerOnline) {
  const int ours = Found(ada, "Ours");
  for (auto* guest : {&ben, &cleo}) AddMember(*guest, ours);
  // Ada blocks Ben, and so he alone must see her as offline. Cleo is the control: she shows that
  // Ada really is online.
  ada.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  auto seesAda = [&](Guest& guest) {
    auto members = OwnGuild(guest)->memberlist;
    // The iterator is dereferenced at once, so Ada has to be in the guest's member list.
    return (*std::ranges::find(members, ada.usersn, &GuildMemberInfo::usersn))->isonline;
  };
  EXPECT_TRUE(seesAda(cleo));
  EXPECT_FALSE(seesAda(ben));
}

TEST_F(GuildHall, AGuildHasOneHeadAndRanksLimitAppointments) {
  const int ours = Found(ada, "Ours");
  AddMember(ben, ours);
  AddMember(cleo, ours);
  // A head may not quit while others remain. Ben may do so at the end, when he is the last member.
  EXPECT_EQ(Quit(ada), ERROR_GUILD_QUIT_ADMIN);
  EXPECT_EQ(Appoint(ben, cleo, GUILD_DUTY_NORMAL2), ERROR_GUILD_APPOINTMENT_NO_DUTY);
  // Only a deputy can become head, so the same request succeeds below, after Ben has been
  // appointed GUILD_DUTY_CP.
  EXPECT_EQ(Appoint(ada, ben, GUILD_DUTY_SHAIKH), ERROR_GUILD_APPOINTMENT_NO_DUTY) << "no deputy yet";
  EXPECT_EQ(Appoint(ada, ben, GUILD_DUTY_NORMAL9), ERROR_GUILD_APPOINTMENT_FAILED);
  EXPECT_EQ(Appoint(ada, ben, GUILD_DUTY_CP), kFine);
  // A deputy can neither appoint another deputy nor expel the head: ranks act only on lower ones.
  EXPECT_EQ(Appoint(ben, cleo, GUILD_DUTY_CP), ERROR_GUILD_APPOINTMENT_NO_DUTY);
  EXPECT_EQ(Expel(ben, ada), ERROR_GUILD_KICK_NO_DUTY);
  // The head cannot step down by appointing herself to something lower, which would leave the
  // guild without a head.
  EXPECT_EQ(Appoint(ada, ada, GUILD_DUTY_CP), ERROR_GUILD_APPOINTMENT_NO_DUTY);

  // Handing over swaps the two: Ben becomes head and Ada his deputy in one step. From here on her
  // appointments of him fail, and his expulsion of her succeeds.
  EXPECT_EQ(Appoint(ada, ben, GUILD_DUTY_SHAIKH), kFine);
  EXPECT_EQ(Appoint(ada, ben, GUILD_DUTY_NORMAL), ERROR_GUILD_APPOINTMENT_NO_DUTY);
  EXPECT_EQ(OwnGuild(ada)->duty, GUILD_DUTY_CP);
  EXPECT_EQ(OwnGuild(ada)->guildinfo->shaikhnick, "Ben");
  EXPECT_EQ(Expel(ben, ada), kFine);
  EXPECT_EQ(Expel(ben, cleo), kFine);
  EXPECT_EQ(Quit(ben), kFine);
  EXPECT_GT(Found(cleo, "Ours"), ours) << "the name is free when the last one has gone, the number never";
}

TEST_F(GuildHall, DonationsRaiseTheGuildLevelAndPayForItsRoom) {
  const int ours = Found(ada, "Ours");
  AddMember(ben, ours);
  // A member can sign once; the second attempt on the same day is refused.
  auto sign = [&] { return ben.Ask<CS_PacketGuildSignRes, CS_PacketGuildSignReq>(); };
  EXPECT_FALSE(sign()->itemcode.empty());
  EXPECT_EQ(sign()->res, ERROR_GUILD_SIGN_ALREADY);
  auto enlarge = [](Guest& guest) {
    return guest.Ask<CS_PacketGuildEnlargeRes, CS_PacketGuildEnlargeReq>()->res;
  };
  EXPECT_EQ(enlarge(ben), ERROR_GUILD_ENLARGE_NO_DUTY);
  // At its first level the guild has no enlargement to buy, even for its head. Level 2 brings
  // exactly one, so the second attempt after the donations meets the limit again.
  EXPECT_EQ(enlarge(ada), ERROR_GUILD_ENLARGE_LIMIT);
  server.Do([&] { Wallet::Give(server, ben.usersn, MONEYTYPE::MCASH, 500); });
  auto give = [&] {
    return ben
        .Ask<CS_PacketGuildContributeRes, CS_PacketGuildContributeReq>(
            [](auto& request) { request.contributeid = 4; })
        ->res;
  };
  EXPECT_EQ(give(), kFine);
  EXPECT_EQ(give(), kFine);
  EXPECT_EQ(OwnGuild(ada)->guildinfo->level, 2);
  // Ben joined second and stands at index 1. His 910 points come from signing and two donations.
  EXPECT_EQ(OwnGuild(ben)->memberlist.at(1)->contribute_here, 910);
  EXPECT_EQ(enlarge(ada), kFine);
  EXPECT_EQ(enlarge(ada), ERROR_GUILD_ENLARGE_LIMIT);
  EXPECT_EQ(OwnGuild(ada)->guildinfo->maxuser, 35);
  // The enlargement is paid from the guild's points: 810 are left, 100 fewer than the 910 that Ben
  // has brought in.
  EXPECT_EQ(OwnGuild(ada)->guildinfo->point_canuse, 810);
}

TEST_F(GuildHall, GuildSettingsNeedTheRightDuty) {
  AddMember(ben, Found(ada, "Ours"));
  // Tries the four settings in the order notice, approval, name, icon. A braced list is evaluated
  // from left to right, so the codes stand in the order of the requests.
  auto tryAll = [&](Guest& guest) {
    return std::vector{AskForResult<CS_PacketGuildSettingRes, CS_PacketGuildSettingReq>(
                           guest, [](auto& request) { request.notice = "Hello"; }),
                       AskForResult<CS_PacketGuildModifyNeedAcpRes, CS_PacketGuildModifyNeedAcpReq>(
                           guest, [](auto& request) { request.needacp = false; }),
                       AskForResult<CS_PacketGuildModifyNameRes, CS_PacketGuildModifyNameReq>(
                           guest, [](auto& request) { request.name = "Mine"; }),
                       AskForResult<CS_PacketGuildModifyIconRes, CS_PacketGuildModifyIconReq>(
                           guest, [](auto& request) { request.icon = 1001; })};
  };
  const auto no = ERROR_GUILD_MODIFY_NO_DUTY;
  EXPECT_EQ(tryAll(ben), (std::vector{no, no, no, no}));
  ASSERT_EQ(Appoint(ada, ben, GUILD_DUTY_CP), kFine);
  // A deputy may change the notice; the other three are reserved for the head.
  EXPECT_EQ(tryAll(ben), (std::vector{kFine, no, no, no}));
  server.Do([&] { Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 100); });
  EXPECT_EQ(tryAll(ada), (std::vector{kFine, kFine, kFine, kFine}));
  EXPECT_EQ(OwnGuild(ada)->guildinfo->name, "Mine");
}

TEST_F(GuildHall, AGuildBadgeIsUnlockedLevelByLevel) {
  const int ours = Found(ada, "Ours");
  auto unlock = [&](int badge) {
    return ada
        .Ask<CS_PacketGuildIconRes, CS_PacketGuildIconReq>([&](auto& request) { request.guildicon = badge; })
        ->res;
  };
  // Sets the two values that a badge depends on directly, as a test cannot dance hundreds of
  // times.
  auto have = [&](int dances, int points) {
    server.Do([&] {
      Guilds::Find(server, ours)->dances = dances;
      Guilds::Find(server, ours)->points = points;
    });
  };
  // Each of the next two cases lacks one thing: 99 dances are too few although there are points,
  // then 299 points are too few although there are dances.
  have(99, 300);
  EXPECT_EQ(unlock(2001), ERROR_GUILD_BUYICON_NOCONDITION);
  have(900, 299);
  EXPECT_EQ(unlock(2001), ERROR_GUILD_BUYICON_NOPOINT);
  have(900, 1000);
  // The second level cannot be bought before the first, whatever the guild has.
  EXPECT_EQ(unlock(2002), ERROR_GUILD_MODIFY_INVALID_PARA);
  EXPECT_EQ(unlock(2001), kFine);
  EXPECT_EQ(unlock(2001), ERROR_GUILD_MODIFY_INVALID_PARA) << "paid twice";
  EXPECT_EQ(unlock(2002), kFine);
  // The second level takes the place of the first in the list. Both together cost 900 of the 1000
  // points, which leaves 100.
  EXPECT_EQ(OwnGuild(ada)->icon, (std::vector{1001, 2002}));
  EXPECT_EQ(OwnGuild(ada)->guildinfo->point_canuse, 100);
}

TEST_F(GuildHall, GuildChatReachesOnlyMembers) {
  const int ours = Found(ada, "Ours");
  AddMember(ben, ours);
  auto say = [](Guest& guest) {
    return guest.Ask<CS_PacketChatGuildRes, CS_PacketChatGuildReq>(
        [](auto& request) { request.content = "Hello"; });
  };
  // Waits for the sender's own copy, which has the same type as the message that the other members
  // get.
  say(ada);
  EXPECT_EQ(ben.Heard<CS_PacketChatGuildRes>().size(), 1u);
  EXPECT_TRUE(cleo.Heard<CS_PacketChatGuildRes>().empty());
  EXPECT_NE(say(cleo)->res, kFine);
}

TEST_F(GuildHall, TheGuildListFitsIntoAMessage) {
  // Each of these characters takes three bytes in UTF-8, so this name has 36 bytes and each guild
  // name below 8 * 3 + 4 = 28.
  Guest head(server, "鼓鼓鼓鼓鼓鼓鼓鼓鼓鼓鼓鼓");
  server.Do([&] {
    // Guilds are founded on the server directly, since a request allows a player just one.
    // Starting at 1000 keeps all numbers four digits long and the names different.
    for (int i = 0; i < 1000; ++i)
      Guilds::Found(server, head.usersn, "鼓鼓鼓鼓鼓鼓鼓鼓" + std::to_string(1000 + i), "");
  });
  EXPECT_LT((ben.Ask<CS_PacketGuildListRes, CS_PacketGuildListReq>()->Encode().size()), Frames::kMost);
}

// Searches for a part of a name are limited because each reads every guild.
TEST_F(GuildHall, RepeatedGuildSearchesAreLimited) {
  Found(ada, "Roof Cats");
  const auto finds = [](Guest& guest, const char* name) {
    return guest
        .Ask<CS_PacketGuildSearchRes, CS_PacketGuildSearchReq>([&](auto& request) { request.name = name; })
        ->guildinfo.size();
  };
  std::size_t found = 0;
  // Just one guild matches, and a refused search returns none, so `found` counts the searches that
  // were carried out.
  for (int i = 0; i < 100; ++i) found += finds(ben, "cat");
  EXPECT_GT(found, 10u);
  EXPECT_LT(found, 50u);
  EXPECT_EQ(finds(ben, "Roof Cats"), 1u) << "a whole name costs nothing";
  // The limit belongs to each player: Cleo can still search after Ben has used up his share.
  EXPECT_EQ(finds(cleo, "cat"), 1u);
}

// Each evening a visitor founds a guild and never comes back.
TEST_F(GuildHall, InhabitantsApplyToTheHundredthNewGuildLikeTheFirst) {
  // A deque, because it never moves its elements when it grows, and `visitor` refers to one of
  // them.
  std::deque<Guest> visitors;
  for (int evening = 0; evening < 100; ++evening) {
    auto& visitor = visitors.emplace_back(server, Format("Visitor{0}", evening));
    EXPECT_EQ(FoundGuildAndCountApplicants(visitor), 3u) << evening;
    // On odd evenings all applicants are accepted, on even ones they are left waiting. Neither
    // memberships nor open applications in abandoned guilds may use up the inhabitants who apply
    // to the next one.
    if (evening % 2)
      for (auto& one : std::vector(OwnGuild(visitor)->appuser))
        visitor.Send<CS_PacketGuildAcpReq>(
            [&](auto& request) { request.targetsn = one->usersn, request.acp = true; });
    server.Do([&] { server.Leave(*server.FindPlayer(visitor.usersn)); });
    Time::Turn(kDay);
    Seconds(2);
  }
}

TEST_F(GuildHall, EightGuildsFoundedInAnEveningAllGetApplicants) {
  std::deque<Guest> visitors;
  // Inhabitants may spread themselves thinly here, so one applicant is enough for each guild.
  for (int i = 0; i < 8; ++i)
    EXPECT_GT(FoundGuildAndCountApplicants(visitors.emplace_back(server, Format("Visitor{0}", i))), 0u) << i;
}

TEST_F(GuildHall, AbsentMembersOfAnInhabitantsGuildMakeRoom) {
  const auto guilds = ben.Ask<CS_PacketGuildListRes, CS_PacketGuildListReq>()->guildinfo;
  std::deque<Guest> visitors;
  // Fills every listed guild to its limit with visitors who leave at once. The counts come from
  // the list that was fetched before the loop, so adding members does not change the bounds.
  for (auto& guild : guilds)
    for (int i = guild->curuser; i < guild->maxuser; ++i) {
      auto& visitor = visitors.emplace_back(server, Format("Visitor{0}", visitors.size()));
      server.Do([&] {
        Guilds::AddMember(server, guild->guildid, visitor.usersn);
        server.Leave(*server.FindPlayer(visitor.usersn));
      });
      // One second between visitors gives each a different time of departure, so that the first
      // one has been away longest.
      Time::Turn(1);
    }
  EXPECT_GT(visitors.size(), 100u);
  for (auto& guild : guilds) EXPECT_EQ(Apply(ben, guild->guildid), ERROR_GUILD_APP_MAX_MEMBER);
  // After thirty days the absent may be replaced, but just as many as needed: for Ben's sake
  // visitor 0 loses his place and is told by letter, while visitor 1 keeps his.
  Time::Turn(30 * kDay);
  EXPECT_EQ(Apply(ben, guilds[0]->guildid), kFine);
  // The inhabitant who leads the guild needs a few seconds before accepting.
  Seconds(6);
  EXPECT_EQ(OwnGuild(ben)->guildinfo->guildid, guilds[0]->guildid);
  server.Do([&] {
    EXPECT_EQ(Guilds::Of(server, visitors[0].usersn), 0);
    EXPECT_NE(Guilds::Of(server, visitors[1].usersn), 0);
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(visitors[0].usersn).letters.size(), 1u);
  });
}

TEST_F(GuildHall, AnApplicantToAFullGuildJoinsWhenSomebodyLeaves) {
  int bells = 0;
  server.Do([&] {
    bells = Guilds::Of(server, Inhabitants::Named(server, "Kofimbo").usersn);
    auto& guild = *Guilds::Find(server, bells);
    // Leaves exactly one place for two applicants.
    guild.room = static_cast<int>(guild.members.size()) + 1;
  });
  EXPECT_EQ(Apply(ben, bells), kFine);
  EXPECT_EQ(Apply(cleo, bells), kFine);
  Seconds(6);
  // Which of the two is accepted is not laid down, so the test finds out and names them
  // accordingly.
  const bool isBen = OwnGuild(ben)->guildinfo != nullptr;
  Guest &first = isBen ? ben : cleo, &second = isBen ? cleo : ben;
  EXPECT_FALSE(OwnGuild(second)->guildinfo);
  // The application of the second is still waiting, and the free place is given to it without
  // another request.
  EXPECT_EQ(Quit(first), kFine);
  Seconds(6);
  EXPECT_TRUE(OwnGuild(second)->guildinfo);
}

TEST_F(GuildHall, InhabitantsApplyToNewGuildsAndAcceptNewcomers) {
  Found(ada, "Ours");
  Seconds(20);
  EXPECT_EQ(OwnGuild(ada)->appuser.size(), 3u);
  auto guilds = ben.Ask<CS_PacketGuildListRes, CS_PacketGuildListReq>()->guildinfo;
  auto closed = std::ranges::find(guilds, "Night Bells", &GuildLiteInfo::name);
  // Ends the test here if the guild is missing, because the iterator is dereferenced below.
  ASSERT_NE(closed, guilds.end());
  EXPECT_EQ(Apply(ben, (*closed)->guildid), kFine);
  Seconds(6);
  EXPECT_EQ(OwnGuild(ben)->guildinfo->name, "Night Bells");
}

}  // namespace
