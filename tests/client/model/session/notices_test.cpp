// Tests that questions and news arriving at a bad moment are shown later.
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tests/client/signing_in.hpp"
#include "tools/journey/perfect_player.hpp"

using namespace Qm;

namespace {

constexpr int kRing = 28001, kScooter = 23001;
// kQuestions copies kYes during its own initialization, so these strings must be defined before
// it.
const std::string kBox = "MessageBoxWindow/Mask/Background/", kYes = kBox + "OK",
                  kStart = "DanceWaitingWindow/Container/BottomRight/Begin",
                  kResults = "DanceResultWindow/Buttons/";

// Fixture with a second player, Ada, who sends the questions and news while the client is busy
// with something else. The helpers bring the client into a dance, to the results and back to the
// room, so a test can choose the moment at which a message arrives.
struct Notices : InRoom {
  // Makes the couple directly on the server, without confession and answer, and then has the
  // client fetch its own data. Returns once the client knows of the couple, so a question about it
  // can follow at once.
  void BecomeCouple(COUPLE_STATUS status = COUPLE_STATUS::COUPLE_STATUS_LOVER) {
    server.Do([&] {
      const int number = Server::Couples::Join(server, usersn, ada.usersn, "Next Dance");
      Server::Couples::Grow(server, number, 1000);
      auto& couple = Server::Couples::Get(server, number);
      // Sets the current ring and the list of rings to the same item.
      couple.rings = {couple.ring = kRing};
      couple.status = status;
      for (auto money : {MONEYTYPE::GCASH, MONEYTYPE::MCASH})
        Server::Wallet::Give(server, ada.usersn, money, 5000);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
  void SendLoveLetter(Guest& from) {
    from.Send<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = usersn, request.content = "Dance with me?"; });
  }
  // Creates a room only if there is none yet, so it also works for a second round in the same
  // room. It returns while the music plays; what is sent next arrives in the middle of the round.
  void StartDance() {
    if (!Room::CurrentRoom()) Create({.password = "sesame"});
    Tap(kStart);
    // There may be no game yet, so that is checked before its start.
    Until("the music", [] { return room().Game && room().Game->m_IsStart; });
  }
  // Ends the round by script instead of playing the song through. The results are still open
  // afterwards, a state in which news must go on waiting until LeaveResults.
  void EndDance() {
    Lua("Match.current:DanceFinish()");
    WaitFor(kResults + "OK", 60);
  }
  void LeaveResults() {
    Tap(kResults + "OK");
    WaitForRoom();
  }
  void SendHelperReward() {  // simulates the reward for help at a wedding
    server.Do([&] {
      Tell<CS_PacketRoomWeddingStaffRewardRes>(server, usersn, [](auto& push) { push.rewardid = {27106}; });
    });
  }
  // Asks the window manager, not the screen, and counts a window that does not exist as closed.
  bool IsOpen(const char* window) {
    const auto found = UIManager::GetWindow(window);
    return found && found->IsOpen();
  }
  Guest ada{server, "Ada"};
  PerfectPlayer hands;
};

// A question that Ada puts to the player, with all that is needed to accept it. Preparing and
// asking are separate steps so that an interruption can begin between them.
struct Question {
  std::vector<std::string> taps;  // node paths to tap to accept; the first is in the question's window
  std::function<void(Notices&)> prepare, ask;
  std::function<bool(Notices&)> isHeard;  // returns true once the question is accepted
};
// The questions by name. The parameterized tests look them up with at(), as do several single
// tests, so a misspelt name throws instead of adding an empty question.
const std::map<std::string, Question> kQuestions{
    {"Guild",
     {{kYes},
      [](auto& test) {
        // The type of test is deduced here, so the word template has to stand before the type
        // arguments of Send.
        test.ada.template Send<CS_PacketGuildCreateReq>([](auto& guild) { guild.name = "Cats"; });
      },
      [](auto& test) {
        test.ada.template Send<CS_PacketGuildInviteReq>(
            [&](auto& request) { request.targetsn = test.usersn; });
      },
      [](auto&) { return GuildManager::Instance().SelfGuildId != 0; }}},
    {"Parting",
     {{kYes},
      [](auto& test) { test.BecomeCouple(); },
      [](auto& test) { test.ada.template Send<CS_PacketCoupleSeprateReq>(); },
      [](auto& test) {
        auto answers = test.ada.template Heard<CS_PacketCoupleSeprateReplyRes>();
        // Asks for exactly one answer, so an acceptance that was sent twice fails as well.
        return answers.size() == 1 && answers[0]->accept;
      }}},
    {"Proposal",
     {{"MessageBoxWindow2/Mask/Background/OKOne", "CoupleProposeSelectWindow/Mask/Board/btn_ok"},
      [](auto& test) { test.BecomeCouple(); },
      [](auto& test) {
        test.ada.template Send<CS_PacketCoupleMarriageReq>(
            [](auto& request) { request.itemcode = kRing, request.type = 1; });
      },
      [](auto& test) {
        auto answers = test.ada.template Heard<CS_PacketCoupleMarriageReplyRes>();
        return answers.size() == 1 && answers[0]->accept;
      }}},
    {"Garden",
     {{kYes},
      [](auto& test) { test.BecomeCouple(COUPLE_STATUS::COUPLE_STATUS_WEDDING); },
      [](auto& test) {
        // Ada opens the wedding room, and the question asks her partner to come there. It counts
        // as accepted when the partner's client shows that room.
        test.ada.template Send<CS_PacketRoomCreateReq>(
            [](auto& room) { room.roomkind = ROOMKIND::ROOMKIND_WEDDING, room.passwd = "sesame"; });
      },
      [](auto& test) { return test.Sees("WeddingWaitingWindow"); }}},
    {"Room",
     {{"RoomAcceptInviteWindow/Ensure"},
      [](auto& test) {
        // Ada needs a room of her own before she can invite anybody to it.
        test.ada.template Send<CS_PacketRoomCreateReq>([](auto& room) {
          room.roomname = "Late", room.passwd = "sesame";
          room.gamemode = GAMEMODE::SINGLE_GAMEMODE_TAIKO, room.musicid = 20021;
        });
      },
      [](auto& test) {
        test.ada.template Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {test.usersn}; });
      },
      [](auto& test) { return Room::CurrentRoom() && test.room().IDSlot(test.ada.usersn) >= 0; }}},
};

