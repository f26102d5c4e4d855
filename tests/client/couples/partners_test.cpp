/*
 * These tests play through the life of a couple: rings, name and manifesto, the couple tab, the
 * ranking, proposals and breakups. Most of them change the server's record or let a guest act as
 * the partner, wait until LoversTreeMgr has the news, and then check what the windows show. Many
 * deal with edits that cross each other or get lost with the connection. The rule they check is
 * that typed text is not lost, yet does not overwrite something newer from the partner. Helpers
 * that hold or drop messages make such overlaps repeatable.
 */
#include "client/couples/couple_board_window.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/protocol/records/media.hpp"
#include "client/social/page/personal_detail.hpp"
#include "client/world/avatar/baby.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/objects/world.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/signing_in.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;

constexpr int kRibbon = 28001, kPearl = 28002;
// kMine is built from kTab, so kTab has to stand before it in this declaration.
const std::string kOwn = "LoversTreeWindow/Container/BottomRight/Panel/couple(Clone)/br/",
                  kRings = "CoupleChangeRingWindow/Mask/BottomRight/Scroll View/Container/RingElement(Clone)",
                  kTab = "PersonalWindow/Mask/Page/CoupleTab/", kMine = kTab + "CoupleData/mine/";

struct Partners : InLove {
  void OpenCoupleTab() {
    Open("PersonalWindow");
    Tap("PersonalWindow/Mask/Tabs/Tab4");
  }
  // Types behind the present name instead of replacing it, and the saved name has no spaces: "Next
  // Dance" with "s" becomes "NextDances".
  void RenameCouple(const std::string& ending) {
    Tap("CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName/Sprite");
    Type("CoupleModiyNameWindow/Mask/InputCoupleName", ending);
    Tap("CoupleModiyNameWindow/Mask/ButtonOK");
  }
  // Works only while the figures' camera exists in the world; nothing here checks for a missing
  // one.
  static Camera& FigureCamera() { return *World::Find("RoleCamera")->Need("Camera")->Need<Camera>(); }
};

TEST_F(Partners, AShortTipAnnouncesThePartnersArrival) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  Marry();
  // Announces Ada's arrival directly, since she is connected already and will not sign in again.
  server.Do([&] { Server::Square::Arrive(*server.FindPlayer(ada.usersn), false); });
  Until("the tip", [&] { return IsOpen("CoupleOnlineTip"); });
  Seconds(1);
  Shot("is_here");
  // The tip has to close by itself within this limit; nobody taps it.
  Until("its end", [&] { return !IsOpen("CoupleOnlineTip"); }, 5);
}

TEST_F(Partners, ARingIsTriedOnAndChangedAfterTheWedding) {
  BecomeCouple(1000);
  Marry({kRibbon, kPearl});
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kOwn + "TextureRingIcon");
  Seconds(2);
  Shot("rings_of_the_married");
  // A ring the couple does not own. It may be tried on, but must not be saved.
  const int heart = 28004;
  Lua(Format("Qm.UIManager.GetWindow 'CoupleChangeRingWindow':OnRingClick({0}, RingClick.Ring)", heart));
  // Asks the board what it displays, which may differ from the ring in the couple's record. The
  // test compares the two to tell trying on from wearing.
  auto shown = [] {
    return Lua("return Qm.UIManager.GetWindow 'CoupleBoardWindow'.m_Data.ringcode").To<int>();
  };
  EXPECT_EQ(shown(), heart);
  // Trying on changes the picture only; the record still has the first ring.
  EXPECT_EQ(LoversTreeMgr::Ins().coupleInfo->ringcode, kRibbon);
  Shot("tried_on");
  Lua(Format("Qm.UIManager.GetWindow 'CoupleChangeRingWindow':OnRingClick({0}, RingClick.Use)", kPearl));
  Until("the other ring", [] { return LoversTreeMgr::Ins().coupleInfo->ringcode == kPearl; });
  // Using an owned ring closes the window, and the board must then show the new ring, not the one
  // tried on before.
  EXPECT_FALSE(IsOpen("CoupleChangeRingWindow"));
  Until("it is worn", [&] { return shown() == kPearl; });
}

TEST_F(Partners, APageOpenedOverTheRingWindowShowsItsOwnCouple) {
  BecomeCouple(1000);
  Marry({kRibbon});
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kOwn + "TextureRingIcon");
  WaitFor("CoupleChangeRingWindow/Mask/BottomRight/ButtonClose");
  int ravi = 0, couple = 0;
  // Looks up Ravolo and stores the id within the call that finds his couple.
  server.Do([&] { couple = Server::Couples::Of(server, ravi = Server::Players::Find(server, "Ravolo")); });
  // A static choice that outlives the page, so it has to be set before the page opens for it to
  // start at the couple tab.
  PersonalDetail::curSelectType = PersonalDetail::kCoupleTab;
  SocialSystemMgr::Ins().GoLookPlayer(ravi);
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  Seconds(1);
  const auto board = UIManager::GetWindow<CoupleBoardWindow>();
  ASSERT_TRUE(board);
  // The ring window beneath uses the same board for Juno's couple, so a late refresh from there
  // would show up as the wrong couple here.
  EXPECT_EQ(board->m_Data->coupleid, couple);
  Tap("CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName/Sprite");  // not Juno's couple
  EXPECT_FALSE(IsOpen("CoupleModiyNameWindow"));
}

