/*
 * Plays through the lovers' tree as a user would and checks what the client shows against what the
 * server holds. A test usually prepares couples, items or money inside server.Do, opens the tree,
 * taps nodes by their path or lets a Guest send requests, and then waits with Until, because
 * answers arrive some frames later. The manager's coupleInfo, the selected couple and its slot,
 * and the kept scroll position are shared by the whole client, so the tests read them directly.
 * Server changes come before the tree opens, except where a test is about updating an open panel.
 */
#include "client/couples/tree/couple_avatar.hpp"
#include "client/couples/tree/couple_rank_window.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/player/relations.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tests/client/dead_line.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;

// The later paths are built from kPanel, so it has to stay first in this declaration. The panel
// shows one of three clones: rank for the board, couple for the player's own page, and love for
// the time between proposal and wedding.
const std::string kPanel = "LoversTreeWindow/Container/BottomRight/Panel/",
                  kBoard = kPanel + "rank(Clone)/br/", kOwn = kPanel + "couple(Clone)/br/",
                  kCourting = kPanel + "love(Clone)/br/", kMenu = "LoversTreeLeftMenu/mask/left/",
                  kRing = "CoupleChangeRingWindow/Mask/BottomRight/Scroll View/Container/RingElement(Clone)/";

struct LoversTree : InLove {
  void PairAll() {  // pairs all inhabitants, to fill several ranking pages
    server.Do([&] {
      int waiting = 0;
      for (auto* somebody : Server::Inhabitants::All(server)) {
        // Inhabitants who already have a partner are passed over without touching `waiting`, so a
        // person who waits is still paired with the next single one.
        if (Server::Couples::Of(server, somebody->usersn)) continue;
        // std::exchange returns the old value while storing the new one. With numbers 5 and 8, the
        // first pass stores 5 and returns 0, so nobody is joined; the second stores 0 and returns
        // 5, which joins 8 with 5. If the count of singles is odd, the last one stays single.
        if (const int other = std::exchange(waiting, waiting ? 0 : somebody->usersn))
          Server::Couples::Join(server, somebody->usersn, other, "A Pair");
      }
    });
  }
};

TEST_F(LoversTree, AScriptMayCloseTheTreeWhileAPanelOpens) {
  ExpectErrors("CoupleRankWindow", "LoversTreeWindow", "there is no");
  // The replaced method closes the window that contains its own panel, and then calls another
  // method on that panel. The pcall turns a failure of this call into false, and `lives` is a
  // global so that the later chunk can read it.
  Lua(R"(function CoupleRankWindow:setConfessNum()
           Qm.UIManager.CloseWindow('LoversTreeWindow', true)
           lives = pcall(function() return self:isbusy() end)
         end)");
  RunGuarded("the tree", [] { UIManager::OpenWindow("LoversTreeWindow"); });
  EXPECT_TRUE(Lua("return lives").To<bool>()) << "its method still runs";
  // A few more frames run after the closing, so that work it has left for later frames still
  // happens within this test.
  Frames(5);
}

TEST_F(LoversTree, ASinglePlayerCanBrowseAndBlessCouples) {
  // Clicks the tree's sign in the square by looking for its mark, which spares the test from
  // walking there or knowing where the sign stands.
  Lua(R"(for _, sign in ipairs(Signs.all) do
           if sign.mark.name == 'board_lovers_tree' then sign.node:Find 'Board':Tell('OnClick', {}) end
         end)");
  Until("a couple", [&] { return IsOpen("LoversTreeLeftMenu"); });
  Shot("tree_all");
  Tap(kMenu + "ButtonBless");
  Until("the dialog", [&] { return IsOpen("SendCoupleBlessWindow"); });
  Shot("bless");
  Tap("SendCoupleBlessWindow/mask/ButtonOK");
  Tap(kMenu + "BtnHelp");
  Shot("help");
  Tap("MarryHelpWindow/Mask/Container/BtnClose");
  Tap(kBoard + "top/Togglehaoyou");
  Shot("tree_friends");
  Tap(kBoard + "top/Togglezhufu");
  Tap(kMenu + "ButtonGoLook");
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  // The picture needs more than the open page: CoupleData is a part of the couple's tab that has
  // to become active as well.
  Until("the couple", [&] {
    return UIManager::GetWindow("PersonalWindow")->GetChild("Mask/Page/CoupleTab/CoupleData")->IsActive();
  });
  Shot("tab");
  // Return leads back to the tree, from which the page was opened, and only the tree's own close
  // button leads to the square.
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the tree", [&] { return IsOpen("LoversTreeWindow"); });
  Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  Until("the square", [&] { return IsOpen("CommunityWindow"); });
}