struct Interruption {
  std::function<void(Notices&)> before, after;  // run before and after the question
};
// The situations in which a question may arrive. The first function creates the situation before
// the question is asked, the second ends it; where the question must stay hidden meanwhile, the
// second checks that first.
const std::map<std::string, Interruption> kMoments{
    {"ResultsCloseByThemselves",
     {[](auto& test) { test.StartDance(); },
      [](auto& test) {
        // Nobody taps OK here: the start button can only come back when the results close by
        // themselves.
        test.EndDance();
        test.WaitFor(kStart, 60);
      }}},
    {"ARoundStarts",
     {[](auto& test) { test.Create({.password = "sesame"}); },
      [](auto& test) {
        // Leaves the question a second to appear, so that the round begins over an open box.
        test.Seconds(1);
        // Starts the round by a direct call, which works even while a box covers the start button.
        Room::StartGameReq(0);
        test.Until("the music", [] { return Notices::room().Game && Notices::room().Game->m_IsStart; });
        test.EndDance();
        test.LeaveResults();
      }}},
    {"SheLeavesTheRoom",
     {[](auto& test) { test.Create({.password = "sesame"}); },
      [](auto& test) {
        test.Seconds(1);
        Room::LeaveRoomReq();
        test.WaitFor("HallWindow");
      }}},
    {"SheIsAskedToStart",
     {[](auto& test) {
        // The room has no password, so others can join, which the countdown box needs.
        test.Create({});
        test.WaitForCompany();
        test.WaitFor("MessageBoxCountDownWindow", 60);
      },
      [](auto& test) {
        test.Seconds(2);
        // The question has arrived, but must not appear beside the countdown.
        EXPECT_FALSE(test.Sees("MessageBoxWindow"));
        test.Tap("MessageBoxCountDownWindow/Mask/Background/Cancel");
      }}},
    {"TheLineHasDied",
     {[](auto& test) {
        // Drops every answer the server sends. The question is lost on the way although the server
        // has sent it.
        test.server.Do([&] { test.server.between = [](Server::Session&, const std::string&) {}; });
      },
      [](auto& test) {
        // Answers must flow again before the line is cut, or the client could not sign in anew and
        // be asked again.
        test.server.Do([&] { test.server.between = nullptr; });
        test.server.CutLines();
      }}},
    {"ADialogIsOpen",
     {[](auto& test) { test.Open("ItemTipCenter", {"Hat", "Keeps the sun out."}); }, [](auto&) {}}},
    {"SheReadsWhatSheHasWon",
     {[](auto& test) { test.SendHelperReward(), test.WaitFor("CommonRewardWindow"); },
      [](auto& test) {
        test.Seconds(2);
        // The reward is still being read, so the question has to wait for the tap on Ok.
        EXPECT_FALSE(test.Sees("MessageBoxWindow"));
        test.Tap("CommonRewardWindow/Board/Ok");
      }}},
    {"TheClawIsOnItsWay",
     {[](auto& test) {
        test.Open("WaWaJiWindow");
        for (const char* button : {"Start", "Grab"})  // grabs at once, and wins nothing
          test.Tap(Format("WaWaJiWindow/BottomRight/{0}", button));
      },
      [](auto& test) {
        // The claw is still moving during these two seconds, and nothing has to be tapped
        // afterwards: the question must come by itself.
        test.Seconds(2);
        EXPECT_FALSE(test.Sees("MessageBoxWindow"));
      }}},
    {"SheSignsOut",
     {[](auto&) {},
      [](auto& test) {
        test.Seconds(2);
        // Signs in to the same account again, which must be asked once more, as it has not
        // answered.
        SignInAs(test, test.usersn);
      }}},
    {"TheGuideLeadsHer",
     {[](auto&) { LiveGame::Lua("function GuideManager:IsForceGuiding() return true end"); },
      [](auto& test) {
        // The question is held back for these five seconds, then the override is removed to let it
        // through.
        test.Seconds(5);
        LiveGame::Lua("GuideManager.IsForceGuiding = nil");
      }}},
};