TEST_F(Partners, TheCoupleTabShowsBothPartnersAndSavesTheirManifesto) {
  OpenCoupleTab();
  Shot("tab_single");
  Tap(kTab + "NoCouple/ButtonGaoBai");
  Until("the friends", [&] { return IsOpen("SocialSystemWindow"); });
  // The couple comes about while the player is on the way to her friends, so the page must notice
  // the change when it is opened again.
  BecomeCouple(1000);
  Marry({kRibbon});
  Open("PersonalWindow");
  Until("the tab that she left", [&] { return IsOpen("CoupleBoardWindow"); });
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  Until("the player alone", [&] { return IsOpen("RoleBoardWindow"); });
  Seconds(1);
  // Kept for comparison: the couple's board moves the camera's picture, and going back to the
  // single figure must restore it exactly.
  const Rect alone = FigureCamera().viewport;
  OpenCoupleTab();
  Until("both", [&] { return IsOpen("CoupleBoardWindow"); });
  EXPECT_FALSE(IsOpen("RoleBoardWindow"));
  Type(kMine + "InputCoupleManifesto", "In step.");
  // Submits the field directly, which counts as finishing the text just as the Return key does.
  UIManager::GetWindow("PersonalWindow")
      ->GetChildComponent<InputField>("Mask/Page/CoupleTab/CoupleData/mine/InputCoupleManifesto")
      ->Submit();
  Until("the words", [] { return LoversTreeMgr::Ins().coupleInfo->notice == "In step."; });
  Seconds(1);
  Shot("tab_own");
  Tap(kMine + "ButtonBless");
  Until("the blessings", [&] { return IsOpen("BlessListViewWindow"); });
  Shot("no_blessings");
  Tap("BlessListViewWindow/mask/ButtonOK");
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  Until("the player alone", [&] { return IsOpen("RoleBoardWindow"); });
  EXPECT_FALSE(IsOpen("CoupleBoardWindow"));
  Seconds(1);
  Shot("alone_again");
  EXPECT_EQ(FigureCamera().viewport, alone);
  Tap("PersonalWindow/Mask/Tabs/Tab4");
  EXPECT_EQ(Text(kMine + "InputCoupleManifesto/Label"), "In step.");
  // The first portrait belongs to the partner stored as malesn, the second to the other, so the
  // partner's is the one that is not the player's own.
  const bool isMale = LoversTreeMgr::Ins().coupleInfo->malesn == usersn;
  Tap(kTab + "CoupleData/coupleInfo/" + (isMale ? "head2/TextureIconshou" : "head1/TextureIcongong"));
  Until("the partner's page",
        [&] { return Text("PersonalWindow/Mask/TopLeft/Title").find("Theolo") != std::string::npos; });
  Tap("PersonalWindow/Mask/Tabs/Tab4");
  Seconds(1);
  Shot("tab_partner");
  // The figures must be drawn on the partner's page as well. Checked before the presents open,
  // this also shows that the camera is hidden because of them and not all along.
  EXPECT_TRUE(FigureCamera().IsActive() && !Cover::Hides(FigureCamera()));
  Tap("SocialSystemMenu/Actions/sendgifts");
  Seconds(1);
  Shot("presents_over_tab");
  EXPECT_TRUE(Cover::Hides(FigureCamera())) << "the two would stand before the presents";
}

TEST_F(Partners, ManifestoTypedWithoutReturnIsSavedOnLeavingThePage) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  auto notice = [] { return LoversTreeMgr::Ins().coupleInfo->notice; };
  // Ada's request carries a notice too, so she repeats the current one and changes nothing but the
  // name. The refresh that follows must leave the player's unfinished text in its field.
  auto renames = [&](const char* name) {
    ada.Send<CS_PacketCoupleModifyReq>(
        [&](auto& request) { request.name = name, request.notice = notice(); });
    Until("the name", [&] { return LoversTreeMgr::Ins().coupleInfo->name == name; });
  };
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step");
  // Takes the focus from the field without Return; the text is still only typed, not sent.
  Tap(kTab + "CoupleData/coupleInfo/ring");
  renames("Left Foot");
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  Until("the words", [&] { return notice() == "In step"; });
  Tap("PersonalWindow/Mask/Tabs/Tab4");
  EXPECT_EQ(Text(kMine + "InputCoupleManifesto/Label"), "In step");
  Type(kMine + "InputCoupleManifesto", " now");
  auto isConnected = [] { return Client::Instance().tcpClient->IsConnected(); };
  server.CutLines();
  Until("no line", [&] { return !isConnected(); });
  // Leaving the tab would save the text, but there is no line. It must be kept and sent on a later
  // occasion.
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  Until("a new line", isConnected);
  Seconds(2);
  // Another visit to the tab, with nothing new typed, is enough to send the waiting text.
  Tap("PersonalWindow/Mask/Tabs/Tab4");
  Tap("PersonalWindow/Mask/Tabs/Tab0");
  Until("all words", [&] { return notice() == "In step now"; });

  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Type(kOwn + "InputManifesto", ", ever");
  server.CutLines();
  Until("no line", [&] { return !isConnected(); });
  // The same in the other window, this time with Return pressed while offline. The new text goes
  // behind the old: "In step now" and ", ever".
  Input::PostKey(Key::Return);
  Until("a new line", isConnected);
  Seconds(2);
  // A refresh of the record comes in between and must not wipe the waiting text before the window
  // is closed.
  renames("Right Foot");
  Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  Until("the other words", [&] { return notice() == "In step now, ever"; });
}

