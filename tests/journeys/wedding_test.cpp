/*
 * Plays a couple's whole way through the client's windows, from the confession to the red packets
 * after the wedding. The test taps as a player would and changes the server's data directly where
 * play would take too long. Each stage needs the couple's status that the one before has set:
 * first engaged, then married.
 */
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/role.hpp"
#include "server/couples/couples.hpp"
#include "tests/client/playing.hpp"
#include "tools/live/wedding_day.hpp"

namespace {

using namespace Qm;

struct WeddingJourney : Playing {};

// PICTURES=FOLDER saves all screenshots.
TEST_F(WeddingJourney, ACoupleGetsEngagedAndMarriesInTheGarden) {
  const std::string kTree = "LoversTreeWindow/Container/BottomRight/Panel/",
                    kRing =
                        "CoupleChangeRingWindow/Mask/BottomRight/Scroll View/Container/RingElement(Clone)/";
  auto& couple = LoversTreeMgr::Ins();
  int theo = 0;
  // Gives the money for the ring and the wedding in advance.
  server.Do([&] {
    theo = Server::Players::Find(server, "Theolo");
    Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 9000);
    Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 50);
  });
  SocialSystemMgr::Ins().GoLookPlayer(theo);
  Tap("SocialSystemMenu/Actions/kissit");
  Tap("ConfessReCheckWindow/Mask/Background/OKOne");
  Until("a yes", [&] { return couple.couplename() == "Theolo"; });
  // Raises the couple on the server alone, so the client has to ask for its new state before the
  // tree window opens.
  server.Do([&] { Server::Couples::Grow(server, Server::Couples::Of(server, usersn), 1000); });
  couple.SendCoupleInfoReq();
  Seconds(4);

  couple.FreeOpenLoversTree();
  Tap(kTree + "couple(Clone)/br/ButtonReq");
  Tap(kRing + "NoHas/ButtonBuy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap(kRing + "Has/ButtonMarriage");
  Tap("CoupleProposeWindow/Mask/Background/OKOne");
  Until("the engagement",
        [&] { return couple.coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  // This window would still cover the tree, which the next tap needs.
  Until("the end of the wait", [&] { return !Sees("CoupleProposeWaitingWindow"); });

  Tap(kTree + "love(Clone)/br/create/ButtonCreate");
  Tap("CreateWeddinRoomWindow/Ensure");
  WaitFor("WeddingWaitingWindow");
  Seconds(20);  // until inhabitants have come as guests and helpers
  Shot("guests");
  WeddingDay::Begin(*this);
  // Takes a picture in the middle of every five seconds, named moment_01 and so on, until the
  // march window closes.
  for (int moment = 1; Sees("WeddingMarchWindow"); ++moment) {
    Seconds(2.5);
    Shot(Format("moment_{0:00}", moment));
    Seconds(2.5);
  }
  WaitFor("WeddingWaitingWindow");
  EXPECT_EQ(couple.coupleInfo->couplestatus, COUPLE_STATUS::COUPLE_STATUS_MARRIAGE);
  // The player's own figure must be visible again after the ceremony.
  EXPECT_TRUE(Room::CurrentRoom()->GetMyRole()->node->IsActive());
  Shot("married");
  Tap("CommonRewardWindow/Board/Ok");

  Tap("WeddingWaitingWindow/Container/TopRight/ButtonHongbao");
  Tap("HongBaoListWindow/mask/ButtonOK");
  Tap("HongBaoSendWindow/mask/ButtonOK");
  Seconds(1);  // until the groom's red packet has come, too
  Tap("HongBaoListWindow/mask/Board/Scroll View/Container/Element(Clone)/Row/ButtonGet");
  Tap("CommonRewardWindow/Board/Ok");
  Seconds(30);  // until the guests have caught their diamonds
  Shot("red_packet");
}

}  // namespace