TEST_F(LoversTree, QuickTabChangesStillShowTheFriendsCouples) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Both steps are needed for the last check: the couple must exist, and the player must be
  // connected with one of its partners, or the friends' tab would have no reason to list it.
  server.Do([&] {
    Server::Couples::Join(server, ada.usersn, ben.usersn, "Two Left Feet");
    Server::Relations::AddFollower(server, usersn, ada.usersn);
  });
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  WaitFor(kMenu + "ButtonBless");
  // The friends' tab comes last, so its couples must be the ones on view however the answers for
  // the first two tabs arrive.
  for (auto* tab : {"xingfu", "zhufu", "haoyou"}) {
    Tap(kBoard + "top/Toggle" + tab);
    Seconds(0.3);
  }
  // Together with the pause in the loop, this leaves one second after the last tap for the answers
  // to come in.
  Seconds(0.7);
  const auto words = WaitFor(kBoard + "boardhaoyou")->AllInChildren<Label>();
  const auto name = std::ranges::find(words, "Two Left Feet", &Label::Text);
  // This has to be an ASSERT, because the next line dereferences the iterator, which must not
  // happen at the end of the list.
  ASSERT_NE(name, words.end());
  // A label can exist and still be out of view, so its visibility is checked separately. The
  // vertical position in the message shows where it lies if the check fails.
  EXPECT_TRUE((*name)->IsVisible()) << PointOf((*name)->node).y;
}

TEST_F(LoversTree, ALateAnswerOpensNoBlessingAfterTheTreeHasClosed) {
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  WaitFor(kMenu + "ButtonBless");
  {
    // The block sets how long the server's messages are held back. Both taps happen within it, so
    // the answer to the first reaches the client when the tree has already been told to close.
    HeldServerMessages late(*this);
    Tap(kMenu + "ButtonBless");
    Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  }
  // A window that must not open cannot be awaited, so the test gives the late answer a fixed time
  // before it looks.
  Seconds(0.5);
  EXPECT_FALSE(IsOpen("SendCoupleBlessWindow"));
}

TEST_F(LoversTree, BuyingARingAndProposingLeadsToAnEngagement) {
  // The number decides what ButtonReq does: with 1000 it opens the rings, while
  // AForcedBreakupEndsTheCoupleAtOnce passes 0 and gets the LoversTreeCloseLimitWindow from the
  // same button.
  BecomeCouple(1000);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Shot("tree_own");
  // The text is kept from before the purchase, so that the test can wait for any change and need
  // not know how many blessings a ring is worth.
  const std::string blessings = Text(kOwn + "LabelCoupleBless");
  Tap(kOwn + "ButtonReq");
  Shot("rings");
  Tap(kRing + "NoHas/ButtonBuy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the ring's blessings", [&] { return Text(kOwn + "LabelCoupleBless") != blessings; });
  Tap(kRing + "Has/ButtonMarriage");
  Shot("propose");
  Tap("CoupleProposeWindow/Mask/Background/OKTwo");
  Until("the wait", [&] { return IsOpen("CoupleProposeWaitingWindow"); });
  Seconds(1);
  Shot("waits");
  // No Guest plays the partner here and the test sends no answer, so the yes has to come from the
  // server's side. COUPLE_STATUS_WEDDING means engaged; the status after the ceremony is
  // COUPLE_STATUS_MARRIAGE.
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  Until("the end of the wait", [&] { return !IsOpen("CoupleProposeWaitingWindow"); });
  Shot("engaged");
}

