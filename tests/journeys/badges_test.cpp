/*
 * Plays through the badge feature from earning to wearing, partly through the client's windows and
 * partly through requests sent straight to the server. Deeds are counted on the server, which
 * makes achievements claimable; a claim grants a badge, and a badge can then be worn. Tests that
 * tap through windows wait for visible changes between steps, while those with a guest compare the
 * server's answers directly.
 */
#include "client/model/badges/badge_mgr.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "server/badges/badges_kept.hpp"
#include "server/tasks/deeds.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;
using Server::Deed;

// The later paths are built from the earlier ones, so their order matters. kShelves names no
// window, because it is appended to both BadgeMineWindow and BadgePreviewWindow.
const std::string kHall = "BadgeFactoryWindow/Mask/",
                  kCards = kHall + "Container/background/Board/DragablePanel/Grid/",
                  kTasks = "BadgeTaskWindow/Mask/",
                  kShelves = "Mask/Container/Board/DragablePanel/TableContainer/",
                  kTab = "PersonalWindow/Mask/Page/Badges/",
                  kOnTab = kTab + "HasBadge/Board/Scroll View/TableContainer/",
                  kSecondEntry = "PopupMenuWindow/Container/BL/BG/Grid/btn_01";

struct BadgeJourney : Playing {
  // The second's wait lets the window settle before the picture is taken.
  void TakeScreenshot(const char* picture) {
    Seconds(1);
    Shot(picture);
  }
  void TapClose(const std::string& window) { Tap(window + "/Mask/TopLeft/btnClose"); }
};

}  // namespace

