/*
 * These tests send love letters between the player and guests on a test server and follow them
 * through the game's windows. A letter comes from a guest's request, shows up as a rose or a
 * window, and waits in LoversTreeMgr until it is answered or deleted. The tests tap real buttons
 * and wait for a state instead of a fixed time where they can. Fixed waits let a new window start
 * to accept taps, or give an unwanted effect time to show. Several tests cut the connection midway
 * to check that nothing is lost or told twice.
 */
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/dead_line.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;

// Both guests are connected before a test begins, and each can write one letter or more.
struct LoveLetters : InLove {
  Guest ada{server, "Ada"}, ben{server, "Ben"};
  void SendLoveLetter(Guest& from, int type) {
    from.Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
      request.targetsn = usersn;
      request.content = "Your shoes keep better time than the drummer. Dance with me?";
      request.type = type;
    });
  }
};

TEST_F(LoveLetters, ALetterFromAPersonalPageIsAccepted) {
  int theo = 0;
  server.Do([&] { theo = Server::Players::Find(server, "Theolo"); });
  SocialSystemMgr::Ins().GoLookPlayer(theo);
  Until("the page", [&] { return IsOpen("SocialSystemMenu"); });
  Tap("SocialSystemMenu/Actions/kissit");
  const std::string letter = "ConfessReCheckWindow/Mask/Background/Board/Input",
                    send = "ConfessReCheckWindow/Mask/Background/OKOne";
  // The field opens with a suggested text, which has to go before typing.
  WaitFor(letter)->Get<InputField>()->SetValue("");
  Type(letter, "Dance\r\nwith me \u2600\uFE0F\U0001F600ა");  // pasted text with a CRLF line end
  Shot("letter_to_write");
  Tap(send);
  WaitForTip(*this, "The game cannot show some of these characters.");
  Tap("SocialSystemMenu/Actions/kissit");
  Tap(letter);
  // The refused letter was kept, so it is enough to delete its last character. What the server
  // finally receives also lacks the line end and the emoji.
  for (Key key : {Key::End, Key::Backspace}) Input::PostKey(key);
  Tap(send);
  Until("the kiss", [&] { return WaitFor("SocialSystemMenu/Card/Kiss")->ChildCount() > 0; });
  Seconds(0.5);
  Shot("letter_sent");
  Until("the answer", [&] { return IsOpen("ConfessOKJumpWindow"); });
  Shot("letter_yes");
  Until("the couple", [] { return LoversTreeMgr::Ins().couplename() == "Theolo"; });
  EXPECT_EQ(server.Received<CS_PacketCoupleConfessionReq>().back()->content, "Dancewith me \u2600\uFE0F");
}

TEST_F(LoveLetters, ClosedLettersStayListedUntilDeleted) {
  SendLoveLetter(ada, 1);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  // This tap comes at once, without waiting for the window to accept taps, and so must be ignored.
  TapBlindly(*this, PointOf(WaitFor("RecvConfessionWindow/Mask/ButtonClose")));
  EXPECT_TRUE(IsOpen("RecvConfessionWindow")) << "a tap in its first moment was not meant for it";
  // From here on the window is old enough for a tap to count. Other tests wait as long for the
  // same reason.
  Seconds(0.5);
  Shot("letter_read");
  Tap("RecvConfessionWindow/Mask/ButtonClose");
  WaitFor("sign_lovers_tree/Board/Dot");  // the dot marks an unanswered letter
  Shot("letter_waits");
  SendLoveLetter(ben, 0);
  Seconds(3);  // until the rose has become an envelope to tap
  Tap("/TopUI/Rose");
  // The tap belongs to the rose and must not also open the shop.
  EXPECT_FALSE(IsOpen("ShopWindow"));
  WaitFor("RecvConfessionWindow");
  Seconds(0.5);
  Tap("RecvConfessionWindow/Mask/ButtonRefuse");
  // Refusing removes Ben's letter for good, while Ada's, which was only closed, stays in the list.
  Until("one letter", [] { return LoversTreeMgr::Ins().coufessInfo().size() == 1; });
  Open("MyRecvLoveLetter");
  Shot("letters");
  Tap("MyRecvLoveLetter/Mask/Scroll View/Container/Element(Clone)");
  Seconds(0.5);
  Shot("letters_one");
  Tap("MyRecvLoveLetter/LoveLetterPreview/Mask/ButtonDel");
  Until("no letters", [] { return LoversTreeMgr::Ins().coufessInfo().empty(); });
  Shot("letters_none");
  Tap("MyRecvLoveLetter/Mask/ButtonClose");
  Until("no dot", [&] { return !Sees("sign_lovers_tree/Board/Dot"); });
}