// Each parameter names a question and a moment, the keys of the two tables above.
struct Interruptions : Notices, testing::WithParamInterface<std::pair<std::string, std::string>> {};
// Runs chosen pairs, not every combination. The joined keys name the test, for example
// GuildSheSignsOut, so keys have to consist of letters and digits and a pair may appear just once.
INSTANTIATE_TEST_SUITE_P(
    , Interruptions,
    testing::Values(std::pair("Guild", "ResultsCloseByThemselves"),
                    std::pair("Parting", "ResultsCloseByThemselves"),
                    std::pair("Garden", "ResultsCloseByThemselves"), std::pair("Parting", "ARoundStarts"),
                    std::pair("Proposal", "ARoundStarts"), std::pair("Garden", "SheLeavesTheRoom"),
                    std::pair("Guild", "SheIsAskedToStart"), std::pair("Guild", "TheLineHasDied"),
                    std::pair("Parting", "TheLineHasDied"), std::pair("Garden", "TheLineHasDied"),
                    std::pair("Proposal", "ADialogIsOpen"), std::pair("Room", "ADialogIsOpen"),
                    std::pair("Room", "TheLineHasDied"), std::pair("Guild", "SheReadsWhatSheHasWon"),
                    std::pair("Guild", "TheClawIsOnItsWay"), std::pair("Room", "TheGuideLeadsHer"),
                    std::pair("Guild", "SheSignsOut"), std::pair("Parting", "SheSignsOut"),
                    std::pair("Garden", "SheSignsOut"), std::pair("Room", "SheSignsOut")),
    [](auto& each) { return each.param.first + each.param.second; });

}  // namespace

// The moment encloses the question: it begins after the preparation and ends after the asking.
// Whatever happens in between, the question must appear, be accepted once and leave nothing in the
// list of waiting notices.
TEST_P(Interruptions, LoseNoQuestionAndNoAnswer) {
  auto& question = kQuestions.at(GetParam().first);
  auto& moment = kMoments.at(GetParam().second);
  question.prepare(*this);
  moment.before(*this);
  question.ask(*this);
  moment.after(*this);
  // Some questions take two taps: a proposal first opens a second window, in which the choice is
  // made.
  for (auto& button : question.taps) {
    WaitFor(button);
    Seconds(0.5);
    Shot("asked");
    Tap(button);
  }
  Until("her answer", [&] { return question.isHeard(*this); });
  // Gives a question that was wrongly kept the time to appear again.
  Seconds(2);
  EXPECT_FALSE(Sees(question.taps[0])) << "that is answered";
  EXPECT_TRUE(NoticeMsgMgr::Ins().NoticeMsgDic().empty());
}