TEST_F(Partners, UndrawableTextStaysForCorrection) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  auto notice = [] { return LoversTreeMgr::Ins().coupleInfo->notice; };
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step!ა");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  WaitForTip(*this, "The game cannot show some of these characters.");
  // The refused text was typed on the page, yet it waits in this window too, so a single Backspace
  // mends it here.
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kOwn + "InputManifesto");
  for (Key key : {Key::End, Key::Backspace, Key::Return}) Input::PostKey(key);
  Until("the mended words", [&] { return notice() == "In step!"; });

  Type(kOwn + "InputManifesto", "\U0001F600");
  Input::PostKey(Key::Return);
  // The third request: the first was refused, the second carried the mended words, and this one is
  // refused again.
  Until("another refusal", [&] { return server.Received<CS_PacketCoupleModifyReq>().size() == 3; });
  OpenCoupleTab();
  // The second round matters most. Ada's words then equal those from before the refused text, so a
  // check that only asks whether the notice differs from the old one would bring the refused text
  // back.
  for (const std::string others : {"Out of step", "In step!"}) {  // Ada changes the notice and restores it
    ada.Send<CS_PacketCoupleModifyReq>(
        [&](auto& request) { request.notice = others, request.samename = true; });
    Until("the partner's words", [&] { return notice() == others; });
    Until("what others read now", [&] { return Text(kMine + "InputCoupleManifesto/Label") == others; });
  }
}

TEST_F(Partners, CorrectedTextLostWithTheConnectionArrivesLater) {
  using Change = CS_PacketCoupleModifyReq;
  BecomeCouple(1000);
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In stepა");
  // Two requests are under way when the line breaks. The first is refused, but the refusal is held
  // back; the second, with the mended text, reaches the server and is ignored. After the
  // reconnection the mended text must be sent again, not the first one.
  LoseRequest<Change>(*this, [&] {
    // Lets the server handle the first request normally, so that it really is refused.
    server.Restore<Change>();
    HeldServerMessages late(*this);
    Input::PostKey(Key::Return);
    Until("the first", [&] { return server.Received<Change>().size() == 1; });
    // From now on such requests are received but have no effect, which is how the second one gets
    // lost.
    server.Replace<Change>([](Server::Session&, const Change&) {});
    Tap(kMine + "InputCoupleManifesto");
    for (Key key : {Key::End, Key::Backspace, Key::Return}) Input::PostKey(key);
    Until("the mended ones", [&] { return server.Received<Change>().size() == 2; });
  });
  Until("the words", [] { return LoversTreeMgr::Ins().coupleInfo->notice == "In step"; });
}

TEST_F(Partners, TextLostWithTheConnectionReachesThePartnerLater) {
  using Change = CS_PacketCoupleModifyReq;
  BecomeCouple(1000);
  // Refers to the manager's own pointer, so it follows when the record is replaced by a newer one.
  auto& own = LoversTreeMgr::Ins().coupleInfo;
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step");
  LoseRequest<Change>(*this, [&] {
    Input::PostKey(Key::Return);
    // Closes the page as well, so the text has to be remembered somewhere other than in its field.
    Tap("PersonalWindow/Mask/TopLeft/Return");
  });
  Until("the words", [&] { return own->notice == "In step"; });

  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Type(kOwn + "InputManifesto", " again");
  LoseRequest<Change>(*this, [] { Input::PostKey(Key::Return); });
  Until("the other words", [&] { return own->notice == "In step again"; });
  // The field must show the saved words once; a second sending could have added " again" twice.
  EXPECT_EQ(Text(kOwn + "InputManifesto/Label"), "In step again");

  const std::string form = "CoupleModiyNameWindow/Mask/";
  Tap("CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName/Sprite");
  Type(form + "InputCoupleName", "s");
  LoseRequest<Change>(*this, [&] { Tap(form + "ButtonOK"); });
  // Unlike the manifesto, a lost name stays in its open form, and the player sends it with another
  // tap.
  Tap(form + "ButtonOK");
  Until("the name", [&] { return own->name == "NextDances"; });
  Until("its end", [&] { return !IsOpen("CoupleModiyNameWindow"); });
}

TEST_F(Partners, LostTextYieldsToThePartnersNewerText) {
  using Change = CS_PacketCoupleModifyReq;
  BecomeCouple(1000);
  auto& own = LoversTreeMgr::Ins().coupleInfo;
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step");
  LoseRequest<Change>(*this, [&] {
    Tap("PersonalWindow/Mask/TopLeft/Return");
    // The request must have arrived before the notice changes; otherwise the partner's words would
    // not be the newer ones.
    Until("what is lost", [&] { return !server.Received<Change>().empty(); });
    server.Do([&] { KeptCouple().notice = "Two hearts"; });
  });
  Until("the partner's words", [&] { return own->notice == "Two hearts"; });
  // Time for a late repetition of the lost text, which would overwrite the partner's words.
  Seconds(1);
  EXPECT_EQ(own->notice, "Two hearts");
}