TEST_F(LoveLetters, OpeningTheLetterListRemovesTheRoseButton) {
  SendLoveLetter(ada, 0);
  Until("the rose", [] { return LoversTreeMgr::Ins().currentConfess != nullptr; });
  EXPECT_TRUE(Reaches("/TopUI/Rose"));
  Open("MyRecvLoveLetter");
  // Long enough for a rose that was merely hidden to come back or to open its letter.
  Seconds(6);
  EXPECT_FALSE(Reaches("/TopUI/Rose"));
}

TEST_F(LoveLetters, ADoubleTapOnTheRoseOpensItsLetter) {
  SendLoveLetter(ben, 0);
  // The second tap falls into whatever the first one started. It must neither miss the letter nor
  // close it again.
  for (int tap = 0; tap < 2; ++tap) {
    Tap("/TopUI/Rose");
    Seconds(0.5);  // too short for the letter to open by itself
  }
  EXPECT_TRUE(IsOpen("RecvConfessionWindow"));
}

TEST_F(LoveLetters, ViewingTheSendersPageReturnsToTheLetter) {
  SendLoveLetter(ada, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  Tap("RecvConfessionWindow/Mask/ButtonInfo");
  // Leaving the sender's page must bring back the letter, which is still unanswered, without
  // another message from the server.
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the letter again", [&] { return IsOpen("RecvConfessionWindow"); });
  Seconds(0.5);
  Shot("letter_again");
  Tap("RecvConfessionWindow/Mask/ButtonAgree");
  Until("the couple", [] { return LoversTreeMgr::Ins().couplename() == "Ada"; });
}

TEST_F(LoveLetters, AcceptingALetterDiscardsOtherWaitingLetters) {
  SendLoveLetter(ada, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  SendLoveLetter(ben, 0);
  // Ada's letter is open, so Ben's has to wait in the queue of notices.
  Until("his", [] { return !NoticeMsgMgr::Ins().NoticeMsgDic().empty(); });
  // A slow line stretches the time between the tap and the server's answer, in which Ben's rose
  // could wrongly appear.
  line.value().delay = 0.7;
  Tap("RecvConfessionWindow/Mask/ButtonAgree");
  bool hasRose = false;
  Until("the couple, and nothing that waits", [&] {
    // Collected at every poll, because a rose that comes and goes would be missed by a single
    // check at the end.
    hasRose |= LoversTreeMgr::Ins().currentConfess != nullptr;
    return LoversTreeMgr::Ins().couplename() == "Ada" && NoticeMsgMgr::Ins().NoticeMsgDic().empty();
  });
  EXPECT_FALSE(hasRose) << "she could answer no letter";
}

TEST_F(LoveLetters, BlockingTheSenderHidesTheLetterUntilUnblocked) {
  SendLoveLetter(ben, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  Tap("RecvConfessionWindow/Mask/ButtonInfo");
  Tap("SocialSystemMenu/Actions/blackit");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor("SocialSystemMenu/Actions/unblackit");
  Seconds(0.5);
  Tap("PersonalWindow/Mask/TopLeft/Return");
  // Time for the letter to come back, as it would from the page of a sender who is not blocked.
  Seconds(0.5);
  EXPECT_FALSE(IsOpen("RecvConfessionWindow"));
  EXPECT_FALSE(Sees("sign_lovers_tree/Board/Dot"));
  SocialSystemMgr::Ins().SendDelBlackListtReq(ben.usersn);
  WaitFor("sign_lovers_tree/Board/Dot");  // the dot returns: the letter is still unanswered
}

TEST_F(LoveLetters, AcceptingALetterShowsThePartnersNameOnTheSquare) {
  ada.Send<CS_PacketUserlistReq>();
  ada.Send<CS_PacketRoomWalkReq>([](auto& walk) { walk.posx = 8.5f, walk.posz = -11; });
  // Looks her up afresh on each call. The avatar does not exist at first, which is why the wait
  // below tests for null before it asks about movement.
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("her avatar at rest", [&] { return her() && !her()->Controller()->mMoving; });
  // Gives the name board time to settle, so that the hidden name is not just one that has not been
  // shown yet.
  Seconds(1);
  EXPECT_FALSE(her()->NameBoard()->nameLabel->IsVisible());  // distant strangers' names are hidden
  SendLoveLetter(ada, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  Seconds(0.5);
  Tap("RecvConfessionWindow/Mask/ButtonAgree");
  Until("her name", [&] { return her()->NameBoard()->nameLabel->IsVisible(); });
  Shot("partner_on_the_square");
}

TEST_F(LoveLetters, NewLettersDoNotReplaceAnOpenLetter) {
  SendLoveLetter(ada, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  SendLoveLetter(ben, 1);
  // Ample time for Ben's letter to push itself forward; until the first is closed, the title must
  // remain Ada's.
  Seconds(8);
  EXPECT_EQ(Text("RecvConfessionWindow/Mask/LabelTitle"), "Ada");
  Tap("RecvConfessionWindow/Mask/ButtonClose");
  Until("the other", [&] { return IsOpen("RecvConfessionWindow"); });
  EXPECT_EQ(Text("RecvConfessionWindow/Mask/LabelTitle"), "Ben");
  Tap("RecvConfessionWindow/Mask/ButtonClose");

  // The same rule holds for the preview inside the list: Cleo's letter joins the list but does not
  // open over Ada's, which is being read.
  Open("MyRecvLoveLetter");
  Tap("MyRecvLoveLetter/Mask/Scroll View/Container/Element(Clone)");
  Guest cleo(server, "Cleo");
  SendLoveLetter(cleo, 0);
  Until("three letters", [] { return LoversTreeMgr::Ins().coufessInfo().size() == 3; });
  Seconds(6);
  EXPECT_FALSE(IsOpen("RecvConfessionWindow"));
  EXPECT_EQ(Text("MyRecvLoveLetter/LoveLetterPreview/Mask/LabelTitle"), "Ada");
}

TEST_F(LoveLetters, DeletingALetterKeepsTheListsScrollPosition) {
  // Enough letters to overflow the view; a list that fits could not be scrolled.
  constexpr int kMany = 12;
  std::vector<std::unique_ptr<Guest>> writers;
  for (int i = 0; i < kMany; ++i)
    SendLoveLetter(*writers.emplace_back(std::make_unique<Guest>(server, Format("Fan{0}", i))), 0);
  Open("MyRecvLoveLetter");
  const Vector2 middle = PointOf(WaitFor("MyRecvLoveLetter/Mask/Scroll View"));
  // Each drag moves the content by 200, and four of them reach the end of the list. The pause
  // afterwards lets it come to rest.
  for (int drag = 0; drag < 4; ++drag) Drag(middle - Vector2(0, 100), middle + Vector2(0, 100));
  Seconds(1.5);
  auto place = [] {
    return UIManager::GetWindow("MyRecvLoveLetter")
        ->GetChildComponent<ProgressBar>("Mask/Scroll Bar")
        ->Value();
  };
  // If the list were not near its end already, the last check would prove nothing.
  ASSERT_GT(place(), 0.9);
  Tap(middle);
  Tap("MyRecvLoveLetter/LoveLetterPreview/Mask/ButtonDel");
  Until("one less", [] { return LoversTreeMgr::Ins().coufessInfo().size() == kMany - 1; });
  Seconds(0.5);
  EXPECT_GT(place(), 0.9);
}

TEST_F(LoveLetters, ATapOnALetterThatJustAppearedAnswersNothing) {
  SendLoveLetter(ada, 0);
  Until("the letter", [&] { return IsOpen("RecvConfessionWindow"); });
  // Runs the button's handlers directly, in the moment the window opened, so the window's own
  // protection has to hold them back.
  UIManager::GetWindow("RecvConfessionWindow")->GetChildComponent<Button>("Mask/ButtonAgree")->RunHandlers();
  Seconds(1);
  EXPECT_TRUE(IsOpen("RecvConfessionWindow"));
  EXPECT_FALSE(LoversTreeMgr::Ins().coupleInfo);
}

TEST_F(LoveLetters, LettersAndAnswersLostWithTheConnectionCanBeResent) {
  // Presses the button while the line is dead and lets go once a new one is up, so the tap
  // straddles the reconnection. It then waits until nothing covers the button and taps properly.
  // The letter or answer must arrive in the end, whatever became of the first tap.
  auto tapWithoutLine = [&](const std::string& button) {
    const Vector2 point = PointOf(WaitFor(button));
    Seconds(1);
    server.CutLines();
    Until("its end", [] { return !Client::Instance().tcpClient->IsConnected(); });
    Touch(TouchPhase::Began, point);
    GameNetHandler::Instance().CheckIsConnect();  // notices the lost connection, and reconnects at once
    Until("a line", [] { return Client::Instance().tcpClient->IsConnected(); });
    Touch(TouchPhase::Ended, point);
    Until("the line", [&] { return Reaches(button); });
    Tap(button);
  };
  // This opens the form for the letter, whereas SendConfessionReq in the next tests sends one
  // without a window.
  LoversTreeMgr::Ins().SendConfession(ada.usersn);
  tapWithoutLine("ConfessReCheckWindow/Mask/Background/OKOne");
  Until("his letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  SendLoveLetter(ben, 0);
  Until("a letter", [&] { return IsOpen("RecvConfessionWindow"); });
  tapWithoutLine("RecvConfessionWindow/Mask/ButtonAgree");
  Until("the couple", [] { return LoversTreeMgr::Ins().couplename() == "Ben"; });
}

TEST_F(LoveLetters, AnAcceptanceLostWithTheConnectionComesByMail) {
  LoversTreeMgr::Ins().SendConfessionReq(ada.usersn, 0, "Dance with me?");
  Until("the letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  // While this empty function is in place, the server handles Ada's yes but the player does not
  // hear of it. The lines are then cut before anything can follow, which leaves the mail as the
  // only way to learn of it.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& request) { request.sourcesn = usersn, request.accept = true; });
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitFor("ReconnectServerWindow");  // else this window might cover the button mid-tap
  Tap("CommunityWindow/BottomRight/Email");
  int id = 0;
  // The id of the newest letter, which is also the name of its row in the mailbox.
  server.Do([&] { id = server.store.Get<Kept::Mailbox>(usersn).last; });
  Tap(Format("Email/Container/Mask/EmailAera/Box/Player/DragablePanel/Grid/{0}", id));
  const std::string words = "EmailTextWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/Content";
  Until("its words", [&] {
    // The text exists only once the letter is open, so Sees must come first.
    return Sees(words) && Text(words) == "Ada has read your love letter and said yes! You are together now.";
  });
}

TEST_F(LoveLetters, AnAcceptanceSeenBeforeADisconnectIsNotMailed) {
  LoversTreeMgr::Ins().SendConfessionReq(ada.usersn, 0, "Dance with me?");
  Until("the letter", [&] { return !ada.Heard<CS_PacketCoupleConfessionRes>().empty(); });
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& request) { request.sourcesn = usersn, request.accept = true; });
  WaitFor("ConfessOKJumpWindow");
  // Time for the yes to count as seen before the line is cut. The two seconds after the cut are
  // for the reconnection, when a needless letter would be written.
  Seconds(1);
  server.CutLines();
  Seconds(2);
  server.Do([&] {
    for (auto& letter : server.store.Get<Kept::Mailbox>(usersn).letters)
      EXPECT_EQ(letter->text.find("yes"), letter->text.npos) << letter->text;
  });
}

TEST_F(LoveLetters, AScriptMayPassTheAcceptanceAsColouredText) {
  Lua(R"(local news = MultiColorLabelTool()
         news:Begin()
         news:addStr('Ada', '0b7066')
         news:addStr(' said yes', '2b1322')
         news:End()
         Qm.UIManager.OpenWindow('ConfessOKJumpWindow', { news }))");
  // Each piece is wrapped in its own colour mark and closing mark, in the order of the addStr
  // calls.
  EXPECT_EQ(Text("ConfessOKJumpWindow/Mask/LabelContent"), "[0b7066]Ada[-][2b1322] said yes[-]");
}

}  // namespace
