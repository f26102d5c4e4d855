/*
 * This fixture makes the player one half of a couple by writing to the server's records. It then
 * has the client ask for its data and waits until the change arrives, so a test starts with both
 * sides in agreement.
 */
#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "server/couples/couples.hpp"
#include "tests/client/playing.hpp"

// Tests in which Juno may get a partner.
struct InLove : Playing {
  using Playing::Playing;
  bool IsOpen(const char* window) {
    const auto found = Qm::UIManager::GetWindow(window);
    return found && found->IsOpen();
  }
  // Needs a partner who already exists on the server, by default Theolo. The player also receives
  // money.
  void BecomeCouple(int closeness, const char* partner = "Theolo") {
    server.Do([&] {
      const int other = Server::Players::Find(server, partner);
      const int couple = Server::Couples::Join(server, usersn, other, "Next Dance");
      Server::Couples::Grow(server, couple, closeness);
      Server::Wallet::Give(server, usersn, Qm::MONEYTYPE::GCASH, 5000);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
  Kept::Couple& KeptCouple() { return Server::Couples::Get(server, Server::Couples::Of(server, usersn)); }
  // The first ring is the one worn; without rings, 0 stands for none. Call BecomeCouple first,
  // because this changes an existing couple.
  void Marry(std::vector<int> rings = {}) {
    server.Do([&] {
      auto& couple = KeptCouple();
      couple.status = Qm::COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      couple.rings = rings;
      couple.ring = rings.empty() ? 0 : rings[0];
    });
    LoversTreeMgr::Ins().SendCoupleInfoReq();
    Until("the wedding", [] {
      return LoversTreeMgr::Ins().coupleInfo->couplestatus == Qm::COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    });
  }
};