TEST_F(BadgeJourney, ABadgeIsEarnedClaimedAndWorn) {
  // Thirty dances finish the first card's task but not the second's, and make two of its rows
  // claimable.
  server.Do([&] { Server::Deeds::Count(server, usersn, Deed::Dance, 30); });
  Tap("CommunityWindow/BottomRight/TaskWindow");
  WaitFor("TaskWindow/Tabs/Achievements/Dot");
  TakeScreenshot("dot");
  Tap("TaskWindow/TopLeft/Back");
  Tap("CommunityWindow/BottomRight/More");
  TakeScreenshot("drawer");
  Tap("CommunityWindow/Drawer/Plate/Badges");
  WaitFor(kCards + "1/FinishFlag");
  EXPECT_FALSE(Sees(kCards + "2/FinishFlag"));
  Tap(kHall + "BtnMine");
  EXPECT_TRUE(Text(kTab + "OtherNoBadge").starts_with("You have no badge yet."));
  TakeScreenshot("no_badges");
  Tap(kTab + "Hall");

  Tap(kCards + "1");
  // Nothing has been claimed yet, so the window to choose from is still empty.
  Tap(kTasks + "Wear");
  WaitFor("BadgeMineWindow/Mask/Empty");
  TapClose("BadgeMineWindow");
  const int gold = static_cast<int>(RoleManager::Instance().SelfData()->Gold);
  for (std::string row : {"Page/List/View/Grid/1/", "Page/List/View/Grid/2/"}) {
    TakeScreenshot("tasks");
    Tap(kTasks + row + "Take");
    // Waits until the server's answer has removed the button before going on to the next row or
    // comparing the gold.
    Until("the claim", [&] { return !Sees(kTasks + row + "Take"); });
  }
  EXPECT_GT(RoleManager::Instance().SelfData()->Gold, gold);
  // The dot goes out once both finished rows are claimed.
  Until("no dot", [] { return !RedDotManager::Instance().IsRedDot(REDPOINT::REDPOINT_ACH); });
  Tap(kTasks + "Wear");
  Seconds(0.5);
  Tap("BadgeMineWindow/" + kShelves + "1/Grid/1");
  TakeScreenshot("collection");
  Tap(kSecondEntry);
  WaitFor("BadgeMineWindow/" + kShelves + "1/Grid/1/equipFlag");
  TapClose("BadgeMineWindow");
  TapClose("BadgeTaskWindow");
  // Two of the card's six badges are now owned.
  Until("the count", [&] { return Text(kCards + "1/Progress Bar/Label") == "2/6"; });
  TakeScreenshot("hall");
  Tap(kHall + "BtnLook");
  TakeScreenshot("preview");
  Tap("BadgePreviewWindow/" + kShelves + "1/Grid/3");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  TapClose("BadgePreviewWindow");

  Tap(kHall + "BtnMine");
  // Wears the other badge from the personal page, so that a second one appears in the strip.
  Tap(kOnTab + "1/Grid/2");
  Tap(kSecondEntry);
  WaitFor("PersonalWindow/Mask/Worn/Badge2");
  TakeScreenshot("page");
  // The same menu entry takes a badge off and puts it on. The first round removes badge 1, so one
  // is left and the second place empties; the next round fills it again.
  for (bool isWorn : {false, true}) {
    Tap(kOnTab + "1/Grid/1");
    Seconds(0.5);
    Tap(kSecondEntry);
    Until("the strip", [&] { return Sees("PersonalWindow/Mask/Worn/Badge2") == isWorn; });
  }
  Tap(kOnTab + "1/Grid/1");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_00");
  Tap("ItemTipCenter/Tip/Sprite/BtnOk");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Seconds(0.5);  // until the badge counts have reloaded
  Tap(kCards + "1");
  // Row 3 is not finished, so it offers a way to the place where its task can be done.
  Tap(kTasks + "Page/List/View/Grid/3/Go");
  Tap("HallWindow/TopLeft/Back");
  WaitFor("CommunityWindow/BottomRight/More");
  TakeScreenshot("square");
  EXPECT_EQ(RoleManager::Instance().Self()->NameBoard()->badgeGrid->ChildList().size(), 2u);

  // An inhabitant takes off her badge, and Juno's client removes it from her name.
  const int neighbour = Lua("for id, one in pairs(People.known) do "
                            "if one.role and #one.data.BadgeIdLst > 0 then return id end end")
                            .To<int>();
  auto overHerName = [&] {
    return RoleManager::Instance().GetRole(neighbour)->NameBoard()->badgeGrid->ChildList().size();
  };
  const auto before = overHerName();
  // The request is made on the server in her name. It leaves `inuse` unset, unlike a request to
  // wear a badge, and so takes the badge off.
  server.Do([&] {
    const int worn = Server::Players::Base(server, neighbour).badgeid.front();
    server.FindPlayer(neighbour)->Ask<CS_PacketBadgeEquipReq>(0,
                                                              [&](auto& request) { request.badgeid = worn; });
  });
  Until("one badge less", [&] { return overHerName() == before - 1; });

  int runa = 0;
  server.Do([&] { runa = Server::Inhabitants::Named(server, "Runalo").usersn; });
  Lua(Format("SocialSystemMgr.Ins:GoLookPlayer({0})", runa));
  Tap("PersonalWindow/Mask/Tabs/Tab2");
  // Juno wears two badges herself, so a list of more than two must be the other player's.
  Until("her badges", [] { return BadgeMgr::Ins().BadgeInUseLst.size() > 2; });
  TakeScreenshot("anothers");
  // The way to the badge hall is offered on one's own page and not on another player's.
  EXPECT_FALSE(Sees(kTab + "Hall"));
}

TEST_F(BadgeJourney, TheDotShowsWhileABadgeCanBeClaimed) {
  Guest ada(server, "Ada");
  // Asks the server afresh on each call, so the answers do not depend on what a client has drawn.
  auto isLit = [&] {
    return ada
        .Ask<CS_PacketRedPointRes, CS_PacketRedPointReq>(
            [](auto& request) { request.point = REDPOINT::REDPOINT_ACH; })
        ->bNew;
  };
  EXPECT_FALSE(isLit());
  // One friend is enough for achievement 31, which stays claimable after the friend is deleted and
  // is claimed below.
  ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
  EXPECT_TRUE(isLit());
  ada.Send<CS_PacketFriendDelReq>([&](auto& request) { request.usersn = usersn; });
  EXPECT_TRUE(isLit()) << "what was done stays done";
  ada.Send<CS_PacketAchGetReq>([](auto& request) { request.achid = 31; });
  EXPECT_FALSE(isLit());
  // A single dance is enough for achievement 1.
  server.Do([&] { Server::Deeds::Count(server, ada.usersn, Deed::Dance); });
  EXPECT_TRUE(isLit());
  ada.Send<CS_PacketAchGetReq>([](auto& request) { request.achid = 1; });
  EXPECT_FALSE(isLit()) << "also when she looks at no list any more";
}

