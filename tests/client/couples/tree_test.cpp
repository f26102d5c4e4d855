#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/protocol/messages/couples.hpp"
#include "server/couples/couples.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;

const std::string kPanel = "LoversTreeWindow/Container/BottomRight/Panel/";

struct LoversTree : Playing {
  bool IsOpen(const char* window) {
    auto* found = UIManager::GetWindow(window);
    return found && found->IsOpen();
  }
  void Join(int closeness, const char* partner = "Theo") {
    server.Do([&] {
      const int other = Server::Players::Find(server, partner);
      const int couple = Server::Couples::Join(server, usersn, other, "Next Dance");
      Server::Couples::Grow(server, couple, closeness);
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 5000);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
};

TEST_F(LoversTree, AnybodySeesTheCouplesAndBlessesOne) {
  Lua(R"(for _, sign in ipairs(Signs.all) do
           if sign.mark.name == 'board_lovers_tree' then sign.node:Find 'Board':Tell('OnClick', {}) end
         end)");
  Until("a couple", [&] { return IsOpen("LoversTreeLeftMenu"); });
  Shot("tree_all");
  Tap("LoversTreeLeftMenu/Buttons/Bless");
  Until("the dialog", [&] { return IsOpen("SendCoupleBlessWindow"); });
  Shot("bless");
  Tap("SendCoupleBlessWindow/Mask/ButtonOK");
  Tap("LoversTreeLeftMenu/Buttons/Help");
  Shot("help");
  Tap("MarryHelpWindow/Mask/ButtonClose");
  Tap(kPanel + "rank/Togglehaoyou");
  Shot("tree_friends");
  Tap(kPanel + "rank/Togglezhufu");
  Tap("LoversTreeLeftMenu/Buttons/Look");
  Until("the page", [&] { return IsOpen("PersonalWindow"); });
  Until("the couple", [&] {
    return UIManager::GetWindow("PersonalWindow")->GetChild("Mask/Page/CoupleTab/CoupleData")->IsActive();
  });
  Shot("tab");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the tree", [&] { return IsOpen("LoversTreeWindow"); });
  Tap("LoversTreeWindow/Container/TopLeft/TitleArea/ButtonClose");
  Until("the square", [&] { return IsOpen("CommunityWindow"); });
}

TEST_F(LoversTree, ARingAProposalAndAYes) {
  Join(1000);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Shot("tree_own");
  Tap(kPanel + "couple/Propose");
  Shot("rings");
  Tap("CoupleChangeRingWindow/Mask/List/View/board/element(Clone)/Row/Buy");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Tap("CoupleChangeRingWindow/Mask/List/View/board/element(Clone)/Row/Use");
  Shot("propose");
  Tap("CoupleProposeWindow/Mask/OKOne");
  Until("the wait", [&] { return !IsOpen("CoupleProposeWindow"); });
  Shot("waits");
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  Shot("engaged");
}

TEST_F(LoversTree, ThePartnerProposesAndAsksToPart) {
  Guest ada(server, "Ada");
  Join(1000, "Ada");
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
  Tap(kPanel + "love/ButtonNo");
  Until("the own panel", [&] { return LoversTreeMgr::Ins().coupleInfo->ringcode == 0; });
  ada.Send<CS_PacketCoupleMarriageReq>([&](auto& request) {
    ring(request);
    request.type = 1;
  });
  Until("the second", [&] { return IsOpen("MessageBoxWindow2"); });
  Tap("MessageBoxWindow2/Mask/Background/OKOne");
  Shot("fine_proposal");
  Tap("CoupleProposeSelectWindow/Mask/btn_ok");
  Until("a yes",
        [] { return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_WEDDING; });
  ada.Send<CS_PacketCoupleSeprateReq>();
  Until("the question", [&] { return IsOpen("MessageBoxWindow"); });
  Shot("asks_to_part");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
}

TEST_F(LoversTree, ItTakesTwoToPartOrACard) {
  Join(0);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(kPanel + "couple/Propose");
  Shot("too_early");
  Tap("LoversTreeCloseLimitWindow/Mask/ButtonClose");
  Tap(kPanel + "couple/ButtonSeparate");
  Shot("part");
  Tap("SeparateWindow/Mask/ButtonForce");
  Shot("last_letter");
  Tap("SeparateLetter/Mask/ButtonOK");
  Until("single", [] { return !LoversTreeMgr::Ins().coupleInfo; });
  Shot("tree_single");
}

TEST_F(LoversTree, SomebodyElseStandsInForTheStaffOfAWedding) {
  auto& couples = LoversTreeMgr::Ins();
  auto bridesmaid = couples.GetBestGirl1Data();
  EXPECT_NE(bridesmaid, couples.GetBestGirl1Data());
  EXPECT_EQ(bridesmaid->ID, 1003);
  EXPECT_EQ(bridesmaid->Gender, Gender::Girl);
  EXPECT_EQ(bridesmaid->Avatar[static_cast<std::size_t>(RolePart::One)], 20012);
  auto self = RoleManager::Instance().SelfData();
  couples.CacheBestGirl1Data(self);
  EXPECT_EQ(couples.GetBestGirl1Data(), self);
  couples.CacheBestGirl1Data(nullptr);
  EXPECT_EQ(couples.GetWeddingNpcCfg(5), nullptr);
}

}  // namespace