// Two letters arrive during one dance, first Ada's and then Ben's. They must stay hidden during
// the dance and the results, and afterwards the later one is on top.
TEST_F(Notices, TheLatestLoveLetterIsShownAfterADance) {
  Guest ben(server, "Ben");
  StartDance();
  for (Guest* writer : {&ada, &ben}) SendLoveLetter(*writer);
  // Long enough for both letters to arrive while the dance is still on.
  Seconds(8);
  EndDance();
  Seconds(8);
  EXPECT_FALSE(IsOpen("RecvConfessionWindow"));
  LeaveResults();
  WaitFor("RecvConfessionWindow");
  EXPECT_EQ(Text("RecvConfessionWindow/Mask/LabelTitle"), "Ben");
}

// Good news and a question arrive during the same dance. The news must come first and stay
// undisturbed; the question follows when the news has closed.
TEST_F(Notices, AnAcceptedLoveLetterIsShownBeforeTheNextQuestion) {
  LoversTreeMgr::Ins().SendConfessionReq(ada.usersn, 0, "Dance with me?");
  Until("the letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  // Ada founds her guild before the dance, so that only the invitation itself falls into it.
  kQuestions.at("Guild").prepare(*this);
  StartDance();
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& request) { request.sourcesn = usersn, request.accept = true; });
  kQuestions.at("Guild").ask(*this);
  EndDance();
  LeaveResults();
  Until("the news", [&] { return IsOpen("ConfessOKJumpWindow"); });
  Seconds(2);
  // Checked again after two seconds, because a question that pushes itself forward might close the
  // news or cover it.
  EXPECT_TRUE(IsOpen("ConfessOKJumpWindow"));
  EXPECT_FALSE(Sees("MessageBoxWindow"));
  Shot("together");
  WaitFor(kYes);
  Seconds(5);
  EXPECT_FALSE(IsOpen("ConfessOKJumpWindow")) << "once is enough";
}

// Starts with two invitations to different guilds, both unanswered. A player can belong to one
// guild, so accepting either makes the other pointless.
struct TwoGuildInvitations : Notices {
  TwoGuildInvitations() {
    for (auto& [founder, name] : {std::pair(&ada, "Night Owls"), {&ben, "Roof Cats"}}) {
      server.Do([&] { Server::Guilds::Found(server, founder->usersn, name, "Hoo"); });
      founder->Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = usersn; });
      // Waits after each founder. The second wait may find the first box still open, as both use
      // the same button.
      WaitFor(kYes);
    }
    Seconds(0.5);
  }
  // Expects the box to close, the guild to be joined and no second box on the way there. Call it
  // right after the tap, since a box that opened and closed earlier would go unnoticed.
  void ExpectNoOtherInvitation() {
    Until("its end", [&] { return !Sees(kYes); });
    bool isAskedAgain = false;
    // The condition also takes notes: each poll records whether the box is back, so even a brief
    // second question fails the test.
    Until("the guild, and nothing that waits", [&] {
      isAskedAgain |= Sees(kYes);
      return GuildManager::Instance().SelfGuildId && NoticeMsgMgr::Ins().NoticeMsgDic().empty();
    });
    EXPECT_FALSE(isAskedAgain);
  }
  // Created before the constructor's body runs, which already needs him as a founder.
  Guest ben{server, "Ben"};
};

TEST_F(TwoGuildInvitations, AcceptingOneInvitationDropsTheOther) {
  // A slow line leaves a gap between the tap and the news of the guild, in which the second
  // invitation could slip through.
  line.value().delay = 0.7;
  Tap(kYes);
  ExpectNoOtherInvitation();
}

TEST_F(TwoGuildInvitations, ALostAcceptanceStillDropsTheOtherInvitation) {
  // The server hears the acceptance, but its answer is lost. The client has to learn of its guild
  // in another way and drop the other invitation all the same.
  LoseAnswer<CS_PacketGuildAppReq>(*this, [&] { Tap(kYes); });
  ExpectNoOtherInvitation();
}