TEST_F(BadgeJourney, ThePageKeepsItsScrollPositionAfterReconnecting) {
  server.Do([&] {
    // Owning every badge makes the page long enough to scroll. They are stored before the page is
    // opened, so it loads them all.
    auto& owned = server.store.Get<Kept::Badges>(usersn).owned;
    for (auto& badge : server.Rows<BadgeInfo>("badge")) owned.push_back(badge.badgeid);
  });
  Tap("CommunityWindow/BottomRight/More");
  Tap("CommunityWindow/Drawer/Plate/Badges");
  Tap(kHall + "BtnMine");
  const std::string first = kOnTab + "1";
  const Vector2 top = PointOf(WaitFor(first));
  Seconds(1);
  const Vector2 below = top - Vector2(0, 200);
  // Two drags of 150 move the list up; the check below asks for more than 100 of that.
  for (int i = 0; i < 2; ++i) Drag(below, below + Vector2(0, 150));
  // The list must have come to rest, or the position noted next would not be its final one.
  Seconds(2);
  const float read = PointOf(WaitFor(first)).y;
  ASSERT_GT(read, top.y + 100);
  // Counted before the lines are cut, so that a higher number proves the client has reconnected
  // and asked for the badges again.
  const auto asked = server.Received<CS_PacketBadgeInfoReq>().size();
  server.CutLines();
  Until("them anew", [&] { return server.Received<CS_PacketBadgeInfoReq>().size() > asked; });
  Seconds(1);
  EXPECT_NEAR(PointOf(WaitFor(first)).y, read, 1);
}

TEST_F(BadgeJourney, EachBadgeIsGrantedOnceAndFourCanBeWorn) {
  Guest guest(server, "Ada");
  // A default ret_error_code stands for success, so any error makes this false.
  auto claims = [&](int id) {
    return guest.Ask<CS_PacketAchGetRes, CS_PacketAchGetReq>([&](auto& request) { request.achid = id; })
               ->res == ret_error_code{};
  };
  // Returns the whole answer: `inuse` tells whether the badge is worn now, and `unequipid` which
  // badge had to make way, or 0 for none.
  auto wear = [&](int id) {
    return guest.Ask<CS_PacketBadgeEquipRes, CS_PacketBadgeEquipReq>([&](auto& request) {
      request.badgeid = id;
      request.inuse = true;
    });
  };
  EXPECT_FALSE(claims(1)) << "not earned";
  // An id that belongs to no achievement is refused like one that is not earned.
  EXPECT_FALSE(claims(4711));
  EXPECT_FALSE(wear(1)->inuse);
  server.Do([&] {
    // A thousand of each deed is enough for the achievements claimed next, including 12.
    for (Deed deed : {Deed::Dance, Deed::Sing}) Server::Deeds::Count(server, guest.usersn, deed, 1000);
  });
  // Four different badges fill the places, and none pushes another out.
  for (int id : {1, 2, 3, 11}) {
    EXPECT_TRUE(claims(id));
    EXPECT_FALSE(claims(id)) << "twice";
    EXPECT_EQ(wear(id)->unequipid, 0);
  }
  EXPECT_EQ(wear(11)->unequipid, 0) << "worn already";
  EXPECT_TRUE(claims(12));
  // The fifth badge takes the place of the one put on first, badge 1.
  EXPECT_EQ(wear(12)->unequipid, 1);

  // Adding the same player again and again counts as one friend: enough for 31, too little for 32.
  for (int i = 0; i < 10; ++i) {
    guest.Send<CS_PacketFriendDelReq>([&](auto& request) { request.usersn = usersn; });
    guest.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
  }
  EXPECT_TRUE(claims(31));
  EXPECT_FALSE(claims(32)) << "the same player ten times";

  server.Do([&] {
    // Spends the diamonds through the wallet without any shop, which shows that the deed is
    // counted there.
    Server::Wallet::Pay(*server.FindPlayer(guest.usersn), MONEYTYPE::MCASH, 100,
                        ret_error_code::ERROR_OPERATE_FAILED);
  });
  EXPECT_TRUE(claims(41)) << "diamonds count wherever they are spent";
}
