// Tests what players can do and must not see while an answer is pending.
#include "client/model/badges/badge_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/widgets/toggle.hpp"
#include "server/badges/badges_kept.hpp"
#include "server/karaoke/anchors.hpp"
#include "tests/client/couples/in_love.hpp"

namespace {

using namespace Qm;

struct PendingAnswers : InLove {
  PendingAnswers() { line.value().delay = 1; }
  // Members are built before the constructor's body runs, so Ada is created before the delay is
  // set.
  Guest ada{server, "Ada"};
};

}  // namespace

TEST_F(PendingAnswers, ANewlyBoughtRingCanBeUsedToPropose) {
  constexpr int kRing = 28001;
  const std::string ring =
      "CoupleChangeRingWindow/Mask/BottomRight/Scroll View/Container/RingElement(Clone)/";
  BecomeCouple(1000, "Ada");
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Open("CoupleChangeRingWindow");
  Tap(ring + "NoHas/ButtonBuy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // NoHas and Has are two branches of the same ring element. This button belongs to the owned
  // state, so the tap depends on the purchase having reached the window.
  Tap(ring + "Has/ButtonMarriage");
  Tap("CoupleProposeWindow/Mask/Background/OKOne");
  // Ada may only accept once the proposal has reached her, so her reply waits for the message.
  Until("the proposal", [&] { return !ada.Heard<CS_PacketCoupleMarriageRes>().empty(); });
  ada.Send<CS_PacketCoupleMarriageReplyReq>([](auto& request) { request.accept = true; });
  // A reference to the manager's own field, so the wait below also sees a coupleInfo that is
  // replaced when the answer arrives.
  const auto& couple = LoversTreeMgr::Ins().coupleInfo;
  Until("the yes", [&] { return couple->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  EXPECT_EQ(couple->ringcode, kRing);
}

TEST_F(PendingAnswers, AChangedSettingHoldsWhenReopenedAtOnce) {
  const std::string letters = "SysSet/Board/RefuseLover";
  Open("SysSet");
  Tap(letters);
  Tap("SysSet/Board/Close");
  Open("SysSet");
  // Looks as soon as the toggle is back, when the server's answer may still be on its way. The
  // window must then show the player's choice and not the old value.
  EXPECT_FALSE(WaitFor(letters)->Need<Toggle>()->Value());
  Seconds(5);
  // After five seconds a late answer has had time to arrive. One request in total means that
  // closing and reopening did not send the setting again, and the second look catches an answer
  // that flips the toggle back.
  EXPECT_EQ(server.Received<CS_PacketAcceptBillReq>().size(), 1);
  EXPECT_FALSE(WaitFor(letters)->Need<Toggle>()->Value());
}

TEST_F(PendingAnswers, CrossingLoveLettersMakeACoupleOnce) {
  // Wraps the window's OnOpen so that each opening adds one to a Lua global and then runs the
  // original. It must be in place before the letters are sent.
  Lua(R"(celebrations = 0
         local open = body(ConfessOKJumpWindow, 'OnOpen')
         function ConfessOKJumpWindow:OnOpen(pars) celebrations = celebrations + 1 open(self, pars) end)");
  const auto writes = [](int to) {
    // Captures the receiver by value, since the returned lambda outlives the call that made it.
    return [to](auto& letter) { letter.targetsn = to, letter.content = "Dance with me?"; };
  };
  Client::Send<CS_PacketCoupleConfessionReq>(writes(ada.usersn));
  ada.Send<CS_PacketCoupleConfessionReq>(writes(usersn));
  const std::string letter = "RecvConfessionWindow/Mask/";
  WaitFor(letter + "ButtonAgree");
  Seconds(1);
  // Ada accepts Juno's letter, and Juno accepts Ada's right after, so two acceptances can each
  // lead to the same couple.
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& yes) { yes.sourcesn = usersn, yes.accept = true; });
  Tap(letter + "ButtonAgree");
  Until("the couple", [] { return LoversTreeMgr::Ins().couplename() == "Ada"; });
  // Leaves time for a second celebration to open. Counting at once could miss it.
  Seconds(3);
  EXPECT_EQ(Lua("return celebrations").To<int>(), 1);
}

TEST_F(PendingAnswers, ABadgeMenuStillWorksAfterTheListReloads) {
  server.Do([&] { server.store.Get<Kept::Badges>(usersn).owned = {1}; });
  const std::string badge = "BadgeMineWindow/Mask/Container/Board/DragablePanel/TableContainer/1/Grid/1";
  Open("BadgeMineWindow");
  Tap(badge);
  // The reference turns false when its node is destroyed. That shows the reload has replaced the
  // cell for which the menu was opened.
  const Ref<Node> cell = World::Find(badge);
  Client::Send<CS_PacketBadgeInfoReq>([&](auto& request) { request.targetsn = usersn; });  // as reconnects do
  Until("the new list", [&] { return !cell; });
  // The menu dates from the old cell, but its button must still act on badge 1, whose new cell
  // then shows the flag.
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_01");
  WaitFor(badge + "/equipFlag");
}

TEST_F(PendingAnswers, ListsThatAreStillLoadingAreNotShownAsEmpty) {
  const std::string album = "PersonalWindow/Mask/Page/Photos/HasPhoto",
                    tasks = "FriendShipWindow/mask/Boards/perDay";
  Open("PersonalWindow");
  Tap("PersonalWindow/Mask/Tabs/Tab7");
  // This look must come straight after the tap, before the answer. The wait that follows proves
  // the widget does appear once the list is there.
  EXPECT_FALSE(Sees(album));
  WaitFor(album);
  Open("FriendShipWindow");
  EXPECT_FALSE(Sees(tasks));
  WaitFor(tasks);
}

TEST_F(PendingAnswers, SongRequestsWaitForTheAnchorsRecord) {
  int number = 0;
  std::function<void()> sendRecord;
  server.Do([&] {
    server.between = [&](Session& session, const std::string& body) {
      // Holds back only the anchor's record, keeping a copy of its body for later, and passes on
      // the other messages at once.
      if (Frames::ReadIds(body).Key() == Server::MessageKeyOf<CS_PacketRoomAnchorMucicRes>())
        sendRecord = [&session, body] { session.SendBody(body); };
      else
        session.SendBody(body);
    };
    Server::Anchors::Appoint(server, ada.usersn);
    number = Server::Anchors::OpenRoom(*server.FindPlayer(ada.usersn)).info.roomno;
  });
  Client::Send<CS_PacketRoomEtnerReq>([&](auto& request) { request.roomno = number; });
  Tap("AnchorWaittingWindow/Container/BottomRight/SelectSong");
  const std::string request = "AnchorSelectSongWindow/OtherOK";
  // Waiting for the scroll view first shows that the window is open, so the missing button is not
  // merely a window that has yet to appear.
  WaitFor("AnchorSelectSongWindow/Scroll View");
  EXPECT_FALSE(Sees(request));
  // Releases the record inside server.Do, where this test does its other work on the server. The
  // button may appear only now.
  server.Do(sendRecord);
  WaitFor(request);
}