TEST_F(LoversTree, ThePartnersGiftsAndRingsShowAtOnce) {
  constexpr int kRose = 25001, kRibbon = 28001;
  Guest ada(server, "Ada");
  BecomeCouple(0, "Ada");
  // Ada gets exactly the 500 roses that she gives away below, and the money for the ring that she
  // buys.
  server.Do([&] {
    Server::Bag::Reward(server, ada.usersn, kRose, 500);
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000);
  });
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  EXPECT_EQ(Text(kOwn + "LabelCoupleLevel"), "Closeness 1");
  // The partner sends the present, so the player's open panel has to change without a tap or a
  // request of the player's own.
  ada.Send<CS_PacketItemSendPresentReq>(
      [&](auto& request) { request.targetsn = usersn, request.itemcode = kRose, request.itemcnt = 500; });
  Until("more closeness", [&] { return Text(kOwn + "LabelCoupleLevel") != "Closeness 1"; });
  Tap(kOwn + "ButtonReq");
  // Seeing the buy button first proves that the couple has no such ring yet. The Has half that
  // appears afterwards must then come from Ada's purchase.
  WaitFor(kRing + "NoHas/ButtonBuy");
  ada.Send<CS_PacketCoupleBuyRingReq>([](auto& request) { request.itemcode = kRibbon; });
  WaitFor(kRing + "Has/ButtonMarriage");
  Shot("partners_ring");
}

TEST_F(LoversTree, ThePartnersProposalsAndBreakupRequestCanBeAnswered) {
  Guest ada(server, "Ada");
  BecomeCouple(1000, "Ada");
  // The parameter is auto& because the purchase and both proposals are different request types
  // that all name the same ring.
  auto ring = [](auto& request) { request.itemcode = 28001; };
  server.Do([&] { Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000); });
  ada.Send<CS_PacketCoupleBuyRingReq>(ring);
  ada.Send<CS_PacketCoupleMarriageReq>([&](auto& request) {
    ring(request);
    request.content = "Marry me between two songs?";
  });
  Until("the proposal", [&] { return IsOpen("MessageBoxWindow2"); });
  Shot("proposal");
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  Shot("proposal_panel");
  Tap(kCourting + "recheck/ButtonNo");
  // The refusal resets the ring of the proposal to 0, which is how the client's record shows that
  // no proposal is pending.
  Until("the own panel", [&] { return LoversTreeMgr::Ins().coupleInfo->ringcode == 0; });
  Seconds(60);  // minimum time between proposals
  ada.Send<CS_PacketCoupleMarriageReq>([&](auto& request) {
    ring(request);
    // A proposal of type 1 is answered in a window of its own, CoupleProposeSelectWindow, while
    // the first one was answered on the tree's panel.
    request.type = 1;
  });
  Until("the second", [&] { return IsOpen("MessageBoxWindow2"); });
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  Seconds(1);
  Shot("fine_proposal");
  Tap("CoupleProposeSelectWindow/Mask/Board/btn_ok");
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "You are engaged!");
  ada.Send<CS_PacketCoupleSeprateReq>();
  Until("the question", [&] { return IsOpen("MessageBoxWindow"); });
  Shot("asks_to_part");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // A single player has no coupleInfo at all, so code that reads its fields has to check the
  // pointer first.
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  // This path matches whatever tip is on display, so the test waits for the words and not just for
  // a tip.
  Until("the word of it", [&] { return Text("TopUI/Tips/Tip(Clone)") == "You are single again."; });
}