// News that had to wait is checked against the present state before it is shown. The accepted
// letter is still true after the dance and appears, although the couple's data arrived earlier by
// another way. The proposal is void, because the couple has parted before the dance ends.
TEST_F(Notices, DelayedNewsAreShownOnlyIfStillTrue) {
  auto& couples = LoversTreeMgr::Ins();
  couples.SendConfessionReq(ada.usersn, 0, "Dance with me?");
  Until("the letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  StartDance();
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& request) { request.sourcesn = usersn, request.accept = true; });
  GameNetHandler::Instance().GetSelfUserInfoReq();  // requests Juno's data, as after a reward
  // The couple is already known at this point, which must not make the client think the news has
  // been shown.
  Until("the couple", [&] { return couples.coupleInfo != nullptr; });
  EndDance();
  EXPECT_FALSE(IsOpen("ConfessOKJumpWindow"));
  LeaveResults();
  Until("the news", [&] { return IsOpen("ConfessOKJumpWindow"); });
  Until("the couple again", [&] { return couples.coupleInfo != nullptr; });

  server.Do([&] {
    const int couple = Server::Couples::Of(server, usersn);
    Server::Couples::Grow(server, couple, 1000);
    Server::Couples::Get(server, couple).rings = {kRing};
    Server::Bag::Give(server, ada.usersn, 100007, 1);
  });
  StartDance();
  ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRing; });
  // The proposal must be waiting before Ada ends the relationship; otherwise the test would not
  // cover a notice that becomes outdated while it waits.
  Until("her proposal", [] { return !NoticeMsgMgr::Ins().NoticeMsgDic().empty(); });
  ada.Send<CS_PacketCoupleBreakReq>();
  // The client has to know of the parting before the dance ends, since that is what makes the
  // proposal void.
  Until("single", [&] { return !couples.coupleInfo; });
  EndDance();
  LeaveResults();
  Seconds(3);
  EXPECT_FALSE(IsOpen("MessageBoxWindow2"));
}

// The reward arrives during the dance. The results still belong to the round, so the window may
// open only after them.
TEST_F(Notices, WeddingHelperRewardsWaitForTheEndOfARound) {
  StartDance();
  SendHelperReward();
  EndDance();
  Seconds(2);
  EXPECT_FALSE(IsOpen("CommonRewardWindow"));
  LeaveResults();
  Until("the thanks", [&] { return IsOpen("CommonRewardWindow"); });
}

// Declines a proposal, loses the line and is asked again. The refusal and the new connection must
// not cause the second proposal to be taken for the first and swallowed.
TEST_F(Notices, ARepeatedProposalShowsAfterReconnecting) {
  auto& proposal = kQuestions.at("Proposal");
  proposal.prepare(*this);
  for (int time = 0; time < 2; ++time) {
    proposal.ask(*this);
    // The first button leads on to the choice, the second declines there.
    for (const std::string& button :
         {proposal.taps[0], std::string("CoupleProposeSelectWindow/Mask/Board/btn_no")}) {
      WaitFor(button);
      Seconds(0.5);
      Tap(button);
    }
    Until("her no", [&] { return !ada.Heard<CS_PacketCoupleMarriageReplyRes>().empty(); });
    bool isBack = false;
    // Subscribed before the line is cut, so the report cannot be missed. It is declared after the
    // flag it writes to and is therefore destroyed first.
    const EventSubscription news{MH_Reconnect, MA_Refresh,
                                 [&](Args news) { isBack |= news.Get<bool>(1, false); }};
    server.CutLines();
    Until("a new line", [&] { return isBack; });
    Seconds(60);  // until the other player may ask again
  }
}

// One account declines a question and leaves the next one open, then another signs in on the same
// device. Ben must not see what was meant for the first player, and must still receive his own
// invitation after a reconnection.
TEST_F(Notices, EachAccountOnADeviceSeesItsOwnQuestions) {
  const std::string no = kBox + "Cancel";
  Guest ben(server, "Ben");
  auto& guild = kQuestions.at("Guild");
  guild.prepare(*this);
  guild.ask(*this);
  WaitFor(no);
  Seconds(1);
  Tap(no);
  // Asks the same question again after a refusal; it must appear again and is now left unanswered.
  guild.ask(*this);
  WaitFor(no);
  SignInAs(*this, ben.usersn);
  Until("the square", [&] { return RoleManager::Instance().UID() == ben.usersn && Sees("CommunityWindow"); });
  Seconds(3);
  EXPECT_FALSE(Sees(kBox));
  bool isBack = false;
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [&](Args news) { isBack |= news.Get<bool>(1, false); }};
  server.CutLines();
  Until("a new line", [&] { return isBack; });
  // The invitation comes from the same player and guild as before, but is addressed to Ben, so no
  // memory of the earlier ones may hold it back.
  ada.Send<CS_PacketGuildInviteReq>([&](auto& request) { request.targetsn = ben.usersn; });
  WaitFor(no);
}