TEST_F(Partners, LostTextInAnOpenFieldYieldsToThePartnersNewerText) {
  using Change = CS_PacketCoupleModifyReq;
  BecomeCouple(1000);
  auto& own = LoversTreeMgr::Ins().coupleInfo;
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Type(kOwn + "InputManifesto", "In step");
  LoseRequest<Change>(*this, [&] {
    Input::PostKey(Key::Return);
    Until("what is lost", [&] { return !server.Received<Change>().empty(); });
    server.Do([&] { KeptCouple().notice = "Two hearts"; });
  });
  Until("the partner's words", [&] { return own->notice == "Two hearts"; });
  // Here the field is still open, so the newer words must replace the lost ones in it as well.
  Until("them in the line", [&] { return Text(kOwn + "InputManifesto/Label") == "Two hearts"; });
  // Leaving the field is another chance for the old text to be sent by mistake.
  Input::PostKey(Key::Escape);
  Seconds(1);
  EXPECT_EQ(own->notice, "Two hearts");
}

TEST_F(Partners, RenamingKeepsTextThatIsBeingSent) {
  BecomeCouple(1000);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Type(kOwn + "InputManifesto", "Łukasz & me");
  {
    // With the server's messages held back, the client does not yet know that its manifesto was
    // saved when it sends the new name. That second request must not carry the old manifesto
    // along. The end of the block releases the messages.
    HeldServerMessages late(*this);
    Input::PostKey(Key::Return);
    RenameCouple("s");
  }
  Until("the name", [] { return LoversTreeMgr::Ins().coupleInfo->name == "NextDances"; });
  EXPECT_EQ(LoversTreeMgr::Ins().coupleInfo->notice, "Łukasz & me");
}

TEST_F(Partners, SimultaneousChangesOfBothPartnersAreKept) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  Marry({kRibbon, kPearl});
  auto& own = LoversTreeMgr::Ins().coupleInfo;
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  // A request says for each of the three values whether it stays the same. All start as unchanged,
  // and the caller clears the mark of the one it sets.
  auto adaSends = [&](std::function<void(CS_PacketCoupleModifyReq&)> change) {
    ada.Send<CS_PacketCoupleModifyReq>([&](auto& request) {
      request.samename = request.samenotice = request.samering = true;
      change(request);
    });
  };
  Type(kOwn + "InputManifesto", "In step");
  {
    // The player sends her text before she hears of Ada's new name, so her request must not
    // restore the old one.
    HeldServerMessages late(*this);
    adaSends([](auto& request) { request.name = "Left Foot", request.samename = false; });
    Input::PostKey(Key::Return);
  }
  Until("both", [&] { return own->name == "Left Foot" && own->notice == "In step"; });
  {
    // Now Ada changes two values and the player the third. The name grows from the one Ada gave,
    // "Left Foot", to "LeftFoots".
    HeldServerMessages late(*this);
    adaSends([](auto& request) { request.notice = "Two hearts", request.samenotice = false; });
    adaSends([](auto& request) { request.ring = kPearl, request.samering = false; });
    RenameCouple("s");
  }
  Until("all three",
        [&] { return own->name == "LeftFoots" && own->notice == "Two hearts" && own->ringcode == kPearl; });

  const std::string form = "CoupleModiyNameWindow/Mask/";
  Tap("CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName/Sprite");
  WaitFor(form + "InputCoupleName");
  // The open form still holds the old name. Confirming it untouched must count as no change
  // instead of undoing Ada's.
  adaSends([](auto& request) { request.name = "Right Foot", request.samename = false; });
  Until("her name", [&] { return own->name == "Right Foot"; });
  Tap(form + "ButtonOK");
  Seconds(1);
  EXPECT_EQ(own->name, "Right Foot") << "the form was open, and nothing was typed";
}

TEST_F(Partners, LostTextIsResentOnlyByItsOwnAccount) {
  using Change = CS_PacketCoupleModifyReq;
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  server.Do([&] { Server::Couples::Join(server, ada.usersn, ben.usersn, "Two Left Feet"); });
  auto& own = LoversTreeMgr::Ins().coupleInfo;
  // The record may be null between two accounts, so it is tested before its name is read.
  auto signInAs = [&](int who, const char* couple) {
    SignInAs(*this, who);
    Until("the couple", [&] { return own && own->name == couple; });
  };
  const std::string name = "ModifyNameWindow/Mask/Board/";
  auto nameAPet = [] {
    Lua("Qm.UIManager.OpenWindow('ModifyNameWindow', { 'Your pet', '', function() end, 'Pip' })");
  };
  BecomeCouple(1000, "Cleo");
  nameAPet();
  // A second kind of unsent text, in a general form that has nothing to do with the couple. It
  // must not turn up for the next account either.
  Type(name + "input_name", "pin");
  Tap(name + "Buttons/OK");
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step");
  // The server receives the manifesto but does nothing with it, so for the client it is a request
  // without an answer. The handler is restored before anyone else signs in, so a repetition would
  // take effect.
  server.Replace<Change>([](Server::Session&, const Change&) {});
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("what is lost", [&] { return !server.Received<Change>().empty(); });
  server.Restore<Change>();

  signInAs(ada.usersn, "Two Left Feet");
  Seconds(1);
  // Still the one request from before: Ada's account must not send Juno's words to Ada's own
  // couple.
  EXPECT_EQ(server.Received<Change>().size(), 1U);
  nameAPet();
  EXPECT_EQ(Text(name + "input_name/Label"), "Pip");
  signInAs(cleo.usersn, "Next Dance");  // Juno's partner signs in on the same phone
  Seconds(1);
  // Even the partner, whose couple is the same one, must not send them, as the words are not hers.
  EXPECT_EQ(server.Received<Change>().size(), 1U);
  signInAs(usersn, "Next Dance");
  Until("the words", [&] { return own->notice == "In step"; });
}