TEST_F(LoversTree, TypedLettersStayOpenUntilTheServerReceivesThem) {
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kMenu + "ButtonBless");
  Type("SendCoupleBlessWindow/mask/Input", "Many dances!");
  // The request of the first tap gets lost. The second tap presses the same button without typing
  // again, so it can deliver the words only if the window has stayed open and kept them.
  LoseRequest<CS_PacketBlessReq>(*this, [&] { Tap("SendCoupleBlessWindow/mask/ButtonOK"); });
  Tap("SendCoupleBlessWindow/mask/ButtonOK");
  Until("its end", [&] { return !IsOpen("SendCoupleBlessWindow"); });
  EXPECT_EQ(server.Received<CS_PacketBlessReq>().back()->content, "Many dances!");

  // The player is still single here, and the farewell letter needs a couple to end. The same call
  // with 1000 below starts a new couple after this one has parted.
  BecomeCouple(0);
  Open("SeparateLetter", {true});
  Type("SeparateLetter/Input", "Farewell");
  LoseRequest<CS_PacketCoupleBreakReq>(*this, [&] { Tap("SeparateLetter/ButtonOK"); });
  Tap("SeparateLetter/ButtonOK");
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  EXPECT_EQ(server.Received<CS_PacketCoupleBreakReq>().back()->content, "Farewell");

  const std::string proposal = "CoupleProposeWindow/Mask/Background/";
  const int ring = 28001;
  BecomeCouple(1000);
  // The ring is written straight into the server's record, which saves the purchase that other
  // tests go through.
  server.Do([&] { KeptCouple().rings = {ring}; });
  Open("CoupleProposeWindow", {ring});
  Type(proposal + "Board/Input", " Yes?");
  LoseRequest<CS_PacketCoupleMarriageReq>(*this, [&] { Tap(proposal + "OKOne"); });
  Tap(proposal + "OKOne");
  Until("its end", [&] { return !IsOpen("CoupleProposeWindow"); });
  // The typed words are added to what the input already holds, so only the end of the letter is
  // compared, unlike with the two letters above.
  EXPECT_TRUE(server.Received<CS_PacketCoupleMarriageReq>().back()->content.ends_with(" Yes?"));
}

TEST_F(LoversTree, AForcedBreakupEndsTheCoupleAtOnce) {
  BecomeCouple(0);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  // This couple has just begun with 0, so the button explains what is still lacking and offers no
  // rings.
  Tap(kOwn + "ButtonReq");
  Shot("too_early");
  Tap("LoversTreeCloseLimitWindow/Mask/ButtonClose");
  Tap(kOwn + "ButtonSeparate");
  Shot("part");
  Tap("SeparateWindow/ButtonForce");
  Shot("last_letter");
  Tap("SeparateLetter/ButtonOK");
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  Shot("tree_single");
}

TEST_F(LoversTree, IfBreakupCardsAreNotSoldAForcedBreakupNeedsAnOwnedOne) {
  constexpr int kCard = 100007;
  const std::string window = "SeparateWindow/", leave = window + "ButtonForce";
  // The card is taken off sale in the client's own shop data. Format replaces {0} by the card's
  // number before the script runs.
  Lua(Format("ShopDataManager.Instance:GetItemByItemId({0}).Sale = false", kCard));
  BecomeCouple(0);
  Open("SeparateWindow");
  Shot("part_unsold");
  // Without a card in the bag and without a way to buy one, the button is disabled and the sign of
  // a price is absent.
  EXPECT_FALSE(WaitFor(leave)->Get<Button>()->IsEnabled());
  EXPECT_FALSE(Sees(window + "Spritecellstone"));
  Tap(window + "ButtonClose");
  server.Do([&] { Server::Bag::Give(server, usersn, kCard, 1); });
  // The server's gift takes a moment to reach the client. The window is opened again only when the
  // client's bag has the card, so that it finds the card while it opens.
  Until("the card", [] { return BagDataManager::Instance().CheckHasItem(kCard); });
  Open("SeparateWindow");
  Tap(leave);
  Shot("last_letter_unsold");
  Tap("SeparateLetter/ButtonOK");
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
}

