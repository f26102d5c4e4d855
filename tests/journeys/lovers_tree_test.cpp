/*
 * Plays the lovers' tree through the client's windows, while Ada acts as a second player who sends
 * her requests straight to the server. The fixture brings the player to the tree and lets Ada
 * propose, and the tests set up the couple on the server first, since the panel shown depends on
 * its state. One test visits the tree's buttons as a single, as a new couple and as a married one.
 * The other follows one couple from a refused proposal through the wedding garden to separation.
 */
#include "client/couples/tree/couple_avatar.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "tests/client/couples/in_love.hpp"

using namespace Qm;

namespace {

constexpr int kRing = 28001, kSeparationCard = 100007;
const std::string kTree = "LoversTreeWindow/Container/", kPanel = kTree + "BottomRight/Panel/",
                  kBoard = kPanel + "rank(Clone)/br/", kOwn = kPanel + "couple(Clone)/br/",
                  kCourting = kPanel + "love(Clone)/br/", kMenu = "LoversTreeLeftMenu/mask/left/",
                  kTooEarly = "LoversTreeCloseLimitWindow/Mask/", kGarden = "WeddingWaitingWindow/Container/",
                  kBack = "PersonalWindow/Mask/TopLeft/Return";

struct LoversTreeJourney : InLove {
  LoversTreeJourney() : ada(server, "Ada") {}
  // Starts from the square. It drags the view until the sign can be tapped, at most eight times,
  // and then waits for a couple to be selected, because the panels are empty of meaning before
  // that.
  void GoToTree() {
    const std::string sign = "sign_lovers_tree/Board";
    for (int drags = 0; drags < 8 && !Reaches(sign); ++drags) {
      Drag({300, 170}, {700, 170});
      Seconds(1);
    }
    Tap(sign);
    Until("a couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
    Seconds(1);
  }
  void TapAndReturnToSquare(const std::string& button) {
    Tap(button);
    WaitFor("CommunityWindow");
  }
  // Needs an existing couple, as Ada proposes to her partner. It returns once the question with
  // its Yes and No buttons is on the courting panel.
  void ReceiveProposal() {
    ada.Send<CS_PacketCoupleMarriageReq>([](auto& request) { request.itemcode = kRing; });
    Tap("MessageBoxWindow2/Mask/Background/OKOne");
    WaitFor(kCourting + "recheck");
    Seconds(1);
  }
  // The guest uses the server of the base class, which is built before this member and destroyed
  // after it.
  Guest ada;
};

TEST_F(LoversTreeJourney, ButtonsOpenTheirWindowsForSinglesAndCouples) {
  const std::string close = kTree + "TopLeft/TitleArea/ButtonClose";
  GoToTree();
  Shot("single");
  Tap(kMenu + "BtnHelp");
  Seconds(1);
  Shot("help");
  Tap("MarryHelpWindow/Mask/Container/BtnClose");
  Tap(kMenu + "ButtonBless");
  Tap("SendCoupleBlessWindow/mask/ButtonClose");
  Tap(kMenu + "ButtonGoLook");
  Tap(kBack);
  TapAndReturnToSquare(close);

  BecomeCouple(0, "Ada");
  const struct {
    const char *button, *window;
  } ways[] = {{"ButtonNO", "DanceHallWindow"}, {"ButtonOK", "ShopWindow"}};
  // A couple that starts at 0 is told that it is too early, and each button of that notice leads
  // to a different window. The square is opened again after each, since GoToTree() starts there.
  for (auto& [button, window] : ways) {
    GoToTree();
    Tap(kOwn + "ButtonReq");
    Seconds(1);
    Shot("too_early");
    Tap(kTooEarly + button);
    Until(window, [&] { return IsOpen(window); });
    Open("CommunityWindow");
  }
  GoToTree();
  Tap(kMenu + "ButtonFollowIt");
  Until("that she is in no room", [&] { return !IsOpen("GoToFriendRoomWindow"); });
  Marry({kRing});
  Tap(kMenu + "ButtonBlessList");
  Tap("BlessListViewWindow/mask/ButtonOK");
  EXPECT_FALSE(Sees(kMenu + "BtnHelp"));
  Shot("married");
  TapAndReturnToSquare(close);
}

TEST_F(LoversTreeJourney, ACoupleProposesEntersTheGardenAndSeparates) {
  BecomeCouple(1000, "Ada");
  // Puts the ring and the money straight into the server's state, so that the test needs no
  // shopping.
  server.Do([&] {
    KeptCouple().rings = {kRing};
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000);
  });
  GoToTree();
  ReceiveProposal();
  Shot("asked");
  // Leaves the question unanswered and comes back to it from the couple's own panel: it has to be
  // still there to be refused.
  Tap(kCourting + "ButtonLeft");
  Tap(kOwn + "ButtonReq");
  Tap(kCourting + "recheck/ButtonNo");
  Until("the own panel", [&] { return Sees(kOwn) && !Sees(kCourting); });
  Seconds(60);  // a new proposal has to wait a minute
  ReceiveProposal();
  Tap(kCourting + "recheck/ButtonYes");
  Tap(kCourting + "create/ButtonCreate");
  WaitFor("CreateWeddinRoomWindow");
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  Tap("MessageBoxWindow/Mask/Background/Cancel");  // declines to join the wedding for now
  WaitFor(kCourting + "enter");
  Seconds(1);
  Shot("garden_is_open");
  Tap(kCourting + "enter/ButtonEnter");
  WaitFor(kGarden);
  TapAndReturnToSquare(kGarden + "TopLeft/Return");

  // Returns to the tree without dragging the square. The garden must still be offered, and this
  // time it is entered through the menu.
  LoversTreeMgr::Ins().FreeLookLoversReq();
  WaitFor(kCourting + "enter");
  Tap(kMenu + "ButtonFollowIt");
  WaitFor(kGarden);
  TapAndReturnToSquare(kGarden + "TopLeft/Return");
  LoversTreeMgr::Ins().FreeLookLoversReq();
  WaitFor(kCourting + "enter");
  // Another window covers the tree while the couple breaks up, so the panel must be right when
  // that window closes.
  Open("PersonalWindow");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kSeparationCard, 1); });
  ada.Send<CS_PacketCoupleBreakReq>();
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  Tap(kBack);
  WaitFor(kBoard);  // the ranking replaces the couple's panel
}

}  // namespace