TEST_F(Partners, TextTypedWithoutReturnSurvivesSigningOut) {
  BecomeCouple(1000);
  // Reads the server's record, since the client has no couple to ask about while it is signed out.
  const auto notice = [&] {
    std::string words;
    server.Do([&] { words = KeptCouple().notice; });
    return words;
  };
  const auto comeBack = [&] {
    Tap("LoginWindow/Welcome/Continue");
    WaitFor("CommunityWindow/BottomRight/BagWindow");
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
    LoversTreeMgr::Ins().FreeOpenLoversTree();
  };
  OpenCoupleTab();
  Type(kMine + "InputCoupleManifesto", "In step");
  // Signs out straight after typing, so this is the last chance to send the text.
  GameNetHandler::Instance().LeaveAccount();
  Until("the words", [&] { return notice() == "In step"; });
  comeBack();
  Type(kOwn + "InputManifesto", " again");
  GameNetHandler::Instance().LeaveAccount();
  Until("the other words", [&] { return notice() == "In step again"; });

  comeBack();
  Type(kOwn + "InputManifesto", ", ever");
  // This time nothing can be sent before the account is left. The text has to wait for the next
  // sign-in and then go out by itself, without any window being opened.
  SignOutWhileOffline(*this);
  Tap("LoginWindow/Welcome/Continue");
  Until("all words", [&] { return notice() == "In step again, ever"; }, 20);
}

TEST_F(Partners, TheOwnPortraitOnThePartnersPageOpensTheOwnPage) {
  BecomeCouple(1000);
  // Taps the portrait of the player "to" on the page of "from". Which portrait that is depends on
  // who is stored as malesn, the reverse of the choice for a partner above.
  auto open = [&](int from, int to) {
    const bool isMale = LoversTreeMgr::Ins().coupleInfo->malesn == to;
    Tap("PersonalWindow/Mask/Tabs/Tab4");
    Tap(kTab + "CoupleData/coupleInfo/" + (isMale ? "head1/TextureIcongong" : "head2/TextureIconshou"));
    Until("the other page",
          [&] { return Lua("return Qm.UIManager.GetWindow 'PersonalWindow'.m_Data.ID").To<int>() != from; });
  };
  const int partner = LoversTreeMgr::Ins().couplesn();
  Open("PersonalWindow");
  open(usersn, partner);
  open(partner, usersn);
  // Only a page treated as the player's own lets her write a motto, and it must reach her own
  // data.
  Type("PersonalWindow/Mask/Page/Details/OwnMotto", "Two left feet");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the motto", [&] { return RoleManager::Instance().SelfData()->Sign == "Two left feet"; });
}

TEST_F(Partners, ABreakupUpdatesTheOpenCoupleTabAndTheRanking) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  OpenCoupleTab();
  Until("both", [&] { return IsOpen("CoupleBoardWindow"); });
  // The player may be on either side of an entry, so both ids are compared.
  auto areListed = [&] {
    return std::ranges::any_of(LoversTreeMgr::Ins().coupleRanking,
                               [&](auto& one) { return one->usersn == usersn || one->couplesn == usersn; });
  };
  LoversTreeMgr::Ins().SendCoupleRankListReq(true);
  Until("the two in the list", areListed);
  server.Do([&] { Server::Bag::Give(server, ada.usersn, 100007, 1); });
  ada.Send<CS_PacketCoupleBreakReq>();
  // Both conditions belong together: the old board has to leave when the single figure returns, or
  // they would overlap.
  Until("the player alone", [&] { return IsOpen("RoleBoardWindow") && !IsOpen("CoupleBoardWindow"); });
  EXPECT_TRUE(Sees(kTab + "NoCouple/ButtonGaoBai"));
  Until("the list without them", [&] { return !areListed(); });
}

TEST_F(Partners, ASinglePlayersPageLeadsToALetterAndTheShop) {
  int theo = 0;
  server.Do([&] { theo = Server::Players::Find(server, "Theolo"); });
  SocialSystemMgr::Ins().GoLookPlayer(theo);
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  Tap("PersonalWindow/Mask/Tabs/Tab4");
  Seconds(1);
  Shot("tab_other_single");
  Tap(kTab + "OtherNoCouple/ButtonGaoBai");
  Until("the letter", [&] { return IsOpen("ConfessReCheckWindow"); });
  // The page must still be usable below the closed form, as the next tap goes to it.
  Tap("ConfessReCheckWindow/Mask/Background/ButtonClose");
  Tap(kTab + "OtherNoCouple/ButtonBuy");
  Until("the shop", [&] { return IsOpen("ShopWindow"); });
}

TEST_F(Partners, LoveLettersAreOfferedOnlyBetweenSingles) {
  const std::string page = "SocialSystemMenu/Actions/", tab = kTab + "OtherNoCouple/";
  // Waits for the name in the title, because the page of the player seen before may still be open.
  // The inner usersn hides the fixture's own.
  auto look = [&](const char* name) {
    int usersn = 0;
    server.Do([&] { usersn = Server::Players::Find(server, name); });
    SocialSystemMgr::Ins().GoLookPlayer(usersn);
    Until(name, [&] { return Text("PersonalWindow/Mask/TopLeft/Title").find(name) != std::string::npos; });
    Tap("PersonalWindow/Mask/Tabs/Tab4");
    Seconds(1);
  };
  look("Ravolo");
  Shot("page_married");
  EXPECT_TRUE(Sees(page + "sendgifts"));
  EXPECT_FALSE(Sees(page + "kissit"));
  // Leaves the first page before the couple comes about, so that the second look starts afresh.
  Open("CommunityWindow");
  BecomeCouple(100);
  look("Noorli");
  Shot("page_single_for_lovers");
  EXPECT_TRUE(Sees(tab + "ButtonBuy"));
  // Noorli is free, but the player no longer is. A letter is thus offered in neither place, while
  // the gift shop remains.
  EXPECT_FALSE(Sees(page + "kissit") || Sees(tab + "ButtonGaoBai"));
}