TEST_F(LoversTree, TheBoardLoadsFurtherPagesAndReturnsToItsPosition) {
  // The inhabitants are paired before the tree opens, as the board needs far more rows than fit on
  // one page.
  PairAll();
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("a couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
  const int first = CoupleAvatar::getSelectCoupleId();
  // This is a fixed point on the screen and not a node, since the rows under it change while the
  // list scrolls.
  const Vector2 row = PointOf(WaitFor(kBoard + "boardzhufu/Scroll View/Container/element(Clone)/Couple"));
  // The scroll bar is looked up on every call, because the tree is left and entered again between
  // two calls. The path starts below the window, so it cannot use kBoard.
  auto last = [] {
    const auto bar = UIManager::GetWindow("LoversTreeWindow")
                         ->GetChildComponent<ScrollBar>(
                             "Container/BottomRight/Panel/rank(Clone)/br/boardzhufu/Scroll Bar");
    return bar->Value();
  };
  for (int i = 0; i < 4; ++i) {
    // Each drag ends at the first row's place and starts 200 units away from it, which pulls the
    // list towards later rows.
    Drag(row - Vector2(0, 200), row);
    Seconds(0.7);  // until the next page has loaded
  }
  Tap(row - Vector2(0, 100));
  Until("another", [&] { return CoupleAvatar::getSelectCoupleId() != first; });
  const int chosen = CoupleAvatar::getSelectCoupleId();
  const float place = last();
  // Slots count from 0, so a selection beyond slot 10 shows that the list has really moved on and
  // the tap did not hit one of the first rows.
  EXPECT_GT(BlessCell::selectslot, 10);
  Shot("far_down");
  Tap(kMenu + "ButtonGoLook");
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the same couple", [&] { return CoupleAvatar::getSelectCoupleId() == chosen; });
  // The couple and the place are checked separately, since the right couple could be selected
  // while the list stands at its top. The bar may differ by less than 0.05.
  Until("its place", [&] { return std::abs(last() - place) < 0.05; });
  Shot("back_again");

  Tap(kBoard + "top/Togglexingfu");
  Shot("no_wedding");
  server.Do([&] {
    // The wedding belongs to the couple that was selected first. As another one is selected by
    // now, a change back to `first` shows that the pushed list has reached the open tab.
    Tell<CS_PacketWeddingRoomlistRes>(server, usersn, [&](auto& push) {
      auto& wedding = *push.roominfo.emplace_back(std::make_shared<PacketWeddingRoomInfo>());
      wedding.roomno = 7;
      wedding.coupleid = first;
      wedding.creaternick = "Kofi";
      wedding.couplenick = "Zola";
      wedding.curuser = 3;
      wedding.maxuser = 12;
    });
  });
  Until("its couple", [&] { return CoupleAvatar::getSelectCoupleId() == first; });
  Shot("wedding");
  Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  // A visit to a couple's page keeps the position for the way back, but closing the tree ends
  // that. The flag is static and would otherwise reach the next opening.
  EXPECT_FALSE(CoupleRankWindow::holdpos);
}

TEST_F(LoversTree, TheBoardReordersByBlessingsAndKeepsTheSelection) {
  const std::string row = kBoard + "boardzhufu/Scroll View/Container/element(Clone)/Couple/";
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("a couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
  const int first = CoupleAvatar::getSelectCoupleId();
  EXPECT_EQ(BlessCell::selectslot, 0);
  // All couples except the selected one get the same large number, so they move ahead of it and it
  // ends up in a later slot.
  server.Do([&] {
    for (int couple : Server::Couples::CouplesByCloseness(server))
      if (couple != first) Server::Couples::Get(server, couple).blessed = 12'345'678;
  });
  // The slot changes while the couple's number does not: the selection belongs to the couple and
  // not to the row.
  Until("the others before it", [] { return BlessCell::selectslot > 0; });
  EXPECT_EQ(CoupleAvatar::getSelectCoupleId(), first);
  // The board cuts off everything below ten thousand, so 12,345,678 reads 12340K. The couple's
  // page, checked at the end, shows all digits.
  EXPECT_EQ(Text(row + "LabelNum"), "12340K");
  Shot("overtaken");
  server.Do([&] { Server::Couples::Separate(server, first); });
  Until("another couple", [&] { return CoupleAvatar::getSelectCoupleId() != first; });
  Tap(kMenu + "ButtonGoLook");
  const std::string blessings =
      "PersonalWindow/Mask/Page/CoupleTab/CoupleData/coupleInfo/bless/LabelCoupleBless";
  WaitFor(blessings);
  EXPECT_EQ(Text(blessings), "12345678");
}

TEST_F(LoversTree, TheBoardUpdatesBlessingsOverASlowConnection) {
  PairAll();
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("a couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
  const std::string row = kBoard + "boardzhufu/Scroll View/Container/element(Clone)/Couple";
  const Vector2 place = PointOf(WaitFor(row));
  // There are no pauses between these drags, so further pages are requested while earlier answers
  // may still be on their way.
  for (int i = 0; i < 4; ++i) Drag(place - Vector2(0, 200), place);
  server.Do([&] {
    // `between` receives each message for a player in place of the normal sending and passes it on
    // three seconds later. The body is captured by value, as the reference is no longer valid by
    // then. The delay is set before the blessings change, so that this news is slow, too.
    server.between = [](Session& player, const std::string& body) {
      player.After(3, [body](Session& later) { later.SendBody(body); });
    };
    for (int couple : Server::Couples::CouplesByCloseness(server))
      Server::Couples::Get(server, couple).blessed = 12'345'678;
  });
  Until("their blessings", [&] { return Text(row + "/LabelNum") == "12340K"; });
}

TEST_F(LoversTree, NoPanelStaysEmptyAfterADisconnectOrABreakup) {
  BecomeCouple(1000);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Until("the own couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
  Tap(kOwn + "ButtonToMyLoveTree2");
  // The connection breaks right after the change from the own page to the board, so the board has
  // to get its couples in spite of it.
  server.CutLines();
  Until("the first couple", [] { return CoupleAvatar::getSelectCoupleId() != 0; });
  Shot("board_for_lovers");
  EXPECT_FALSE(Sees(kBoard + "bottom/ButtonConfess"));
  Tap(kBoard + "bottom/ButtonToMyLoveTree");
  server.Do([&] { Server::Couples::Separate(server, Server::Couples::Of(server, usersn)); });
  // The client is told directly that it is single, and has to leave the own page for the board,
  // since that page has no couple to show any more.
  LoversTreeMgr::Ins().ToSingleDog();
  Until("the board", [&] { return Sees(kBoard + "top") && CoupleAvatar::getSelectCoupleId() != 0; });
  EXPECT_TRUE(Sees(kBoard + "bottom/ButtonConfess"));
  EXPECT_FALSE(Sees(kBoard + "bottom/ButtonToMyLoveTree")) << "it led to a page that singles do not have";
}

TEST_F(LoversTree, APlayerCanRemoveBlessingsAndRenameTheCouple) {
  BecomeCouple(1000);
  Guest ada(server, "Ada"), ben(server, "Ben");
  int couple = 0;
  // `couple` is filled on the server's side before anything below reads it; the `bless` lambda
  // holds it by reference and sends its value.
  server.Do([&] {
    couple = Server::Couples::Of(server, usersn);
    for (auto* guest : {&ada, &ben}) Server::Wallet::Give(server, guest->usersn, MONEYTYPE::GCASH, 500);
  });
  auto bless = [&](Guest& from, const char* words) {
    from.Send<CS_PacketBlessReq>([&](auto& request) {
      request.coupleid = couple;
      request.content = words;
    });
  };
  bless(ada, "Dance!");
  // The second blessing is long and contains markup, so the list also has to cope with a row
  // unlike the short first one.
  bless(ben, "[b]May the music never stop, and the two of you neither.");
  Marry();
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kMenu + "ButtonBlessList");
  const std::string rows = "BlessListViewWindow/mask/sc/board";
  WaitFor(rows + "/element(Clone)");
  Seconds(1);
  Shot("blessed");
  // The place of the cross is taken before the connection slows down. Both taps go to this same
  // point, even though the rows move in between.
  const Vector2 cross = PointOf(WaitFor(rows + "/element(Clone)/right/delButton"));
  server.Do([&] {
    server.between = [](Server::Session& session, const std::string& body) {
      constexpr double kSlow = 0.5;
      session.After(kSlow, [body](Server::Session& late) { late.SendBody(body); });
    };
  });
  Tap(cross);
  // The height of the board shows that a row has gone: below 80 units there is no room for both
  // blessings.
  Until("one less", [&] {
    return UIManager::GetWindow("BlessListViewWindow")->GetChildComponent<Widget>("mask/sc/board")->Height() <
           80;
  });
  TapBlindly(*this, cross);  // a second tap before the answer
  server.Do([&] { server.between = nullptr; });
  Seconds(0.5);
  // The second tap hits the place of a row that has already been dealt with, and must not send
  // another request.
  EXPECT_EQ(server.Received<CS_PacketBlessDelReq>().size(), 1);
  Tap("BlessListViewWindow/mask/ButtonOK");

  const std::string name = "Mask/InputCoupleName",
                    plate = "CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName/Sprite";
  Tap(plate);
  Tap("CoupleModiyNameWindow/" + name);
  // Return confirms the name as it stands. The window has to close as if the change had succeeded.
  Input::PostKey(Key::Return);
  Until("the same name is no change", [&] { return !Sees("CoupleModiyNameWindow"); });
  Tap(plate);
  // Typing adds to the present text, so the old name is removed first.
  UIManager::GetWindow("CoupleModiyNameWindow")->GetChildComponent<InputField>(name)->SetValue("");
  // Spaces are dropped at both ends and also in the middle: " Sun Set " becomes "SunSet".
  Type("CoupleModiyNameWindow/" + name, " Sun Set ");
  Shot("new_name");
  Tap("CoupleModiyNameWindow/Mask/ButtonOK");
  Until("the name", [&] {
    return Text("CoupleNameWindow/Container/BottomLeft/Container/Anchor/LabelCoupleName") == "SunSet";
  });
  Type(kOwn + "InputManifesto", "Never out of step.");
  UIManager::GetWindow("LoversTreeWindow")
      ->GetChildComponent<InputField>("Container/BottomRight/Panel/couple(Clone)/br/InputManifesto")
      ->Submit();
  Until("the words", [] { return LoversTreeMgr::Ins().coupleInfo->notice == "Never out of step."; });
}

TEST_F(LoversTree, ThePanelFollowsTheStateFromProposalToWedding) {
  BecomeCouple(1000);
  server.Do([&] {
    auto& kept = Server::Couples::Get(server, Server::Couples::Of(server, usersn));
    kept.ring = 28001;
    kept.proposer = usersn;
  });
  LoversTreeMgr::Ins().coupleInfo->ringcode = 28001;  // as after sending a proposal
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  // The test overwrites the client's record below, so the server's answer has to be in first;
  // otherwise it would replace the values of a running case.
  Until("the server's record", [] { return LoversTreeMgr::Ins().coupleInfo->appmarriagesn != 0; });
  auto& couple = *LoversTreeMgr::Ins().coupleInfo;
  const auto now = Client::Instance().ServerTime();
  constexpr auto kLover = COUPLE_STATUS::COUPLE_STATUS_LOVER, kEngaged = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
  // Each case names the one part of the panel that must show. Without a yes, it depends on who
  // proposed: femalesn + malesn - usersn is the partner, so with 7 and 9 player 7 gets 16 - 7 = 9.
  // When engaged, it depends on the garden's end: 5 seconds ago means create, later means enter.
  // Hours are rounded up, so 7230 seconds read 3 and 3500 read 1.
  const struct {
    COUPLE_STATUS status;
    int proposer;
    std::uint32_t until;
    const char *shown, *hours;
  } cases[] = {{kLover, usersn, 0, "wait", ""},
               {kLover, couple.femalesn + couple.malesn - usersn, 0, "recheck", ""},
               {kEngaged, 0, now - 5, "create", ""},
               {kEngaged, 0, now + 7230, "enter", "3"},
               {kEngaged, 0, now + 3500, "enter", "1"}};
  for (auto& [status, proposer, until, shown, hours] : cases) {
    SCOPED_TRACE(shown);
    couple.couplestatus = status;
    couple.appmarriagesn = proposer;
    couple.roomtick = until;
    // Writing to the record does not tell anybody, so the message that normally follows a change
    // is sent by hand to make the panel read it again.
    ClientMsgDispatcher::Instance().Dispatch(MH_LoversTree, MA_CoupleChange);
    Frames(3);
    // All four parts are checked in each case, so a part left over from the case before would be
    // noticed.
    for (std::string state : {"wait", "recheck", "create", "enter"})
      EXPECT_EQ(Sees(kCourting + state), state == shown);
    if (*hours) EXPECT_EQ(Text(kCourting + "enter/LabelTime"), Format(Helper::GetLanguage(2409), hours));
    Shot(shown);
  }
}

TEST_F(LoversTree, ScriptsCanOpenTheFriendChooserAndReadCoupleData) {
  // The friend is entered by hand in two places that must agree: the list shows the name, and
  // m_FriendIds gives the number 7 that the callback receives for it.
  Lua(R"(Qm.UIManager.OpenWindow('LoveLetterWindow', { function(usersn) chosenFriend = usersn end })
         local window = Qm.UIManager.GetWindow 'LoveLetterWindow'
         window.m_FriendIds['Theo'] = 7
         window.m_FriendList:AddItem 'Theo')");
  Shot("friends");
  Lua("Qm.UIManager.GetWindow('LoveLetterWindow').m_FriendList:SetValue 'Theo'");
  Tap("LoveLetterWindow/ButtonOK");
  EXPECT_EQ(Lua("return chosenFriend").To<int>(), 7);
  Open("LoveTreeInfoWindow");
  Shot("news");
  Tap("LoveTreeInfoWindow/Mask/OKOne");
  Until("its end", [&] { return !IsOpen("LoveTreeInfoWindow"); });
  // Only full days count: 200000 seconds are 2 days of 86400 seconds and 27200 seconds more, which
  // gives 2.
  Lua(R"(local couple = CoupleData()
         couple.m_MarryTime = Client.Instance:ServerTime() - 200000
         CoupleDataManager.Instance:AddData(4, couple))");
  EXPECT_EQ(Lua("return CoupleDataManager.Instance:GetData(4):GetMarryDay()").To<int>(), 2);
}

TEST_F(LoversTree, TheWeddingListShowsUnderWayUntilTheCeremonyEnds) {
  constexpr double kLongerThanAny = 15 * 60;
  Guest host(server, "Host"), bride(server, "Bride");
  server.Do([&] {
    const int number = Server::Couples::Join(server, host.usersn, bride.usersn, "Ours");
    auto& couple = Server::Couples::Get(server, number);
    couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    // The inner assignment sets the couple's current ring, and its value then becomes the one
    // entry of the list of owned rings.
    couple.rings = {couple.ring = 28001};
    Server::Wallet::Give(server, host.usersn, MONEYTYPE::GCASH, 5000);
  });
  // Ask waits for the answer, so the garden exists when its number is read below, and the bride is
  // inside before the host starts the ceremony.
  host.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  int garden = 0;
  server.Do([&] { garden = server.FindPlayer(host.usersn)->room; });
  bride.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = garden; });
  host.Ask<CS_PacketCoupleStartWeddingRes, CS_PacketCoupleStartWeddingReq>();
  // Opens the tree afresh, waits until a visible label on the wedding tab has these words, and
  // goes back to the square, so that it can be called again after the clock has moved.
  auto reads = [&](const std::string& words) {
    Open("LoversTreeWindow");
    Tap(kBoard + "top/Togglexingfu");
    Until(words, [&] {
      return std::ranges::any_of(WaitFor(kBoard + "boardxingfu")->AllInChildren<Label>(), [&](Label* label) {
        return label->node->IsActive() && label->Text() == words;
      });
    });
    Shot(words);
    UIManager::ReturnOpenWindow();
    WaitFor("CommunityWindow");
  };
  reads("Under way");
  // Moves the clock on by 15 * 60 = 900 seconds, so the ceremony is over without the test waiting
  // for it.
  Time::Turn(kLongerThanAny);
  reads("Come in");
}

TEST_F(LoversTree, MissingWeddingStaffIsReplacedByDefaultFigures) {
  auto& couples = LoversTreeMgr::Ins();
  auto bridesmaid = couples.GetBestGirl1Data();
  // As long as nothing is cached, each call makes a new default figure, so two calls give
  // different objects and a change to one does not reach the other.
  EXPECT_NE(bridesmaid, couples.GetBestGirl1Data());
  EXPECT_EQ(bridesmaid->ID, 1003);
  EXPECT_EQ(bridesmaid->Gender, Gender::Girl);
  EXPECT_EQ(bridesmaid->Avatar[static_cast<std::size_t>(RolePart::One)], 21474);
  auto self = RoleManager::Instance().SelfData();
  // A cached figure comes back as the same object.
  couples.CacheBestGirl1Data(self);
  EXPECT_EQ(couples.GetBestGirl1Data(), self);
  // The manager outlives this call, so the player's own data is removed from it and does not stay
  // on as the bridesmaid.
  couples.CacheBestGirl1Data(nullptr);
  EXPECT_EQ(couples.GetWeddingNpcCfg(5), nullptr);
}

}  // namespace