// The proposal is on the screen when the player signs out, and Ada ends the relationship in the
// meantime. Signing in again must not bring it back.
TEST_F(Notices, AProposalDisappearsIfTheCoupleHasBrokenUp) {
  const auto& proposal = kQuestions.at("Proposal");
  proposal.prepare(*this);
  proposal.ask(*this);
  WaitFor(proposal.taps[0]);
  GameNetHandler::Instance().ReturnLoginUI();
  WaitFor("LoginWindow");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, 100007, 1); });
  ada.Send<CS_PacketCoupleBreakReq>();
  SignInAs(*this, usersn);
  WaitFor("CommunityWindow");
  // Waits long enough for a leftover question to appear, since its absence proves nothing right
  // after signing in.
  Seconds(5);
  EXPECT_FALSE(Sees(proposal.taps[0]));
}

// Two invitations from Ada wait for the end of a dance, and she is blocked before they can be
// shown. Both have to leave the list without opening a window.
TEST_F(Notices, BlockingAPlayerDropsTheirWaitingInvitations) {
  for (const char* kind : {"Guild", "Room"}) kQuestions.at(kind).prepare(*this);
  StartDance();
  for (const char* kind : {"Guild", "Room"}) kQuestions.at(kind).ask(*this);
  EndDance();
  Client::Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  Seconds(1);
  LeaveResults();
  // Leaves the room too, so that neither the round nor the room is a reason for the invitations to
  // stay hidden.
  Room::LeaveRoomReq();
  WaitFor("HallWindow");
  Until("nothing that waits", [] { return NoticeMsgMgr::Ins().NoticeMsgDic().empty(); });
  EXPECT_FALSE(IsOpen("MessageBoxWindow") || IsOpen("RoomAcceptInviteWindow"));
}

// A ride offer needs the same message box that a shop question already occupies. It must neither
// replace that question nor be declined on its own, but follow once the box is free. The second
// part checks that an open offer closes when the ride begins by another way.
TEST_F(Notices, ARideOfferWaitsUntilAnotherBoxHasClosed) {
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  Join(ada, "sesame");
  server.Do([&] {
    Server::Bag::Give(server, ada.usersn, kScooter, 1);
    // Ada has no window of her own here, so the server puts on the scooter in her name.
    server.FindPlayer(ada.usersn)->Ask<CS_PacketItemEquipReq>(0, [](auto& request) {
      request.itemcode = kScooter, request.inuse = true;
    });
  });
  Lua("Box.Ask('Shop', 'Buy it?', function() end)");
  ada.Send<CS_PacketInviteHidemeReq>([&](auto& request) { request.walkersn = usersn; });
  Seconds(2);
  EXPECT_TRUE(ada.Heard<CS_PacketInviteHideResponsRes>().empty()) << "nobody has answered yet";
  Tap(kBox + "Cancel");
  // Both questions use the same buttons, so the text is compared to make sure that the offer is
  // meant and not the old box.
  Until("the offer", [&] { return Reaches(kYes) && Text(kBox + "Board/Label") != "Buy it?"; });
  Shot("ride");
  Tap(kYes);
  Until("the ride", [&] { return room().GetMyPlayer()->driversn == ada.usersn; });

  Client::Send<CS_PacketHideOffReq>();
  // A driver number of 0 means that nobody is giving the player a ride.
  Until("its end", [&] { return room().GetMyPlayer()->driversn == 0; });
  Seconds(10);
  ada.Send<CS_PacketInviteHidemeReq>([&](auto& request) { request.walkersn = usersn; });
  WaitFor(kYes);  // Juno does not answer, but sends her own request
  Client::Send<CS_PacketHideAppReq>([&](auto& request) { request.driversn = ada.usersn; });
  Until("the second ride", [&] { return room().GetMyPlayer()->driversn == ada.usersn; });
  Seconds(0.5);
  // The ride has begun without a tap on the box, so the offer is settled and must be gone.
  EXPECT_FALSE(IsOpen("MessageBoxWindow"));
}

// The countdown arrives while a proposal is open and must come to the front, since it does not
// wait. Cancelling it must leave the proposal in place, so that it can still be accepted with both
// taps.
TEST_F(Notices, TheStartCountdownIsShownBeforeAProposal) {
  auto& proposal = kQuestions.at("Proposal");  // the proposal's window is usually on top
  proposal.prepare(*this);
  Create({});
  WaitForCompany();
  proposal.ask(*this);
  WaitFor(proposal.taps[0]);
  // The countdown depends on other players in the room, hence the long limit.
  WaitFor("MessageBoxCountDownWindow", 240);
  Seconds(0.5);
  Tap("MessageBoxCountDownWindow/Mask/Background/Cancel");
  for (auto& button : proposal.taps) {
    Seconds(1);
    Tap(button);
  }
  Until("her answer", [&] { return proposal.isHeard(*this); });
}