TEST_F(Partners, TheRankingKeepsItsSelectionWhenReopened) {
  BecomeCouple(100);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  const std::string rank = "LoversTreeRank/Container/", rows = rank + "BottomRight/Scroll View/Container/";
  WaitFor(rows + "Element(Clone)");
  Seconds(2);
  Shot("ranking");
  EXPECT_EQ(Text(rows + "Element(Clone)/LabelName"), "Brass and Bells");
  Tap(rank + "Left/Rewards");
  WaitFor("RankRewardsWindow/Board/Bands/View/Grid");
  Seconds(0.7);
  Shot("ranking_rewards");
  Tap("RankRewardsWindow/Board/Close");
  const Vector2 first = PointOf(WaitFor(rows + "Element(Clone)/LabelName"));
  // Rows are 104 apart, and y grows upwards, so this point is in the second row.
  Tap(first - Vector2(0, 104));
  auto chosen = [] { return Lua("return Qm.UIManager.GetWindow 'LoversTreeRank'._curcoupleid").To<int>(); };
  auto shown = [] {
    // Answers 0 while the board is closed or has no data yet, so that it can be polled safely in
    // terms of values and never matches a real couple's id.
    return Lua("local board = Qm.UIManager.GetWindow 'CoupleBoardWindow' "
               "return board and board.m_Data and board.m_Data.coupleid or 0")
        .To<int>();
  };
  const int second = chosen();
  Until("the second", [&] { return shown() == second; });
  ClientMsgDispatcher::Instance().Dispatch(MH_Reconnect, MA_Refresh, {1.0f});  // simulates resuming the app
  Seconds(1);
  EXPECT_EQ(shown(), second);
  // The window is closed and built anew, so the selection must be kept outside of it.
  UIManager::CloseWindow("LoversTreeRank", true);
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  EXPECT_EQ(chosen(), second);
  Tap(rank + "Left/ButtonGoLook");
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  Seconds(1);
  Shot("ranked_on_their_page");
  // The page uses the same board and must show the couple selected in the ranking, not the
  // player's own.
  EXPECT_EQ(shown(), second);
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  Tap(rank + "BottomRight/ButtonClose");
  // Closing the ranking properly gives the board back to the own couple.
  Until("the own couple", [&] { return shown() == LoversTreeMgr::Ins().coupleInfo->coupleid; });
  Shot("after_ranking");
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  // Here the ranking is not closed first, so everything that it and the tree window opened has to
  // go along.
  Open("CommunityWindow");  // an accepted invitation opens this window, too
  for (auto* left : {"LoversTreeRank", "CoupleBoardWindow", "CoupleNameWindow", "LoversTreeLeftMenu"})
    EXPECT_FALSE(IsOpen(left)) << left;
}

TEST_F(Partners, SelectingARankedCoupleShowsItsBaby) {
  BecomeCouple(5000);  // this couple ranks second
  Marry();
  // The partner adopts, not the player, so the client learns of the baby from the server.
  server.Do([&] { Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyAdoptReq>(0); });
  // Gives the id of the first baby on the board, or 0 if there is no board or no baby. The cast
  // throws if something else stands in its place.
  auto baby = [] {
    const auto board = UIManager::GetWindow<CoupleBoardWindow>();
    return board && !board->m_Babies.empty() ? dynamic_cast<Baby&>(*board->m_Babies[0]).babyData->id : 0;
  };
  Seconds(1);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("the baby", [&] { return baby() != 0; });
  Tap("LoversTreeWindow/Container/BottomLeft/ButtonRank");
  const Vector2 first =
      PointOf(WaitFor("LoversTreeRank/Container/BottomRight/Scroll View/Container/Element(Clone)/LabelName"));
  const int own = LoversTreeMgr::Ins().coupleInfo->babyinfo[0]->id;
  // The ranking opens with its first couple selected, so the board must exchange the own baby for
  // theirs before any row is tapped.
  Until("the first couple's", [&] { return baby() && baby() != own; });
  Tap(first - Vector2(0, 104));
  Until("the own", [&] { return baby() == own; });
  Shot("with_baby");
  // The third couple has no baby, and the one shown before must not stay behind.
  Tap(first - Vector2(0, 208));
  Until("none", [&] { return baby() == 0; });
}

TEST_F(Partners, AProposalCanBeAcceptedAfterARestart) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  // Writes the proposal into the record without sending a message. After the restart the client
  // can know of it only from the couple's data.
  server.Do([&] {
    auto& couple = KeptCouple();
    couple.ring = kRibbon;
    couple.proposer = ada.usersn;
  });
  Restart();
  Until("the tip", [&] { return IsOpen("ProposedTipWindow"); });
  Seconds(1);
  Shot("has_proposed");
  Tap("ProposedTipWindow/Mask/ButtonLook");
  Tap("LoversTreeWindow/Container/BottomRight/Panel/love(Clone)/br/recheck/ButtonYes");
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
}

TEST_F(Partners, ASecondProposerIsShownTheEarlierProposal) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] { KeptCouple().rings = {kRibbon}; });
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  // The rings were added behind the client's back, so the windows below have to wait for the fresh
  // record.
  Until("the server's record", [] { return !LoversTreeMgr::Ins().coupleInfo->ringid.empty(); });
  Open("CoupleChangeRingWindow");
  Open("CoupleProposeWindow", {kRibbon});
  // The player has her own proposal form open at this moment, with the same ring, so the two
  // proposals cross.
  ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRibbon; });
  Until("the question", [&] { return IsOpen("MessageBoxWindow2"); });
  Seconds(1);
  Shot("quicker");
  EXPECT_EQ(Text(kRings + "/Has/ButtonUsIng"), "Chosen") << "nobody wears it yet";
  EXPECT_EQ(Text("MessageBoxWindow2/Mask/Background/OKOne/Label"), "Answer") << "an OK would read like a yes";
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  // The window is shared, so its altered button text must go back to the usual one for the next
  // message.
  Lua("Qm.UIManager.OpenWindow('MessageBoxWindow2', { 'Something else' })");
  EXPECT_EQ(Text("MessageBoxWindow2/Mask/Background/OKOne/Label"), "OK");
  Seconds(1);
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  Tap("LoversTreeWindow/Container/BottomRight/Panel/love(Clone)/br/recheck/ButtonYes");
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
}

TEST_F(Partners, ASignInElsewhereIsShownOverAnOpenProposal) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] { KeptCouple().rings = {kRibbon}; });
  ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRibbon; });
  Until("the question", [&] { return IsOpen("MessageBoxWindow2"); });
  server.Do([&] { server.Kick(*server.FindPlayer(usersn)); });
  // The same window may already show the proposal, so being open says nothing. The button tells
  // the two apart: "Answer" for the proposal, "OK" for the notice.
  Until("the end", [&] { return Text("MessageBoxWindow2/Mask/Background/OKOne/Label") == "OK"; });
  Shot("signed_in_elsewhere");
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  WaitFor("LoginWindow", 30);
}

TEST_F(Partners, ABreakupEndsTheWaitForAnAnswerToAProposal) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] { KeptCouple().rings = {kRibbon}; });
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("the server's record", [] { return !LoversTreeMgr::Ins().coupleInfo->ringid.empty(); });
  Open("CoupleProposeWindow", {kRibbon});
  Type("CoupleProposeWindow/Mask/Background/Board/Input", "Marry\r\nme?");  // has a CRLF line end
  Tap("CoupleProposeWindow/Mask/Background/OKTwo");
  Until("the wait", [&] { return IsOpen("CoupleProposeWaitingWindow"); });
  std::string words;
  // Looks at what Ada has heard so far, all proposals joined, and expects the words without their
  // line end.
  Until("the words", [&] {
    for (auto& proposal : ada.Heard<CS_PacketCoupleMarriageRes>()) words += proposal->content;
    return words.find("Marryme?") != words.npos;
  });
  server.Do([&] { Server::Bag::Give(server, ada.usersn, 100007, 1); });
  ada.Send<CS_PacketCoupleBreakReq>();
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  // Nobody can answer any more, so the waiting window has to close without a tap.
  Until("its end", [&] { return !IsOpen("CoupleProposeWaitingWindow"); });
}

TEST_F(Partners, CoupleChangesWhileOfflineShowAfterReconnecting) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] {
    // The inner assignment yields the ring's code, so one line makes the ring both worn and the
    // only one owned.
    KeptCouple().rings = {KeptCouple().ring = kRibbon};
    KeptCouple().proposer = usersn;
  });
  server.CutLines();
  // Ada answers while the player is offline. The player gets no message about it and must find the
  // new state after reconnecting.
  ada.Send<CS_PacketCoupleMarriageReplyReq>([](auto& request) { request.accept = true; });
  Until("the yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  server.Do([&] { Server::Bag::Give(server, ada.usersn, 100007, 1); });
  // The same for the way back: after the second cut the record has to vanish, not just change.
  server.CutLines();
  ada.Send<CS_PacketCoupleBreakReq>();
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
}

TEST_F(Partners, AnAcceptanceLostWithTheConnectionIsResent) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] { KeptCouple().rings = {kRibbon}; });
  ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRibbon, request.type = 1; });
  Until("the question", [&] { return IsOpen("MessageBoxWindow2"); });
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  Until("the choice", [&] { return IsOpen("CoupleProposeSelectWindow"); });
  Seconds(1);
  // The answer is lost after the tap. The client has to send it again by itself, since the test
  // does not tap a second time.
  LoseRequest<CS_PacketCoupleMarriageReplyReq>(*this,
                                               [&] { Tap("CoupleProposeSelectWindow/Mask/Board/btn_ok"); });
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  EXPECT_FALSE(IsOpen("CoupleProposeSelectWindow"));
  // Ada may hear the yes only once, although the request was made twice.
  EXPECT_EQ(ada.Heard<CS_PacketCoupleMarriageReplyRes>().size(), 1u);
}

TEST_F(Partners, ADotMarksTheTreeUntilAProposalIsAnswered) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  server.Do([&] { KeptCouple().rings = {kRibbon}; });
  ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRibbon, request.type = 1; });
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  // Closing the choice is not an answer, so the proposal stays open and the dot has to say so.
  Tap("CoupleProposeSelectWindow/Mask/Background/ButtonClose");
  WaitFor("sign_lovers_tree/Board/Dot");
  Shot("proposal_waits");
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap("LoversTreeWindow/Container/BottomRight/Panel/love(Clone)/br/recheck/ButtonNo");
  Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  Until("no dot", [&] { return !Sees("sign_lovers_tree/Board/Dot"); });
}

// A message box may open under a finger that is about to tap.
TEST_F(Partners, ATapOnAJustOpenedQuestionDoesNotAnswerIt) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  const std::string yes = "MessageBoxWindow/Mask/Background/OK";
  ada.Send<CS_PacketCoupleSeprateReq>();
  WaitFor(yes);
  Seconds(0.2);
  // The box is about 0.2 seconds old, too young for a tap to count. The same button works a second
  // later.
  TapBlindly(*this, PointOf(WaitFor(yes)));
  Seconds(1);
  EXPECT_TRUE(LoversTreeMgr::Ins().coupleInfo);
  Tap(yes);
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
}

TEST_F(Partners, QuestionsAppearOneAfterTheOtherWithoutRepeats) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  const std::string words = "MessageBoxWindow/Mask/Background/Board/Label",
                    no = "MessageBoxWindow/Mask/Background/Cancel";
  // A question from elsewhere is on screen when Ada asks to separate. Hers must wait its turn
  // instead of replacing it.
  Lua("Qm.UIManager.OpenWindow('MessageBoxWindow', { 'Buy it?', function() end })");
  ada.Send<CS_PacketCoupleSeprateReq>();
  Seconds(3);
  EXPECT_EQ(Text(words), "Buy it?");
  Tap(no);
  // The window may be the same one, so the changed words are what shows that it is the next
  // question.
  Until("the other question", [&] { return IsOpen("MessageBoxWindow") && Text(words) != "Buy it?"; });
  Tap(no);
  Until("the answer", [&] { return !ada.Heard<CS_PacketCoupleSeprateReplyRes>().empty(); });
  EXPECT_TRUE(LoversTreeMgr::Ins().coupleInfo);

  // Two equal requests make one question, and one answer settles both: nothing may open after the
  // no.
  for (int times = 0; times < 2; ++times) ada.Send<CS_PacketCoupleSeprateReq>();
  Until("one question", [&] { return IsOpen("MessageBoxWindow"); });
  Seconds(1);
  Tap(no);
  Seconds(3);
  EXPECT_FALSE(IsOpen("MessageBoxWindow")) << "that is answered";
}

TEST_F(Partners, ADoubleTapClosesOnlyOneRedPacket) {
  const std::string ok = "RecvRedPacketsTip/mask/ButtonOK", giver = "RecvRedPacketsTip/mask/LabelName";
  LoversTreeMgr::Ins().RecvRedPacket("Kofi", 3);
  Open("RecvRedPacketsTip");
  // Two more packets arrive while the first is shown, so three wait in a row: Kofi, Zola, Ada.
  Lua("RecvRedPacketsTip.Tip('Zola', 5) RecvRedPacketsTip.Tip('Ada', 5)");
  Seconds(1);
  Shot("red_packet");
  // The window has taken the stored gain, so the same packet cannot be shown again later.
  EXPECT_TRUE(LoversTreeMgr::Ins().redPacketGains.empty());
  EXPECT_EQ(Text("RecvRedPacketsTip/mask/LabelCoin"), "3");
  const auto tap = [&] { TapTwice(*this, PointOf(WaitFor(ok))); };
  const auto escape = [&] {
    for (int i = 0; i < 2; ++i) Input::PostKey(Key::Escape), Seconds(0.15);
  };
  // A double tap on Kofi's packet must stop at Zola's, and a double Escape there must stop at
  // Ada's. If both halves counted, a name would be skipped.
  const std::pair<const char*, std::function<void()>> twice[] = {{"Zola", tap}, {"Ada", escape}};
  for (auto& [next, press] : twice) {
    press();
    Seconds(1);
    ASSERT_TRUE(IsOpen("RecvRedPacketsTip")) << "the second half is not meant for the next one";
    EXPECT_NE(Text(giver).find(next), std::string::npos);
  }
  // A single tap is left for the last packet, after which nothing waits and the window closes.
  Tap(ok);
  Until("its end", [&] { return !IsOpen("RecvRedPacketsTip"); });
}

TEST_F(InLove, TheOwnPageShowsThePartnersNewName) {
  constexpr int kNameCard = 100030;
  const std::string partner = "PersonalWindow/Mask/Page/Details/Partner/Value";
  BecomeCouple(100);
  server.Do([&] {
    // The partner changes his name on the server in his own right, and for that he first gets the
    // card. The player's client takes no part in it.
    auto& theolo = *server.FindPlayer(Server::Players::Find(server, "Theolo"));
    Server::Bag::Give(server, theolo.usersn, kNameCard, 1);
    theolo.Ask<CS_PacketChangeNickReq>(0, [](auto& request) { request.newnick = "Łukasz"; });
  });
  Open("PersonalWindow");
  // The couple's data held the old name from before, so the page must show the fresh one.
  Until("his new name", [&] { return Text(partner) == "Łukasz"; });
}

}  // namespace
